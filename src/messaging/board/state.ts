/** Which tab of the post-it board is open, and what is being written there. */
import { command } from '../../core/command';
import { emitter } from '../../core/emitter';
import { state } from '../../core/state';
import { keepSetting } from '../../shell/device-settings';
import { unfoldPostits } from '../../shell/frame/side-panel';
import { draftsByPlace } from '../members/drafts';

export type BoardTab = 'work' | 'personal' | 'dm' | 'trash';

/** The tab or the colour of new post-its has changed, both of which live in `state`. */
export const boardChanged = emitter();

/** For whoever has changed them there. */
export const renderMemosPanel = command('renderMemosPanel', () => boardChanged.emit());

export const openTab = (): BoardTab =>
  (['personal', 'dm', 'trash'] as const).find((tab) => tab === state.memoScope) ?? 'work';

/** With `keep`, the next start opens the same tab. */
export function showBoardTab(tab: BoardTab, keep = true): void {
  state.memoScope = tab;
  if (keep) keepSetting('zodaz_memo_scope', 'memoScope', tab);
  unfoldPostits();
  renderMemosPanel();
}

export function choosePostitColor(color: string): void {
  state.selectedPostitColor = color;
  keepSetting('zodaz_postit_color', 'selectedPostitColor', color);
  renderMemosPanel();
}

/** Post-its and notes that aren't on their way yet: one for each board, and one for each recipient. */
export const quickMemos = draftsByPlace('포스트잇 · 쪽지', { text: '', picture: '', isReply: false });
export const notePlace = (recipient: string) => `dm ${recipient}`;
