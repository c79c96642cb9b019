/** What is done to one document of the list, or to several at once. */

import { customerViewOf } from '../../books/customer-view';
import { noteForCustomer } from '../../books/documents/customer-note';
import {
  combineDocuments,
  DEFAULT_SPEC,
  type DocumentLine,
  linesOnPaper,
} from '../../books/documents/totals';
import { partyDetails } from '../../books/party/client-record';
import { type DocType, docTypeName } from '../../books/quotes/document';
import { priceEventDocument } from '../../books/quotes/event-quote';
import { buildQuoteShareText, settledOf } from '../../books/quotes/share-text';
import { sumOf } from '../../books/rules/amounts';
import { isUnpricedAgain } from '../../books/rules/classify';
import { invoiceToCorrect } from '../../books/rules/issued-papers';
import { holderOfProof, settledAs } from '../../books/rules/ledger/details';
import { collectionOf, getEventLedgerNums, isPlanned } from '../../books/rules/ledger/event-figures';
import { setPaymentByHand } from '../../books/rules/settlement/booking';
import { provesPayment } from '../../books/rules/settlement/payment';
import { auditOfMark } from '../../books/rules/settlement/replaced-payment';
import { mayStore } from '../../books/visibility';
import { callCommand, command } from '../../core/command';
import { getEventQuoteData } from '../../core/data/quote-data';
import { changeRows, commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { rowsOfAddressee } from '../../papers/addressee';
import { offersPrice } from '../../papers/price';
import { renderPrintableQuoteWindow } from '../../papers/print';
import { confirmPresent, copyWithFeedback, whenStill } from '../../ui';
import { recipientOf } from './client';
import {
  type ListedDocument,
  type ListTab,
  listedDocuments,
  listSelection,
  listView,
  selectedDocuments,
} from './documents';
import { studioDraft } from './draft';
import { findLiveEvent } from './form-of';
import { mayUseStudio, studioCommand } from './rights';
import { buildTaxInvoiceText, pricedForInvoice } from './tax-text';

/**
 * Ticks rows of the document list and acts on them: one row can have its tax invoice marked or its
 * invoice data copied, several can be printed, copied or settled together. Both combined outputs
 * take the same path: combinedTargets picks the rows, targetsOfOneClient narrows them to one
 * client, combine merges their lines under a labeller, and the result goes to paper or clipboard.
 * Ticks live in listSelection and the chosen tab in listView. Ticks and jobs may change while a
 * question is open, so rows are worked out again after the answer.
 */
export const switchQsmTab = command('switchQsmTab', (tab?: ListTab): void =>
  listView.patch({ tab: tab || 'all' }),
);

/**
 * Works on a copy of the stored set, so the store is given a new object instead of one changed
 * behind its back. Ids that aren't passed keep their state: with a and b ticked, select(['b',
 * 'c'], false) leaves a.
 */
function select(ids: readonly string[], isTicked: boolean): void {
  const selection = new Set(listSelection.get());
  for (const id of ids) selection[isTicked ? 'add' : 'delete'](id);
  listSelection.set(selection);
}

command('toggleQsmRowSelect', (id: string, isTicked: boolean) => select([id], isTicked));

// Covers the rows that are listed at the moment of the click. Ticks on rows outside the present
// list survive both ticking and clearing.
command('toggleQsmSelectAll', (isTicked: boolean) =>
  select(
    listedDocuments().map(({ id }) => id),
    isTicked,
  ),
);

const HAS_SLIP =
  '💳 카드전표나 현금영수증이 이미 증빙입니다. 세금계산서를 또 발행하면 부가세가 두 번 신고됩니다.';

export const toggleQsmEventTaxStatus = command('toggleQsmEventTaxStatus', async (id: string) => {
  // The command flips whatever status it finds, so a retry after the PIN could undo a change made
  // meanwhile. That is why the retry is handed over with a function that reads the status afresh.
  const taxStatus = () => findLiveEvent(id)?.tax_invoice_status;
  if (!mayUseStudio(whenStill(taxStatus, () => toggleQsmEventTaxStatus(id)))) return;
  const event = findLiveEvent(id);
  if (!event || !mayStore(event)) return;
  // One field holds both the proof of payment and the state of the invoice. Flipping it would
  // overwrite the proof, so the command stops here.
  if (provesPayment(event.tax_invoice_status)) return showToast(HAS_SLIP, 'warn');
  // The flip below writes to this event alone. Where another event holds the proof, or there is an
  // invoice to correct, the other command takes over with the same id.
  if (invoiceToCorrect(event) || holderOfProof(event) !== event)
    return callCommand('togglePurchaseStatementTaxStatus', id);
  // Anything but 'issued' counts as not issued: a missing status becomes 'issued' on the first
  // click and 'unissued' on the second.
  const wasIssued = event.tax_invoice_status === 'issued';
  await toastWhenSaved(
    changeRows('cal_events', id, { tax_invoice_status: wasIssued ? 'unissued' : 'issued' }),
    wasIssued ? '⏳ 세금계산서 미발행 상태로 변경되었습니다.' : '🧾 세금계산서 발행완료로 표시되었습니다!',
    'info',
  );
});

export const copyEventTaxInvoiceFromQsm = studioCommand('copyEventTaxInvoiceFromQsm', async (id: string) => {
  const event = findLiveEvent(id);
  if (!event) return;
  const text = buildTaxInvoiceText(
    recipientOf(event),
    ['거래일자', event.start_date || '-'],
    ['품목/건명', customerViewOf(event).title || '-'],
    pricedForInvoice(event, priceEventDocument(event)),
  );
  await copyWithFeedback(text, {
    toast: `🏛️ [${event.client_name || event.title}] 홈택스 세금계산서 발행 정보가 복사되었습니다!`,
  });
  // Here the slip only warns, after the copy. The toggle refuses in the same case because it would
  // store a status.
  if (provesPayment(event.tax_invoice_status)) showToast(HAS_SLIP, 'warn');
});

/** The selection, else all listed work that isn't only planned and has kept its price; earliest first. A payment is no line of a statement. */
function combinedTargets(): ListedDocument[] {
  // Ticked rows skip the check for planned and unpriced work, since the user chose them. Vouchers
  // are dropped afterwards in both cases, so ticking nothing but vouchers gives an empty result,
  // not the whole list. The filter also makes a new array, which lets sort work without reordering
  // the selection.
  const selected = selectedDocuments();
  return (
    selected.length
      ? selected
      : listedDocuments().filter(({ event }) => !isPlanned(event) && !isUnpricedAgain(event))
  )
    .filter(({ isVoucher }) => !isVoucher)
    .sort((a, b) => a.date.localeCompare(b.date));
}

/** Those of one client, whom the user names where there are several. */
async function targetsOfOneClient(paper: string): Promise<{ client: string; targets: ListedDocument[] }> {
  const { client = '' } =
    (await rowsOfAddressee(() => combinedTargets().map(({ event }) => event), paper)) ?? {};
  // Asks for the rows again, as they may have changed during the question. Without a client the
  // result must be empty: comparing with '' would otherwise gather the jobs whose client name is
  // blank.
  const targets = client ? combinedTargets() : [];
  return { client, targets: targets.filter(({ event }) => event.client_name?.trim() === client) };
}

type Texts = Pick<DocumentLine, 'name' | 'spec' | 'note'>;
/** `item` is missing for a document without items; `day` is its "MM-DD". */
type Labeller = (listed: ListedDocument, day: string, item?: Partial<Texts>) => Texts;

function combine(targets: readonly ListedDocument[], label: Labeller) {
  return combineDocuments(
    targets.map((listed) => {
      const { items } = getEventQuoteData(listed.event);
      const day = listed.date.slice(5);
      // There may be more lines than items. With two items and three lines, the third finds no
      // item and keeps its own name and spec. With no items at all, the labeller gets undefined
      // and words the document as a whole.
      return {
        ...listed.priced,
        lines: linesOnPaper(listed.priced).map((line, at) => {
          // Behind the items stands what leads from their prices to the agreed one.
          const item = items.length ? (items[at] ?? { name: line.name, spec: line.spec }) : undefined;
          // The label is spread last, so it replaces name, spec and note, while the line's other
          // fields stay as they were priced.
          return { ...line, ...label(listed, day, item) };
        }),
      };
    }),
  );
}

function paidNote(event: CalendarEvent): string {
  const { status, closings } = getEventLedgerNums(event);
  return status === 'paid' ? settledAs(closings, '완납') : '';
}

/**
 * Empty texts fall through to the next choice. An item without spec or note, dated 05-03, gets
 * "05-03 작업" as its spec and "05-03" as its note. Whether the job is paid is noted only for a
 * document without items.
 */
const paperLabel: Labeller = ({ event }, day, item) =>
  item
    ? {
        name: item.name || customerViewOf(event).title,
        spec: item.spec || (day ? `${day} 작업` : DEFAULT_SPEC),
        note: noteForCustomer(item.note) || day,
      }
    : {
        name: customerViewOf(event).title,
        spec: day ? `${day} 시공/내역` : DEFAULT_SPEC,
        note: paidNote(event),
      };

/**
 * The day goes in front of the name, as in "[05-03] ", and is left out together with its brackets
 * when there is no date.
 */
const messageLabel: Labeller = ({ event }, day, item) => ({
  name: (day && `[${day}] `) + (item?.name || customerViewOf(event).title),
  spec: item?.spec || DEFAULT_SPEC,
  note: item?.note ?? '',
});

export const printConsolidatedFromQsm = studioCommand(
  'printConsolidatedFromQsm',
  async (docType: DocType = 'statement') => {
    // Checked before the client is asked for, so nobody answers a question about an empty list.
    if (!combinedTargets().length) return showToast('발행할 내역을 체크박스로 선택해 주세요.', 'warn');
    const { client, targets } = await targetsOfOneClient(docTypeName(docType));
    const [first] = targets;
    if (!first) return;
    // Rows run from earliest to latest, so the first and the last give the period in the memo.
    // Title, date and memo stand behind the spreads and win over fields of the same name.
    const request = {
      client,
      ...partyDetails(recipientOf(first.event, client)),
      ...combine(targets, paperLabel),
      title: `${client} 합산 ${docTypeName(docType)} (${targets.length}건 통합)`.trim(),
      dateStr: today(),
      memo: `총 ${targets.length}건의 거래·시공 내역 합산 (${first.date} ~ ${targets.at(-1)!.date})`,
      theme: studioDraft.get().theme,
      docType,
    };
    await renderPrintableQuoteWindow(
      request,
      targets.map(({ event }) => event),
    );
  },
);

export const copyConsolidatedFromQsmKakao = studioCommand('copyConsolidatedFromQsmKakao', async () => {
  if (!combinedTargets().length) return showToast('복사할 내역을 선택해 주세요.', 'warn');
  const { client, targets } = await targetsOfOneClient('합산 내역서');
  if (!targets.length) return;
  const title = `${client} 합산 거래명세 및 견적 안내 (총 ${targets.length}건)`.trim();
  const settled = settledOf(...targets.map(({ event }) => event));
  const request = { ...combine(targets, messageLabel), title, client, ...settled };
  // Awaited before the copy: a refusal here leaves the clipboard untouched.
  if (!(await offersPrice(request))) return;
  await copyWithFeedback(buildQuoteShareText(request), {
    toast: `💬 선택한 ${targets.length}건의 합산 내역서가 복사되었습니다! (카톡 Ctrl+V)`,
  });
});

export const settleSelectedFromQsm = studioCommand('settleSelectedFromQsm', async () => {
  // No fallback to the whole list here: payments are booked only for rows that were ticked.
  const targets = selectedDocuments().filter(({ isVoucher }) => !isVoucher);
  if (!targets.length) return showToast('일괄 완납 처리할 내역을 먼저 체크해 주세요.', 'warn');
  // A single row that may not be stored stops the whole batch, so it is never booked in part.
  if (!targets.every(({ event }) => mayStore(event))) return;
  // A job that is paid already keeps the day of its payment.
  const openJobs = () =>
    targets
      .flatMap(({ id }) => findLiveEvent(id) ?? [])
      .filter((event) => getEventLedgerNums(event).status !== 'paid');
  if (!openJobs().length) return showToast('선택한 내역은 이미 모두 수금완료 상태입니다.', 'info');
  // A function, so the question can be worded again from the jobs still open; it gives '' once
  // none is left. Names are trimmed before counting, and jobs without a client name count together
  // as one client.
  const text = () => {
    const jobs = openJobs();
    const sum = formatWon(sumOf(jobs, (event) => collectionOf(event).rest));
    const clients = new Set(jobs.map(({ client_name }) => client_name?.trim())).size;
    const facts = clients > 1 ? `거래처 ${clients}곳 · 총 ${sum}` : `총 ${sum}`;
    return jobs.length
      ? `선택한 ${jobs.length}건의 미수금 (${facts})을 오늘 날짜로 모두 수금완료 처리할까요?`
      : '';
  };
  if (!(await confirmPresent(text, { confirmLabel: '일괄 완납' }))) return;
  // Read once more after the answer, so a job paid while the question stood open isn't booked
  // again. The toast counts these ids, not the ticks.
  const openIds = openJobs().map(({ id }) => id);
  await toastWhenSaved(
    commitRows({ cal_events: setPaymentByHand(openIds, 'paid') }, { audit: auditOfMark }),
    `✅ 선택한 ${openIds.length}건이 일괄 수금완료(완납) 처리되었습니다!`,
  );
});
