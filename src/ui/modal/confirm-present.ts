import { showToast } from '../../core/toast';
import { type Confirmation, confirmAction } from './dialogs';

const ALREADY_DONE = '📒 그 사이 다른 기기에서 이미 처리되었습니다.';

/**
 * For a switch that asks for the PIN first: the click meant the state that it showed. After a colleague has switched it,
 * the same click would take that back.
 */
export function whenStill<T>(read: () => T, act: () => unknown): () => unknown {
  const shown = read();
  return () => (read() === shown ? act() : showToast(ALREADY_DONE, 'warn'));
}

/**
 * For a question about rows: the answer holds for what its text said. When a colleague has changed that meanwhile, it is
 * asked once more, unless an empty text says that nothing is left to ask about.
 */
export async function confirmPresent(
  describe: () => string,
  options?: Omit<Confirmation, 'text'>,
): Promise<boolean> {
  const text = describe();
  if (!text || !(await confirmAction({ ...options, text }))) return false;
  const present = describe();
  if (present === text) return true;
  showToast(
    present ? '📒 그 사이 내용이 바뀌었습니다. 바뀐 내용을 다시 확인해 주세요.' : ALREADY_DONE,
    'warn',
  );
  return confirmPresent(describe, options);
}
