/** What the firm itself has spent: lunch, fuel, wages, a hired crane. */
import { isWages } from '../../../books/documents/carry-over';
import { NO_SUPPLIER } from '../../../books/party/vendors';
import { guessNewClient } from '../../../books/titles/new-client';
import { billIn, hasProduct, isBill } from '../../../books/titles/priced-parts';
import { isBoughtAt, isMaterial, isSupply } from '../../../korean/trade-words';
import { intent, type ParsedIntent } from '../../intent';
import type { Facts } from '../facts';
import { isAsking, type Reading } from '../reading';
import { readEntry } from './entry';
import { goodsOf, MATERIAL } from './goods';
import { DEFAULT_ITEMS, isForHire } from './kinds';
import { isForWork, isWorker, isWorkerName, NAMES_COST, SAID_AT_PARTY } from './payees';
import { FOR_SEVERAL, ONE_BY_ONE } from './refusals';

export const ASKS_WHERE_SPENT =
  '💸 쓴 돈으로 적어 드릴게요. 어디에 쓰셨나요? 가게나 받는 분의 이름만 말씀하셔도 됩니다.';

export const COST_OF_NOBODY =
  '💸 가게 이름 없이 쓴 돈으로 적습니다. 이름을 남기시려면 거래처 칸을 고치고 등록해 주세요.';

/** What was bought by card is in the books already, unless the firm notes only the card's bill. */
const IS_CARD_BILL = /카드\s?(?:값|대금)/;
const CARD_BILL = '💳 카드로 산 것을 그때그때 장부에 적으셨다면 등록하지 마세요. 같은 돈이 두 번 잡힙니다.';

/** 스카이 45만원 지출: unlike 결제, nobody says that of a client. */
const SPENT = /(?<![가-힣])(?:지출|지급|지불)$/;
/** 사다리차 12만원 현금으로 줬어, 폐기물 처리 15만원 냈어: the firm has paid, and names only what for. */
export function paysForHire(text: string, facts: Facts): boolean {
  const { first } = goodsOf(text, facts);
  const last = facts.verbs.at(-1);
  const isSpent =
    (last?.mood === 'done' && (last.verb === 'pay' || last.verb === 'write')) || SPENT.test(text);
  // 명가갈비 간판 30만원
  const isClient = hasProduct(text) && guessNewClient(text) === first;
  // 용달비 4만원, 핸드폰비 5만원
  const isCost = NAMES_COST.test(first) && !hasProduct(first) && !MATERIAL.test(first) && !isClient;
  return (
    (isCost && !last) || (isSpent && !isMaterial(first) && (isCost || isForHire(first) || isSupply(first)))
  );
}

/** 점심값 3만원, 기름값 5만원 카드: what the firm itself spends, and has paid already. */
export function readCost(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const person = isForWork(text) && facts.spans.find(isWorker);
  const worker = (!party.name || party.isSite) && person ? person.text.replace(/님$/, '') : '';
  const isHired = person || (isForWork(text) && isWorkerName(party.name));
  const isForHire = !party.name && paysForHire(text, facts);
  // 인부 2명 인건비 36만원 지급, 일용직 3명 54만원 줬어
  const isForLabour = !party.name && isWages(text) && facts.verbs.at(-1)?.verb === 'pay';
  const isCost =
    (isBill(text) || isHired || isForHire || isForLabour) &&
    facts.amounts.length === 1 &&
    // 차량 수리, 하이패스 충전: the work is a part of the cost's name.
    (isHired || isForHire || isForLabour || !hasProduct(text.replace(billIn(text), ''))) &&
    !isAsking(reading);
  if (!isCost || facts.verbs.some(({ isNegated, mood }) => isNegated || mood === 'coming')) return undefined;
  if (FOR_SEVERAL.test(text)) return ONE_BY_ONE;
  // 하늘카페 현장 주차비 1만원: the client is where it was spent, and not who got it.
  const isPlace =
    party.isSite || (reading.isCustomer?.(party.name) === true && !SAID_AT_PARTY.test(party.said));
  const shop = worker || (isPlace ? '' : party.name);
  // 함바집 식대 32만원 외상: it is owed to somebody, and not paid.
  if (!shop && facts.senses.has('credit')) return undefined;
  const site = facts.parties.find(({ name, isCertain }) => isCertain && name !== shop)?.name;
  // 목수 2명 일당 25만원씩: no one name would be right.
  const isForMany = facts.quantities.some(({ measure, value }) => measure === '명' && value > 1);
  if (!shop && isWages(text) && !isForMany)
    return intent('create_ledger_entry', { ledgerEntry: {}, missing: 'party' }, ASKS_WHERE_SPENT);
  // Nobody keeps accounts with the place where he had lunch.
  const vendorName = shop || NO_SUPPLIER;
  const read = readEntry(reading, vendorName, 'purchase');
  if (!read) return undefined;
  const named = worker
    ? read.entry.itemName.replace(worker, '').replace(/\s+/g, ' ').trim()
    : read.entry.itemName;
  const cost = named === DEFAULT_ITEMS.purchase ? billIn(text) : named;
  // 기름값도 5만원
  const thing = cost
    .replace(/(?<=[값비금료])[도은는이을를]$|(?<=[가-힣]{2})(?:님)?(?:한테|에게)$/, '')
    // 크레인 부르는데, 용달 사장님한테
    .replace(/(?<=\S)\s(?:부르는데|부르느라|불러서?|사장님?|기사님?)$/, '');
  const itemName = site && !thing.includes(site) ? `${site} ${thing}` : thing;
  // Of wages there is no VAT to claim back.
  const vatMode = read.entry.vatMode === 'none' ? 'none' : 'inclusive';
  // Whoever is paid later has been owed for the days before, too.
  const isLater =
    read.entry.paymentStatus === 'unpaid' &&
    isWages(text) &&
    !/현금|카드|이체/.test(text) &&
    reading.isOwed?.(vendorName);
  const paymentStatus = isLater ? 'unpaid' : 'paid';
  const paid = { entryType: 'purchase', paymentStatus, vatMode, autoExecute: false } as const;
  return intent(
    'create_ledger_entry',
    { ledgerEntry: { ...read.entry, itemName, ...paid } },
    IS_CARD_BILL.test(text) ? CARD_BILL : shop ? '' : COST_OF_NOBODY,
  );
}

/** 부가세 410만원 납부했어: the tax of all sales, and not of one price. */
export function readVatPaid(reading: Reading): ParsedIntent | undefined {
  const { facts, party } = reading;
  const [sum, ...others] = facts.amounts;
  const isPaid = sum?.role === 'vat' && !others.length && !party.name && facts.verbs.at(-1)?.verb === 'pay';
  if (!isPaid) return undefined;
  const amounts = [{ ...sum, role: undefined }];
  const read = readEntry({ ...reading, facts: { ...facts, amounts } }, NO_SUPPLIER, 'purchase');
  if (!read) return undefined;
  const tax = {
    entryType: 'purchase',
    itemName: '부가세',
    vatMode: 'none',
    paymentStatus: 'paid',
    autoExecute: false,
  } as const;
  return intent('create_ledger_entry', { ledgerEntry: { ...read.entry, ...tax } }, COST_OF_NOBODY);
}

/** 철물점 자재 23500원 카드, 철물점에서 실리콘 8천원: of a shop that isn't known yet. */
export function readShopping(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const [said = ''] = text.split(/\s/);
  const shop = said.replace(/에서$/, '');
  const goods = goodsOf(text, facts).name.replace(said, '').trim();
  const isBought =
    !party.name && facts.amounts.length === 1 && goods && !isSupply(shop) && isBoughtAt(shop, goods);
  // 동양철물 볼트 3만원 미수: the shop owes it.
  const isOther = facts.days.length > 0 || facts.verbs.length > 0 || facts.senses.has('debt');
  if (!isBought || isOther || isAsking(reading)) return undefined;
  const read = readEntry(reading, shop, 'purchase');
  const bought = { entryType: 'purchase', itemName: goods, autoExecute: false } as const;
  return read && intent('create_ledger_entry', { ledgerEntry: { ...read.entry, ...bought } });
}
