/** The workbook's one style sheet: its cell formats, which the sheets name by their position. */
import { themeOf } from './themes';
import { MAIN_NAMESPACE, XML_DECLARATION } from './xml';

/**
 * Custom number formats start at 164, as lower ids are reserved for built-in ones. These two have
 * names because `cellFormat` also shrinks their cells to fit: a number too wide for its column
 * would show as a row of # signs.
 */
const RATE = 166;
const TOTAL = 167;

/**
 * The codes go into an XML attribute as they stand, so quotes and angle brackets must be written
 * as entities here. The three parts of a code are for positive, negative and zero, which is why a
 * zero amount prints as a dash.
 */
const NUMBER_FORMATS: [id: number, code: string][] = [
  [164, '#,##0;-#,##0;&quot;-&quot;'],
  // With "0.##", a whole quantity would end in a bare point: large ones have the format above.
  [165, '[&gt;=1000]#,##0.##;[=0]&quot;-&quot;;General'],
  // All digits of a rate: whoever checks the amount multiplies by what is printed.
  [RATE, '0.00##########'],
  [TOTAL, '₩#,##0;-₩#,##0;&quot;-&quot;'],
];

/**
 * The empty string leaves the horizontal attribute out, so the spreadsheet aligns by content.
 */
type Align = '' | 'left' | 'center' | 'right';

/** Number format, font, fill, border, horizontal alignment, and whether long text wraps. */
const CELL_FORMATS: [format: number, font: number, fill: number, border: number, Align, wrap?: 1][] = [
  [0, 0, 0, 0, ''],
  [0, 3, 0, 0, 'center'],
  [0, 3, 0, 4, 'center'],
  [0, 4, 0, 0, 'center'],
  [0, 5, 0, 0, 'left', 1],
  [TOTAL, 5, 0, 6, 'right'],
  [0, 6, 0, 0, 'left', 1],
  [0, 2, 2, 3, 'center', 1],
  [0, 0, 0, 1, 'left', 1],
  [0, 0, 0, 1, 'center'],
  [164, 0, 0, 1, 'right'],
  [165, 0, 0, 1, 'right'],
  [0, 0, 0, 2, 'left', 1],
  [0, 0, 0, 2, 'center'],
  [RATE, 0, 0, 2, 'right'],
  [164, 0, 0, 2, 'right'],
  [0, 7, 0, 2, 'left', 1],
  [0, 0, 4, 2, 'left', 1],
  [0, 0, 4, 2, 'center'],
  [RATE, 0, 4, 2, 'right'],
  [164, 0, 4, 2, 'right'],
  [164, 1, 5, 2, 'right'],
  [0, 1, 9, 3, 'left'],
  [0, 1, 9, 3, 'center'],
  [164, 1, 9, 3, 'right'],
  [0, 1, 3, 1, 'left', 1],
  [0, 1, 3, 1, 'center'],
  [164, 1, 3, 1, 'right'],
  [0, 0, 6, 1, 'left', 1],
  [0, 0, 6, 1, 'center'],
  [164, 0, 6, 1, 'right'],
  [0, 0, 7, 1, 'left', 1],
  [0, 0, 7, 1, 'center'],
  [164, 0, 7, 1, 'right'],
  [0, 0, 8, 1, 'left', 1],
  [0, 0, 8, 1, 'center'],
  [164, 0, 8, 1, 'right'],
  [0, 1, 10, 5, 'center'],
  [164, 1, 10, 5, 'right'],
  [0, 0, 0, 0, 'left'],
  [TOTAL, 1, 0, 6, 'right'],
  [TOTAL, 0, 0, 0, 'right'],
  [0, 5, 0, 6, 'left'],
  [0, 7, 4, 2, 'center'],
  [0, 0, 0, 0, 'left', 1],
];

const BLACK = 'FF000000';

/**
 * Takes the count from the children, so it can't disagree with the entries when one is added.
 */
const list = (tag: string, children: string[]) =>
  `  <${tag} count="${children.length}">\n${children.map((child) => `    ${child}\n`).join('')}  </${tag}>\n`;

const font = (size: number, color = BLACK, bold = false) =>
  `<font>${bold ? '<b/>' : ''}<sz val="${size}"/><color rgb="${color}"/><name val="맑은 고딕"/></font>`;

const solid = (color: string) =>
  `<fill><patternFill patternType="solid"><fgColor rgb="${color}"/></patternFill></fill>`;

const side = (name: string, style: string, color: string) =>
  `<${name} style="${style}"><color rgb="${color}"/></${name}>`;

/**
 * Turns one row of `CELL_FORMATS` into an `xf` element. The row's position is the number that the
 * sheets pass for a cell, so a new format belongs at the end: one inserted higher up would shift
 * the look of all cells that use a later number.
 */
function cellFormat([numFmtId, fontId, fillId, borderId, horizontal, wrap]: (typeof CELL_FORMATS)[number]) {
  // An id of 0 or an empty alignment is falsy and drops out, so only the attributes that apply are
  // joined.
  const applied = [
    numFmtId && ' applyNumberFormat="1"',
    horizontal && ' applyFont="1"',
    fillId && ' applyFill="1"',
    borderId && ' applyBorder="1"',
  ].filter(Boolean);
  return (
    `<xf numFmtId="${numFmtId}" fontId="${fontId}" fillId="${fillId}" borderId="${borderId}" xfId="0"` +
    `${applied.join('')} applyAlignment="1">` +
    `<alignment${horizontal && ` horizontal="${horizontal}"`} vertical="center"${wrap ? ' wrapText="1"' : ''}${numFmtId === RATE || numFmtId === TOTAL ? ' shrinkToFit="1"' : ''}/></xf>`
  );
}

/**
 * Puts the parts in the order that the SpreadsheetML schema prescribes. Fonts, fills and borders
 * are referred to by position: format 21 with font 1, fill 5 and border 2 is bold 9-point text on
 * the theme's yellow between dotted lines. Reordering a list changes cells without any error. An
 * unknown theme key gives the original theme.
 */
export function buildZodazStylesXml(themeKey = 'zodaz_original'): string {
  const theme = themeOf(themeKey);
  const thin = (name: string) => side(name, 'thin', theme.borderColor);
  // Left and right edges are thin in the theme's colour for every `box`; only the top and bottom
  // differ.
  const sides = thin('left') + thin('right');
  const box = (top: string, bottom: string) => `<border>${sides}${top}${bottom}</border>`;
  const medium = (name: string) => side(name, 'medium', BLACK);
  // Spreadsheets reserve the first two fills for none and gray125, whatever is written there, so
  // the theme's colours begin at position 2.
  return [
    `${XML_DECLARATION}<styleSheet xmlns="${MAIN_NAMESPACE}">\n`,
    list(
      'numFmts',
      NUMBER_FORMATS.map(([id, code]) => `<numFmt numFmtId="${id}" formatCode="${code}"/>`),
    ),
    list('fonts', [
      font(9),
      font(9, BLACK, true),
      font(9, theme.headerText, true),
      font(15, BLACK, true),
      font(24, BLACK, true),
      font(12, BLACK, true),
      font(10),
      font(8, 'FF333333'),
    ]),
    list('fills', [
      '<fill><patternFill patternType="none"/></fill>',
      '<fill><patternFill patternType="gray125"/></fill>',
      solid(theme.headerBg),
      solid(theme.creamBg),
      solid(theme.peachBg),
      solid(theme.yellowBg),
      solid(theme.greenBg),
      solid(theme.blueBg),
      solid(theme.grayBg),
      solid(theme.subBg),
      solid(theme.totalBg),
    ]),
    list('borders', [
      '<border><left/><right/><top/><bottom/><diagonal/></border>',
      box(thin('top'), thin('bottom')),
      box(side('top', 'dotted', 'FF888888'), side('bottom', 'dotted', 'FF888888')),
      box(medium('top'), medium('bottom')),
      `<border>${medium('left')}${medium('right')}${medium('top')}${medium('bottom')}</border>`,
      box(medium('top'), side('bottom', 'double', BLACK)),
      `<border><left/><right/><top/>${side('bottom', 'thin', BLACK)}</border>`,
    ]),
    list('cellStyleXfs', ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>']),
    list('cellXfs', CELL_FORMATS.map(cellFormat)),
    list('cellStyles', ['<cellStyle name="Normal" xfId="0" builtinId="0"/>']),
    '</styleSheet>',
  ].join('');
}
