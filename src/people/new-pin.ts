import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { showCustomInputModal } from '../ui';
import { pinRefusal } from './pins';

/** Asks for a new PIN for this account until one can be taken; undefined when the user gives up. */
export async function askForPin(
  user: WorkspaceUser,
  title: string,
  text: string,
): Promise<string | undefined> {
  const typed = (await showCustomInputModal(title, text, '', { masked: true }))?.trim();
  if (typed === undefined) return undefined;
  const refusal = pinRefusal(typed, user);
  if (!refusal) return typed;
  showToast(refusal, 'warn');
  return askForPin(user, title, text);
}
