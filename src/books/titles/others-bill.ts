/** Who has worked on the firm's site and wants money for it: "정우설비가 하늘카페 배관 해준거 85만원 달래". */
import { SUM } from '../../korean/money/numerals';
import { HIRED_PERSON, PERSON } from '../../korean/trade-words';
import { wordsFor } from '../../korean/vocabulary';
import { isSupplier } from '../party/directory';
import { mayBePaid } from './payout';
import { clientsIn } from './title-client';

const BILL_CAME = /(?<![가-힣])청구(?:[가를]\s?)?\s?(?:들어[왔옴]|왔|옴|받[았음])[가-힣]*/;
/** "120만원 청구했어", "85만원 달래", but not "85만원에 해달래" */
const ASKS_FOR_IT = new RegExp(
  String.raw`(?<![가-힣])청구\s?(?:[했함]|하[셨심네])[가-힣]*|(?<=${SUM}\s?)(?:(?:보내|입금해|넣어)\s?)?달(?:래|라(?:네|셔|는데|고\s?(?:[함했]|하[네셨])))[가-힣]*`,
);
/** "배관 해준거 85만원", "공사했는데 85만원", but not "반품했어 4만원" */
const WORKED = new RegExp(
  String.raw`(?:[가-힣][준줬]|[가-힣]*(?<!${wordsFor('refund')})[한했])\s?(?:거|것|고|는데|어)\s(?:.*?)${SUM}[가-힣]*`,
);
const WAS_PAID = new RegExp(String.raw`${SUM}.*(?<![안못]\s?)(?:[줬줌]|보[냈냄]|송금|이체)`);

/** 정우설비가, 최목수가, 정우전기에서 */
const DOER = /(?<!\S)([가-힣A-Za-z\d]{2,}?)(?:에서|한테서?|[이가])(?=\s)/g;
/** Who works for other firms, or is named in front of the client he has worked for: 태양간판이 하늘카페 간판 달아준거. */
function doerIn(text: string) {
  const clients = clientsIn(text);
  return Array.from(text.matchAll(DOER)).find(({ 0: said, 1: name = '', index }) => {
    const next = index + said.length + 1;
    const isForClient = name.length > 3 && !PERSON.test(name) && clients.some(({ start }) => start === next);
    const isClient = clients.some(({ start, end }) => start <= index && end > index);
    return isSupplier(name) || (!isClient && (HIRED_PERSON.test(name) || mayBePaid(name) || isForClient));
  });
}

/** So said, it is a bill like any other: "정우설비에서 하늘카페 배관 해준거 85만원 청구서 왔어". */
export function withOthersBill(text: string): string {
  if (BILL_CAME.test(text)) return text.replace(BILL_CAME, '청구서 왔어');
  const isAsked = ASKS_FOR_IT.test(text);
  const doer = isAsked || WORKED.test(text) ? doerIn(text) : undefined;
  if (!doer) return text;
  const { 0: said, 1: name, index } = doer;
  const by = (particle: string) =>
    `${text.slice(0, index)}${name}${particle}${text.slice(index + said.length)}`;
  if (isAsked) return by('에서').replace(ASKS_FOR_IT, '청구서 왔어');
  if (WAS_PAID.test(text)) return by('한테');
  return by('에서').replace(WORKED, '$& 청구서 왔어');
}
