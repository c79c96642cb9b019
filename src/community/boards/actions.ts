import { closeModal, copyWithFeedback } from '../../ui';
import type { Board } from './board';
import { DETAIL_MODAL } from './detail';

export async function copyContact(contact: string, label = '연락처'): Promise<void> {
  const text = String(contact ?? '').trim();
  if (text) await copyWithFeedback(text, { toast: `📋 ${label} [${text}] 복사 완료!` });
}

/** Only the author's own; the detail of a removed post closes. */
export async function removePost(board: Board, postId: string): Promise<void> {
  if (await board.remove(postId)) closeModal(DETAIL_MODAL);
}
