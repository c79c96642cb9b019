/** A sheet's money in won, whatever unit its heads or a note above them name. */
import { formatAmount } from '../../core/values/money';
import { plainText } from '../../core/values/text';
import { MONEY_UNIT, notedUnit, wonIn } from '../../korean/money/printed-unit';
import type { Heading, Role } from './headings';
import { type Cell, findHeads, type Row } from './heads';

const UNIT_ABOVE = new RegExp(`(?:^|[\\t\\n])\\s*[([]\\s*${MONEY_UNIT}\\s*[)\\]]`);
const MONEY: readonly Role[] = ['price', 'amount', 'money', 'fee', 'charge', 'vat', 'discount', 'balance'];
const NUMBER = /^(\(?[-₩\s]*)(\d[\d,]*(?:\.\d+)?)(\s*\)?)$/;

/** What one is worth in each column: a head may say "단가(원)" beside "금액(천원)", and a note above it "단위: 천원". */
function wonOfColumns(headings: readonly Heading[], noted: number): number[] {
  const columns: number[] = [];
  for (const [at, { text, role }] of headings.entries()) {
    const [, own, unit = ''] = /((백만|천|만)?\s*원)(?![가-힣])/.exec(text) ?? [];
    // A head that spans several columns stands in the first.
    const ofFirst = text ? 1 : (columns[at - 1] ?? 1);
    columns.push(own ? wonIn(unit) : MONEY.includes(role) ? noted : ofFirst);
  }
  return columns;
}

function inWon(cell: Cell, worth: number): Cell {
  if (typeof cell === 'number') return cell * worth;
  const [, before, digits, after] = NUMBER.exec(cell.trim()) ?? [];
  return digits ? before + formatAmount(Number(digits.replaceAll(',', '')) * worth) + after : cell;
}

const textOf = (rows: readonly Row[]) => rows.map((row) => row.map(plainText).join('\t')).join('\n');

/** With the unit that is named without saying of which column, or of whole won that were typed under it. */
export function withMoneyInWon(rows: readonly Row[]): { rows: readonly Row[]; openUnit: string } {
  const heads = findHeads(rows);
  const [first] = heads;
  const noted =
    notedUnit(textOf(rows)) || (UNIT_ABOVE.exec(textOf(rows.slice(0, first?.at ?? 0)))?.[1] ?? '');
  if (!first) return { rows, openUnit: noted && `${noted}원` };
  const columns = heads.map(({ headings }) => wonOfColumns(headings, wonIn(noted)));
  if (columns.flat().every((worth) => worth === 1)) return { rows, openUnit: '' };
  const scaled = rows.map((row, at) => {
    const worths = columns[heads.findLastIndex(({ end }) => end <= at)];
    return row.map((cell, column) => ((worths?.[column] ?? 1) > 1 ? inWon(cell, worths![column]!) : cell));
  });
  const isTyped = scaled.flat().some((cell) => /^\d{10,}$|\d,\d{3},\d{3},\d{3}/.test(plainText(cell)));
  const inHead = new RegExp(MONEY_UNIT).exec(textOf(rows.slice(first.at, first.end)))?.[1];
  return isTyped ? { rows, openUnit: `${noted || inHead}원` } : { rows: scaled, openUnit: '' };
}
