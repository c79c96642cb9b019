/** What the batch mail modal works on. Each opening has a state of its own, which a running send keeps using. */

import { onPartyRenamed } from '../../books/party/rename';
import { buildAllEnrichedPsmStatements } from '../../books/rules/ledger/ledgers';
import { command } from '../../core/command';
import { holds } from '../../core/user/desk';
import { requireFinance } from '../../core/user/rights';
import { detectEmailTypo } from '../../core/values/emails';
import { ledgerView } from '../../ledger/view-state';
import { MANAGER_ID } from '../../statements/state';
import { createDraft, type Draft, isModalOpen, type Observable, observable, showModal } from '../../ui';
import { type AccountForm, canSendPdfMail, isConfigured, loadBatchSmtpConfig } from '../mail/account';
import { cardEmailOf, hasAddress, saveVendorEmailToCrm, storedEmailOf, takeBackEmail } from '../mail/address';
import { DEFAULT_DOC_TYPE, isPaymentRequest } from '../mail/documents';
import {
  ALL_MONTHS,
  figuresByParty,
  type PartyFigures,
  periodOf,
  type StatementOrder,
} from '../mail/figures';
import type { StatementMailTemplate } from '../mail/letter';
import { loadBatchEmailTemplate } from '../mail/template';
import { listMonths, managerMonthIn } from '../months';

export const BATCH_MODAL = 'psm-batch-email-modal';

export interface SendStatus {
  type: 'ok' | 'err' | 'wait';
  text: string;
  detail?: string;
}

export interface BatchSession {
  view: Observable<BatchState>;
  account: Draft<AccountForm>;
  template: Draft<StatementMailTemplate>;
  /** Parties whose typed address isn't in the client list yet. Saved again later, it would undo a correction. */
  unsavedEmails: Set<string>;
  /** What was saved from here, and what the party's card said before: it may have been typed into the wrong row. */
  savedEmails: Map<string, { typed: string; former: string }>;
}

export const batchSession = observable<BatchSession | undefined>(undefined);
holds([batchSession.keep]);

/** An address that was typed for a party would else make a second one when it is saved. */
onPartyRenamed((former, name) => {
  const session = batchSession.get();
  if (!session) return;
  const { view, unsavedEmails, savedEmails } = session;
  const present = (party: string) => (party === former ? name : party);
  const { selectedVendors, vendorEmails } = view.get();
  if (unsavedEmails.delete(former)) unsavedEmails.add(name);
  const saved = savedEmails.get(former);
  if (saved) savedEmails.set(name, saved);
  view.patch({
    selectedVendors: new Set([...selectedVendors].map(present)),
    vendorEmails: new Map(Array.from(vendorEmails, ([party, email]) => [present(party), email])),
  });
});

export type BatchState = ReturnType<typeof newState>;

function newState(party: string, month: string, isAccountShown: boolean) {
  const { psmActiveLedgerMode, psmSelectedVendor } = ledgerView.get();
  // What the statement manager was left at is no choice that anybody sees.
  const side = isModalOpen(MANAGER_ID) ? psmActiveLedgerMode : 'sales';
  const months = listMonths(buildAllEnrichedPsmStatements(side === 'sales'));
  return {
    side,
    currentParty: psmSelectedVendor.trim(),
    ym: months.find(({ ym }) => ym === month)?.ym ?? managerMonthIn(months) ?? months[0]?.ym ?? ALL_MONTHS,
    docType: DEFAULT_DOC_TYPE,
    unpaidOnly: false,
    includeCarryOnly: true,
    search: '',
    isAccountShown,
    selectedVendors: new Set(party ? [party] : []) as ReadonlySet<string>,
    /** Only what was typed here and isn't in the client list. */
    vendorEmails: new Map() as ReadonlyMap<string, string>,
    vendorStatus: new Map() as ReadonlyMap<string, SendStatus>,
    isSending: false,
    cancelRequested: false,
    progress: undefined as { text: string; percent: number } | undefined,
  };
}

function newSession(party: string, month: string): BatchSession {
  const account = loadBatchSmtpConfig();
  // A browser keeps no password, so there the form would always stand before the parties.
  const isAccountShown = canSendPdfMail() && !isConfigured(account);
  const view = newState(party, month, isAccountShown);
  return {
    account: createDraft({ ...account, port: String(account.port) }),
    template: createDraft(loadBatchEmailTemplate(view.side)),
    unsavedEmails: new Set(),
    savedEmails: new Map(),
    view: observable(view),
  };
}

/** With the party already ticked, for whom the papers of the month are. */
export const openPsmBatchEmailModal = command('openPsmBatchEmailModal', (party = '', month = ''): void => {
  if (!requireFinance('', () => openPsmBatchEmailModal(party, month))) return;
  // A running send stays in sight: a fresh list would invite sending to the same parties again.
  const isBusy = isModalOpen(BATCH_MODAL) && batchSession.get()?.view.get().isSending;
  if (!isBusy) batchSession.set(newSession(party, month));
  showModal(BATCH_MODAL);
});

/** The largest first. */
export const listParties = (view: BatchState): PartyFigures[] =>
  figuresByParty(view.side, periodOf(view.ym), view.unpaidOnly)
    .filter(({ count }) => count > 0 || view.includeCarryOnly)
    .filter(({ requested }) => requested > 0 || !isPaymentRequest(view.docType, view.side))
    .sort((a, b) => b.total + b.carried - (a.total + a.carried));

export const emailOf = (view: BatchState, party: string) =>
  view.vendorEmails.get(party) ?? storedEmailOf(party);

/** In the list's order, whatever the search hides. */
export const tickedRecipients = (view: BatchState) =>
  listParties(view)
    .filter(({ name }) => view.selectedVendors.has(name))
    .map(({ name }) => ({ name, email: emailOf(view, name).trim() }));

export const orderFor = ({ side, docType, ym, unpaidOnly }: BatchState, party: string): StatementOrder => ({
  party,
  side,
  docType,
  period: periodOf(ym),
  unpaidOnly,
});

/** After a change of the period or a filter, only parties that are still listed stay ticked. */
export function narrowBatch({ view }: BatchSession, fields: Partial<BatchState>): void {
  view.patch({ ...fields, vendorStatus: new Map() });
  view.patch({ selectedVendors: new Set(tickedRecipients(view.get()).map(({ name }) => name)) });
}

export function typeEmail({ view, unsavedEmails }: BatchSession, party: string, text: string): void {
  unsavedEmails.add(party);
  view.patch({ vendorEmails: new Map(view.get().vendorEmails).set(party, text) });
}

/** A mistyped address stays off the card until the user insists on it. One that has been typed here and removed again leaves it. */
export function saveTypedEmail(
  { view, unsavedEmails, savedEmails }: BatchSession,
  party: string,
  isMeant: boolean = false,
): void {
  const { side, vendorEmails } = view.get();
  const typed = emailOf(view.get(), party).trim();
  if (!unsavedEmails.has(party)) return;
  const saved = savedEmails.get(party);
  if (hasAddress(typed) && (isMeant || !detectEmailTypo(typed))) {
    unsavedEmails.delete(party);
    const present = cardEmailOf(party);
    savedEmails.set(party, { typed, former: saved?.typed === present ? saved.former : present });
    void saveVendorEmailToCrm(party, typed, side);
  } else if (saved) {
    savedEmails.delete(party);
    void takeBackEmail(party, saved.typed, saved.former);
  }
  // What the client's card says now is followed there when a colleague corrects it.
  if (storedEmailOf(party) === typed)
    view.patch({ vendorEmails: new Map([...vendorEmails].filter(([name]) => name !== party)) });
}

/** However the modal was closed, no further mail starts. A field that had the focus gets no blur event. */
export function endBatchSession(): void {
  const session = batchSession.get();
  if (!session) return;
  session.view.patch({ cancelRequested: true });
  for (const party of session.unsavedEmails) saveTypedEmail(session, party);
  batchSession.set(undefined);
}
