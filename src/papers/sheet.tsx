/** The A4 sheet of a quote or transaction statement. Its texts can be edited in place before printing. */

import type { ComponentChildren } from 'preact';
import { type DocumentLine, linesOnPaper } from '../books/documents/totals';
import { nameOnPapers } from '../books/party/namesakes';
import { letterheadOf } from '../books/profile';
import {
  type QuoteDocument,
  rowsShownForType,
  textsOfAmounts,
  textsOfType,
  validPeriodOf,
} from '../books/quotes/document';
import { splitSpec } from '../books/quotes/spec-unit';
import { amountOrDash } from '../core/values/money';
import { measureOf, UNIT } from '../korean/units';
import { EndingRow, RowsWithEnding } from '../ui';

/**
 * Blank rows make up the difference: 4 printed lines get 2 blank ones. From 6 lines on, the length
 * given to `Array.from` is zero or negative, which yields an empty array, so no check is needed.
 */
const MIN_ROWS = 6;
/** With more rows, or with a memo under several, the rows move closer together to save a page. */
const ROOMY_ROWS = 7;
/** A longer one stands below the table, where it may begin a page or run over several. */
const LONGEST_MEMO_IN_TABLE = 6;
/**
 * Spread onto each element whose text can be typed over. An edit changes only the page: nothing in
 * these components writes it back to `doc`.
 */
const editable = { contenteditable: true } as const;

interface Props {
  doc: QuoteDocument;
}

/**
 * One final plus of the name is cut off and put back in a span of its own, so it can be styled
 * while the text reads the same. "ABC++" becomes "ABC+" and a styled "+".
 */
function Supplier({ doc: { profile } }: Props) {
  const { companyName } = profile;
  return (
    <div class="supplier">
      {profile.logoDataUrl && <img class="logo" src={profile.logoDataUrl} alt="로고" />}
      <div class="company" {...editable}>
        {companyName.replace(/\+$/, '')}
        {companyName.endsWith('+') && <span class="plus">+</span>}
      </div>
      {letterheadOf(profile).map((line) => (
        <div>
          {line.map((text) => (
            <span class="fact" {...editable}>
              {text}
            </span>
          ))}
        </div>
      ))}
    </div>
  );
}

interface MetaRowProps {
  label: string;
  children: ComponentChildren;
  id?: string;
  labelId?: string;
  valueId?: string;
  shown?: boolean;
}

/**
 * A row that isn't shown stays in the page with `hidden`, so its ids can still be found. Without
 * `shown` the row is visible.
 */
const MetaRow = ({ label, children, id, labelId, valueId, shown = true }: MetaRowProps) => (
  <div id={id} class="meta-row" hidden={!shown}>
    <span id={labelId} class="meta-label">
      {label}
    </span>
    <span id={valueId} class="meta-value" {...editable}>
      {children}
    </span>
  </div>
);

/**
 * Rows that depend on the document's type are hidden, while the address row is left out altogether
 * when there is no address. Manager and phone keep their rows even when empty, so they can be
 * filled in by hand.
 */
function Meta({ doc }: Props) {
  const { name, bizNumber, manager, location, phone, email, bizType } = doc.recipient;
  const texts = textsOfType(doc, doc.type);
  const shown = rowsShownForType(doc, doc.type);
  // One key serves as the element's id and as the name of its flag, and its type admits only keys
  // that `rowsShownForType` returns.
  const switchable = (id: keyof typeof shown) => ({ id, shown: shown[id] });
  return (
    <div class="meta">
      <MetaRow label={texts['doc-no-label']} labelId="doc-no-label" valueId="doc-no-val">
        {texts['doc-no-val']}
      </MetaRow>
      <MetaRow label={texts['doc-date-label']} labelId="doc-date-label" valueId="doc-date-val">
        {texts['doc-date-val']}
      </MetaRow>
      <MetaRow label="유효기간" {...switchable('doc-valid-row')}>
        {validPeriodOf(doc)}
      </MetaRow>
      <MetaRow label="수 신 처">{name && <b>{nameOnPapers(name)}</b>}</MetaRow>
      <MetaRow label="사업자번호" {...switchable('doc-bizno-row')}>
        {bizNumber}
      </MetaRow>
      <MetaRow label="담 당 자">{manager}</MetaRow>
      <MetaRow label="연 락 처">{phone}</MetaRow>
      <MetaRow label="이 메 일" {...switchable('doc-email-row')}>
        {email}
      </MetaRow>
      <MetaRow label="업태/종목" {...switchable('doc-biztype-row')}>
        {bizType}
      </MetaRow>
      {location && <MetaRow label="주 소">{location}</MetaRow>}
    </div>
  );
}

/**
 * A label is either a key of the amounts' texts or the printed words themselves; `Figures` tells
 * them apart by looking it up.
 */
const SUMMARY_ROWS = [
  { class: 'summary-head', label: 'top-grand-label', id: 'top-grand-val' },
  { class: 'summary-row', label: '금액 (부가세 별도)', id: 'top-supply-val' },
  { class: 'summary-row', label: '부 가 세 (10%)', id: 'top-vat-val' },
] as const;

/**
 * `row` names the flag that decides whether the line is shown, and becomes the id of its element.
 * Lines without it are shown for every type of document.
 */
const TOTAL_ROWS = [
  { class: 'part', label: '합 계 (VAT 별도)', id: 'bot-supply-val' },
  { class: 'part', label: '부 가 세 (10%)', id: 'bot-vat-val' },
  { class: 'grand', label: 'bot-grand-label', id: 'bot-grand-val' },
  { class: 'part', label: 'settled-label', id: 'settled-val', row: 'settled-row' },
  { class: 'grand', label: '남 은 금 액', id: 'rest-val', row: 'rest-row' },
] as const;

/**
 * Serves both the summary at the top and the totals under the table. A label found among the
 * amounts is replaced by its text and gives the span its id; any other is printed as it stands and
 * gets no id.
 */
function Figures({ doc, rows }: Props & { rows: typeof SUMMARY_ROWS | typeof TOTAL_ROWS }) {
  // The wider type allows a lookup with printed words, which then gives undefined. Since `??`
  // falls back only on null or undefined, an empty text stays empty and doesn't expose its key.
  const amounts: Record<string, string> = textsOfAmounts(doc.priced);
  const shown = rowsShownForType(doc, doc.type);
  return rows.map((row) => (
    <div class={row.class} {...('row' in row && { id: row.row, hidden: !shown[row.row] })}>
      <span id={row.label in amounts ? row.label : undefined}>{amounts[row.label] ?? row.label}</span>
      <span id={row.id} class="figure" {...editable}>
        {amounts[row.id]}
      </span>
    </div>
  ));
}

/**
 * The first of each pair is both the CSS class and the key of the cell in what `cellsOf` returns,
 * so the two have to be renamed together. The order here is the order on paper.
 */
const COLUMNS = [
  ['name', '품목명'],
  ['spec', '규격 / 사양'],
  ['qty', '수량'],
  ['price', '단가'],
  ['amount', '금액'],
  ['note', '비고'],
] as const;

/**
 * The number has to stand whole before the unit at the end of the spec. The lookbehind rejects the
 * tail of a decimal, a grouped number or a dimension: neither "1.32평" nor "3x32평" yields 32. Its
 * `\d` keeps the search from starting inside a number and finding 2 instead.
 */
const AREA = new RegExp(`(?<![\\d.,x×*])(\\d+) ?(${UNIT})$`, 'i');

/** Floors and walls are priced by their area, which the spec often names: 32 of "강마루 32평" are 평. */
function areaUnitOf({ spec, qty }: DocumentLine): string | undefined {
  // Without a match `count` is undefined, and `Number` makes it NaN, which equals no quantity, so
  // the function returns undefined.
  const [, count, unit = ''] = AREA.exec(spec) ?? [];
  // The quantity must equal the named area: "강마루 32평" with quantity 32 gives 평, but with quantity
  // 1 it is one job of that size and gives nothing. The unit is returned as the spec spells it.
  return Number(count) === qty && ['평', '㎡'].includes(measureOf(unit)) ? unit : undefined;
}

/**
 * The unit split off the spec comes first, then the area's, and 식 when neither is found.
 */
function cellsOf(line: DocumentLine) {
  const { size, unit } = splitSpec(line.spec);
  return {
    name: line.name,
    spec: size,
    qty: `${line.qty} ${unit || areaUnitOf(line) || '식'}`,
    price: amountOrDash(line.unitPrice),
    amount: amountOrDash(line.amount),
    note: line.note,
  };
}

function Items({ doc, children }: Props & { children: ComponentChildren }) {
  const { priced, memo } = doc;
  const rows = linesOnPaper(priced).map(cellsOf);
  // Without a memo 7 rows are still roomy and 8 are dense. With one, 4 lines are enough; that test
  // counts the document's own lines, not the rows on paper.
  const isDense = rows.length > ROOMY_ROWS || (!!memo && priced.lines.length > 3);
  // Called with an empty object and no index, it draws a blank row without a number, whose cells
  // can still be typed in.
  const row = (cells: Partial<ReturnType<typeof cellsOf>>, index?: number) => (
    <tr class="line">
      <td class="no">{index}</td>
      {COLUMNS.map(([column]) => (
        <td class={column} {...editable}>
          {cells[column]}
        </td>
      ))}
    </tr>
  );
  return (
    <table class={isDense ? 'items dense' : 'items'}>
      <thead>
        <tr>
          <th class="no">No.</th>
          {COLUMNS.map(([column, label]) => (
            <th class={column}>{label}</th>
          ))}
        </tr>
      </thead>
      <RowsWithEnding rows={rows.map((cells, index) => row(cells, index + 1))}>
        {Array.from({ length: MIN_ROWS - rows.length }, () => row({}))}
        {children}
      </RowsWithEnding>
    </table>
  );
}

function Notices({ doc }: Props) {
  // The keys of the notices are built from their index, so both lookups are widened to plain
  // strings. A notice whose key has no flag gives undefined and is therefore hidden.
  const texts: Record<string, string> = textsOfType(doc, doc.type);
  const shown: Record<string, boolean> = rowsShownForType(doc, doc.type);
  return (
    <div class="notices">
      <div class="notice-heading">
        <span class="notice-bar" />
        <span {...editable}>기타 안내사항</span>
      </div>
      <div class="notice-box" {...editable}>
        <div id="notice-line-0">{textsOfAmounts(doc.priced)['notice-line-0']}</div>
        {doc.notices.map((notice, index) => (
          <div id={`notice-${index}`} hidden={!shown[`notice-${index}`]}>
            <span id={`notice-no-${index}`}>{texts[`notice-no-${index}`]}</span>
            {notice}
          </div>
        ))}
      </div>
      {doc.profile.bankAccount && (
        <div class="bank" {...editable}>{`입금계좌 : ${doc.profile.bankAccount}`}</div>
      )}
    </div>
  );
}

/**
 * Without a representative's name the company signs.
 */
function Signatures({ doc }: Props) {
  const { ceoName, companyName, stampDataUrl } = doc.profile;
  const texts = textsOfType(doc, doc.type);
  return (
    <table class="sign">
      <tbody>
        <tr>
          <th id="sign-th-left">{texts['sign-th-left']}</th>
          <th id="sign-th-right">{texts['sign-th-right']}</th>
        </tr>
        <tr>
          <td id="sign-left" {...editable}>
            {texts['sign-left']}
          </td>
          <td {...editable}>
            <div class="signer">
              <span>{ceoName || companyName}</span>
              {stampDataUrl && <img id="sheet-stamp-img" src={stampDataUrl} alt="직인" />}
            </div>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

const LETTERS_IN_LINE = 55;
/**
 * An estimate by letter count, not a measurement. An empty line has length 0 but still takes one
 * line, hence the `Math.max`. Lines of 120, 0 and 10 letters count as 3 + 1 + 1 = 5.
 */
const linesOf = (text: string) =>
  text.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / LETTERS_IN_LINE)), 0);

/**
 * The extra one is the number column, which isn't in `COLUMNS`; the ending rows span all 7.
 */
const ALL_COLUMNS = COLUMNS.length + 1;

export function QuoteSheet({ doc }: Props) {
  const texts = textsOfType(doc, doc.type);
  // Stands once, at the very end: after the signatures when there are no images, otherwise under
  // the last image.
  const greeting = (
    <div id="sheet-footer-greeting" {...editable}>
      {texts['sheet-footer-greeting']}
    </div>
  );
  const memo = doc.memo && (
    <div class="memo" {...editable}>
      <b id="memo-heading">{texts['memo-heading']}</b>
      <br />
      {doc.memo}
    </div>
  );
  const closing = (
    <>
      <div class="closing">
        <Notices doc={doc} />
        <Signatures doc={doc} />
      </div>
      {doc.images.length === 0 && greeting}
    </>
  );
  // Six estimated lines still fit in the table, seven don't. The notices and signatures then move
  // below it together with the memo, which keeps their order, while the totals stay in the table.
  // An empty memo counts as one line and is never long.
  const isMemoLong = linesOf(doc.memo) > LONGEST_MEMO_IN_TABLE;
  return (
    <div id="quote-sheet-root" class={`quote-sheet theme-${doc.theme}`} spellcheck={false}>
      <div class="head">
        <div class="title">
          <h1 id="sheet-main-title" {...editable}>
            {texts['sheet-main-title']}
          </h1>
          <div id="sheet-sub-en">{texts['sheet-sub-en']}</div>
          <div class="title-bar" />
        </div>
        <Supplier doc={doc} />
      </div>
      <div class="overview">
        <Meta doc={doc} />
        <div class="summary">
          <Figures doc={doc} rows={SUMMARY_ROWS} />
        </div>
      </div>
      <Items doc={doc}>
        <EndingRow span={ALL_COLUMNS}>
          <div class="totals">
            <Figures doc={doc} rows={TOTAL_ROWS} />
          </div>
          {!isMemoLong && memo}
        </EndingRow>
        <EndingRow span={ALL_COLUMNS}>{!isMemoLong && closing}</EndingRow>
      </Items>
      {isMemoLong && (
        <div class="ending">
          {memo}
          {closing}
        </div>
      )}
      {doc.images.map((source, index) => (
        <div class="attached">
          {index === 0 && <b id="images-heading">{texts['images-heading']}</b>}
          <img src={source} alt={`첨부 ${index + 1}`} />
          {index === doc.images.length - 1 && greeting}
        </div>
      ))}
    </div>
  );
}
