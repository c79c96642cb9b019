/**
 * What stands behind a price. Each word there has a kind that is known, as in the README's table. One that has none may
 * change what the price is, or whether it is owed at all: "90만원 탕감", "500만원 될듯". Then the user says what it is.
 */
import { today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { isDistrict } from '../../korean/names/districts';
import type { Span } from '../../korean/span';
import { UNDERSTOOD, withoutSpans } from '../../korean/text';
import { findTimes } from '../../korean/times';
import { HIRED_PERSON, isOfTrade, PERSON, paysTradesman } from '../../korean/trade-words';
import { findVerbs, type Verb } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isShop } from './new-client';
import { INVOICE_CAME, PROOF } from './payment-note';

const PAPER = `(?:${PROOF}|영수증|명세[서표]|청구서)`;
const COST = `(?:${wordsFor('materialCost', 'labour', 'hired', 'outsourced')}|[가-힣]{1,4}비)`;

/** What is said in several words, or in one that means something only here. */
const PHRASES = [
  // 계산서 발행 예정, 영수증 요청
  String.raw`${PAPER}(?:\s?(?:(?:발행|발급|요청|예정|완료|끊)[가-힣]*|[함됨]))*`,
  // A cost beside the price, which is in it or comes on top: 운반비 별도
  String.raw`${COST}(?:는|은)?\s?(?:별도|포함|제외|고객\s?부담|착불)`,
  // 무상 A/S 1년, 보증 2년
  String.raw`(?:무상|무료)?\s?(?:A\/?S|보증|하자)\s?(?:기간\s?)?\d+\s?(?:년|개월)`,
  // Where it is: (하늘카페 맞은편), 건물 뒤
  '(?:건물|상가)?\\s?(?:옆|앞|뒤|안|위|아래|건너편|맞은편|근처|입구|방향)(?:집|쪽|에)?|진입|주차',
  // Who has sent, takes care of or asks for it: 김씨 소개, 김대리 담당
  '(?:[가-힣]+\\s)?(?:소개|담당)(?:로|자)?|(?:[가-힣]+[하되]면\\s)?(?:연락|전화|통화)(?:처|함|요망|요청|할\\s?것|하기|주기)?|(?:[가-힣]+님\\s)?부탁',
  // 사진 확인, 시안 첨부
  '(?:사진|시안|도면|색상|치수)\\s?(?:확인|첨부|참고)(?:함|요망)?',
  // That it is asked for: 해달란다, 해줘야 됨
  '해\\s?(?:달[래라란]|줘야)[가-힣]*(?:\\s?[돼되됨][가-힣]*)?',
  // That it was agreed on, and is billed: 하기로, 계약함, 청구
  '[가-힣]*(?:하|해\\s?주)기로(?:\\s?(?:함|했\\S*))?|(?:계약|확정|결정|합의|컨펌|승인|청구)(?:함|됨|완료)?',
  // 같이 하기로 함
  '같이|함께',
  // 견적서대로 시공
  '(?:견적서?|시안|도면|사진|요청|말씀)대로',
  // How it gets there: 택배로 보내주심, 퀵으로, 가져감
  String.raw`${wordsFor('hired')}으?로(?:\s(?:보내|발송|배송|받)\S*)?|(?:가져|찾아)[가갔간감][가-힣]*`,
  // What several sums come to: 개당 3만원씩 해서 6만원. And what is left of them: 잔금 55만원 남음.
  String.raw`(?:합?해서|합쳐서?|도합|모두|전부|최종|정산|입니다)|(?<=${UNDERSTOOD}\s*)(?:남음|예정|포함|별도)`,
  // What isn't paid yet: 계약금 미입금
  wordsFor('unpaid', 'owed', 'credit'),
  // That it was done: 추가공사 했어
  '(?<![안못]\\s?)(?:했[가-힣]*|함|됨)',
  // How far it is, or when it goes on: 시작, 12/5 착공 예정
  '(?:시작|진행|대기|완공|준공|완성|납기|마감)(?:함|됨|중|일|\\s?예정)?|(?:나중|다음)에|이?후에?|전에|시에',
];
const PHRASE = new RegExp(`(?<![가-힣A-Za-z])(?:${PHRASES.join('|')})(?![가-힣A-Za-z])`, 'g');

/** What is done for the job, told or still to do. What is done with its money is read by `paymentNotesIn`. */
const ABOUT_JOB: readonly Verb[] = ['work', 'finish', 'send', 'write', 'show', 'add', 'move', 'remember'];

/** What hangs on a word that is known without it: 철거포함, 설치완료, 납품함, 행사후, 입구에. */
const ENDING =
  /(?<=[가-힣]{2})(?:포함|별도|완료|예정|요청|함|됨|했[가-힣]+|[후전중]|으로|로|에서|에|까지|부터|용|님|이|가|은|는|을|를|도|만)$/;

/** 문래동, 분당점, 나래약국, 김대리. But 고민중 is no name, and 괜찮으면 no district. */
const isWhoOrWhere = (word: string): boolean =>
  isShop(word) ||
  (isDistrict(word) && !word.endsWith('면')) ||
  [PERSON, HIRED_PERSON, /[가-힣]{2}[동역점]$/, /\d[동호층]$/].some((kind) => kind.test(word));
const isKnownWord = (word: string): boolean => isOfTrade(word) || isWhoOrWhere(word);

/**
 * Known words and signs that leave open whether anything is owed: "50만원?", "3만원 서비스", "안 받음", "지출", "법카", "줬어",
 * "계산서 받음", and a banner that says '점심특선 8천원'.
 */
const LEAVES_OPEN = new RegExp(
  String.raw`^['"’”」』]|\?|(?<![가-힣])(?:서비스(?!\s?\d)|지출|법카|(?:(?:갖|가져)다\s?)?[줬줌]|(?<!아직\s*)안\s?받(?:기로|음|았))|${INVOICE_CAME}`,
);

/** The words that nobody understands. `understood` is what was read there before: sizes, VAT, names, payments. */
export function unreadBehind(
  text: string,
  price: Span,
  understood: readonly Span[],
  client: string,
): string[] {
  const behind = text.slice(price.end);
  const open = LEAVES_OPEN.exec(behind);
  if (open) return [open[0]];
  if (paysTradesman(behind.replace(client, ' '))) return [behind];
  const seen = withoutSpans(text, [...understood, ...findDays(text, { today: today() }), ...findTimes(text)]);
  const done = findVerbs(seen).filter(({ verb, mood }) => ABOUT_JOB.includes(verb) && mood !== 'question');
  return withoutSpans(seen, done)
    .slice(price.end)
    .replace(client, ' ')
    .replace(PHRASE, ' ')
    .replaceAll(UNDERSTOOD, ' ')
    .split(/[^\p{L}\d%]+/u)
    .filter((word) => /[\p{L}\d]/u.test(word) && !/^x$/i.test(word))
    .filter((word) => !isKnownWord(word) && !isKnownWord(word.replace(ENDING, '')));
}
