/** Printable documents: complete HTML pages without script, for the viewer, the PDF writer and the mail. */
import type { ComponentChildren, HTMLAttributes } from 'preact';
import { renderToString } from 'preact-render-to-string';
import { cx } from '../classes';
import { escapeHtml } from '../text';
import baseCss from './page.css?inline';

interface DocumentOptions {
  title: string;
  landscape?: boolean;
  /** The document's own rules: `import css from './sheet.css?inline'`. They beat the base rules. */
  css?: string;
}

export function documentHtml(
  content: ComponentChildren,
  { title, landscape, css = '' }: DocumentOptions,
): string {
  const page = `@page{size:A4 ${landscape ? 'landscape' : 'portrait'};margin:10mm}`;
  return [
    `<!DOCTYPE html><html lang="ko"${landscape ? ' class="wide"' : ''}><head><meta charset="utf-8">`,
    `<title>${escapeHtml(title)}</title><style>${page}${baseCss}${css}</style></head>`,
    `<body>${renderToString(<div class="page-wrap">{content}</div>)}</body></html>`,
  ].join('');
}

/** One sheet. Longer content runs on over further printed pages; the next sheet starts a new one. */
export const A4Sheet = (props: Omit<HTMLAttributes<HTMLDivElement>, 'class'> & { class?: string }) => (
  <div {...props} class={cx('a4-sheet', props.class)} />
);

const KEPT_ROWS = 3;

interface RowsProps {
  /** The row that names the others: a page never ends with it. */
  heading?: ComponentChildren;
  rows: readonly ComponentChildren[];
  children?: ComponentChildren;
}

/**
 * The rows of a printed table and, as its children, the rows below them that need company on their page, such as totals.
 * Browsers heed `break-before: avoid` only on the page on which a table begins, but always keep a row group whole.
 */
export const HeadRow = ({ heads }: { heads: readonly string[] }) => (
  <thead>
    <tr>
      {heads.map((text) => (
        <th key={text}>{text}</th>
      ))}
    </tr>
  </thead>
);

export function RowsWithEnding({ heading, rows, children }: RowsProps) {
  const rest = rows.length - Math.min(KEPT_ROWS, Math.ceil(rows.length / 2));
  const beside = heading ? 1 : 0;
  return (
    <>
      {heading && rest > 0 && (
        <tbody class="kept-whole">
          {heading}
          {rows[0]}
        </tbody>
      )}
      {rest > beside && <tbody class="first-rows">{rows.slice(beside, rest)}</tbody>}
      <tbody class="kept-whole">
        {rest === 0 && heading}
        {rows.slice(rest)}
        {children}
      </tbody>
    </>
  );
}

/** What follows a table, as its last row. On a sheet that is taller than its content the last of them lies at the foot. */
export const EndingRow = ({ span, children }: { span: number; children: ComponentChildren }) => (
  <tr class="ending-row">
    <td colSpan={span}>{children}</td>
  </tr>
);
