import { sumOf } from '../../books/rules/amounts';
import { hasInvoice } from '../../books/titles/payment-note';
import { parseScheduleSmartTitle } from '../../books/titles/smart-title';
import { phoneIn } from '../../korean/codes';
import { findAmounts } from '../../korean/money/amounts';
import { wordsLeft } from '../../korean/text';
import { isOfMoney, type VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { intent, type ParsedIntent, sayOnly } from '../intent';
import type { ScreenKey } from '../types';
import { readCompleteOrder, readDeleteOrder, readMoveOrder, readNewPrice } from './events/change-event';
import { newEventOf, readNewEvent, TELLS } from './events/new-event';
import { hasSense, isWord, OF_BOOKS } from './facts';
import { hearsay } from './hearsay';
import { readLedgerOrder } from './ledger/orders';
import { readSettledParty } from './ledger/settled-party';
import { type Purpose, purposeOf } from './purpose';
import { ASKS_FOR_MONEY, askedByName, screen, shareCentre } from './questions/answers';
import { CONTACT, contact, toldContact } from './questions/contact';
import { figuresOfOther, items } from './questions/money';
import { askedDays, isChange, isTask, type Rule } from './questions/rule';
import { NOTED, schedule } from './questions/schedule';
import { WHOLE } from './questions/things';
import { isAsking, MAY_ASK, type Reading, readSentence, type Surroundings } from './reading';
import { readTold } from './told-clauses';
import { tools } from './tools';

/** The first that fits answers. */
const firstOf =
  (rules: readonly Rule[]): Rule =>
  (reading) => {
    for (const rule of rules) {
      const found = rule(reading);
      if (found) return found;
    }
    return undefined;
  };

// ---- screens

const HOW_TO_SEND = sayOnly(
  '💬 PC 1초 카톡 공유 방법:\n상단의 [💬 카톡 전송] 버튼을 누르거나, 견적서·거래명세표 미리보기에서 [💬 카톡 PDF] / [🖼️ 이미지복사]를 누른 뒤 카카오톡 채팅방에서 Ctrl+V만 누르면 바로 전송됩니다!',
);
const messenger: Rule = (reading) => {
  const { text, party, isAnalyticalOrCreative } = reading;
  if (!/카톡|카카오톡/.test(text)) return undefined;
  if (/방법|어떻게|사용법/.test(text)) return HOW_TO_SEND;
  // 하늘카페 주소 카톡으로 보내줘: from his card.
  return !isAnalyticalOrCreative && !(party.name && CONTACT.test(text)) && shareCentre(reading);
};

/** 내일 일정 카톡으로 복사해줘, 오늘 일정 직원들한테 보내줘 */
const SHARES_DAYS =
  /^(?=.*(?:일정|스케줄|동선)).*(?:복사|공유|카톡|카카오톡|단톡|(?:보내|전송)\S*\s?(?:줘|주|자|라))/;
const shareSchedule: Rule = (reading) => {
  const days = askedDays(reading);
  return days && !reading.party.name && SHARES_DAYS.test(reading.text) && intent('copy_schedule', days);
};

// ---- mail, post-its

const scheduleMail: Rule = ({ text, party: { name } }) =>
  // 스카이차 예약해줘 orders a lift.
  /예약\s*발송|자동\s*발송|자동으로\s*보내|(?:메일|명세|청구서).*예약\s*해/.test(text) &&
  intent('open_schedule', { vendorName: name });

const POSTIT = /포스트잇|메모(?!리)/;
/** The word that makes a note of what follows: 메모 갈바 5장 주문. */
const POSTIT_HEAD = /^(?:포스트잇|메모)(?:에|\s*(?:적어|써|해|남겨|추가해)\s*(?:줘|놔|둬))?[\s:,]+/;
/** The same word behind the note: 하늘카페 열쇠 1234 메모. */
const POSTIT_END = /(?<=\S\s+\S+)\s+(?:포스트잇|메모)[.!]*$/;
const POSTIT_ORDER =
  /\s*(?:(?<![하오내])이?라고)?\s*(?:(?:포스트잇|메모)(?:에|로)?)?\s*(?:(?:적어|남겨|써|해)\s?줘|적어|(?:등록|추가)(?:해\s?줘|해)?)[.!?]*$/;

/** 메모, 메모 전체 다 확인 */
const OF_NOTES = /^(?:(?:포스트잇|메모|전체|전부|모두|다|목록|리스트|확인|정리|있\S*(?!\S))\s*)+$/;
/** 메모 갈바 주문 지워줘, 포스트잇에 뭐 적혀 있어: of the notes that are there. */
const isForNotes = ({ verb, mood }: VerbSpan) =>
  mood === 'question' || (mood === 'order' && ['show', 'cancel', 'finish'].includes(verb));

const ASKS_FOR_MEMO = '📌 아래 내용으로 공용 포스트잇 메모를 등록할까요?';
const showsNotes = intent('query_memos', {});
/** 갈바 5장 주문해야 된다고 적어줘, 하늘카페 뒷문 비번 4821 적어놔 */
const NOTED_AS =
  /^(.+?)(?:(?<=다)고\s(?:좀\s)?(?:적어|써|메모해)\s?(?:[줘놔둬]|두)|\s적어\s?(?:[놔둬]|두))\S*$/;
const memos: Rule = ({ text, facts }) => {
  const isOfMoney = facts.amounts.length > 0 || hasSense(facts, ...OF_BOOKS);
  const noted = isOfMoney ? undefined : NOTED_AS.exec(text)?.[1];
  if (noted) return intent('create_memo', { title: noted }, ASKS_FOR_MEMO);
  if (!POSTIT.test(text)) return undefined;
  // 실측 메모 보여줘: that of the job.
  if (facts.senses.has('question') || facts.verbs.some(isForNotes)) return !NOTED.test(text) && showsNotes;
  const title = text.replace(POSTIT_HEAD, '').replace(POSTIT_ORDER, '').replace(POSTIT_END, '').trim();
  if (OF_NOTES.test(title)) return showsNotes;
  return title !== text && title.length > 1 && intent('create_memo', { title }, ASKS_FOR_MEMO);
};

// ---- what a word alone asks for

const BY_WORD: readonly (readonly [words: RegExp, answer: ParsedIntent])[] = [
  [
    /^(?:기억|메모리|학습)\s*(?:목록|리스트|관리|현황|보여)|기억하고\s*있는|기억하는\s*(?:거|것|내용)/,
    intent('list_memories', {}),
  ],
  [
    /^(?=.*(?:직원|매출|견적|단가)).*(?:숨[기겨]|[안못]\s?보[이게]|보안|잠금)/,
    intent('open_modal_tip', { modalKey: 'users', btnLabel: '👥 직원 · 열람권한 열기' }),
  ],
  [
    /앱\s*비밀번호|네이버\s*메일|smtp/i,
    intent('open_modal_tip', { modalKey: 'batch_email', btnLabel: '📧 메일 설정·가이드 열기' }),
  ],
  [
    new RegExp(String.raw`브리핑${WHOLE}(?!\s*메일)|챙길\s*[일거것]|요약\s*보고`),
    intent('boss_briefing', {}),
  ],
  // 통장 잔액 얼마야, 시재 얼마 있어, 대출 얼마 남았어
  [
    new RegExp(
      String.raw`(?:통장|은행|계좌|현금|회사|대출|할부)\S*\s(?:잔[고액]|(?:남은\s)?돈|얼마나?\s(?:있|남)|내역)|(?<![가-힣])(?:시재|잔고)${WHOLE}`,
    ),
    sayOnly(
      '🏦 통장 잔액과 남은 대출금은 은행에서만 확인하실 수 있습니다. 장부에 적힌 들어온 돈과 나간 돈은 "이번 달 정산"이라고 물어보세요.',
    ),
  ],
];
const byWord: Rule = ({ text }) => BY_WORD.find(([words]) => words.test(text))?.[1];

/** Screens by what names them among other words. */
const SCREENS: readonly (readonly [ScreenKey, RegExp])[] = [
  ['hometax', /홈택스|세금계산서\s*엑셀/],
  ['email_history', /발송\s*내역|보낸\s*메일/],
  ['photo_report', /사진대지|시공\s?(?:사진\s?)?보고서/],
  ['settings', /^(?:환경|프로그램)?\s?설정/],
  // A party's paper by mail, too: 하늘카페 1월 명세서 메일로 보내줘.
  [
    'batch_email',
    /^(?!.*(?:예약|자동)).*(?:일괄\s*(?:메일|발송)|메일\s*일괄|(?:명세[서표]|청구서|원장)\S*\s+이?메일(?:로)?\s*(?:보내|(?:발송|전송)\s?해?)\s?(?:줘|주|자|라))/,
  ],
  ['new_event', /일정.*창|새\s*일정.*(?:열어|띄워|보여)/],
  ['ocr', /(?<!현[금찰]\s?)영수증|ocr|사진\s*스캔|명세표\s*스캔/i],
  ['quote', /^견적서(?!.*(?:목록|리스트|알려|조회|최근|작성|만들|뽑아)).*(?:열어|띄워|관리)/],
  ['giro', /(?<![가-힣])지로|공과금|고지서|(?:통행료|범칙금).*(?:열어|보여|관리|남았|있|내야|얼마)/],
  // But not 직원 내일 어디 가
  [
    'users',
    /^직원$|직원\s관리|(?:직원|권한|수신\s*이메일).*(?:열어|목록|추가|변경|수정|어디(?:에?서|야|\s?있))/,
  ],
];
/** A sum opens none. */
const screens: Rule = (reading) => {
  const [key] = SCREENS.find(([, words]) => words.test(reading.text)) ?? [];
  return key !== undefined && !reading.facts.amounts.length && screen(key)(reading);
};

const QUESTIONS: readonly Rule[] = [byWord, figuresOfOther, contact, items, askedByName, schedule];
/** 외상값 200 이체 */
const SHORT_SUM = new RegExp(String.raw` \d{2,4} ${wordsFor('receive', 'pay', 'credit')}`);
/** To write such a letter is a model's work, unless its sum is named: the books would take that for money that has moved. */
const remindClient: Rule = ({ rest, party, facts, isAnalyticalOrCreative }) =>
  party.isCertain &&
  (!isAnalyticalOrCreative || facts.amounts.length > 0) &&
  ASKS_FOR_MONEY.test(rest) &&
  shareCentre({ party });

/** 새봄분식 거래처 등록, 거래처 추가해줘 새봄분식 */
const REGISTERS =
  /^(?:(?:(?:새|신규)\s?)?거래처(?:로|에)?\s?(?:등록|추가)(?:\s?해?\s?줘)?[\s:]*(\S.*)?|(\S+(?:\s(?!새\s)\S+)?)\s(?:을|를)?\s?(?:새\s?)?거래처(?:로|에)?\s?(?:등록|추가|넣어)(?:\s?해?\s?(?:줘|주세요))?(?:[\s,.]+(\S.*))?)[.!~]*$/;
/** 전화는 02-555-0142고 담당은 박선영 약사님이에요 */
const MANAGER = /담당자?[은는]?\s([가-힣]{2,4}(?:\s\S+님)?)/;
/** 내일 9시에 스카이 예약하라고 알려줘, 모레 알려줘 갈바 주문 */
const REMINDS = /^(.*?)\s?(?:하라고|라고|하는\s거)?\s(?:알려|알림|리마인드)\s?(?:해\s?)?줘(?:\s(\S.*))?$/;
const reminder: Rule = (reading) => {
  const [, before = '', behind = ''] = REMINDS.exec(reading.text) ?? [];
  const isToDo = behind || /(?:하라고|라고|하는\s거)\s(?:알려|알림|리마인드)/.test(reading.text);
  if (!isToDo || !before) return undefined;
  const title = `${before} ${behind}`.trim();
  return reading.factsFor('ahead').days[0]
    ? readNewEvent(readSentence(`${title} 일정 등록해줘`, reading))
    : intent('create_memo', { title }, ASKS_FOR_MEMO);
};

const newClient: Rule = ({ text }) => {
  const [said, behind = '', before = '', details = ''] = REGISTERS.exec(text) ?? [];
  const [phone, manager] = [phoneIn(details), MANAGER.exec(details)?.[1]];
  if (phone || manager)
    return intent('query_contact', { vendorName: before, told: { phone, ...(manager && { manager }) } });
  return said !== undefined && intent('open_modal', { modalKey: 'new_client', vendorName: behind || before });
};

/** Nothing is asked by an order, or by what is still to be done: 하늘카페 견적서 보내기. */
const asked: Rule = (reading) => {
  const { text, party, facts } = reading;
  // 정우건설 300만원 청구서 보내줘
  const isPaper =
    party.name !== '' &&
    !hasInvoice(text) &&
    facts.spans.some((span) => isWord(span) && span.sense && /청구서|명세|원장/.test(span.text));
  // 하늘카페 외상 20만원 정리함 and 대성총판 외상값 200 이체 tell of it.
  const hasSum = facts.amounts.length > 0 || SHORT_SUM.test(text);
  // 잔금 받았는데 깜빡했다, 계약금 받았고 10일 시작
  const tells =
    !text.endsWith('?') &&
    (TELLS.test(text) || facts.verbs.some((verb) => isOfMoney(verb) && ['done', 'link'].includes(verb.mood)));
  const isTold = (hasSum || tells) && !isPaper && !isAsking(reading) && !MAY_ASK.test(text);
  return !isTold && !isTask(reading) && !isChange(reading) && firstOf(QUESTIONS)(reading);
};

/**
 * Who reads a sentence first, by what it is for (`purpose.ts`). What nobody here reads is for a model, and without one for
 * `readWithoutModel`.
 */
const READERS: Record<Purpose, Rule> = {
  planned: newEventOf,
  // 명세서 봉투 5만원 has words of the program, so those who look for such words don't see it.
  order: firstOf([hearsay, readLedgerOrder, readNewEvent, memos]),
  other: firstOf([
    // Forms that hold another order: "실측 취소하라고 알려줘" cancels nothing.
    ...[hearsay, tools, remindClient, newClient, reminder, readNewPrice],
    // Money before the calendar, which would lose the sum of "간판 5만원 입금 완료".
    ...[readLedgerOrder, (reading: Reading) => readSettledParty(reading)],
    // What stands in the calendar before what is new there: "시공 금요일로" moves a job.
    ...[readCompleteOrder, readDeleteOrder, readMoveOrder, readNewEvent],
    // Windows and what is sent: their names also stand in orders.
    ...[shareSchedule, messenger, screens, scheduleMail, memos, toldContact],
    // Nearly every word can be asked for.
    asked,
  ]),
};

/** Nothing when the sentence is for a model. */
export function parseLocalKoreanCommand(said: string, surroundings: Surroundings): ParsedIntent | undefined {
  const reading = readTold(said, surroundings);
  return READERS[purposeOf(reading)](reading) || undefined;
}

/** The order to write a quote, wherever it stands: 견적서 써줘 | 욕실 타일 150만원; 타일 120만원 조명 80만원 | 으로 견적서 만들어줘. */
const QUOTE_ORDER =
  /(?:(?<=\S)으?로)?(?:^|\s+)(?:견적서?[을를]?|(?:(?:좀|하나)\s)*(?:(?:써|짜|내|채워)\s?(?:줘|주세요)|(?:작성|만들어|뽑아|생성)\S*(?:\s(?:줘|주세요))?))(?=$|[\s:,.!~])[:,.!~]*/g;

const PERCENT_OFF = new RegExp(
  String.raw`[\s,]*(\d{1,2})\s?(?:%|프로|퍼센트)\s?(?:${wordsFor('discount')}|깎아)(?:\s?(?:해서?|적용))?`,
  'i',
);

/** "간판 50만원, 10% 할인", "간판 50만원 할인 5만원": what is taken off is a row of its own. */
function pricedWork(text: string, client: string) {
  const percent = PERCENT_OFF.exec(text);
  const off = findAmounts(text).filter(({ role }) => role === 'discount');
  const work = percent ? text.replace(percent[0], '') : wordsLeft(text, off);
  const read = parseScheduleSmartTitle(work, client);
  if (!read.hasPrice) return undefined;
  const less = percent
    ? Math.round((read.rawSupplySum * Number(percent[1])) / 100)
    : sumOf(off, ({ value }) => value);
  const items = less ? [...read.items, { name: '할인', qty: 1, unitPrice: -less }] : read.items;
  return { ...read, items };
}

/** What was named with its price stands in the quote; the rest a model would do in a conversation, and the user by hand. */
export function openStudioInstead({ text, party, isQuoteDraftRequest }: Reading): ParsedIntent | undefined {
  if (!isQuoteDraftRequest) return undefined;
  const client = party.isCertain ? party.name : '';
  const work = text.replace(QUOTE_ORDER, ' ').trim();
  const read = work === text ? undefined : pricedWork(work, client);
  if (read && !read.receipt && read.items.every(({ name, unitPrice }) => name && unitPrice))
    return intent(
      'draft_quote',
      { quoteDraft: { client: client || read.vendorName, vatMode: read.vatHint, items: read.items } },
      '🧾 말씀하신 품목과 금액을 견적서 창에 적었습니다. 확인하고 저장하거나 인쇄해 주세요.',
    );
  return intent(
    'open_modal',
    { modalKey: 'quote', vendorName: client },
    '🧾 견적서 창을 열어드립니다. 여기서 품목을 바로 적으실 수 있어요.',
  );
}
