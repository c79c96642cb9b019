/** A new PIN is typed twice: nobody sees it, and a slip would lock its owner out. */
import { refuse } from '../core/refuse';
import { watchFirm } from '../core/store';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { showCustomInputModal } from '../ui';
import { pinRefusal } from './pins';

const AGAIN = '새 PIN 번호를 한 번 더 입력해 주세요.';
const DIFFERENT = '두 번 입력한 PIN 번호가 서로 다릅니다. 새 PIN 번호부터 다시 입력해 주세요.';

export async function isTypedAgain(pin: string): Promise<boolean> {
  const isHere = watchFirm();
  const again = await showCustomInputModal('🔑 새 PIN 번호 확인', AGAIN, '', { masked: true });
  if (again === null || !isHere()) return false;
  return again.trim() === pin.trim() || refuse(DIFFERENT);
}

/** Asks for a new PIN for this account until one can be taken; undefined when the user gives up. */
export async function askForPin(
  user: WorkspaceUser,
  title: string,
  text: string,
): Promise<string | undefined> {
  const typed = (await showCustomInputModal(title, text, '', { masked: true }))?.trim();
  if (typed === undefined) return undefined;
  const refusal = pinRefusal(typed, user);
  if (refusal) showToast(refusal, 'warn');
  else if (await isTypedAgain(typed)) return typed;
  return askForPin(user, title, text);
}
