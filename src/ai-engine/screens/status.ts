/** What the assistant's header says about the engine that answers. */
import { observable } from '../../core/observable';
import { getProviderHealth } from '../health';
import { PROV_META, type ProviderId } from '../models/providers';
import { getActiveProvider, hasAnyPersonalKey } from '../registry';

/** The model that gave the last answer. It stays until the user changes a key or the provider. */
export const liveEngine = observable('');

const withoutCredit = (provider: ProviderId) => getProviderHealth(provider).status === 'quota_exhausted';

export function keyButtonLook() {
  const { id, icon, short, label } = PROV_META[getActiveProvider()];
  if (!hasAnyPersonalKey()) return { text: '🔑 API키', title: MANAGE, look: 'none' };
  if (!withoutCredit(id)) return { text: `${icon} ${short} 연결됨`, title: MANAGE, look: 'connected' };
  return {
    text: `⚠️ ${short} 크레딧부족`,
    title: `${label} API 크레딧 잔액 부족(429) — 클릭하여 Billing 충전 또는 재확인 (현재 Gemini 자동전환 중)`,
    look: 'quota-warn',
  };
}
const MANAGE = 'AI API 키 연결 · 관리 (Gemini 무료 · OpenAI GPT · Claude)';

const ENGINES: Record<ProviderId, string> = {
  gemini: 'Gemini AI',
  openai: 'OpenAI GPT',
  claude: 'Claude AI',
};

export function engineBadgeText(): string {
  const active = getActiveProvider();
  if (liveEngine.get()) return liveEngine.get();
  if (withoutCredit(active)) return `⚠️ ${PROV_META[active].short} 크레딧부족 → Gemini 자동전환`;
  return `⚡ 명령 즉시실행 + ${ENGINES[active]}`;
}
