/** What the learner has read from past quotes. The stored files and backups have these field names. */

export interface LearnedQuoteItem {
  name: string;
  /** Size, material, thickness. */
  specs: string;
  qty: number;
  unit_price: number;
  amount: number;
  category: string;
}

export interface LearnedQuote {
  quote_no: string;
  date: string;
  /** For a subcontractor's document the vendor. */
  client: string;
  file_name: string;
  /** The key of its source in the history. */
  source_hash: string;
  source_type: string;
  total_supply_amount: number;
  items: LearnedQuoteItem[];
}

/** One price that a subcontractor or supplier has named. */
export interface SubcontractRecord {
  date: string;
  vendor: string;
  category: string;
  /** What was asked. */
  request_context: string;
  sizes: string[];
  thickness: string[];
  vendor_reply: string;
  source_hash?: string;
}

/** A source is learned once, except one whose `status` is `error`, which is tried again. */
export interface LearnHistoryEntry extends Record<string, unknown> {
  status: string;
}

/** Anything from here on is a misread number: an account, a telephone, a total of a year. */
const TOO_HIGH = 50_000_000;
export const isUnitPrice = (price: number) => price > 0 && price < TOO_HIGH;
