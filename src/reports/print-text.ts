/** Small conventions that every ledger report shares. */
import { readLocal } from '../core/local-storage';
import { toNumber } from '../ledger/rules/amounts';
import { getQuoteSupplierConfig } from '../quotes/profile/config';

export const ERP_PRINT_THEME_KEY = 'erp_print_theme';

export const getSavedErpPrintTheme = (): string =>
  readLocal(ERP_PRINT_THEME_KEY) || getQuoteSupplierConfig().defaultTheme || 'orange';

/** Without the marks that are only for the firm's own eyes. */
export const cleanErpPrintItemName = (name?: string | null) =>
  (name ?? '')
    .replace(/\s*\(원장\s*통합\s*전표\)\s*/g, '')
    .replace(/^\[[^\]]+\]\s*/, '')
    .trim();

const quantities = new Intl.NumberFormat('ko-KR', { maximumFractionDigits: 2 });

export const fmtErpPrintQty = (quantity: unknown) =>
  toNumber(quantity) ? quantities.format(toNumber(quantity)) : '-';
