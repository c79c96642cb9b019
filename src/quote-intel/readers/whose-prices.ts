/**
 * Whose prices a list holds: the firm's own, which customers are quoted, or a supplier's, which are costs. Taken for the
 * other, a cost would be offered to a customer. Nothing where neither is said: then the user is asked.
 */
import { findDirectoryEntry, isOnlySupplier, isSupplier } from '../../books/party/directory';

const LIST = String.raw`[\s_-]*(?:견적|단가|가격|품목|내역|명세|자료|리스트|표)`;
const OF_SUPPLIER = new RegExp(`하청|외주|매입처|(?:매입|구매|도매|원가)${LIST}`);
const OWN = new RegExp(`(?:판매|매출|소비자|고객)${LIST}|(?:판매|소비자)가`);

/** What a file, its folder or a title is called: "하청단가표.xlsx", "매입단가/대성철강.xlsx". */
export function isSupplierByName(name: string): boolean | undefined {
  const isCost = OF_SUPPLIER.test(name);
  return isCost === OWN.test(name) ? undefined : isCost;
}

/** Nothing either for a party with which the firm does both. */
export function isSupplierInBooks(party: string): boolean | undefined {
  if (isOnlySupplier(party)) return true;
  return findDirectoryEntry(party) && !isSupplier(party) ? false : undefined;
}
