/** What banks and card companies write to the phone, as its owner would tell it: "12/28 박정민 20,000,000원 입금". */
import { BANK, CARD_COMPANY } from './codes';
import { isBill } from './own-costs';
import { collapseSpaces } from './text';

/** "BC카드정산 482,300원 입금": what customers have paid by card, some days later. But 신한카드로 was how one of them paid. */
export const CARD_COMPANY_PAYS = new RegExp(
  String.raw`(?<![가-힣])(?:${CARD_COMPANY}카드|카드사|카드\s?(?:매출|정산)(?:금|대금)?)(?!\S*(?:으?로|승인))\S*(?:\s(?:매출|정산|대금|입금)\S*)*\s[\d,.만천원]+\s?(?:정산\s?)?(?:입금|들어[왔옴온])`,
  'i',
);
const SENT_BY_WEB = String.raw`\[?Web\s?발신\]?`;
/** What is left on the account, or was bought since the last bill. */
const BALANCE = String.raw`(?:잔액|누적액?|합계|한도)\s?[:：]?\s?-?[\d,]+\s?원?`;
const WHEN = String.raw`(?:\d{4}[/.-])?(\d{1,2}[/.-]\d{1,2})[\s,]*\d{1,2}:\d{2}(?::\d{2}(?!\d))?`;
const MY_ACCOUNT = String.raw`(?:→|->)\s?(?:(?:내|나의)\s)?(?:\S+\s)?\S*(?:통장|계좌)\S*`;
/** No other text has such a number, or both a time and a balance. */
const IS_MESSAGE = new RegExp(
  [
    `^\\s*${SENT_BY_WEB}`,
    String.raw`\d[\d-]*\*{2}|\*{2}[\d-]*\d`,
    `${WHEN}.*${BALANCE}|${BALANCE}.*${WHEN}`,
    MY_ACCOUNT,
    `^\\s*\\[?(?:MG)?${BANK}\\]?[\\s,]*[입출]금\\s?[\\d,]+원`,
    `^\\s*\\[?${CARD_COMPANY}카드\\S*\\s?승인`,
    String.raw`^\s*\[?[입출]금\]?\s?[\d,]+원?\s\S+$`,
  ].join('|'),
  'i',
);
/** Money that hasn't moved, or has come back. */
const HAS_NOT_MOVED = /취소|거절|부탁|바랍|요청|예정|안내|주세요/;
const SUM = /(?<![\d*,-])(?:\d{1,3}(?:,\d{3})+|\d+(?=원))원?/;
/** Neither the sum nor whose it is: the account and its owner, and how the bank calls the move. */
const OTHERS = [
  /\[[^\]]*\]/g,
  new RegExp(
    `${CARD_COMPANY}(?:카드)?(?:\\(\\d+\\)|\\d{4})?(?=\\s?승인)|${CARD_COMPANY}카드(?=.*승인)`,
    'gi',
  ),
  /[\d-]*\*[\d*-]*|[가-힣]\*+[가-힣]*(?:\s?고객)?님?/g,
  /(?:전자금융|인터넷|모바일|스마트|타행|대체|오픈뱅킹|자동|FB|CD)*(?:입금|출금|이체)(?:액|됨)?|승인|일시불|할부|\d+개월/g,
  new RegExp(`(?<!\\S)(?:MG)?${BANK}[,:]?(?!\\S)`, 'gi'),
  /(?<!\S)[\d(),.:-]+(?!\S)|(?<!\S)님이?(?!\S)|,/g,
];

/** Money that a bank or a card company says has moved. */
export interface BankMove {
  /** As its owner would tell it. */
  told: string;
  /** "12/28" or "2026-12-28"; empty where it isn't named. */
  day: string;
  /** Who has sent or got it; empty where only the bank knows. */
  name: string;
  sum: number;
  hasCome: boolean;
}

function moveOf(day: string, name: string, sum: number, by: 'card' | 'out' | 'in'): BankMove {
  const won = `${sum.toLocaleString('ko')}원`;
  // 급여, 국민건강보험: what it was for.
  const out = name ? `${name}${isBill(name) ? '' : '에'} ${won} 이체했어` : `${won} 출금`;
  const told = { card: `${name}에서 ${won} 카드로 샀어`, out, in: `${name} ${won} 입금` }[by];
  return { told: collapseSpaces(`${day} ${told}`), day, name, sum, hasCome: by === 'in' };
}

/** Nothing for any other text. */
function readBankMessage(text: string): BankMove | undefined {
  if (!IS_MESSAGE.test(text) || HAS_NOT_MOVED.test(text)) return undefined;
  const without = (left: string, other: RegExp | string) => left.replace(other, ' ');
  const [when = '', day = ''] =
    new RegExp(WHEN).exec(text) ?? /(?<!\S)(\d{1,2}\/\d{1,2})(?!\S)/.exec(text) ?? [];
  const moved = [when, SENT_BY_WEB, BALANCE, MY_ACCOUNT].map((part) => new RegExp(part || '^', 'gi'));
  const move = moved.reduce(without, text);
  const [sum = ''] = SUM.exec(move) ?? [];
  if (!sum) return undefined;
  const name = collapseSpaces([sum, ...OTHERS].reduce(without, move));
  const by = /승인/.test(move) ? 'card' : /출금/.test(move) ? 'out' : /입금/.test(move) ? 'in' : undefined;
  return by && (by !== 'card' || name) ? moveOf(day, name, Number(sum.replace(/\D/g, '')), by) : undefined;
}

// ---- rows that were copied out of an account's list, each as its owner would tell it

const COLUMNS = {
  day: /^(?:거래|처리|이체)?(?:일시|일자|날짜|일)$/,
  came: /^(?:입금|맡기신|들어온)\S*$/,
  went: /^(?:출금|찾으신|나간|지급)\S*$/,
} as const;
/** Who paid or was paid; 적요 often says only how the money moved. */
const NAMES = [/보낸|받는|받은|의뢰인|상대|예금주/, /기재|내용|통장표시/, /적요|메모/];
const DAY = /^(?:(\d{4})[./-])?(\d{1,2})[./-](\d{1,2})(?!\d)/;
/** 타행이체, 전자금융 */
const HOW_IT_MOVED =
  /^(?:(?:전자금융|인터넷|모바일|스마트|타행|당행|대체|오픈뱅킹|자동|펌|FB|CD|ATM|뱅킹|입금|출금|이체|송금)+)$/i;

const cellsOf = (line: string) => line.split('\t').map(collapseSpaces);
const sumIn = (cell = '') => (/^[\d,]+\s?원?$/.test(cell) ? Number(cell.replace(/\D/g, '')) : 0);

/** Also once a field has taken the line breaks out: each row begins with its day. */
const NEXT_ROW = /\n|(?<![\t\n])(?=\d{4}[./-]\d{1,2}[./-]\d{1,2}[^\t\n]*\t)/;

/** Nothing for any other table. A list of which one row can't be read is none: its money would be missing. */
function bankListIn(text: string): readonly BankMove[] {
  const [head = '', ...lines] = text.split(NEXT_ROW).filter((line) => line.trim());
  if (!head.includes('\t') || !lines[0]) return [];
  const titles = cellsOf(head).map((title) => title.replace(/\s|\(.*\)/g, ''));
  const at = (column: RegExp) => titles.findIndex((title) => column.test(title));
  const [day, came, went] = [at(COLUMNS.day), at(COLUMNS.came), at(COLUMNS.went)];
  if (day < 0 || came < 0 || went < 0) return [];
  const names = NAMES.map(at).filter((column) => column >= 0);
  const moves = lines.map((line) => {
    const cells = cellsOf(line);
    const [received, paid] = [sumIn(cells[came]), sumIn(cells[went])];
    const [, year, month, date] = DAY.exec(cells[day] ?? '') ?? [];
    const isTotal = !month && !DAY.test(line.trim());
    if (isTotal) return 'total';
    if (!month || !(received || paid) || (received && paid)) return undefined;
    const when = [year, month, date].filter(Boolean).join(year ? '-' : '/');
    const name = names.map((column) => cells[column] ?? '').find((cell) => cell && !HOW_IT_MOVED.test(cell));
    return moveOf(when, name ?? '', received || paid, received ? 'in' : 'out');
  });
  return moves.includes(undefined) ? [] : moves.filter((move) => typeof move === 'object');
}

const BORDERS = [/(?=\[Web\s?발신)/i, /\n\s*\n/, /\n/];

/** Those of a text that holds nothing else: a list, or messages, of which several may have been copied together. */
export function bankMovesIn(text: string): readonly BankMove[] {
  const listed = bankListIn(text);
  if (listed[0]) return listed;
  if (!/[입출]금|승인/.test(text)) return [];
  const one = (part: string) => readBankMessage(collapseSpaces(part));
  for (const border of BORDERS) {
    const parts = text.split(border).filter((part) => part.trim());
    const moves = parts.flatMap((part) => one(part) ?? []);
    if (moves[1] && moves.length === parts.length) return moves;
  }
  return [one(text) ?? []].flat();
}
