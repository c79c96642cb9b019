/** A read document into the form, and the ways to correct it with one touch. */

import { toGiroCategory } from '../../books/documents/giro-categories';
import { realBizType } from '../../books/party/client-record';
import { findDirectoryEntry } from '../../books/party/directory';
import { getPartyMasterConfig, getVendorExtraMeta } from '../../books/party/master';
import { partyNames } from '../../books/party/vendors';
import { openBetween, type Whose, whoseName } from '../../books/party/whose';
import { isMisread } from '../../books/party/whose-paper';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { addDays, today } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { compactName, formatBizNumber, withoutSpaces } from '../../core/values/text';
import { getKnownPurchaseVendorDirectory, readingContext } from '../context';
import type { DocMode, OcrParsedDocument, OcrPartyProfile } from '../reading/document';
import { isOcrSelfCompanyCandidate } from '../reading/known-vendors';
import { parseKoreanReceiptText } from '../reading/parser';
import {
  amountsWithin,
  BLANK_DOCUMENT,
  BLANK_ITEM,
  type FormItem,
  filled,
  type OcrForm,
  totalsOfItems,
  vatModeOfPrices,
} from './form';
import { type Chip, forgetModeOfDocument, isBookedAtOnce, type ModeSetter, ocrDraft, studio } from './state';

const FROM_DOCUMENT = 'document';
const FROM_PARTY = 'party';
const PARTY_FIELDS = ['bizNo', 'ceoName', 'phone', 'email', 'bizType', 'address', 'bankAccount'] as const;

/** `by` tells whether a name that is typed later may still change the mode. */
export function setOcrDocMode(mode: DocMode, by: ModeSetter = 'user'): void {
  studio.patch({ mode, modeBy: by });
}

function modeOf(doc: OcrParsedDocument, namesKind: boolean): DocMode {
  const { mode, modeBy, source } = studio.get();
  if (namesKind ? doc.docCategory === 'giro' : source === 'giro') return 'giro';
  if (doc.matchedPurchaseVendor || doc.isSoldToFirm) return 'purchase';
  if ((namesKind && doc.docCategory === 'sales') || source === 'psm_sales') return 'sales';
  // What the paper says holds over what its opener expects, and the user's choice over both.
  const saysNothing = !namesKind || !doc.vendorName || doc.isSideInDoubt;
  return mode === 'sales' && (modeBy === 'user' || saysNothing) ? 'sales' : 'purchase';
}

function profilesOf(doc: OcrParsedDocument): OcrPartyProfile[] {
  const byName = new Map<string, OcrPartyProfile>();
  for (const { vendorName, bizNumber, ceoName, address } of [doc, ...doc.profiles])
    if (vendorName && !byName.has(vendorName))
      byName.set(vendorName, { vendorName, bizNumber, ceoName, address });
  return [...byName.values()];
}

function chipsOf(doc: OcrParsedDocument, mode: DocMode, profiles: readonly OcrPartyProfile[]): Chip[] {
  const listed = <T>(list: readonly T[], single: T) => (list.length ? list : single ? [single] : []);
  const chips = (kind: Chip['kind'], values: readonly (string | number)[], label: (text: string) => string) =>
    values.map((value): Chip => ({ kind, value: String(value), label: label(String(value)) }));
  const knowsSuppliers = mode === 'purchase' || doc.matchedPurchaseVendor;
  const suppliers = knowsSuppliers ? getKnownPurchaseVendorDirectory().slice(0, 5) : [];
  // A notice has no rows, and what looks like some doesn't add up to its amount.
  const [amounts, items] = mode === 'giro' ? [[], []] : [doc.detectedAmounts, doc.detectedItems];
  const context = readingContext();
  const names = profiles.flatMap(({ vendorName, bizNumber }) =>
    isOcrSelfCompanyCandidate(vendorName, bizNumber, context) ? [] : vendorName,
  );
  return [
    ...chips('vendor', names.slice(0, 4), (name) => `🏢 상호: ${name}`),
    ...chips('bizno', listed(doc.detectedBizNos, doc.bizNumber).slice(0, 2), (number) => `🔢 ${number}`),
    ...chips(
      'amount',
      listed(amounts, doc.totalAmount).slice(0, 4),
      (amount) => `💰 합계: ${formatAmount(Number(amount))}원`,
    ),
    ...chips('item', items.slice(0, 3), (name) => `📦 품목: ${name}`),
    ...suppliers.map(
      ({ name }): Chip => ({
        kind: 'vendor',
        value: name,
        label: `📦 기존매입처: ${name}`,
        isMatch: name === doc.matchedPurchaseVendor,
      }),
    ),
  ];
}

function itemsOf(doc: OcrParsedDocument, mode: DocMode): FormItem[] {
  if (doc.items.length) return doc.items.map((item) => ({ ...item }));
  const vendor = ocrDraft.get().vendorName.trim();
  const purchase = vendor ? `${vendor} 자재·외주 매입` : '자재 및 물품 매입';
  const sale = doc.rawSummary || (vendor ? `${vendor} 납품·견적 내역` : '납품 및 견적 내역');
  const unitPrice = doc.supplyAmount || doc.totalAmount;
  if (!unitPrice) return [BLANK_ITEM];
  return [{ ...BLANK_ITEM, name: mode === 'sales' ? sale : purchase, spec: '1식', unitPrice }];
}

/** `namesKind` is false for a document that doesn't say what it is: the opener's kind then holds. */
export function applyParsedOcrObjectToUI(doc: OcrParsedDocument, { namesKind = true } = {}): void {
  const mode = modeOf(doc, namesKind);
  const { date } = ocrDraft.get();
  // Where the paper itself leaves no doubt, the other party's name raises none.
  if (doc.vendorName || doc.totalAmount || mode !== studio.get().mode)
    setOcrDocMode(mode, doc.isSoldByFirm && !doc.isSideInDoubt ? 'plain document' : 'document');
  ocrDraft.set(
    {
      ...filled({
        vendorName: doc.vendorName,
        bizNo: doc.bizNumber && formatBizNumber(doc.bizNumber),
        date: doc.date,
        ceoName: doc.ceoName,
        phone: doc.phone,
        email: doc.email,
        bizType: doc.bizType,
        address: doc.address,
        bankAccount: doc.virtualAccount || doc.bankAccount,
        taxStatus: doc.taxStatus,
        payStatus: doc.payStatusHint,
        memo: ocrDraft.get().memo.trim() ? '' : doc.rawSummary,
      }),
      ...(mode === 'giro' && {
        ...filled({
          afterDueAmount: doc.afterDueAmount,
          payNo: doc.electronicPayNo,
          virtualAccount: doc.virtualAccount || doc.bankAccount,
          vehicleNo: doc.vehicleNo,
        }),
        giroCategory: toGiroCategory(doc.giroCategory),
        dueDate: doc.dueDate || date,
        showsDueDate: true,
      }),
      vatModeHint: vatModeOfPrices(doc) || doc.vatModeHint,
    },
    FROM_DOCUMENT,
  );
  const profiles = profilesOf(doc);
  studio.patch({
    profiles,
    chips: chipsOf(doc, mode, profiles),
    otherTotal: doc.otherTotal,
    doubts: doc,
  });
  if (mode !== 'giro') onOcrVendorInput(ocrDraft.get().vendorName, true);
  // No job and no quote takes a return.
  const booked = isBookedAtOnce() && !doc.totalAmount ? { ...doc, ...doc.returned } : doc;
  ocrDraft.set(
    {
      items: itemsOf(booked, mode),
      supply: booked.supplyAmount,
      vat: booked.vatAmount,
      total: booked.totalAmount,
    },
    FROM_DOCUMENT,
  );
  // The books may know the party under another name than was read.
  const party = ocrDraft.get().vendorName.trim();
  if (party && mode !== 'giro') renameRowOfParty(party);
}

/** A name that is more or less than a supplier's may be another firm's. */
const findSupplier = (name: string) => {
  const { party } = whoseName(name);
  return getKnownPurchaseVendorDirectory().find((supplier) => supplier.name === party);
};

/** What is stored about the party of this name, for the fields that are empty. */
function factsOf(name: string): Partial<OcrForm> {
  const supplier = findSupplier(name);
  const client = findDirectoryEntry(name);
  const { bankAccount, category } = getVendorExtraMeta(name);
  const isPurchase = studio.get().mode === 'purchase';
  return filled({
    bizNo: formatBizNumber(supplier?.bizNumber || client?.bizNumber || ''),
    ceoName: supplier?.ceoName || client?.manager,
    phone: supplier?.phone || client?.phone,
    email: client?.email,
    bizType: supplier?.bizType || client?.bizType || (isPurchase ? category : realBizType(category)),
    address: supplier?.address || client?.location,
    bankAccount: supplier?.bankAccount || bankAccount,
  });
}

/** A paper that names no goods has a row named after the party, whose name may have been misread. */
const ROW_OF_PARTY = /^\S.* (자재·외주 매입|납품·견적 내역)$/;

function renameRowOfParty(party: string): void {
  const { items } = ocrDraft.get();
  const renamed = items.map((item) => ({
    ...item,
    name: item.name.replace(ROW_OF_PARTY, (_, work) => `${party} ${work}`),
  }));
  if (renamed.some(({ name }, at) => name !== items[at]!.name))
    ocrDraft.set({ items: renamed }, ocrDraft.originOf('items'));
}

/**
 * Fills in what is known of a party, and takes back what an earlier one had filled in. Only a name that the user has
 * settled on may turn a sale into a purchase, and never against his choice.
 */
export const onOcrVendorInput = command('onOcrVendorInput', (typed: string, isCommitted = false): void => {
  const name = typed.trim();
  const { mode, modeBy } = studio.get();
  const supplier = name && mode !== 'giro' ? findSupplier(name) : undefined;
  studio.patch({ supplier });
  if (mode === 'giro') return;
  if (name && isCommitted) renameRowOfParty(name);
  if (supplier && isCommitted && modeBy !== 'user' && modeBy !== 'plain document')
    setOcrDocMode('purchase', 'document');
  const stale = PARTY_FIELDS.filter((field) => ocrDraft.originOf(field) === FROM_PARTY);
  ocrDraft.set(Object.fromEntries(stale.map((field) => [field, ''])), FROM_PARTY);
  if (name) ocrDraft.autofill(FROM_PARTY, factsOf(name));
});

/** An engine mistakes or loses a syllable of a known name, which would make it a new party's. */
function whoseWasRead(name: string): Whose {
  const whose = whoseName(name);
  if (whose.isKnown || whose.choices[0] || !studio.get().image) return whose;
  const read = compactName(name);
  return (
    openBetween(
      whose.written,
      partyNames().filter((known) => isMisread(read, compactName(known), 3)),
    ) ?? whose
  );
}

/** Nobody in the books is called so. Where a letter was misread, the party would be entered a second time. */
export const isNewNameRead = (): boolean =>
  studio.get().image !== '' && studio.get().mode !== 'giro' && !whoseName(ocrDraft.get().vendorName).isKnown;

/** The question about the name that was read, with its answer. What the user types is asked about when it is saved. */
export function openParty(): { whose: Whose; chosen: string } | undefined {
  const { named, mode } = studio.get();
  const name = ocrDraft.get().vendorName.trim();
  if (named && named.party === name) return { whose: named.whose, chosen: name };
  if (mode === 'giro' || ocrDraft.originOf('vendorName') === 'user') return undefined;
  const whose = whoseWasRead(name);
  return whose.choices[0] && { whose, chosen: '' };
}

export function chooseParty(whose: Whose, party: string): void {
  ocrDraft.set({ vendorName: party });
  studio.patch({ named: { whose, party } });
  onOcrVendorInput(party, true);
}

export const supplierNote = (name: string) =>
  getPartyMasterConfig(name).exists && getPartyMasterConfig(name).vatCalc === 'none'
    ? ' · 🚫 계산서 미처리(세금0원)'
    : '';

function setItems(items: readonly FormItem[], recalculates: boolean): void {
  ocrDraft.set({ items: items.length ? items : [BLANK_ITEM] });
  if (recalculates) ocrDraft.set(totalsOfItems(ocrDraft.get()) ?? {}, 'items');
}

export const addOcrExtractedItemRow = (rows: readonly FormItem[] = [BLANK_ITEM]) =>
  setItems([...ocrDraft.get().items, ...rows], false);

export const removeOcrExtractedItemRow = (index: number) =>
  setItems(
    ocrDraft.get().items.filter((_, at) => at !== index),
    true,
  );

export function updateOcrExtractedItem(index: number, fields: Partial<FormItem>): void {
  const { items } = ocrDraft.get();
  const row = items[index];
  if (row) setItems(items.with(index, { ...row, ...fields }), 'qty' in fields || 'unitPrice' in fields);
}

export function onOcrSupplyOrVatInput(fields: { supply: number } | { vat: number }): void {
  ocrDraft.set(fields);
  const { supply, vat } = ocrDraft.get();
  if (supply + vat > 0) ocrDraft.set({ total: supply + vat }, 'items');
}

function applyAmount(total: number): void {
  const { supply, vat } = amountsWithin(total, ocrDraft.get());
  ocrDraft.set({ supply, vat, total });
  const [only, ...others] = ocrDraft.get().items;
  if (only && !others.length && !only.unitPrice) setItems([{ ...only, unitPrice: supply }], false);
}

function applyItem(name: string): void {
  const { items } = ocrDraft.get();
  const [only, ...others] = items;
  const isStandIn = only && !others.length && (!only.name.trim() || only.name.includes('자재·외주 매입'));
  setItems(isStandIn ? [{ ...only, name }] : [...items, { ...BLANK_ITEM, name, spec: '1식' }], false);
}

/** What the document says of one of its parties. */
function readOf(party: string): Partial<OcrForm> {
  const profile = studio.get().profiles.find(({ vendorName }) => vendorName === party);
  const { bizNumber = '', ceoName, address } = profile ?? {};
  return filled({ bizNo: formatBizNumber(bizNumber), ceoName, address });
}

export function applyOcrDetectedChip({ kind, value }: Pick<Chip, 'kind' | 'value'>): void {
  if (kind === 'vendor') {
    // Engines misread numbers: a touch on the name is no word of the user's on them.
    ocrDraft.set(readOf(value), FROM_DOCUMENT);
    ocrDraft.set({ vendorName: value });
    onOcrVendorInput(value, true);
    showToast(`🏢 매입거래처 상호가 [${value}](으)로 적용되었습니다!`, 'info');
  } else if (kind === 'bizno') {
    ocrDraft.set({ bizNo: value }, FROM_DOCUMENT);
    showToast(`🔢 사업자등록번호가 [${value}](으)로 적용되었습니다!`, 'info');
  } else if (kind === 'amount') {
    applyAmount(Number(value));
    showToast(`💰 총 매입 합계금액이 ${formatWon(Number(value))}으로 적용되었습니다!`, 'info');
  } else {
    applyItem(value);
    showToast(`📦 품목 [${value}]이(가) 명세표 품목란에 반영되었습니다!`, 'info');
  }
}

/** A notice of an issuer that sends them all the time, before or without a picture. */
export const applyQuickGiroIssuerPreset = command(
  'applyQuickGiroIssuerPreset',
  (issuer: string, category?: string): void => {
    setOcrDocMode('giro');
    ocrDraft.set({ vendorName: issuer });
    if (category) ocrDraft.set({ giroCategory: toGiroCategory(category) }, 'issuer');
    ocrDraft.autofill('preset', { dueDate: addDays(today(), 10) });
    showToast(`🏛️ 청구기관 [${issuer}] 프리셋이 적용되었습니다!`, 'info');
  },
);

/** The next of the parties that the document names. What was read for the one before isn't theirs. */
export const swapOcrDetectedCounterparty = command('swapOcrDetectedCounterparty', () => {
  const { profiles } = studio.get();
  if (profiles.length < 2) return showToast('전환할 다른 상호 후보가 감지되지 않았습니다.', 'info');
  const at = profiles.findIndex(({ vendorName }) => vendorName === ocrDraft.get().vendorName.trim());
  const { vendorName: name } = profiles[(at + 1) % profiles.length]!;
  const others = PARTY_FIELDS.filter((field) => ocrDraft.originOf(field) !== 'user');
  ocrDraft.set({ ...Object.fromEntries(others.map((field) => [field, ''])), ...readOf(name) }, FROM_DOCUMENT);
  ocrDraft.set({ vendorName: name });
  onOcrVendorInput(name, true);
  showToast(`🔄 거래처 상호가 [${name}]으로 전환되었습니다!`, 'info');
});

/**
 * Takes back what the text before has filled in, for the next one may be of another document. Where it names the same
 * party, the party's details stay: a model reads more of them than the text shows.
 */
function forgetText(next: string): void {
  const { vendorName } = ocrDraft.get();
  const isSameParty = vendorName && withoutSpaces(next).includes(withoutSpaces(vendorName));
  const fields = Object.keys(BLANK_DOCUMENT) as (keyof typeof BLANK_DOCUMENT)[];
  const stale = fields.filter(
    (field) =>
      ocrDraft.originOf(field) === FROM_DOCUMENT &&
      !(isSameParty && (field === 'vendorName' || PARTY_FIELDS.some((name) => name === field))),
  );
  forgetModeOfDocument();
  const blank = { ...BLANK_DOCUMENT, date: today() };
  ocrDraft.set(Object.fromEntries(stale.map((field) => [field, blank[field]])), 'initial');
}

export function readTextIntoForm(text: string): void {
  forgetText(text);
  ocrDraft.set({ rawText: text }, FROM_DOCUMENT);
  applyParsedOcrObjectToUI(parseKoreanReceiptText(text, readingContext()));
}

export const parseOcrRawTextManual = command('parseOcrRawTextManual', () => {
  const text = ocrDraft.get().rawText.trim();
  if (!text)
    return showToast('분석할 원본 텍스트가 없습니다. 텍스트를 붙여넣거나 사진을 선택해 주세요.', 'warn');
  readTextIntoForm(text);
  showToast('⚡ 텍스트에서 거래처·품목·금액을 다시 추출했습니다!', 'success');
});
