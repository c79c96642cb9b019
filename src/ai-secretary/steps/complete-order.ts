/** Makes one order of what was said before and what is said now. */

import { soundsLikeCustomer } from '../../books/titles/new-client';
import { namesGoods } from '../../books/titles/priced-parts';
import { offeredClients } from '../../books/titles/title-client';
import { findDays } from '../../korean/days';
import { findVat } from '../../korean/money/vat';
import { withNewName } from '../../korean/names/parties';
import { billIn } from '../../korean/own-costs';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { HIRED_PERSON, isSupplyShop } from '../../korean/trade-words';
import { likelyNames } from '../../korean/usage/usage';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { cancelCard } from '../actions/events/event-cards';
import { cardOf, dropWaitingEntry } from '../actions/ledger/entry-card';
import { conversation, findMessage } from '../conversation';
import { readCorrection } from '../language/corrections';
import { isWord } from '../language/facts';
import { readWithoutModel } from '../language/last-resort';
import { SAID_AT_PARTY } from '../language/ledger/goods';
import { withoutShortSum } from '../language/ledger/refusals';
import { namesNothing, wordsIn } from '../language/new-matter';
import {
  isNoAnswer,
  isShortAnswer,
  type Reading,
  readSentence,
  type Surroundings,
  saysHowPaid,
} from '../language/reading';
import { parseLocalKoreanCommand } from '../language/rules';
import { readTold } from '../language/told-clauses';
import { ALL, isYes, NO } from '../language/yes-and-no';

const IS_WALK_IN = /^(?:(?:그냥|지나가던|일반|동네|현금)\s?)?손님(?:이?[요야]|이에요|입니다)?[.!~]*$/;

/** The 일당 of "일당 40만원" says what was paid for. */
const figuresOf = ({ text, facts }: Pick<Reading, 'text' | 'facts'>) =>
  facts.amounts.map((sum) => ({
    ...sum,
    start: sum.start + (/^일당\s?/.exec(text.slice(sum.start))?.[0].length ?? 0),
  }));

/** The order that lacked something, with what was said when the assistant asked for it. */
export function joinAnswer(typed: string, incomplete: string, surroundings: Surroundings): string {
  // 얼마였더라 8만원
  const said = incomplete ? typed.replace(/^(?:얼마[였더]\S*|음+|어+|그게)[\s,.]+(?=\S)/, '') : typed;
  // "얼마인가요? 현재 미수잔액은 132,000원입니다." "응": all of it.
  if (incomplete && (isYes(said) || ALL.test(said))) {
    // "[카페 온도 성수점] 말씀이신가요?" "응"
    const [offered, ...others] = isYes(said) ? offeredClients(incomplete) : [];
    if (offered && !others.length) return offered.text;
    const asked = parseLocalKoreanCommand(incomplete, surroundings);
    // 최사장 반 받았어: a yes makes it no more than that.
    const isPart = isYes(said) && readSentence(incomplete, surroundings).facts.senses.has('partial');
    return asked?.action === 'settle_party' && !isPart ? `전액 ${incomplete}` : said;
  }
  // 아니다 정우건설이네, 아니 130만원
  const { party: other, amount: otherSum } = (incomplete && readCorrection(said, surroundings)) || {};
  const answer = readSentence(other || (otherSum ? `${otherSum}원` : said), surroundings);
  // 부가세 포함이야 is nobody's name.
  const isOther = NO.test(said) || findVat(said).length > 0;
  // "어느 거래처인가요?" "그냥 손님이요"
  if (incomplete && IS_WALK_IN.test(said)) return `손님 ${incomplete}`;
  if (!incomplete || isOther || isNoAnswer(said) || !isShortAnswer(answer)) return said;
  const { party, facts } = readSentence(incomplete, surroundings);
  const { amounts, parties, spans } = facts;
  // 동네서점 12만원, 명함값: it says what for.
  const thing = said.replace(/값$/, '');
  // 대한아크릴 is a shop, though it ends in what it sells.
  const isThing = !answer.party.name && namesGoods(thing) && !isSupplyShop(thing);
  if (party.isCertain && amounts.length === 1 && !answer.facts.amounts.length && isThing)
    return `${party.name} ${thing} ${incomplete.slice(amounts[0]!.start)}`;
  // Whoever is named in answer to that question is a party, known or not.
  if (!answer.facts.amounts.length && !answer.party.name)
    surroundings.parties = withNewName(answer.text.replace(SAID_AT_PARTY, ''), surroundings.parties);
  // 카페 온도 성수점, after "카페 온도 300만원 들어왔어"
  const whole = offeredClients(incomplete).find(({ name }) => name === answer.party.name);
  if (whole) return whole.text;
  // What is said now takes the place of a sum that wasn't clear, or of another client.
  const isSum = answer.facts.amounts.length > 0;
  // 최사장 반 받았어, 175만원: that is the half.
  const parts = spans.filter((span) => isWord(span) && span.sense === 'partial');
  const left = wordsLeft(
    incomplete,
    isSum
      ? [...figuresOf({ text: incomplete, facts }), ...parts]
      : parties.filter(({ isCertain }) => isCertain),
  );
  const order = isSum ? withoutShortSum(left) : left;
  // 하늘카페 페인트 12만원 샀어: whoever is named now sold it, and may be a customer as well.
  const asked = isSum ? undefined : parseLocalKoreanCommand(incomplete, surroundings);
  if (asked?.action === 'create_ledger_entry' && asked.params.missing === 'party') {
    const payee = answer.text.replace(SAID_AT_PARTY, '');
    const client = parties.find(({ name, isCertain }) => isCertain && name === party.name)?.start;
    if (client === undefined) return `${payee}한테 ${order}`;
    // The client stays beside whoever was paid: it was spent on that job.
    const { isVendor } = surroundings;
    surroundings.isVendor = (name) => name === (answer.party.name || payee) || isVendor?.(name) === true;
    return `${incomplete.slice(0, client)}${payee}한테 ${incomplete.slice(client)}`;
  }
  if (order.includes(answer.text)) return order;
  // 전기요금 | 12만원 | 냈어
  const [told] = isSum ? findVerbs(order).filter(isOfMoney) : [];
  return told
    ? `${order.slice(0, told.start)}${answer.text} ${order.slice(told.start)}`.trim()
    : `${answer.text} ${order}`;
}

/** What says no more than that it is as before: 똑같이, 같은 날 */
const AS_BEFORE =
  /(?<!\S)(?:(?:(?:똑\s?)?같[이은]|마찬가지\S*|동일\S*|날|금액|가격)(?:으?로|에)?|이?[었였야예]\S*)(?!\S)/g;
/** 거기 | 배송비도 3만원 냈어 */
const THERE = new RegExp(`^${wordsFor('pointer')}\\S*\\s`);
const ONE_MORE = /^(?:하나|한\s?[개장]|똑같은\s?[거걸])\s더(?:\s[가-힣]+)?[.!~]*$/;

/** The order with other words in some of its places. */
const edited = (order: string, edits: readonly { text: string; start: number; end: number }[]) =>
  collapseSpaces(
    edits
      .toSorted((one, next) => next.start - one.start)
      .reduce((told, { text, start, end }) => told.slice(0, start) + text + told.slice(end), order),
  );

/** 한 통 더 샀네 3만2천원, 하루 더 했어 25만원: of the same, with its own number and price. */
function oneMore(said: Reading, before: Reading): string | undefined {
  const { amounts, quantities, verbs } = said.facts;
  const [[sum, other], [former]] = [amounts, figuresOf(before)];
  const left = wordsIn(wordsLeft(said.text, [...amounts, ...quantities, ...verbs]));
  if (!sum || other || !former || !left.includes('더') || !left.every(namesNothing)) return undefined;
  const [count] = before.facts.quantities;
  const number = quantities[0] ? said.text.slice(quantities[0].start, quantities[0].end) : '';
  return edited(before.text, [
    { ...former, text: said.text.slice(sum.start, sum.end) },
    ...(count ? [{ ...count, text: number }] : []),
  ]);
}

/** 명함도 4만원, 저녁은 3만원, after "하늘카페 배너 6만원 외상": of the same client, on the same day. What the firm itself pays for is nobody's. */
function alsoGoods(
  goods: string,
  { also, isThere }: { also: string; isThere: boolean },
  said: Reading,
  { text, facts }: Reading,
): string | undefined {
  const [sum] = said.facts.amounts;
  const isOwn = billIn(`${goods} ${said.text}`).startsWith(goods);
  // 안내도 4만원; and 시럽도 4만원, whatever that is
  const isThing = namesGoods(goods) || (also === '도' && !HIRED_PERSON.test(goods) && !/\d/.test(goods));
  const isNamed =
    goods.split(' ').some(soundsLikeCustomer) ||
    likelyNames(goods).some(({ likelihood }) => likelihood > 0.5);
  const isGoods = isThing && !namesGoods(`${goods.split(' ').at(-1)}도`) && !isSupplyShop(goods) && !isNamed;
  if (!sum || !(isOwn || isGoods)) return undefined;
  const [[day], [party], [former]] = [facts.days, facts.parties, facts.amounts];
  const on = day && !said.facts.days[0] ? text.slice(day.start, day.end) : '';
  const how =
    former && !said.text.slice(sum.end).trim() && !said.facts.verbs[0]
      ? text.slice(former.end).trim() || (billIn(text) ? '썼어' : '')
      : '';
  return collapseSpaces(`${on} ${((!isOwn || isThere) && party?.name) || ''} ${goods} ${said.text} ${how}`);
}

/**
 * 미소치과도 받았어, 이반장도 똑같이, 늘푸른약국도 같은 날 2시에, 하나약국은 9만원이었어, 오늘도 5천원: what was told of one is true of another, but for what
 * is said anew.
 */
export function forAnother(typed: string, ordered: string, surroundings: Surroundings): string | undefined {
  // 명함 500장 4만원 추가
  const said = typed.replace(THERE, '').replace(/^([가-힣]+)(\s.*\d\S*)\s추가\S*$/, '$1도$2');
  if (!ordered) return undefined;
  const before = readSentence(ordered, surroundings);
  if (ONE_MORE.test(said)) return before.facts.quantities[0] ? undefined : ordered;
  const more = oneMore(readSentence(said, surroundings), before);
  if (more) return more;
  const [known, ...others] = readSentence(said, surroundings).facts.parties;
  const name =
    known?.isCertain && !known.start
      ? known.name
      : (/^(?:\S+?(?:\s[거꺼])?(?=[은는도](?:\s|[.!~]*$))|\S+\s\S+(?=도\s))/.exec(said)?.[0] ?? '');
  const [also = ''] = /^[은는도](?=\s|[.!~]*$)/.exec(said.slice(name.length)) ?? [];
  if (!name || !also || others[0]) return undefined;
  // 오늘도 5천원, 어제 거는 8만원
  const [on] = findDays(name, surroundings);
  const anew = readSentence(
    `${on ? name.slice(on.start, on.end) : ''} ${said.slice(name.length + 1)}`.trim(),
    surroundings,
  );
  const { days, times, amounts, verbs } = anew.facts;
  const isNew = name !== known?.name && !on;
  const goods = isNew && alsoGoods(name, { also, isThere: THERE.test(typed) }, anew, before);
  if (goods) return goods;
  if (isNew && !soundsLikeCustomer(name) && !HIRED_PERSON.test(name)) return undefined;
  const [former, other] = before.facts.parties;
  const isSaid = verbs.every(({ verb }) => before.facts.verbs.some((told) => told.verb === verb));
  const left = wordsLeft(anew.text, [...days, ...times, ...amounts, ...verbs]).replace(AS_BEFORE, ' ');
  if (!(former || on) || other || !isSaid || /[가-힣\d]/.test(left) || (also !== '도' && !amounts[0]))
    return undefined;
  return edited(ordered, [
    ...(former && !on ? [{ text: name, start: former.start, end: former.start + former.name.length }] : []),
    ...(
      [
        [days, before.facts.days],
        [times, before.facts.times],
        [amounts, figuresOf(before)],
      ] as const
    ).flatMap(([[now], [then = { start: 0, end: 0 }]]) =>
      now ? { text: `${anew.text.slice(now.start, now.end)} `, start: then.start, end: then.end } : [],
    ),
  ]);
}

/** 현금으로 받았어, 외상이야, 부가세 별도: said at the card, it belongs to the order that the card was made from. */
export function addToOrder(said: string, ordered: string, surroundings: Surroundings): string | undefined {
  const { waiting, ledgerDraft } = conversation.get();
  if (!ordered || !saysHowPaid(readSentence(said, surroundings), waiting !== null)) return undefined;
  const card = waiting ? findMessage(waiting.messageId) : ledgerDraft && cardOf(ledgerDraft);
  if (!card || waiting?.type === 'memo') return undefined;
  // The card's job is a new one, and its money pays nothing older.
  const around = waiting
    ? { ...surroundings, hasOpenSale: () => false, isCustomer: () => true }
    : surroundings;
  const text = `${ordered} ${said}`;
  const order = parseLocalKoreanCommand(text, around) ?? readWithoutModel(readTold(text, around));
  if (order?.action !== 'create_event' && order?.action !== 'create_ledger_entry') return undefined;
  Object.assign(surroundings, around);
  // The new card takes its place.
  if (waiting) cancelCard({}, card);
  else dropWaitingEntry();
  return text;
}
