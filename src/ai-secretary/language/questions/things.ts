/**
 * What an owner asks for by its name: 하늘카페 원장 보여줘, 이번 달 수금액 얼마야, 누가 돈 안 줬지. Each thing stands here once, with all that it
 * is called. Where several are named, the first of this list is meant. `answers.ts` has one answer to a thing.
 */

import { wordsFor } from '../../../korean/vocabulary';

const MONEY_WORDS = String.raw`${wordsFor('owed', 'owedByUs', 'rest', 'credit', 'deposit', 'receive', 'transfer', 'means')}|[가-힣]+값|매[출입]|이익|수익|마진|얼마|돈|밀린\s?[거것]|다\s?받|(?<![가-힣])[냈줬]|\d[만천원]*\s(?:보냈|부쳤|들어왔)(?:다는데|나|는지|어\?)|들어온\s?거\s?맞`;
export const MONEY = new RegExp(MONEY_WORDS);

/** A blank may be missing wherever one stands: 할 일, 할일. */
const NAMES = {
  invoices: '(?:세금 ?)?계산서|현[금찰] 영수증',
  quotes: '견적서?',
  message: '(?:(?:미수금?|입금|독촉|요청|안내|결제) )*(?:문자|카톡|메시지)|계좌|독촉장?|입금 요청',
  bill: '(?:대금 )?청구서',
  ledgerOfSide: '매[출입]처? (?:원장|장부)',
  ledgerAndStatement: '원장.*명세|명세.*원장',
  ledgerSheet: '(?:거래처별? |거래 )?원장',
  statement: '(?:거래 )?명세[서표]',
  /** 외상으로 산 거, 누구한테 얼마 줘야 해, 어디부터 줘야 할까; but 우리한테 줄 돈 is what others owe */
  payable: `${wordsFor('owedByUs')}|외상(?:으로|에)? (?:산|샀|사 ?온|가져[온왔]|매입금)|갚(?:을|아야)(?: 돈)?|(?<!(?:우리|저희)한테 )(?:줄|낼|[줘내]야 ?[할될]) (?:돈|데)|(?:어디|누구)\\S* (?:(?:먼저|돈|얼마나?) )*(?:줘야|줄까|보내야)`,
  /** 돈 안 준 데, 누가 제일 오래 밀렸어, 누가 우리한테 돈 줘야 해 */
  owed: `${wordsFor('owed', 'credit', 'rest')}|연체|수금할 (?:돈|데|곳|사람|거래처|업체|집)|(?:받을|[안못] 받은|안 들어온|밀린) 돈|[안못] 받은 [거것]|(?:돈|(?:누구|어디)\\S* 얼마나?) 받(?:을|아야)|누가.*줘야|(?:돈|입금|누가|누구|어디).*(?:[안덜못] (?:[준줬줫낸냈받한했된됐]|보[낸냈])|밀[렸린])|(?:[안덜] [준낸]|밀린) (?:돈|데|곳|사람|거래처|업체|집)`,
  profit: '순?(?:이익|수익)|마진|손익|(?:번|남은) 돈|얼마나? 남',
  sums: '매출|매입|수금|입금|비용|경비|지출|정산|결산|판매액|장사|수입|합계|벌었|카드값|(?:들어온|받은|쓴|나간) 돈|(?:얼마나?|많이) (?:팔|판|했|썼|나갔|긁)|(?:돈|얼마).*(?:들어[온왔]|받았|수령|줬)',
  ledger: '(?:거래 |거래처 )?(?:장부|내역)|(?<!새 )거래처',
  jobs: '일정|스케[줄쥴]|할 일|치수|사이즈|규격|사진|메모|언제|누가',
  /** 하늘카페 돈 들어왔나, 하늘카페 완납했어?, 하늘카페 현황 */
  standing: `${MONEY_WORDS}|현황|조회|알려|정보|어때`,
} as const;
export type Thing = keyof typeof NAMES;
export const THINGS = Object.keys(NAMES) as Thing[];

/** One of the names of these things, as a part of a pattern. */
export const namesOf = (...things: readonly Thing[]) =>
  `(?:${things.map((thing) => NAMES[thing].replaceAll(' ', '\\s?')).join('|')})`;

/** 원장실, 정산소, 청구서함, 브리핑룸, 잔고장: a longer word, which is called so and means something else. */
export const WHOLE = '(?!(?:실|소|룸|장|님|(?<=서)함)(?![가-힣]{2}))';
const PATTERNS = THINGS.map((thing) => [thing, new RegExp(`(?<![가-힣])${namesOf(thing)}${WHOLE}`)] as const);
/** The thing that the words name, and whether they say nothing else. */
export function thingNamed(words: string): { thing: Thing; isAlone: boolean } | undefined {
  for (const [thing, pattern] of PATTERNS) {
    const found = pattern.exec(words)?.[0];
    if (found) return { thing, isAlone: words.replace(found, '').trim().length < 2 };
  }
  return undefined;
}
