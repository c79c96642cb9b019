/**
 * Made-up Korean statements and receipts, drawn as they reach the program: as a clean scan, or as a phone
 * photo that is turned a little, blurred or shadowed.
 */
import type { Browser } from 'playwright-core';

/** The user's own firm, the buyer on all of them. */
export const OWN_FIRM = { companyName: '한빛광고기획', bizNo: '214-87-30519' };

/**
 * The layout decides what `price` means: statements and tax invoices add VAT to it, till receipts
 * and card slips contain it.
 */
interface Item {
  name: string;
  spec?: string;
  qty: number;
  price: number;
}

interface Party {
  name: string;
  bizNo: string;
  owner: string;
  address: string;
  phone: string;
  trade: string;
}

/**
 * With no field set, or with zeros, the sheet is drawn as a clean scan. One value other than zero
 * makes it a photo.
 */
interface Photo {
  /** Degrees. */
  tilt?: number;
  /** Pixels of the final picture. */
  blur?: number;
  /** How dark the darkest corner is, 0 to 1. */
  shadow?: number;
  /** How far the sheet leans back, in degrees. */
  lean?: number;
}

/**
 * `bizNo`, `vendor` and `total` are the values printed in `html`, so they serve as the right
 * answers for a reader of the picture. `total` includes VAT in each layout, but no earlier
 * balance.
 */
export interface PaperDocument {
  name: string;
  bizNo: string;
  vendor: string;
  total: number;
  html: string;
}

const won = (value: number) => value.toLocaleString('en-US');
const sumOf = (items: Item[]) => items.reduce((sum, { qty, price }) => sum + qty * price, 0);
/**
 * Ten percent, rounded to whole won. `itemTable` rounds per line and the layouts round the sum,
 * which agrees as long as line amounts are multiples of ten, as they are below.
 */
const vatOf = (supply: number) => Math.round(supply / 10);

/**
 * Six strings in a row: the compiler does not notice two that are swapped, so keep to the order of
 * the parameters.
 */
const party = (
  name: string,
  bizNo: string,
  owner: string,
  address: string,
  phone: string,
  trade: string,
): Party => ({
  name,
  bizNo,
  owner,
  address,
  phone,
  trade,
});

/**
 * The page loads no font files, so both must be installed on the machine. Otherwise the browser
 * falls back to another font and the pictures differ.
 */
const SANS = "'Noto Sans CJK KR'";
const SERIF = "'Noto Serif CJK KR'";

/**
 * Height in pixels of both the body and the viewport in `photograph`. A sheet that grows taller is
 * cut off, because the body hides its overflow.
 */
const SIDE = 1750;

/**
 * Builds the whole page around a layout's `body`. The sheet is turned in its plane first and
 * leaned back after that, as CSS applies the rightmost transform first; the body's `perspective`
 * makes the lean narrow the far edge. The shadow lies over everything and darkens towards the
 * bottom right corner. `photograph` reads the width out of the text `main { width: …`, so that
 * rule has to keep its spelling.
 */
function sheet(
  font: string,
  width: number,
  body: string,
  { tilt = 0, blur = 0, shadow = 0, lean = 0 }: Photo,
) {
  // Holds a number, used just as true or false: a tilt of -0.8 counts as a photo too. A photo gets
  // a brownish table, off-white paper and a wider margin.
  const isPhoto = tilt || blur || shadow || lean;
  return `<!doctype html><meta charset="utf-8"><style>
    * { box-sizing: border-box }
    html { background: ${isPhoto ? '#8a7a68' : '#fff'} }
    body { margin: 0; height: ${SIDE}px; display: grid; place-items: center; overflow: hidden;
      filter: blur(${blur}px); perspective: 3000px }
    main { width: ${width}px; background: ${isPhoto ? '#f4f1ea' : '#fff'}; color: #1b1b1f; font-family: ${font};
      padding: ${isPhoto ? 36 : 24}px; transform: rotateX(${lean}deg) rotate(${tilt}deg) }
    h1 { text-align: center; letter-spacing: .4em; margin: 8px 0 20px; font-size: 44px }
    table { width: 100%; border-collapse: collapse; margin-bottom: 12px }
    th, td { border: 1.5px solid #444; padding: 6px 8px; font-weight: 400; text-align: left }
    .blue th, .blue td, .blue { border-color: #3157b5 } .blue th { color: #2146a5 }
    .r { text-align: right } .c { text-align: center } .row { display: flex; justify-content: space-between }
    .two { display: flex; gap: 12px } .two > * { flex: 1 } hr { border: 0; border-top: 2px dashed #555 }
    big { font-size: 1.5em; font-weight: 700 }
    .light { position: fixed; inset: 0; background: linear-gradient(115deg, transparent 35%, rgb(0 0 0 / ${shadow})) }
  </style><main>${body}</main><div class="light"></div>`;
}

/**
 * Numbers are set to the right with thousands separators, 86000 as 86,000; strings go in unchanged
 * and unescaped. A figure passed as a string would lose both.
 */
const cells = (...values: (string | number)[]) =>
  values
    .map(
      (value) =>
        `<td class="${typeof value === 'number' ? 'r' : ''}">${typeof value === 'number' ? won(value) : value}</td>`,
    )
    .join('');

/**
 * The title cell spans five rows, so a row added or removed here needs its `rowspan` changed as
 * well. Cells with `colspan="3"` fill the rows that hold a single value.
 */
function block(title: string, { name, bizNo, owner, address, trade, phone }: Party) {
  return `<table><tr><th rowspan="5" class="c" style="width:34px">${title}</th><th>등록번호</th><td colspan="3"><b>${bizNo}</b></td></tr>
    <tr><th>상호</th><td>${name}</td><th>성명</th><td>${owner}</td></tr>
    <tr><th>주소</th><td colspan="3">${address}</td></tr>
    <tr><th>업태</th><td colspan="3">${trade}</td></tr><tr><th>전화</th><td colspan="3">${phone}</td></tr></table>`;
}

/**
 * The number comes from OWN_FIRM, so both agree. A statement prints just the name of this party, a
 * tax invoice its whole block.
 */
const US = party(
  '한빛광고기획',
  OWN_FIRM.bizNo,
  '김대표',
  '서울 성동구 성수이로 88',
  '02-466-1290',
  '제조 / 간판',
);

/**
 * Leaves the table open on purpose: the callers append their rows of sums, if they have some, and
 * write `</table>` themselves. `heads` needs seven entries to match the seven cells of a row.
 */
function itemTable(items: Item[], date: string, heads: string[]) {
  const rows = items.map(({ name, spec = '', qty, price }) => {
    // Four sheets at 86,000 give a supply of 344,000 and a VAT of 34,400.
    const supply = qty * price;
    return `<tr>${cells(date, name, spec, qty, price, supply, vatOf(supply))}</tr>`;
  });
  // Fills up to six lines, like a preprinted form: two items leave four blank rows. The `Math.max`
  // is needed because `repeat` throws on a negative count, which a seventh item would cause.
  const blank = `<tr>${'<td>&nbsp;</td>'.repeat(heads.length)}</tr>`.repeat(Math.max(0, 6 - items.length));
  return `<table><tr>${heads.map((head) => `<th class="c">${head}</th>`).join('')}</tr>${rows.join('')}${blank}`;
}

/**
 * `date` is printed as it stands. Layouts with an item table cut off its first five characters for
 * the column of month and day, 2026-03-04 becoming 03-04, so they need the year in front.
 */
interface Paper {
  vendor: Party;
  items: Item[];
  date: string;
  photo?: Photo;
  font?: string;
}

/** The usual printed statement: the buyer's name on the left, the supplier's block on the right. */
function statement(
  { vendor, items, date, photo = {}, font = SANS }: Paper,
  { title = '거래명세표', before = 0, size = 22, isBlue = false } = {},
) {
  // For the first document 344,000 and 45,000 make 389,000; with a VAT of 38,900 the total is
  // 427,900.
  const supply = sumOf(items);
  const total = supply + vatOf(supply);
  // Appears for a balance other than 0. The steel statement comes to 706,860; with 1,284,000 from
  // before, the row shows 1,990,860. That is the largest sum on the sheet, yet the returned
  // `total` stays 706,860. The spans add up to the table's seven columns.
  const balance = before
    ? `<tr><th colspan="2">전미수액</th><td class="r" colspan="2">${won(before)}</td><th colspan="2">총미수액</th><td class="r">${won(before + total)}</td></tr>`
    : '';
  const body = `<div class="${isBlue ? 'blue' : ''}" style="font-size:${size}px"><h1>${title}</h1>
    <div class="two"><div><p>${date}</p><p><big>${US.name}</big> 귀하</p><p>아래와 같이 계산합니다.</p>
    <p>합계금액 : <b>${won(total)}</b> 원정</p></div>${block('공급자', vendor)}</div>
    ${itemTable(items, date.slice(5), ['월일', '품목', '규격', '수량', '단가', '공급가액', '세액'])}
    <tr><th colspan="5" class="c">합 계</th><td class="r">${won(supply)}</td><td class="r">${won(vatOf(supply))}</td></tr>
    ${balance}</table><div class="row"><span>인수자 :　　　　(인)</span><span>합계 ${won(total)}원</span></div></div>`;
  return { vendor: vendor.name, bizNo: vendor.bizNo, total, html: sheet(font, 1180, body, photo) };
}

/** Both parties with their numbers side by side, the supplier first. */
function taxInvoice({ vendor, items, date, photo = {}, font = SANS }: Paper, title = '전자세금계산서') {
  const supply = sumOf(items);
  // Taken from the sum, not from the lines: 1,870,000 gives 187,000, and a total of 2,057,000.
  const vat = vatOf(supply);
  // Supplier and buyer have blocks of the same form, each with a registration number, so the
  // number alone does not tell who sold. Just the supplier's is returned as `bizNo`.
  const body = `<div style="font-size:20px"><h1 style="letter-spacing:.1em">${title}</h1>
    <div class="two">${block('공급자', vendor)}${block('공급받는자', US)}</div>
    <table><tr><th>작성일자</th><th>공급가액</th><th>세액</th><th>수정사유</th></tr>
    <tr><td>${date}</td>${cells(supply, vat)}<td></td></tr></table>
    ${itemTable(items, date.slice(5), ['월일', '품목', '규격', '수량', '단가', '공급가액', '세액'])}</table>
    <table><tr><th>합계금액</th><th>현금</th><th>수표</th><th>어음</th><th>외상미수금</th><td rowspan="2">이 금액을 <b>청구</b> 함</td></tr>
    <tr>${cells(supply + vat)}<td></td><td></td><td></td>${cells(supply + vat)}</tr></table></div>`;
  return {
    vendor: vendor.name,
    bizNo: vendor.bizNo,
    total: supply + vat,
    html: sheet(font, 1200, body, photo),
  };
}

/** A shop's till roll, prices with VAT. */
function tillReceipt({ vendor, items, date, photo = {}, font = SANS }: Paper, payment = '신용카드') {
  const total = sumOf(items);
  // Works back from the price with VAT: 31,000 / 1.1 is 28,181.8, printed as 28,182. The VAT is
  // the rest, 2,818, so that both parts add up to the total despite the rounding.
  const supply = Math.round(total / 1.1);
  const line = (name: string, value: string) =>
    `<div class="row"><span>${name}</span><span>${value}</span></div>`;
  // An item shows its quantity and the amount of the whole line, ten discs at 1,500 as 15,000; the
  // price of one piece is not printed.
  const body = `<div style="font-size:30px;line-height:1.5"><div class="c"><big>영 수 증</big></div>
    <div>${vendor.name}</div><div>사업자번호 ${vendor.bizNo}</div><div>대표 ${vendor.owner}　TEL ${vendor.phone}</div>
    <div>${vendor.address}</div><div>${date} 14:27</div><hr>
    <div class="row"><span>품명</span><span>수량　금액</span></div><hr>
    ${items.map(({ name, qty, price }) => line(name, `${qty}　${won(qty * price)}`)).join('')}<hr>
    ${line('과세물품가액', won(supply))}${line('부 가 세', won(total - supply))}
    <big>${line('합계금액', won(total))}</big><hr>${line(payment, won(total))}
    ${line('승인번호', '30294417')}<div class="c">이용해 주셔서 감사합니다</div></div>`;
  return { vendor: vendor.name, bizNo: vendor.bizNo, total, html: sheet(font, 760, body, photo) };
}

/** A card terminal's slip. */
function cardSlip({ vendor, items, date, photo = {}, font = SANS }: Paper) {
  // The items merely supply the sum, as their names are not printed. A total of 112,000 is split
  // into 101,818 and 10,182, the VAT again being the remainder.
  const total = sumOf(items);
  const supply = Math.round(total / 1.1);
  const row = (name: string, value: string) => `<div class="row"><span>${name}</span><b>${value}</b></div>`;
  const body = `<div style="font-size:32px;line-height:1.6"><div class="c"><big>신용카드 매출전표</big></div><hr>
    ${row('가맹점명', vendor.name)}${row('사업자번호', vendor.bizNo)}${row('대표자', vendor.owner)}
    ${row('전화번호', vendor.phone)}<div>${vendor.address}</div><hr>
    ${row('카드종류', '국민카드')}${row('카드번호', '5409-26**-****-118*')}${row('거래일시', `${date} 11:05:33`)}
    ${row('할부', '일시불')}<hr>${row('공급가액', `${won(supply)}원`)}${row('부가세', `${won(total - supply)}원`)}
    ${row('합계', `${won(total)}원`)}<hr>${row('승인번호', '48120377')}</div>`;
  return { vendor: vendor.name, bizNo: vendor.bizNo, total, html: sheet(font, 800, body, photo) };
}

/**
 * Each supplier below is drawn by two different layouts, so the same name and number have to be
 * found on two kinds of paper.
 */
const acryl = party(
  '대명아크릴',
  '206-14-58823',
  '정미란',
  '서울 중구 을지로 157',
  '02-2265-7714',
  '도소매 / 아크릴',
);
/**
 * The mark (주) belongs to the name: it is printed and also returned in `vendor`, so a comparison
 * has to reckon with it.
 */
const led = party(
  '(주)세종엘이디',
  '119-86-40278',
  '오세훈',
  '경기 부천시 삼작로 22',
  '032-684-9130',
  '제조 / LED조명',
);
const steel = party(
  '동아철강',
  '130-09-77416',
  '문동아',
  '인천 서구 가좌로 311',
  '032-577-2080',
  '도매 / 철강재',
);
const print = party(
  '우리실사출력',
  '201-33-19065',
  '임우리',
  '서울 중구 충무로 41',
  '02-2277-3356',
  '제조 / 실사출력',
);
const wood = party(
  '한솔목재상사',
  '412-81-26637',
  '배한솔',
  '경기 광주시 초월읍 산수로 9',
  '031-763-5501',
  '도매 / 목재',
);
const paint = party(
  '신광페인트',
  '108-05-61948',
  '고신광',
  '서울 영등포구 도림로 77',
  '02-833-4419',
  '소매 / 페인트',
);
const tool = party(
  '태양공구백화점',
  '617-20-84301',
  '유태양',
  '부산 사상구 괘감로 37',
  '051-319-6620',
  '소매 / 공구',
);
const lift = party(
  '(주)하나스카이',
  '143-88-01752',
  '권하나',
  '경기 화성시 동탄대로 5',
  '031-372-8804',
  '서비스 / 고소작업',
);
const fuel = party(
  '북부주유소',
  '127-45-90362',
  '남궁석',
  '경기 의정부시 평화로 540',
  '031-876-1155',
  '소매 / 주유',
);
const food = party(
  '시골밥상',
  '305-16-72290',
  '최순자',
  '대전 중구 대종로 480',
  '042-256-3307',
  '음식 / 한식',
);

/**
 * The keys become the documents' names. The layouts run while the module loads, so the constants
 * and parties they use must stand above; they build text and need no browser yet.
 */
const DOCUMENTS: Record<string, Omit<PaperDocument, 'name'>> = {
  'statement, clean': statement({
    vendor: acryl,
    date: '2026-03-04',
    items: [
      { name: '투명아크릴', spec: '5T 1200x2400', qty: 4, price: 86000 },
      { name: '레이저커팅', qty: 1, price: 45000 },
    ],
  }),
  'statement in a serif font': statement({
    vendor: led,
    date: '2026-02-27',
    font: SERIF,
    items: [
      { name: 'LED모듈 3구', spec: '백색', qty: 500, price: 420 },
      { name: 'SMPS 300W', spec: '12V', qty: 6, price: 18500 },
      { name: '전선', spec: '0.75sq', qty: 2, price: 22000 },
    ],
  }),
  'statement with an earlier balance': statement(
    {
      vendor: steel,
      date: '2026-03-09',
      items: [
        { name: '각관', spec: '40x40x2T', qty: 30, price: 14300 },
        { name: '앵글', spec: '50x50', qty: 12, price: 17800 },
      ],
    },
    { before: 1_284_000 },
  ),
  'blue statement, tilted photo': statement(
    {
      vendor: print,
      date: '2026-01-15',
      photo: { tilt: 1.2, shadow: 0.25 },
      items: [
        { name: '현수막', spec: '600x90', qty: 5, price: 32000 },
        { name: '배너거치대', qty: 3, price: 15000 },
      ],
    },
    { isBlue: true },
  ),
  'statement, shadowed photo': statement({
    vendor: wood,
    date: '2026-02-11',
    photo: { tilt: -0.8, shadow: 0.5 },
    items: [
      { name: '자작합판', spec: '18T 4x8', qty: 7, price: 98000 },
      { name: '각재', spec: '30x30', qty: 20, price: 2600 },
    ],
  }),
  'statement, blurred photo': statement(
    {
      vendor: paint,
      date: '2026-03-02',
      photo: { tilt: 0.6, blur: 0.8 },
      items: [
        { name: '외부용 페인트', spec: '18L', qty: 3, price: 74000 },
        { name: '롤러세트', qty: 4, price: 6500 },
      ],
    },
    { title: '거래명세서', size: 24 },
  ),
  'serif statement, tilted and leaning': statement({
    vendor: lift,
    date: '2026-02-20',
    font: SERIF,
    photo: { tilt: -1.6, lean: 6, shadow: 0.2 },
    items: [
      { name: '스카이차 45M', spec: '1일', qty: 1, price: 650000 },
      { name: '연장작업', spec: '시간', qty: 2, price: 80000 },
    ],
  }),
  'small statement, photo': statement(
    {
      vendor: tool,
      date: '2026-01-29',
      photo: { tilt: 0.9, blur: 0.4, shadow: 0.3 },
      items: [
        { name: '충전드릴', spec: '18V', qty: 2, price: 164000 },
        { name: '앙카볼트', spec: 'M10', qty: 100, price: 350 },
        { name: '실리콘', qty: 24, price: 4200 },
      ],
    },
    { size: 19 },
  ),
  'tax invoice, clean': taxInvoice({
    vendor: led,
    date: '2026-02-28',
    items: [{ name: '채널간판 LED', spec: '', qty: 1, price: 1_870_000 }],
  }),
  'serif tax invoice': taxInvoice({
    vendor: lift,
    date: '2026-01-31',
    font: SERIF,
    items: [{ name: '고소작업차 임대', spec: '1월분', qty: 3, price: 550000 }],
  }),
  'statement with both numbers, photo': taxInvoice(
    {
      vendor: wood,
      date: '2026-03-06',
      photo: { tilt: -1, shadow: 0.3 },
      items: [
        { name: 'MDF', spec: '9T', qty: 15, price: 16400 },
        { name: '집성목', spec: '24T', qty: 4, price: 57000 },
      ],
    },
    '거래명세표',
  ),
  'tax invoice, blurred photo': taxInvoice(
    {
      vendor: steel,
      date: '2026-02-17',
      photo: { tilt: 0.5, blur: 0.7 },
      items: [{ name: '아연각관', spec: '30x30', qty: 40, price: 9800 }],
    },
    '세금계산서',
  ),
  'till receipt, clean': tillReceipt({
    vendor: tool,
    date: '2026-03-05',
    items: [
      { name: '절단석 4인치', qty: 10, price: 1500 },
      { name: '안전장갑', qty: 5, price: 3200 },
    ],
  }),
  'till receipt, tilted photo': tillReceipt({
    vendor: paint,
    date: '2026-02-08',
    photo: { tilt: 2, shadow: 0.3 },
    items: [
      { name: '수성페인트 4L', qty: 2, price: 38500 },
      { name: '마스킹테이프', qty: 6, price: 1800 },
    ],
  }),
  'serif till receipt, blurred photo': tillReceipt(
    {
      vendor: food,
      date: '2026-03-03',
      font: SERIF,
      photo: { tilt: -1.1, blur: 1 },
      items: [
        { name: '된장찌개', qty: 4, price: 9000 },
        { name: '제육볶음', qty: 2, price: 12000 },
      ],
    },
    '현금영수증',
  ),
  'till receipt, shadowed photo': tillReceipt({
    vendor: fuel,
    date: '2026-02-24',
    photo: { tilt: 0.7, shadow: 0.55 },
    items: [{ name: '경유', qty: 1, price: 87000 }],
  }),
  'card slip, clean': cardSlip({
    vendor: fuel,
    date: '2026/03/07',
    items: [{ name: '경유', qty: 1, price: 112000 }],
  }),
  'card slip, tilted photo': cardSlip({
    vendor: food,
    date: '2026/01/22',
    photo: { tilt: -2.2, shadow: 0.2 },
    items: [{ name: '식대', qty: 1, price: 68000 }],
  }),
  'card slip, blurred and shadowed': cardSlip({
    vendor: acryl,
    date: '2026/02/13',
    photo: { tilt: 1.4, blur: 0.9, shadow: 0.4 },
    items: [{ name: '아크릴', qty: 1, price: 253000 }],
  }),
  'serif card slip, leaning photo': cardSlip({
    vendor: print,
    date: '2026/03/01',
    font: SERIF,
    photo: { lean: 8, tilt: 0.8 },
    items: [{ name: '출력', qty: 1, price: 41800 }],
  }),
};

export const paperDocuments: PaperDocument[] = Object.entries(DOCUMENTS).map(([name, document]) => ({
  name,
  ...document,
}));

/** The document as the JPEG data URL that a photo becomes on its way into the program. */
export async function photograph(browser: Browser, { html }: PaperDocument): Promise<string> {
  // Leaves 30 pixels beside the untilted sheet on either side: 1180 gives a picture 1240 wide. If
  // the style rule is not found, this throws.
  const width = Number(/main \{ width: (\d+)/.exec(html)![1]) + 60;
  // The screenshot covers just the viewport, which makes the picture SIDE pixels high whatever the
  // sheet holds.
  const page = await browser.newPage({ viewport: { width, height: SIDE } });
  try {
    await page.setContent(html);
    // Without this wait the picture could be taken before the text has its final font.
    await page.evaluate(() => document.fonts.ready);
    return `data:image/jpeg;base64,${(await page.screenshot({ type: 'jpeg', quality: 89 })).toString('base64')}`;
  } finally {
    // A page opened directly on the browser has a context of its own, which closes with it, so the
    // shared browser stays usable even after a failure.
    await page.close();
  }
}
