/**
 * All that the studio takes from the page around it. The page is updated without the studio, so any of these
 * may be missing or newer than the studio.
 */
import type { FirmProfile } from './model/projects';
import type { buildSeed } from './seed';

type ToastKind = 'info' | 'success' | 'warn' | 'error';

export interface PpsAnswer {
  ok: boolean;
  status?: number;
  raw?: string;
  error?: string;
}

interface PrintWindow {
  document: { open(): void; write(html: string): void; close(): void };
}

interface Page {
  state?: { workspaceId?: string; workspaceName?: string };
  hasFinancePermission?: () => boolean;
  promptFinanceUnlock?: (reason: string, retry: () => unknown) => void;
  showToast?: (message: string, kind: ToastKind) => void;
  parseKoreanMoneyValue?: (text: string) => number;
  getQuoteSupplierConfig?: () => FirmProfile;
  openInAppPrintWindow?: () => PrintWindow;
  addTitleBarButton?: (button: {
    id: string;
    text: () => string;
    title: string;
    press: () => unknown;
    inBar: boolean;
  }) => void;
  calendarApp?: {
    fetchPpsPriceApi?: (request: {
      operation: string;
      serviceKey: string;
      params: Record<string, string | number>;
    }) => Promise<PpsAnswer>;
    getConfig?: () => Promise<{ ppsServiceKey?: string }>;
    saveConfig?: (change: { ppsServiceKey: string }) => Promise<unknown>;
  };
  /** Rejects with a text for the user. The promise of a save is kept when the record is on the disk. */
  readWorkRecord?: (workspaceId: string, name: string) => Promise<unknown>;
  saveWorkRecord?: (workspaceId: string, name: string, value: unknown) => Promise<void>;
  closeOnBack?: (close: () => unknown) => () => void;
  __ZODAZ_SEED_DB__?: ReturnType<typeof buildSeed>;
}

export const page = globalThis as unknown as Page;

export const toast = (message: string, kind: ToastKind = 'info') => page.showToast?.(message, kind);
