/** Connects, tests and releases the keys of the AI providers. */
import './wizard.css';
import { useEffect, useRef, useState } from 'preact/hooks';
import { command } from '../../core/command';
import { slot } from '../../core/slot';
import { showToast } from '../../core/toast';
import {
  Badge,
  Button,
  cx,
  Hint,
  Icon,
  observable,
  openLink,
  quietEmoji,
  SmallButton,
  Stack,
  singleFlight,
  TextInput,
  type Tone,
  Toolbar,
  toneClass,
  useDraft,
  useEmitter,
  useObservable,
} from '../../ui';
import { aiKeysChanged, getProviderHealth } from '../health';
import { clearProviderKey, testProviderLive, verifyAndSaveAnyKey } from '../keys/verify';
import {
  ANTHROPIC_PREFIX,
  CLASSIC_GOOGLE_PREFIX,
  detectProvider,
  GOOGLE_KEY_HINT,
  KEY_FORM_HINT,
  maskKey,
  NEW_GOOGLE_PREFIX,
  OPENAI_PREFIX,
  PROV_META,
  PROVIDER_IDS,
  type ProviderId,
} from '../models/providers';
import { getActiveProvider, getKeys, hasAnyPersonalKey, setActiveProvider } from '../registry';
import { engineBadgeText, keyButtonLook, liveEngine } from './status';

/** Whether the assistant's drawer shows the key panel. */
export const keyPanelOpen = observable(false);
/** Opens the assistant's drawer for the key panel. */
export const showDrawerForKeys = slot<() => void>('showDrawerForKeys');

/** Without an argument it opens or closes. */
export const openAiApiKeyWizard = command('openAiApiKeyWizard', (show?: boolean): void => {
  const isOpen = keyPanelOpen.get();
  showDrawerForKeys();
  keyPanelOpen.set(show ?? !isOpen);
});

const TAB_LABELS: Record<ProviderId, string> = {
  gemini: '✨ Gemini (무료)',
  openai: '🤖 OpenAI GPT',
  claude: '🟣 Claude',
};
const KEY_LINKS: [ProviderId, string][] = [
  ['gemini', '🌐 Gemini 무료 키 ↗'],
  ['openai', '🤖 OpenAI 키 ↗'],
  ['claude', '🟣 Claude 키 ↗'],
];
const PLACEHOLDER = `${GOOGLE_KEY_HINT} (Gemini) / ${OPENAI_PREFIX}... (GPT) / ${ANTHROPIC_PREFIX}... (Claude)`;
const PREFIXES = [CLASSIC_GOOGLE_PREFIX, NEW_GOOGLE_PREFIX, OPENAI_PREFIX, ANTHROPIC_PREFIX]
  .map((prefix) => `${prefix}...`)
  .join(' / ');
const CLOSE_AFTER_MS = 1400;

type Say = (tone: Tone, text: string) => void;

async function testKey(provider: ProviderId, say: Say): Promise<void> {
  const { label } = PROV_META[provider];
  say('info', `⏳ ${label} 실제 호출·크레딧 잔액 테스트 중...`);
  const probe = await testProviderLive(provider);
  if (probe.ok) {
    say('success', `✅ ${label} 실제 호출 성공! (${probe.model || 'OK'}) — 정상 작동 중입니다.`);
    showToast(`✅ ${label} 정상 호출 확인 완료!`, 'success');
  } else if (probe.billingExhausted) {
    say(
      'warn',
      `⚠️ ${label} 키는 유효하지만 API 크레딧 잔액이 0원(insufficient_quota)입니다. [💳 충전↗]에서 충전 후 다시 테스트해 주세요!`,
    );
    showToast(`⚠️ ${label} 크레딧 잔액 부족(429) — Billing 충전 필요`, 'error');
  } else say('danger', `❌ ${label} 호출 실패: ${probe.message || '오류'}`);
}

function preferProvider(provider: ProviderId): void {
  liveEngine.set('');
  setActiveProvider(provider);
  showToast(`🤖 기본 AI 엔진을 [${PROV_META[provider].label}]로 전환했습니다!`, 'success');
}

async function releaseKey(provider: ProviderId): Promise<void> {
  liveEngine.set('');
  await clearProviderKey(provider);
  showToast(`🔑 [${PROV_META[provider].label}] 키 연결을 해제했습니다.`, 'info');
}

function ConnectedKey({ provider, value, say }: { provider: ProviderId; value: string; say: Say }) {
  const [isTesting, setTesting] = useState(false);
  const { icon, label, billingUrl } = PROV_META[provider];
  const isExhausted = getProviderHealth(provider).status === 'quota_exhausted';
  const isActive = getActiveProvider() === provider;
  const test = () => {
    setTesting(true);
    return testKey(provider, say).finally(() => setTesting(false));
  };
  return (
    <li class={cx('ais-key-row', isExhausted && 'exhausted')}>
      <span class="ais-key-name">
        <b>
          {icon} {label}
        </b>{' '}
        <code>{maskKey(value)}</code>{' '}
        {isExhausted ? (
          <Badge tone="warn">[⚠️ 크레딧부족]</Badge>
        ) : (
          isActive && <Badge tone="success">[사용중]</Badge>
        )}
      </span>
      <Toolbar>
        {provider !== 'gemini' && (
          <SmallButton title="실제 1토큰 호출로 크레딧·연결 상태 즉시 확인" onClick={test}>
            {isTesting ? '⏳' : '🔄 테스트'}
          </SmallButton>
        )}
        {isExhausted && (
          <SmallButton title="API 선불 크레딧 충전 페이지 열기" onClick={() => openLink(billingUrl)}>
            💳 충전↗
          </SmallButton>
        )}
        {!isActive && <SmallButton onClick={() => preferProvider(provider)}>사용</SmallButton>}
        <SmallButton variant="danger" onClick={() => releaseKey(provider)}>
          해제
        </SmallButton>
      </Toolbar>
    </li>
  );
}

/** The wizard without a frame. */
function ApiKeyWizard() {
  useEmitter(aiKeysChanged);
  const draft = useDraft(() => ({ key: '' }));
  useObservable(draft);
  const input = useRef<HTMLInputElement>(null);
  const [status, setStatus] = useState<{ tone: Tone; text: string }>();
  const [isConnecting, setConnecting] = useState(false);
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  const say: Say = (tone, text) => setStatus({ tone, text });
  useEffect(() => {
    input.current?.focus();
    return () => clearTimeout(closing.current);
  }, []);

  const keys = getKeys();
  const active = hasAnyPersonalKey() && getActiveProvider();
  const connected = PROVIDER_IDS.filter((provider) => keys[provider]);

  async function check(pasted: string): Promise<void> {
    const text = pasted.trim();
    if (!text) return say('warn', `⚠️ 복사한 API 키(${KEY_FORM_HINT})를 입력해 주세요.`);
    setConnecting(true);
    say('info', '⏳ API 키 유형 자동인식 및 실시간 연결 테스트 중...');
    const saved = await verifyAndSaveAnyKey(text).finally(() => setConnecting(false));
    if (!saved.ok) return say('danger', `❌ ${saved.error || '연결 실패'}`);
    draft.set({ key: '' });
    liveEngine.set('');
    const { label } = saved;
    if (saved.billingWarning) {
      say('warn', `⚠️ ${saved.warningMessage || 'API 크레딧 잔액 부족(429)'}`);
      showToast(`⚠️ ${label} 키 저장됨 — 단, API 크레딧(Billing) 충전이 필요합니다!`, 'error');
      return;
    }
    say('success', `✅ ${label} 연결·실호출 성공! (${saved.masked}) — AI 비서·견적학습 모두 활성화됨`);
    showToast(`🎉 ${label} API 키 연결 완료!`, 'success');
    closing.current = setTimeout(() => openAiApiKeyWizard(false), CLOSE_AFTER_MS);
  }
  const latest = useRef(check);
  latest.current = check;
  // Enter and both buttons start the same check, once.
  const [connect] = useState(() => singleFlight((text: string) => latest.current(text)));

  async function paste(): Promise<void> {
    const text = await navigator.clipboard?.readText().catch(() => undefined);
    if (text === undefined) {
      say('warn', '입력칸을 클릭하고 Ctrl+V로 붙여넣은 뒤 [연결]을 눌러주세요.');
      input.current?.focus();
      return;
    }
    if (text.trim()) draft.set({ key: text.trim() });
    const { provider, key } = detectProvider(text);
    if (provider) return connect(key);
    say('warn', `⚠️ 클립보드에 API 키(${PREFIXES})가 없습니다. 발급 페이지에서 복사해 주세요!`);
  }

  function choose(provider: ProviderId): void {
    if (keys[provider]) {
      preferProvider(provider);
      return;
    }
    say(
      'warn',
      `💡 [${PROV_META[provider].label}] 키가 아직 등록되지 않았습니다. 아래 링크에서 키를 발급받아 붙여넣어 주세요!`,
    );
    input.current?.focus();
  }

  return (
    <Stack gap={3} class="ais-key-wizard">
      <div id="ais-prov-tabs" class="ais-prov-tabs">
        {PROVIDER_IDS.map((provider) => (
          <button
            key={provider}
            data-provider={provider}
            class={cx('ais-prov-tab', keys[provider] && 'has-key', active === provider && 'active')}
            aria-pressed={active === provider}
            onClick={() => choose(provider)}
          >
            <span class="ais-prov-dot" />
            {TAB_LABELS[provider]}
          </button>
        ))}
      </div>
      {connected.length > 0 && (
        <ul id="ais-key-connected-box" class="ais-key-connected">
          {connected.map((provider) => (
            <ConnectedKey key={provider} provider={provider} value={keys[provider]} say={say} />
          ))}
        </ul>
      )}
      <section class="ais-key-step">
        <h4>
          <span class="ais-key-number">1</span>원하는 AI 서비스에서 API 키 발급
        </h4>
        <Hint>
          <b>무료 이용</b>: Google Gemini 추천 (신용카드 없이 매일 ~250회 무료)
        </Hint>
        <Hint>
          <b>유료 API 키</b>: GPT·Claude 키 연동 시 한도 넉넉 & 최고 지능 (※ 웹 월정액 구독과는 별도 API 키)
        </Hint>
        <Toolbar>
          {KEY_LINKS.map(([provider, label]) => (
            <SmallButton key={provider} onClick={() => openLink(PROV_META[provider].keyUrl)}>
              {quietEmoji(label)}
            </SmallButton>
          ))}
        </Toolbar>
      </section>
      <section class="ais-key-step">
        <h4>
          <span class="ais-key-number">2</span>
          <span>
            복사한 키를 붙여넣으면 <b>Gemini / GPT / Claude를 자동 인식</b>해 연결합니다!
          </span>
        </h4>
        <div class="ais-key-entry">
          <TextInput
            id="ais-key-inp"
            type="password"
            autocomplete="off"
            aria-label="API 키"
            placeholder={PLACEHOLDER}
            inputRef={input}
            {...draft.bind('key')}
            onEnter={() => connect(draft.get().key)}
          />
          <Button id="ais-key-paste-btn" onClick={paste}>
            📋 붙여넣기
          </Button>
          <Button id="ais-key-save-btn" variant="primary" onClick={() => connect(draft.get().key)}>
            {isConnecting ? '확인중...' : '연결'}
          </Button>
        </div>
        <p
          id="ais-key-status-msg"
          class={cx('ais-key-status', status && toneClass(status.tone))}
          role="status"
        >
          {status?.text}
        </p>
      </section>
    </Stack>
  );
}

/** For the assistant's drawer, below its header. */
export function ApiKeyPanel() {
  if (!useObservable(keyPanelOpen)) return null;
  return (
    <section id="ais-apikey-panel" class="ais-apikey-panel open">
      <header>
        <h3>
          <Icon emoji="🔑" /> AI 엔진 API 키 연결 (Gemini 무료 · GPT · Claude)
        </h3>
        <SmallButton id="ais-key-close-btn" onClick={() => openAiApiKeyWizard(false)}>
          닫기
        </SmallButton>
      </header>
      <ApiKeyWizard />
    </section>
  );
}

/** Says whether a key is connected, and opens the wizard. */
export function ApiKeyButton() {
  useEmitter(aiKeysChanged);
  const { text, title, look } = keyButtonLook();
  return (
    <SmallButton id="ais-apikey-btn" class={look} title={title} onClick={() => openAiApiKeyWizard()}>
      {text}
    </SmallButton>
  );
}

/** Names the engine that answers, in the drawer's header. */
export function EngineBadge() {
  useEmitter(aiKeysChanged);
  useObservable(liveEngine);
  return (
    <span id="ais-engine-badge" class="ais-engine-badge">
      {engineBadgeText()}
    </span>
  );
}
