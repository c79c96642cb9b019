export const BANK_BOOK = '기업은행';
export const CASH_BOOK = '현금출납부';
export const CARD_BOOK = '신용카드';

export const creditBook = (isSales: boolean) => (isSales ? '외상매출' : '외상매입');

export const isCreditBook = (book: string) => book === creditBook(true) || book === creditBook(false);

/** Money that really moves can't be entered in a credit book. */
export const bookForPayment = (book: string) =>
  !book.trim() || isCreditBook(book.trim()) ? BANK_BOOK : book;

/** A statement never goes into the credit book of the other side. */
export const bookForStatement = (book: string, isSales: boolean) =>
  !book.trim() || isCreditBook(book.trim()) ? creditBook(isSales) : book;

export const SUGGESTED_BOOKS: readonly string[] =
  `외상매출, 외상매입, 현금출납부, 카카오뱅크, 토스뱅크, 케이뱅크 (K뱅크), 기업은행, 국민은행, 신한은행, 우리은행,
  하나은행, 농협은행, 지역농협 (단위농협), SC제일은행, 한국씨티은행, 산업은행, 수협은행, 새마을금고, 신협, 우체국,
  부산은행, 경남은행, iM뱅크 (대구은행), 광주은행, 전북은행, 제주은행, 신용카드, 체크카드, 카드체크기, 국민카드,
  신한카드, 삼성카드, 현대카드, 롯데카드, 우리카드, 하나카드, 농협카드`.split(/,\s+/);
