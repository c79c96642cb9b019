/** The party editor's fields, and what saving them writes. */

import { readClient, realBizType } from '../../books/party/client-record';
import { buildClientRecord, clientRecordsNamed } from '../../books/party/clients';
import { eventsCorrectedBy } from '../../books/party/corrected';
import {
  findClient,
  getNextErpPartyCode,
  getPartyMasterConfig,
  getVendorExtraMeta,
  impliedVatMode,
  ownVatMode,
  type PartyMasterConfig,
} from '../../books/party/master';
import {
  joinSpellings,
  listSpellings,
  markDetails,
  readMemoTags,
  type TaggedSettings,
  writeMemoTags,
} from '../../books/party/memo-tags';
import { partyRenamed, renamedEvents } from '../../books/party/rename';
import { isSameParty, resolveParty } from '../../books/party/vendors';
import { storedVatMode } from '../../books/rules/amounts';
import { bookForStatement } from '../../books/rules/books';
import { payWithLeftovers } from '../../books/rules/settlement/booking';
import type { LedgerSide } from '../../books/rules/types';
import { commitRows, removeRows, type SaveOutcome } from '../../core/data/rows';
import { state } from '../../core/state';

export interface PartyForm extends Omit<PartyMasterConfig, 'exists'> {
  /** The name that the editor opened with; empty for a new party. */
  formerName: string;
}

/**
 * `sideOfVoucher`: the name was typed into a voucher of that side. If nothing knows it yet, it names a new party, which
 * the firm deals with on that side.
 */
export function formForParty(party: string, sideOfVoucher?: LedgerSide): PartyForm {
  const { exists, ...config } = getPartyMasterConfig(party, sideOfVoucher);
  const { name } = config;
  const hasEvents = () =>
    state.events.some((event) => !event.is_deleted && event.client_name?.trim() === name);
  return {
    ...config,
    formerName: exists || !sideOfVoucher || hasEvents() ? name : '',
    code: config.code || getNextErpPartyCode(),
    bookName: config.bookName || name,
  };
}

/** Texts trimmed and defaults filled in. */
export function completePartyForm(typed: PartyForm): PartyForm {
  const form = Object.fromEntries(
    Object.entries(typed).map(([key, text]) => [key, text.trim()]),
  ) as unknown as PartyForm;
  return {
    ...form,
    code: form.code || getNextErpPartyCode(),
    bookName: !form.bookName || form.bookName === form.formerName ? form.name : form.bookName,
    // The editor opened with the credit book of the side that it supposed.
    ledgerBook: bookForStatement(form.ledgerBook, form.role === 'sales'),
    manager: form.manager || form.ceo,
  };
}

export const isRename = ({ formerName, name }: PartyForm) => Boolean(formerName) && formerName !== name;

/** Whether a party that takes this name becomes one with another party. */
export const isNameOfOther = (former: string, name: string) =>
  name !== former && !isSameParty(name, former) && resolveParty(name).exists;

/** Who merges two parties has said that they are one, whichever name is written from now on. */
function spellingsOf({ formerName, name, spellings }: PartyForm): string {
  const merged = isNameOfOther(formerName, name) && formerName;
  const others = merged ? [merged, ...listSpellings(getPartyMasterConfig(name).spellings)] : [];
  return joinSpellings([...listSpellings(spellings), ...others].filter((each) => each !== name));
}

/** For the history. */
const auditOfRename = ({ formerName, name }: PartyForm) =>
  `${isNameOfOther(formerName, name) ? '거래처 합치기' : '거래처명 변경'}: [${formerName}] → [${name}]`;

const hasOwnVatMode = ({ formerName, name }: PartyForm, typed: TypedFields) =>
  typed.has('vatCalc') || [formerName, name].some((party) => ownVatMode(party) !== undefined);

/** As long as nobody has chosen how prices are meant, the card's other fields tell: a business number puts the VAT on top. */
export const withImpliedVatMode = (form: PartyForm, typed: TypedFields): PartyForm =>
  hasOwnVatMode(form, typed) ? form : { ...form, vatCalc: impliedVatMode(form) };

type Card = Omit<PartyMasterConfig, 'exists' | 'name' | 'spellings'>;

/** Each field of a card, as the question before a merge names it. Those without a name lose nothing, or nothing of weight. */
const CARD_FIELDS: Record<keyof Card, string> = {
  bizNumber: '사업자등록번호',
  ceo: '대표자',
  manager: '담당자',
  phone: '전화',
  mobile: '핸드폰',
  fax: '팩스',
  email: '이메일',
  location: '주소',
  bizType: '업태',
  bizItem: '종목',
  vatCalc: '부가세',
  tradeMethod: '거래 방식',
  ledgerBook: '결제 장부',
  bankAccount: '계좌',
  workFolder: '작업 폴더',
  ...{ code: '', bookName: '', role: '', balanceReport: '', grade: '', memo: '', category: '', ofSite: '' },
  // The same as others under their former names.
  ...{ bizNo: '', address: '', phone1: '' },
};

export type TypedFields = ReadonlySet<string>;
const NOTHING_TYPED: TypedFields = new Set();

/** The fields of a party's card that somebody has filled. The others read as their defaults. */
function filledCard(party: string): Partial<Card> {
  const { exists: _exists, name, spellings: _spellings, ...card } = getPartyMasterConfig(party);
  const defaults = getPartyMasterConfig('', card.role === 'sales' ? 'sales' : 'purchase');
  const isFilled = (key: keyof Card) => {
    if (key === 'vatCalc') return ownVatMode(name) !== undefined;
    if (key === 'bizType') return Boolean(realBizType(card.bizType));
    return Boolean(card[key]) && (key === 'role' || card[key] !== defaults[key]);
  };
  const keys = (Object.keys(card) as (keyof Card)[]).filter(isFilled);
  return Object.fromEntries(keys.map((key) => [key, card[key]]));
}

const VAT_NAMES: Record<string, string> = { inclusive: '포함', exclusive: '별도', none: '없음' };
const lettersOf = (text: string) => text.replace(/[\s-]/g, '');

/** Where the cards of two parties that become one say different things: a line for each, with what is lost. */
export function differencesOfCards(
  former: string,
  name: string,
  typed: TypedFields = NOTHING_TYPED,
): string[] {
  const [gone, kept] = [filledCard(former), filledCard(name)];
  return (Object.keys(CARD_FIELDS) as (keyof typeof CARD_FIELDS)[]).flatMap((key) => {
    const [lost = '', held = ''] = [gone[key], kept[key]];
    // Whoever runs a firm is often the one to ask for, and stands in both fields.
    const isTwice = key === 'manager' && lost === gone.ceo && held === kept.ceo;
    if (
      !CARD_FIELDS[key] ||
      !lost ||
      !held ||
      lettersOf(lost) === lettersOf(held) ||
      isTwice ||
      typed.has(key)
    )
      return [];
    const [before, now] = key === 'vatCalc' ? [VAT_NAMES[lost], VAT_NAMES[held]] : [lost, held];
    return `• ${CARD_FIELDS[key]}: ${now} (없어짐: ${before})`;
  });
}

/**
 * Two parties become one, and the card under the name that stays holds: papers, mails and tax invoices go where they went.
 * The other one fills its gaps, and what was typed just now counts.
 */
function withCardOfNamesake(form: PartyForm, typed: TypedFields): PartyForm {
  if (!isRename(form) || !findClient(form.name)) return form;
  const kept = filledCard(form.name);
  const held = Object.entries(kept).filter(([key]) => !typed.has(key));
  const memos = [kept.memo, form.memo].filter((memo, index, all) => memo && all.indexOf(memo) === index);
  return { ...form, bookName: form.name, ...Object.fromEntries(held), memo: memos.join(' / ') };
}

/** The editor shows whom to ask for as the owner, too, as long as nobody has named one. */
const ownerOf = ({ formerName, name, ceo, manager }: PartyForm, typed: TypedFields): string =>
  ceo !== manager || typed.has('ceo') || [formerName, name].some((party) => getVendorExtraMeta(party).ceo)
    ? ceo
    : '';

export interface SavedParty {
  /** Live events that a rename moved. */
  movedCount: number;
  outcomes: Promise<SaveOutcome>[];
}

/** Stores a completed form. Renaming a party to the name of another one merges the two. */
export function saveParty(completed: PartyForm, typed = NOTHING_TYPED): SavedParty {
  const form = withCardOfNamesake(completed, typed);
  const { name, formerName, role, code, bookName, tradeMethod, ledgerBook, bankAccount, balanceReport } =
    form;
  const stored = findClient(formerName) ?? findClient(name);
  const { ofSite = '' } = readMemoTags(readClient(stored).memo);
  // All of them: the card keeps no other.
  const tagged: Required<TaggedSettings> = {
    ...{ code, bookName, role, tradeMethod, ledgerBook, bankAccount, balanceReport, ofSite },
    spellings: spellingsOf(form),
    vatCalc: hasOwnVatMode(form, typed) ? storedVatMode(form.vatCalc) : '',
    ...{ ceo: ownerOf(form, typed), bizItem: form.bizItem, mobile: form.mobile, fax: form.fax },
    category: form.bizType,
  };
  const memo = writeMemoTags(tagged, role, form.memo);
  const cards = [findClient(name), stored].map(readClient);
  const ownGrade = cards.find(({ grade }) => grade !== 'partner' && grade !== 'normal')?.grade ?? 'normal';
  // What the form doesn't show stays, from whichever card has it.
  const known = cards.toReversed().flatMap((card) => Object.entries(card).filter(([, value]) => value));
  const record = buildClientRecord(
    {
      ...Object.fromEntries(known),
      name,
      manager: form.manager,
      grade: role === 'purchase' ? 'partner' : ownGrade,
      phone: form.phone || form.mobile,
      bizNumber: form.bizNumber,
      email: form.email,
      bizType: form.bizType,
      location: form.location,
      // Who has saved the form has read the address there. A rename alone says nothing of it.
      memo: typed === NOTHING_TYPED ? memo : markDetails(memo, ['location'], false),
    },
    stored,
  );
  const moved = isRename(form) ? renamedEvents(formerName, name) : [];
  const corrected = eventsCorrectedBy(
    readClient(record),
    formerName || name,
    isRename(form) ? moved : undefined,
  );
  const events = [...new Map([...moved, ...corrected].map((event) => [event.id, event])).values()];
  const duplicates = [...new Set([formerName || name, name])]
    .flatMap(clientRecordsNamed)
    .filter(({ id }) => id !== record.id);
  const outcomes = [
    commitRows(
      { cal_clients: [record], cal_events: events },
      { audit: isRename(form) ? auditOfRename(form) : undefined },
    ),
    removeRows(
      'cal_clients',
      duplicates.map(({ id }) => id),
    ),
  ];
  const settled = moved.length ? payWithLeftovers(name) : [];
  if (settled.length) outcomes.push(commitRows({ cal_events: settled }));

  if (isRename(form)) partyRenamed.emit({ former: formerName, name });
  return { movedCount: moved.filter((event) => !event.is_deleted).length, outcomes };
}
