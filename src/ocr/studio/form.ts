/** The studio's form as a record, and its arithmetic. */
import { DEFAULT_SPEC } from '../../books/documents/totals';
import { getPartyMasterConfig } from '../../books/party/master';
import { sumOf, toWon } from '../../books/rules/amounts';
import { formatAmount, splitVat, type VatBreakdown, wholeWon } from '../../core/values/money';
import type { PaymentMethod } from '../../korean/money/payment-methods';
import type { DocMode, OcrParsedDocument, ScannedItem, VatModeHint } from '../reading/document';

/** A row as it is edited: an emptied quantity or price counts as 0. */
export interface FormItem extends Omit<ScannedItem, 'qty' | 'unitPrice'> {
  qty: number | '';
  unitPrice: number | '';
}

export const BLANK_ITEM: FormItem = { name: '', spec: '', qty: 1, unitPrice: '' };

/** The fields that a new document empties. */
export const BLANK_DOCUMENT = {
  rawText: '',
  vendorName: '',
  bizNo: '',
  date: '',
  ceoName: '',
  phone: '',
  email: '',
  address: '',
  bizType: '',
  bankAccount: '',
  memo: '',
  taxStatus: 'unissued',
  payStatus: 'unpaid',
  supply: 0,
  vat: 0,
  total: 0,
  items: [BLANK_ITEM] as readonly FormItem[],
  dueDate: '',
  afterDueAmount: 0,
  payNo: '',
  virtualAccount: '',
  vehicleNo: '',
  /** What the document says about VAT, for as long as it is in the form. */
  vatModeHint: '' as VatModeHint,
};

/** With the choices that outlast a document. */
export const BLANK_FORM = {
  ...BLANK_DOCUMENT,
  giroCategory: 'other_giro',
  showsDueDate: true,
  showsSale: true,
  savesClient: true,
  attachesPhoto: true,
};

export type OcrForm = typeof BLANK_FORM;

/** The fields that say something. */
export const filled = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<T>;

export const lineSum = ({ qty, unitPrice }: FormItem) => Number(qty) * Number(unitPrice);

/** A VAT in the form holds over what the document says. */
const isTaxFree = ({ vendorName, vatModeHint, vat }: Pick<OcrForm, 'vendorName' | 'vatModeHint' | 'vat'>) => {
  const party = vendorName.trim() ? getPartyMasterConfig(vendorName) : undefined;
  return (vatModeHint === 'none' && !vat) || Boolean(party?.exists && party.vatCalc === 'none');
};

/** Supply and VAT of a total that was read without them. */
export const amountsWithin = (total: number, form: OcrForm): VatBreakdown =>
  isTaxFree(form) ? { supply: total, vat: 0, total } : splitVat(total);

/** Whether the document's prices hold its VAT, where it doesn't say so: by which of its sums its rows come to. */
export function vatModeOfPrices({
  items,
  supplyAmount,
  vatAmount,
  totalAmount,
}: OcrParsedDocument): VatModeHint {
  const sum = toWon(sumOf(items, lineSum));
  if (!sum || !vatAmount) return '';
  return sum === totalAmount ? 'inclusive' : sum === supplyAmount ? 'exclusive' : '';
}

/** The amounts that the rows come to; nothing when they come to nothing. */
export function totalsOfItems(form: OcrForm): Pick<OcrForm, 'supply' | 'vat' | 'total'> | undefined {
  const sum = toWon(sumOf(form.items, lineSum));
  if (!sum) return undefined;
  if (!isTaxFree(form) && form.vatModeHint === 'inclusive') return splitVat(sum);
  const isTaxed =
    !isTaxFree(form) && (form.vatModeHint === 'exclusive' || ['issued', 'unissued'].includes(form.taxStatus));
  const vat = isTaxed ? Math.round(sum * 0.1) : 0;
  return { supply: sum, vat, total: sum + vat };
}

/** Which of the form's figures disagree, for the user to see before anything is saved. */
export function sumsInDoubt(form: OcrForm, mode: DocMode, otherTotal = 0): string {
  const { supply, vat, total } = form;
  if (mode === 'giro') return total ? '' : '납부할 금액을 읽지 못했습니다. 고지서의 금액을 적어 주세요.';
  const won = (amount: number) => `${formatAmount(amount)}원`;
  if (!total && otherTotal)
    return `문서에서 ${won(otherTotal)}을 읽었지만 이번 거래의 금액인지 알 수 없습니다. 합계를 적어 주세요.`;
  if (!total) return '';
  const isNear = (a: number, b: number) => Math.abs(a - b) <= Math.max(100, total / 1000);
  const onTop = total - supply;
  const isVatLeftOut = !vat && Math.abs(onTop - supply / 10) <= 1;
  if (supply && supply + vat !== total && !isVatLeftOut)
    return `공급가액 ${won(supply)} + 부가세 ${won(vat)} = ${won(supply + vat)}인데 합계는 ${won(total)}입니다.`;
  // Tax-free goods make it less than a tenth, and nothing makes it more.
  if (supply && vat > supply / 10 + 50)
    return `부가세 ${won(vat)}이 공급가액 ${won(supply)}의 10%보다 많습니다.`;
  if (otherTotal && otherTotal !== total)
    return `문서에 합계 ${won(otherTotal)}도 적혀 있습니다. 청구된 금액이 ${won(total)}인지 확인해 주세요.`;
  const rows = toWon(sumOf(form.items, lineSum));
  if (rows && !isNear(rows, supply || total) && !isNear(rows, total))
    return `품목을 더하면 ${won(rows)}인데 공급가액은 ${won(supply || total)}입니다. 빠지거나 잘못 읽힌 품목이 있는지 확인해 주세요.`;
  return '';
}

/** What is still open says nothing about how it will be paid, and is stored as a transfer. */
function methodOf({ payStatus, taxStatus }: Pick<OcrForm, 'payStatus' | 'taxStatus'>): PaymentMethod {
  if (payStatus === 'paid_cash') return '현금';
  return payStatus === 'paid_card' || taxStatus === 'card' ? '카드' : '계좌이체';
}

export function collectCurrentOcrFormResult(form: OcrForm, mode: DocMode, defaultDate: string) {
  const items = form.items.flatMap((row): ScannedItem[] => {
    const item = { ...row, name: row.name.trim(), qty: Number(row.qty), unitPrice: Number(row.unitPrice) };
    return item.qty > 0 && (item.name || item.unitPrice > 0) ? [item] : [];
  });
  // All of it is below 0 for goods that went back.
  const [supplyAmount, vatAmount] = [wholeWon(form.supply), wholeWon(form.vat)];
  return {
    mode,
    vendorName: form.vendorName.trim(),
    bizNumber: form.bizNo.trim(),
    date: form.date || defaultDate,
    manager: form.ceoName.trim(),
    phone: form.phone.trim(),
    email: form.email.trim(),
    location: form.address.trim(),
    bizType: form.bizType.trim(),
    bankAccount: form.bankAccount.trim(),
    projectMemo: form.memo.trim(),
    taxStatus: form.taxStatus,
    isPaid: form.payStatus !== 'unpaid',
    paymentMethod: methodOf(form),
    vatModeHint: form.vatModeHint,
    supplyAmount,
    vatAmount,
    totalAmount: wholeWon(form.total) || supplyAmount + vatAmount || toWon(sumOf(items, lineSum)),
    items,
  };
}

/** What the form says, as every save and every screen that takes it over reads it. */
export type OcrResult = ReturnType<typeof collectCurrentOcrFormResult>;

export const isEmptyResult = ({ vendorName, totalAmount, items }: OcrResult) =>
  !vendorName && !totalAmount && !items.length;

/** Supply and VAT that add up to the total, whatever the document left out. A stated VAT of 0 stays 0. */
export function breakdownOf(result: OcrResult): VatBreakdown & { isTaxFree: boolean } {
  const { supplyAmount, vatAmount: vat, totalAmount: total } = result;
  if (isTaxFree({ ...result, vat })) return { supply: total, vat: 0, total, isTaxFree: true };
  const onTop = total - supplyAmount;
  // Supply and total were typed, and the VAT between them left out.
  if (supplyAmount && !vat && Math.abs(onTop - supplyAmount / 10) <= 1)
    return { supply: supplyAmount, vat: onTop, total, isTaxFree: false };
  if (supplyAmount && !vat) return { supply: total, vat, total, isTaxFree: false };
  if (vat && vat < total && (!supplyAmount || supplyAmount + vat === total))
    return { supply: total - vat, vat, total, isTaxFree: false };
  return { ...splitVat(total), isTaxFree: false };
}

/** "아크릴 3T 외 2건" */
export const firstItemTitle = ({ items }: Pick<OcrResult, 'items'>, fallback: string) =>
  (items[0]?.name || fallback) + (items.length > 1 ? ` 외 ${items.length - 1}건` : '');

export const toQuoteItem = ({ name, spec, qty, unitPrice, note = '' }: ScannedItem) => ({
  name: name || '품목',
  spec: spec || DEFAULT_SPEC,
  qty,
  unitPrice,
  note,
});
