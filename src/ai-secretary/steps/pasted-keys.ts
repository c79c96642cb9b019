/** An AI key that the user pastes into the conversation is stored, and never said, kept or sent. */
import { multiAiProviders } from '../../ai-engine/api';
import { showToast } from '../../core/toast';
import { removeMessage, say, showUserMessage } from '../conversation';
import { creditButtons } from '../credit';
import { bold, card, paragraph } from '../parts';

/** A message with more text than this besides the key only mentions it. */
const MOST_OTHER_TEXT = 100;

const { detectProvider, verifyAndSaveAnyKey, PROV_META } = multiAiProviders;

const keysIn = (text: string) =>
  (text.match(/[\w.-]{20,}[\w-]/g) ?? []).filter((word) => detectProvider(word).provider);
const mask = (key: string) => `${key.slice(0, 8)}••••••••${key.slice(-4)}`;

/** The text with every key in it made unreadable. */
export const maskKeys = (text: string) =>
  keysIn(text).reduce((masked, key) => masked.replaceAll(key, mask(key)), text);

/** The key that the message hands over, if it does. */
export function pastedKey(text: string): string | undefined {
  const [key] = keysIn(text);
  return key && text.length - key.length <= MOST_OTHER_TEXT ? key : undefined;
}

export async function connectPastedKey(key: string): Promise<void> {
  const { provider } = detectProvider(key);
  const name = provider === 'gemini' || !provider ? 'Google AI' : PROV_META[provider].label;
  showUserMessage(`🔑 API 키 등록: ${mask(key)}`);
  const waiting = say('think', `⏳ ${name} API 키 연결을 확인하고 있습니다...`, { isPassing: true });
  const result = await verifyAndSaveAnyKey(key);
  removeMessage(waiting.id);
  if (!result.ok) {
    say('think', ['❌ ', bold('API 키 연결에 실패했습니다.'), `\n${result.error}`]);
    return;
  }
  if (result.billingWarning) {
    say('guide', [
      paragraph([
        '⚠️ ',
        bold(`${name} 키를 저장했습니다. 다만 크레딧이 없습니다.`),
        `\n${result.warningMessage ?? ''}`,
      ]),
      ...(provider === 'openai' || provider === 'claude' ? [creditButtons(provider)] : []),
    ]);
    showToast(`⚠️ ${name} 키 저장됨 — 단, API 크레딧(Billing) 충전이 필요합니다!`, 'error');
    return;
  }
  const share = ', 같은 회사 PC·웹에도 자동 공유됩니다!';
  say('hero', [
    paragraph(['🎉 ', bold(`${name} API 키(${result.masked})가 안전하게 등록되었습니다!`)]),
    card([
      '이제 ',
      bold('AI 비서 자유 질문 · 명세표 OCR · 견적서 Vision OCR 자동학습'),
      provider === 'gemini'
        ? `이 모두 본인 무료 한도(매일 ~250회)로 자동 활성화되었으며${share}`
        : `을 바로 쓰실 수 있으며${share}`,
    ]),
  ]);
  showToast(`🎉 ${name} API 키 연결 완료!`, 'success');
}
