/** From a kind and options to a complete A4 document. */
import { renderToString } from 'preact-render-to-string';
import { type PartyDetails, partyDetails, realBizType } from '../../books/party/client-record';
import { findDirectoryEntry } from '../../books/party/directory';
import { getPartyMasterConfig } from '../../books/party/master';
import { firmName, getQuoteSupplierConfig } from '../../books/profile';
import { digitsOf } from '../../books/quotes/document';
import { asThemeKey } from '../../books/quotes/themes';
import { salesToCorrect } from '../../books/rules/issued-papers';
import { command } from '../../core/command';
import { DEFAULT_USER_NAME } from '../../core/seed';
import { getCurrentUser } from '../../core/state';
import { generateAutoStampDataUrl } from '../../profile/seal';
import { documentHtml } from '../../ui';
import type { ErpPrintContext } from '../context';
import { collectErpPrintContext, completeOptions, type ErpReportOptions } from '../options';
import { balanceOverview } from './balance-sheet';
import { itemSummary } from './item-sheet';
import { ledgerDetail, ledgerSimple } from './ledger-sheet';
import { kindOnSide, type Report, type ReportKind } from './report';
import css from './report.css?inline';
import { consolidatedStatement, paymentRequest } from './statement-sheet';
import { taxInvoiceSummary } from './tax-sheet';
import { reportThemesCss } from './themes';

/**
 * The order here is the order of the choices in the viewer's selector, which lists the keys that
 * kindOnSide leaves unchanged for the current side. The keys are also what callers pass to the
 * build commands.
 */
export const REPORT_KINDS = new Map<string, ReportKind>([
  ['ledger_detail', ledgerDetail],
  ['ledger_simple', ledgerSimple],
  ['consolidated_statement', consolidatedStatement],
  ['payment_request', paymentRequest],
  ['item_summary', itemSummary],
  ['tax_invoice_summary', taxInvoiceSummary],
  ['balance_overview', balanceOverview],
]);

/**
 * Not a key of REPORT_KINDS: kindOf would answer it with the balance overview. It has to be told
 * apart before that, as buildErpReportHtmlSmart and the top bar do.
 */
export const COMBINED_KIND = 'combined_ledger_statement';
/**
 * The order is the order of the pages, and the first part also gives the document its title.
 */
const COMBINED_PARTS = ['ledger_detail', 'consolidated_statement'];

/**
 * An unknown key raises no error but yields the balance overview under the prefix "RP". The spread
 * makes a copy, so the registered kind keeps its own prefix.
 */
export const kindOf = (key: string): ReportKind =>
  REPORT_KINDS.get(key) ?? { ...balanceOverview, prefix: 'RP' };

/**
 * Text of nothing but spaces counts as missing: "  " followed by " A " gives "A". With no usable
 * text the result is an empty string, never undefined.
 */
const firstOf = (...texts: (string | undefined)[]) => texts.map((text) => text?.trim()).find(Boolean) ?? '';

/**
 * Type and item join as "A / B", and one alone stands without the slash. The location is set after
 * the spread, so the party's own record decides it even where it is empty.
 */
function detailsOf(party: string): PartyDetails {
  const master = getPartyMasterConfig(party);
  const bizType = [realBizType(master.bizType), master.bizItem].filter(Boolean).join(' / ');
  const known = [master, { phone: master.mobile }, findDirectoryEntry(party)];
  // The directory's place may be the site of a job.
  return { ...partyDetails({ manager: master.ceo, bizType }, ...known), location: master.location };
}

/**
 * A resolved party wins over the scope, so the book's name is used only where no single party was
 * found. Without either, the title names the whole side.
 */
function partyTitleOf({ resolvedParty, scope, partyInput, isSales }: ErpPrintContext): string {
  if (resolvedParty) return resolvedParty;
  if (scope === 'book' && partyInput) return `[${partyInput}] 결제장부`;
  return isSales ? '전체 매출처' : '전체 매입처';
}

/** Nobody signs as "administrator". */
function typedUserName() {
  // Undefined where nobody is signed in, which firstOf accepts just like an empty name.
  const name = getCurrentUser()?.name;
  return name === DEFAULT_USER_NAME ? '' : name;
}

/** Reads all that the sheets need, so that they are pure functions of it. */
export function prepareReport(options?: ErpReportOptions | null): Report {
  // The options are completed first, because the context, the theme and the logo switch all read
  // from the same request. Further down, a stored stamp image takes precedence over a generated
  // seal, which uses the firm's name where no ceoName is set.
  const request = completeOptions(options);
  const context = collectErpPrintContext(request);
  const profile = getQuoteSupplierConfig();
  const company = firmName();
  return {
    context,
    theme: asThemeKey(request.theme),
    showsLogo: request.includeLogo,
    profile,
    company,
    seal: profile.stampDataUrl || generateAutoStampDataUrl(profile.ceoName || company),
    author: firstOf(profile.authorName, profile.ceoName, typedUserName()),
    partyTitle: partyTitleOf(context),
    recipient: context.resolvedParty ? detailsOf(context.resolvedParty) : partyDetails(),
    detailsOf,
    toCorrect: salesToCorrect(),
  };
}

/** What one day's papers for several clients are told apart by. */
function numberOf(prefix: string, { issueDate, resolvedParty, rawStartDate, rawEndDate }: ErpPrintContext) {
  // Without a resolved party this is empty and drops out below, leaving prefix and issue date.
  // Otherwise the digits depend on party and period alone, so the same paper built twice on one
  // day keeps its number.
  const own = resolvedParty && digitsOf(resolvedParty, rawStartDate, rawEndDate);
  return [prefix, issueDate.replaceAll('-', ''), own].filter(Boolean).join('-');
}

/**
 * The number is made per kind, so the parts of a combined document differ in their prefix and
 * share the rest.
 */
const sheetOf = ({ Sheet, prefix }: ReportKind, report: Report) => (
  <Sheet report={report} number={numberOf(prefix, report.context)} />
);

/** Each further kind begins a new page of the same document. */
function renderReport(keys: readonly string[], report: Report): string {
  // Each key is first moved to its counterpart on the report's side, then looked up. An empty list
  // leaves no first kind and ends in an empty string.
  const [first, ...further] = keys.map((key) => kindOf(kindOnSide(key, report.context.isSales)));
  if (!first) return '';
  // Only the first sheet goes through documentHtml, which supplies the page around it. The styles
  // of the themes are all included, because the viewer later switches themes by swapping a class,
  // without a new build.
  const html = documentHtml(sheetOf(first, report), {
    title: first.documentTitle(report),
    css: css + reportThemesCss(),
  });
  // Further sheets are rendered as bare fragments, since a second full document could not be
  // placed inside the first.
  const pages = further.map((kind) =>
    renderToString(<div class="page-wrap next-document">{sheetOf(kind, report)}</div>),
  );
  // The pages go in just before the closing tags, so the html must end with exactly these two;
  // otherwise it comes back unchanged. The replacement is a function because in a plain string a
  // "$&" within the sheets' text would be read as a pattern.
  return pages.length ? html.replace(/<\/body><\/html>$/, (end) => pages.join('') + end) : html;
}

/**
 * Data is collected anew on each call, so a rebuilt report shows the books as they are then,
 * without edits made in an earlier page.
 */
const buildErpReportHtml = command(
  'buildErpReportHtml',
  (kind: string = 'ledger_detail', options?: ErpReportOptions | null) =>
    renderReport([kind], prepareReport(options)),
);

/**
 * All the kinds share one prepared report, so the parts cannot disagree on period, party or sums.
 */
const buildCombinedErpReportHtml = command(
  'buildCombinedErpReportHtml',
  (kinds: readonly string[] = COMBINED_PARTS, options?: ErpReportOptions | null) =>
    renderReport(kinds, prepareReport(options)),
);

/** Any kind, the combined one included. */
export const buildErpReportHtmlSmart = command(
  '_buildErpReportHtmlSmart',
  (kind: string, options?: ErpReportOptions | null) =>
    kind === COMBINED_KIND
      ? buildCombinedErpReportHtml(COMBINED_PARTS, options)
      : buildErpReportHtml(kind, options),
);
