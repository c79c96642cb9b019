/** How to say it, for a sentence that nobody has understood. */
import { multiAiProviders } from '../ai-engine/api';
import { hasSum } from '../korean/money/amounts';
import { NO_RIGHT } from './money/booking';
import { canAccessFinanceForAi } from './money/rights';
import { bold, card, paragraph, toned } from './parts';
import type { Block } from './types';

const EXAMPLES = card(
  '• "내일 오후 2시 [거래처명] 시공 50만원 일정 잡아줘"',
  '• "포스트잇에 [메모 내용] 적어줘"',
  '• "[거래처명] 미수금 얼마야?" / "[거래처명] 거래명세표 띄워줘"',
  '• "이번 달 매출 알려줘" / "미수금 TOP 5 알려줘"',
  '• "방금 넣은 거 취소해줘" / "어제 넣은 거 취소해줘"',
);
/**
 * Has no example that asks for or names a sum, for users who may not see money.
 */
const WITHOUT_MONEY = card(
  '• "내일 오후 2시 [거래처명] 시공 일정 잡아줘"',
  '• "오늘 일정 알려줘" / "[거래처명] 전화번호 알려줘"',
  '• "포스트잇에 [메모 내용] 적어줘"',
  '• "방금 넣은 거 취소해줘" / "어제 넣은 거 취소해줘"',
);
/**
 * Asked anew for each answer, because the right depends on who is signed in. A constant would keep
 * the choice made when the module was loaded.
 */
const examples = () => (canAccessFinanceForAi() ? EXAMPLES : WITHOUT_MONEY);

const help = (): Block[] => [
  paragraph([
    '죄송해요, 방금 말씀하신 문장은 아직 자동 명령에 딱 맞지 않네요. 😅\n아래처럼 말씀해 주시면 ',
    bold('0.1초 만에 바로 실행'),
    '해 드립니다!',
  ]),
  examples(),
  paragraph([
    toned(
      'muted',
      '💡 자유 대화 AI를 켜시려면 [📸 명세표·지로 OCR → 🔑 구글 AI 키]에 무료 Gemini 키를 저장해 두시면 됩니다!',
    ),
  ]),
];

const noAnswer = (): Block[] => [
  paragraph([
    '⚠️ 연결된 AI가 지금 답하지 않습니다. 잠시 뒤 다시 말씀하시거나, 이 창 위쪽의 ',
    bold('AI 연결 버튼'),
    '에서 연결 상태와 크레딧을 확인해 주세요.\n아래 명령은 AI 없이도 바로 됩니다.',
  ]),
  examples(),
];

/** Money was named, and nothing says what it was. */
const ASK_WHAT_FOR: Block[] = [
  paragraph(
    '💬 말씀하신 금액을 어떻게 적을지 알 수 없어 아직 아무것도 등록하지 않았습니다. 이렇게 말씀해 주세요.',
  ),
  card(
    '• 받을 돈: "[거래처명] 현수막 5만원"',
    '• 받은 돈: "[거래처명] 5만원 입금"',
    '• 쓴 돈: "[구입처명] 자재 5만원 매입"',
    '• 이미 적은 금액을 고치려면: "[거래처명] 현수막 금액 6만원으로 바꿔줘"',
    '• 여러 건이면 한 건씩 나누어서',
  ),
];

/**
 * The order of the checks matters. With a personal key a model should have answered, so the
 * connection is the topic, whatever the text says. Without a key, a text without a sum gets
 * example sentences. A text with one, such as "현수막 5만원", is asked what the money was for, or is
 * told that the right is missing.
 */
export function adviceFor(text: string): Block[] {
  if (multiAiProviders.hasAnyPersonalKey()) return noAnswer();
  if (!hasSum(text)) return help();
  return canAccessFinanceForAi() ? ASK_WHAT_FOR : [paragraph(NO_RIGHT)];
}
