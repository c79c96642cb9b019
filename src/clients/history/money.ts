/** What is done with one client's sales. Each command needs the finance right. */

import { findDirectoryEntry } from '../../books/party/directory';
import { partyNameNow } from '../../books/party/rename';
import { type DocType, docTypeName } from '../../books/quotes/document';
import { invoicesToCorrect } from '../../books/rules/issued-papers';
import { turnoverOf } from '../../books/rules/ledger/details';
import { getEventLedgerNums, isPlanned } from '../../books/rules/ledger/event-figures';
import { getPartyLedger, oldDebtOf } from '../../books/rules/ledger/ledgers';
import { withoutReductions } from '../../books/rules/reductions';
import { openUntilToday, settleParty } from '../../books/rules/settlement/booking';
import { auditOfMark } from '../../books/rules/settlement/replaced-payment';
import { mayStore } from '../../books/visibility';
import { command } from '../../core/command';
import { commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { sumToSettle } from '../../ledger/row-actions';
import { rowsOfAddressee } from '../../papers/addressee';
import { openEventQuotePrintById } from '../../papers/event-outputs';
import { renderPrintableQuoteWindow } from '../../papers/print';
import { confirmPresent, copyWithFeedback } from '../../ui';
import {
  combineEvents,
  eventsOfClient,
  hasLines,
  isCustomerWork,
  isReadyFor,
  newestFirst,
} from '../combined-document';
import { TAX_COPY_PURPOSE } from '../tax-request';
import { clientStatementText, clientTaxText } from '../texts';
import { historyView } from './view';

/** Oldest first, with what was taken off. Nobody is asked to pay for work that is planned for later days. */
const salesOf = (client: string) =>
  eventsOfClient(client)
    .filter((event) => !isPlanned(event) && getEventLedgerNums(event).revenue !== 0)
    .sort((a, b) => newestFirst(b, a));

/**
 * These are ledger rows and not events, with reductions taken out by withoutReductions. A negative
 * turnover stays in, since the test is for a difference from 0.
 */
const salesToInvoice = (client: string) =>
  withoutReductions(getPartyLedger(client, true)).filter(
    (row) => !isPlanned(row.rawEvent) && turnoverOf(row) !== 0,
  );

/** Work of later days is on no paper about the whole client, but in the list with one of its own. */
const hintOfPlanned = (client: string) =>
  eventsOfClient(client).some((event) => isCustomerWork(event) && isPlanned(event))
    ? ' 예정된 작업은 아래 목록에서 그 작업의 [거래명세서]를 누르시면 미리 나옵니다.'
    : '';

/**
 * The second argument of requireFinance repeats the command with the same client. The party's
 * name, its open rows and the question are functions, so each use reads the books anew; rows may
 * change, or the party be renamed, while the question is on the screen.
 */
export const settleAllClientUnpaid = command('settleAllClientUnpaid', async (client: string) => {
  if (!requireFinance('미수금 일괄 완납 처리', () => settleAllClientUnpaid(client)) || !client) return;
  const party = () => partyNameNow(client);
  const open = () => openUntilToday(party(), true);
  if (!open().length) return showToast('정산할 미수금 내역이 없습니다.');
  // One row that may not be stored stops the whole settlement, so a party isn't settled in part.
  if (!open().every(({ rawEvent }) => mayStore(rawEvent))) return;
  // The question is put together from the rows open at that time and turns into an empty text once
  // none are left.
  const text = () =>
    open().length
      ? `[${party()}] 미수금 ${open().length}건 (${sumToSettle(party(), true)})을 오늘 날짜로 모두 수금완료 처리할까요?`
      : '';
  if (!(await confirmPresent(text, { confirmLabel: '일괄 완납' }))) return;
  // The count is taken before the rows are committed. Read afterwards, open() would no longer hold
  // the rows just settled, and the message would tell a wrong number.
  const { length } = open();
  await toastWhenSaved(
    commitRows({ cal_events: settleParty(party(), true) }, { audit: auditOfMark }),
    `✅ [${party()}] 미수금 ${length}건이 일괄 전액 완납 처리되었습니다!`,
  );
});

/**
 * The text is made from the sales up to today, oldest first, together with the directory entry. If
 * there are neither sales nor an old debt, the message may add where a planned job's own statement
 * is found.
 */
export const copyClientStatementForKakao = command('copyClientStatementForKakao', async (client: string) => {
  if (!requireFinance('거래명세 및 정산 내역 카톡 복사', () => copyClientStatementForKakao(client))) return;
  const sales = salesOf(client);
  // A client may owe nothing but a balance from earlier books.
  if (!sales.length && !oldDebtOf(client))
    return showToast(`복사할 금액 내역이 없습니다.${hintOfPlanned(client)}`, 'warn');
  await copyWithFeedback(clientStatementText(client, sales, findDirectoryEntry(client)), {
    toast: `💬 [${client}] 거래명세 및 미수금 안내문이 복사되었습니다! (카톡 Ctrl+V)`,
  });
});

export const copyClientTaxInvoiceInfo = command('copyClientTaxInvoiceInfo', async (name: string = '') => {
  if (!requireFinance(TAX_COPY_PURPOSE, () => copyClientTaxInvoiceInfo(name))) return;
  // A caller may name the client; the menu of the history names none and gets the one on display.
  // The retry above passes the name as it came, so an empty one is looked up again then.
  const client = (name || historyView.get().client).trim();
  if (!client) return showToast('🏢 세금계산서 발행정보를 복사할 거래처를 먼저 선택해 주세요.', 'warn');
  // There is no stop for a client without sales to invoice: the text is still copied, with the
  // directory entry and the invoices to correct.
  await copyWithFeedback(
    clientTaxText(client, salesToInvoice(client), findDirectoryEntry(client), invoicesToCorrect(client)),
    {
      toast: `📋 [${client}] 세금계산서 발행정보가 복사되었습니다! (홈택스·세무사 카톡 전달용)`,
    },
  );
});

/**
 * The candidates are narrowed to one addressee, and their lines are joined into one paper. For a
 * statement, isReadyFor keeps planned and unpriced work out; a quote accepts both.
 */
export const openClientLedgerQuotePrint = command(
  'openClientLedgerQuotePrint',
  async (docType: DocType = 'quote'): Promise<void> => {
    if (!requireFinance('거래처 견적서·거래명세서 발행', () => openClientLedgerQuotePrint(docType))) return;
    const name = docTypeName(docType);
    const { client: shown } = historyView.get();
    const isReady = isReadyFor(docType);
    const isWork = (event: CalendarEvent) => !event.is_deleted && isCustomerWork(event) && isReady(event);
    // With no client chosen, the events of all clients are candidates, and rowsOfAddressee settles
    // whose paper it will be. It is given the function and not a list, so it can read the rows
    // again.
    const works = () => (shown ? eventsOfClient(shown) : state.events).filter(isWork);
    if (!works().length)
      return showToast(`${name}를 발행할 거래처 내역이 없습니다.${shown && hintOfPlanned(shown)}`, 'warn');
    const chosen = await rowsOfAddressee(works, name, shown);
    if (!chosen) return;
    const { client } = chosen;
    // The order decides more than the lines: combineEvents takes each client detail from the first
    // event that has it, so the newest event's phone or address goes before an older one.
    const events = chosen.rows.sort(newestFirst);
    // With no line among them there is nothing to combine, so the newest event opens alone in the
    // chosen document type.
    if (!events.some(hasLines)) return openEventQuotePrintById(events[0]!.id, null, docType);
    const title = `${client} 통합 ${name}`;
    // Title, client and type stand after the spread, so they replace any values of the same name
    // that came from the combined events.
    const request = { ...combineEvents(events), title, client, docType };
    // What has no line on it has received nothing for it.
    await renderPrintableQuoteWindow(request, events.filter(hasLines));
  },
);
