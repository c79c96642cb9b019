/** Answers what no rule has read while no model answers. */

import { multiAiProviders } from '../../ai-engine/api';
import { adviceFor } from '../advice';
import { conversation, recordAiHistory, say } from '../conversation';
import { executeParsedIntent } from '../dispatch';
import { type IntentOf, intent, type ParsedIntent } from '../intent';
import { isAboutPrices } from '../memory/memory';
import { carryOut, showsOpenCard } from './carry-out';

const REMEMBER_FIRST = /^(?:기억해줘|기억해|외워줘|외워|학습해줘|학습해|메모리\s*저장)[\s:：]+(.+)$/s;
const REMEMBER_LAST =
  /^(.+?)(?:\s?이라고|라고|(?<=다)고|으로|로)\s+(?:기억해줘|기억해|외워줘|외워|저장해줘|저장해)[.!?]*$/s;
/** "하늘카페는 선불만 받기 기억해줘"; but "하늘카페 기억해" says nothing of it. */
const REMEMBER_THAT = /^(\S+\s.+?)\s+(?:꼭\s+)?(?:기억해|외워)\s?(?:줘|둬|놔|주세요)?[.!~]*$/s;

function factToRemember(text: string): IntentOf<'save_memory'> | undefined {
  const fact =
    [REMEMBER_FIRST, REMEMBER_LAST, REMEMBER_THAT]
      .map((said) => said.exec(text)?.[1]?.trim())
      .find(Boolean) ?? '';
  if (fact.length < 3) return undefined;
  const category = isAboutPrices(fact)
    ? '단가/견적'
    : /거래처|업체|사장님|담당/.test(fact)
      ? '거래처'
      : '일반';
  return intent('save_memory', { fact, category });
}

/**
 * Words that nobody has understood may have corrected the card that waits, and a later yes would mean that. True when
 * there is such a card, whose own button still works.
 */
function stopWaitingForYes(): boolean {
  conversation.patch({ waiting: null, ledgerDraft: null });
  return showsOpenCard();
}

const NOT_FOR_CARD =
  '💬 그 말씀은 알아듣지 못해, 위 카드는 아직 등록하지 않았습니다. 카드가 맞으면 카드의 버튼을 눌러 주시고, 다르면 처음부터 한 문장으로 다시 말씀해 주세요.';

export async function answerWithoutModel(text: string, order: ParsedIntent | undefined): Promise<void> {
  const memory = factToRemember(text);
  if (memory) {
    await executeParsedIntent(memory);
    recordAiHistory(text, `영구 기억 저장: ${memory.params.fact ?? ''}`);
  } else if (order) await carryOut(text, order);
  else if (stopWaitingForYes()) say('think', NOT_FOR_CARD);
  else say(multiAiProviders.hasAnyPersonalKey() ? 'think' : 'idle', adviceFor(text));
}
