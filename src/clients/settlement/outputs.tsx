/** The dashboard's rows as a document, a message, a sheet and a CSV file. */

import { customerViewOf } from '../../books/customer-view';
import { nameOnPapers } from '../../books/party/namesakes';
import { firmAccount, firmName } from '../../books/profile';
import { type DocType, docTypeName } from '../../books/quotes/document';
import { sumOf } from '../../books/rules/amounts';
import { askedNow, askedOn } from '../../books/rules/claims/instalments';
import { isSettlementVoucher } from '../../books/rules/classify';
import {
  closingsForCustomer,
  mergedClosings,
  settledAs,
  sumOfClosings,
  tellClosings,
} from '../../books/rules/ledger/details';
import { type EventLedgerNums, isPlanned } from '../../books/rules/ledger/event-figures';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { shownMethod } from '../../korean/money/payment-methods';
import { rowsOfAddressee } from '../../papers/addressee';
import { openEventQuotePrintById } from '../../papers/event-outputs';
import { renderPrintableQuoteWindow } from '../../papers/print';
import {
  A4Sheet,
  type CsvCell,
  copyWithFeedback,
  documentHtml,
  downloadCsv,
  EndingRow,
  HeadRow,
  RowsWithEnding,
  showDocument,
  toCsv,
} from '../../ui';
import { combineEvents, hasLines, isCustomerWork, isReadyFor } from '../combined-document';
import { senderLines } from '../texts';
import { proofOf } from './payments';
import {
  chosenClient,
  getFilteredSettlementEvents,
  isPaidUp,
  isVatOnTop,
  ledgerEvents,
  openAmounts,
  rowFigures,
  settlementCommand,
} from './query';
import css from './sheet.css?inline';
import { type StatementLine, statementLines } from './statement-lines';

/**
 * Each call reads the filters anew, so a list taken after a question to the user may differ from
 * one taken before it.
 */
const listedRows = () => getFilteredSettlementEvents().filteredRows;
/**
 * Turns the listed rows into statement lines and back into events, so that a check for emptiness
 * counts what the statement will show and not what the table lists.
 */
const rowsOfStatement = () => statementLines(listedRows()).map(({ event }) => event);

/**
 * One matching row opens its own document, while several have to be narrowed to one addressee
 * before they are combined. With no match the user gets a warning and no window opens.
 */
export const openSettlementQuotePrint = settlementCommand(
  'openSettlementQuotePrint',
  async (docType: DocType = 'quote') => {
    const name = docTypeName(docType);
    // A function and not a list, because rowsOfAddressee takes the way to get the rows. The early
    // exits below read it once for themselves.
    const sales = () =>
      listedRows()
        .filter((event) => isCustomerWork(event) && hasLines(event))
        .filter(isReadyFor(docType));
    const [newest, ...others] = sales();
    if (!newest) return showToast(`${name}로 발행할 매출/청구 내역이 없습니다.`, 'warn');
    if (!others.length) return openEventQuotePrintById(newest.id, null, docType);
    const chosen = await rowsOfAddressee(sales, name, chosenClient());
    if (!chosen) return;
    const { client, rows: own } = chosen;
    // Narrowing to one addressee can leave a single row, which then takes the same path as a list
    // of one. A combined document therefore holds at least two rows.
    if (own.length === 1) return openEventQuotePrintById(own[0]!.id, null, docType);
    const title = `${client} ${name}`;
    // The ledger lists the newest first, so the reversed copy puts the oldest work at the top of
    // the document. `own` itself keeps its order for the call below. Title, client and type stand
    // after the spread, so they win over whatever combineEvents returns under these names.
    const request = { ...combineEvents(own.toReversed()), title, client, docType };
    await renderPrintableQuoteWindow(request, own);
  },
);

/**
 * The order of the cases matters: planned work is named before anything is called unpaid, and a
 * billed row with nothing open counts as settled. Otherwise the closings come first and the rest
 * after them. With 100,000 billed, 30,000 received and 70,000 open, the tag is 부분입금 with a balance
 * of 70,000; with nothing received and 100,000 open it is 미수 100,000.
 */
function tagOf({ billed, received, closings, open, planned }: StatementLine): string {
  if (planned) return `예정 ${formatWon(planned)}`;
  const others = closingsForCustomer(closings);
  if (billed && !open) return settledAs(others, '완납');
  const rest = received ? `부분입금(잔액 ${formatWon(open)})` : `미수 ${formatWon(open)}`;
  return [...tellClosings(others), rest].join(' · ');
}

function messageLine(line: StatementLine): string {
  const { event, billed, received } = line;
  // Money without a bill is an advance. It gets its own wording and skips tagOf, which would call
  // it a part payment with a balance.
  const isDeposit = !billed && received > 0;
  const sum = isDeposit ? `선입금 ${formatWon(received)}` : `${formatWon(billed)} (${tagOf(line)})`;
  return `• ${event.start_date} | ${customerViewOf(event).title} : ${sum}`;
}

/**
 * `look` is the CSS class of the sum on the printed sheet. The text message ignores it.
 */
type NamedSum = readonly [name: string, sum: number, look?: string];

/** They lead from what was billed to what is open. */
function sumsOf(lines: readonly StatementLine[], names: readonly [string, string, string]): NamedSum[] {
  const add = (key: 'billed' | 'received' | 'open' | 'planned') => sumOf(lines, (line) => line[key]);
  const [billed, received, open, planned] = [add('billed'), add('received'), add('open'), add('planned')];
  const closings = mergedClosings(lines.map((line) => line.closings));
  // Whatever the bills don't explain is an advance still held for the client. With 100,000 billed,
  // 130,000 received and nothing open, closed or planned, it is 30,000; with 60,000 received and
  // 40,000 open it is 0. All closings count here, though only those meant for the customer are
  // listed by name, as the balance would be off without the others.
  const credit = received + sumOfClosings(closings) + open + planned - billed;
  const others: NamedSum[] = closingsForCustomer(closings).map(({ name, sum }) => [name, sum]);
  // These two appear only when they aren't 0, as do the closings. The three sums with given names
  // are always told, even at 0.
  const later: NamedSum[] = [
    ['예정 작업 금액', planned],
    ['남은 선금', credit],
  ];
  return [
    [names[0], billed],
    [names[1], received, 'settled'],
    ...others.filter(([, sum]) => sum),
    [names[2], open, 'open'],
    ...later.filter(([, sum]) => sum),
  ];
}

const RULE = '-'.repeat(26);

/** An older debt or an advance that the period doesn't list. */
const unlistedDebt = (owed: number, listed: number) =>
  owed === listed ? [] : [`다른 기간까지 포함한 현재 미수금: ${formatWon(owed)}`];

/**
 * The message and the sheet both compare this sum with the client's whole claim, to decide whether
 * a debt outside the list has to be mentioned.
 */
const openOf = (lines: readonly StatementLine[]) => sumOf(lines, ({ open }) => open);

export const copySettlementStatementForKakao = settlementCommand(
  'copySettlementStatementForKakao',
  async () => {
    // Checked before the addressee is asked for, so that nobody answers a question about an empty
    // list.
    if (!rowsOfStatement().length) return showToast('복사할 정산 내역이 없습니다.', 'warn');
    const chosen = await rowsOfAddressee(rowsOfStatement, '청구서', chosenClient());
    if (!chosen) return;
    const { client, rows } = chosen;
    const statement = statementLines(rows);
    // The claim is the client's and not the list's. If it totals 500,000 and the listed rows have
    // 300,000 open, the message adds a line with 500,000; if both are equal, the line is left out.
    const claim = claimOn(client);
    const lines = [
      `📋 [${nameOnPapers(client)}] 거래·정산 명세 안내`,
      `발행일: ${today()} (총 ${rows.length}건)`,
      RULE,
      ...statement.map(messageLine),
      RULE,
      ...sumsOf(statement, ['총 청구 합계', '기 입금 합계', '잔여 미수금 합계']).map(
        ([name, sum]) => `• ${name}: ${formatWon(sum)}`,
      ),
      ...unlistedDebt(claim.total, openOf(statement)).map((line) => `• ${line}`),
      ...senderLines(claim),
      '감사합니다.',
    ];
    await copyWithFeedback(lines.join('\n'), {
      toast:
        '💬 현재 조회된 정산·청구 명세서가 클립보드에 복사되었습니다! 카톡이나 문자에 붙여넣기(Ctrl+V) 하세요.',
    });
  },
);

/**
 * `event` and `number` are taken out first, so `line` holds just the figures of the row. The cells
 * must stay in the order of HEADS.
 */
function SheetRow({ event, number, ...line }: StatementLine & { number: number }) {
  const { billed, received, closings, open, planned } = line;
  // In the paid column these follow the received sum. A received sum of 0 is left out when a
  // closing stands in its place, and is printed when there is none, so the cell is never empty.
  const others = tellClosings(closingsForCustomer(closings));
  return (
    <tr>
      <td class="center">{number}</td>
      <td class="center">{event.start_date || '-'}</td>
      <td>{event.client_name || '-'}</td>
      <td>
        {customerViewOf(event).title || '-'}
        {isVatOnTop(event) && ' (부가세별도)'}
      </td>
      <td class="number">{formatWon(billed)}</td>
      <td class="number">
        {[...(received || !others[0] ? [formatWon(received)] : []), ...others].map((sum) => (
          <div key={sum}>{sum}</div>
        ))}
      </td>
      <td class="number">
        {planned > 0 ? (
          `예정 ${formatWon(planned)}`
        ) : (
          <b class={open > 0 ? 'open' : 'settled'}>{formatWon(open)}</b>
        )}
      </td>
    </tr>
  );
}

/** What a client is told besides the sums of the listed rows. */
function notesFor(client: string, listed: number): string[] {
  const claim = claimOn(client);
  // Either a claim that asks for nothing or a blank account makes this falsy, and the account line
  // is dropped.
  const account = askedOn(claim) > 0 && firmAccount().trim();
  return [
    ...unlistedDebt(claim.total, listed),
    ...askedNow(claim),
    ...(account ? [`입금계좌: ${account}`] : []),
  ];
}

/**
 * The length is also the span of the ending row, so a new column needs a head here and a cell in
 * SheetRow.
 */
const HEADS = ['No', '일자', '거래처명', '건명 / 내역', '청구금액', '입금완료', '미수잔액'];

/**
 * An empty `client` means the sheet covers all clients: it gets the general title, and the notes
 * on a claim are left out.
 */
function Sheet({ rows, client }: { rows: readonly CalendarEvent[]; client: string }) {
  const lines = statementLines(rows);
  return (
    <A4Sheet>
      <h1>{client ? `[${nameOnPapers(client)}] 거래 및 정산 명세서` : '매출 및 미수금 정산 명세서'}</h1>
      <p class="issuer">
        발행처: {firmName()} | 출력일시: {today()}
      </p>
      <table>
        <HeadRow heads={HEADS} />
        <RowsWithEnding
          rows={lines.map((line, index) => <SheetRow key={line.event.id} {...line} number={index + 1} />)}
        >
          <EndingRow span={HEADS.length}>
            <p class="sums">
              {sumsOf(lines, ['총 청구액', '기 수금액', '미수 잔액 합계']).map(([name, sum, look]) => (
                <b key={name} class={look}>
                  {name}: {formatWon(sum)}
                </b>
              ))}
            </p>
            {/* The sheet of several clients stays in the firm. */}
            {(client ? notesFor(client, openOf(lines)) : []).map((note) => (
              <p key={note} class="claim">
                {note}
              </p>
            ))}
          </EndingRow>
        </RowsWithEnding>
      </table>
    </A4Sheet>
  );
}

/**
 * Unlike the message, this asks for no addressee, because a sheet of several clients may be
 * printed too.
 */
export const printSettlementStatement = settlementCommand('printSettlementStatement', () => {
  const rows = rowsOfStatement();
  if (!rows.length) return showToast('인쇄할 내역이 없습니다.', 'warn');
  const title = '거래·정산 명세서';
  showDocument({
    html: documentHtml(<Sheet rows={rows} client={chosenClient()} />, { title, css }),
    title,
    print: true,
    showsMoney: true,
  });
});

/**
 * Statuses whose wording depends on nothing else. The status column deals with the others itself.
 */
const CSV_STATUS = new Map([
  ['partial', '부분입금(선금)'],
  ['billed', '청구완료'],
  ['expense', '지출/원가'],
]);

/**
 * The keys are the heads and the functions fill the cells. Both are read from this one object in
 * the order written here, so heads and cells can't drift apart. A head that is a plain whole
 * number would break that order, since JavaScript puts such keys first.
 */
const CSV_COLUMNS: Record<string, (event: CalendarEvent, nums: EventLedgerNums) => CsvCell> = {
  일자: (event) => event.start_date,
  거래처명: (event) => event.client_name,
  연락처: (event) => event.contact_phone,
  일정제목: (event) => event.title,
  '총청구액(원)': (_, nums) => nums.revenue,
  '입금완료액(원)': (_, nums) => nums.collected,
  '미수잔액(원)': (_, nums) => nums.remaining,
  '지출원가(원)': (_, nums) => nums.expense,
  '순수익(원)': (_, nums) => nums.netProfit,
  // Vouchers are tested first, so that a paid voucher isn't reported as a job paid in full. A
  // status that is neither paid nor in CSV_STATUS ends as planned or unpaid.
  정산상태: (event, { status, closings }) =>
    isSettlementVoucher(event)
      ? `${settledAs(closings, '수금')} 전표`
      : status === 'paid'
        ? settledAs(closings, '전액완납')
        : (CSV_STATUS.get(status) ?? (isPlanned(event) ? '예정' : '미수금')),
  '증빙/세금계산서': (event) => proofOf(event).csv,
  결제수단: (event) => shownMethod(event.payment_method),
  // A row paid in part leaves this empty even if a payment day is stored. An expense counts as
  // paid once its paid amount reaches the cost.
  완납일: (event) => (isPaidUp(event) ? event.paid_at : ''),
  // A line break would spread one entry over several lines of the file, so each becomes a space.
  상세메모: (event) => event.description?.replace(/\r?\n/g, ' '),
};

/** When the filters match nothing, the whole ledger is exported. */
export const exportSettlementCsv = settlementCommand('exportSettlementCsv', () => {
  const listed = listedRows();
  const events = listed.length ? listed : ledgerEvents();
  if (!events.length) return showToast('내보낼 매출/정산 내역이 없습니다.', 'warn');
  const cells = Object.values(CSV_COLUMNS);
  // Worked out for all exported rows together, since a client's unspent credit lowers what is open
  // across rows. The map is keyed by the event objects, so the lookup below must use the same
  // ones.
  const open = openAmounts(events);
  const rows = events.map((event) => {
    // Replaces the row's own remaining amount by its share of the joint result. Events that aren't
    // open are missing from the map and get 0.
    const nums = { ...rowFigures(event), remaining: open.get(event) ?? 0 };
    return cells.map((cell) => cell(event, nums));
  });
  downloadCsv(`누브라AI비서_장부정산내역_${today()}.csv`, toCsv([Object.keys(CSV_COLUMNS), ...rows]));
  showToast('📊 매출·미수금·지출 장부 엑셀(CSV) 파일이 다운로드되었습니다!', 'success');
});
