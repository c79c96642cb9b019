/** From the size of a sign to its material and its price. Lengths are millimetres, amounts whole won. */
import { formatWon } from '../../core/values/money';

/** A row for a quote. */
interface CalcSnapshot {
  /**
   * Each calculator fills this with a price before VAT; the quote may show it with VAT inside.
   */
  name: string;
  spec: string;
  qty: number;
  unitPrice: number;
  note?: string;
}

export interface CalcResult {
  /** What it takes, for whoever doesn't see prices. */
  materials: string[];
  lines: string[];
  snapshot: CalcSnapshot;
}

/**
 * Halves go up: 6,480 in steps of 1,000 gives 6,000, and 6,500 gives 7,000.
 */
const toNearest = (amount: number, step: number) => Math.round(amount / step) * step;
const squareMetres = (w: number, h: number) => (w * h) / 1_000_000;

// --- Banners and sheets ---

export interface BannerInput {
  /** The finish, as the quote names it. */
  name: string;
  w: number;
  h: number;
  qty: number;
  costPerSqm: number;
  sellPerSqm: number;
}

/**
 * Square metres for each piece, not for the order: two pieces of 0.09㎡ are billed as 1㎡.
 */
const LEAST_BILLED = 0.5;
/**
 * Must stay in ascending order, since the first width that is enough is taken.
 */
const ROLLS = [
  [900, '900mm 원단'],
  [1270, '1,270mm 원단'],
  [1520, '1,520mm 원단'],
  [1800, '1,800mm 광폭원단'],
] as const;

/**
 * Works out one piece first, then multiplies by the quantity. The measured area goes into the
 * quote's spec, while cost and price follow the billed one.
 */
export function calculateBanner({ name, w, h, costPerSqm, sellPerSqm, ...input }: BannerInput): CalcResult {
  const qty = Math.max(1, input.qty);
  const measured = squareMetres(w, h);
  const billed = Math.max(LEAST_BILLED, measured);
  // The longer side can run along the roll, so only the shorter one has to fit its width.
  const shorter = Math.min(w, h);
  // The limit is inclusive: 900mm still takes the 900 roll, 901mm the next.
  const roll = ROLLS.find(([width]) => shorter <= width)?.[1] ?? '⚠️ 1,800mm 초과 → 분할 미싱/웰딩 필요';
  // The piece is rounded before it is multiplied, so the total is exactly unit price times
  // quantity. The minimum of 5,000 won holds whatever the rate.
  const unitPrice = Math.max(5000, toNearest(billed * sellPerSqm, 1000));
  const size = `• 1장 면적: ${measured.toFixed(2)}㎡ (총 ${(billed * qty).toFixed(2)}㎡) · 추천폭: ${roll}`;
  return {
    materials: [size],
    lines: [
      size,
      `• 예상 원가합계: 약 ${formatWon(billed * qty * costPerSqm)}`,
      `💰 권장 공급가: 장당 ${formatWon(unitPrice)} / 합계 ${formatWon(unitPrice * qty)}`,
    ],
    snapshot: { name, spec: `${w}×${h}mm (${measured.toFixed(2)}㎡)`, qty, unitPrice },
  };
}

// --- LED channel signs ---

export interface LedInput {
  characterHeight: number;
  characters: number;
  pricePerCharacter: number;
  frameW: number;
  frameH: number;
  installation: number;
}

/**
 * 213 modules draw 153W.
 */
const WATTS_PER_MODULE = 0.72;
/** A power supply lasts when it isn't driven to its limit. */
const LOAD = 0.75;
const FRAME_PRICE_PER_SQM = 95_000;

/**
 * Expects watts that already include the reserve. Sizes ascend, so the smallest sufficient one
 * wins; beyond 300W each unit is counted with 280W, so 496W needs two.
 */
function powerSupplyFor(watts: number): string {
  const size = [60, 100, 200, 300].find((each) => watts <= each);
  return size ? `${size}W 방수 SMPS × 1대` : `300W 방수 SMPS × ${Math.ceil(watts / 280)}대 분산배선`;
}

export function calculateLedSign(input: LedInput): CalcResult {
  const { pricePerCharacter, frameW, frameH, installation } = input;
  // An empty or zero height counts as 450mm; other values are raised to 100mm at least.
  const height = Math.max(100, input.characterHeight || 450);
  const characters = Math.max(1, input.characters);
  // The count grows faster than the height: twice the height takes about 2.7 times the modules. At
  // 450mm it is 4.5 ** 1.45 × 4.2 = 37.2, so 37.
  const perCharacter = Math.max(3, Math.round((height / 100) ** 1.45 * 4.2));
  // Adds 15% and rounds up: 37 × 5 × 1.15 = 212.75 becomes 213.
  const modules = Math.ceil(perCharacter * characters * 1.15);
  const watts = Math.round(modules * WATTS_PER_MODULE);
  const supply = powerSupplyFor(Math.ceil(watts / LOAD));
  const frameArea = squareMetres(frameW, frameH);
  const framePrice = toNearest(frameArea * FRAME_PRICE_PER_SQM, 10_000);
  const letters = characters * pricePerCharacter;
  // The sign goes into the quote as one piece at this sum, so the number of characters must not
  // become the row's quantity.
  const total = letters + framePrice + installation;
  // Users without the finance right see these lines, so no amount may appear in them.
  const materials = [
    `• 예상 3구 LED 모듈: 약 ${modules}개 (글자당 ~${perCharacter}개 · 소비전력 ${watts}W)`,
    `• 권장 방수 안정기: ⚡ ${supply} (안전율 75% 적용)`,
  ];
  return {
    materials,
    lines: [
      ...materials,
      `• 갈바바탕(${frameArea.toFixed(2)}㎡): ${formatWon(framePrice)} + 채널(${characters}자): ${formatWon(letters)} + 시공: ${formatWon(installation)}`,
      `💰 권장 총 견적가: ${formatWon(total)}`,
    ],
    snapshot: {
      name: `전면 LED 채널간판 (${characters}자${frameArea ? ' + 갈바바탕' : ''})`,
      spec: `${frameArea ? `바탕 ${frameW}×${frameH}mm / ` : ''}글자고 ${height}mm (LED ${modules}개·${supply})`,
      qty: 1,
      unitPrice: total,
      // Otherwise it is charged once more, as a row of its own.
      ...(installation > 0 && { note: '시공비 포함' }),
    },
  };
}

// --- Pieces cut from boards ---

export interface BoardInput {
  w: number;
  h: number;
  qty: number;
  boardPrice: number;
  /** `1220x2440`: the short side first. */
  board: string;
}

/** What the saw takes away. */
export const KERF = 5;

/** How the pieces lie on a board whose long side is horizontal. */
export type Nesting = ReturnType<typeof nestPieces>;

/**
 * Counts the pieces in a plain grid, straight and turned, and returns the better one. Adding the
 * kerf to board and piece allows for no cut after the last piece: (2440 + 5) / (600 + 5) gives 4
 * columns.
 */
function nestPieces({ w, h, board }: Pick<BoardInput, 'w' | 'h' | 'board'>) {
  const [short = 1220, long = 2440] = board.split('x').map(Number);
  const laid = (pieceW: number, pieceH: number, isTurned: boolean) => ({
    long,
    short,
    columns: Math.floor((long + KERF) / (pieceW + KERF)),
    rows: Math.floor((short + KERF) / (pieceH + KERF)),
    pieceW,
    pieceH,
    isTurned,
  });
  const [straight, turned] = [laid(w, h, false), laid(h, w, true)];
  // Only a real gain turns the pieces; with equal counts they stay as entered.
  return turned.columns * turned.rows > straight.columns * straight.rows ? turned : straight;
}

/**
 * An empty size falls back to 600×400, and nothing gets smaller than 10mm.
 */
const pieceOf = ({ w, h }: { w: number; h: number }) => ({
  w: Math.max(10, w || 600),
  h: Math.max(10, h || 400),
});

const TOO_LARGE = '⚠️ 재단 치수가 원판 1장 크기를 초과합니다! 분할 제작이 필요합니다.';

export function calculateBoards(input: BoardInput): CalcResult & { nesting: Nesting } {
  const { w, h } = pieceOf(input);
  const qty = Math.max(1, input.qty);
  const nesting = nestPieces({ w, h, board: input.board });
  const { columns, rows, long, short, isTurned } = nesting;
  const perBoard = columns * rows;
  // Has to return before the division below, which would otherwise ask for infinitely many boards.
  if (!perBoard) {
    return {
      nesting,
      materials: [TOO_LARGE],
      lines: [TOO_LARGE],
      snapshot: {
        name: '판재 재단 가공',
        spec: `${w}×${h}mm (분할제작)`,
        qty,
        // One board isn't enough, and nobody knows how many are.
        unitPrice: 0,
      },
    };
  }
  // Boards are bought whole: 30 pieces at 12 each need 3.
  const boards = Math.ceil(qty / perBoard);
  // The share of a full board that doesn't end up in pieces, saw cuts included: 12 × 600 × 400
  // covers 97%, so 3% is lost. A last board that is only partly used doesn't change it.
  const loss = Math.max(0, 100 - Math.round(((perBoard * w * h) / (long * short)) * 100));
  const material = boards * input.boardPrice;
  // The pieces carry the whole boards, used up or not: a single piece from a 30,000 won board
  // costs 63,000, while thirty from three boards cost 6,500 each.
  const unitPrice = Math.max(3000, toNearest((material * 2.1) / qty, 500));
  const turn = isTurned ? ' · 90°회전 최적배치' : '';
  const cutting = `• 원판 1장당 최대 ${perBoard}장 재단 (${columns}열×${rows}행${turn}) · 로스율 ${loss}%`;
  return {
    nesting,
    materials: [cutting, `• 총 필요 원판: ${boards}장`],
    lines: [
      cutting,
      `• 총 필요 원판: ${boards}장 (자재원가 ${formatWon(material)})`,
      `💰 권장 가공납품 단가: 개당 ${formatWon(unitPrice)} / 합계 ${formatWon(unitPrice * qty)}`,
    ],
    snapshot: {
      name: `판재 재단 가공 (${w}×${h}mm)`,
      spec: `${w}×${h}mm (원판 ${boards}장 소요)`,
      qty,
      unitPrice,
    },
  };
}
