/** The parts of a workbook around its worksheets. */
import {
  CONTENT_TYPES,
  escXml,
  MAIN_NAMESPACE,
  PACKAGE_RELATIONSHIPS,
  RELATIONSHIP_TYPES,
  XML_DECLARATION,
} from './xml';
import type { ZipFileEntry } from './zip';

/**
 * The place of a sheet in the array that the package is built from settles its file name, its ids
 * and the order of the tabs.
 */
export interface XlsxSheetDef {
  name: string;
  /** Rows repeated on every printed page, such as `$1:$4`; empty for none. */
  printTitles: string;
  /**
   * The worksheet's complete XML, stored as it stands; its texts must be escaped already.
   */
  xml: string;
}

const SPREADSHEET = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/**
 * Attributes and children go in verbatim, so whoever calls this escapes what needs it, as is done
 * below for the sheet names.
 */
const part = (root: string, attributes: string, children: string[]) =>
  `${XML_DECLARATION}<${root} ${attributes}>\n${children.map((child) => `  ${child}\n`).join('')}</${root}>`;

/**
 * An id has to be unique only within its own `.rels` part. The target is read from the folder of
 * the part that owns the relationships: `xl/workbook.xml` from the root, but
 * `worksheets/sheet1.xml` from `xl/`.
 */
const relationship = (id: number, type: string, target: string) =>
  `<Relationship Id="rId${id}" Type="${RELATIONSHIP_TYPES}/${type}" Target="${target}"/>`;

const override = (name: string, type: string) =>
  `<Override PartName="${name}" ContentType="${SPREADSHEET}.${type}+xml"/>`;

export function buildXlsxPackageEntries(sheets: readonly XlsxSheetDef[], styles: string): ZipFileEntry[] {
  // Relative to `xl/`, as the workbook's relationships need it. The content types and the entry
  // names put the folder in front, and all three must agree for a sheet to be found.
  const file = (index: number) => `worksheets/sheet${index + 1}.xml`;
  // `localSheetId` counts from 0, the other ids from 1: titles on the second sheet get
  // `localSheetId="1"`, though that sheet is `rId2`. The index is the one among all sheets, also
  // when those before it have no titles.
  const titles = sheets.flatMap(({ name, printTitles }, index) =>
    printTitles
      ? [
          `<definedName name="_xlnm.Print_Titles" localSheetId="${index}">'${escXml(name)}'!${printTitles}</definedName>`,
        ]
      : [],
  );
  // The styles take the id after the last sheet's, so with three sheets they are `rId4` and `rId1`
  // to `rId3` match the `r:id` of the sheets.
  return [
    {
      name: '[Content_Types].xml',
      content: part('Types', `xmlns="${CONTENT_TYPES}"`, [
        '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
        '<Default Extension="xml" ContentType="application/xml"/>',
        override('/xl/workbook.xml', 'sheet.main'),
        override('/xl/styles.xml', 'styles'),
        ...sheets.map((_, index) => override(`/xl/${file(index)}`, 'worksheet')),
      ]),
    },
    {
      name: '_rels/.rels',
      content: part('Relationships', `xmlns="${PACKAGE_RELATIONSHIPS}"`, [
        relationship(1, 'officeDocument', 'xl/workbook.xml'),
      ]),
    },
    {
      name: 'xl/workbook.xml',
      content: part('workbook', `xmlns="${MAIN_NAMESPACE}" xmlns:r="${RELATIONSHIP_TYPES}"`, [
        '<sheets>',
        ...sheets.map(
          ({ name }, index) =>
            `  <sheet name="${escXml(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
        ),
        '</sheets>',
        ...(titles.length
          ? ['<definedNames>', ...titles.map((title) => `  ${title}`), '</definedNames>']
          : []),
      ]),
    },
    {
      name: 'xl/_rels/workbook.xml.rels',
      content: part('Relationships', `xmlns="${PACKAGE_RELATIONSHIPS}"`, [
        ...sheets.map((_, index) => relationship(index + 1, 'worksheet', file(index))),
        relationship(sheets.length + 1, 'styles', 'styles.xml'),
      ]),
    },
    { name: 'xl/styles.xml', content: styles },
    ...sheets.map(({ xml }, index) => ({ name: `xl/${file(index)}`, content: xml })),
  ];
}
