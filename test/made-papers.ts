/**
 * Papers as Korean firms print them, each with what it says, placed on the page as an engine finds their texts. This
 * knows what papers look like, and nothing of the program that reads them.
 */
import { randomOf } from './random';

/**
 * Boxes are put down level, and only the last step of makePaper tilts them, so until then the
 * boxes of one line share exactly the same top.
 */
export interface Box {
  text: string;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/**
 * Parties are told apart by identity, not by name: makePaper asks whether the seller is us and
 * whether the suppliers include the party. A copy with equal fields would count as somebody else.
 */
export interface Party {
  name: string;
  bizNo: string;
  owner: string;
  address: string;
  phone: string;
}

interface Goods {
  name: string;
  spec: string;
  qty: number;
  price: number;
}

/** What a bookkeeper would write down. */
export interface Truth {
  kind: Kind;
  /** `none`: nothing is bought or sold by it, or it is nobody's of ours. */
  side: 'sales' | 'purchase' | 'giro' | 'none';
  party: string;
  date: string;
  /**
   * Before VAT. Where the printed prices include VAT, the rows add up to the total and not to
   * this.
   */
  supply: number;
  vat: number;
  total: number;
  /**
   * Empty for 카드전표, 고지서, 입금증 and 가격표.
   */
  rows: Goods[];
  /** Where it says whether the money was received. */
  isPaid?: boolean;
}

export interface MadePaper {
  boxes: Box[];
  truth: Truth;
  /** How it was printed and misread, for whoever looks for a cause. */
  tags: string[];
}

/**
 * Both lists need at least one party, for makePaper picks from them and uses what it gets without
 * a check.
 */
export interface Acquaintances {
  us: Party;
  clients: readonly Party[];
  suppliers: readonly Party[];
}

/**
 * Kinds are drawn by position, so adding, removing or moving one changes what the seeds give.
 */
const KINDS = [
  '거래명세서',
  '세금계산서',
  '견적서',
  '청구서',
  '발주서',
  '영수증',
  '카드전표',
  '고지서',
  '입금증',
  '가격표',
  '쪽지',
] as const;
type Kind = (typeof KINDS)[number];

type Random = ReturnType<typeof randomOf>;

/**
 * Text is 24 high and the next line begins 40 lower, which leaves 16 between them.
 */
const HEIGHT = 24;
const LINE = 40;
/**
 * An estimate for text of the usual height: 합 계 is 22 + 8 + 22 = 52 wide. Other sizes are scaled
 * in put.
 */
const widthOf = (text: string) =>
  [...text].reduce(
    (width, letter) => width + (/[ㄱ-힣一-鿿]/.test(letter) ? 22 : letter === ' ' ? 8 : 12),
    0,
  );
const won = (amount: number) => amount.toLocaleString('en-US');

const STEMS =
  '태성 새한 미래 동진 대광 은하 청솔 삼우 이레 정안 가온 누리 해오름 보람 우성 한길 광명 성일 예일 초록 다온 두리 진양 세명 오성 강남 서경'.split(
    ' ',
  );
const KIND_WORDS =
  '상사 산업 기업 유통 금속 디자인 전기 건재 철물 플러스 테크 종합건설 카페 식당 치과 공방 조명 목재 타일 설비 학원 부동산 펜션 컴퍼니 하우스'.split(
    ' ',
  );
/**
 * Name, spec and price of one piece. Names have to differ, because rowsOf keeps one row for each
 * name. Every price times a quantity from rowsOf divides by ten, so the VAT of the rows adds up to
 * that of the paper without rounding.
 */
const GOODS: readonly [string, string, number][] = [
  ['투명아크릴', '5T 1200*2400', 86_000],
  ['LED모듈', '3구 백색', 450],
  ['현수막', '600*90', 32_000],
  ['각관', '40*40*2T', 14_300],
  ['시트지', '흰색', 8_500],
  ['SMPS', '12V 300W', 18_500],
  ['합판', '12T 4*8', 24_500],
  ['석고보드', '9.5T', 4_200],
  ['채널간판 제작', '', 1_250_000],
  ['시공비', '', 350_000],
  ['스카이차', '45M', 400_000],
  ['실리콘', '투명', 4_500],
  ['배너거치대', '', 15_000],
  ['강화도어', '10T', 420_000],
  ['도배', '25평', 1_100_000],
  ['전선', '2.5SQ', 22_000],
];
/**
 * These prices already include VAT: receipts and card slips take it out of the total.
 */
const MENU: readonly [string, string, number][] = [
  ['아메리카노', '', 3_500],
  ['카페라떼', '', 4_500],
  ['김치찌개', '', 9_000],
  ['공기밥', '', 1_000],
  ['생수 2L', '', 1_200],
  ['목장갑', '', 3_000],
  ['피스', '25mm', 4_000],
  ['실리콘건', '', 12_000],
  ['종이컵', '', 2_500],
  ['테이프', '', 2_000],
];

/**
 * Unicode orders Hangul syllables by first letter, then vowel, then last letter: 19 leads, 21
 * vowels and 28 tails, where tail 0 means none.
 */
const LEADS = 19;
const TAILS = 28;
/** Another syllable that looks much like it: its vowel or its last letter is another one. */
function misreadSyllable(syllable: string, random: Random): string {
  // 588 is 21 vowels times 28 tails. 산 lies 5296 after 가: lead 9, since 9 × 588 = 5292, then vowel
  // 0 and tail 4.
  const code = syllable.charCodeAt(0) - 0xac00;
  const [lead, vowel, tail] = [Math.floor(code / 588), Math.floor((code % 588) / TAILS), code % TAILS];
  // Positions of vowels: ㅏ and ㅓ (0, 4) swap, and so do ㅐ and ㅔ (1, 5). ㅗ and ㅜ (8, 13) become ㅡ
  // (18), ㅡ becomes ㅗ, and ㅣ (20) becomes ㅓ.
  const looksAlike: Record<number, number> = { 0: 4, 4: 0, 8: 18, 13: 18, 18: 8, 20: 4, 1: 5, 5: 1 };
  // Half the time a vowel with a look-alike is swapped. Otherwise the last letter is lost or
  // becomes ㄴ, ㅁ or ㅇ (4, 16, 21), and a syllable without one gains one of these three.
  const [newVowel, newTail] =
    random(2) && looksAlike[vowel] !== undefined
      ? [looksAlike[vowel]!, tail]
      : [vowel, tail ? [0, 4, 16, 21][random(4)]! : [4, 16, 21][random(3)]!];
  const next = ((lead % LEADS) * 21 + newVowel) * TAILS + newTail;
  // The drawn tail can be the old one, which would leave the syllable as it was. Then the
  // neighbouring tail is taken: 산 at 5296 becomes 5297, with the same lead and vowel.
  return String.fromCharCode(0xac00 + (next === code ? next + (tail === TAILS - 1 ? -1 : 1) : next));
}

/**
 * One Hangul syllable changes, so the length stays the same. A text without Hangul offers no place
 * to change and comes back as it is.
 */
export function misread(text: string, random: Random): string {
  const letters = [...text];
  const hangul = letters.flatMap((letter, at) => (/[가-힣]/.test(letter) ? [at] : []));
  const at = hangul[random(hangul.length)];
  if (at === undefined) return text;
  return letters.with(at, misreadSyllable(letters[at]!, random)).join('');
}

/**
 * Ten digits, the last a check on the other nine. For 1 to 9 in order the weighted sum is 165, the
 * tens of 9 × 5 add 4, and 169 gives the check digit 1. The outer remainder turns a 10 into 0.
 */
function bizNumberOf(random: Random): string {
  const digits = [1 + random(6), ...Array.from({ length: 8 }, () => random(10))];
  const sum = [1, 3, 7, 1, 3, 7, 1, 3, 5].reduce((total, weight, at) => total + weight * digits[at]!, 0);
  const check = (10 - ((sum + Math.floor((digits[8]! * 5) / 10)) % 10)) % 10;
  return [...digits, check].join('').replace(/^(\d{3})(\d{2})/, '$1-$2-');
}

/**
 * With a name given no form is drawn, so fewer random numbers are used. Without one, half of the
 * forms are the plain name and half carry (주) or 주식회사.
 */
export function strangerOf(random: Random, name?: string): Party {
  const pick = <T>(list: readonly T[]) => list[random(list.length)]!;
  const plain = pick(STEMS) + pick(KIND_WORDS);
  const forms = [plain, plain, plain, `(주)${plain}`, `주식회사 ${plain}`, `${plain}(주)`];
  return {
    name: name ?? pick(forms),
    bizNo: bizNumberOf(random),
    owner: pick([...'김이박최정한오']) + pick(['민수', '영희', '도현', '수진', '태호']),
    address: `${pick(['서울 중구', '경기 부천시', '대전 서구', '인천 남동구'])} ${pick(['을지로', '삼작로', '둔산로'])} ${1 + random(300)}`,
    phone: `0${pick(['2', '31', '42', '32'])}-${200 + random(700)}-${1000 + random(9000)}`,
  };
}

/**
 * Parties come first, then the layout and the truth, and last the misreading, which changes only
 * the boxes. All chance comes from one generator made from the seed, so the order of draws
 * matters: one more draw shifts everything after it and gives other papers for the same seeds. Of
 * now only the first four characters, the year, are read.
 */
export function makePaper(seed: number, known: Acquaintances, now: string): MadePaper {
  const random = randomOf(seed * 7919 + 11);
  for (let warm = 0; warm < 3; warm++) random(2);
  const pick = <T>(list: readonly T[]) => list[random(list.length)]!;
  const chance = (percent: number) => random(100) < percent;
  const tags: string[] = [];
  const tagged = <T extends string>(tag: T) => {
    tags.push(tag);
    return tag;
  };
  let boxes: Box[] = [];
  // The cursor that all helpers share: put writes at this height without moving it, next moves it
  // down, and boxes that stand side by side set it back to where they began.
  let top = 60;
  // An empty text makes no box, so callers may pass an optional label or value and still keep its
  // line free. The width grows with the size: 합계 is 44 wide at 24 and about 73 at 40.
  const put = (left: number, text: string, size = HEIGHT) => {
    if (text)
      boxes.push({ text, left, right: left + widthOf(text) * (size / HEIGHT), top, bottom: top + size });
  };
  const next = (lines = 1) => {
    top += LINE * lines;
  };

  const kind = pick(KINDS);
  // January or February, and no day after the 28th, so the date exists in any year and never
  // equals a printed due date, which falls in March or April.
  const month = 1 + random(2);
  const day = 1 + random(28);
  const date = `${now.slice(0, 4)}-${`${month}`.padStart(2, '0')}-${`${day}`.padStart(2, '0')}`;
  const printedDate = pick([
    date,
    date.replaceAll('-', '.'),
    `${now.slice(0, 4)}년 ${month}월 ${day}일`,
    `${now.slice(0, 4)}. ${month}. ${day}`,
    date.replaceAll('-', '/'),
  ]);

  // Who is who
  const { us } = known;
  // The choices are functions so that only the picked one runs: a stranger is made, and random
  // numbers spent on it, only when one is wanted.
  const other = pick([
    () => ({ party: pick(known.clients), is: 'client' }),
    () => ({ party: pick(known.suppliers), is: 'supplier' }),
    () => ({ party: strangerOf(random), is: 'stranger' }),
  ])();
  const isOrder = kind === '발주서';
  // Who buys mostly knows the firm as a client, and who sells as a supplier.
  const isByHand = kind === '쪽지';
  // A supplier sells to us in 85 of 100 papers and in every 쪽지, a client in 15, a stranger in 60.
  const sellsToUs =
    other.is === 'supplier' ? isByHand || !chance(15) : other.is === 'client' ? chance(15) : chance(60);
  // The chance is drawn before the other conditions are asked, so it takes its random number
  // whatever the kind is. Only the five kinds with two full parties can pass.
  const isBetweenOthers =
    chance(8) &&
    other.is !== 'supplier' &&
    !['영수증', '카드전표', '고지서', '입금증', '가격표', '쪽지'].includes(kind);
  const third = isBetweenOthers ? strangerOf(random) : us;
  const [seller, buyer] = sellsToUs ? [other.party, third] : [third, other.party];
  // The issuer wrote the paper: the buyer for an order, the seller otherwise. The layouts give the
  // issuer's details and address the other one.
  const [issuer, addressee] = isOrder ? [buyer, seller] : [seller, buyer];
  tags.push(`${other.is} ${sellsToUs ? 'sells' : 'buys'}`);
  if (isBetweenOthers) tags.push('between others');

  // Goods drawn twice fall together in the map, so there may be fewer rows than drawn, but never
  // none. The quantity follows the price: 1 or 2 above 200,000, 50 to 400 in fifties below 1,000,
  // else 1 to 12.
  const rowsOf = (list: typeof GOODS, most: number): Goods[] => {
    const chosen = new Map(
      Array.from({ length: 1 + random(most) }, () => pick(list)).map((one) => [one[0], one]),
    );
    return [...chosen.values()].map(([name, spec, price]) => ({
      name,
      spec,
      price,
      qty: price > 200_000 ? 1 + random(2) : price < 1000 ? 50 * (1 + random(8)) : 1 + random(12),
    }));
  };
  const sumOf = (rows: readonly Goods[]) => rows.reduce((sum, { qty, price }) => sum + qty * price, 0);
  let rows = rowsOf(GOODS, 5);
  let supply = sumOf(rows);
  let vat = Math.round(supply / 10);

  const title = (text: string) => {
    const shown = pick([text, [...text].join(' '), text]);
    // The left edge moves with the unscaled width, while the box is 40 / 24 times as wide: 거래명세서
    // counts 110, so it runs from 390 to about 573.
    put(500 - widthOf(shown), shown, 40);
    next(1.6);
  };

  /** A party's box: its label from top to bottom or before the name, and its fields. */
  const box = (left: number, label: string, party: Party, isUpright: boolean) => {
    // Kept because the cursor goes back here at the end, while the lower edge is returned. So a
    // second box can begin at the same height, and the caller must move the cursor below the
    // deeper one.
    const begin = top;
    const fields: [string, string, string?, string?][] = [
      [pick(['등록번호', '사업자번호', '등록 번호']), party.bizNo],
      [
        pick(['상호', '상 호', '상호(법인명)', '상호명']),
        party.name,
        pick(['성명', '대표자', '성 명']),
        party.owner,
      ],
      [pick(['주소', '사업장주소', '주 소']), party.address],
    ];
    if (chance(60))
      fields.push([
        '업태',
        pick(['제조', '도소매', '서비스']),
        '종목',
        pick(['간판', '건축자재', '인테리어']),
      ]);
    const letters = [...label];
    const height = fields.length * LINE;
    if (isUpright)
      for (const [at, letter] of letters.entries()) {
        // The letters are spread evenly over the height of the fields, so they need not stand
        // level with them. Five letters over three fields (120) begin at -8, 16, 40, 64 and 88
        // from the top of the box.
        top = begin + ((at + 0.5) * height) / letters.length - LINE / 2;
        put(left, letter, 20);
      }
    else {
      top = begin;
      put(left, label);
    }
    // Upright letters need one narrow column. A label on the first line pushes the fields right by
    // its own width, 공급받는자 by 110 + 20.
    const inner = left + (isUpright ? 40 : widthOf(label) + 20);
    top = begin;
    for (const [name, value, second, owner] of fields) {
      put(inner, name);
      put(inner + 110, value);
      if (second) put(inner + 330, second);
      if (owner) put(inner + 400, owner);
      next();
    }
    const end = top;
    top = begin;
    return end;
  };

  /** A customer without a business number: the name stands beside the label. */
  const shortBox = (left: number, label: string, { name, owner, phone }: Party) => {
    const begin = top;
    for (const [field, value] of [
      [label, name],
      [pick(['대표자', '담당자', '성명']), owner],
      [pick(['연락처', '전화', '전화번호']), phone],
    ] as const) {
      put(left, field);
      put(left + 140, value);
      next();
    }
    const end = top;
    top = begin;
    return end;
  };

  // Places the parties and, in every style, the date, leaves the cursor below them and returns the
  // style, since letterhead and signature get more lines at the foot of the paper.
  const layout = () => {
    const buyerLabel = isOrder ? pick(['발주처', '발주자']) : '공급받는자';
    const sellerLabel = isOrder ? pick(['수주처', '수주자']) : '공급자';
    const labelOf = (party: Party) => (party === buyer ? buyerLabel : sellerLabel);
    const style = tagged(
      kind === '세금계산서'
        ? 'side by side'
        : pick([
            'side by side',
            'headed boxes',
            'addressee left',
            'addressee left',
            'lines',
            'signature',
            'stacked',
            'box below',
            'letterhead',
          ]),
    );
    const honoured = `${addressee.name}${pick([' 귀하', ' 귀중', '귀하', '  귀하'])}`;
    if (style === 'side by side') {
      const isUpright = chance(70);
      tags.push(isUpright ? 'upright labels' : 'labels before');
      const [left, right] = chance(80) ? [seller, buyer] : [buyer, seller];
      // The short box has no business number, and a 세금계산서 is kept from losing its buyer's.
      const isShort = kind !== '세금계산서' && chance(25);
      if (isShort) tags.push('short buyer');
      const ends = [left, right].map((party, at) =>
        isShort && party === buyer
          ? shortBox(40 + at * 660, labelOf(party), party)
          : box(40 + at * 660, labelOf(party), party, isUpright),
      );
      // Both boxes have set the cursor back, and they may differ in depth, as each draws its
      // fourth field for itself.
      top = Math.max(...ends) + LINE / 2;
      put(40, pick(['작성일자', '거래일자', '일자']));
      put(180, printedDate);
      next();
    } else if (style === 'headed boxes') {
      const [left, right] = chance(60) ? [seller, buyer] : [buyer, seller];
      if (chance(30)) {
        tags.push('with letterhead');
        for (const line of [issuer.name, `${issuer.bizNo} ${issuer.owner}`]) {
          put(1100 - widthOf(line), line);
          next();
        }
      }
      for (const [at, party] of [left, right].entries()) put(220 + at * 600, labelOf(party));
      next();
      // Written line by line across both parties, so their values alternate, and only the left
      // edge ties a value to the label above it.
      for (const field of ['상호', '사업자번호', '대표자', '주소'] as const) {
        for (const [at, { name, bizNo, owner, address }] of [left, right].entries()) {
          put(40 + at * 600, field);
          put(200 + at * 600, { 상호: name, 사업자번호: bizNo, 대표자: owner, 주소: address }[field]);
        }
        next();
      }
      put(40, printedDate);
      next();
    } else if (style === 'box below') {
      put(40, honoured, 28);
      next(1.3);
      put(400, labelOf(issuer));
      next();
      for (const [field, value] of [
        ['상호', issuer.name],
        ['사업자번호', issuer.bizNo],
        ['주소', issuer.address],
      ] as const) {
        put(40, field);
        put(300, value);
        next();
      }
      put(40, printedDate);
      next();
    } else if (style === 'addressee left') {
      const begin = top;
      put(40, printedDate);
      next();
      put(40, honoured, 30);
      next();
      put(40, pick(['아래와 같이 계산합니다.', '아래와 같이 청구합니다.', '']));
      // Back up, so that the issuer's box stands beside the lines on the left. The call to box
      // reads the cursor and has to find it here.
      top = begin;
      top = Math.max(begin + 3 * LINE, box(700, labelOf(issuer), issuer, chance(70))) + LINE / 2;
    } else if (style === 'lines') {
      put(40, `${pick(['일자', '거래일', '날짜'])}: ${printedDate}`);
      next();
      put(40, `수신: ${addressee.name}${pick(['', ' 귀중'])}`);
      next();
      put(40, `${pick(['발신', '상호', isOrder ? '발주처' : '공급자'])}: ${issuer.name}`);
      if (chance(50)) put(600, `TEL ${issuer.phone}`);
      next();
      if (chance(60)) {
        put(40, `사업자등록번호 ${issuer.bizNo}`);
        next();
      }
    } else if (style === 'letterhead') {
      const { name, address, phone, bizNo, owner } = issuer;
      for (const line of [name, address, phone, `${bizNo} ${owner}`]) {
        put(1150 - widthOf(line), line);
        next();
      }
      for (const [field, value] of [
        [pick(['거래일자', '발행일']), printedDate],
        [pick(['수신처', '수 신 처', '수신']), addressee.name],
        ['사업자번호', chance(50) ? addressee.bizNo : ''],
      ] as const) {
        // Without a value the label goes too, yet its line stays empty instead of closing up.
        put(40, value && field);
        put(220, value);
        next();
      }
    } else if (style === 'signature') {
      // The issuer is not named here: the name follows beside the seal, after the sums.
      put(40, honoured, 28);
      put(700, printedDate);
      next(1.3);
    } else {
      for (const party of [issuer, addressee]) {
        put(40, labelOf(party));
        next();
        put(40, '상호');
        put(160, party.name);
        put(600, '대표자');
        put(700, party.owner);
        next();
        put(40, '등록번호');
        put(160, party.bizNo);
        next();
      }
      put(40, printedDate);
      next();
    }
    return style;
  };

  const table = (vatMode: string) => {
    const hasVat = vatMode === 'printed' && chance(50);
    const priceHead = pick(['단가', '단 가']);
    const amountHead = hasVat ? '공급가액' : pick(['금액', '공급가액', '금 액']);
    // Heading, width, and how a row's cell is read. Optional columns are drawn one by one, and in
    // 15 of 100 tables the price stands before the quantity. The cells of 비고 are empty, so only
    // its heading gets a box.
    const columns: [string, number, (row: Goods, at: number) => string][] = [
      ...(chance(40) ? [['월일', 90, () => `${month}/${day}`] as [string, number, () => string]] : []),
      ...(chance(30)
        ? [
            ['No', 60, (_: Goods, at: number) => `${at + 1}`] as [
              string,
              number,
              (row: Goods, at: number) => string,
            ],
          ]
        : []),
      [pick(['품목', '품명', '품 목', '품목명', '내역']), 260, ({ name }) => name],
      ...(chance(80)
        ? [['규격', 200, ({ spec }: Goods) => spec] as [string, number, (row: Goods) => string]]
        : []),
      ...(chance(30) ? [['단위', 80, () => 'EA'] as [string, number, () => string]] : []),
      ...((chance(85)
        ? [
            ['수량', 90, ({ qty }: Goods) => won(qty)],
            [priceHead, 140, ({ price }: Goods) => won(price)],
          ]
        : [
            [priceHead, 140, ({ price }: Goods) => won(price)],
            ['수량', 90, ({ qty }: Goods) => won(qty)],
          ]) as [string, number, (row: Goods) => string][]),
      [amountHead, 150, ({ qty, price }) => won(qty * price)],
      ...(hasVat
        ? [
            ['세액', 120, ({ qty, price }: Goods) => won(Math.round((qty * price) / 10))] as [
              string,
              number,
              (row: Goods) => string,
            ],
          ]
        : []),
      ...(chance(30) ? [['비고', 80, () => ''] as [string, number, () => string]] : []),
    ];
    const line = (texts: readonly string[]) => {
      // The left edge adds up the widths, so a column that was not drawn leaves no gap. In a
      // column of 140, the figure 32,000 is 72 wide and begins 140 - 20 - 72 = 48 from the edge.
      let left = 40;
      for (const [at, [, width]] of columns.entries()) {
        const text = texts[at]!;
        // Figures stand at the right of their cells.
        put(/^[\d,]+$/.test(text) ? left + width - 20 - widthOf(text) : left, text);
        left += width;
      }
      next();
    };
    line(columns.map(([head]) => head));
    for (const [at, row] of rows.entries()) line(columns.map(([, , textOf]) => textOf(row, at)));
    return columns;
  };

  // Reads supply and vat as they stand, so they must already be settled for the mode. The drawn
  // style counts only when VAT is printed, though the tag names it in any case.
  const sums = (vatMode: string) => {
    const total = supply + vat;
    const style = pick(['row', 'lines', 'footer', 'one']);
    tags.push(`sums ${style} ${vatMode}`);
    // Only the sum before VAT is shown, while the truth still has the VAT in its total.
    if (vatMode === 'apart') {
      put(40, `합계 ${won(supply)}원 (${pick(['VAT별도', '부가세 별도', 'V.A.T 별도'])})`);
      next();
      return;
    }
    if (vatMode === 'free') {
      put(40, `합계금액 ${won(total)}원`);
      put(500, pick(['(면세)', '면세']));
      next();
      return;
    }
    if (vatMode === 'inside') {
      put(40, `${pick(['합계금액', '합계', '총액'])} ${won(total)}원 (${pick(['VAT 포함', '부가세포함'])})`);
      next();
      return;
    }
    if (style === 'row') {
      for (const [at, [label, value]] of [
        ['공급가액', supply],
        [pick(['세액', '부가세']), vat],
        [pick(['합계', '합계금액', '총액']), total],
      ].entries()) {
        put(40 + at * 330, String(label));
        put(180 + at * 330, won(Number(value)));
      }
    } else if (style === 'lines') {
      for (const [label, value] of [
        [pick(['공급가액', '소계']), supply],
        [pick(['부가세', '부가세(10%)', 'VAT']), vat],
        [pick(['합계', '총합계', '합계금액']), total],
      ] as const) {
        put(600, label);
        put(800, `${won(value)}${pick(['', '원'])}`);
        next();
      }
    } else if (style === 'footer') {
      put(300, '합 계');
      put(700, won(supply));
      put(900, won(vat));
      next();
      put(40, `합계금액 : ${won(total)}원`);
    } else {
      put(40, `공급가액 ${won(supply)} 세액 ${won(vat)} 합계 ${won(total)}`);
    }
    next();
    if (chance(20) && kind === '거래명세서') {
      // An older debt stands beside this paper's own sums: with 500,000 owed and a total of
      // 110,000, the balance shows 610,000. Neither figure goes into the truth.
      const before = 10_000 * (1 + random(200));
      tags.push('old balance');
      put(40, pick(['전잔액', '전미수금', '전미수액']));
      put(180, won(before));
      put(400, pick(['총잔액', '총미수금', '미수합계']));
      put(560, won(before + total));
      next();
    }
  };

  // An entry here decides that a paper gets two parties, a table and sums. A kind without one goes
  // to the branches below.
  const titles: Partial<Record<Kind, readonly string[]>> = {
    거래명세서: ['거래명세서', '거래명세표'],
    세금계산서: ['세금계산서', '전자세금계산서'],
    견적서: ['견적서'],
    청구서: ['청구서', '대금청구서'],
    발주서: ['발주서', '주문서'],
  };
  let side: Truth['side'] = isBetweenOthers ? 'none' : seller === us ? 'sales' : 'purchase';
  let { party } = other;
  let shownDate = date;
  let isPaid: boolean | undefined;

  if (titles[kind]) {
    title(pick(titles[kind]));
    const style = layout();
    // Has to be settled before the table and the sums, which both print by it.
    const vatMode =
      kind === '세금계산서'
        ? 'printed'
        : pick(['printed', 'printed', 'printed', 'printed', 'apart', 'inside', 'free']);
    if (vatMode === 'free') vat = 0;
    if (vatMode === 'inside') {
      // The rows are now taken to include VAT: 32,000 / 1.1 rounds to 29,091, so vat is 2,909 and
      // supply 29,091. vat has to come first, as it needs the sum before it is reduced, and the
      // two still add up to 32,000.
      vat = supply - Math.round(supply / 1.1);
      supply -= vat;
    }
    if (kind === '청구서' && chance(40)) {
      put(40, `납부기한 ${now.slice(0, 4)}-04-10`);
      next();
    }
    // A client's name that need not be the other party's. The truth does not mention it.
    if (chance(15)) {
      put(
        40,
        `${pick(['현장명', '공사명', '건명'])}: ${pick(known.clients).name} ${pick(['간판공사', '리모델링'])}`,
      );
      next();
    }
    table(vatMode);
    sums(vatMode);
    if (kind === '세금계산서') {
      // No other kind sets this, so elsewhere it stays undefined and is left out of the truth.
      isPaid = chance(50);
      const acts = isPaid
        ? ['(영수)', '영수', '■영수 □청구', '영수(V) 청구( )']
        : ['(청구)', '청구', '□영수 ■청구', '영수/청구'];
      for (const [at, field] of ['현금', '수표', '어음', '외상미수금'].entries()) put(240 + at * 150, field);
      put(900, `이 금액을 ${pick(acts)} 함`);
      next();
    }
    if (chance(25)) {
      put(
        40,
        `입금계좌: ${pick(['국민은행', '농협', '기업은행'])} ${123 + random(700)}-${10 + random(89)}-${100000 + random(800000)} ${issuer.name}`,
      );
      next();
    }
    if (style === 'letterhead') {
      put(600, '인수자 확인');
      put(850, pick(['공급자 확인 (인)', '공급자 확인']));
      next();
      put(870, issuer.owner);
    }
    if (style === 'signature') {
      put(500, `${issuer.name} ${pick(['(인)', `대표 ${issuer.owner} (인)`])}`);
      next();
      if (chance(40)) put(500, `TEL ${issuer.phone}`);
    }
  } else if (kind === '영수증' || kind === '카드전표') {
    // The party drawn above is dropped: the shop is a stranger in 80 of 100 papers, else a
    // supplier.
    party = chance(80) ? strangerOf(random) : pick(known.suppliers);
    // Clears the tags about the dropped party, which no longer describe this paper.
    tags.splice(0, tags.length, known.suppliers.includes(party) ? 'supplier sells' : 'stranger sells');
    side = 'purchase';
    rows = rowsOf(MENU, 4);
    const total = sumOf(rows);
    const isFree = chance(10);
    // A total of 11,000 holds 1,000 of VAT. With supply as the rest, rounding cannot change the
    // total.
    vat = isFree ? 0 : total - Math.round(total / 1.1);
    supply = total - vat;
    const pair = (label: string, value: string) => {
      put(40, label);
      put(560 - widthOf(value), value);
      next();
    };
    if (kind === '영수증') {
      if (chance(60)) title(pick(['영수증', '영 수 증', 'RECEIPT']));
      put(40, pick([party.name, `[${party.name}]`, `상호: ${party.name}`, `매장명 ${party.name}`]));
      next();
      put(
        40,
        `${pick(['사업자번호', '사업자등록번호', ''])} ${party.bizNo} ${pick(['', party.owner])}`.trim(),
      );
      next();
      put(40, party.address);
      next();
      put(40, `TEL ${party.phone}`);
      next();
      put(40, `${date} ${10 + random(10)}:${10 + random(49)}`);
      next();
      put(40, pick(['상품명', '품명', '메뉴']));
      put(280, '단가');
      put(380, '수량');
      put(480, '금액');
      next();
      for (const { name, qty, price } of rows) {
        put(40, name);
        put(280, won(price));
        put(400, `${qty}`);
        put(560 - widthOf(won(qty * price)), won(qty * price));
        next();
      }
      // A receipt with VAT shows the total alone in 20 of 100 cases, though the truth splits it
      // all the same.
      if (isFree) pair('면세물품가액', won(total));
      else if (chance(80)) {
        pair(pick(['과세물품가액', '공급가액', '과세금액']), won(supply));
        pair(pick(['부가세', '부 가 세', 'VAT']), won(vat));
      }
      pair(pick(['합계', '합 계', '합계금액', '총액', '받을금액', '결제금액']), won(total));
      if (chance(30)) {
        // Rounded up to a multiple of 10,000, with up to two more on top: for 13,500 it is 20,000,
        // 30,000 or 40,000. So the change is never negative.
        const received = Math.ceil(total / 10_000 + random(3)) * 10_000;
        tags.push('change');
        pair(pick(['받은금액', '받은돈', '현금', '내신금액']), won(received));
        pair(pick(['거스름돈', '거스름', '잔돈']), won(received - total));
      } else pair(pick(['신용카드', '카드결제', '현금', '체크카드']), won(total));
    } else {
      title(pick(['신용카드 매출전표', '카드매출전표', '신용승인']));
      pair(pick(['가맹점명', '가맹점', '상호']), party.name);
      pair('사업자번호', party.bizNo);
      pair('대표자', party.owner);
      pair('카드종류', pick(['국민카드', '신한카드', '비씨카드']));
      pair('카드번호', `${4000 + random(999)}-${10 + random(89)}**-****-${1000 + random(8999)}`);
      pair('거래일시', `${date} 12:${10 + random(49)}:${10 + random(49)}`);
      const saysVat = chance(70);
      // A slip that prints no VAT is taken to include it, even if the sale was drawn as free. A
      // VAT of 0 stays only where the slip prints it.
      if (!saysVat) vat = total - Math.round(total / 1.1);
      supply = total - vat;
      if (saysVat) {
        pair(pick(['공급가액', '금액', '판매금액']), `${won(supply)}원`);
        pair(pick(['부가세', '세금']), `${won(vat)}원`);
      }
      pair(pick(['합계', '승인금액', '합계금액', '결제금액']), `${won(total)}원`);
      // The slip lists no goods. They served only to make up the total, so they are dropped after
      // it is known.
      rows = [];
    }
    if (kind === '카드전표' || chance(50)) pair('승인번호', `${10_000_000 + random(80_000_000)}`);
    if (chance(35)) {
      tags.push('points');
      pair(pick(['적립포인트', '포인트적립', '적립']), won(10 * random(50)));
      pair(
        pick(['누적포인트', '가용포인트', '잔여포인트', '포인트잔액', '총포인트']),
        won(1000 + random(90_000)),
      );
    }
    if (chance(25)) pair(pick(['가맹점번호', '단말기번호', '주문번호']), `${1_000_000 + random(80_000_000)}`);
  } else if (isByHand) {
    tags.push('by hand');
    const total = sumOf(rows);
    // The amounts on the note include VAT, as on a receipt. The party and the side stay as drawn
    // at the start.
    vat = total - Math.round(total / 1.1);
    supply = total - vat;
    put(40, `${party.name} 외상`);
    next();
    for (const { name, qty, price } of rows) {
      put(40, `${name} ${qty}개`);
      put(500, won(qty * price));
      next();
    }
    put(40, pick(['계', '합계', '총']));
    put(500, won(total));
  } else if (kind === '고지서') {
    const [name, heading, fee] = pick([
      ['한국도로공사', '미납통행료 납부 안내', '미납통행료'],
      ['국민건강보험공단', '건강보험료 고지서', '건강보험료'],
      ['서구청', '주정차위반 과태료 고지서', '과태료'],
      ['한국전력공사', '전기요금 청구서', '전기요금'],
      ['성동세무서', '부가가치세 납부고지서', '부가가치세'],
    ] as const);
    party = strangerOf(random, name);
    tags.splice(0, tags.length, heading);
    side = 'giro';
    supply = 1000 * (5 + random(300));
    vat = 0;
    rows = [];
    title(heading);
    put(40, name);
    next();
    put(40, `납세자 ${us.name}`);
    next();
    put(40, `전자납부번호 ${1000 + random(8999)}-${1000 + random(8999)}-${1000 + random(8999)}`);
    next();
    // The due date becomes the date in the truth, being the only one that this paper shows.
    shownDate = `${now.slice(0, 4)}-0${3 + random(2)}-${10 + random(18)}`;
    put(40, `납부기한 ${shownDate}`);
    next();
    put(40, fee);
    put(400, won(supply));
    next();
    put(40, `${pick(['납부금액', '납기내 금액', '납부할 금액'])} ${won(supply)}원`);
    next();
    // What is due later is three in a hundred more: 100,000 becomes 103,000. The truth keeps the
    // lower sum.
    if (chance(50)) put(40, `납기후 금액 ${won(Math.round(supply * 1.03))}원`);
  } else if (kind === '입금증') {
    side = sellsToUs ? 'purchase' : 'sales';
    supply = 1000 * (50 + random(2000));
    vat = 0;
    rows = [];
    title(sellsToUs ? pick(['이체확인증', '송금확인증']) : '입금확인증');
    put(40, `${pick(['거래일시', '이체일시'])} ${date} 11:20`);
    next();
    const [from, to] = sellsToUs ? [us, other.party] : [other.party, us];
    put(40, `${pick(['보낸분', '보내는분', '출금계좌 예금주'])} ${from.name}`);
    next();
    put(40, `${pick(['받는분', '받는 분', '입금계좌 예금주'])} ${to.name}`);
    next();
    put(40, `${pick(['이체금액', '송금금액'])} ${won(supply)}원`);
    next();
    put(40, '수수료 500원');
  } else {
    // Both are made before one is picked, so the stranger's random numbers are spent either way.
    party = pick([pick(known.suppliers), strangerOf(random)]);
    tags.splice(0, tags.length, known.suppliers.includes(party) ? 'supplier' : 'stranger');
    side = 'none';
    supply = 0;
    vat = 0;
    title(pick(['단가표', '가격표', `${party.name} 단가표`, '제품 가격표', '가격 안내', 'PRICE LIST']));
    put(40, party.name);
    put(500, `TEL ${party.phone}`);
    next();
    if (chance(50)) put(40, `${now.slice(0, 4)}년 ${month}월 기준`);
    next();
    // Kept apart from rows, since a price on offer is nothing bought: the truth gets no rows and
    // sums of zero.
    const list = rowsOf(GOODS, 8);
    if (chance(60)) {
      for (const [at, head] of ['품명', '규격', pick(['단가', '판매가', '소비자가', '가격'])].entries())
        put(40 + at * 300, head);
      next();
    }
    for (const { name, spec, price } of list) {
      put(40, name);
      put(340, spec);
      put(640, `${won(price)}${pick(['', '원'])}`);
      next();
    }
    if (chance(50)) put(40, pick(['부가세 별도', 'VAT 별도입니다', '가격은 변동될 수 있습니다.']));
    rows = [];
  }

  // Taken down before any misreading, so it holds what was printed.
  const truth: Truth = {
    kind,
    side,
    party: party.name,
    date: shownDate,
    supply,
    vat,
    total: supply + vat,
    rows,
    ...(isPaid !== undefined && { isPaid }),
  };

  // As an engine reads it
  const noise = random(3);
  // One paper in three stays as printed. In the others each step works on what the steps before it
  // left, so a text already misread may no longer fit a later pattern.
  if (noise) {
    if (chance(35)) {
      tags.push('party misread');
      const { name } = party;
      // Misread once and put in wherever the name stands, so the paper agrees with itself while
      // the truth keeps the right name.
      const wrong = misread(name, random);
      boxes = boxes.map((each) => ({ ...each, text: each.text.replaceAll(name, wrong) }));
    } else if (chance(15) && /주식회사 |\(주\)/.test(party.name)) {
      tags.push('form lost');
      const { name } = party;
      // (주)태성상사 becomes 태성상사.
      const wrong = name.replace(/주식회사 |\(주\)/, '');
      boxes = boxes.map((each) => ({ ...each, text: each.text.replaceAll(name, wrong) }));
    }
    if (chance(15)) {
      tags.push('we misread');
      const wrong = misread(us.name, random);
      boxes = boxes.map((each) => ({ ...each, text: each.text.replaceAll(us.name, wrong) }));
    }
    if (chance(20)) {
      tags.push('letters for digits');
      // The first zero that another zero follows turns into a letter: 32,000 becomes 32,O00.
      boxes = boxes.map((each) =>
        /^[\d,]+원?$/.test(each.text) && chance(40)
          ? { ...each, text: each.text.replace(/0(?=0)/, 'O') }
          : each,
      );
    }
    if (chance(30) && rows.length) {
      const figures = boxes.filter(({ text }) => /^[\d,]{5,}원?$/.test(text));
      const victim = pick(figures);
      if (victim) {
        const at = random(victim.text.indexOf(','));
        // A digit too many, the first one lost, or one changed: 32,000 may become 732,000, 2,000
        // or 35,000. When 4,500 loses its 4, the comma goes too and 500 is left. Other boxes keep
        // their figures, so the sums may no longer agree.
        const wrong = pick([
          () => `${1 + random(9)}${victim.text}`,
          () => victim.text.slice(1).replace(/^,/, ''),
          () =>
            victim.text.slice(0, at) +
            ((Number(victim.text[at]) + 1 + random(8)) % 10) +
            victim.text.slice(at + 1),
        ])();
        tags.push(`digit misread ${victim.text} ${wrong}`);
        // The box is found by identity, so the victim has to be picked from the list as it now
        // stands: earlier steps may have replaced the objects.
        boxes = boxes.map((each) => (each === victim ? { ...each, text: wrong } : each));
      }
    }
    if (chance(25)) {
      tags.push('points for commas');
      // Only the first comma turns: 1,250,000 becomes 1.250,000.
      boxes = boxes.map((each) =>
        /^[\d,]+원?$/.test(each.text) && chance(40) ? { ...each, text: each.text.replace(',', '.') } : each,
      );
    }
    if (chance(25)) {
      tags.push('label misread');
      // Any short Hangul text counts, the name of goods as well as a label, but not the party's
      // name, which has its own step.
      const labels = boxes.filter(({ text }) => /^[가-힣 ]{2,6}$/.test(text) && text !== party.name);
      const victim = pick(labels);
      if (victim) {
        tags.push(victim.text);
        const wrong = victim.text === '발주서' ? '발주자' : misread(victim.text, random);
        boxes = boxes.map((each) => (each === victim ? { ...each, text: wrong } : each));
      }
    }
    if (chance(25)) {
      tags.push('joined');
      // Only neighbours in this order can join. Equal tops mean one line, which holds because the
      // tilt comes last.
      const sorted = boxes.toSorted((a, b) => a.top - b.top || a.left - b.left);
      const joined: Box[] = [];
      for (const each of sorted) {
        const last = joined.at(-1);
        // 등록번호 is 88 wide and its value begins at 110, a gap of 22, so they may join. 주소 leaves 66
        // and stays apart. A joined box reaches further right and can take in the next one too.
        if (last && last.top === each.top && each.left - last.right < 60 && chance(25)) {
          last.text += ` ${each.text}`;
          last.right = each.right;
        } else joined.push({ ...each });
      }
      boxes = joined;
    }
    if (chance(25)) {
      tags.push('torn');
      boxes = boxes.flatMap((each) => {
        const at = each.text.indexOf(' ');
        // Without a space, or with one at the very start, there is no first part to cut off.
        if (at < 1 || !chance(25)) return [each];
        const [first, second] = [each.text.slice(0, at), each.text.slice(at + 1)];
        const middle = each.left + widthOf(first);
        return [
          { ...each, text: first, right: middle },
          { ...each, text: second, left: middle + 8 },
        ].filter(({ text }) => text.trim());
      });
    }
    if (chance(15)) {
      tags.push('marks lost');
      // One loss is picked and tried on every box: (주)태성상사 becomes (주태성상사, 32,000 becomes 32 ,000,
      // and a day runs into its time. A paper where nothing fits keeps its texts.
      const marks: [RegExp, string][] = [
        [/\(주\)(?=[가-힣]+$)/, '(주'],
        [/^\[(?=.*\]$)/, ''],
        [/(?<=\d),(?=\d{3}$)/, ' ,'],
        [/귀하$/, '귀히'],
        [/(?<=\d{4}-\d{2}-\d{2}) (?=\d{2}:)/, ''],
      ];
      const [mark, read] = pick(marks);
      boxes = boxes.map((each) => ({ ...each, text: each.text.replace(mark, read) }));
    }
    if (chance(15)) {
      tags.push('points of the day lost');
      // Number drops leading zeros, so the text looked for has the form 2026. 1. 5. A date printed
      // in another form stays whole.
      const [year, ...others] = date.split('-').map(Number);
      const loose = pick([
        `${year} ${others.join(' ')}`,
        `${year} ${others.join('. ')}`,
        `${year}. ${others.join(' ')}`,
      ]);
      boxes = boxes.map((each) => ({
        ...each,
        text: each.text.replace(`${year}. ${others.join('. ')}`, loose),
      }));
    }
    // A tilt of at most one in 150, up or down, moves a box 600 from the left by up to 4. Top and
    // bottom each get up to 4 more, drawn apart, so the boxes of a line need no longer share a
    // top.
    const slope = (random(21) - 10) / 1500;
    boxes = boxes.map((each) => ({
      ...each,
      top: each.top + each.left * slope + random(5),
      bottom: each.bottom + each.left * slope + random(5),
    }));
  }
  return { boxes, truth, tags };
}
