import { firmAccount } from '../profile';

const BANK =
  /[가-힣A-Za-z]*(?:은행|뱅크|금고)|우체국|신협|(기업|국민|신한|우리|하나|농협|수협|부산|경남|광주|전북|제주|산업|SC제일)(?![가-힣])/;

/** The usual name for any account. */
const UNNAMED_ACCOUNT = '보통예금';

/** The book of the firm's own account: its bank, where the firm names one. */
export function bankBook(): string {
  const [name, short] = BANK.exec(firmAccount()) ?? [];
  return (short ? `${short}은행` : name) ?? UNNAMED_ACCOUNT;
}

/** What was booked before the firm named its account lies in it too. */
export const asNamedNow = (book: string) => (book === UNNAMED_ACCOUNT ? bankBook() : book);

export const CASH_BOOK = '현금출납부';
export const CARD_BOOK = '신용카드';

/** Money paid this way stands in this book, whatever book the party has. */
export const BOOK_OF_METHOD: Readonly<Record<string, string | undefined>> = {
  현금: CASH_BOOK,
  카드: CARD_BOOK,
};

/** Notes are no money in the bank before they fall due. */
export const noteBook = (isSales: boolean) => (isSales ? '받을어음' : '지급어음');

/** Where money stands that came or went this way; nothing for a bank transfer, which has the party's own book. */
export const bookForMethod = (method: string, isSales: boolean) =>
  method === '어음' ? noteBook(isSales) : BOOK_OF_METHOD[method];

export const creditBook = (isSales: boolean) => (isSales ? '외상매출' : '외상매입');

/** What is owed is settled in these books although no money moves: set off, let off, or written off. */
export const BOOKS_WITHOUT_MONEY = ['상계', '할인', '대손'] as const;
export const bookWithoutMoney = (book: string) =>
  BOOKS_WITHOUT_MONEY.find((name) => book.trim().startsWith(name));

/** What is let off or written off is worth nothing elsewhere. Whoever sets off gives up a claim of their own for it. */
export const isLetOff = (book: string) => ['할인', '대손'].includes(bookWithoutMoney(book) ?? '');

const isCreditBook = (book: string) => book === creditBook(true) || book === creditBook(false);

/** Money that really moves can't be entered in a credit book. */
export const bookForPayment = (book: string) =>
  !book.trim() || isCreditBook(book.trim()) ? bankBook() : book;

/** A statement never goes into the credit book of the other side. */
export const bookForStatement = (book: string, isSales: boolean) =>
  !book.trim() || isCreditBook(book.trim()) ? creditBook(isSales) : book;
