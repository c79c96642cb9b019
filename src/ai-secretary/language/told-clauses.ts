/**
 * What is told in several clauses, as it would be noted: "간판 85만원에 하기로 했고 계약금 30만원 받았고 나머지는 월말에 준대" is
 * "간판 85만원 계약금 30만원 받았어". Only words that change nothing in the books go; every other one stays to be accounted for.
 */

import { isOldDebt } from '../../books/titles/priced-parts';
import type { Span } from '../../korean/span';
import type { VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWord, type Word } from './facts';
import { IS_REMAINDER } from './ledger/entry';
import { isTradeWord } from './ledger/goods';
import { TOOK_HERE } from './ledger/kinds';
import { isAsking, type Reading, readSentence, type Surroundings } from './reading';
import { PAST } from './words';
import { withWorkAsNoun } from './work-done';

const raw = String.raw;
const ENDING = '(?:고요?|는데요?|지만|어요?|습니다|다|네요?|음)?(?![가-힣])';
const DID = `(?:(?:[했됐났]|하셨)${ENDING}|[함됨남](?![가-힣]))`;
const SUM_END = '(?<=[원만천\\d](?:짜리)?|별도|포함)';
/** A sum as it is said: 300만원, 삼백만원, 1,000,000원 */
const SUM = raw`(?:\d[\d,.]*\s?[천백]?[만천]?|[일이삼사오육칠팔구십백천만]+)원?`;
const THING = '(?:거|것|건)';
/** Money as people say it among themselves, without its unit. */
const NUMBER = raw`[1-9]\d{0,3}|[일이삼사오육칠팔구]?[십백천][일이삼사오육칠팔구십백천]*`;

type Form = readonly [said: RegExp, noted: string];

/** A price that was agreed on: the job is a new one, whatever else of the client is open. */
const AGREED: readonly Form[] = [
  // 견적 240 넣은 거 220에 하기로 했어
  [new RegExp(raw`\s견적\s(?:${SUM}|\d+)\s?(?:넣은|낸|부른|보낸)\s?${THING}(?=\s)`), ''],
  // 85만원에 하기로 했고, 120만원으로 정했어, 부가세 별도로 계약함
  [
    new RegExp(
      raw`${SUM_END}\s?(?:에|으로|로)\s?(?:(?:해\s?주|하|계약하|진행하)(?:기로|자고)(?:\s?${DID})?|(?:계약|확정|합의|결정)\s?${DID}|정${DID}|맡(?:았${ENDING}|음(?![가-힣])))`,
    ),
    ' ',
  ],
  // 150만원 계약, 간판 계약 따냈어 220만원이야, 220만원에 계약서 썼고
  [new RegExp(raw`(?:(?<=[원만천])에)?\s계약(?:을|이|서)?\s?(?:따냈|땄|했|됐|썼)${ENDING}`), ' '],
  [/(?<=[원만천])\s계약(?=[\s,])/, ' '],
  // 견적 180만원 오케이 하셨어, 추가 견적 승인났어요 120만원
  [
    new RegExp(
      raw`(?<=견적.*)(?:짜리)?(?:[은는이가도])?\s(?:승인|확정|통과|수락|오케이|오케|[oO][kK])\s?${DID}`,
    ),
    ' ',
  ],
  // 입간판 주문받았는데 18만원; 배너 주문 50만원 들어왔어
  // 간판 외주 받음 150만원
  [
    new RegExp(
      raw`\s(?:주문|의뢰|${wordsFor('outsourced')})\s?받(?:았${ENDING}|음(?![가-힣])|고(?![가-힣]))`,
    ),
    ' ',
  ],
  [new RegExp(raw`\s(?:주문|의뢰)이?\s(${SUM}\s)?들어(?:[왔옴와]\S*)`), ' $1'],
];

/** What is to be booked, though it isn't told as the main thing: 받은 거 적어줘, 들어온거 깜빡했네. */
const FOR_THE_BOOKS = raw`(?=\s(?:장부|기록|등록|추가|적어|올려|넣어|처리|깜[빡박]|까먹|빼먹|[안못]\s?적|확인(?:했|[됐됨함])))`;
const asTold = (told: string, past: string): Form => [
  new RegExp(raw`(?<![가-힣])${told}\s?(?:${THING}(?:를|을|도|으?로)?|걸로?)${FOR_THE_BOOKS}`),
  past,
];

/** Words that change nothing in the books, and others as they would be noted. */
const PLAIN: readonly Form[] = [
  asTold('받은', '받았어'),
  asTold('들어온', '들어왔어'),
  asTold('입금[된한]', '입금됐어'),
  asTold('보낸', '보냈어'),
  asTold('준', '줬어'),
  [/\s(?:깜[빡박]|까먹|빼먹|[안못]\s?적|확인(?:했|[됐됨함]))\S*$/, ''],

  // How it came about: 사장님 만나서, 해달래서, 새로 온 손님인데, 카톡으로 주문
  [
    /(?:\s[가-힣]{1,2}님(?:을|이랑|하고)?)?\s(?:만나서|만났는데|만나고|들러서|찾아가서|통화해서|통화했는데|통화하고)(?=\s)/,
    '',
  ],
  [/(?:\s추가로)?\s해\s?달(?:래서|라고\s?(?:해서|하셔서)|라셔서)(?=\s)/, ''],
  [
    /(?:이?라고\s)?(?<![가-힣])(?:이번에\s?|새로\s?|처음\s?)+(?:온|생긴|거래하는)\s(?:손님|고객|거래처|집|곳|데)?(?:인데|이고|이|은|는)?(?=\s)/,
    ' ',
  ],
  // 카페루나라고 새 거래처인데
  [/이?라고\s(?:새|새로운|신규)\s?(?:손님|고객|거래처)(?:인데|이고|이|은|는)?(?=\s)/, ''],
  [/\s(?:카톡|전화|문자|메일|온라인|인터넷)(?:으?로)(?=\s)(?!.*(?:보[내냈]|전송|발송|공유|줘))/, ''],

  // 간판 오늘 달았어 잔금 100만원 받음: two clauses, without a full stop between them
  [new RegExp(raw`(?<=^\D*[${PAST}])어요?(?=\s(?:[가-힣]+\s)?${SUM}\s(?:받|입금|들어))`), '고'],

  // That the work is done, beside its price: 간판 끝냈고 85만원, 시공 끝났어 150만원, 10만원에 해줬는데
  [
    /\s(?:계약하|확정됐|잡혔|끝냈|끝내|끝났|마무리했|마무리하|하기로\s?했|하기로\s?하)(?:고|는데)(?=\s.*[원만천\d])/,
    '',
  ],
  [/\s(?:끝났|끝냈|마쳤|완료했|마무리했)(?:어요?|습니다|음|다)(?=\s\S*[원만천](?:이\S*)?$)/, ''],
  [/(?<=[가-힣])(?:하는|한|할)\s?(?:거|것|건)[은는]?(?=\s.*[원만천])/, ''],
  [
    new RegExp(
      raw`${SUM_END}(?:에)?\s(?:나왔|했|(?:해|만들어)\s?(?:줬|드렸)|(?:해|만들어)\s?(?:주|드리))(?:고|는데)(?=\s)`,
    ),
    '',
  ],

  // 계좌이체 했어요, where 계좌이체 alone is a way of paying
  [/(?<=\s)계좌\s?이체(?=\s?(?:했|함(?![가-힣])|완료|해\s?[줬드]))/, '이체'],

  // 수금해왔어, 결제하고 가셨어, 4만원 받고 해줬어, 25만원에 샀는데 카드로 했어
  [
    new RegExp(raw`(?<=수금|계산|정산|${wordsFor('transfer')})해\s?(?:왔(?=[어다습네고는])|옴(?![가-힣]))`),
    '했',
  ],
  [new RegExp(raw`(?<=계산|정산|${wordsFor('transfer')})하(?:시)?고\s(?:가셨|가심|갔|감)[가-힣]*`), '하셨어'],
  [
    /(?<=[원만천].*)(?:받고|받아서|입금\s?[되돼]서)\s(?:(?:해|만들어|뽑아|갖다|보내)\s?[줬드]|발송했|보냈|끝[냈났]|마쳤|마무리했|나?왔)\S*$/,
    '받았어',
  ],
  [/샀는데\s(현금|카드|법카|외상)(으?로)\s?했\S*$/, '$1$2 샀어'],

  // Of what was to come, only a part did: 300만원 받을 거 250만원만 받았어
  [
    new RegExp(
      raw`\s${SUM}\s(?:받을\s?(?:거|것|돈)|받아야\s?[되돼하]\S*|받기로\s?\S+)(?:에서|\s?중에|인데)?(?=\s${SUM}[만은]?\s)`,
    ),
    '',
  ],

  // 중도금 300만원 청구: nothing has come yet.
  [new RegExp(raw`(?<=${wordsFor('deposit', 'interim')}.*[원만천])\s청구(?=[.!~]*$)`), ' 청구했어'],
  // AS비 5만원 청구했어. A 청구서 is a paper, and when the invoice is written is nothing for the books.
  // 잔금 50만원 청구했어 is no new sale.
  [
    new RegExp(
      raw`(?<!${wordsFor('deposit', 'interim', 'rest', 'owed')}.*)(?<=[원만천])\s청구(?!서|\s?예정|할)\S*(?:\s[돼되된됨해]\S*)?[.!~]*$`,
    ),
    ' 외상',
  ],
  [
    /(?<=[원만천].*)\s(?:세금)?계산서[는도]?\s(?:[가-힣]+에\s)?(?:끊|발행)\S*(?:기로|[준한신]대|달래|예정|야)\S*(?:\s?[했함돼되해한]\S*)?$/,
    '',
  ],
  // 330 중에 100만원만 들어왔어
  [new RegExp(raw`\s(?:${NUMBER})\s?중(?:에서?)?(?=\s${SUM}[만은]?\s(?:먼저\s)?(?:받|입금|들어))`), ''],
  // 15만원 받고 영수증 줬어
  [/(?<=[원만천].*받)고(?=\s(?:현금\s?)?(?:영수증|(?:세금\s?)?계산서))/, '았고'],
  // 15만원 받았고 영수증 줬어, 85만원 계산서 끊고 입금 받았어: a paper that went along with the money
  [
    /(?<=[원만천].*(?:받았|들어왔|입금됐|입금했))(?:고|는데)\s(?:현금\s?)?(?:영수증|(?:세금\s?)?계산서)[는도을를]?\s(?:끊|발행|[줬드써])\S*(?:\s[줬드]\S*)?$/,
    '어',
  ],
  [
    /\s(?:현금\s?)?(?:영수증|(?:세금\s?)?계산서)[는도을를]?\s(?:끊|발행하|주|써주|끊어\s?주)고(?=\s.*(?:받|입금|들어))/,
    '',
  ],
  // 자재 200만원 계산서 받고 외상으로 샀어
  [/(?<=[원만천])\s(?:세금\s?)?계산서[를을]?\s받고(?=\s.*(?:샀|사왔|외상|매입|들여))/, ''],
  // 카드 수수료 떼고 82만원 들어왔어
  [/(?:\s카드)?\s수수료\s(?:떼|빼|제하|제외하)고(?=\s.*(?:받|들어|입금))/, ''],
  // 크레인 불러서 40만원 줬어, 각관 떼왔는데 21만원
  [/(?<=\S)\s(?:불러|시켜)서(?=\s\S*\d)/, ''],
  [/(?<=\S\s\S+)\s(?:떼|사|가져|실어)\s?왔는데(?=\s\S*[\d만])/, ''],
  // 점심 먹고 3만원 긁었어
  [/(?<=아침|점심|저녁|간식|야식|커피|술)\s(?:먹|마시|사\s?먹)(?:고|었는데|느라)(?=\s\S*\d)/, ''],
  // 외상 28만원 오늘 정리함
  [/(?<=(?:외상|밀린|미수|잔금).*[원만천].*)\s정리(?:[했됐]\S*|[함됨]|해\s?[줬줌주]\S*)[.!~]*$/, ' 갚았어'],
  // 부가세 포함이야
  [/(?<=\s(?:별도|포함))(?:이?[야요]|이에요|예요|입니다)[.!~]*$/, ''],
  // 목수 셋 일당 22만원씩
  ...[
    ['둘', '2명'],
    ['셋', '3명'],
    ['넷', '4명'],
  ].map(([said, noted]): Form => [new RegExp(raw`(?<=[가-힣]\s)${said}(?=\s.*씩)`), noted!]),
  // 18만원이고 다 받았어
  [/(?<=\d\s?[만천]?\s?원|[십백천만]원|\d만)(?:이고|인데|이었고|이었는데|였는데)(?=\s)/g, ''],
];
const rewrite = (text: string, forms: readonly Form[]) =>
  forms.reduce((left, [said, noted]) => left.replace(said, noted), text);

/** What is still to come, or when. */
const LATER =
  /^(?:월말|말일|월초|초|중순|나중|다음|이따|끝나고|그날|[가-힣]{2}\s?후)에?$|^아직(?:이[야에]\S*|요|도)?$|^(?:날|때)에?$/;
const REST = new RegExp(raw`^(?:나머지|${wordsFor('rest', 'balance')}|남은|남은\S|반)[은는도이가]?$`);
const OWED = new RegExp(`^(?:돈|대금|결[제재]|값|공사비|${wordsFor('deposit')})[은는도이가]?$`);
const LEFT = /^남[았음]\S*$/;
/** 준다고 했어 */
const SAID = /^(?:했|하셨|그랬|그러셨)\S*$/;
/** 월말 결제야, 다음달 결제 예정 */
const IS_DUE = new RegExp(
  raw`^${wordsFor('transfer')}(?:야|이야|예요|이에요|입니다|임|예정\S*|\s예정\S*)?[.!~]*$`,
);
const BY_CLIENT = /준[대다]|주신[대다]|받|들어|입금|송금|보내\s?준|[안못]\s?(?:줬|줌|주)/;
/** 50 남았어, 오십은 다음에 준대 */
const FIGURE = /^(?:\d{1,4}|[일이삼사오육칠팔구]?[십백천][일이삼사오육칠팔구십백천]*)[은는도이]?$/;

const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';
const isMoney = (span: Span): span is VerbSpan =>
  isVerb(span) && (span.verb === 'receive' || span.verb === 'pay');

/** 간판, 간판세척 */
const isGoods = (word: string) => isTradeWord(word) || (word.length > 3 && isTradeWord(word.slice(0, -2)));

/** 설치하는 날, 설치하고 */
const isStep = (span: Span) =>
  isVerb(span) && span.verb === 'work' && (span.mood === 'modifier' || span.mood === 'link');

/** 받았고 is 받았어, and 긁고 긁음. */
function asLast(text: string): string {
  const said = text.trim().replace(/,$/, '');
  const told = said.replace(new RegExp(`(?<=[${PAST}])(?:고|는데|지만)$`), '어');
  if (told !== said) return told;
  return said.replace(/([가-힣])고$/, (_, last: string) =>
    (last.charCodeAt(0) - 0xac00) % 28 ? `${last}음` : `${last}\u11b7`.normalize('NFC'),
  );
}

/** Without the clause at the end that only says what is to come, or when: 나머지는 다음달에 준대, 돈은 아직이야, 아직 못 받았어. */
function withoutWhatIsToCome(reading: Reading, isAgreed: boolean): string {
  const { text, facts, party, isVendor, today } = reading;
  const { spans, amounts } = facts;
  // 지난달 간판 85만원 아직 안 줌: most likely one of the client's open jobs, and no new one.
  if (isOldDebt(text) && reading.hasOpenSale?.(party.name)) return text;
  const isToCome = (span: Span) => isMoney(span) && span.mood === (span.isNegated ? 'done' : 'coming');
  const dueDay = facts.days.findLast(({ to, end }) => to > today && IS_DUE.test(text.slice(end).trim()));
  const belongs = (span: Span) =>
    isToCome(span) ||
    (dueDay !== undefined && span.start >= dueDay.end) ||
    isStep(span) ||
    span.kind === 'day' ||
    span.kind === 'time' ||
    // 잔금 100만원은 다음달에
    (span.kind === 'amount' && span !== amounts[0]) ||
    (isWord(span) && [LATER, REST, OWED, LEFT, SAID, FIGURE].some((pattern) => pattern.test(span.text)));
  let from = spans.findLastIndex((span) => !belongs(span)) + 1;
  // 간판 30만원 설치하고 | 돈은 나중에 준대
  while (spans[from] && isStep(spans[from]!)) from++;
  const [tail, before] = [spans.slice(from), spans.slice(0, from)];
  const isNamed = (pattern: RegExp) => tail.some((span) => isWord(span) && pattern.test(span.text));
  const start = tail[0]?.start;
  const says =
    tail.some(isToCome) ||
    dueDay !== undefined ||
    isNamed(LEFT) ||
    isNamed(/^아직이/) ||
    (isNamed(REST) && tail.some(({ kind }) => kind === 'day')) ||
    (isNamed(LATER) && (isNamed(OWED) || isNamed(REST)));
  // 85만원인데 80만원만 받기로 했어: another price, and no rest of the first one.
  const isOtherPrice =
    tail.some(({ kind }) => kind === 'amount') && !tail.some((span) => span.kind === 'day' || isWord(span));
  if (!says || isOtherPrice || start === undefined || !amounts.some(({ end }) => end <= start)) return text;
  const head = asLast(text.slice(0, start));
  // 인부 두명 보내고 50만원 받기로 했어: the sum itself is to come.
  const isSumToCome = amounts.length === 1 && before.at(-1) === amounts[0] && isToCome(tail[0]!);
  if (isSumToCome && before.some(isMoney)) return text;
  if (before.some((span) => isMoney(span) && !span.isNegated)) return head;
  const goods = before.find(
    (span): span is Word | VerbSpan =>
      (isVerb(span) && span.verb === 'work') || (isWord(span) && !span.sense && isGoods(span.text)),
  );
  // 150만원 반값만 받기로 했어
  if (before.some((span) => isWord(span) && span.sense === 'partial')) return text;
  // 자재 가져왔고 돈은 월말에 주기로 했어
  const isBought = TOOK_HERE.test(head) || /(?<![가-힣])(?:샀|사왔)/.test(head);
  // 나사못 가져왔는데 월말 결제: whatever it is, it was bought.
  const isThing = (span: Span) => isWord(span) && !span.sense && !TOOK_HERE.test(span.text);
  const isDue = dueDay !== undefined && (isBought || isVendor?.(party.name)) && before.some(isThing);
  if (isDue) return `${head} 외상`;
  const isOwed = BY_CLIENT.test(text.slice(start)) || isNamed(LATER) || isBought || isVendor?.(party.name);
  // 6월 3일 간판 시공 180만원 잔금은 그날 받기로
  const isPlanned = facts.days.some(({ from, end }) => from > today && end <= start);
  if (!goods || !isOwed || (!isPlanned && (isNamed(REST) || isNamed(LEFT)))) return text;
  // 욕실공사 잔금 300만원 못 받았어: what is left of a job in the books is no new debt.
  const work = { price: amounts[0]!.value, thing: text.slice(goods.start, goods.end) };
  if (IS_REMAINDER.test(head) && reading.hasOpenSale?.(party.name, work)) return head;
  // What is finished isn't settled.
  const job = head.replace(/\s(?:마무리|완료|끝)\S*$/, '');
  if (isAgreed || isPlanned) return job;
  return `${job} ${/받/.test(text.slice(start)) ? '미수' : '외상'}`;
}

const MOVED = raw`수금|${wordsFor('transfer', 'came')}|받아|보[냈냄]|보내[줬왔줌]|쏴|쐈|[줬줌]|주[고셨시더]|남[았음]`;
/** 50 들어옴, 선금 사십 받음 */
const MOVED_FIGURE = new RegExp(
  raw`(?<![\d,.가-힣]|[원만천월일]\s)(${NUMBER})(?=\s(?:(?:먼저|방금|현금으로|카드로)\s)?(?:${MOVED}))`,
);
/** 수금 50, 계약금 300 */
const CALLED_FIGURE = new RegExp(
  raw`(?<=(?:수금|입금|${wordsFor('deposit', 'interim', 'rest')})\s)(${NUMBER})(?=$|\s)`,
);

/** People say 50 among themselves for 500,000. It is read so where money moves and nothing else was counted, and shown. */
function withUnit(text: string, { party, facts }: Reading): { text: string; figure?: string } {
  const isAlone = facts.parties.length === 1 && (text.match(/(?<!\S)\d+(?!\S)/g) ?? []).length <= 1;
  if (!party.isCertain || !isAlone || facts.amounts.length) return { text };
  const [, figure] = MOVED_FIGURE.exec(text) ?? CALLED_FIGURE.exec(text) ?? [];
  const isCounted = figure && isTradeWord(text.slice(0, text.indexOf(figure)).trim().split(' ').at(-1)!);
  if (!figure || isCounted || facts.quantities.length) return { text };
  return { text: text.replace(figure, `${figure}만원`), figure };
}

/** 150에 하기로 했어, 200 받은거 기록: money without its unit */
const MONEY_FIGURE = new RegExp(
  raw`(?<!\S)(?:${NUMBER})(?:에|으로)?\s(?:.*\s)?(?:하기로|해\s?주기로|계약|받은|들어온|${MOVED})|${CALLED_FIGURE.source}`,
);

/** The sentence with what its clauses say in plain words, and whether a price was agreed on just now. */
export function readTold(said: string, surroundings: Surroundings): Reading {
  const reading = readSentence(said, surroundings);
  const isOfMoney = reading.facts.amounts.length > 0 || MONEY_FIGURE.test(reading.text);
  if (!isOfMoney || isAsking(reading)) return reading;
  const agreed = rewrite(reading.text, AGREED);
  const isAgreed = agreed !== reading.text;
  // What was agreed on is no offer any more.
  const told = rewrite(
    isAgreed ? agreed.replace(/(?<![가-힣])(?:추가\s)?견적(?:서|가)?(?![가-힣])/g, ' ') : agreed,
    PLAIN,
  )
    .replace(/\s+/g, ' ')
    .trim();
  const { text: work, figure } = withUnit(reading.party.name ? told : withWorkAsNoun(told), reading);
  const plain = work === reading.text ? reading : readSentence(asLast(work), surroundings);
  const text = withoutWhatIsToCome(plain, isAgreed);
  if (text === reading.text) return reading;
  return {
    ...(text === plain.text ? plain : readSentence(text, surroundings)),
    isAgreed,
    ...(figure && { figure }),
  };
}
