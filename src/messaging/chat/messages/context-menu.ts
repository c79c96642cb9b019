/*
 * Builds the entries of the menu opened on a message: a list of `'-'` strings between groups and
 * of objects that pair a label with its handler. The selected text is read once, handed to
 * `keepSelection` and offered first. The handlers run later and act on the memo or its id.
 */
import type { Memo } from '../../../core/types';
import { beginningOf } from '../../members/content';
import {
  copySelectedChatSubstringNow,
  copyWholeMessage,
  deleteOfficeChatMessage,
  keepSelection,
  mayDelete,
  pinOfficeChatNotice,
  planFromMessage,
  promoteChatToPostit,
  selectedText,
  setOfficeChatReplyTarget,
} from '../actions';

const SHOWN = 16;

export function contextMenuOf(memo: Memo) {
  const { id } = memo;
  const selection = selectedText();
  if (selection) keepSelection(selection);
  // Only the label is shortened: 16 characters are shown whole, 17 get the ellipsis.
  const shown = selection.length > SHOWN ? `${beginningOf(selection, SHOWN)}…` : selection;
  const onSelection = selection
    ? [{ label: `📋 드래그한 부분 복사 ("${shown}")`, onClick: () => copySelectedChatSubstringNow() }, '-']
    : [];
  return [
    ...onSelection,
    { label: '📄 말풍선 전체 복사', onClick: () => copyWholeMessage(memo) },
    { label: '↩ 이 대화에 답장하기', onClick: () => setOfficeChatReplyTarget(id) },
    {
      label: memo.is_pinned ? '📢 상단 공지 해제' : '📢 채팅방 상단 공지 고정',
      onClick: () => pinOfficeChatNotice(id),
    },
    '-',
    { label: '📅 달력 일정으로 바로 등록', onClick: () => planFromMessage(id) },
    { label: '📌 공용 포스트잇에 붙이기', onClick: () => promoteChatToPostit(id) },
    ...(mayDelete(memo)
      ? ['-', { label: '🗑️ 메시지 삭제', danger: true, onClick: () => deleteOfficeChatMessage(id) }]
      : []),
  ];
}
