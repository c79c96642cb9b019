/** Orders to book something in the ledger. A question or a complaint about the ledger is none. */

import { isWages } from '../../../books/documents/carry-over';
import { isSalesDirection, isSettlement } from '../../../books/documents/directions';
import type { MoneyKind } from '../../../books/titles/money';
import { namesPortion } from '../../../books/titles/payment-note';
import { hasProduct, isBill } from '../../../books/titles/priced-parts';
import { isMaterial, isStock, isSupply, isSupplyShop } from '../../../korean/trade-words';
import { intent, type ParsedIntent } from '../../intent';
import { isBareApproval } from '../approval';
import type { Facts } from '../facts';
import { askWhatMoney } from '../notes';
import type { Reading } from '../reading';
import { readEntry, sumIn, withSite } from './entry';
import { goodsOf, isTradeWord, thingsIn } from './goods';
import { ARRIVES, isForHire, OWN_COST, PAID_IN_SHOP, SAID_OF_OTHERS, TOOK_HERE } from './kinds';
import { readPartlyPaidJob, readSaleToWalkIn } from './paid-job';
import { namesDoor, POINTS_BACK, unknownParty, withNewPayee } from './payees';
import {
  BOOKS,
  CORRECTION,
  changesSettledSum,
  FIGURE,
  FOR_SEVERAL,
  howToSetOff,
  howToSettle,
  INSTEAD,
  isAboutLedger,
  isDueLater,
  isForLedger,
  isInstead,
  ledgerRefusal,
  noteOnRemainder,
  ONE_BY_ONE,
  ORDERS_SET_OFF,
  partOf,
  SEVERAL_TIMES,
  SHORT_SUM,
  STILL_TO_COME,
  UNCLEAR_PART,
} from './refusals';
import { paysForHire, readCost, readVatPaid } from './spending';

const END_OF_ANSWER = '(?:\\s?(?:돈|거|것|건))?(?:이?[요야]|이?에요|예요|입니다|이지|죠|임)?[.!~]*$';
const MUST = '\\s?(?:[할될]|[돼되해]요?|합니다|됩니다)';
const answerOf = (words: string) =>
  new RegExp(`^(?:(?:우리|저희|내|제)가\\s|그거\\s|외상으로\\s)?(?:${words})${END_OF_ANSWER}`);
/** 받을 돈이요, 줄 거야, 매입, said at a card that leaves open what the money is. Any other word is no answer. */
const ANSWERS: readonly (readonly [answer: RegExp, kinds: readonly MoneyKind[]])[] = [
  [answerOf(`받(?:을|아야${MUST})|매출|판|팔았어요?|청구|외상|미수|견적`), ['billed', 'offered', 'carried']],
  [answerOf('받(?:은|았어요?|음)|들어[올온]|입금(?:된|됐어요?|됨)?|수금'), ['received', 'paid']],
  [
    answerOf(`줄|준|줘야${MUST}|줬어요?|쓴|썼어요?|보[낼낸]|보냈어요?|나[갈간]|매입|산|샀어요?|지출`),
    ['spent', 'repaid'],
  ],
];
export const kindsAnswered = (answer: string): readonly MoneyKind[] =>
  ANSWERS.find(([pattern]) => pattern.test(answer))?.[1] ?? [];

const quoted = (words: readonly string[]) => words.map((word) => `"${word}"`).join(', ');
const notesOf = ({ party, lastVendor, figure }: Reading, unread: readonly string[]) =>
  [
    figure && `"${figure}"은(는) ${figure}만원으로 읽었습니다.`,
    !party.name && `거래처 이름을 찾지 못해 방금 말씀하신 [${lastVendor}]의 거래로 적었습니다.`,
    unread.length > 0 && `${quoted(unread)}은(는) 알아듣지 못했습니다.`,
  ].filter(Boolean);

/** 하늘카페 페인트 12만원 샀어: it was bought for them. 하늘카페에서 샀어, 하늘카페 매입 등록 name who sold it. */
const isForCustomer = ({ text, party, isCustomer }: Reading) =>
  !/(?:에서|에게|한테|께|서)$/.test(party.said) &&
  !/매입|입고/.test(text) &&
  (party.isSite || isCustomer?.(party.name) === true);

/** 합판값, 시트지값: the firm buys that. */
const isPriceOfStuff = (word: string) => {
  const [, thing = ''] = /^(.+)값[을은]?$/.exec(word) ?? [];
  return isMaterial(thing) || isStock(thing);
};

/** 하늘카페 본드 3만원 카드로 긁음: what the firm uses there itself. Of a sign, the client has paid. */
const mayBeSpent = ({ text, facts, party }: Reading) => {
  const goods = goodsOf(text, facts);
  // 하늘카페 합판값 12만원 결제함
  const stuff = [...goods.name.split(' '), ...goods.unread].findLast((word) => isPriceOfStuff(word));
  const thing = stuff ?? thingsIn(goods).at(-1);
  // 모듈 12만원 이체했어
  const isTransferred = thing !== undefined && isSupply(thing) && /이체|송금/.test(text);
  // 하늘카페 현장 합판 90만원 외상
  if (facts.senses.has('credit') && party.isSite && thing !== undefined && !hasProduct(thing)) return true;
  return (
    facts.verbs.some(({ verb }) => verb === 'pay') &&
    (isTransferred || PAID_IN_SHOP.test(text)) &&
    thing !== undefined &&
    // 간판값 15만원 카드로 결제하고 갔어
    !SAID_OF_OTHERS.test(text) &&
    !/(?:결제|계산)하[셨심]/.test(text) &&
    (party.isSite || stuff !== undefined || !hasProduct(thing))
  );
};

/** 2차 기성, 준공금, 공사대금: what a client pays for. */
const IS_FOR_WORK = /^(?:\d[차회])?(?:기성금?|중도금|준공금?|(?:추가)?공사(?:비|대금))?$/;

/** 잔금 3천 받음: thirty million for a flat, and 3,000원 for a key. */
const THOUSANDS = /(?<![\d,.만억십백])\d천(?!\s?[원만\d])/;

function proposal(reading: Reading, vendorName: string): ParsedIntent | undefined {
  const read = readEntry(reading, vendorName);
  if (!read) return undefined;
  const thousands = isSettlement(read.entry.entryType) && THOUSANDS.exec(reading.text)?.[0];
  if (thousands)
    return intent(
      'create_ledger_entry',
      { ledgerEntry: { vendorName }, missing: 'amount' },
      `📒 "${thousands}"이 얼마인지 분명하지 않습니다. "${thousands}만원"이나 "${thousands}원"처럼 금액을 말씀해 주세요.`,
    );
  const isPartyGuessed = !reading.party.name;
  if (isSalesDirection(read.entry.entryType) && mayBeSpent(reading))
    return isPartyGuessed ? undefined : askWhatMoney(reading, vendorName);
  // A customer who was spoken of is no supplier.
  const isBought = ['purchase', 'payment', 'prepaid_out'].includes(read.entry.entryType);
  if (isPartyGuessed && isBought && !reading.isVendor?.(vendorName)) return undefined;
  // 소모품 5만원 결제: it says what for, and not that it was for the last party.
  const isCost =
    reading.facts.verbs.some(({ verb }) => verb === 'pay') && goodsOf(reading.text, reading.facts).first;
  if (isPartyGuessed && isCost) return undefined;
  // 덤프트럭 2대 50만원 외상, 포크레인 임대료 45만원 외상: the firm hires those itself.
  const goods = goodsOf(reading.text, reading.facts);
  const thing = thingsIn(goods).at(-1) ?? '';
  const isHired = isForHire(goods.first) || (isSupply(thing) && !hasProduct(thing));
  if (isPartyGuessed && isHired) return undefined;
  // 성진아크릴 아크릴판 15만원 샀어, after a talk about 대한아크릴: it looks like somebody new.
  if (isPartyGuessed && isSupplyShop(goods.first) && thingsIn(goods).length > 1) return undefined;
  const { entryType, paymentStatus, date } = read.entry;
  const isSpent =
    entryType === 'purchase' ||
    (entryType === 'payment' && (isBill(reading.text) || OWN_COST.test(reading.text)));
  if (isSpent && isForCustomer(reading))
    return (
      readCost(reading) ??
      intent(
        'create_ledger_entry',
        { ledgerEntry: {}, missing: 'party' },
        `💸 [${vendorName}] 일에 쓴 돈으로 적어 드릴게요. 어디에 쓰셨나요? 가게나 받는 분의 이름만 말씀하셔도 됩니다.`,
      )
    );
  // 현수막 5만원 월말 결제, 30만원 다음달 입금, 1월 5일 중도금 2000만원 받는 날; but 24일 수금 30만원 등록 orders an entry.
  const { days, verbs } = reading.facts;
  const isSomeDay = days.some(({ from, to }) => from !== to) || !verbs.some(({ verb }) => verb === 'add');
  const isMoved = isSettlement(entryType) ? isSomeDay : entryType === 'sales' && paymentStatus === 'paid';
  if (isMoved && isDueLater(reading, date))
    return intent('explain_ledger', { vendorName, isPurchase: isBought }, STILL_TO_COME.reply);
  const part = partOf(entryType, reading);
  if (part) return part;
  // 20만원 두 번 보냈어
  if (isSettlement(entryType) && SEVERAL_TIMES.test(reading.text)) return ONE_BY_ONE;
  // 공사비 330만원 중 200은 받았고: another figure may be the sum that has moved.
  if (isSettlement(entryType) && read.unread.some((word) => FIGURE.test(word))) return UNCLEAR_PART;
  if (read.isEitherWay) return askWhatMoney(reading, vendorName);
  // 종로타일에서 300만원 들어왔어
  const isFromVendor =
    reading.isVendor?.(vendorName) === true &&
    reading.hasOpenSale?.(vendorName) === false &&
    ARRIVES.test(reading.text);
  if (entryType === 'collection' && isFromVendor)
    return intent('explain_ledger', { vendorName, isPurchase: true }, INSTEAD[0]!.reply);
  // What stands on the card as the item was understood well enough to be confirmed.
  const lost = read.unread.filter(
    (word) =>
      !read.entry.itemName.split(' ').includes(word) &&
      word !== reading.party.branch.trim() &&
      !TOOK_HERE.test(word) &&
      !(entryType === 'collection' && IS_FOR_WORK.test(word)),
  );
  // 30만원은 외상으로 남겨두기로 했어: whatever was agreed on, it is no entry.
  if (lost.some((word) => /기로$/.test(word))) return undefined;
  const notes = [...notesOf(reading, lost), ...noteOnRemainder(reading, vendorName, entryType)];
  return intent(
    'create_ledger_entry',
    { ledgerEntry: { ...withSite(read.entry, reading), autoExecute: read.isPlain && !reading.figure } },
    notes.length ? `📒 ${notes.join(' ')} 맞는지 확인해 주세요!` : '',
  );
}

export const isTold = ({ verbs, senses }: Facts) =>
  verbs.some(({ verb }) => BOOKS.includes(verb)) ||
  (['sale', 'purchase', 'credit', 'advance', 'advanceOut', 'part'] as const).some((sense) =>
    senses.has(sense),
  );

/** A short yes books the draft that waits. A clear order books by itself, any other shows its card first. */
export function readLedgerOrder(said: Reading): ParsedIntent | undefined {
  const reading = withNewPayee(said);
  const { text, facts, party, ledgerDraft, lastVendor = '' } = reading;
  if (ledgerDraft && isBareApproval(text))
    return intent('create_ledger_entry', { ledgerEntry: { ...ledgerDraft, autoExecute: true } });
  const { verbs, amounts, parties } = facts;
  // 하늘카페 입금 20만원이 아니라 25만원이야: the first one stands in the books.
  if (amounts.length === 2 && party.isCertain && isInstead(text, amounts))
    return intent('explain_ledger', { vendorName: party.name, isPurchase: false }, CORRECTION.reply);
  if (changesSettledSum(reading)) return howToSettle(party.name);
  const job = amounts.length ? (readSaleToWalkIn(reading) ?? readPartlyPaidJob(reading)) : undefined;
  if (job) return job;
  // 입금 처리하고 명세표 보여줘: half of it would look as if all was done.
  // 하늘카페에서 30만원 받아서 대한아크릴 줬어
  const isPassedOn =
    parties.length > 1 &&
    verbs.some(({ verb, mood }) => mood === 'link' && verb === 'receive') &&
    verbs.at(-1)?.verb === 'pay';
  // 하늘카페에서 받은 30만원으로 자재 샀어
  const isSpentAgain =
    verbs.some(({ verb, mood }) => mood === 'modifier' && verb === 'receive') && verbs.at(-1)?.verb === 'buy';
  if ((isPassedOn || isSpentAgain) && amounts.length) return ONE_BY_ONE;
  const goesOn = verbs.some(({ verb, mood }) => mood === 'link' && BOOKS.includes(verb));
  // 실리콘 사서 2만원 썼어
  const isSpent = verbs.at(-1)?.verb === 'write' && verbs.at(-1)?.mood === 'done';
  if (goesOn && amounts.length && isAboutLedger(facts) && !isSpent && !BOOKS.includes(verbs.at(-1)!.verb))
    return ONE_BY_ONE;
  if (ORDERS_SET_OFF.test(text)) return howToSetOff(party.name);
  if (!isForLedger(reading)) return undefined;
  const refusal = ledgerRefusal(reading);
  if (refusal) return refusal;
  if (!isTold(facts) || !amounts.length) return undefined;
  const short = SHORT_SUM.exec(text)?.[0];
  if (short)
    return intent(
      'none',
      {},
      `📒 "${short}"이 얼마인지 분명하지 않아 아직 아무것도 등록하지 않았습니다. "${short}만원"처럼 단위까지, 한 번에 한 건씩 말씀해 주세요!`,
    );
  // 간판 25만원 반만 줬어: the sum is the price, and what was paid is another one.
  const isMoved = verbs.some(({ verb }) => verb === 'receive' || verb === 'pay');
  if (amounts.length === 1 && isMoved && namesPortion(text.slice(amounts[0]!.end))) return UNCLEAR_PART;
  const [one, other] = parties;
  // 김씨랑 박씨, and 김씨 박씨 20만원씩
  const isJoined =
    one !== undefined &&
    other !== undefined &&
    ((/(?:랑|하고|와|과|,)\s*$/.test(text.slice(0, other.start)) &&
      // 미소치과 김목수 일당: so its name ends.
      !one.name.endsWith(text.slice(one.start, one.end).trim().slice(-2))) ||
      (!text.slice(one.end, other.start).trim() && /씩(?![가-힣])/.test(text)));
  if (isJoined || FOR_SEVERAL.test(text) || (!sumIn(text, facts) && amounts.length > 1)) return ONE_BY_ONE;
  if (!sumIn(text, facts))
    return party.name
      ? intent(
          'create_ledger_entry',
          { ledgerEntry: { vendorName: party.name }, missing: 'amount' },
          '📒 합계가 얼마인지 분명하지 않습니다. 모두 얼마인가요? 금액만 말씀하셔도 됩니다.',
        )
      : (readVatPaid(reading) ??
          intent(
            'none',
            {},
            '📒 합계가 얼마인지 분명하지 않아 아직 아무것도 등록하지 않았습니다. "김목수 인건비 75만원 지급"처럼 이름과 합계를 함께 말씀해 주세요!',
          ));
  // 별빛식당 간판: a name that isn't known yet, so the last party isn't meant.
  const { first } = goodsOf(text, facts);
  const isSomebodyElse =
    unknownParty(facts) !== '' ||
    namesDoor(facts) ||
    paysForHire(text, facts) ||
    // 카드대금 96만원 이체, but 일당 18만원 줬어 may go on about who worked.
    (isBill(text) && !isWages(text)) ||
    (first !== '' && !isTradeWord(first) && !POINTS_BACK.test(first));
  const vendorName = party.name || (isSomebodyElse ? '' : lastVendor);
  return vendorName ? proposal(reading, vendorName) : undefined;
}
