/** Keys and pasted pictures, while the editor has the focus. */
import { interaction } from '../model/interaction';
import { pastePhoto } from '../model/photo';
import { cancelActiveDraft, deleteShape } from '../model/tools';
import { redoAction, undoAction, workspace } from '../model/workspace';

/** An open dialog has the keys to itself. */
export const isForDialog = ({ view }: KeyboardEvent) => Boolean(view?.document.querySelector('dialog'));

/**
 * Because closest is used, a press on something inside a field counts too, such as an option of a
 * select. Sliders are left out, so shortcuts still work while the rotation slider has the focus.
 */
const isTyping = (event: Event) =>
  Boolean((event.target as Element | null)?.closest?.('input:not([type="range"]), select, textarea'));

/**
 * An open length prompt counts as drawing, so Escape cancels it as well.
 */
const isDrawing = () => workspace.get().draftPts.length > 0 || workspace.get().pendingPopStage !== null;

/** By the key's place: with a Korean layout, Z types ㅋ. */
function actionOf({ code, ctrlKey, metaKey, shiftKey }: KeyboardEvent): (() => void) | undefined {
  const isCommand = (ctrlKey || metaKey) && !shiftKey;
  if (isCommand && code === 'KeyZ') return undoAction;
  if (isCommand && code === 'KeyY') return redoAction;
  if (code === 'Space') return () => interaction.patch({ spacePressed: true });
  // With nothing to cancel, Escape gets no action and its default stays unprevented. The frame's
  // own listener relies on that to pass the key on to the page.
  if (code === 'Escape' && isDrawing()) return cancelActiveDraft;
  if (code === 'Delete' || code === 'Backspace') return () => deleteShape(workspace.get().selectedIdx);
  return undefined;
}

function onKeyDown(event: KeyboardEvent): void {
  // Escape gets through even from a field, so it can end the length prompt. Other keys there, such
  // as Backspace, keep editing the text.
  if (isForDialog(event) || (isTyping(event) && event.code !== 'Escape')) return;
  const action = actionOf(event);
  if (!action) return;
  event.preventDefault();
  action();
}

function onPaste(event: ClipboardEvent): void {
  const picture = [...(event.clipboardData?.items ?? [])]
    .find(({ type }) => type.startsWith('image/'))
    ?.getAsFile();
  if (picture) void pastePhoto(picture);
}

/**
 * This also runs on blur, because a Space let go in another window sends no keyup here and
 * spacePressed would stay true.
 */
const releaseSpace = () => interaction.patch({ spacePressed: false });

export function listenToKeys(view: Window): () => void {
  const listening = new AbortController();
  const options = { signal: listening.signal };
  view.addEventListener('keydown', onKeyDown, options);
  view.addEventListener('keyup', ({ code }) => void (code === 'Space' && releaseSpace()), options);
  view.addEventListener('blur', releaseSpace, options);
  view.document.addEventListener('paste', onPaste, options);
  return () => listening.abort();
}
