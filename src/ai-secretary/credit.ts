/** Tells that a paid provider had no credit left and another one answered, and helps to mend it. */

import { multiAiProviders, type ProviderFallbackInfo } from '../ai-engine/api';
import { showToast } from '../core/toast';
import { openLink } from '../ui/files/open-link';
import { changeButtons, say } from './conversation';
import { bold, button, buttons, paragraph } from './parts';
import type { Message } from './types';

const QUIET_MS = 15 * 60_000;
/**
 * Holds the time in milliseconds of the last notice for each provider. It lives in memory, so a
 * reload forgets it.
 */
const lastTold = new Map<string, number>();

type PaidProvider = ProviderFallbackInfo['provider'];

/**
 * The provider travels in the args of both buttons, because buyCredit and checkCredit take it from
 * there and keep no state of their own.
 */
export const creditButtons = (provider: PaidProvider) =>
  buttons(
    button(`💳 ${multiAiProviders.PROV_META[provider].short} 크레딧 충전(Billing) ↗`, 'buyCredit', {
      provider,
    }),
    {
      label: '🔄 충전 후 재확인',
      look: 'ghost',
      busyLabel: '⏳ 확인중...',
      action: 'checkCredit',
      args: { provider },
    },
  );

export function tellNoCredit(provider: PaidProvider): void {
  // A provider not yet in the map counts as told at 0, so its first notice passes. After one at
  // 10:00, a call at 10:14 is silent and one at 10:15 speaks.
  if (Date.now() - (lastTold.get(provider) ?? 0) < QUIET_MS) return;
  // Calls that were silenced don't get here, so they never lengthen the quiet time.
  lastTold.set(provider, Date.now());
  const { label } = multiAiProviders.PROV_META[provider];
  const subscription = provider === 'claude' ? 'Claude Pro 웹 구독' : 'ChatGPT Plus 웹 구독';
  say('guide', [
    paragraph([
      bold(`⚠️ ${label} API 크레딧 부족(429)으로 무료 Gemini가 대신 답변했습니다.`),
      `\nAPI 키는 정상이지만 선불 API 크레딧 잔액이 0원(insufficient_quota)입니다. (${subscription}과 별도 충전 필요)`,
    ]),
    creditButtons(provider),
  ]);
}

export const buyCredit = ({ provider }: { provider: PaidProvider }) =>
  openLink(multiAiProviders.PROV_META[provider].billingUrl);

export async function checkCredit({ provider }: { provider: PaidProvider }, message: Message): Promise<void> {
  const { label } = multiAiProviders.PROV_META[provider];
  const { ok } = await multiAiProviders.testProviderLive(provider);
  if (!ok)
    return showToast(
      `⚠️ 아직 ${label} 크레딧 잔액이 부족합니다. Billing 충전 후 잠시 뒤 다시 눌러주세요.`,
      'error',
    );
  // Only the label of the pressed kind changes; its action and args stay, and the billing button
  // is returned as it was.
  changeButtons(message.id, (pressed) =>
    pressed.action === 'checkCredit' ? { ...pressed, label: '✅ 정상 복구됨!' } : pressed,
  );
  showToast(`🎉 ${label} 크레딧 정상 확인! 이제부터 ${label}로 답변합니다.`, 'success');
}
