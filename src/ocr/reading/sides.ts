/** What a paper says about its supplier and its buyer, and what names nobody: rows, remarks, sites, bank and card lines. */
import { isHeadLine } from '../../books/tables/headings';
import { isItemRow } from './items';
import { findBizNumbers } from './text';

export interface Sides {
  supplier: string;
  buyer: string;
  /** Where the paper doesn't say whom it describes. */
  unsided: string;
  /** Of that, what stands above the rows: a till prints its shop there. */
  head: string;
}
type Side = 'supplier' | 'buyer' | 'unsided';

/** Who is paid, and who pays, on the proof of a transfer. */
const PAYEE = '받[는으신은]+\\s?(?:분|사람)|수취인|입금계좌\\s*예금주';
const PAYER = '보[내낸][는신]*\\s?(?:분|사람)|송금인|[입출]금[자인]|의뢰인|출금계좌\\s*예금주';

/** "(공급받는자 보관용)" says whose copy it is, and "공급자 확인" who signs. */
const COPY_MARK = /[([]?\s*(?:공급받는자|공급자)\s*(?:(?:보관)?용|확인|서명|날인)\s*[)\]]?/g;
/** What a paper calls who is paid, and who pays: on an invoice, for a lease, in a contract, on a receipt. */
const SUPPLIER =
  '공급(?:자|하는\\s?자|업체)|납품업체|드리는\\s?[분곳]|수주[처자]|임대인|수급사업자|수급인|매도인|영수[인자]|청구인|차주';
const BUYER = '공급받는자|발주[처자]|임차인|도급인|원사업자|매수인';
const sideWord = (buyer: string, supplier: string) => ({
  word: new RegExp(
    `\\[?(?<![가-힣])(${buyer}|${supplier})(?![가-힣])\\]?(?:\\s?\\([갑을]\\))?[ \\t:：|]*`,
    'g',
  ),
  isBuyer: new RegExp(`^(?:${buyer})$`),
});
const OF_TRADE = sideWord(BUYER, SUPPLIER);
const OF_TRANSFER = sideWord(PAYER, PAYEE);
const DETAIL = /상호|등록번호|성명|대표자|주소|소재지|업태|전화|TEL/;
const BANKS = '농협|국민|신한|우리|하나|기업|IBK|KB|NH|SC|씨티|수협|신협|새마을|우체국|카카오|토스|케이';
const MENTIONS = [
  // 국민약국 현장 12/22~12/24
  /^.*\s현장(?=\s|$).*$/,
  /(?<![가-힣])(?:비\s*고|적\s*요|메\s*모|참\s*고|특기사항|건\s*명|공\s*사\s*명|현\s*장(?:\s*명)?|납품\s*장소|설치\s*장소|배송지|도착지|시공처)(?=[\s:：|]).*$/,
  /(?:입금\s*)?계좌.*$|예금주.*$|(?:카드사|매입사|발급사|카드\s*종류|카드명)(?=[\s:：|]).*$/,
  new RegExp(`(?:${BANKS})(?:은행|뱅크)?\\s*\\d[\\d-]{8,}.*$`),
  /^\s*[※*].*$/,
];

const withoutMentions = (line: string) => MENTIONS.reduce((rest, pattern) => rest.replace(pattern, ''), line);

/** Two firms side by side: the line splits where its first label comes again. */
function halvesOf(line: string): readonly string[] {
  const label = line.match(DETAIL)?.[0];
  const again = label ? line.indexOf(label, line.indexOf(label) + label.length) : -1;
  if (again > 0) return [line.slice(0, again), line.slice(again)];
  const cells = line.split('\t');
  return cells.length === 2 ? cells : [line];
}

/** A page that was read column by column names both sides first, and then both firms, in the same order. */
function untangled(found: Record<Side, string[]>, order: readonly Side[]): Record<Side, string[]> {
  const [first, second] = order;
  const holding = (['supplier', 'buyer', 'unsided'] as const).filter((side) =>
    found[side].some((line) => findBizNumbers(line).length),
  );
  const [both] = holding;
  if (!first || !second || !both || holding.length > 1 || both === first) return found;
  const numbered = found[both].flatMap((line, at) => (findBizNumbers(line).length ? [at] : []));
  if (numbered.length !== 2) return found;
  const parts = { [first]: found[both].slice(0, numbered[1]), [second]: found[both].slice(numbered[1]) };
  return { ...found, ...parts };
}

export function splitSides(lines: readonly string[], isTransfer = false): Sides {
  const { word: sideWords, isBuyer } = isTransfer ? OF_TRANSFER : OF_TRADE;
  const found: Record<Side, string[]> = { supplier: [], buyer: [], unsided: [] };
  const head: string[] = [];
  let current: Side = 'unsided';
  let columns: readonly Side[] = [];
  const order = new Set<Side>();
  let isAboveRows = true;
  const add = (side: Side, text: string) => {
    if (!text.trim()) return;
    found[side].push(text.trim());
    if (side === 'unsided' && isAboveRows) head.push(text.trim());
  };
  // On the proof of a transfer the sum may stand in the next cell.
  const nameBehind = (text: string) => (isTransfer ? (text.trim().split('\t')[0] ?? '') : text);
  for (const raw of lines) {
    // The account's holder is who is paid, also beside the sum.
    const isHolder = isTransfer && raw.search(sideWords) >= 0;
    if (!isHolder && (isItemRow(raw) || isHeadLine(raw))) {
      [current, columns, isAboveRows] = ['unsided', [], false];
      continue;
    }
    const line = isHolder ? raw : withoutMentions(raw.replace(COPY_MARK, ''));
    const words = [...line.matchAll(sideWords)];
    const sides = words.map(([, word]): Side => (isBuyer.test(word!) ? 'buyer' : 'supplier'));
    for (const side of sides) order.add(side);
    if (words.length) {
      add('unsided', line.slice(0, words[0]!.index));
      for (const [at, { 0: word, index }] of words.entries())
        add(sides[at]!, nameBehind(line.slice(index + word.length, words[at + 1]?.index)));
      columns = sides.length === 2 ? sides : [];
      current = sides.length === 1 ? sides[0]! : 'unsided';
    } else {
      const halves = columns.length ? halvesOf(line) : [line];
      for (const [at, half] of halves.entries()) add(halves.length === 2 ? columns[at]! : current, half);
    }
  }
  const apart = untangled(found, [...order]);
  const [supplier, buyer, unsided] = [apart.supplier, apart.buyer, apart.unsided].map((part) =>
    part.join('\n'),
  ) as [string, string, string];
  return { supplier, buyer, unsided, head: head.join('\n') };
}
