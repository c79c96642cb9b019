/** What a title's words say about the money for it: "현수막 9만원 (입금완료)", "[완납] 간판 수리 8만원". */
import type { Found } from '../../korean/read';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { isProductOrSpecWord } from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';

export interface PaymentNote extends Span<'payment'> {
  /** "입금" and "카드결제" may still be to come; of "120만원 입금 30", only a part has. */
  says: 'come' | 'may-come' | 'part';
}

/** Stands for a sum, so that a pattern can tell what is said right behind it. */
const SUM = '₩';
/** 외상 and 미수: money that was owed has come. */
const MEANS =
  '(?:현금|외상값?|미수금?|카드|통장|(?:계좌)?이체|계좌|돈|대금|선불|입금|송금|수금|결[제재])(?:으?로|을|은|이)?';
const ALL = '(?:전액|전부|모두|다)';
const BEHIND_SUM = String.raw`(?<=${SUM}[\s,(/[·:-]*)`;
const WORD_START = '(?<![가-힣])';
/** 됬 and 앗 are how many type it. */
const ENDING = '(?:음|어요?|다|네요?|습니다)';
const DONE = `(?:완료|처리(?:완료|[됨함])?|[됨함]|[됐됬했]${ENDING})`;
const COME = [
  String.raw`(?:${WORD_START}|${BEHIND_SUM})(?:(?:${MEANS}|${ALL})\s?)*(?:완[납불](?:\s?처리)?(?:완료|[됨함]|했음)?|(?:입금|송금|수금|이체|결[제재]|지불|정산)\s?(?:확인\s?)?${DONE}|긁(?:음|었${ENDING})|(?:현금|돈|대금)\s?수령(?:함|완료)?)`,
  // "시안 받음" and "자재 들어옴" tell of no money.
  String.raw`(?:${BEHIND_SUM}|${WORD_START}${MEANS}\s?)(?:(?:${MEANS}|${ALL})\s?)*(?:받(?:음|[아고]\s?옴|[았앗]${ENDING})|들어(?:옴|[왔왓]${ENDING}))`,
].join('|');
const MAY_COME = [
  String.raw`${BEHIND_SUM}(?:(?:${MEANS}|${ALL})\s?)*(?:입금|송금|이체|결[제재]|완료|카드\s?승인)(?:\s?확인)?`,
  String.raw`${WORD_START}(?:(?:${MEANS}|${ALL})\s?)*(?:입금|송금)(?:\s?확인)?(?=[\s)\]]*(?:$|${SUM}))`,
].join('|');
/** "나중에 받음", "반만 입금됨", "시공 후 완납", "부가세 입금완료" */
const NOT_BEFORE =
  /(?:나중에?|내일|모레|(?:다음|담|이번|차)\s?[주달]에?|요일에?|월말에?|말일에?|익월|아직|[안못덜]|[후전시]에?|(?:반|절반|일부|조금)[만은]?|\d\s?(?:차|%|프로|퍼센트)[만은]?|(?:계약금|[선잔]금|예약금|착수금|중도금|부가세)[만은]?)\s*$/;
/** "완납 예정", "입금 확인 후 출고", "받음 반만" */
const NOT_AFTER =
  /^[\s,]*(?:예정|\?|(?:반|절반|일부)만?(?![가-힣])|[후전시](?![가-힣])|이?후에|필요|요청|요망|부탁|바람|대기|조건|약속|여부|아직|아[님니]|취소|[안못]\s?[됨됐받함했]|하기|해\s?주|되면|하면|계좌)/;
/** Right behind the sum, however it is said: "9만원 보내주심", "9만원 오늘 입금하심" */
const RIGHT_BEHIND = new RegExp(
  String.raw`${SUM}[\s,(/[·:-]*(?:(?:오늘|어제|방금|이미|바로|드디어|${MEANS}|${ALL})\s*)*$`,
);
const NOTE = new RegExp(`(?<come>${COME})(?![가-힣])|(?:${MAY_COME})(?![가-힣])`, 'g');

const DAY = /\d{1,2}\/\d{1,2}|(?:\d{1,2}월\s?)?\d{1,2}일(?![가-힣])|오늘|어제|방금|이미/g;
/** Between the price and the note stand but work and a day: any other word may say what has come in. */
const isSaidOfPrice = (before: string) =>
  (
    before
      .split(SUM)
      .at(-1)!
      .replace(DAY, '')
      .match(/[가-힣A-Za-z\d%]+/g) ?? []
  ).every(
    (word) =>
      !before.includes(SUM) ||
      isProductOrSpecWord(word) ||
      /^(?:(?:세금)?계산서|현금영수증)?(?:발행|완료)?$/.test(word) ||
      findVerbs(word).some(({ verb }) => verb === 'work' || verb === 'finish'),
  );

export function paymentNotesIn(text: string, spans: readonly Found[]): PaymentNote[] {
  let words = wordsLeft(
    text,
    spans.filter(({ kind }) => kind === 'vat'),
  );
  for (const { kind, start, end } of spans)
    if (kind === 'amount') words = words.slice(0, start) + SUM.repeat(end - start) + words.slice(end);
  const notes = Array.from(words.matchAll(NOTE), ({ index: start, 0: said, groups }) => ({
    start,
    end: start + said.length,
    hasCome: Boolean(groups?.come) && isSaidOfPrice(words.slice(0, start)),
  }));
  for (const { verb, mood, isNegated, start, end } of findVerbs(words)) {
    const isMoney = (verb === 'receive' || verb === 'pay') && mood === 'done' && !isNegated;
    if (isMoney && RIGHT_BEHIND.test(words.slice(0, start)) && !notes.some((note) => note.end > start))
      notes.push({ start, end, hasCome: verb === 'receive' });
  }
  return notes.flatMap(({ start, end, hasCome }): PaymentNote[] => {
    const after = words.slice(end);
    if (NOT_BEFORE.test(words.slice(0, start)) || NOT_AFTER.test(after)) return [];
    const says = /^\s*\d/.test(after) ? 'part' : hasCome ? 'come' : 'may-come';
    return [{ kind: 'payment', start, end, says }];
  });
}

/** Of a single sum everything is said, of several what stands behind each. */
export const notesOn = (sum: Span, notes: readonly PaymentNote[], sums: readonly Span[]) =>
  notes.filter(({ start }) => !sums[1] || sums.findLast(({ end }) => end <= start) === sum);

const UNPAID = '(?:미(?:수금?|입금|결제|납)|외상(?!값))';
/** 지난달 미수 is another debt, 미수 받기 no sale. */
const UNPAID_BEHIND = new RegExp(
  String.raw`(?<![가-힣]|(?:지난\s?[달번주]|저번|이월|전월|작년|기존|밀린)\s?)${UNPAID}(?:임|으?로|상태|\s?처리)?(?:\s?잡음)?(?![가-힣]|\s*받기(?!로))`,
  'g',
);
const UNPAID_IN_BRACKETS = new RegExp(String.raw`[([]\s*${UNPAID}\s*[)\]]`, 'g');

/** "8만원 설치완료 미수", "(미수) 간판 수리 8만원": the price isn't paid yet. */
export function unpaidNotesIn(text: string, sums: readonly Span[]): Span[] {
  const last = sums.at(-1)?.end ?? 0;
  const behind = [...text.matchAll(UNPAID_BEHIND)].filter(({ index }) => index >= last);
  return [...behind, ...text.matchAll(UNPAID_IN_BRACKETS)].map(({ index: start, 0: said }) => ({
    kind: 'unpaid',
    start,
    end: start + said.length,
  }));
}
