/** The AI providers, and how a pasted key shows whose it is. */
import { settings } from '#settings';

export type ProviderId = 'gemini' | 'openai' | 'claude';

export interface Provider {
  id: ProviderId;
  label: string;
  short: string;
  icon: string;
  keyUrl: string;
  billingUrl: string;
}

/** In the order in which lists of providers are shown. */
export const PROV_META: Readonly<Record<ProviderId, Provider>> = {
  gemini: {
    id: 'gemini',
    label: 'Google Gemini',
    short: 'Gemini',
    icon: '✨',
    keyUrl: settings.googleKeyPageUrl,
    billingUrl: settings.googleKeyPageUrl,
  },
  openai: {
    id: 'openai',
    label: 'OpenAI GPT',
    short: 'GPT',
    icon: '🤖',
    keyUrl: `${settings.openAiPlatformUrl}/api-keys`,
    billingUrl: `${settings.openAiPlatformUrl}/settings/organization/billing/overview`,
  },
  claude: {
    id: 'claude',
    label: 'Anthropic Claude',
    short: 'Claude',
    icon: '🟣',
    keyUrl: `${settings.anthropicConsoleUrl}/settings/keys`,
    billingUrl: `${settings.anthropicConsoleUrl}/settings/billing`,
  },
};

export const PROVIDER_IDS = Object.keys(PROV_META) as ProviderId[];
export const isProviderId = (value: unknown): value is ProviderId =>
  PROVIDER_IDS.includes(value as ProviderId);

export const CLASSIC_GOOGLE_PREFIX = 'AIza';
export const NEW_GOOGLE_PREFIX = 'AQ.';
/** How nearly every classic key begins, for the texts that help to recognise one. */
export const USUAL_GOOGLE_START = 'AIzaSy';
export const OPENAI_PREFIX = 'sk-';
export const ANTHROPIC_PREFIX = 'sk-ant-';

/** The OpenAI form would accept an Anthropic key, so it is tried last. */
const KEY_FORMS: readonly [ProviderId, RegExp][] = [
  ['gemini', /^AIza[\w-]{20,60}$/],
  ['gemini', /^AQ\.[\w.-]{20,120}$/],
  ['claude', /^sk-ant-[\w-]{20,220}$/],
  ['openai', /^sk-(?:proj-|svcacct-)?[\w-]{20,220}$/],
];

const cleanKey = (pasted: unknown) => String(pasted ?? '').replace(/[\s"'<>]/g, '');

export function detectProvider(pasted: unknown): { provider: ProviderId | ''; key: string } {
  const key = cleanKey(pasted);
  return { provider: KEY_FORMS.find(([, form]) => form.test(key))?.[0] ?? '', key };
}

export const GOOGLE_KEY_HINT = `${CLASSIC_GOOGLE_PREFIX}... 또는 ${NEW_GOOGLE_PREFIX}...`;
export const KEY_FORM_HINT = `Gemini: ${GOOGLE_KEY_HINT} / GPT: ${OPENAI_PREFIX}... / Claude: ${ANTHROPIC_PREFIX}...`;

export const maskKey = (key: string, shown = 8) => `${key.slice(0, shown)}••••${key.slice(-4)}`;
