/** The words that differ between the two sides of the ledger. */
const SALES = {
  party: '매출처',
  partyLong: '매출거래처',
  doc: '매출·수금전표',
  unpaid: '미수금',
  unpaidLong: '미수금',
  /** Before another noun. */
  open: '미수',
  paid: '수금완료',
  prepaid: '선입',
  /** Before a balance that is less than nothing. */
  credit: '선수',
  prepaidLong: '선입금(선수금)',
  /** What happens to a tax invoice. */
  invoice: '발행',
};

const PURCHASE: typeof SALES = {
  party: '매입처',
  partyLong: '매입거래처',
  doc: '거래명세·지급전표',
  unpaid: '미지급',
  unpaidLong: '미지급금',
  open: '미지급',
  paid: '지급완료',
  prepaid: '선지급',
  credit: '선지급',
  prepaidLong: '선지급(선급금)',
  invoice: '수취',
};

export const nounsOf = (isSales: boolean) => (isSales ? SALES : PURCHASE);
