import type { RequestMethod } from '../channels';

/**
 * What a browser can do with this PC: its data, its settings and its mail. Without the others the page does as browsers do:
 * it downloads a file, and copies to the clipboard of whoever sits before it.
 */
export const OFFERED = [
  ...(['getConfig', 'saveConfig', 'loadLocalDb', 'saveLocalDb', 'appendLocalDb'] as const),
  ...(['findFormerPcs', 'goOnWithPc'] as const),
  ...(['saveWorkRecord', 'loadWorkRecord'] as const),
  ...(['saveBackupSnapshot', 'stageBackupText', 'listBackups', 'readBackup'] as const),
  ...(['sendEmail', 'sendHtmlPdfEmail', 'getLocalMobileUrl', 'fetchPpsPriceApi'] as const),
  ...(['loadQuoteLearnDb', 'saveQuoteLearnDb', 'addToQuoteLearnDb', 'resetQuoteLearnDb'] as const),
] satisfies readonly RequestMethod[];

/** Answered when another browser opens the calendar, or has sent late what was typed there. */
export const TURN = 'turn';
/** Brings rows that a browser couldn't save before another one got the calendar, or the program started again. */
export const LATE = 'late';
export interface LateRows {
  id: string;
  workspaceId: string;
  rows: [table: string, row: { id: string; updated_at?: string }][];
}
/** Goes with `TURN`: the late rows that are in this PC's store by now. */
export interface Turn {
  workspaceId: string;
  saved: string[];
}
/** Said by the browser that had it, once the PC has all that was typed there. */
export const LEFT = 'left';
export const TAKEN = 409;
/** The program has started again since the page was loaded, perhaps with another PC's data. */
export const RESTARTED = 410;
