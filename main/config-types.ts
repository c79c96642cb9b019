export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WorkItem {
  id: string;
  icon: string;
  name: string;
  color: string;
}

/**
 * The configuration of one PC. The host owns the first half; the page keeps a second copy of its
 * settings in the rest and may store further keys.
 */
export interface AppConfig {
  bounds: Partial<Bounds>;
  isWorkAreaMaximized?: boolean;
  restoreBounds?: Bounds | null;
  opacity: number;
  isPinned: boolean;
  isClickThrough?: boolean;
  autoLaunch?: boolean;
  hostId?: string;
  /** False once somebody has said here whether this PC goes on with another one's data. */
  asksForFormerPc?: boolean;
  /** The backup with what was entered here before this PC went on with another one's data: it comes into that. */
  broughtAlong?: string | undefined;
  /** For browsers that show the calendar of a PC without a screen: which has it now, and the address while it runs so. */
  withoutScreen?: { key: string; browser: string; address: string };
  /** The PC whose data the next start takes over. */
  takesOver?: string;
  supabaseUrl: string;
  supabaseAnonKey: string;
  /** Key of a cloud, and the token with which this PC signs in there. */
  cloudSession?: string;
  smtpHost: string;
  smtpPort: number;
  smtpUser: string;
  smtpPass: string;
  smtpFromName: string;
  /** An employee has entered the mail account, on his own PC. Any other is an administrator's. */
  smtpOfStaff?: boolean;
  /** Those of the firms that this PC has left, by their codes. */
  mailAccounts?: Record<string, Record<string, unknown>>;
  aiPopoutBounds?: Bounds | null;
  chatPopoutBounds?: Bounds | null;
  quoteLearnFolder?: string;
  quoteLearnWatchEnabled?: boolean;
  /** Those of the workspaces that don't own the PC's first price database. */
  quoteLearnFolders?: Record<string, { folder: string; isWatched: boolean }>;

  theme?: string;
  fontScale?: number;
  layoutMode?: 'auto' | 'portrait' | 'landscape';
  sideWidth?: number;
  portraitSideHeight?: number;
  topRatio?: number;
  memoInputHeight?: number;
  memoPopupWidth?: number;
  memoModalTextHeight?: number;
  viewMode?: string;
  scopeFilter?: string;
  memoScope?: string;
  selectedPostitColor?: string;
  workspaceId?: string;
  workspaceName?: string;
  /** Who works on this PC, and whether the money is locked. */
  login?: { userId: string; lockMode: string };
  workItems?: WorkItem[];
  subtaskPresets?: string[];
  quotePresets?: { label: string; name: string; price: number | '' }[];
  psmAutoStmtSchedules?: { workspaceId?: string; updatedAt: string; rules: unknown[] };
  multiAiCfg?: {
    activeProvider?: string;
    openaiKey?: string;
    claudeKey?: string;
    openaiModels?: string[] | null;
    claudeModels?: string[] | null;
  };
  ocrGeminiKey?: string;
  /** The user's key for the public procurement price service. */
  ppsServiceKey?: string;
  companyName?: string;
  [key: string]: unknown;
}
