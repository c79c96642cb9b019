/** What members have sent each other to be used again: links, bank accounts and phone numbers. */

import { BANK } from '../../../korean/codes';

export type SharedKind = 'link' | 'account' | 'phone';

const PATTERNS: Record<SharedKind, RegExp> = {
  link: /(?:https?:\/\/|www\.)[^\s<>"')]+/gi,
  account: new RegExp(String.raw`(?:카뱅|${BANK})\s*\d[\d\s-]{7,18}\d`, 'g'),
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
