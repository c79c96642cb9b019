/** A bill or a receipt whose text was pasted is read as the capture studio reads it. */

import { NO_CLIENT, NO_SUPPLIER } from '../../books/party/vendors';
import { isPayable } from '../../books/rules/ledger/details';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { readingContext } from '../../ocr/context';
import type { OcrParsedDocument } from '../../ocr/reading/document';
import { readPastedPaper } from '../../ocr/reading/parser';
import { intent, type ParsedIntent, sayOnly } from '../intent';
import { readFacts } from '../language/facts';
import { goodsOf } from '../language/ledger/goods';
import { getKnownVendorList } from '../money/parties';

/** It takes back a purchase that is in the books, or nothing. */
function cancellation({ vendorName, returned }: OcrParsedDocument): ParsedIntent {
  // The refund's total is carried as a negative number, so its sign is turned for comparing and
  // for display. With -50,000, a payable purchase row of this vendor of 50,000 or more counts as
  // the purchase that was made, and the reply shows 50,000.
  const sum = returned?.totalAmount ?? 0;
  const isBought = getPartyLedger(vendorName, false).some((row) => isPayable(row) && row.totalAmount >= -sum);
  const voucher = { direction: 'purchase', party: vendorName, sum, memo: '카드 취소 환불' } as const;
  // Nothing is booked here: the voucher goes along only when such a purchase was found, and
  // otherwise the reply just explains.
  return intent(
    'explain_ledger',
    { vendorName, isPurchase: true, ...(isBought && { voucher }) },
    `💳 카드 취소는 새 거래로 적지 않습니다. ${
      isBought
        ? `[${vendorName}] ${formatWon(-sum)} 매입에서 빼려면 아래 버튼으로 적어 주세요.`
        : '장부에 그 매입이 없어 고칠 것도 없습니다. 다른 이름으로 적었으면 그 거래처 원장에서 전표를 지워 주세요.'
    }`,
  );
}

const OFFERED =
  '📄 매입처의 견적서는 아직 산 것이 아니라 장부에 적지 않습니다. 거래가 정해지면 거래명세표를 붙여넣거나 말씀해 주세요.';
const NOTICE =
  '🏛️ 고지서는 납부기한과 함께 지로·공과금에 들어갑니다. 열린 창의 [추출된 원본 텍스트 보기]에 붙여넣어 주세요.';
/**
 * Looked up by the paper's payment hint, so its keys have to match the values that the hint can
 * take.
 */
const METHODS = { paid_card: '카드', paid_cash: '현금', paid_transfer: '계좌이체', unpaid: '외상' };

/** In one line they have no row of their own. */
const goodsIn = (text: string) =>
  goodsOf(text, readFacts(text, { today: today(), parties: getKnownVendorList(), looking: 'back' })).name;

/** Nothing for any other text. */
export function orderOfPaper(text: string): ParsedIntent | undefined {
  // The order of the checks matters: cancelled papers, quotes and giro bills each return early, so
  // that only a paper of a finished deal reaches the ledger entry below.
  const doc = readPastedPaper(text, readingContext());
  if (!doc) return undefined;
  if (doc.isCancelled) return cancellation(doc);
  if (doc.isQuote) return sayOnly(OFFERED);
  if (doc.docCategory === 'giro') return intent('open_modal', { modalKey: 'ocr' }, NOTICE);
  const { docCategory, matchedPurchaseVendor, isSoldToFirm, payStatusHint = 'unpaid', items } = doc;
  // A sale needs all three conditions. A paper filed under sales still becomes a purchase when its
  // vendor matched a known supplier or when it was sold to the firm.
  const isSales = docCategory === 'sales' && !matchedPurchaseVendor && !isSoldToFirm;
  // Pasted text with line breaks takes the name of its first item, or an empty name when there are
  // no items.
  const goods = text.includes('\n') ? (items[0]?.name ?? '') : goodsIn(text);
  // Three items starting with 시트지 become "시트지 외 2건", while a single item keeps its bare name. A
  // VAT amount of zero or none gives the mode 'none'. A missing payment hint was set to 'unpaid'
  // above, which makes the method 외상, and the three paid hints all give the status 'paid'.
  return intent('create_ledger_entry', {
    ledgerEntry: {
      entryType: isSales ? 'sales' : 'purchase',
      vendorName: doc.vendorName || (isSales ? NO_CLIENT : NO_SUPPLIER),
      date: doc.date,
      itemName: items[1] ? `${goods} 외 ${items.length - 1}건` : goods,
      amount: doc.totalAmount,
      printed: { supply: doc.supplyAmount, vat: doc.vatAmount, total: doc.totalAmount },
      vatMode: doc.vatAmount ? 'inclusive' : 'none',
      paymentStatus: payStatusHint === 'unpaid' ? 'unpaid' : 'paid',
      paymentMethod: METHODS[payStatusHint],
      autoExecute: false,
      hasPaper: true,
    },
  });
}
