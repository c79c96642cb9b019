/** A party's ledger settings reach the other devices as bracket tags at the start of its client memo. */
export type PartyRole = 'sales' | 'purchase' | 'other';

/** In the order in which they are written. */
const TAG_LABELS = {
  code: '장부번호',
  bookName: '장부명',
  role: '거래구분',
  vatCalc: '세금',
  tradeMethod: '거래방식',
  ledgerBook: '결제장부',
  balanceReport: '잔액출력',
  category: '분류',
  bankAccount: '계좌',
  ceo: '대표자',
  bizItem: '종목',
  mobile: '핸드폰',
  fax: '팩스',
  /** What else the party is called, as its users have said; separated by commas. */
  spellings: '다른이름',
} as const;

export type TaggedSetting = keyof typeof TAG_LABELS;
export type TaggedSettings = Partial<Record<TaggedSetting, string>>;

export const TAGGED_SETTINGS = Object.keys(TAG_LABELS) as TaggedSetting[];
export const ROLE_MARKERS: Record<PartyRole, string> = {
  sales: '[매출거래처]',
  purchase: '[매입거래처]',
  other: '',
};

const TAG = new RegExp(
  `\\[(?:(${Object.values(TAG_LABELS).join('|')}):([^\\]]*)|매출거래처|매입거래처)\\]\\s*`,
  'g',
);

/** Of two tags with the same label, the first counts. */
export function readMemoTags(memo: string): TaggedSettings {
  const settings: TaggedSettings = {};
  for (const [, label, value = ''] of memo.matchAll(TAG)) {
    const setting = TAGGED_SETTINGS.find((key) => TAG_LABELS[key] === label);
    if (setting) settings[setting] ??= value.trim();
  }
  return settings;
}

/** The user's own text. */
export const withoutMemoTags = (memo: string) => memo.replace(TAG, '').trim();

/** The tags and markers alone. */
export const memoTagsOf = (memo: string) => (memo.match(TAG) ?? []).map((tag) => tag.trim()).join(' ');

/** A square bracket would end the tag early and spill the rest into the user's text. */
const tagValue = (value = '') =>
  value
    .replaceAll('[', '(')
    .replaceAll(']', ')')
    .replace(/[\r\n]+/g, ' ')
    .trim();

export function writeMemoTags(settings: TaggedSettings, role: PartyRole, userMemo = ''): string {
  return withMemoTags([ROLE_MARKERS[role], userMemo].filter(Boolean).join(' '), settings);
}

/** The memo with more tags. */
export function withMemoTags(memo: string, settings: TaggedSettings): string {
  const tags = TAGGED_SETTINGS.map(
    (key) => tagValue(settings[key]) && `[${TAG_LABELS[key]}: ${tagValue(settings[key])}]`,
  );
  return [...tags, memo].filter(Boolean).join(' ');
}

export const listSpellings = (spellings = ''): string[] =>
  spellings
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean);

export const joinSpellings = (names: readonly string[]): string =>
  [...new Set(names.map((name) => name.replaceAll(',', ' ').trim()))].filter(Boolean).join(', ');

export function withSpelling(memo: string, name: string): string {
  const { spellings } = readMemoTags(memo);
  const tag = `[${TAG_LABELS.spellings}: ${tagValue(joinSpellings([...listSpellings(spellings), name]))}]`;
  return `${tag} ${memo.replace(new RegExp(`\\[${TAG_LABELS.spellings}:[^\\]]*\\]\\s*`, 'g'), '')}`.trim();
}

/** A party's book is called as the party, unless somebody has named it otherwise. */
export const withBookName = (memo: string, former: string, name: string): string =>
  memo.replace(new RegExp(`\\[${TAG_LABELS.bookName}:([^\\]]*)\\]`, 'g'), (tag, book: string) =>
    book.trim() === tagValue(former) ? `[${TAG_LABELS.bookName}: ${tagValue(name)}]` : tag,
  );
