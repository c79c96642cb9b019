/** The party editor's fields, and what saving them writes. */

import { readClient } from '../../books/party/client-record';
import { buildClientRecord, clientRecordsNamed } from '../../books/party/clients';
import { eventsCorrectedBy } from '../../books/party/corrected';
import {
  DEFAULT_CATEGORY,
  DEFAULT_SALES_CATEGORY,
  findClient,
  getNextErpPartyCode,
  getPartyMasterConfig,
  type PartyMasterConfig,
  realBizType,
} from '../../books/party/master';
import { joinSpellings, listSpellings, writeMemoTags } from '../../books/party/memo-tags';
import { partyRenamed, renamedEvents } from '../../books/party/rename';
import { removeVendorMeta, setVendorExtraMeta } from '../../books/party/vendor-meta';
import { isSameParty, resolveParty } from '../../books/party/vendors';
import { storedVatMode } from '../../books/rules/amounts';
import { bookForStatement } from '../../books/rules/books';
import { payWithLeftovers } from '../../books/rules/settlement/booking';
import type { LedgerSide } from '../../books/rules/types';
import { commitRows, removeRows, type SaveOutcome } from '../../core/data/rows';
import { state } from '../../core/state';

export interface PartyForm extends Omit<PartyMasterConfig, 'exists' | 'phone'> {
  /** The name that the editor opened with; empty for a new party. */
  formerName: string;
}

/**
 * `sideOfVoucher`: the name was typed into a voucher of that side. If nothing knows it yet, it names a new party, which
 * the firm deals with on that side.
 */
export function formForParty(party: string, sideOfVoucher?: LedgerSide): PartyForm {
  const { exists, phone: _phone, ...config } = getPartyMasterConfig(party, sideOfVoucher);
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

/**
 * The other party's card is removed when two become one, so it fills whatever the edited one has left empty or at its
 * default. Often the edited one is only a second spelling that somebody once typed.
 */
function withCardOfNamesake(form: PartyForm): PartyForm {
  if (!isRename(form) || !findClient(form.name)) return form;
  const { exists: _exists, phone: _phone, role: _role, ...card } = getPartyMasterConfig(form.name);
  const defaults: Partial<PartyForm> = {
    ...getPartyMasterConfig('', form.role === 'sales' ? 'sales' : 'purchase'),
    code: getPartyMasterConfig(form.formerName).code ? '' : form.code,
    bookName: form.name,
    bizType: realBizType(form.bizType) ? '' : form.bizType,
  };
  const gaps = (Object.keys(card) as (keyof typeof card)[]).filter(
    (key) => card[key] && (!form[key] || form[key] === defaults[key]),
  );
  return { ...form, ...Object.fromEntries(gaps.map((key) => [key, card[key]])) };
}

export interface SavedParty {
  /** Live events that a rename moved. */
  movedCount: number;
  /** False when localStorage refused this device's copy of the settings. */
  hasSavedSettings: boolean;
  outcomes: Promise<SaveOutcome>[];
}

/** Stores a completed form. Renaming a party to the name of another one merges the two. */
export function saveParty(completed: PartyForm): SavedParty {
  const form = withCardOfNamesake(completed);
  const {
    name,
    formerName,
    role,
    code,
    bookName,
    vatCalc,
    tradeMethod,
    ledgerBook,
    bankAccount,
    balanceReport,
  } = form;
  const tagged = {
    ...{ code, bookName, role, tradeMethod, ledgerBook, bankAccount, balanceReport },
    spellings: spellingsOf(form),
    vatCalc: storedVatMode(vatCalc),
  };
  const stored = findClient(formerName) ?? findClient(name);
  const cards = [stored, findClient(name)].map(readClient);
  const ownGrade = cards.find(({ grade }) => grade !== 'partner' && grade !== 'normal')?.grade ?? 'normal';
  const record = buildClientRecord(
    {
      name,
      manager: form.manager,
      grade: role === 'purchase' ? 'partner' : ownGrade,
      phone: form.phone1 || form.mobile,
      bizNumber: form.bizNo,
      email: form.email,
      bizType: form.bizType,
      location: form.address,
      workFolder: cards.find(({ workFolder }) => workFolder)?.workFolder,
      memo: writeMemoTags({ ...tagged, category: form.bizType }, role, form.memo),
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

  // Each write stores the whole map, so the second one's result covers the first.
  if (isRename(form)) removeVendorMeta([formerName]);
  const hasSavedSettings = setVendorExtraMeta(name, {
    ...tagged,
    category: form.bizType || (role === 'sales' ? DEFAULT_SALES_CATEGORY : DEFAULT_CATEGORY),
    ceo: form.ceo,
    bizItem: form.bizItem,
    phone1: form.phone1,
    mobile: form.mobile,
    fax: form.fax,
    userMemo: form.memo,
  });
  if (isRename(form)) partyRenamed.emit({ former: formerName, name });
  return { movedCount: moved.filter((event) => !event.is_deleted).length, hasSavedSettings, outcomes };
}
