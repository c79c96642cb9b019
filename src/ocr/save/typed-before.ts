/** What stands in a form when a paper is handed to it: nothing that was written there goes without a question. */

import { priceInQuote, supplyInQuote } from '../../books/documents/supply-price';
import { isSameParty } from '../../books/party/vendors';
import { isFilledItem } from '../../books/quotes/rows';
import { eventDraft } from '../../calendar/event-modal/draft';
import { entryDraft } from '../../clients/settlement/quick-entry';
import type { QuoteItem, VatMode } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { studioDraft } from '../../quotes/studio/draft';
import { askWhichWay, confirmAction, isModalOpen } from '../../ui';
import { type OcrResult, toQuoteItem } from '../studio/form';
import { quoteTermsOf } from './vat-mode';

/** Whether the paper's rows join what is written, or its whole content takes that one's place; nothing when neither. */
type Way = 'add' | 'replace' | undefined;

interface Written {
  client: string;
  /** For the user to recognise it by. */
  name?: string;
  items?: readonly QuoteItem[];
  amount?: number;
}

const TITLE = '이미 적은 내용이 있습니다';

function inShort({ client, name, items = [], amount }: Written): string {
  const [first, ...others] = items.filter(isFilledItem);
  const goods = first && `${first.name.trim() || '품목'}${others.length ? ` 외 ${others.length}건` : ''}`;
  return [client.trim(), name?.trim() || goods, amount && formatWon(amount)].filter(Boolean).join(' · ');
}

const holdsGoods = ({ name, items = [], amount }: Written) =>
  Boolean(name?.trim() || amount || items.some(isFilledItem));

async function askToReplace(written: Written): Promise<Way> {
  if (!holdsGoods(written)) return 'replace';
  const isAgreed = await confirmAction({
    title: TITLE,
    text: `${inShort(written)}\n저장하지 않은 이 내용을 지우고 문서 내용으로 채울까요?`,
    confirmLabel: '지우고 채우기',
  });
  return isAgreed ? 'replace' : undefined;
}

async function askAboutRows(written: Written, result: OcrResult): Promise<Way> {
  const { client, items = [], amount = 0 } = written;
  const isOthers = Boolean(client.trim() && result.vendorName) && !isSameParty(client, result.vendorName);
  const hasRows = items.some(isFilledItem);
  const losesPrice = !hasRows && amount > 0 && amount !== result.totalAmount;
  if (!(isOthers || losesPrice || (hasRows && result.items.length))) return 'replace';
  return askWhichWay({
    title: TITLE,
    text: `${inShort(written)}\n이 내용은 두고 문서의 품목만 추가할까요, 문서 내용으로 바꿀까요?`,
    choices: { replace: '문서 내용으로 바꾸기', add: '품목만 추가' },
  });
}

export const askWayIntoStudio = (result: OcrResult) => askAboutRows(studioDraft.get(), result);

export function askWayIntoEntryBar(): Promise<Way> {
  const { client, title: name, amount, received } = entryDraft.get();
  return askToReplace({ client, name, amount: amount || received });
}

/** `addsCost`: a receipt that only adds to what the job has cost. */
export async function askWayIntoEvent(result: OcrResult, isSales: boolean, addsCost: boolean): Promise<Way> {
  if (!isModalOpen('event-modal') || (!isSales && addsCost)) return 'replace';
  const { client, quoteItems: items, amount, expenseAmount } = eventDraft.get();
  return isSales
    ? askAboutRows({ client, items, amount }, result)
    : askToReplace({ client, items, amount: expenseAmount });
}

/** The written rows and the paper's, at the prices that the quote's own VAT mode needs. */
export function withRowsOf(result: OcrResult, items: readonly QuoteItem[], vatMode: VatMode): QuoteItem[] {
  const ofPaper = quoteTermsOf(result, vatMode).vatMode;
  const added = result.items.map(toQuoteItem).map((item) => {
    const supplyPrice = supplyInQuote(item.unitPrice, ofPaper);
    const unitPrice = vatMode === ofPaper ? item.unitPrice : priceInQuote(supplyPrice, vatMode);
    return { ...item, unitPrice, supplyPrice };
  });
  return [...items.filter(isFilledItem), ...added];
}
