/** A quote as a plain message for KakaoTalk or SMS. */

import { command } from '../../core/command';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { type DocumentLine, type DocumentSource, priceDocument } from '../documents/totals';
import { nameOnPapers } from '../party/namesakes';
import { getQuoteSupplierConfig } from '../profile';
import { sumOf } from '../rules/amounts';
import {
  closingsForCustomer,
  getSalesStatementDetails,
  mergedClosings,
  sumOfClosings,
  tellClosings,
} from '../rules/ledger/details';
import { collectionOf, getEventLedgerNums } from '../rules/ledger/event-figures';
import type { Closing } from '../rules/types';
import { vatModeOrDefault } from './event-quote';
import { splitSpec } from './spec-unit';

export const RULE_LINE = '─'.repeat(18);

export interface ShareTextRequest extends DocumentSource {
  client?: string;
  dateStr?: string;
  memo?: string;
  /** VAT comes on top; read only when there is no `vatMode`. */
  vatIncluded?: boolean;
  /** What the client has paid of it already. */
  received?: number;
  /** What of it was closed without money. */
  closings?: readonly Closing[];
}

/** With its part of the client's unused advances. What was paid beyond its price belongs to others. */
const receivedFor = (job: CalendarEvent | undefined): number =>
  job ? Math.min(collectionOf(job).received, getSalesStatementDetails(job).totalAmount) : 0;

/** What of these jobs was settled, as the text needs it. */
export const settledOf = (...jobs: (CalendarEvent | undefined)[]) => ({
  received: sumOf(jobs, receivedFor),
  closings: mergedClosings(jobs.map((job) => getEventLedgerNums(job).closings)),
});

function itemLine(
  { name, note, qty, unitPrice, amount }: DocumentLine,
  spec: string | undefined,
  no: number,
) {
  const { size, unit } = splitSpec(spec ?? '');
  const what = `${name || '품목'}${size ? ` [${size}]` : ''}${note ? ` (${note})` : ''}`;
  const count = `${qty}${unit === '식' ? '' : unit}`;
  // One price may stand for several rows, and what is free has none.
  return `${no}. ${what} : ${amount ? `${count} × ${formatWon(unitPrice)} = ${formatWon(amount)}` : `수량 ${count}`}`;
}

export const buildQuoteShareText = command('buildQuoteShareText', (request: ShareTextRequest): string => {
  const { title, client, memo, items = [] } = request;
  const { bankAccount, companyName, telFax } = getQuoteSupplierConfig();
  const priced = priceDocument({
    ...request,
    vatMode: vatModeOrDefault(request.vatMode, request.vatIncluded),
  });
  const text = [
    `📐 [견적서 안내] ${client ? `${nameOnPapers(client)} 귀하` : title || '견적 내역'}`,
    `• 건명: ${title || '-'}`,
    `• 일자: ${request.dateStr || today()}`,
    RULE_LINE,
  ];
  if (items.length) {
    const lines = priced.lines.map((line, index) => itemLine(line, items[index]?.spec, index + 1));
    const isNet = priced.vatMode === 'exclusive';
    text.push(`[산출 품목 내역]${isNet ? ' (단가 부가세 별도)' : ''}`, ...lines, RULE_LINE);
  }
  if (memo) text.push('[견적 상세 메모]', memo, RULE_LINE);
  if (priced.grandTotal > 0) {
    const total = formatWon(priced.grandTotal);
    if (priced.vatMode === 'none') text.push(`💰 합계금액: ${total} (부가세 미적용)`);
    else
      text.push(
        `• 공급가액(VAT 별도): ${formatWon(priced.supply)}`,
        `• 부 가 세(10%): ${formatWon(priced.vat)}`,
        `💰 합계금액(VAT 포함): ${total}`,
      );
  }
  if (priced.isFree) text.push('💰 합계금액: 0원 (무상 제공)');
  const { received = 0, closings = [] } = request;
  const settled = received + sumOfClosings(closings);
  const open = priced.grandTotal - settled;
  if (received > 0) text.push(`• 입금하신 금액: ${formatWon(received)}`);
  text.push(...tellClosings(closingsForCustomer(closings)).map((line) => `• ${line}`));
  if (settled > 0) text.push(`• 남은 금액: ${formatWon(Math.max(0, open))}`);
  if (bankAccount && (settled <= 0 || open > 0)) text.push(`• 입금계좌: ${bankAccount}`);
  if (companyName) text.push(`🏢 ${companyName}${telFax && ` (${telFax})`}`);
  return text.join('\n');
});
