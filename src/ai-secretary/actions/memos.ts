/** A new post-it for everybody, once its card is confirmed. */
import { addRow } from '../../core/data/rows';
import { getCurrentUser, state } from '../../core/state';
import { showToast } from '../../core/toast';
import { now } from '../../core/values/dates';
import { isValidUuidStr, uuid } from '../../core/values/ids';
import { requireLogin } from '../../people/login-modal';
import { closeButtons, conversation, findMessage, noteOnReplaced, say } from '../conversation';
import type { IntentOf } from '../intent';
import { NOT_SAVED_YET } from '../money/booking';
import { bold, button, buttons, paragraph, toned } from '../parts';
import type { Message } from '../types';
import { stopWaiting } from './events/event-cards';

/**
 * Saves a shared post-it in two steps, so that nothing is written before the user agrees.
 * `proposeMemo` shows an editable card and notes its message id in the conversation as the thing
 * being waited for. `doCommitMemo` then reads the text back from that same message, writes one row
 * to `cal_memos` and closes the card's buttons with the outcome.
 */
export function proposeMemo({ params, reply }: IntentOf<'create_memo'>): string | undefined {
  const text = params.title?.trim();
  if (!text) {
    say('idle', '포스트잇에 적을 내용을 말씀해 주세요!');
    return undefined;
  }
  const { id } = say(
    'memo',
    [
      ...noteOnReplaced(false),
      paragraph([
        reply || '📌 아래 내용으로 포스트잇 메모를 등록할까요?',
        toned('muted', ' (수정 후 클릭 또는 '),
        bold('"응"'),
        toned('muted', ' 입력)'),
      ]),
      { kind: 'fields', fields: [{ name: 'text', type: 'text', label: '📝' }] },
      buttons(
        button('📌 공용 포스트잇으로 등록', 'commitMemo', { text }, 'confirm'),
        button('취소', 'cancelCard', {}, 'ghost'),
      ),
    ],
    { values: { text } },
  );
  // Has to follow `say`, which gives the message its id. The waiting entry ties a typed consent to
  // this card.
  conversation.patch({ waiting: { type: 'memo', messageId: id } });
  return '포스트잇 등록 확인 대기';
}

/** True when the post-it is saved. */
export async function doCommitMemo({ text }: { text: string }, { id }: Message): Promise<boolean> {
  if (!requireLogin()) return false;
  // What the user edited on the card wins over the text carried by the button. A field that was
  // emptied or holds only spaces falls back to the proposed text, so the post-it is not saved
  // blank.
  const content = findMessage(id)?.values['text']?.trim() || text;
  // Stands before the first await, so the wait is ended before the row is sent and not after its
  // answer comes.
  stopWaiting(id);
  const user = getCurrentUser();
  // A user id that is no UUID is stored as null, while the name is still kept.
  const outcome = await addRow('cal_memos', {
    id: uuid(),
    workspace_id: state.workspaceId,
    scope: 'work',
    title: '업무포스트잇',
    content,
    owner_id: isValidUuidStr(user?.id) ? user!.id : null,
    owner_name: user?.name || '관리자',
    color: '#fef08a',
    image_data: '',
    is_pinned: false,
    is_done: false,
    is_deleted: false,
    custom_height: null,
    created_at: now(),
    updated_at: now(),
  });
  // Only the outcome 'failed' counts as a failure; whatever else `addRow` returns is reported as
  // saved.
  if (outcome === 'failed') {
    closeButtons(id, `⚠️ ${NOT_SAVED_YET}`);
    showToast(`포스트잇 등록 오류: ${NOT_SAVED_YET}`, 'error');
    return false;
  }
  closeButtons(id, '✅ 포스트잇 등록 완료!');
  showToast('📌 AI 비서가 포스트잇을 등록했습니다!', 'success');
  return true;
}
