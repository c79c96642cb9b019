export const BANK_BOOK = '기업은행';
export const CASH_BOOK = '현금출납부';
export const CARD_BOOK = '신용카드';

/** Money paid this way stands in this book, whatever book the party has. */
export const BOOK_OF_METHOD: Readonly<Record<string, string | undefined>> = {
  현금: CASH_BOOK,
  카드: CARD_BOOK,
};

export const creditBook = (isSales: boolean) => (isSales ? '외상매출' : '외상매입');

const isCreditBook = (book: string) => book === creditBook(true) || book === creditBook(false);

/** Money that really moves can't be entered in a credit book. */
export const bookForPayment = (book: string) =>
  !book.trim() || isCreditBook(book.trim()) ? BANK_BOOK : book;

/** A statement never goes into the credit book of the other side. */
export const bookForStatement = (book: string, isSales: boolean) =>
  !book.trim() || isCreditBook(book.trim()) ? creditBook(isSales) : book;
