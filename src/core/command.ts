/**
 * Named commands: what a feature can do, callable from a button, an import, the assistant, a pop-out or
 * the console, always by the same road. Other features add steps around a command; the last one added
 * runs outermost.
 */
// biome-ignore lint/suspicious/noExplicitAny: the constraint for "any function" has no other spelling
type AnyFunction = (...args: any[]) => any;

export type Command<F extends AnyFunction> = F & {
  wrap(step: string, wrapper: (inner: F, ...args: Parameters<F>) => ReturnType<F>): void;
};

const globalScope = globalThis as Record<string, unknown>;

export function command<F extends AnyFunction>(name: string, base: F): Command<F> {
  const steps = new Set<string>();
  let outermost: AnyFunction = base;
  const run = ((...args: Parameters<F>) => outermost(...args)) as Command<F>;
  run.wrap = (step, wrapper) => {
    if (steps.has(step)) return;
    steps.add(step);
    const inner = outermost as F;
    outermost = (...args: Parameters<F>) => wrapper(inner, ...args);
  };
  globalScope[name] = run;
  return run;
}

/**
 * Commands that the core and the shell ask for and a feature supplies. Until that feature exists, the
 * call does nothing.
 */
export interface SuppliedCommands {
  renderAll(): void;
  renderCalendarGrid(): void;
  renderNextEventCountdown(): void;
  renderMonthStatsBar(): void;
  renderSelectedDayPanel(): void;
  renderCurrentUserHeader(): void;
  renderTitleBar(): void;
  renderMemosPanel(): void;
  renderQuickStatusCard(): void;
  renderEmailLogsTable(): void;
  renderUsersTable(): void;
  renderBackupsAndAudit(): void;
  renderStudioThemeWidgets(): void;
  renderPurchaseStatementManager(options?: { preserveScroll?: boolean }): void;
  invalidatePsmStatementsCache(): void;
  updateWorkspaceHeaderUI(): void;
  updateTrashBadge(): void;
  openEventModal(id?: string | null, date?: string): void;
  toggleEventDone(id: string): void;
  openLoginModal(): void;
  openWorkspaceModal(): void;
  closeModal(id: string): void;
  manualCloudSyncNow(): void;
  syncStudioSidebarModalOffset(): void;
  initCalendarColumnResizer(): void;
  syncQuoteSupplierConfigWithCloud(): void;
  syncAiSecretaryMemoriesWithCloud(): void;
  renderOfficeChatPanel(scroll?: boolean): void;
  updateOfficeChatBadges(): void;
  checkAndNotifyIncomingDm(memo: unknown): void;
  checkAndNotifyIncomingChat(memo: unknown): void;
  scanRecentUnreadChatAndDmAlerts(): void;
  announceMyOfficePresence(askOthers: boolean): void;
  recordMemberOnlineHeartbeat(payload: unknown): void;
  applyIncomingChatReadReceipt(payload: unknown): void;
  applyIncomingChatRoomView(payload: unknown): void;
  broadcastMyChatRoomView(room: string, askOthers: boolean): void;
  getMyClientDeviceId(): string;
  getMyMemberIdentity(): { name: string };
  promptFinanceUnlock(reason?: string, retry?: () => void): void;
  playAlertChime(): void;
  getVendorMetaMap(): Record<string, unknown>;
  saveVendorMetaMap(map: Record<string, unknown>): void;
  renderClientDatalist(): void;
}

export function callSupplied<K extends keyof SuppliedCommands>(
  name: K,
  ...args: Parameters<SuppliedCommands[K]>
): ReturnType<SuppliedCommands[K]> | undefined {
  const found = globalScope[name] as AnyFunction | undefined;
  return found?.(...args);
}

export const isSupplied = (name: keyof SuppliedCommands) => typeof globalScope[name] === 'function';
