/** What a sentence orders, tells or asks. */
import { findOnce } from './read-once';
import { type Span, withoutOverlaps } from './span';
import { UNDERSTOOD } from './text';
import { COUNTER } from './units';
import { wordsFor } from './vocabulary';

export type Verb =
  | 'add' // 등록, 추가, 넣어
  | 'cancel' // 취소, 삭제, 지워
  | 'correct' // 정정, 수정, 고쳐, 바꿔
  | 'move' // 옮겨, 미뤄, 연기
  | 'finish' // 완료, 끝났어
  | 'handle' // 처리: only the rest of the sentence says what is to be done
  | 'receive' // 입금, 수금, 받았어
  | 'pay' // 지급, 송금, 보냈어
  | 'refund' // 환불, 반품
  | 'discount' // 할인, 네고
  | 'sell' // 납품, 출고, 팔았어
  | 'buy' // 입고, 구매, 샀어
  | 'work' // 시공, 설치, 미팅
  | 'show' // 보여, 열어, 알려
  | 'write' // 작성, 써, 만들어
  | 'send' // 발송, 전송
  | 'remember'; // 기억해

/**
 * - `order`: 등록해줘, 넣어줄 수 있어?
 * - `done`: 받았어, 입금됨, 시공 완료
 * - `coming`: 보내야 돼, 준대, 할 예정
 * - `question`: 됐어?, 했나, 할까
 * - `condition`: 받으면
 * - `link`: 등록하고, 받아서: something follows
 * - `modifier`: 받은 돈: it only says which one is meant
 * - `noun`: 매출 취소, 미입금: nothing is said about it
 */
type Mood = 'order' | 'done' | 'coming' | 'question' | 'condition' | 'link' | 'modifier' | 'noun';

export interface VerbSpan extends Span<'verb'> {
  verb: Verb;
  mood: Mood;
  /** 등록하지 마, 안 들어왔어, 미입금 */
  isNegated: boolean;
}

/** Money has come or gone, or is to: 받았어, 보내야 돼. */
export const isOfMoney = ({ verb }: Pick<VerbSpan, 'verb'>) => verb === 'receive' || verb === 'pay';

const raw = String.raw;

/** Nouns that take 하다 or 되다. */
const NOUNS: Record<Verb, string> = {
  add: '등록|추가|반영|기장|입력|기록|기입|저장',
  cancel: `${wordsFor('callOff')}|삭제|제거|제외|철회`,
  correct: '정정|수정|변경',
  move: '이동|연기',
  finish: '완료|마감|마무리|종료|체크|끝',
  handle: '처리|진행',
  receive: wordsFor('receive', 'receiveAll'),
  pay: wordsFor('pay'),
  refund: wordsFor('refund'),
  discount: wordsFor('discount'),
  sell: wordsFor('sell'),
  buy: wordsFor('buy'),
  work: wordsFor('appointment'),
  show: '조회|확인|검색',
  write: '작성|생성',
  send: '발송|전송',
  remember: '기억|학습',
};
const NOUN_KINDS = ([['receive', wordsFor('unpaid')], ...Object.entries(NOUNS)] as [Verb, string][]).map(
  ([verb, nouns]) => [verb, new RegExp(`^(?:${nouns})$`)] as const,
);

/** Other verbs, each as the stem that takes 고 and 지, and the form that takes 줘 and 서. */
const STEMS: Partial<Record<Verb, string>> = {
  add: '넣/넣어 넣/너어 올리/올려 적/적어 달/달아 잡/잡아',
  cancel: '지우/지워 빼/빼 없애/없애 되돌리/되돌려',
  correct: '고치/고쳐 바꾸/바꿔 오르/올라 바로잡/바로잡아',
  move: '옮기/옮겨 미루/미뤄 앞당기/앞당겨 당기/당겨 땡기/땡겨 늦추/늦춰',
  finish: '끝나/끝나 끝내/끝내 마치/마쳐',
  receive: '받/받아 받아오/받아와 들어오/들어와 드러오/드러와',
  pay: '보내/보내 보내오/보내와 주/줘 내/내 갚/갚아 부치/부쳐 긁/긁어 털/털어 받아가/받아가',
  refund:
    '돌려주/돌려줘 돌려보내/돌려보내 돌려드리/돌려드려 돌려받/돌려받아 환불받/환불받아 반품받/반품받아 도로\\s?주/도로\\s?줘 도로\\s?드리/도로\\s?드려 도로\\s?보내/도로\\s?보내 도로\\s?받/도로\\s?받아 돌려달/돌려달',
  discount: '깎/깎아',
  sell: '팔/팔아',
  buy: '사/사 사오/사와 들여오/들여와',
  show: '보이/보여 열/열어 띄우/띄워 알리/알려 뽑/뽑아 찾/찾아',
  write: '쓰/써 만들/만들어 짜/짜',
  remember: '외우/외워',
};
/** These say so only of what is done: 다 해줘 and 다녀오기 don't. */
const DONE_STEMS: typeof STEMS = {
  move: '미뤄지/미뤄져 늦춰지/늦춰져 당겨지/당겨져 앞당겨지/앞당겨져 옮겨지/옮겨져',
  correct: '바뀌/바뀌어 바끼/바껴',
  finish:
    '다\\s?하/다\\s?해 갔다\\s?오/갔다\\s?와 다녀오/다녀와 갖다\\s?주/갖다\\s?줘 가져다\\s?주/가져다\\s?줘 갖다\\s?드리/갖다\\s?드려 가져다\\s?드리/가져다\\s?드려',
  receive: '입금\\s?확인하/입금\\s?확인해 입금\\s?확인되/입금\\s?확인돼',
  pay: '계산하/계산해 정산하/정산해',
  // 크레인 불렀어
  buy: '부르/불러',
};
/** And these only of money: 자재비 나갔어. Things and people come and go as well. */
const MONEY_STEMS: typeof STEMS = {
  receive: '찍히/찍혀 꽂히/꽂혀',
  pay: '나가/나가 빠져나가/빠져나가 정리하/정리해 챙겨주/챙겨줘 드리/드려 쏘/쏴',
  buy: '시키/시켜 떼오/떼와',
};
/** This only of a day: 두 달 밀렸어 tells of a debt. */
const DAY_STEMS: typeof STEMS = { move: '밀리/밀려' };

const verbOf = new Map<string, Verb>();
/** 받아 for 받, 해 for 하 */
const formOf = new Map([
  ['하', '해'],
  ['되', '돼'],
  ['시', '셔'],
  ['이', '여'],
]);
for (const settled of ['정산', '계산']) verbOf.set(settled, 'receive');
/** The stems and the forms of a table, each as a part of a pattern. */
function shapesIn(table: typeof STEMS): [stems: string, forms: string] {
  const pairs = Object.entries(table).flatMap(([verb, listed]) =>
    listed.split(' ').map((pair) => {
      const shapes = pair.replaceAll('\\s?', '').split('/');
      for (const shape of shapes) verbOf.set(shape, verb as Verb);
      // 넣어, though many write 너어
      if (!formOf.has(shapes[0]!)) formOf.set(shapes[0]!, shapes[1]!);
      return pair.split('/');
    }),
  );
  return [pairs.map(([stem]) => stem).join('|'), pairs.map(([, form]) => form).join('|')];
}

/**
 * Letters are taken apart, so that an ending is the same text whatever it hangs on: 했, 넣었 and 줬 all end in the ㅆ of
 * the past, 할, 보낼 and 받을 in the ㄹ of what is to come.
 */
const apart = (text: string) => text.normalize('NFD');
const FINAL_N = '\u11ab';
const FINAL_L = '\u11af';
const FINAL_M = '\u11b7';
const FINAL_B = '\u11b8';
const LETTER = raw`[\u1100-\u11ff]`;
const REST = `${LETTER}*`;
const END = `(?!${LETTER})`;
/** The ㅆ of 받았어, which many type as 받앗어. The 냇 of 냇가 is none, nor the 햇 of 햇님. */
const PAST = raw`(?:\u11bb|\u11ba(?=어|음|다|네|지|고|는|나|니(?!${FINAL_M})|냐|습|슴|던|데|${END}))`;

const NOUN = `(?<noun>${Object.values(NOUNS).join('|')})`;
const PARTICLE = '(?:을|를|은|는|도|만|이|가|좀)?';
/** 입금 처리 좀, 이체완료, 입금이 안 */
const HELPED = raw`${NOUN}${PARTICLE}\s?(?:좀\s?)?(?:처리|진행|표시|(?<=${wordsFor('receive', 'pay')}\s?)완료)?(?:를|만|좀)?\s?(?<not>(?:안|못|덜)\s?)?`;
const anyVerb = (helping: string, words: string) => `(?:${HELPED}(?:${helping})|(?<word>${words}))`;

const [stems, forms] = shapesIn(STEMS);
const [doneStems, doneForms] = shapesIn(DONE_STEMS);
const [moneyStems, moneyForms] = shapesIn(MONEY_STEMS);
const [dayStems, dayForms] = shapesIn(DAY_STEMS);
/** 35만원 아직 못, 18만원 현금으로: what may stand between money and its verb */
const BESIDE_MONEY = raw`(?:${UNDERSTOOD}+|아직|먼저|우선|바로|오늘|어제|내일|낼|모레|(?:말일|\d{1,2}일|(?:월|화|수|목|금|토|일)(?:요일|욜))(?:에|까지)?|드디어|다|싹|전부|모두|마저|깔끔하게|깨끗이|못|안|(?:${wordsFor('cash')}|계좌|통장|카드|토스|카톡)(?:으로|로)?)`;
/** 30만원, 자재비, 물건값, 일당, 외상, 통장에 */
const BEHIND_MONEY = raw`(?<=(?:원|만|천|비|값|금|세|료|당|돈|외상|통장에)[을를은도만]?\s?(?:${BESIDE_MONEY}\s?){0,3})`;
/** 금요일로, 하루, 두 시간 더; also where the day is marked as understood */
const BEHIND_DAY = raw`(?<=(?:${UNDERSTOOD}|로|루|틀|흘|일|주|간|분)(?:\s?(?:더|정도|쯤))?\s?)`;

/** Takes 줘 and 서: 등록해, 넣어 */
const HELPING = '해|하여|돼|되어|시켜';
const FORM = anyVerb(HELPING, forms);
/** 등록해 드리, 보내주 */
const GIVING = raw`(?:\s?(?:주|드리))`;
/** Takes 고, 지 and 세요: 등록하, 넣, 보내주 */
const stemOf = (words: string) =>
  `${anyVerb(`하|되|시키|(?:${HELPING})(?=${GIVING})`, `${words}|(?:${forms})(?=${GIVING})`)}${GIVING}?`;
const STEM = stemOf(stems);
const KEPT = raw`(?:\s?(?:놔|둬|놓아|두고|놓고|버려))?`;
/** But 보내줘야 돼 is still to be done. */
const GIVE = `(?:줘(?!${PAST}|야)|주세|주십|주라|주이|주쇼|주삼|주시(?!${FINAL_N}(?:대|다))|주면|주길|주기|줄래|줄${END})`;
/** What stands before a verb is looked at last, which takes longer than the verb itself. */
const behindMoney = (verbs: string) => `(?=${verbs})${BEHIND_MONEY}(?:${verbs})`;
const toldStems = `${stems}|${doneStems}|${behindMoney(`${moneyStems}|(?:${moneyForms})(?=${GIVING})`)}|${BEHIND_DAY}(?:${dayStems})`;
/** 받았, 보내주셨, 자재비 나갔 */
const WAS = `${anyVerb(
  `${HELPING}|되(?=${PAST})|(?:하|되|시키)(?=셔)`,
  `${forms}|${doneForms}|${behindMoney(moneyForms)}|${BEHIND_DAY}(?:${dayForms})|(?:${toldStems})(?=(?:으)?셔)`,
)}(?:(?:으)?셔|\\s?(?:줘|주셔|놔|둬|두어|놓아|드려|버려))?${PAST}`;
const WILL = `(?:${FINAL_L}|을|(?<=${FINAL_L}))`;
const HONORIFIC = '(?:(?:으)?시)?';

/** How a verb ends. Of those that reach equally far, the first decides. */
const ENDINGS: readonly [mood: Mood, pattern: string, isNegated?: boolean][] = [
  // 미납, which has no 납 of its own
  ['noun', raw`(?<word>${wordsFor('unpaid')})${END}`, true],
  // 입금 부탁드립니다, 납부해 주시기 바랍니다: asked of whoever has to pay, so nothing is paid yet. 이체해주심 and 이체해주시더라 tell that it is.
  [
    'coming',
    raw`(?<noun>${wordsFor('receive', 'pay')})${PARTICLE}\s?(?:좀\s?)?(?:(?:부탁|바람|바랍|요망|요청)|해\s?주(?:세|시(?!${FINAL_M}${END}|더|네)|십))${REST}(?:\s(?:드|바라|바랍|부탁|감사|고맙|좋겠)${REST})*`,
  ],
  // 등록하지 마, 넣지 말고
  ['order', raw`${STEM}지\s?(?:마|말)${REST}(?:\s(?:줘|주세)${REST})?`, true],
  // 등록하지 않았어, 받지 못했어; 넣지 않아
  ['done', raw`${STEM}지\s?(?:않았|못했|못\s했|않음|못함)${REST}`, true],
  ['coming', raw`${STEM}지\s?(?:않|못)${REST}`, true],
  // 보냄, 입금하심; 15만원만 주더라, 주시네: seen, and so done
  ['done', raw`${stemOf(toldStems)}${HONORIFIC}(?:(?:${FINAL_M}|음|네|네요)${END}|더(?!${FINAL_N})${REST})`],
  // 남은 돈 들어와 있네
  ['done', raw`(?<word>들어와|찍혀|꽂혀)\s?있(?!나|니|냐|는지|으면)${REST}`],
  // 고쳐달래, 짜달라네: told of what somebody wants. 깎아달래서 | 300만원으로 했어 only says why.
  ['coming', raw`${FORM}\s?달(?:라|래)(?!서${END})${REST}`],
  // 취소하재, 옮기자고 하시네요, 미루자시네
  [
    'coming',
    raw`${STEM}(?:재(?:요)?${END}|자(?:고(?:${END}|요)|시|네|는데|더라|던데)${REST}(?:\s?(?:하|해|했|한|함|그)${REST})?)`,
  ],
  // 준다던 돈, 하기로 한 간판; 준다고 했는데 | 안 줬어, 준다더니 | 20만원만 줬네
  [
    'modifier',
    raw`${STEM}(?:${HONORIFIC}(?:${FINAL_N}|는)다(?:던|는|고\s?한)|기로\s?(?:한|했던))(?=\s|(?:거|꺼|것|건)(?:는|를|도|만)?${END})`,
  ],
  [
    'modifier',
    raw`${STEM}(?:${HONORIFIC}(?:${FINAL_N}|는)다(?:고|(?=더니))|기로)(?:\s?(?:했|하셨)(?:는데|지만|더니)|더니)${END}`,
  ],
  // 주기로 했어, 하려고
  ['coming', raw`${STEM}(?:기로|려고)${REST}(?:\s?(?:했|함|해)${REST})?`],
  // 송금하기, 보내주기: a thing to do. Before another verb it only names that: 선불만 받기 | 기억해줘.
  ['coming', raw`${STEM}기(?=[\s.!~]*$)`],
  ['noun', raw`${STEM}기(?=\s)`],
  // 등록해줘, 넣어줄 수 있어?, 처리해주시면 감사하겠습니다
  [
    'order',
    raw`${FORM}${KEPT}\s?${GIVE}${REST}(?:\s?수\s?있${REST})?(?:\s(?:감사|고맙|좋겠|바라|바랍)${REST})?`,
  ],
  // 잡아놔, 빼버려
  ['order', raw`${FORM}\s?(?:놔|둬|놓아|두세|버려|버리세)(?!${PAST})${REST}`],
  // 등록 좀 부탁드립니다
  ['order', raw`${NOUN}${PARTICLE}\s?(?:처리\s?)?(?:좀\s?)?(?:부탁|바람|바랍|요망)${REST}(?:\s드${REST})?`],
  // 입금됐나, 받았는지; 받았어?
  ['question', raw`${WAS}(?:나|니|냐|는지|을까|습니까|던가)${REST}`],
  ['question', raw`${WAS}${REST}(?=\s?\?)`],
  // 넣을까, 하나요, 등록해 드릴까요; 취소해도 돼
  ['question', raw`${STEM}(?:${WILL}까|나요|${FINAL_B}니까|냐|는지)${REST}`],
  ['question', raw`${FORM}도\s?(?:돼|되|될)${REST}`],
  // 보내야 돼, 보내줘야 돼, 받을 예정, 준대, 하겠습니다, 입금 예정
  ['coming', raw`${FORM}(?:\s?(?:줘|드려))?야\s?(?:되|돼|된|됨|될|하|해|한|함|지|겠)${REST}`],
  // 28일 쓸 거 | 25만원
  ['modifier', raw`(?!주|받|보내|내|갚|부치)${STEM}${WILL}\s(?:거|것)(?=\s\d)`],
  ['coming', raw`${STEM}(?:${WILL}\s?(?:예정|거|것|게|계획|께)|겠)${REST}(?!\s?있)`],
  ['coming', raw`${STEM}${HONORIFIC}(?:${FINAL_N}|는)(?:대|다)${REST}`],
  // Many type 준대 so.
  ['coming', raw`(?<word>주|보내|부치)${HONORIFIC}${FINAL_N}데(?=[\s.!~]*$)`],
  // 잔금 정리해준대, 외상값 정리해야 돼, 월세 66만 나갈 거
  [
    'coming',
    raw`(?<word>${behindMoney(moneyForms)})(?:\s?주${HONORIFIC}(?:${FINAL_N}|는)(?:대|다)|야\s?(?:되|돼|된|됨|될|하|해|한|함))${REST}`,
  ],
  ['coming', raw`(?<word>${behindMoney(moneyStems)})${WILL}\s?(?:예정|거|것|게)${REST}`],
  // 실측 취소래
  ['coming', raw`${NOUN}(?:이)?래(?:요)?${END}`],
  // 계약금 돌려달래
  ['coming', raw`(?<word>돌려달)(?:라|래)${REST}`],
  // Whoever went 사러 has most likely bought it.
  ['coming', raw`(?!사러)${STEM}(?:으)?러${END}`],
  ['coming', raw`${NOUN}\s?(?:예정|요청|대기|필요|전)${END}`],
  // 10일에 주면 된대
  ['coming', raw`${STEM}(?:으)?면\s?(?:되|돼|된|됨|될)${REST}(?!\s?\?)`],
  // 받으면, 들어왔으면
  ['condition', raw`${STEM}(?:으)?면${REST}`],
  ['condition', raw`${WAS}으면${REST}`],
  // 10만원 주고 가셨어, 갚고 왔어, 갚으러 오셨어: who has left has paid, as has who came to pay.
  [
    'done',
    raw`(?<word>주|갚|내|보내|부치|긁|계산하)(?:고|(?:으)?러)\s?(?:(?:가|와|오셔|가셔)${PAST}|(?:가|오)${HONORIFIC}${FINAL_M})${REST}`,
  ],
  // 등록하고, 받아서, 보냈는데
  ['link', raw`${WAS}(?:고|는데|지만|으니)${REST}`],
  ['link', raw`${STEM}${HONORIFIC}(?:고|면서|는데|${FINAL_N}데|니까|지만)${END}`],
  // 40만원 드리고
  ['link', raw`(?<word>${behindMoney(moneyStems)})${HONORIFIC}고${END}`],
  ['link', raw`${FORM}서${END}`],
  // 받았어
  ['done', raw`${WAS}${REST}`],
  // 시공 완료 is about the work, and not about a payment.
  ['done', raw`(?!${NOUNS.work})${NOUN}\s?(?:완료|완|끝)${END}(?!\s?(?:처리|표시|취소|체크|해))`],
  // 정산 끝: the money has come, and no job is ticked off.
  ['done', raw`(?<word>정산|계산)\s?(?:완료|끝)${END}`],
  // 넣으세요, 지워
  ['order', raw`${STEM}(?:(?:으)?세요|(?:으)?십시오|자|삼)${END}`],
  // 취소해라 | 안 한단다
  ['order', raw`${FORM}라${END}`],
  // 언제 끝나 orders nothing.
  ['order', raw`(?!끝나)${FORM}(?:라|요)?(?=[\s.!~]*$)`],
  // 잔금 들어오는 날, 카드값 나가는 날, 결제일: so a day to come is called.
  ['coming', raw`${STEM}(?:는|${FINAL_L}|을)\s날(?:이야|임|이에요)?(?=[\s.!~]*(?:$|\d))`],
  ['coming', raw`(?=${wordsFor('receive', 'pay')})${NOUN}일(?:이야|임|이에요)?(?=[\s.!~]*(?:$|\d))`],
  // 받은 돈, 넣은거, 불 안 들어오는 간판; 받기, 취소
  [
    'modifier',
    raw`${STEM}(?:는|${FINAL_N}|은|${FINAL_L}|을|던)(?=\s|(?:거|꺼|것|건)(?:는|를|도|만|좀|들)?${END})`,
  ],
  // 내일 가는 거 취소야
  ['noun', raw`${NOUN}${PARTICLE}(?:\s?처리)?(?:(?:으)?로|에|요|(?:이)?야|임|(?:이)?에요|예요)?${END}`],
];

/** 매출등록, 송금받음, but not the 출력 of 입출력 */
const START = `(?:(?<!${LETTER})|(?<=매출|일정|장부|메모|견적|달력|예약|계약|부분|분할|일괄|카드|통장|계좌|${wordsFor('appointment', 'receive', 'pay', 'buy', 'cash', 'deposit', 'owed', 'credit')}))`;
/** 안 들어왔어, 미입금. 미수금 is what is owed. */
const NOT = raw`(?<no>(?:안|못|덜)\s?|미(?!수금))?`;

const WORDS = [
  ...[wordsFor('unpaid'), ...Object.values(NOUNS), '정산|계산'],
  ...[stems, forms, doneStems, doneForms, moneyStems, moneyForms, dayStems, dayForms],
].join('|');
/** Where a verb may begin is looked up once, and not for each of its endings. */
const STARTS = new RegExp(apart(`${START}(?=${NOT}(?:${WORDS}))`), 'g');
const FORMS = ENDINGS.map(([mood, pattern, isNegated = false]) => ({
  mood,
  isNegated,
  pattern: new RegExp(apart(NOT + pattern), 'y'),
}));

function matchesAt(starts: readonly number[], letters: string, pattern: RegExp): RegExpExecArray[] {
  const found: RegExpExecArray[] = [];
  let end = 0;
  for (const start of starts) {
    if (start < end) continue;
    pattern.lastIndex = start;
    const match = pattern.exec(letters);
    if (!match) continue;
    found.push(match);
    end = pattern.lastIndex;
  }
  return found;
}

/** The place in the text as it was typed, for each one in the text with its letters apart. */
function placesIn(text: string): number[] {
  const places: number[] = [];
  for (let at = 0; at < text.length; at++) for (const _ of apart(text[at]!)) places.push(at);
  return [...places, text.length];
}

/** 입금해 드렸어요: nobody says 드리다 of a client. 입금 처리해 드렸어요 tells what was entered. */
const isGiven = (said: string) => /^(?:입금|송금)(?!.*처리).*드[렸리린릴림]/.test(said);

/** 아크릴 3장 보냈습니다 */
const COUNTS_GOODS = new RegExp(String.raw`(?:\d|(?<![가-힣])[한두세네])\s?${COUNTER}\s$`);
const sendsGoods = (text: string, start: number) =>
  text.startsWith('보', start) && COUNTS_GOODS.test(text.slice(0, start));

/** 아크릴판 38만원어치 들어왔어요, 포맥스 15장 들어왔어: goods have come, and no money. But an order comes so as well. */
const NAMES_STOCK = new RegExp(
  `(?<!주문.*)(?:\\d\\S*\\s?어치|${wordsFor('material', 'stock')}\\s(?:\\d+|[한두세네])\\s?${COUNTER})(?:\\s[가-힣]{1,3})?\\s$`,
);
const bringsGoods = (text: string, start: number) =>
  text.startsWith('들어', start) && NAMES_STOCK.test(text.slice(0, start));

/** 잔금 다 넣어줬더라, 통장에 넣었대: into the bank, where 로고 넣어줬어 is work and 입찰 3천만원 넣었어 an offer. Nor does 기름 5만원 넣었어 bring any. */
const IS_PUT = /^넣(?:[었음]|으[셨심]|어\s?(?:[줬줌]|주[셨심]))/;
const BEFORE_PUT = new RegExp(
  raw`(?<!(?:입찰|투찰|견적|${wordsFor('fuel')}).*)(?:\d\s?[백천만]*원?|[대잔약]금|돈|[가-힣]값|외상|통장|계좌|(?<![가-힣])(?:절?반|일부))(?:[을를은도에만]|으?로)?\s(?:${BESIDE_MONEY}\s)*$`,
);
const putsIn = (text: string, start: number) =>
  IS_PUT.test(text.slice(start)) && BEFORE_PUT.test(text.slice(0, start));

const verbIn = (word: string): Verb =>
  verbOf.get(word) ?? NOUN_KINDS.find(([, nouns]) => nouns.test(word))![0];

/** Every verb of a text, with its whole ending. The last one usually says what is wanted. */
export const findVerbs = findOnce((text: string): readonly VerbSpan[] => {
  const letters = apart(text);
  const places = placesIn(text);
  const starts = Array.from(letters.matchAll(STARTS), ({ index }) => index);
  const read = (
    { 0: said, index, groups = {} }: RegExpExecArray,
    { mood, isNegated }: (typeof FORMS)[number],
  ): VerbSpan => ({
    kind: 'verb',
    start: places[index]!,
    end: places[index + said.length]!,
    verb: isGiven(said.normalize('NFC'))
      ? 'pay'
      : putsIn(text, places[index]!)
        ? 'receive'
        : sendsGoods(text, places[index]!)
          ? 'send'
          : bringsGoods(text, places[index]!)
            ? 'buy'
            : verbIn((groups['noun'] ?? groups['word']!).normalize('NFC').replace(/\s/g, '')),
    mood,
    isNegated: isNegated || !!groups['no'] || !!groups['not'],
  });
  return withoutOverlaps(
    FORMS.flatMap((form) => matchesAt(starts, letters, form.pattern).map((match) => read(match, form))),
  );
});

/** 들어온 as 들어오고, 받은 as 받고 */
export const asLink = (modifier: string) =>
  `${modifier
    .replace(/은$/, '')
    .normalize('NFD')
    .replace(/\u11ab$/, '')
    .normalize('NFC')}고`;

/**
 * A clause that goes on, as a sentence of its own: 30만원 받고 as 30만원 받았어, and where `mood` says that all of it is ordered or still to
 * come, 취소하고 as 취소해줘 and 보내고 as 보내야 돼.
 */
export function saidInFull(clause: string, mood: Mood = 'done'): string {
  if (/(?:[원만천]|포함|별도)이고$/.test(clause)) return clause.slice(0, -2);
  // But 연말이라고 says why.
  const told = clause.replace(/(?:(?<![라다려])고|는데|지만|면서|서)$/, '');
  // 각재 입고
  const isNoun = ({ mood, end }: VerbSpan) => mood === 'noun' && end === clause.length;
  if (told === clause || findVerbs(clause).some(isNoun)) return clause;
  // 왔는데, which many type as 왓는데
  if ([19, 20].includes((told.charCodeAt(told.length - 1) - 0xac00) % 28)) return `${told}어`;
  const stems = /(?<!면)서$/.test(clause) ? [] : [...formOf.keys()].filter((stem) => told.endsWith(stem));
  const [stem = ''] = stems.sort((a, b) => b.length - a.length);
  const known = told.slice(0, told.length - stem.length) + (formOf.get(stem) ?? '');
  const letters = known.charCodeAt(known.length - 1) - 0xac00;
  // 먹고 as 먹어, 닦고 as 닦아
  const said =
    letters % 28 ? known + ([0, 8].includes(Math.floor((letters % 588) / 28)) ? '아' : '어') : known;
  if (mood === 'order') return said.endsWith('줘') ? said : `${said}줘`;
  if (mood === 'coming') return `${said}야 돼`;
  return `${`${said.normalize('NFD')}\u11bb`.normalize('NFC')}어`;
}

/** The ㅕ of 생겨서 and the ㅝ of 미뤄서 */
const [VOWEL_YEO, VOWEL_WO] = ['\u1167', '\u116f'];
/** 쉬는날인데, 급하대서, 바쁘니까: a clause ends there, and the next one may be about somebody else. But 약국 가서 tells where. */
const ENDS_CLAUSE = new RegExp(
  apart(
    `(?:(?<!구)${FINAL_N}데|(?:해|돼|라|아|어|${VOWEL_YEO}|${VOWEL_WO}|빠|커|대|래|와|나|내)서|${LETTER}이라|니까|길래|느라|다가)$`,
  ),
);
export const endsClause = (word: string) => ENDS_CLAUSE.test(apart(word));

/** 지난주에 해준 미소약국 시트, 달아드린 간판: it only says which one. */
export const saysWhich = (word: string) => /[해아어여려쳐켜와워춰]\s?(?:준|드린)$/.test(word);

const isPastOrThere = (syllable = '') => (syllable.charCodeAt(0) - 0xac00) % 28 === 20 || syllable === '없';
const PROMISES = new RegExp(`${FINAL_L}게(?:요)?$`.normalize('NFD'));
/** 있어, 없음, 까먹었어, 해드릴게요: only what is told of something ends so, and no name does. */
export function isPredicate(word: string): boolean {
  const [, stem] = /(.)(?:어|음|네|다|지|죠|냐|나|니|는데|는지|던데|거든|잖아|습니다)?요?$/.exec(word) ?? [];
  return isPastOrThere(stem) || PROMISES.test(word.normalize('NFD'));
}
