/** Rows that were copied out of a bank account's list, each as its owner would tell it. */
import { collapseSpaces } from './text';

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
export function bankListIn(text: string): readonly string[] {
  const [head = '', ...lines] = text.split(NEXT_ROW).filter((line) => line.trim());
  if (!head.includes('\t') || !lines[0]) return [];
  const titles = cellsOf(head).map((title) => title.replace(/\s|\(.*\)/g, ''));
  const at = (column: RegExp) => titles.findIndex((title) => column.test(title));
  const [day, came, went] = [at(COLUMNS.day), at(COLUMNS.came), at(COLUMNS.went)];
  if (day < 0 || came < 0 || went < 0) return [];
  const names = NAMES.map(at).filter((column) => column >= 0);
  const told = lines.flatMap((line) => {
    const cells = cellsOf(line);
    const [received, paid] = [sumIn(cells[came]), sumIn(cells[went])];
    const [, year, month, date] = DAY.exec(cells[day] ?? '') ?? [];
    const isTotal = !month && !DAY.test(line.trim());
    if (isTotal) return [];
    if (!month || !(received || paid) || (received && paid)) return '';
    const when = [year, month, date].filter(Boolean).join(year ? '-' : '/');
    const name = names.map((column) => cells[column] ?? '').find((cell) => cell && !HOW_IT_MOVED.test(cell));
    const sum = `${(received || paid).toLocaleString('ko')}원`;
    if (received) return collapseSpaces(`${when} ${name ?? ''} ${sum} 입금`);
    return name ? `${when} ${name}에 ${sum} 이체했어` : `${when} ${sum} 출금`;
  });
  return told.every(Boolean) ? told : [];
}
