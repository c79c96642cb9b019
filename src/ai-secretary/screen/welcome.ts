/** How a conversation begins: where the last one ended, or with a few sentences to try. */
import { withoutShortcuts } from '../../ui';
import { clearConversation, conversation, say } from '../conversation';
import { bold, card, paragraph } from '../parts';
import { forgetStoredChat, readStoredChat } from './stored-chat';

const TIPS = [
  paragraph([bold('💡 이렇게 말씀해 보세요!')]),
  card(
    '• "오늘 브리핑 해줘" / "내일 하늘카페 일정 모레로 옮겨줘"',
    withoutShortcuts(
      '• "한빛상사 선입금 50만원 등록해줘" / 카톡 캡처를 Ctrl+V로 붙이고 "이 내용으로 견적서 써줘"',
    ),
    '• "내일 오후 2시 @거래처 시공 50만원 일정 잡아줘"',
    ['• 등록 카드가 뜨면 ', bold('"등록해"'), ' 한마디로 바로 확정됩니다.'],
  ),
];

/** Nothing waits any more. With `restore`, the stored conversation comes back; otherwise it is forgotten. */
export function showWelcome(restore = false): void {
  clearConversation();
  const stored = restore ? readStoredChat() : undefined;
  if (stored) {
    const mood = stored.messages.findLast(({ role }) => role === 'bot')?.mood ?? 'wink';
    conversation.patch({ ...stored, mood });
    return;
  }
  if (!restore) forgetStoredChat();
  say('wink', TIPS, { isPassing: true });
}
