/** A conversation that was copied into a quote's rows. Each of its sums would become one, also those that were refused. */
import { orderInMessage } from '../../korean/chat';
import { hasSum } from '../../korean/money/amounts';
import { turnsIn } from '../../korean/negotiation';
import { partyNames } from '../party/vendors';
import { readHeading } from '../tables/headings';
import { parseScheduleSmartTitle, saysCalledOff } from '../titles/smart-title';
import { isScattered, SAYS_SCATTERED } from './scattered-cells';

const HEAD = ['품명', '규격', '수량', '단가', '금액'];
const VAT_NOTES = { exclusive: '부가세 별도', inclusive: '부가세 포함', none: '', '': '' };

interface Talk {
  /**
   * What rows are read from: the one message that lists all prices, else a table of what both sides have agreed on, as a
   * title reads it. Empty where they have agreed on nothing.
   */
  table: string;
  party: string;
  /** The price was named, and nobody has answered yet. */
  isOffer?: boolean;
}

const OFFERED = / 견적$/;

/** Nothing for a text that is no conversation about a price. */
export function readTalk(copied: string): Talk | undefined {
  if (copied.includes('\t')) return undefined;
  const turns = turnsIn(copied);
  const [priced, other] = turns.filter(({ text }) => hasSum(text));
  // "품명: 간판", "단가: 30만원"
  const isForm = turns.some(({ sender }) => readHeading(sender).role !== 'unknown');
  if (!priced || isForm) return undefined;
  const order = orderInMessage(copied, partyNames());
  const isOffer = OFFERED.test(order);
  const title = parseScheduleSmartTitle(order.replace(OFFERED, ''));
  const party = title.hasPrice ? title.vendorName : '';
  if (saysCalledOff(order)) return { table: '', party };
  if (!other && priced.lines.filter(hasSum).length > 1) return { table: priced.lines.join('\n'), party };
  if (!title.hasPrice) return { table: '', party };
  const rows = title.items.map(({ name, spec, qty, unitPrice, lineSupply }) =>
    [name, spec, qty, unitPrice, lineSupply].join('\t'),
  );
  const sum = `합계\t\t\t\t${title.rawSupplySum}`;
  const lines = [HEAD.join('\t'), ...rows, sum, VAT_NOTES[title.vatHint]];
  return { table: lines.filter(Boolean).join('\n'), party, isOffer };
}

/** The text that rows are read from, whatever was copied. */
export const withoutBargaining = (copied: string): string => readTalk(copied)?.table ?? copied;

const SAYS_TALK = '⚠️ 대화에서 서로 합의한 품목과 금액을 찾지 못했습니다. 정해진 내용만 품목에 적어 주세요.';

/** Why a copied text becomes no rows, though it speaks of goods and prices. */
export const saysUnread = (copied: string): string =>
  isScattered(copied) ? SAYS_SCATTERED : readTalk(copied)?.table === '' ? SAYS_TALK : '';
