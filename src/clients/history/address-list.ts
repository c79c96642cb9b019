/** An address list that was copied in a spreadsheet: one client in each row, under a row of headings. */
import { type ClientProfile, readClient } from '../../books/party/client-record';
import { buildClientRecord, type ClientFields } from '../../books/party/clients';
import { findClient } from '../../books/party/master';
import { isNoParty, resolveParty } from '../../books/party/vendors';
import { cellsByLine } from '../../books/quotes/copied-table';
import { mayChangeClients } from '../../core/data/editing';
import { commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { ClientRecord } from '../../core/types';
import { formatBizNumber } from '../../core/values/text';
import { confirmAction, pastedText } from '../../ui';
import { profileDraft, toggleClientProfileEditor } from './profile';

type Column = keyof ClientProfile;

/** The first that fits: "대표 전화" is a number, and "거래처 코드" nothing that a card has. */
const HEADINGS: readonly [Column, RegExp][] = [
  ['name', /^(?:상호|거래처|업체|회사|고객|법인|이름|성명)(?:명|이름)?(?:$|[(/])/],
  ['bizNumber', /사업자.*번호|^등록번호/],
  ['phone', /전화|연락처|휴대|핸드폰|모바일|^hp|^tel/i],
  ['email', /메일|mail/i],
  ['location', /주소|소재지/],
  ['bizType', /업태|종목|업종/],
  ['manager', /대표|담당/],
  ['grade', /구분|유형/],
  ['memo', /비고|메모|특이사항|참고/],
];
/**
 * Spaces are taken out of the heading before the patterns see it, so "상 호" is read like "상호". A
 * heading that fits no pattern gives undefined, and readRow then skips that whole column.
 */
const columnOf = (heading: string) =>
  HEADINGS.find(([, pattern]) => pattern.test(heading.replace(/\s/g, '')))?.[0];

/**
 * Buying words make a partner unless a selling word stands beside them: "외주" gives 'partner',
 * "매입/매출" gives 'normal', and so does any text without a buying word.
 */
const gradeOf = (kind: string) =>
  /매입|외주|협력|하청/.test(kind) && !/매출/.test(kind) ? 'partner' : 'normal';

/**
 * Cells are matched to columns by position, so a short row leaves its last fields unset and cells
 * beyond the headings are ignored. With 업태 "제조" and 종목 "인쇄" the result is bizType "제조 / 인쇄".
 */
function readRow(columns: readonly (Column | undefined)[], cells: readonly string[]): ClientFields {
  const fields: ClientFields = { name: '' };
  for (const [at, column] of columns.entries()) {
    const cell = cells[at];
    if (!column || !cell) continue;
    // 업태 and 종목 are two columns; of two numbers the first is called.
    if (!fields[column]) fields[column] = cell;
    else if (column === 'bizType') fields.bizType += ` / ${cell}`;
  }
  if (fields.bizNumber) fields.bizNumber = formatBizNumber(fields.bizNumber);
  // The loop stored the cell's own words, which become a grade here. A list without that cell
  // leaves the grade unset, where gradeOf would have answered 'normal'.
  if (fields.grade) fields.grade = gradeOf(fields.grade);
  return fields;
}

interface AddressList {
  clients: ClientFields[];
  /** Names that stand in it again, perhaps for somebody else. */
  repeated: string[];
}

function readAddressList(copied: string): AddressList {
  const rows = cellsByLine(copied);
  // A row counts as the headings when it has a name column and at least one more known column. A
  // title line with the single cell "거래처" is passed over this way.
  const head = rows.findIndex((cells) => {
    const columns = cells.map(columnOf).filter(Boolean);
    return columns.includes('name') && columns.length > 1;
  });
  const clients = new Map<string, ClientFields>();
  const repeated = new Set<string>();
  // Without a heading row findIndex gives -1, columns stays empty and no row is read. The caller
  // then gets an empty list and asks for the headings.
  const columns = rows[head]?.map(columnOf) ?? [];
  for (const cells of columns.length ? rows.slice(head + 1) : []) {
    const client = readRow(columns, cells);
    if (isNoParty(client.name)) continue;
    // The first row of a name wins. Cells of a later row are dropped, not merged, even where the
    // first row was blank.
    if (clients.has(client.name)) repeated.add(client.name);
    else clients.set(client.name, client);
  }
  return { clients: [...clients.values()], repeated: [...repeated] };
}

/** A card that exists gets only what it lacks. */
function recordOf(client: ClientFields): ClientRecord {
  const { name } = resolveParty(client.name);
  const stored = findClient(name);
  const known = stored ? readClient(stored) : undefined;
  // For a stored card with a phone but no email, the list's phone is dropped and its email kept. A
  // new client keeps all columns. The resolved name is spread last, so it replaces the spelling of
  // the list.
  const missing = Object.entries(client).filter(([column]) => !known?.[column as Column]);
  return buildClientRecord({ ...Object.fromEntries(missing), name }, stored);
}

const SHOWN = 3;

function describe({ clients, repeated }: AddressList): string {
  // This is the same lookup as in recordOf, so the number told in the question fits the cards that
  // will be filled up.
  const known = clients.filter(({ name }) => findClient(resolveParty(name).name)).length;
  const lines = clients
    .slice(0, SHOWN)
    .map(({ name, manager, phone, bizNumber }) =>
      [name, manager, phone, bizNumber].filter(Boolean).join(' · '),
    );
  return [
    ...lines,
    ...(clients.length > SHOWN ? [`… 외 ${clients.length - SHOWN}곳`] : []),
    ...(known ? ['', `이미 있는 ${known}곳은 비어 있는 칸만 채웁니다.`] : []),
    ...(repeated.length ? ['', `두 번 적힌 이름은 첫 줄만 등록합니다: ${repeated.join(', ')}`] : []),
  ].join('\n');
}

/** Cells that are pasted into the form of one client are a list of clients. */
export async function pasteAddressList(event: ClipboardEvent): Promise<void> {
  const text = pastedText(event);
  // Text without a tab is left to the browser, which pastes it into the field as usual. From
  // preventDefault on, nothing reaches the field, even if the list is then refused.
  if (!text.includes('\t')) return;
  event.preventDefault();
  if (!mayChangeClients()) return;
  const list = readAddressList(text);
  const { length } = list.clients;
  if (!length)
    return showToast(
      '거래처 명단은 [상호], [연락처] 같은 제목이 적힌 줄까지 함께 복사해 붙여넣어 주세요.',
      'warn',
    );
  const question = { title: '거래처 명단 등록', text: describe(list), confirmLabel: `${length}곳 등록` };
  if (!(await confirmAction(question))) return;
  // An editor with unsaved typing stays open. The records are built after the answer, so they are
  // compared with the cards as they stand at that moment.
  if (!profileDraft.isDirty()) toggleClientProfileEditor(false);
  await toastWhenSaved(
    commitRows({ cal_clients: list.clients.map(recordOf) }),
    `🏢 거래처 ${length}곳이 등록되었습니다!`,
  );
}
