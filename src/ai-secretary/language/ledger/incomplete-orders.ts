/** Orders that lack the party, the sum or the direction, or name somebody new. */
import { isSettlement } from '../../../books/documents/directions';
import { guessNewClient, isShop, VILLAGE } from '../../../books/titles/new-client';
import { hasProduct, isBill } from '../../../books/titles/priced-parts';
import { proposedClientsIn } from '../../../books/titles/title-client';
import type { Code } from '../../../korean/codes';
import { withNewName } from '../../../korean/names/parties';
import { isFullName } from '../../../korean/names/residents';
import { FIRM_KIND, isProductWord, isStock, isSupply, isSupplyShop } from '../../../korean/trade-words';
import { intent, type ParsedIntent } from '../../intent';
import type { EntryType } from '../../types';
import { isWord } from '../facts';
import { askWhatMoney } from '../notes';
import { isAsking, type Reading, readSentence } from '../reading';
import { whichOf } from '../which-party';
import { BROUGHT_ALONG, isBroughtAlong, readEntry, withSite } from './entry';
import { goodsOf, isTradeWord, MATERIAL } from './goods';
import { ARRIVES, DEFAULT_ITEMS, TOOK_HERE } from './kinds';
import { isTold } from './orders';
import { isNoName, isWorkerName, NAMES_COST, unknownParty, withNewPayee } from './payees';
import {
  CORRECTION,
  isDueLater,
  isForLedger,
  noteOnRemainder,
  partOf,
  SHORT_SUM,
  STILL_TO_COME,
} from './refusals';
import { readCost, readShopping } from './spending';

/** Short, since a name or a sum alone completes the order. */
export const askFor = (party: string, hasSum = false) =>
  !party && hasSum
    ? '📒 어느 거래처인가요? 이름만 말씀하셔도 됩니다.'
    : `💵 ${party && `[${party}] `}얼마인가요? 금액만 말씀하셔도 됩니다.`;

export const tellNewParty = (name: string) =>
  `📒 처음 보는 거래처라 [${name}]을(를) 새로 등록하면서 기장합니다. 이름이 맞는지 확인해 주세요!`;

const SHORTEST_FIRM = 4;
const mayBeCalled = (word: string) =>
  word.length >= SHORTEST_FIRM ||
  ENDS_AS_FIRM.test(word) ||
  isWorkerName(word) ||
  isFullName(word) ||
  isShop(word) ||
  /[팀네댁]$/.test(word);

/** 대박철물 */
const ENDS_AS_FIRM = new RegExp(`.${FIRM_KIND}$`);

/** 카페 온도 계약금 300만원 들어왔어, where 카페 온도 성수점 is known: another branch may pay for itself. */
function askIfMeant(text: string): string {
  const names = proposedClientsIn(text).map(({ name }) => `[${name}]`);
  return names[0] ? `🏢 ${names.join(', ')} 말씀이신가요? 거래처 이름을 끝까지 말씀해 주세요.` : '';
}

const TELLS_SUM = /[원만천]\s?(?:이야|이에요|이예요|예요|이었|였|이네|인데|이래|입니다)/;

/** 하늘카페 설치비 30만원 현금; of 자재비 and 인건비 it is open who has paid. */
const EARNED = /^(?:시공|작업|설치|제작|디자인|수리|설비|전기)(?:비|대|비용)?$/;

/** 하늘카페 명함 2만원 현금: what was sold or bought, and paid at once. */
function readPaidAtOnce(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const isPaidSale =
    facts.senses.has('paid') &&
    party.isCertain &&
    facts.amounts.length === 1 &&
    facts.verbs.every(({ verb, mood, isNegated }) => verb === 'work' && mood === 'noun' && !isNegated) &&
    !isAsking(reading);
  const product = isPaidSale && goodsOf(text, facts).name;
  if (!product) return undefined;
  // 자재값 12만원 대한아크릴 카드; 하늘카페 현수막 9만원 현금, where just that is open
  const isOpen = reading.hasOpenSale?.(party.name, { price: facts.amounts[0]!.value, product });
  const type = reading.isVendor?.(party.name) ? 'purchase' : isOpen ? 'collection' : 'sales';
  const sale = readEntry(reading, party.name, type);
  if (sale && isDueLater(reading, sale.entry.date))
    return intent(
      'explain_ledger',
      { vendorName: party.name, isPurchase: type === 'purchase' },
      STILL_TO_COME.reply,
    );
  // 하늘카페 현장 간식비 3만원 현금
  const what = product.split(' ').at(-1)!;
  const isCost =
    type !== 'purchase' &&
    // 하늘카페 현장 갈바 15만원 카드
    (!hasProduct(what) || (party.isSite && isStock(what))) &&
    !EARNED.test(what) &&
    (party.isSite || isSupply(what) || MATERIAL.test(what) || NAMES_COST.test(what));
  if (sale && isCost) return askWhatMoney(reading, party.name);
  return (
    sale &&
    intent('create_ledger_entry', { ledgerEntry: { ...withSite(sale.entry, reading), autoExecute: false } })
  );
}

/** 대한아크릴 아크릴 5장 35만원, 시트지 두 롤 주문 대한아크릴 18만원: a vendor's price is what the firm pays. */
function readVendorsPrice(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const isBought =
    party.isCertain &&
    reading.isVendor?.(party.name) === true &&
    !facts.days.length &&
    !isAsking(reading) &&
    // 김목수님 일하시고 18만원 드렸어
    !/(?<![가-힣])드[렸림]/.test(text) &&
    facts.verbs.every(({ verb, mood, isNegated }) => verb === 'buy' && mood === 'noun' && !isNegated);
  if (!isBought || !(goodsOf(text, facts).name || facts.verbs[0])) return undefined;
  const purchase = readEntry(reading, party.name, 'purchase');
  return (
    purchase &&
    intent('create_ledger_entry', {
      ledgerEntry: { ...withSite(purchase.entry, reading), autoExecute: false },
    })
  );
}

const isIncoming = (type: EntryType) => type === 'collection' || type === 'prepaid_in';

/** 한길빌라 잔금 300만원 입금: the one client with an open job that is called by this place. */
function ownerOfJobAt(place: string, { partiesAt, hasOpenSale }: Reading): string | undefined {
  const [owner, ...others] = partiesAt?.(place) ?? [];
  return owner && !others.length && hasOpenSale?.(owner) ? owner : undefined;
}

/**
 * What a model would find out: who the party is, or what the sum is. Without one, the assistant asks, or takes the
 * first word for a party that isn't known yet.
 */
export function readIncompleteLedgerOrder(said: Reading): ParsedIntent | undefined {
  const reading = withNewPayee(said);
  const { text, facts, party } = reading;
  // 아까 정씨 일당 36만원이야: it stands in the books with another sum, and would be there twice.
  const isSaidAnew = facts.senses.has('just') && reading.isVendor?.(party.name) === true;
  if (isSaidAnew && TELLS_SUM.test(text))
    return intent('explain_ledger', { vendorName: party.name, isPurchase: true }, CORRECTION.reply);
  const known =
    readCost(reading) ?? readPaidAtOnce(reading) ?? readVendorsPrice(reading) ?? readShopping(reading);
  if (known) return known;
  // 정다운빌라 미수금 9만원: of somebody who isn't in the books yet it can be no question.
  const isOwed =
    !party.name && (facts.senses.has('debt') || facts.senses.has('payable') || isBroughtAlong(text));
  if (!isForLedger(reading) || !(isTold(facts) || isOwed) || (!party.name && isBill(text))) return undefined;
  const goods = goodsOf(text, facts);
  const named = unknownParty(facts);
  const first = named || goods.first;
  // 2천원마트 is a name, and 김사장님한테 names 김사장.
  const shop = facts.spans.find((span) => span.kind === 'code' && (span as Code).code === 'name');
  const word = (shop ? text.slice(shop.start, shop.end) : first).replace(
    /(?<=\S{2})(?:님)?(?:에게서?|에서|한테서?|에)?$/,
    '',
  );
  // 하늘카페 홍대점, 정자동 약국, 래미안 405호. The village alone is nobody.
  const guessed = guessNewClient(text.slice(text.indexOf(word)));
  const isPlaced = guessed.startsWith(`${word} `);
  const vendorName = isPlaced || VILLAGE.test(word) ? guessed : word;
  // 장갑 2만원 샀어, 나사못 3만원 가져왔어, 벽돌 100장 매입: what was bought, and not where.
  const isObject =
    !named &&
    !shop &&
    !ENDS_AS_FIRM.test(vendorName) &&
    (facts.verbs.some(({ verb, mood }) => verb === 'buy' && mood === 'done') ||
      TOOK_HERE.test(text) ||
      facts.quantities.length > 0) &&
    facts.spans.filter((span) => isWord(span) && !span.sense && !TOOK_HERE.test(span.text)).length === 1;
  const isGoodsOnly =
    isObject || /(?:이랑|으로)$/.test(first) || (named ? isProductWord(vendorName) : isTradeWord(vendorName));
  if (party.name || isNoName(vendorName) || isGoodsOnly || !facts.amounts.length) {
    const short = !facts.amounts.length && SHORT_SUM.exec(text)?.[0];
    return intent(
      'create_ledger_entry',
      {
        ledgerEntry: { vendorName: party.name },
        missing: party.name || !facts.amounts.length ? 'amount' : 'party',
      },
      !short
        ? (!party.name && askIfMeant(text)) || askFor(party.name, facts.amounts.length > 0)
        : `📒 "${short}"이 얼마인지 분명하지 않습니다. 모두 얼마인가요? "${/\d+$/.exec(short)}만원"처럼 금액만 말씀하셔도 됩니다.`,
    );
  }
  // The door and the person behind it are no goods.
  const asKnown =
    isPlaced && readSentence(text, { ...reading, parties: withNewName(vendorName, reading.parties) });
  const read = readEntry(asKnown || reading, vendorName);
  if (!read) return undefined;
  const part = partOf(read.entry.entryType, reading);
  if (part) return part;
  // 간식 사느라 12000원 썼어, 아들 학원비 30만원 냈어: no shop and nobody who works is called so.
  const isSpent = read.entry.entryType === 'purchase' && read.entry.paymentStatus === 'paid';
  if (isSpent && !named && !shop && !mayBeCalled(vendorName)) return undefined;
  // 김영수 30만원 입금: it pays what one of the two 김영수 owes, and opens no third account.
  const question = isSettlement(read.entry.entryType) && whichOf(vendorName, reading.parties);
  if (question) return intent('create_ledger_entry', { ledgerEntry: {}, missing: 'party' }, question);
  const owner = ownerOfJobAt(vendorName, reading);
  const paid = owner && readEntry(reading, owner);
  if (paid && isIncoming(paid.entry.entryType))
    return intent(
      'create_ledger_entry',
      { ledgerEntry: { ...paid.entry, autoExecute: false } },
      `🏗️ [${vendorName}] 일은 [${owner}] 거래라 그 수금으로 적습니다. 맞는지 확인해 주세요!`,
    );
  // 김영호 씨 문패
  const item = shop
    ? goods.name
    : (asKnown ? goodsOf(text, asKnown.facts) : goods).name
        .replace(first, '')
        .replace(/^\s*(?:씨|님|사장|[가-힣]{1,2}님)(?:이|께서)?(?=\s|$)/, '')
        .replace(/\s+/g, ' ')
        .trim();
  // 을지로타일 타일 85만원 카드로 결제: a new client has paid, or the firm itself in a shop.
  const last = facts.verbs.at(-1)?.verb;
  // 성진타일 타일 60만원 입금함
  const isShopForStuff = isSupplyShop(vendorName) && !hasProduct(goods.name.replace(vendorName, ''));
  const isPaid = last === 'pay' || (last === 'receive' && isShopForStuff && !ARRIVES.test(text));
  const isIncome = ['collection', 'sales'].includes(read.entry.entryType) && !facts.senses.has('sale');
  const mayHavePaid =
    isIncome && isPaid && !facts.senses.has('debt') && !/(?:에게|에|한테|께)서$/.test(first);
  const ledgerEntry = {
    ...read.entry,
    itemName:
      !isSettlement(read.entry.entryType) && isBroughtAlong(text, item)
        ? BROUGHT_ALONG
        : item || DEFAULT_ITEMS[read.entry.entryType],
    autoExecute: false,
  };
  // 새봄분식 간판 85만원 월말 결제
  const isMoved = mayHavePaid || (isIncome && read.entry.paymentStatus === 'paid');
  if (isMoved && isDueLater(reading, read.entry.date))
    return intent('explain_ledger', { vendorName, isPurchase: false }, STILL_TO_COME.reply);
  if (mayHavePaid || read.isEitherWay) {
    // 최영감이 10만원 줬어
    const name = mayHavePaid ? vendorName.replace(/(?<=\S{2})님?[이가]$/, '') : vendorName;
    return askWhatMoney(reading, name);
  }
  const notes = noteOnRemainder(reading, vendorName, read.entry.entryType);
  return intent('create_ledger_entry', { ledgerEntry }, [tellNewParty(vendorName), ...notes].join(' '));
}
