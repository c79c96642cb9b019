/**
 * What an owner asks for by its name, and how: 오늘 할 일, 하늘카페 원장 보여줘, 이번 달 수금액 얼마야. Each thing stands here once, with all
 * that it is called, and each way to ask. `answers.ts` has one answer to a thing, whichever way it is asked for.
 */

import { wordsFor } from '../../../korean/vocabulary';

/** A blank may be missing wherever one stands: 할 일, 할일. */
const NAMES = {
  jobs: '일정|스케[줄쥴]|할 일',
  work: '작업|시공|현장',
  ledgerSheet: '(?:거래처별? |거래 )?원장',
  ledger: '(?:거래처별? |거래 |외상 )?장부|거래 내역|거래처(?: 목록| 명단)?',
  salesLedger: '매출처? (?:원장|장부)',
  purchaseLedger: '매입처? (?:원장|장부)',
  owed: `${wordsFor('owed', 'credit')}|미수금액|미수 잔액|(?:받을|못 받은|안 들어온|밀린) 돈`,
  rest: wordsFor('rest'),
  payable: `${wordsFor('owedByUs')}|미지급금액|외상 매입금|(?:줄|갚을|줘야 할|내야 할) 돈`,
  sales: '매출액?|판매액',
  purchases: '매입액?',
  receipts: '(?:수금|입금)액?|(?:들어온|받은) 돈',
  costs: '비용|경비|지출액?|(?:쓴|나간) 돈',
  profit: '(?:당기 |영업 )?순?(?:이익|수익)|손익|(?:번|남은) 돈',
  settlement: '정산|결산',
  bankBalance:
    '(?:\\S*(?:통장|은행)에?|계좌|현금|시재|돈(?= 얼마나? 있))(?= (?:잔|돈|얼마|내역))(?: (?:잔[고액]|돈))?|잔고',
  message:
    '(?:(?:미수금?|외상값?|입금|수금|정산|결제|돈) )?(?:요청 |독촉 |안내 )?(?:문자|카톡|메시지)|계좌(?:번호)?|(?:미수금? )?독촉장?',
  statement: '거래 명세[서표]|명세[서표]',
  bill: '(?:대금 )?청구서',
  quotes: '견적서?',
  notes: '포스트잇|메모',
  taxInvoices: '홈택스(?: 엑셀)?|세금계산서 엑셀',
  sentMails: '(?:메일 )?발송 내역|보낸 메일',
  bills: '지로|공과금|고지서',
  photoReport: '사진대지|시공 보고서',
  staff: '직원(?: 관리| 목록| 권한)?|열람 권한|권한 관리',
  settings: '(?:환경 |프로그램 )?설정',
  where: '어디(?:야|지|고|예요|에요|에)?',
  /** 하늘카페, 하늘카페 조회해줘 */
  standing: '',
} as const;
export type Thing = keyof typeof NAMES;

/** One of the names of these things, as a part of a pattern. */
export const namesOf = (...things: readonly Thing[]) =>
  `(?:${things.map((thing) => NAMES[thing].replaceAll(' ', '\\s?')).join('|')})`;

const PLEASE = '(?:\\s?좀)?(?:\\s?해)?\\s?(?:줘|주세요|주라|줄래|줄\\s?수\\s?있\\S*|주실래|봐줘?)?요?';
/** 좀 보여줘, 얼마나 돼, 어때, 뭐 있어, and the words that only fill such a sentence. */
const WAYS = [
  '좀|한번|빨리|바로|다|다시|전부|전체|모두|총|지금|현재',
  '내역|현황|목록|리스트|합계|총액|금액|창|화면',
  `(?:보여|알려|열어|띄워|찾아|뽑아|불러|말해|가르쳐|켜|확인|조회|정리|요약|검색)${PLEASE}`,
  '보자|보기|볼까|볼래|열기|줘|줘봐',
  '얼마(?:나|쯤|정도)?(?:야|지|죠|냐|니|예요|에요|인가요?|인지|였\\S*|\\s?[돼되됐남]\\S{0,3})?|있\\S{0,3}',
  '어때\\S*|어떤가요?|어떻게|뭐(?:야|지|예요|가)?|뭐\\s?있\\S{0,3}|몇\\s?(?:건|개)\\S*|어디\\S*|궁금\\S*',
].join('|');
/** Of what is written to a customer. 일정 보내줘 is for the staff. */
const WRITES = `(?:써|쓰|작성|만들어|찍어|보내|전송|넣어|해)${PLEASE}`;
const WRITTEN: readonly Thing[] = ['message', 'statement', 'bill', 'ledgerSheet'];
const BEFORE = '(?:(?:우리|회사|전체|총|현재|지금|요즘|그럼|내|좀|모든)\\s+)*';

const ASKED = (Object.keys(NAMES) as Thing[]).map(
  (thing) =>
    [
      thing,
      new RegExp(
        `^${BEFORE}${namesOf(thing)}[은는이가을를도]?(?:\\s*(?:${WAYS}${WRITTEN.includes(thing) ? `|${WRITES}` : ''})(?!\\p{L}))*[\\s?.!~]*$`,
        'u',
      ),
    ] as const,
);

/** The thing that the words ask for, and nothing else; the day and the party are left out of them. */
export const thingAsked = (words: string): Thing | undefined =>
  ASKED.find(([, pattern]) => pattern.test(words))?.[0];
