/** A job that is told together with its price and what came for it, or is still to come. */

import { isOwed } from '../../../books/rules/claims/instalments';
import { claimOn } from '../../../books/rules/ledger/ledgers';
import { takeAppointment } from '../../../books/titles/appointment';
import { readMoney } from '../../../books/titles/money';
import { claimMeant } from '../../../books/titles/open-job';
import { portionsIn } from '../../../books/titles/payment-note';
import { hasProduct } from '../../../books/titles/priced-parts';
import { type PricedTitle, parseScheduleSmartTitle, workInTitle } from '../../../books/titles/smart-title';
import { findDays } from '../../../korean/days';
import { collapseSpaces, wordsLeft } from '../../../korean/text';
import { isOfMoney } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import type { IntentOf, ParsedIntent } from '../../intent';
import { newEventOf } from '../events/new-event';
import { hasSense } from '../facts';
import { isAsking, type Reading, readSentence } from '../reading';
import { asItem } from '../work-done';
import { paymentOf } from './kinds';

/** Without what is said about the money, which changes: 하늘카페 간판 for "하늘카페 간판 100만원에 하기로 했고 반은 받았어". */
function calledWork(title: string): string {
  const work = workInTitle(wordsLeft(title, portionsIn(title))).replace(
    /\s(?:중(?:에서?)?|에(?:\s?하기로.*)?|남(?:음|았\S*))$/,
    '',
  );
  return asItem(work.trim() || title);
}

type JobOrder = Partial<IntentOf<'create_event'>['params']>;
/** The job of the words, with what these say better than they do. */
function jobOf(reading: Reading, price: PricedTitle, known: JobOrder, reply = ''): ParsedIntent {
  const job = newEventOf(reading, price);
  return job.action === 'create_event'
    ? { ...job, params: { ...job.params, ...known }, reply: reply || job.reply }
    : job;
}

const WALK_IN = /(?<![가-힣])(?:(?:그냥|지나가던|일반|동네|현금)\s)?손님(?:이|한테서?|에게서?)?(?=\s)/;

/** 손님 현수막 4만원 카드, 현수막 팔았어 손님 현금 4만원: paid at once by somebody whom nobody keeps accounts for. */
export function readSaleToWalkIn(reading: Reading): ParsedIntent | undefined {
  if (!WALK_IN.test(reading.text) || reading.party.name || isAsking(reading)) return undefined;
  const text = collapseSpaces(`손님 ${reading.text.replace(WALK_IN, '')}`);
  const read = parseScheduleSmartTitle(text);
  // 손님 대기실 간판 is for a client who wasn't named.
  const isSold = (name: string) => hasProduct(name) && !WALK_IN.test(name);
  const isSale = read.hasPrice && !read.vendorName && read.items.every(({ name }) => isSold(name));
  if (!isSale || paymentOf(read, false).paymentStatus !== 'paid') return undefined;
  // The price stays in the title: what stands behind it says how it was paid.
  return jobOf(
    readSentence(text, reading),
    read,
    { title: takeAppointment(text).title },
    '📅 거래처 없이 적습니다.',
  );
}

/** A price that is said to be open: 간판 20만원 미수. */
const IS_OWED = new RegExp(String.raw`[원만천]\s?${wordsFor('owed')}(?:로|임)?[.!~]*$`);

/**
 * "하늘카페 간판 100만원 절반 받음", "현수막 9만원 설치 후 입금": the whole price is billed, and only what has come in is
 * received. What was paid in full is an entry of the ledger, and money for an open job pays that one.
 */
export function readPartlyPaidJob(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const { verbs, parties } = facts;
  // 간판 240만에 달았고 절반만 받았어: done, and not ordered.
  const isOrder = verbs.some(
    ({ verb, mood }) => mood === 'order' || (mood === 'noun' && (verb === 'add' || verb === 'handle')),
  );
  const isOther =
    isOrder || isAsking(reading) || hasSense(facts, 'sale', 'purchase', 'book', 'calendar', 'order');
  if (isOther || parties.length > 1 || reading.isVendor?.(party.name)) return undefined;
  const { price: read } = readMoney(text, party.name);
  if (!read) return undefined;
  const { isUnclear, ...payment } = paymentOf(read, false);
  const tellsOfPayment =
    payment.receipt !== undefined ||
    read.isPart ||
    (party.name !== '' &&
      (IS_OWED.test(text) || verbs.some((verb) => isOfMoney(verb) && verb.mood !== 'done')));
  if (!tellsOfPayment || payment.paymentStatus === 'paid') return undefined;
  // 하늘카페 간판 300만원 다음주에 준대, while just that is owed
  const claim = read.isClaimed ? claimMeant(text, party.name) : claimOn(party.name);
  if (isOwed(claim, read.rawSupplySum)) return undefined;
  // 간판 380만원에 계약했고 15일에 달기로 했어. 계약금 100만원도 들어왔어
  const toCome = findDays(text, { today: reading.today }).find(({ from }) => from > reading.today);
  const day = takeAppointment(text).day ?? toCome;
  // 어닝 80만원 12/28 선금 30만원 입금: no other day is known of it.
  const paid = day || !payment.receipt ? undefined : facts.days.find(({ from }) => from <= reading.today);
  const note = isUnclear
    ? '📅 얼마가 들어왔는지 분명하지 않아 받은 돈은 넣지 않았습니다.'
    : paid && '📅 돈이 들어온 날로 적었습니다. 아래 내용으로 캘린더 일정을 등록할까요?';
  return jobOf(
    readSentence(`${day?.from ?? ''} ${calledWork(text)}`, reading),
    read,
    { vendorName: party.name || read.vendorName, ...(paid && { date: paid.from }) },
    note,
  );
}
