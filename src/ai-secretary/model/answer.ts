/** Mends what a model answered before it is carried out: it does nothing that the user didn't order. */
import type { ModelData } from '../../ai-engine/api';
import { isSalesDirection, isSettlement, SETTLEMENT_KINDS } from '../../books/documents/directions';
import { sameValue } from '../../core/sync/merge/values';
import { formatWon } from '../../core/values/money';
import type { DaySpan } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { findParties } from '../../korean/names/parties';
import { isNobody } from '../../korean/trade-words';
import { isOfMoney } from '../../korean/verbs';
import { findCalendarEventsForAiAction } from '../actions/events/find-events';
import { QUOTE_DRAFTED } from '../actions/quote';
import { conversation } from '../conversation';
import {
  type IntentOf,
  intent,
  type MemoryToSave,
  type ParsedIntent,
  readModelIntent,
  sayOnly,
  type WantedEvent,
} from '../intent';
import { newEventOf } from '../language/events/new-event';
import { readWithoutModel } from '../language/last-resort';
import { readEntry } from '../language/ledger/entry';
import { DEFAULT_ITEMS, tellsOfMoney } from '../language/ledger/kinds';
import { ASKS_WHERE_SPENT } from '../language/ledger/orders';
import { ledgerRefusal } from '../language/ledger/refusals';
import { isAsking, type Reading } from '../language/reading';
import { checkEntry } from '../money/booking';
import { extractQuoteDraftFromAiFallback, normalizeAiQuoteDraft } from '../quotes/draft';
import type { AiLedgerSpec, EntryType } from '../types';
import { isAboutBooking, withoutClaims } from './claims';
import { noteOnFigures } from './figures';
import { isQuoteDraftIntent } from './prompt';

const NOTHING_DONE = 'ℹ️ 이 답변으로 장부나 일정이 바뀌지는 않았습니다.';
export const HOW_TO_ORDER =
  'ℹ️ 아직 아무것도 등록하거나 바꾸지 않았습니다. "OO업체 거래내역에 현수막 50,000원 추가해줘"나 "내일 3시 OO업체 시공 일정 잡아줘"처럼 한 번에 말씀해 주세요.';

/** A quote was asked for, and the model wrote it into its words. */
function withQuote({ text, parties }: Reading, answer: ParsedIntent): ParsedIntent {
  if (answer.action === 'draft_quote' || !isQuoteDraftIntent(text)) return answer;
  const copyText = answer.action === 'none' ? (answer.params.copyText ?? '') : '';
  const found = extractQuoteDraftFromAiFallback(text, answer.reply, copyText, parties);
  const draft = normalizeAiQuoteDraft(found);
  return draft ? intent('draft_quote', { quoteDraft: { ...draft } }) : answer;
}

const SAID = ['vendorName', 'entryType', 'date', 'amount', 'vatMode', 'paymentStatus'] as const;

/** Whether the user's own words order exactly this entry. What a model adds to them is for a card. */
function isOrdered(reading: Reading, entry: AiLedgerSpec): boolean {
  const own = readEntry(reading, entry.vendorName, 'billed');
  const isPlain = own?.isPlain === true && reading.party.name === entry.vendorName;
  return isPlain && SAID.every((key) => sameValue(own.entry[key], entry[key]));
}

interface Named {
  vendorName: string;
  date: string;
}

/** 하늘카페 소개로 온 새봄분식: somebody new may be named beside a known client. */
const isNamed = ({ facts, rest }: Reading, vendorName: string) =>
  facts.parties.some(({ name }) => name === vendorName) ||
  rest.replace(/\s/g, '').includes(vendorName.replace(/\s/g, ''));

/** 정우건업 is asked about, and the model takes it for 정우건설. */
function forNamedParty(reading: Reading, answer: ParsedIntent): ParsedIntent {
  const { party } = reading;
  const { params } = answer;
  const vendorName = 'vendorName' in params ? params.vendorName : undefined;
  if (!party.isCertain || !vendorName || isNamed(reading, vendorName)) return answer;
  return { ...answer, params: { ...params, vendorName: party.name } } as ParsedIntent;
}

/**
 * What the user's words name stands, whatever the model made of it, and the card says so. Of a picture the model's
 * reading stays: 하늘카페 현장 자재 is said of a vendor's receipt.
 */
function asSaid(
  reading: Reading,
  days: readonly DaySpan[],
  { vendorName, date }: Named,
  isFromPicture: boolean,
) {
  const { party, today } = reading;
  const isOther = party.isCertain && vendorName !== '' && party.name !== vendorName;
  const isKept = isFromPicture || (isOther && isNamed(reading, vendorName));
  const [day, ...others] = days;
  const saidDay = day && !others.length && day.from === day.to ? day.from : undefined;
  const isOtherDay = saidDay !== undefined && date !== '' && saidDay !== date;
  return {
    vendorName: isOther && !isKept ? party.name : vendorName,
    date: isOtherDay && !isFromPicture ? saidDay : date,
    notes: [
      isOther && `말씀하신 거래처는 [${party.name}]인데 AI는 [${vendorName}](으)로 읽었습니다.`,
      isOtherDay && `말씀하신 날짜는 ${saidDay}인데 AI가 적은 날짜는 ${date}입니다.`,
    ].filter(Boolean),
    isKept,
    isDayGuessed: !day && date !== '' && date !== today,
  };
}
const AS_SAID = '말씀하신 대로 적었으니 맞는지 확인해 주세요!';

const directionName = (type: EntryType) =>
  isSettlement(type) ? SETTLEMENT_KINDS[type].titleTag : type === 'sales' ? '출고·매출' : '입고·매입';

const LEAST_SUM = 1000;

function withEntry(
  reading: Reading,
  answer: IntentOf<'create_ledger_entry'>,
  isFromPicture: boolean,
): ParsedIntent {
  // 취소해 달라는 말 must not become the offer to book.
  const refusal = ledgerRefusal(reading);
  if (refusal) return refusal;
  const entry = checkEntry(answer.params.ledgerEntry);
  if (!entry || entry.problem) return { ...answer, reply: '' };
  const isPartyGuessed =
    !isFromPicture &&
    !reading.party.name &&
    entry.vendorName === reading.lastVendor &&
    !isNamed(reading, entry.vendorName);
  // 폐기물 처리비 12만원 나감, after a job for 하늘카페: who was spoken of is no supplier.
  if (isPartyGuessed && !isSalesDirection(entry.entryType) && !reading.isVendor?.(entry.vendorName))
    return intent('create_ledger_entry', { ledgerEntry: {}, missing: 'party' }, ASKS_WHERE_SPENT);
  const named = asSaid(reading, reading.facts.days, entry, isFromPicture);
  const { vendorName, date } = named;
  const isKnown = reading.parties.includes(vendorName);
  // 화장실 표지판 is for nobody of that name.
  if (!isKnown && isNobody(vendorName))
    return intent('create_ledger_entry', { ledgerEntry: {}, missing: 'party' });
  const own = readEntry(reading, vendorName, 'billed')?.entry;
  // 삼백 is three million, or three hundred thousand, and never 300 won.
  if (!own && entry.amount < LEAST_SUM)
    return intent('create_ledger_entry', { ledgerEntry: { vendorName }, missing: 'amount' });
  const { senses, verbs } = reading.facts;
  // 외상값 털었어 may be said by either side.
  const isMoved = tellsOfMoney(reading) || verbs.some(isOfMoney);
  const told = isMoved && readEntry(reading, vendorName)?.entry.entryType;
  const isOtherSum = own !== undefined && own.amount !== entry.amount;
  // 50만원인데 반만 받았대: the model may have worked it out.
  const isPart = senses.has('partial') || verbs.some(({ verb }) => verb === 'discount');
  const isAsTyped = !isFromPicture && !isPart;
  const corrected = [
    ...named.notes,
    isOtherSum &&
      `말씀하신 금액은 ${formatWon(own.amount)}인데 AI는 ${formatWon(entry.amount)}으로 읽었습니다.`,
  ].filter(Boolean);
  const notes = [
    ...corrected,
    isPartyGuessed && `거래처 이름을 찾지 못해 방금 말씀하신 [${vendorName}]의 거래로 적었습니다.`,
    named.isDayGuessed && `말씀에 날짜가 없어 ${date}은(는) AI가 적은 날짜입니다.`,
    told && told !== entry.entryType
      ? `말씀은 [${directionName(told)}](으)로 들리는데 AI는 [${directionName(entry.entryType)}](으)로 읽었습니다.`
      : isSalesDirection(entry.entryType) &&
        reading.isVendor?.(vendorName) &&
        `[${vendorName}]은(는) 지금까지 매입처였는데 AI는 받을 돈 쪽으로 읽었습니다.`,
    !isKnown && `처음 보는 거래처라 [${vendorName}]을(를) 새로 등록하면서 기장합니다.`,
    !reading.facts.amounts.length && `말씀에 금액이 없어 ${formatWon(entry.amount)}은 AI가 적은 금액입니다.`,
  ].filter(Boolean);
  const ledgerEntry = {
    ...entry,
    ...{ vendorName, date },
    // The model may have put the VAT into its sum.
    ...(isOtherSum && isAsTyped && { amount: own.amount, vatMode: own.vatMode }),
  };
  const autoExecute = !corrected.length && entry.autoExecute && isOrdered(reading, entry);
  const reply = notes.length
    ? `📒 ${notes.join(' ')} ${corrected.length && isAsTyped && !named.isKept ? AS_SAID : '맞는지 확인해 주세요!'}`
    : '';
  return { ...answer, params: { ledgerEntry: { ...ledgerEntry, autoExecute } }, reply };
}

function withJob(reading: Reading, answer: IntentOf<'create_event'>, isFromPicture: boolean): ParsedIntent {
  const job = withJobSum(reading, answer);
  const { vendorName: read = '', date: day = '', title = '' } = job.params;
  const { days } = reading.factsFor('ahead');
  const { vendorName, date, notes, isKept } = asSaid(
    reading,
    days,
    { vendorName: read, date: day },
    isFromPicture,
  );
  if (!notes.length) return job;
  const params = { ...job.params, vendorName, date, title: read ? title.replace(read, vendorName) : title };
  return {
    ...job,
    params,
    reply: `📅 ${notes.join(' ')} ${job.reply || (isKept ? '맞는지 확인해 주세요!' : AS_SAID)}`,
  };
}

/** A job's card has no field for its sum, so it is the one of the user's words, as the form reads them. */
function withJobSum(reading: Reading, answer: IntentOf<'create_event'>): IntentOf<'create_event'> {
  const { amount, ...params } = answer.params;
  const { amounts, vat } = reading.facts;
  const isSaid = amounts.some(({ value }) => value === amount);
  if (!amount || (isSaid && !vat.length)) return { ...answer, reply: '' };
  const own = newEventOf(reading);
  const { amount: sum, hasVat, vatMode } = own.action === 'create_event' ? own.params : {};
  const reply = sum ? '' : '📅 금액은 분명하지 않아 넣지 않았습니다. 아래 내용으로 캘린더 일정을 등록할까요?';
  return { ...answer, params: { ...params, ...(sum && { amount: sum, hasVat, vatMode }) }, reply };
}

/** The model talks of booking what the user's words name: that is for a card. */
function proposedEntry(reading: Reading, reply: string): ParsedIntent | undefined {
  if (isAsking(reading) || !isAboutBooking(reply)) return undefined;
  const { name } = reading.party;
  // 하늘카페도 미소치과도: whose sum it is, nobody can tell.
  const own = name && reading.facts.parties.length === 1 ? readEntry(reading, name, 'billed') : undefined;
  // A sum alone may as well have been paid.
  const isGuess = own?.entry.itemName === DEFAULT_ITEMS.sales && !reading.facts.senses.has('sale');
  if (!own || isGuess) return undefined;
  return intent('create_ledger_entry', { ledgerEntry: { ...own.entry, autoExecute: false } });
}

const ASKS_TO_REMEMBER = /앞으로|항상|잊지/;

/** Facts about prices are kept when the user says so, and any other also when it corrects the assistant. */
function asksToRemember({ text, facts }: Reading): boolean {
  return (
    facts.verbs.some(({ verb, isNegated }) => verb === 'remember' && !isNegated) ||
    ASKS_TO_REMEMBER.test(text)
  );
}

/** Something that the words don't name was to be done: they may be enough for a card of their own. */
const byOwnWords = (reading: Reading): ParsedIntent => readWithoutModel(reading) ?? sayOnly(HOW_TO_ORDER);

/** The event of another client than the one who was named isn't meant. */
function ofNamedParty<Wanted extends WantedEvent>(reading: Reading, wanted: Wanted): Wanted {
  const { party, facts, parties } = reading;
  const [event] = findCalendarEventsForAiAction(wanted).events;
  const isSaid = ({ name }: { name: string }) => facts.parties.some((said) => said.name === name);
  const named = event ? findParties(`${event.title} ${event.client_name ?? ''}`, parties) : [];
  const isOther = named.length > 0 && !named.some(isSaid);
  return party.isCertain && isOther ? { ...wanted, eventId: '', keyword: party.name } : wanted;
}

function withEvent(reading: Reading, answer: IntentOf<'update_event'>): ParsedIntent {
  const params = ofNamedParty(reading, answer.params);
  const { days, times, verbs } = reading.factsFor('ahead');
  const isSaid = verbs.some(({ verb, isNegated }) => verb === 'finish' && !isNegated);
  const { mode, isDone, ...rest } = params;
  const isMove = Boolean(params.newDate || params.newTime || params.newTitle);
  const namesChange = verbs.some(({ verb }) => ['correct', 'move', 'handle', 'cancel'].includes(verb));
  if (!isMove && !isSaid && !namesChange) return byOwnWords(reading);
  const order = { ...rest, ...(!isMove && isSaid && { mode: 'complete', isDone: isDone !== false }) };
  const [event] = findCalendarEventsForAiAction(params).events;
  const words = `${event?.title ?? ''} ${event?.client_name ?? ''}`
    .split(/\s+/)
    .filter((word) => word.length > 1);
  const isOrdered =
    !isAsking(reading) &&
    verbs.at(-1)?.mood === 'order' &&
    !verbs.at(-1)?.isNegated &&
    words.some((word) => reading.text.includes(word)) &&
    (!params.newDate || days.some(({ from }) => from === params.newDate)) &&
    (!params.newTime || times.some(({ from }) => from === params.newTime)) &&
    (!params.newTitle || reading.text.includes(params.newTitle));
  return intent('update_event', { ...order, isOrdered });
}

/** 취소, 안 하기로 했어, 필요 없대 */
const mayMeanDelete = ({ text, facts }: Reading) =>
  facts.verbs.some(({ verb, isNegated }) => verb === 'cancel' || isNegated) ||
  /(?:^|\s)[안못]\s|없|말[고아]/.test(text);

function told(reading: Reading, answer: IntentOf<'none'>, known: string): ParsedIntent {
  const { copyText = '' } = answer.params;
  const words = toldWithoutClaims(reading, answer);
  const note = known && noteOnFigures(`${words.reply}\n${copyText}`, known, reading.parties);
  return words.action === 'none' && note ? { ...words, reply: `${words.reply}\n\n${note}`.trim() } : words;
}

function toldWithoutClaims(reading: Reading, answer: IntentOf<'none'>): ParsedIntent {
  const proposal = ledgerRefusal(reading) ?? proposedEntry(reading, answer.reply);
  if (proposal) return proposal;
  const asked = { isQuestion: isAsking(reading), verbs: reading.facts.verbs };
  const { text, hasClaims } = withoutClaims(answer.reply, asked);
  if (!hasClaims) return answer;
  // 작성했습니다: so it has.
  if (answer.params.copyText) return { ...answer, reply: text };
  if (text) return { ...answer, reply: `${text}\n\n${NOTHING_DONE}` };
  // It only said that it was done. The user's own words may be enough for a card.
  return byOwnWords(reading);
}

const FORGETS = /잊어|지워|삭제|없애|빼/;
/** "스카이차 빼고" goes on with the last draft. */
const asksForQuote = (text: string) =>
  text.includes('견적') || conversation.get().history.at(-1)?.text.startsWith(QUOTE_DRAFTED) === true;

function mend(reading: Reading, answer: ParsedIntent, known: string): ParsedIntent {
  const isFromPicture = !known;
  switch (answer.action) {
    case 'create_ledger_entry':
      return withEntry(reading, answer, isFromPicture);
    case 'create_event':
      return withJob(reading, answer, isFromPicture);
    case 'update_event':
      return withEvent(reading, answer);
    case 'delete_event':
      return mayMeanDelete(reading)
        ? { ...answer, params: ofNamedParty(reading, answer.params), reply: '' }
        : byOwnWords(reading);
    case 'none':
      return told(reading, answer, known);
    case 'draft_quote':
      return { ...answer, params: { ...answer.params, isOffer: !asksForQuote(reading.text) }, reply: '' };
    case 'delete_memory':
      // The list has a button for each.
      return FORGETS.test(reading.text) ? { ...answer, reply: '' } : intent('list_memories', {});
    default:
      // The program has words of its own for whatever it does.
      return { ...forNamedParty(reading, answer), reply: '' };
  }
}

/** A price that nobody has said is kept by a press only. */
function hasOwnSum({ text }: Reading, fact: string): boolean {
  const lines = conversation.get().history.flatMap((line) => (line.role === 'user' ? [line.text] : []));
  const said = new Set([text, ...lines].flatMap((line) => findAmounts(line).map(({ value }) => value)));
  return findAmounts(fact).some(({ value }) => !said.has(value));
}

/** `known` is what the model was told of the firm; nothing when it read a picture. */
export function mendAnswer(reading: Reading, data: ModelData, known: string): ParsedIntent {
  const answer = withQuote(reading, readModelIntent(data));
  const mended = mend(reading, answer, known);
  const memory: MemoryToSave | undefined = answer.memory;
  if (!memory) return mended;
  const isOffer = !asksToRemember(reading) || hasOwnSum(reading, memory.fact);
  // "아무것도 바꾸지 않았습니다" would stand above what was kept.
  const reply = mended.reply === HOW_TO_ORDER ? '네, 알겠습니다.' : mended.reply;
  return { ...mended, reply, memory: { ...memory, isOffer } };
}
