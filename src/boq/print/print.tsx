/*
 * Turns a project and its computed result into a complete HTML document and shows it ready to
 * print. The mode picks the body, the title and the page direction; the chosen workbook theme
 * supplies the colours as CSS variables. The document is finished as text first and then written
 * into a window, either the viewer that the page offers or a new browser window. Nothing is
 * computed here: the amounts come in with the result.
 */
import { documentHtml } from '../../ui/document/html';
import type { BoqCostResult } from '../model/engine';
import { projectTitle } from '../model/projects';
import type { BoqProject } from '../model/types';
import { page, toast } from '../page';
import { getSelectedXlsxThemeKey, themeOf, type XlsxTheme } from '../workbook/themes';
import { CivilianQuote } from './civilian-quote';
import css from './print.css?inline';
import { StatementSet } from './statement';

export type PrintMode = 'full' | 'civilian';

/** The colours are stored with their opacity in front. */
const themeCss = ({ name: _, ...colours }: XlsxTheme) =>
  `:root{${Object.entries(colours)
    .map(([name, colour]) => `--${name}:#${colour.slice(-6)}`)
    .join(';')}}`;

function reportHtml(mode: PrintMode, project: BoqProject, result: BoqCostResult, theme: XlsxTheme) {
  const isCivilian = mode === 'civilian';
  const title = projectTitle(project);
  const kind = isCivilian ? '민간 고객용 견적서' : `관급 정식 내역서 · ${theme.name}`;
  // The theme's variables and the page margins come before the stylesheet, so a rule in the
  // stylesheet wins over an equal one here. Only the full statement, with its thirteen columns, is
  // set in landscape.
  return documentHtml(
    <>
      <div class="print-bar no-print">
        <b>
          🏗️ {title} ({kind})
        </b>
        <button data-print="">🖨️ A4 인쇄 / PDF 저장</button>
      </div>
      {isCivilian ? (
        <CivilianQuote project={project} result={result} />
      ) : (
        <StatementSet project={project} result={result} />
      )}
    </>,
    {
      title: `${title} ${isCivilian ? '민간 견적서' : '관급 내역서'}`,
      landscape: !isCivilian,
      css: `${themeCss(theme)}@page{margin:10mm 9mm 12mm 9mm}${css}`,
    },
  );
}

/** Shows the project as a document to print: in the page's viewer, or else in a window of its own. */
export function printZodazBoqReport(mode: PrintMode, project: BoqProject, result: BoqCostResult): void {
  // Made before a window is opened, so an error while rendering leaves no empty window behind.
  const html = reportHtml(mode, project, result, themeOf(getSelectedXlsxThemeKey()));
  // Undefined when the page has its own viewer, null when the browser blocks the window. In the
  // second case there is no viewer to fall back on either, so the view stays empty and the user is
  // asked to allow pop-ups.
  const popup = page.openInAppPrintWindow ? undefined : window.open('', '_blank');
  const view = popup ?? page.openInAppPrintWindow?.();
  if (!view) {
    toast('팝업 차단을 해제해 주세요.', 'warn');
    return;
  }
  // Opening clears what the window held, and closing ends the parsing. The print button can be
  // looked up only after the text has been written.
  view.document.open();
  view.document.write(html);
  view.document.close();
  // The viewer takes care of the document's button itself.
  popup?.document.querySelector('[data-print]')?.addEventListener('click', () => popup.print());
}
