/** The PC's one mail account, as the statement mails see it: with a provider, and a sender name of their own. */

import type { MailAccount } from '../../../main/channels';
import { getQuoteSupplierConfig, knownFirmName } from '../../books/profile';
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import { hostBridge, isDesktop } from '../../core/host';
import { DEFAULT_SMTP_PORT, getMailAccount, REMINDER_SENDER, saveMailAccount } from '../../mail/account';

const ACCOUNT_KEY = 'psm_batch_smtp_cfg_v1';
const DEFAULT_SENDER = '거래명세표 발송';
/** Nobody typed these: to a customer, a statement comes from the firm. */
const NOT_CHOSEN = [DEFAULT_SENDER, REMINDER_SENDER];

export const SMTP_PRESETS = {
  naver: { label: '🟢 네이버 메일', domain: 'naver.com', host: 'smtp.naver.com' },
  gmail: { label: '🔴 Gmail', domain: 'gmail.com', host: 'smtp.gmail.com' },
  daum: { label: '🟡 다음/카카오', domain: 'daum.net', host: 'smtp.daum.net' },
};
export type KnownProvider = keyof typeof SMTP_PRESETS;
export const KNOWN_PROVIDERS = Object.keys(SMTP_PRESETS) as KnownProvider[];

export interface SmtpAccountConfig extends MailAccount {
  provider: KnownProvider | 'custom';
}

const providerOf = (hostOrAddress: string) =>
  KNOWN_PROVIDERS.find((key) => hostOrAddress.toLowerCase().includes(SMTP_PRESETS[key].domain));

export const canSendPdfMail = () => hostBridge()?.sendHtmlPdfEmail !== undefined;
export const isConfigured = ({ user, pass }: MailAccount) => Boolean(user && pass);

/** Gmail's server is what the settings card starts with. It was chosen only if an account was saved that fits it. */
const isHostChosen = (account: MailAccount) =>
  account.host === SMTP_PRESETS.gmail.host
    ? isConfigured(account) && (providerOf(account.user) ?? 'gmail') === 'gmail'
    : Boolean(account.host);

export function loadBatchSmtpConfig(): SmtpAccountConfig {
  const saved = readLocalJson<Partial<MailAccount>>(ACCOUNT_KEY) ?? {};
  const supplier = getQuoteSupplierConfig();
  // Where there is a host, its account holds: the settings card edits it too.
  const stored = isDesktop() ? getMailAccount() : { ...getMailAccount(), ...saved, pass: '' };
  const user = stored.user || supplier.email || '';
  const hasHost = isDesktop() ? isHostChosen(stored) : Boolean(stored.host);
  const host = hasHost ? stored.host : SMTP_PRESETS[providerOf(user) ?? 'naver'].host;
  const fromName =
    [saved.fromName, knownFirmName(), stored.fromName].find((name) => name && !NOT_CHOSEN.includes(name)) ||
    DEFAULT_SENDER;
  return { ...stored, host, user, fromName, provider: providerOf(host) ?? 'custom' };
}

/** False when the account was not kept. Only a host keeps the password. */
export async function persistBatchSmtpConfig({ pass, ...open }: SmtpAccountConfig): Promise<boolean> {
  // The firm's own name was filled in, and follows when it changes.
  const fromName = open.fromName === knownFirmName() ? '' : open.fromName;
  const isKeptHere = writeLocal(ACCOUNT_KEY, JSON.stringify({ ...open, fromName }));
  // The host's name signs the reminders, and has a field of its own.
  return isDesktop() ? saveMailAccount({ ...open, pass, fromName: getMailAccount().fromName }) : isKeptHere;
}

export type AccountForm = Omit<SmtpAccountConfig, 'port'> & { port: string };

export function readSmtpForm({ provider, ...form }: AccountForm): SmtpAccountConfig {
  const user = form.user.trim();
  const isBareNaverId = provider === 'naver' && user && !user.includes('@');
  return {
    provider,
    host: provider === 'custom' ? form.host.trim() : SMTP_PRESETS[provider].host,
    port: (provider === 'custom' && Number(form.port)) || DEFAULT_SMTP_PORT,
    user: isBareNaverId ? `${user}@${SMTP_PRESETS.naver.domain}` : user,
    pass: form.pass.trim(),
    fromName: form.fromName.trim() || DEFAULT_SENDER,
  };
}
