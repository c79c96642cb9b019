/** Money that a sentence tells of, or orders to book: a card where it is certain, and else one that leaves it open. */

import { isWages } from '../../../books/documents/carry-over';
import { NO_SUPPLIER } from '../../../books/party/vendors';
import { openBetween, type Whose } from '../../../books/party/whose';
import { isOwed } from '../../../books/rules/claims/instalments';
import { claimOn } from '../../../books/rules/ledger/ledgers';
import { dayOfBill, dueDayIn } from '../../../books/titles/appointment';
import { withDiscount } from '../../../books/titles/discount';
import {
  asksForOpenMoney,
  type MoneyOption,
  moneyOptions,
  readMoney as readTitle,
} from '../../../books/titles/money';
import { remindsOfMoney } from '../../../books/titles/money-to-come';
import { withoutSum } from '../../../books/titles/named-sums';
import { isByClient, isCostOwed, payoutIn, saysOwedByUs } from '../../../books/titles/payout';
import { namesGoods } from '../../../books/titles/priced-parts';
import { isMovedBefore } from '../../../books/titles/spending';
import {
  clientOfTitle,
  proposedClientsIn,
  withoutClient,
  withoutNames,
} from '../../../books/titles/title-client';
import { workOr } from '../../../books/titles/title-items';
import { formatWon } from '../../../core/values/money';
import { isBill } from '../../../korean/own-costs';
import { newSumIn } from '../../../korean/said-anew';
import { collapseSpaces, wordsLeft } from '../../../korean/text';
import { likelihood } from '../../../korean/usage/usage';
import { isOfMoney, isPredicate, type Verb } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, type ParsedIntent } from '../../intent';
import { newEventOf, readTitledJob, reminderOf } from '../events/new-event';
import { hasSense } from '../facts';
import { isAsking, type Reading, readSentence } from '../reading';
import { asItem } from '../work-done';
import { isBareApproval } from '../yes-and-no';
import {
  boughtElsewhere,
  daysOf,
  isForClient,
  methodOf,
  optionsFor,
  readEntry,
  siteOf,
  withSite,
} from './entry';
import { goodsOf, isTradeWord } from './goods';
import { DEFAULT_ITEMS } from './kinds';
import { readPartlyPaidJob, readSaleToWalkIn } from './paid-job';
import { namesDoor, POINTS_BACK, withNewParty, withNewPayee } from './payees';
import {
  endsUnread,
  isAboutLedger,
  isDueLater,
  isMoneyAlone,
  isOfSeveral,
  ledgerRefusal,
  ONE_BY_ONE,
  stillToCome,
  tellAllOwed,
} from './refusals';
import { readSettledParty } from './settled-party';

/** Short, since a name or a sum alone completes the order. */
export const askFor = (party: string) => `💵 ${party && `[${party}] `}얼마인가요? 금액만 말씀하셔도 됩니다.`;
export const ASKS_WHERE_SPENT =
  '💸 쓴 돈으로 적어 드릴게요. 어디에 쓰셨나요? 가게나 받는 분의 이름만 말씀하셔도 됩니다.';
const missing = (what: 'party' | 'amount', vendorName: string, question: string) =>
  intent('create_ledger_entry', { ledgerEntry: { vendorName }, missing: what }, question);

/** 통장에 200만원 들어왔네: a button for each who owes just that. */
function whoHasOpen(options: readonly MoneyOption[]): Whose | undefined {
  const choices = options.flatMap(({ isAnybodys, party: name }) =>
    isAnybodys && name ? { name, isNew: false } : [],
  );
  return choices[0] && { written: '', party: '', isKnown: false, choices };
}

/** 카페 온도 계약금 300만원 들어왔어, where 카페 온도 성수점 is known: another branch may pay for itself. */
function askParty({ text, facts }: Reading): ParsedIntent {
  const proposed = proposedClientsIn(text);
  const names = proposed.map(({ name }) => name);
  const list = names.map((name) => `[${name}]`).join(', ');
  const question = list && `🏢 ${list} 말씀이신가요? 거래처 이름을 끝까지 말씀해 주세요.`;
  // 1203호, where two customers live behind such a door: a button for each.
  const open = names[1] ? openBetween(proposed[0]!.part ?? '', names) : undefined;
  // (주)정우건 150만원 입금: all that a bank has written of the name.
  const said = collapseSpaces(wordsLeft(text, [...facts.amounts, ...facts.days, ...facts.verbs]));
  const whose = open?.written
    ? { ...open, choices: open.choices.filter(({ isNew }) => !isNew) }
    : list
      ? undefined
      : clientOfTitle(said, '').open;
  const ledgerEntry = { vendorName: '' };
  return intent(
    'create_ledger_entry',
    { ledgerEntry, missing: 'party', whose: whose ?? whoHasOpen(moneyOptions(text)) },
    // Of a bank's list, each line is asked for by itself.
    question ||
      `📒 ${facts.amounts.map(({ value }) => formatWon(value)).join(', ')}, 어느 거래처인가요? 이름만 말씀하셔도 됩니다.`,
  );
}

const quoted = (words: readonly string[]) => words.map((word) => `"${word}"`).join(', ');
const notesOf = (
  { party, lastVendor, newName, deduction }: Reading,
  name: string,
  unread: readonly string[],
) =>
  [
    name === lastVendor &&
      !party.name &&
      `거래처 이름을 찾지 못해 방금 말씀하신 [${lastVendor}]의 거래로 적었습니다.`,
    newName === name && `처음 보는 거래처라 [${name}]을(를) 새로 등록합니다.`,
    unread.length > 0 && `${quoted(unread)}은(는) 알아듣지 못했습니다.`,
    deduction && `깎아 준 ${formatWon(deduction)}은 청구한 거래를 열어 따로 줄여 주세요.`,
  ].filter(Boolean);

/** Only the user knows what the money is, or which of several sums: the card has a button for each. */
function openCard(
  reading: Reading,
  options: readonly MoneyOption[],
  known: object = {},
): ParsedIntent | undefined {
  const { text, facts, party, today } = reading;
  // Where nothing tells whose it is, no kind of money is likelier than the question.
  if (options[0]?.isAnybodys && facts.amounts[0] && !party.name) return askParty(reading);
  const { name, unread } = goodsOf(text, facts);
  const words = unread.filter((word) => !isPredicate(word)).join(' ');
  const paymentMethod = methodOf(text, facts);
  const sums = options.map(({ sum }) => sum);
  const payee = options.find(({ kind }) => kind === 'spent')?.party;
  // 타일공 최씨 75만원 김영희: two are named, of whom one isn't paid.
  const isElsewhere =
    payee && party.isCertain && party.name !== payee && reading.isVendor?.(party.name) !== true;
  const ledgerEntry = {
    date: dayOfBill(text) ?? daysOf(reading).find((day) => day.to <= today)?.to ?? today,
    itemName: asItem(` ${workOr(withoutSum(withoutClient(name || words, payee ?? ''), sums), '')}`).trim(),
    ...((facts.senses.has('credit') ||
      (payee && (isCostOwed(text, payee) || likelihood('paidOut', text) < 0.2))) && {
      paymentStatus: 'unpaid',
    }),
    ...(paymentMethod && { paymentMethod }),
    ...known,
    memo: siteOf(reading, party.name) || (isElsewhere ? party.name : ''),
  };
  return options[0] && intent('create_ledger_entry', { ledgerEntry, options });
}

/** 대한아크릴 50만원 월요일에 보내야 돼, 하늘카페 아직 30만원 안 줬어: that much is open in the books. A promise for goods has to be of just that sum. */
function isOwedAlready({ text, facts, party }: Reading): boolean {
  const [sum] = facts.amounts;
  if (!sum || !party.isCertain) return false;
  const hasGoods = goodsOf(text, facts).name !== '';
  // 안내판 88만 보냈다는데 아직 안 들어왔어: whatever was said before, it hasn't come.
  const last = facts.verbs.findLast(isOfMoney);
  const isPromised = last?.isNegated || facts.verbs.some(({ mood }) => mood === 'coming');
  return [true, false].some((isSales) => {
    const claim = claimOn(party.name, isSales);
    return hasGoods ? isPromised && isOwed(claim, sum.value) : claim.total >= sum.value;
  });
}

const REST = new RegExp(wordsFor('rest'));
/** 간판 49만원 새로 달았고 월말에 준대: the work was done, whenever it is paid. */
function beforeWhatIsToCome(reading: Reading, vendorName: string): ParsedIntent | undefined {
  const { text, facts } = reading;
  const has = (...wanted: Verb[]) =>
    facts.verbs.some(
      ({ verb, mood, isNegated }) =>
        wanted.includes(verb) && !isNegated && (mood === 'done' || mood === 'link'),
    );
  // 목수 이씨 노임 56만원 아직 못 줬어: he has worked, and is owed it.
  // 박반장 4일 100만원 입금 부탁드려요: he asks for it.
  const isWageOpen =
    !remindsOfMoney(text, reading.today) &&
    facts.verbs.some((verb) => isOfMoney(verb) && verb.mood === 'coming') &&
    payoutIn(text);
  if (isOwedAlready(reading)) return undefined;
  const named = withNewParty(withNewPayee(reading));
  if (isWageOpen || facts.verbs.some(({ verb, isNegated }) => verb === 'pay' && isNegated)) {
    const ways = optionsFor(named, vendorName || named.party.name).filter(({ kind }) => kind !== 'paid');
    if (ways[0]?.kind === 'spent') return openCard(named, ways, { paymentStatus: 'unpaid' });
  }
  const isMoved = has('receive', 'pay');
  const isOfWork = goodsOf(text, named.facts).name !== '' || has('work');
  // 도배 잔금 30만원 내일 보낼게요: the work was billed before.
  const isRest = REST.test(text) && facts.amounts.every(({ role }) => role === 'balance');
  if (isRest || !(isMoved || (isOfWork && !isWages(text)))) return undefined;
  const toCome = facts.verbs.filter(({ mood, isNegated }) => mood === 'coming' || isNegated);
  const done = withNewParty(readSentence(wordsLeft(text, toCome), reading));
  const waysOf = (one: Reading) => optionsFor(one, vendorName || one.party.name);
  if (isMoved) return openCard(done, waysOf(done));
  // 메뉴판 4만원 다음주에 준대: nothing has come yet, also where just that is owed.
  const owedIn = (one: Reading) =>
    waysOf(one)
      .filter(({ kind }) => !['received', 'paid', 'repaid'].includes(kind))
      .map((way) => (way.kind === 'spent' ? { received: 0, ...way } : way));
  // Who promises it tells whose money it is, but 입금 부탁드립니다 seems to tell that it has come.
  const owed = owedIn(named);
  return openCard(done, owed[0] ? owed : owedIn(done), { paymentStatus: 'unpaid' });
}
const notYet = (reading: Reading, vendorName: string) =>
  beforeWhatIsToCome(reading, vendorName) ?? stillToCome(reading);

const PLEADS = /부탁|바[라랍람]|요망|요청드|주[세시십]/;
/** 잔금 입금 부탁드립니다: nothing is paid yet, whoever wrote it to whom. What is due already is shown, and other sums are asked about. */
function readPlea(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party, isOwed, hasOpenSale } = reading;
  const { name: vendorName } = party;
  const last = facts.verbs.at(-1);
  const isPlea = last?.mood === 'coming' && isOfMoney(last) && PLEADS.test(text.slice(last.start, last.end));
  if (!isPlea) return undefined;
  const isDue = isOwed?.(vendorName) || hasOpenSale?.(vendorName);
  const isPayable = text.includes('납부');
  return (
    (isDue ? undefined : beforeWhatIsToCome(reading, vendorName)) ??
    (vendorName ? intent('query_vendor', { vendorName }) : intent('query_top_unpaid', { isPayable }))
  );
}

/** 2차 기성, 준공금, 공사대금: what a client pays for. */
const IS_FOR_WORK = /^(?:\d[차회])?(?:기성금?|중도금|준공금?|(?:추가)?공사(?:비|대금))?$/;

/** The card of the money that the words tell of. */
function cardFor(reading: Reading, named: string): ParsedIntent | undefined {
  const { text, facts } = reading;
  const read = readEntry(reading, named);
  if (!read) return undefined;
  // 최미장 잔금 68만 줬어, after an advance
  const options = optionsFor(reading, named);
  if (options.some(({ isRest }) => isRest)) return openCard(reading, options);
  const entry = withSite(read.entry, reading);
  const { vendorName } = entry;
  const isForJob = entry.entryType === 'purchase' && (!vendorName || isForClient(reading, vendorName));
  const isOrdered = facts.verbs.some(({ verb }) => verb === 'add');
  if (entry.paymentStatus !== 'unpaid' && !isOrdered && isDueLater(reading, entry.date))
    return notYet(reading, vendorName);
  // Who is owed something needs a name, but what the firm has rather bought itself doesn't: 명함 다시 찍은 거 4만원 카드.
  const isSpent = entry.entryType === 'purchase' || (read.options[0]?.kind === 'spent' && !isByClient(text));
  // 마지막 손님 연하장 5만원 카드로 하셨어요: who has paid at once needs none.
  const isSoldForCash =
    !vendorName &&
    entry.entryType === 'sales' &&
    entry.paymentStatus === 'paid' &&
    !facts.verbs.some(isOfMoney);
  if (!vendorName && !isSoldForCash && (!isSpent || (!read.isCertain && entry.paymentStatus === 'unpaid')))
    return askParty(reading);
  if (!read.isCertain || isSoldForCash || endsUnread(facts)) {
    const itemName = entry.itemName === DEFAULT_ITEMS[entry.entryType] ? '' : entry.itemName;
    return openCard(reading, read.options, { ...entry, itemName });
  }
  // Who is owed something has a name, but for an office that asks for a tax or a fine.
  const isPaid =
    entry.paymentStatus === 'paid' || (!vendorName && !saysOwedByUs(text) && !/매입|입고/.test(text));
  if (isForJob && !isPaid && !dueDayIn(text)) return missing('party', '', ASKS_WHERE_SPENT);
  const site = isForJob && vendorName ? `${vendorName} ` : '';
  const lost = read.unread.filter(
    (word) =>
      !isPredicate(word) &&
      !IS_FOR_WORK.test(word) &&
      // 302호 김영희, for 푸른빌라 302호 김영희
      !`현장 ${vendorName} ${entry.itemName}`.split(' ').includes(word),
  );
  const payee = isForJob ? NO_SUPPLIER : vendorName;
  const notes = notesOf(reading, payee, lost);
  return intent(
    'create_ledger_entry',
    {
      ledgerEntry: {
        ...entry,
        ...(isForJob && isPaid && { paymentStatus: 'paid' }),
        vendorName: payee,
        itemName: `${site}${entry.itemName}`,
        autoExecute: read.isPlain,
      },
    },
    notes.length ? `📒 ${notes.join(' ')} 맞는지 확인해 주세요!` : '',
  );
}

/**
 * A short yes books the draft that waits. A clear order books by itself, any other shows its card first. What no rule reads is
 * left to a model, or to `readMoney`.
 */
export function readLedgerOrder(said: Reading): ParsedIntent | undefined {
  const reading = withNewPayee(said);
  const { text, facts, party, ledgerDraft, today, lastVendor = '' } = reading;
  if (ledgerDraft && isBareApproval(text))
    return intent('create_ledger_entry', { ledgerEntry: { ...ledgerDraft, autoExecute: true } });
  const { amounts } = facts;
  if (amounts.length && isOfSeveral(reading)) return ONE_BY_ONE;
  // 받은 돈 20만원 아니고 25만원이야: it was noted before.
  const job =
    amounts.length && !newSumIn(text) ? (readSaleToWalkIn(reading) ?? readPartlyPaidJob(reading)) : undefined;
  const known = job ?? readPlea(reading);
  if (known) return known;
  const isLater = facts.days.some(({ from }) => from > today) && !hasSense(facts, 'calendar');
  // 간판값 10일에 준대, where 내일 3시 수금 방문 is a visit.
  const isTold = amounts.length > 0 || (party.isCertain && !facts.times[0] && !isAsking(reading));
  if (isTold && isLater && remindsOfMoney(text, today)) return reminderOf(reading);
  const refusal = ledgerRefusal(reading, () => beforeWhatIsToCome(reading, party.name));
  if (refusal) return refusal;
  if (!amounts.length || !isAboutLedger(facts) || !isMoneyAlone(reading) || endsUnread(facts))
    return undefined;
  // 별빛식당 간판, 철거 박사장: a name that isn't known yet, so the last party isn't meant.
  const { first } = goodsOf(text, facts);
  const isSomebodyElse =
    withNewParty(reading).newName !== undefined ||
    namesDoor(facts) ||
    // 원장님이 | 30만원 먼저 주셨어: of the last party.
    (first !== '' && !isTradeWord(first) && !POINTS_BACK.test(first) && !/님(?:이|께서)?$/.test(first));
  // 배너 하나 팔았어 4만원, after something was bought
  const isSoldToOther =
    facts.verbs.some(({ verb }) => verb === 'sell') && reading.isVendor?.(lastVendor) === true;
  const vendorName = party.name || (isSomebodyElse || isSoldToOther ? '' : lastVendor);
  if (!vendorName) return undefined;
  // A second sum says what is left: 하늘카페 30만원 입금 잔액 120만원, 계약금 1000만원 잔금 3400만원. 도배 10만원 장판 16만원 외상 are two sales.
  const hasRest =
    amounts.length > 1 && amounts.some(({ role }) => role === 'balance') && !facts.senses.has('credit');
  const found = hasRest ? openCard(reading, optionsFor(reading, vendorName)) : cardFor(reading, vendorName);
  // A customer who was spoken of is no supplier.
  const type = found?.action === 'create_ledger_entry' ? found.params.ledgerEntry['entryType'] : undefined;
  return party.name || type === 'sales' || type === 'collection' || type === 'prepaid_in' ? found : undefined;
}

/**
 * What a model would find out: who the party is, or what the sum is. Without one, somebody new is taken by his name, and
 * what is open is asked for.
 */
export function readMoney(said: Reading): ParsedIntent | undefined {
  const reading = withNewParty(withNewPayee(said));
  const { text, facts, party, seesMoney, today } = reading;
  if (seesMoney === false || !isMoneyAlone(reading)) return undefined;
  const vendorName = party.name;
  const isMoved = facts.verbs.some(isOfMoney);
  // 30만원 선결제했습니다. 물건은 다음 주에 옵니다: that day is the goods'.
  const isLater = facts.days.some(({ to }) => to > today) && !isMovedBefore(text);
  if (!facts.amounts.length) {
    // Numbers without a unit may be sums: 하늘카페 간판 62, 도배 250에 해주고 다 받았어. Else the books know what is open: 하늘카페 잔금 이미 받았어.
    // 계약금 30 받았어, right after his job was entered
    const isOfLast = !vendorName && !reading.newName && isAboutLedger(facts);
    const whose = isOfLast ? (reading.lastVendor ?? '') : vendorName;
    const found = (/\d/.test(text) ? isMoved || !isLater : isMoved && party.isCertain)
      ? openCard(reading, optionsFor(reading, whose), whose ? { vendorName: whose } : {})
      : undefined;
    // 전기요금 냈어
    const isPaidBill = isBill(text) && facts.verbs.some((verb) => isOfMoney(verb) && verb.mood === 'done');
    return (
      found ??
      readSettledParty(reading, true) ??
      (isPaidBill || isAboutLedger(facts) ? missing('amount', vendorName, askFor(vendorName)) : undefined)
    );
  }
  // 한길빌라 잔금 300만원 입금: the one client with an open job that is called by this place.
  const [owner, ...others] = (isMoved && reading.newName && reading.partiesAt?.(vendorName)) || [];
  if (owner && !others[0] && reading.hasOpenSale?.(owner)) return cardFor(reading, owner);
  const card = isLater && !isAboutLedger(facts) ? undefined : cardFor(reading, vendorName);
  if (card) return card;
  if (isLater && facts.senses.has('paid')) return notYet(reading, vendorName);
  // 메뉴판 44만원에서 40만원으로: the job may stand in the books with its first price.
  const lowered = withDiscount(text) && readTitledJob(reading);
  if (lowered) return lowered;
  const { price, options } = readTitle(text);
  // 하늘카페 현수막 5만원: a job with its price
  const isJob = !isMoved && !text.includes(`${vendorName}에서`);
  if (price && isJob && namesGoods(withoutNames(text))) return newEventOf(reading, price);
  // A price on a day to come is that of a job, unless it is a bill that the firm has to pay by then.
  const ways =
    options && !asksForOpenMoney(text, vendorName)
      ? options.map((option) => boughtElsewhere(option, reading))
      : optionsFor(reading, vendorName);
  if (isLater) return isBill(text) ? openCard(reading, ways, { paymentStatus: 'unpaid' }) : undefined;
  return openCard(reading, ways);
}

/** 하늘카페에서 350만원 들어왔는데, 이실장 월급 280 보냈어: whatever else is told, the user knows what the sum is. */
export function openMoney(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party, seesMoney } = reading;
  if (seesMoney === false || !(facts.amounts[0] || facts.verbs.some(isOfMoney)) || isAsking(reading))
    return undefined;
  if (asksForOpenMoney(text, party.name))
    return intent(
      'explain_ledger',
      { vendorName: party.name, isPurchase: false },
      `📒 [${party.name}]${tellAllOwed(party.name)}`,
    );
  return openCard(withNewParty(withNewPayee(reading)), optionsFor(reading, party.name));
}
