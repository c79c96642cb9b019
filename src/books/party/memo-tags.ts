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
  /** Which details a job has filled in: see `markDetails`. */
  ofSite: '현장에서',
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

/** What a job may say of its site: neither where the party is registered nor who owns it. */
const SITE_DETAILS = { location: '주소', manager: '담당자' } as const;
type SiteDetail = keyof typeof SITE_DETAILS;

/** Whether the card has this detail only from a job. */
export const isOfSite = (memo: string, detail: SiteDetail): boolean =>
  (readMemoTags(memo).ofSite ?? '').includes(SITE_DETAILS[detail]);

/** The memo of a card that has these details from a job's site, or from whoever knows the party itself. */
export function markDetails(memo: string, details: readonly string[], areOfSite: boolean): string {
  const marked = (Object.keys(SITE_DETAILS) as SiteDetail[]).filter((detail) =>
    details.includes(detail) ? areOfSite : isOfSite(memo, detail),
  );
  const names = marked.map((detail) => SITE_DETAILS[detail]).join(', ');
  return names === (readMemoTags(memo).ofSite ?? '') ? memo : withTag(memo, 'ofSite', names);
}

/** The memo with this value of the tag in place of any other. */
export function withTag(memo: string, setting: TaggedSetting, value: string): string {
  const rest = memo.replace(new RegExp(`\\[${TAG_LABELS[setting]}:[^\\]]*\\]\\s*`, 'g'), '');
  return withMemoTags(rest, { [setting]: value }).trim();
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
  return withTag(memo, 'spellings', joinSpellings([...listSpellings(spellings), name]));
}

/** A party's book is called as the party, unless somebody has named it otherwise. */
export const withBookName = (memo: string, former: string, name: string): string =>
  memo.replace(new RegExp(`\\[${TAG_LABELS.bookName}:([^\\]]*)\\]`, 'g'), (tag, book: string) =>
    book.trim() === tagValue(former) ? `[${TAG_LABELS.bookName}: ${tagValue(name)}]` : tag,
  );
