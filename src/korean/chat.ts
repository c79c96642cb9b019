import { today } from '../core/values/dates';
import { dueIn, visitIn } from './agreed-visit';
import { bankMovesIn } from './bank-message';
import { findCodes } from './codes';
import { hasSum } from './money/amounts';
import { COUNT } from './money/numerals';
import { isFullName } from './names/residents';
import { dealIn, messagesIn, SAYS_YES, sizeApart, type Turn } from './negotiation';
import { readOnce } from './read-once';
import { collapseSpaces } from './text';
import { HIRED_PERSON, isProductOrSpecWord, isWorkWord, PERSON } from './trade-words';
import { COUNTER } from './units';

const CALLED = '(?:사장|대표|이사|실장|소장|팀장|담당자)';
const ADDRESS = `(?:${CALLED}님?[\\s,]*)?`;
const GREETS =
  '(?:안녕하(?:세요|십니까|셔요)|안녕하세용|수고(?:가\\s)?(?:하세요|하십니다|많으십니다|많으세요)|반갑습니다|처음\\s뵙겠습니다)';
const WISHES =
  '(?:새해\\s?복\\s?(?:많이\\s?)?받으(?:세요|셔요|십시오)|(?:좋은|즐거운|행복한|편안한)\\s(?:하루|주말|연휴|명절|한\\s?주)\\s?(?:되|보내)(?:세요|셔요|십시오))';
const THANKS =
  '(?:(?:늘|항상|미리|정말)\\s)?(?:감사(?:합니다|드립니다|드려요|해요)|고맙습니다|고마워요|수고(?:하세요|하십시오|하셔요|많으세요))';
const SIGNS = '[\\s~!.,^ㅎㅋㅠㅜ]*';
/** 안녕하세요 사장님~ 새해 복 많이 받으세요^^, but "새해 복 많이 받으세요 현수막" says what is printed on it. */
const GREETING = new RegExp(
  `^(?:\\[Web발신\\]|\\s*(?:${ADDRESS}${GREETS}|${CALLED}님[\\s,]*${WISHES})${SIGNS}${ADDRESS}${SIGNS}(?:${WISHES}${SIGNS})*)+`,
);
/** "하늘카페 사장님 안녕하세요~": the user has written before the message whose it is. */
const NAMED_GREETING = new RegExp(
  `^((?!${GREETS})\\S{2,}(?:\\s\\S+)??)\\s(?:${CALLED}님[\\s,]*${GREETS}|${GREETS}(?=[~!.,^]))${SIGNS}(?:${WISHES}${SIGNS})*`,
);
/** "이체했습니다. 확인 부탁드립니다" tells what was done, where "입금 확인해 주세요" asks whether it was. */
const MAY_SEE =
  '(?=한번|꼭|확인)(?<=(?:니다|[어아해]요|으니|하니|[했됐]음|(?<!다)는데|완료[.,!])[\\s.,!~]*)(?:한번\\s|꼭\\s)?확인(?:\\s?좀)?\\s?(?:부탁\\s?(?:드립니다|드려요|드릴게요|합니다|해요)|해\\s?주(?:세요|십시오|시기\\s?바랍니다|시면\\s?(?:됩니다|감사하겠습니다))|바랍니다)';
const CLOSING = new RegExp(
  `(?<=^\\S|[^\\s.,!~])[\\s.,!~]+(?:${WISHES}${SIGNS})*(?:(?:${THANKS}|${MAY_SEE})${SIGNS})+(?:${WISHES}${SIGNS})*$`,
);
/** 미래학원인데요, 하늘카페입니다, 새로 오픈하는 봄봄떡볶이예요: who writes */
const WHO_WRITES =
  /^(?:(?:(?:새로|이번에|곧)\s)?(?:오픈|개업|개원|창업)(?:하는|한|할|했는데|예정인)\s)?([가-힣A-Za-z\d()]{2,}(?:\s[가-힣A-Za-z\d()]+)?)(?:(?:이?라고\s(?:합니다|해요))|인데요?|입니다|이에요|이?예요|에요)(?=[\s.,!~]|$)[.,!~]*/;
/** 부탁드려요, 해주세요, 가능할까요, 주문할게요; but "입금 부탁드립니다" says that nothing has been paid yet. */
const ASKS =
  /(?:(?<=[가-힣]{2})으로)?(?<!입금|송금|이체|결제|결재|지급|납부|정산|수금|처리)\s(?:(?:제작|주문|설치|시공)?\s?(?:좀\s)?(?:부탁(?:드립니다|드려요|드릴게요|합니다|해요|드려용)|해\s?주(?:세요|실\s?수\s?있\S*)|(?:가능|될|되)\S*(?:까요|나요|가요|지요|죠|세요)|(?:하고|하려고)\s(?:싶\S+|합니다|해요)|(?:주문|의뢰)(?:합니다|할게요|드립니다|드려요)|맞(?:죠|지요|나요)))(?=[\s.,!?~^]|$)[.,!?~^ㅎㅋㅠ]*/g;

const PLEADS = /(?:부탁|바랍)\S*$/;

/** 금요일까지 부탁드려요, 금요일까지요: nobody asks the assistant so. */
const DUE = /까지(?:요|\s(?:좀\s|꼭\s)?(?:부탁|될|되나|가능)\S*)[.,!?~^ㅎㅋㅠ]*$/;

/** 명가갈비: 안녕하세요, [명가갈비] 안녕하세요 */
const LABELLED = new RegExp(
  `^(?!\\[Web)\\[?([^\\s:[\\]][^:[\\]\\n]{1,20}?)(?:\\]|\\s*:)\\s*(?=${ADDRESS}${GREETS})`,
);
/** 간판 문의드렸던 열기구카페입니다: who writes, and what he has asked for. */
const ASKED_BEFORE =
  /^(?:(?:어제|아까|오전에|지난번에?|저번에)\s)?((?:\S+\s)?)(?:문의|전화|연락|상담)\s?(?:드렸던|드린|했던)\s(\S{2,}(?:입니다|인데요|이에요|이?예요)[.,!~]*\s)/;
/** 견적 주신 대로 260만원에 진행할게요: the price on which he agrees. */
const AGREES =
  /(?:견적\s?(?:보내\s?|내\s?)?주신\s?(?:대로|금액)?\s)?(\d[\d,.]*[천백십만억]*원?)(?:(?:으?로|에)\s(?:진행\s?)?(?:할게요|하겠습니다)|이[죠지]요?(?=\?))[.,!~^?]*/;
/** "사장님 태양헬스인데요 안내판 3개 더 해주세요": the message alone, without its sender or a greeting */
const INTRODUCES = new RegExp(`^${ADDRESS}(?=\\S{2,}(?:인데요|입니다|이에요|이?예요)[.,!~]*\\s)`);
/** 양면이요, 금요일까지요 */
const ENDS_NOUN = /(?<=[가-힣])(?:이|(?<=까지))요[.!~^]*$/;
/** A shop is saved in the phone by its name, while 김민수 and 박사장 may write for anybody. */
const isClient = (sender: string) => sender.length > 2 && !isFullName(sender) && !PERSON.test(sender);
/** 하늘이사 is a mover, and no director of 하늘. */
const STAFF = new RegExp(`(?:^|\\s)[가-힣]{0,3}(?:${CALLED}님|사장|대표|실장|소장|팀장|과장|부장)(?=\\s|$)`);
/** "김실장 동아커피", "동아커피 김실장님": his firm is saved beside him. */
const firmOf = (sender: string) => sender.replace(STAFF, '').trim() || sender;

/** "연락처는 010-1234-5678입니다": where to call somebody stands on no paper. */
const withoutPhones = (message: string) =>
  findCodes(message)
    .filter(({ code }) => code === 'phone')
    .reduceRight((left, { start, end }) => {
      const before = left.slice(0, start).replace(/\S*(?:연락처|번호|전화|폰)[은는]?\s*$/, '');
      return before + left.slice(end).replace(/^(?:입니다|이에요|예요|이?요)[.!~]*/, '');
    }, message);

/** "안녕하세요 봄봄떡볶이입니다": behind a greeting stands who writes. */
const withoutGreeting = (message: string) => {
  const said = message.replace(GREETING, '');
  return (said === message ? said : said.replace(WHO_WRITES, '')).replace(CLOSING, '');
};
function introducedIn(text: string): string {
  const first = messagesIn(text)[0]?.text ?? '';
  const said = first.replace(GREETING, '');
  return (said !== first && WHO_WRITES.exec(said)?.[1]) || '';
}

/** All that one side has written, where the other has only said yes. */
function askedIn(text: string): Pick<Turn, 'sender' | 'text'> | undefined {
  const messages = messagesIn(text);
  const [first] = messages;
  const own = messages.filter(({ sender }) => sender === first!.sender);
  if (!first || messages.some((message) => !own.includes(message) && !SAYS_YES.test(message.text)))
    return undefined;
  const said = own.map((message) =>
    message.text.replace(GREETING, '').replace(CLOSING, '').replace(ENDS_NOUN, ''),
  );
  return { sender: first.sender, text: own[1] ? said.join(' ').trim() : first.text };
}

const agreedIn = readOnce((text: string, _day: string) => dealIn(text, withoutGreeting) ?? visitIn(text));

/** What a customer asks for is still to be done, and 25일 시공 부탁드려요 ends as 25일. */
export const lookingOfMessage = (text: string): 'ahead' | undefined =>
  PLEADS.test(text) && orderInMessage(text) !== text ? 'ahead' : undefined;

/**
 * What a customer orders in a message, without its greeting and its please, or a bank tells; any other text as it is. `customers`: whoever of
 * them writes, orders for himself.
 */
export function orderInMessage(text: string, customers: readonly string[] = []): string {
  const moved = bankMovesIn(text);
  if (moved[0]) return moved.map(({ told }) => told).join(', ');
  const deal = agreedIn(text, today());
  if (deal) {
    const { isByUs, isOrder } = deal;
    const senders = [introducedIn(text), ...deal.senders.map(firmOf)];
    const said = [isOrder && dueIn(text), sizeApart(text, deal.said), deal.said].filter(Boolean).join(' ');
    // "미소치과 최은정" is saved so in the phone.
    const known = senders.flatMap(
      (sender) => customers.find((name) => `${sender} `.startsWith(`${name} `)) ?? [],
    );
    const client = known[0] ?? senders.find(isClient);
    return client && !said.includes(client) ? `${client}${isByUs ? '에' : ''} ${said}` : said;
  }
  const copied = askedIn(text);
  const [label = '', name = ''] = LABELLED.exec(text) ?? [];
  const sender = firmOf(copied?.sender ?? name);
  const message = (copied?.text ?? text.slice(label.length))
    .replace(CLOSING, '')
    .replace(ASKED_BEFORE, '$2$1');
  const isOrder = INTRODUCES.test(message) && (message.replace(ASKS, '') !== message || PLEADS.test(message));
  const said = message.replace(isOrder ? INTRODUCES : GREETING, '').replace(NAMED_GREETING, '$1 ');
  if (!sender && !isOrder && said === message && !DUE.test(message)) return message;
  const order = said === message && !isOrder ? said : said.replace(WHO_WRITES, '$1');
  const isKnown = customers.includes(sender);
  // 박반장 asks for his own wage.
  const asksForWage = HIRED_PERSON.test(sender) && hasSum(order) && /\d일|일당|노임|품값/.test(order);
  const client = order === said && (isKnown || isClient(sender) || asksForWage) ? `${sender} ` : '';
  return collapseSpaces(client + withoutPhones(order).replace(AGREES, '$1').replace(ASKS, '')) || text;
}

const SPOKEN =
  /^(?:[네넵예]|이?요)[.,!~]*$|(?:(?:[해세어아여까나데구고네예이게]|으로|까지|부터)요|[되하맞]죠|[습합입됩]니다)[.,!?~^ㅎㅋㅠ]*$/;
/** 두개요, 두 장이요, and "현수막 5m 하나", which is called so without the 하나, too */
const COUNTED = new RegExp(
  `(?<=(?:\\d|(?<![가-힣])(?:${COUNT}))\\s?${COUNTER})이?요[.!~]*$|(?<=[^\\s,/+])(?<!(?:하나|[둘셋넷개장])[\\s,].*) 하나(?:만|요)?[.!~]*$`,
);
const ADDRESSED = /^[가-힣]{1,3}(?:사장|대표|이사|부장|차장|과장|대리|실장|소장|팀장)님\s+/;
const LEADS_TO_VERB = /(?:\s(?:좀|꼭|더|빨리|새로|다시|한번))+$/;
/** "박과장님 현수막 급해요!! 오늘중으로요" tells of 현수막: what was said beside the goods stands on no paper. */
export function withoutTalk(typed: string): string {
  const work = typed.replace(COUNTED, '');
  const words = work.split(' ');
  const at = words.findIndex((word) => SPOKEN.test(word));
  if (at < 0) return work;
  const before = words.slice(0, at);
  const isNamed = before.some((word) => isProductOrSpecWord(word) || isWorkWord(word));
  const goods = isNamed ? before : words.filter((word) => !SPOKEN.test(word));
  return goods.join(' ').replace(LEADS_TO_VERB, '').replace(ADDRESSED, '') || work;
}
