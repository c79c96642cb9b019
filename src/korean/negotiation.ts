/** What the two sides of a chat have agreed on: of "15만원이면 되죠?" and "네" the price is 15만원. */
import { today } from '../core/values/dates';
import { NEXT_MESSAGE, readChatMessage } from './chat-message';
import { findCodes } from './codes';
import { findDays } from './days';
import { type Amount, findAmounts } from './money/amounts';
import { findVat } from './money/vat';
import { findQuantities } from './quantities';
import { findSizes } from './sizes';
import { collapseSpaces, wordsLeft } from './text';
import { findTimes } from './times';
import { isProductOrSpecWord, isProductWord, isTrait } from './trade-words';
import { findVerbs } from './verbs';
import { wordsFor } from './vocabulary';

export interface Turn {
  sender: string;
  text: string;
  /** As they were written. */
  lines: readonly string[];
}

const AGREES =
  '(?:네+|넵+|넹|예|옙|응|ㅇㅇ|ㅇㅋ|ok|오케이|콜|좋아요?|좋습니다|알겠습니다|그래요?|그러(?:세요|시죠|죠)|그렇게|그[걸거]로|맞(?:아요|습니다)|진행|부탁)';
export const SAYS_YES = new RegExp(`^(?:(?:아|음|그럼)[\\s,.~]*)?${AGREES}(?![가-힣]*[?])`, 'i');
const DOUBTS = /근데|그런데|비싸|생각|고민|보류|나중|다음에|안\s?(?:되|돼|될)|[가-힣](?:까요|나요)|\?/;
/** Whoever has ordered asks for the day, and not for another price: "네 해주세요 23일까지 되죠?" */
const ASKS_BEHIND_ORDER = /(?<=(?:해\s?주세요|할[게께]요|부탁\S+)[\s.,!~^]+)\S.*$/;
const isInDoubt = (answer: string) =>
  DOUBTS.test(
    answer.replace(ASKS_BEHIND_ORDER, (asked) =>
      findDays(asked, { today: today() })[0] || findTimes(asked)[0] ? '' : asked,
    ),
  );

const LABELLED = /^([^\s:：][^:：\d]{0,12}?)\s?[:：]\s*(?=\S)/;
const IS_ME = /^(?:나|저|본인|우리)$/;
const MAY_ASK = /[죠요까?]/;
/** "15만원이면 되죠?" – "네", on one line */
const ANSWERED = new RegExp(
  String.raw`^(.*\d.*(?:[죠요까]\s?\?*|\?))\s*[-–—→/,]*\s*(${AGREES}[^\d?]{0,20})$`,
  'i',
);

/** 하늘카페 사장님 */
const CALLED_BY_TITLE = /[가-힣]{2}님$/;
/** In a field without line breaks: "하늘카페 : 배너 2개요 하늘카페 : 금요일까지요" */
const FIRST_AGAIN = /(?<=^([^:]{2,20} : ).*)\s(?=\1)/g;
const BY_OTHER = /(?<=^[^:]{2,20} : .*)\s(?=[가-힣]\S+ : )/m;
const partsOf = (line: string): string[] => {
  const own = line.includes(' : ') ? line.replace(FIRST_AGAIN, '\n').split('\n') : [line];
  return own[1] ? own.flatMap((part) => part.split(BY_OTHER)) : own;
};

/** "하늘카페: …", but not "현수막: 5만원" */
const labelOf = (line: string) => {
  const found = LABELLED.exec(line);
  return found && !isProductWord(found[1]!) ? found : undefined;
};

/** Each message with who has written it. Most texts are titles, of which none has to be taken apart. */
export function messagesIn(text: string): Turn[] {
  const turns: Turn[] = [];
  if (!/[:：]/.test(text)) return turns;
  const lines = text
    .split(NEXT_MESSAGE)
    .flatMap(partsOf)
    .filter((line) => line.trim());
  const labels = lines.map(labelOf);
  // A message of several lines has its sender on the first.
  const isLabelled =
    (lines.length > 1 || CALLED_BY_TITLE.test(labels[0]?.[1] ?? '')) &&
    (lines.every((line, at) => labels[at] || readChatMessage(line)) ||
      (labels[0] && labels.some((label) => label && IS_ME.test(label[1]!))));
  for (const [at, line] of lines.entries()) {
    const [label = '', name = ''] = (isLabelled && labels[at]) || [];
    const said = readChatMessage(line) ?? (label && { sender: name, text: line.slice(label.length) });
    const last = turns.at(-1);
    if (said) turns.push({ sender: said.sender, text: collapseSpaces(said.text), lines: [said.text] });
    else if (last)
      turns[turns.length - 1] = {
        ...last,
        text: `${last.text} ${line.trim()}`,
        lines: [...last.lines, line],
      };
  }
  return turns;
}

/** A conversation of two sides; nothing where only one has written. */
export function turnsIn(text: string): Turn[] {
  const turns = messagesIn(text);
  const [first] = turns;
  if (turns.some(({ sender }) => sender !== first!.sender)) return turns;
  const said = first ? turns.map((turn) => turn.text).join(' ') : collapseSpaces(text.replace(/["“”]/g, ''));
  const [, asked = '', answer = ''] = (MAY_ASK.test(said) && ANSWERED.exec(said)) || [];
  return asked
    ? [
        { sender: first?.sender ?? '', text: asked, lines: [asked] },
        { sender: '?', text: answer, lines: [answer] },
      ]
    : [];
}

const MOVES_MONEY = new RegExp(
  `${wordsFor('receive', 'transfer')}|계좌|보[냈내]|부[쳤칠]|받[은았]|들어[왔온]`,
);
const ACCOUNT = /\d{2,6}-\d{2,6}-\d{2,}/;
const hasAccount = (text: string) =>
  findCodes(text).some(({ start, end, code }) => code !== 'phone' && ACCOUNT.test(text.slice(start, end)));
const HAS_PAID = new RegExp(
  `${wordsFor('receive', 'transfer')}\\s?(?:했|해\\s?드렸|완료|하였)|보냈|보내\\s?드렸|부쳤`,
);
const HAS_NOT_COME = /[안못]\s?(?:들어[왔온]|받[았은]|왔)/;
/** 150에 해주세요, 130까지: so a sum is named once the first one had its 만원. */
const SHORT_SUM = /(?<![\d.,/:-])(\d{1,4})(?=(?:에|까지|으로|이?면|만)(?![가-힣]*원))/;
const BARGAINS = /해\s?(?:드|주)|할게|안\s?(?:되|돼|될)/;
/** Before a price it says nothing of the goods. */
const FILLER =
  /^(?:(?:네+|넵|예|요|좀|아|아뇨|아니(?:요|에요)?|음|그럼|그러면|그건|그거|저희[가는]?|제가|사장님|혹시|그냥|총|전부|모두|다|해서|합쳐서|합해서|최대한?|잘|도|특별히)(?:[\s,.~!]+|$))+/;
/** 현수막 2장 얼마예요?, 간판 견적 부탁드려요 */
const ASKS_PRICE =
  /\s?(?:[은는이가]\s)?(?:(?:제작|설치|시공)\s)?(?:얼마|몇\s?[시장개]|언제|견적|가격|비용|단가|금액|하고\s싶|하려|가능|깎|될까|되나|되죠|부탁|필요|해\s?주|맞추|할\s?수|할게|주문|너무|비싸).*$/;
/** 금요일은 어렵고 월요일까지 */
const REFUSAL = /(?:^|\s)(?:말고|(?:어[려렵]|힘들|곤란|안\s?[되돼])\S*)(?=\s|$)/g;
/** What stands behind the sum belongs to the sentence. */
const PARTICLES = /(?:이?면|에|으로|로|까지|정도|이?요|입니다|이에요|예요|은|는)+$/;

const OF_PRICE = new Set<Amount['role']>(['total', 'supply', 'included']);

interface Part {
  goods: string;
  price: Amount;
  typed: string;
}

interface Offer {
  by: string;
  value: number;
  /** What was spoken of before. */
  asked: string;
  /** Of several things, each with its own price: the customer may want one of them. */
  parts: readonly Part[];
  /** What the message itself names; a price alone is for what was spoken of before. */
  goods: string;
  /** The goods with their prices. */
  order: string;
}

/** "600x1800 양면" of "600x1800 양면으로 하려는데요", and nothing where no size is named. */
function sizeIn(text: string): string {
  const sizes = findSizes(text);
  if (!sizes[0]) return '';
  const traits = wordsLeft(text, sizes)
    .split(/\s+/)
    .map((word) => word.replace(/(?:이|으로)?요?$/, ''))
    .filter(isTrait);
  return [...sizes.map(({ start, end }) => text.slice(start, end)), ...traits].join(' ');
}

/** The size on which nobody has set a price: it was named in a message of its own. */
export function sizeApart(text: string, said: string): string {
  const sizes = new Set(turnsIn(text).flatMap((turn) => sizeIn(turn.text) || []));
  const [size = '', other] = sizes;
  return other || sizeIn(said) ? '' : size;
}

const goodsIn = (text: string, prices: readonly Amount[]) =>
  collapseSpaces(
    wordsLeft(text, [
      ...findVat(text),
      ...findDays(text, { today: today() }),
      ...findTimes(text),
      ...findAmounts(text),
    ]).slice(0, prices[0]?.start),
  )
    .replace(REFUSAL, ' ')
    .trim()
    .replace(FILLER, '')
    // "메뉴판 얼마예요? 3장이요"
    .replace(ASKS_PRICE, (asked) =>
      findQuantities(asked)
        .map(({ start, end }) => ` ${asked.slice(start, end)}`)
        .join(''),
    )
    // 간판 200, but not 600 x 900
    .replace(/(?<![*x×])\s\d{2,4}$/, '')
    .replace(/\S+게요(?=\s|$)/g, '')
    .replace(/(?<=[가-힣]{2})(?:[도은는을를]|요|\s더)(?=\s|$)|(?<=\d\S)이(?:니까?|고|면|요)$/g, '')
    .trim();

const vatIn = (text: string) =>
  findVat(text)
    .map(({ start, end }) => text.slice(start, end).replace(/(?:이?[고구]?요|이에요|예요|입니다)$/, ''))
    .join(' ');

/** 스티커 for "스티커 100장부터" */
const withoutCounts = (goods: string) =>
  collapseSpaces(
    wordsLeft(goods, findQuantities(goods)).replace(/(?<![가-힣])(?:부터|이상|하나)요?(?![가-힣])/g, ''),
  );
const namesThing = (goods: string) =>
  goods.split(/[\s,]+/).some((word) => word !== '' && isProductOrSpecWord(word) && !isTrait(word));

/**
 * Not the price of one where the price of all stands beside it: "평당 5만원이고 6평이니 30만원입니다", but both of "배너 개당 4만원이고
 * 명함은 3만원이에요".
 */
function pricesToPay(text: string, named: readonly Amount[]): readonly Amount[] {
  const goods = named.map(({ start }, at) =>
    withoutCounts(goodsIn(text.slice(named[at - 1]?.end ?? 0, start), [])),
  );
  const isOfOther = (at: number) => namesThing(goods[at]!) && !goods[at - 1]!.includes(goods[at]!);
  return named.filter(({ per }, at) => {
    if (!per) return true;
    const [before, after] = [named[at - 1], named[at + 1]];
    return !((before && !before.per && !isOfOther(at)) || (after && !after.per && !isOfOther(at + 1)));
  });
}

/** How many were asked for: 2개 of "명함 500매랑 배너 2개" for 배너. */
function countAsked(goods: string, asked: string): string {
  if (findQuantities(goods)[0]) return '';
  const counts = findQuantities(asked).flatMap(({ start, end }) => {
    const thing = goods.split(' ').find((word) => {
      const at = word.length > 1 ? asked.lastIndexOf(word, start) : -1;
      return at >= 0 && !/[가-힣]{2}/.test(asked.slice(at + word.length, start));
    });
    return thing ? asked.slice(start, end) : [];
  });
  return counts.length === 1 ? `${counts[0]} ` : '';
}

function offerIn({ sender, text }: Turn, earlier: readonly Turn[], last?: Offer): Offer | undefined {
  const plain = last || BARGAINS.test(text) ? text.replace(SHORT_SUM, '$1만원') : text;
  const named = findAmounts(plain).filter(({ role }) => !role || OF_PRICE.has(role));
  const prices = pricesToPay(plain, named);
  const price = prices.at(-1);
  if (!price) return undefined;
  const goods = goodsIn(plain, prices);
  const goodsOf = ({ text }: Turn) => goodsIn(text, findAmounts(text));
  const asking = earlier.find(goodsOf);
  const before = asking && goodsOf(asking);
  // "썬팅 얼마예요?" – "6평이면 30만원입니다"
  const isCount = !/[가-힣A-Za-z]{2}/.test(wordsLeft(goods, findQuantities(goods)));
  // "현수막 6만원 배너 9만원" – "14만원에 해주세요" is for both.
  const listed = (last?.parts ?? []).flatMap(({ goods, price }) =>
    price.role === 'total' ? [] : goods || [],
  );
  const asked = listed[1] ? listed.join(', ') : before;
  const about = isCount && asked ? (asked.includes(goods) ? asked : `${asked} ${goods}`) : goods;
  const parts = prices.map((one, at): Part => {
    const own = plain.slice(prices[at - 1]?.end ?? 0, one.start);
    const goods = at ? goodsIn(own, []).replace(/^[\s,]+/, '') : about;
    const count = one.per ? countAsked(goods, before ?? '') : '';
    return { goods, price: one, typed: count + plain.slice(one.start, one.end).replace(PARTICLES, '') };
  });
  const isList = prices.some(({ per }) => per) && parts.every(({ goods }) => namesThing(goods));
  const typed = parts.map((part, at) => {
    const own = isList ? part.typed.replace(/이고$/, '') : part.typed;
    if (!at) return own;
    return isList ? `, ${part.goods} ${own}` : plain.slice(prices[at - 1]!.end, part.price.start) + own;
  });
  const order = [about, typed.join('').trim(), vatIn(plain)].filter(Boolean).join(' ');
  return { by: sender, value: price.value, asked: before ?? '', parts, goods, order };
}

/** "칠판 시트 얼마예요" – "초록은 7만원 흰색은 8만원입니다": 칠판 시트 초록 */
const thingOf = ({ asked }: Offer, goods: string) =>
  namesThing(goods) || !namesThing(asked) ? goods : `${asked} ${goods}`.trim();

/** Of more, the price of one is named as such. */
const MOST_PIECES = 20;
/** 둘다, 전부 */
const WANTS_ALL = /(?:둘|셋|모두|전부)\s?다?(?![가-힣])/;
/** 현수막으로 할게요, 두개요; neither 거치대는 있어요 nor 현수막 사이즈 알려주세요 */
const TAKES = /할[게께]|하겠|해\s?[주줘]|주세요|부탁|진행|주문|요[\s.!~^]*$/;
const SAYS_OTHER = /있[어습는]|없[어습는]|알려|어떻|비싸/;
/** What an answer takes of an offer: of "배너 4만원 현수막 6만원" and "현수막으로 할게요" one thing, of "하나에 2만원" and "3개요" three. */
function takenOf(offer: Offer, answer: string): Offer | undefined {
  const [count, otherCount] = findQuantities(answer);
  const [first, second] = offer.parts;
  const taken = (goods: string, typed: string, value: number): Offer => ({
    ...offer,
    ...{ goods, value, order: `${goods} ${typed} ${vatIn(offer.order)}`.trim(), parts: [] },
  });
  const isOther = isInDoubt(answer) || WANTS_ALL.test(answer) || SAYS_OTHER.test(answer);
  if (!first || isOther || !TAKES.test(answer)) return undefined;
  if (second) {
    const isNamed = ({ goods }: Part) =>
      goods.split(' ').some((word) => {
        const isShared = offer.parts.filter((part) => part.goods.split(' ').includes(word)).length > 1;
        return word.length > 1 && !isShared && answer.includes(word);
      });
    const [chosen, other] = offer.parts.filter(isNamed);
    if (!chosen || other) return undefined;
    // "스티커 100장 3만원 500장 5만원"
    const isCount = !/[가-힣A-Za-z]{2}/.test(wordsLeft(chosen.goods, findQuantities(chosen.goods)));
    const thing = isCount && chosen !== first ? withoutCounts(first.goods) : '';
    return taken(thingOf(offer, `${thing} ${chosen.goods}`.trim()), chosen.typed, chosen.price.value);
  }
  const ofOne = thingOf(offer, withoutCounts(first.goods));
  if (!count || otherCount || count.measure !== '개' || !ofOne) return undefined;
  // "명함 3만원입니다" – "500장이요": whether that is the price of so many, nobody has said.
  const isOfOne =
    first.price.per === '개' ||
    (count.value <= MOST_PIECES && findQuantities(first.goods).every(({ value }) => value === 1));
  if (!isOfOne) return undefined;
  const { value } = first.price;
  const said = answer.slice(count.start, count.end).replace(PARTICLES, '');
  return taken(`${ofOne} ${said}`, `개당 ${value.toLocaleString('ko')}원`, value * count.value);
}

/** "현수막 2장 6만원", "배너도 5만원": one more thing, and no other price for the same one. */
function withMore(offer: Offer | undefined, more: Offer): Offer {
  const isMore =
    offer?.goods && more.goods && !more.goods.includes(offer.goods) && !offer.goods.includes(more.goods);
  return isMore ? { ...more, value: offer.value + more.value, order: `${offer.order} ${more.order}` } : more;
}

const CALLED_OFF = new RegExp(wordsFor('callOff'));
/** "안 할게요", "다음에 할게요" */
const DECLINES = /(?<![가-힣])(?:안|못|다음에|나중에)\s?(?:할[게께래]|하겠|하기로|하려)/;
/** "주문 취소할게요", but neither "취소하면 위약금 있나요?" nor "취소 안내판" */
const callsOff = (text: string) =>
  DECLINES.test(text) ||
  findVerbs(text).some(
    ({ start, end, mood, isNegated }) =>
      CALLED_OFF.test(text.slice(start, end)) &&
      !isNegated &&
      mood !== 'condition' &&
      (mood !== 'modifier' || /^\s?수\s있/.test(text.slice(end))) &&
      !namesThing(text.slice(end)),
  );

export interface Deal {
  /** Who has written, besides the firm. */
  senders: readonly string[];
  said: string;
  /** They were paid by the firm. */
  isByUs?: boolean;
  /** Work or goods that are ordered or offered, and not paid yet. */
  isOrder?: boolean;
}

export const sendersOf = (turns: readonly Turn[]): readonly string[] =>
  [...new Set(turns.map(({ sender }) => sender))].filter((name) => /[^?]/.test(name) && !IS_ME.test(name));

/** How far both sides have come. */
interface Talk {
  offer?: Offer | undefined;
  agreed?: Offer | undefined;
  calledOff?: Offer | undefined;
  /** What was asked for or announced, and not paid yet. */
  due?: string;
  paid: readonly string[];
  isByUs: boolean;
}

const afterCallOff = ({ offer, agreed, calledOff, ...talk }: Talk): Talk => ({
  ...talk,
  calledOff: agreed ?? offer ?? calledOff,
});

/** Somebody speaks of money that moves. */
function afterPayment(talk: Talk, { sender, text }: Turn): Talk {
  const { offer, due } = talk;
  const [sum] = findAmounts(text);
  // "보냈어요" – "아직 안 들어왔는데요"
  const paid = HAS_NOT_COME.test(text) ? talk.paid.slice(0, -1) : talk.paid;
  if (!HAS_PAID.test(text))
    return { ...talk, paid, ...(sum && { due: text.slice(sum.start, sum.end).replace(PARTICLES, '') }) };
  const isByUs = talk.isByUs || IS_ME.test(sender);
  const isPaid = (told: string): Talk => ({ ...talk, isByUs, paid: [...paid, told] });
  // "잔금 50만원 입금 부탁드려요" – "네 입금했습니다"
  if (!sum && due) return isPaid(`${due} ${isByUs ? '송금함' : '입금'}`);
  // "잔금 오늘 보냈습니다" – "네 확인했습니다"
  if (sum || !offer) return isPaid(text);
  // "배너 5만원입니다" – "방금 입금했습니다"
  return offer.by === sender
    ? { ...talk, isByUs, paid }
    : { ...isPaid(isByUs ? '송금함' : '입금완료'), agreed: offer };
}

/** Somebody names a price, takes it or asks for another one. */
function afterPrice(talk: Talk, turn: Turn, earlier: readonly Turn[]): Talk {
  const { offer } = talk;
  const named = offerIn(turn, earlier, offer);
  const isAnswer = offer !== undefined && offer.by !== turn.sender;
  const taken = isAnswer && !named ? takenOf(offer, turn.text) : undefined;
  if (taken) return { ...talk, offer: taken, agreed: taken };
  const isDoubtful = isInDoubt(turn.text);
  // "140에 해주세요" – "네 140만원에 해드릴게요"
  const isSame = isAnswer && named?.value === offer.value;
  const isYes = isAnswer && !isDoubtful && (named ? isSame : SAYS_YES.test(turn.text));
  const agreed = isYes ? withMore(talk.agreed, offer) : talk.agreed;
  if (named && !isSame)
    return { ...talk, agreed, offer: isAnswer || offer === agreed ? named : withMore(offer, named) };
  // Whoever asks something else gets his yes for that.
  if (!named && isDoubtful) return { ...talk, agreed, offer: isAnswer ? offer : undefined };
  const vat = vatIn(turn.text);
  const withVat = offer && vat ? { ...offer, order: `${offer.order} ${vat}` } : offer;
  return { ...talk, offer: withVat, agreed: agreed === offer ? withVat : agreed };
}

/** Nothing for a text that is no conversation about a price or a payment. `plain`: a message without its greeting. */
export function dealIn(text: string, plain: (message: string) => string): Deal | undefined {
  const turns = (/\d/.test(text) ? turnsIn(text) : []).map((turn) => ({ ...turn, text: plain(turn.text) }));
  let talk: Talk = { paid: [], isByUs: false };
  for (const [at, turn] of turns.entries())
    if (callsOff(turn.text)) talk = afterCallOff(talk);
    else if (MOVES_MONEY.test(turn.text) || hasAccount(turn.text)) talk = afterPayment(talk, turn);
    else talk = afterPrice(talk, turn, turns.slice(0, at));
  const { offer, agreed, calledOff, paid, isByUs } = talk;
  // What nobody has agreed on is offered.
  const price =
    agreed?.order ?? (offer && !paid[0] ? `${offer.order} 견적` : calledOff && `${calledOff.order} 취소`);
  const said = [price, ...paid].filter(Boolean).join(' ');
  return said
    ? { senders: sendersOf(turns), said, isByUs, isOrder: !!(agreed ?? offer) && !paid[0] }
    : undefined;
}
