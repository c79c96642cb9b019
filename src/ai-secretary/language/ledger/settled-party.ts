/** Money that has settled what is open: 하늘카페 입금됨. */
import { claimOn } from '../../../books/rules/ledger/ledgers';
import { sumsIn } from '../../../books/titles/named-sums';
import { roleOf } from '../../../books/titles/payout';
import { unsaidSum } from '../../../books/titles/unsaid-sum';
import type { Span } from '../../../korean/span';
import { isOfMoney } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, type ParsedIntent } from '../../intent';
import { isWord, type Sense, type Word } from '../facts';
import { isAsking, type Reading } from '../reading';
import { methodOf } from './entry';
import { isSomebody, isTradeWord } from './goods';
import { ARRIVES } from './kinds';
import { MOVES_MONEY } from './refusals';

/** And whoever has cleared what was open: 외상값 싹 정리했어, 외상 깔끔하게 털었어 */
const IS_ALL = new RegExp(
  `${wordsFor('receiveAll', 'rest')}|전액|나머지|남은|(?:정리|청산)(?:했|함)|털[었음]`,
);
/** What stands for all that is open: 나머지 입금됐어, 남은 돈 다 받았어, 김씨 일당 줬어, 물품대금 다 보냈어. */
const REST = new RegExp(
  `^(?:(?:물품|거래|외상|자재|공사)?대금|공사비|전액|나머지|남은|남은\\S|돈|거|것|금액|${wordsFor('labour', 'wage', 'materialCost')})(?:[은는도을를])?$`,
);

const OF_MONEY: readonly (Sense | undefined)[] = ['partial', 'debt', 'credit', 'paid', 'payable'];

/**
 * 하늘카페 입금됨, 삼거리식당 다 갚았어: the sum is the open balance, or is asked for. `isAnyhow`: whatever else is told, as in 하늘카페 드디어
 * 나머지 다 입금했어 휴.
 */
export function readSettledParty(reading: Reading, isAnyhow = false): ParsedIntent | undefined {
  const { facts, party, text, today, lastVendor = '' } = reading;
  const { verbs, senses, spans } = facts;
  const last = verbs.at(-1);
  if (!last || !isOfMoney(last) || last.isNegated || facts.parties.length > 1 || sumsIn(text)[0])
    return undefined;
  const isMoved = last.mood === 'done' || (last.mood === 'noun' && last === spans.at(-1));
  if (!isMoved || isAsking(reading)) return undefined;
  const isOpen = last.verb === 'pay' ? reading.isOwed : reading.hasOpenSale;
  // 돈 받았어, after the job of somebody who owes it; 방금 다 보냈어, after the question what the firm owes
  const isLast = !party.name && lastVendor !== '' && isOpen?.(lastVendor) === true;
  const vendorName = isLast ? lastVendor : party.isCertain ? party.name : '';
  if (!vendorName) return undefined;
  const [when] = facts.days;
  const isDay = when?.from === when?.to;
  // 이번 달 대금 다 보냈어, 12월분 결제함: more may be open than that.
  const isOfMonth = (span: Span) =>
    (span === when && !isDay) || (isWord(span) && /^\d{1,2}월[분치]$/.test(span.text));
  const isPrice = (span?: Span) =>
    span !== undefined && isWord(span) && /[값비](?:[을를은는이가]|으로)?$/.test(span.text);
  const openBills = [true, false].flatMap((isSales) => claimOn(vendorName, isSales).open);
  const isOfBill = ({ text }: Word) =>
    openBills.some(({ row }) => row.title.includes(text.replace(/[값비]$/, '')));
  // What the money was for may tell which bill: 현수막 값 받았어, 자동문 수리비 주셨어.
  const isPaidFor = (span: Span) =>
    isWord(span) &&
    (isPrice(span) || isPrice(spans[spans.indexOf(span) + 1])) &&
    (isTradeWord(span.text) || isOfBill(span));
  const namesMoney = (span: Span) =>
    isPaidFor(span) || (isWord(span) && (REST.test(span.text) || OF_MONEY.includes(span.sense)));
  const isUnderstood = (span: Span) =>
    span.kind === 'party' ||
    span === last ||
    namesMoney(span) ||
    isOfMonth(span) ||
    (span === when && when.to <= today) ||
    // 사장님이 | 방금 주셨어
    isSomebody(span) ||
    (isWord(span) &&
      (['filler', 'all'].includes(span.sense ?? '') ||
        // A word that points to the last job: 방금 거 다 받았어.
        (span.sense === 'just' && (isLast || !/[거꺼것]$/.test(span.text)))));
  // 시안 보냈어 is about no money; 대한아크릴에 바로 보냈어 is, where something is owed.
  const isMoney =
    MOVES_MONEY.test(text.slice(last.start, last.end)) ||
    spans.some(namesMoney) ||
    isOpen?.(vendorName) === true;
  if (!(isAnyhow || spans.every(isUnderstood)) || !isMoney) return undefined;
  // 전액 is also the answer to how much of that month's.
  const isMonthOnly = spans.some(isOfMonth) && !text.startsWith('전액 ');
  const paymentMethod = methodOf(text, facts);
  // 하늘카페한테 돈 받음
  const role = ARRIVES.test(text.slice(last.start, last.end)) ? 'payer' : roleOf(party.said, party.name);
  const amount = unsaidSum(text, vendorName, role && role === 'payer');
  return intent('settle_party', {
    vendorName,
    ...(amount && { amount }),
    isAll: !isMonthOnly && !senses.has('partial') && (senses.has('all') || IS_ALL.test(text)),
    ...(when && isDay && { date: when.from }),
    ...(paymentMethod && { paymentMethod }),
    ...(role && { role }),
  });
}
