/** What members have sent each other to be used again: links, bank accounts and phone numbers. */

export type SharedKind = 'link' | 'account' | 'phone';

const BANKS = `국민|신한|우리|하나|농협|NH|기업|IBK|카뱅|카카오뱅크|토스뱅크|새마을|신협|우체국|부산|대구|경남|광주|전북|수협`;

const PATTERNS: Record<SharedKind, RegExp> = {
  link: /(?:https?:\/\/|www\.)[^\s<>"')]+/gi,
  account: new RegExp(`(?:${BANKS})\\s*\\d[\\d\\s-]{7,18}\\d`, 'g'),
  // An account number may hold the digits of a phone number.
  phone: /(?<!\d)(?:01[016-9]|02|0[3-6][1-5]|1[568]\d\d)-?\d{3,4}-?\d{4}/g,
};

export const SHARED_KINDS: Record<SharedKind, string> = {
  link: '🔗 링크',
  account: '🏦 계좌',
  phone: '📞 연락처',
};

export interface SharedItem {
  kind: SharedKind;
  value: string;
}

export const sharedItemsIn = (text: string): SharedItem[] =>
  (Object.keys(PATTERNS) as SharedKind[]).flatMap((kind) =>
    [...new Set(text.match(PATTERNS[kind])?.map((value) => value.trim()))].map((value) => ({ kind, value })),
  );
