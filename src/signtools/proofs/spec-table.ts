/** The table of all drafts with their sizes and materials. */
import { drawBox, drawLine, drawText, wrapInto, writerOn } from '../drawing/canvas';
import { mono, sans, serif, won } from './artwork';
import { parseDpsSpecDimensions } from './dimensions';
import { geometryOf, hasAlternatives, type ProofCard, priceOf } from './sheet';

/**
 * sectionHeights reserves 48 for each row as well; a change here alone would push rows over the
 * end of the table.
 */
const ROW = 48;
const middle = { baseline: 'middle' } as const;

/** Writes texts into columns, each no wider than its column. A long name or material takes two lines. */
function columnsOf(context: CanvasRenderingContext2D, starts: readonly number[], end: number) {
  // Without shrinkTo a text may wrap. With it, even with 0, the text stays on one line, and
  // drawText gets the limit along with the width.
  return (column: number, text: string, y: number, font: string, color: string, shrinkTo?: number) => {
    // A column ends 14 before the next one starts, the last one 14 before the given end.
    const maxWidth = (starts[column + 1] ?? end) - starts[column]! - 14;
    // Must come before wrapInto, since a canvas measures text in the font that is set at that
    // moment.
    context.font = font;
    const lines = shrinkTo === undefined ? wrapInto(context, text, maxWidth, 2) : [text];
    for (const [i, line] of lines.entries()) {
      // Spreads the lines evenly around y, 18 apart: a single one stays at y, two stand at -9 and
      // +9.
      const offset = (i - (lines.length - 1) / 2) * 18;
      const style = { font, color, maxWidth, shrinkTo, ...middle };
      drawText(context, line, starts[column]!, y + offset, style);
    }
  };
}

// --- In one frame with the approval, as on a construction drawing ---

const STAMP_WIDTH = 350;

function drawStampColumn(context: CanvasRenderingContext2D, x: number, y: number, height: number): void {
  const write = writerOn(context, 'top');
  drawBox(context, { x: x + 1, y: y + 1, w: STAMP_WIDTH - 2, h: height - 2 }, { fill: '#F8FAFC' });
  drawLine(context, [x, y, x, y + height], '#0F172A', 2);
  write('[검수 체크리스트]', x + 20, y + 18, sans(800, 14), '#0F172A');
  const checks = ['□ 상호 및 문구 오탈자 확인', '□ 가로 × 세로 규격(mm) 확인', '□ 시공 위치 및 마감재 확인'];
  for (const [i, check] of checks.entries()) write(check, x + 20, y + 44 + 24 * i, sans(600, 13), '#334155');
  // The signing box hangs from the bottom and the checklist from the top. At the least height of
  // 210 the box starts at 134, below the last check at 92.
  const box = { x: x + 20, y: y + height - 76, w: STAMP_WIDTH - 40, h: 60 };
  drawBox(context, box, { fill: '#FFFFFF', stroke: '#0F172A', width: 1.6 });
  const centre = box.x + box.w / 2;
  write('최종 도면 승인 (SIGN)', centre, box.y + 12, sans(800, 13.5), '#0F172A', { align: 'center' });
  write('AWAITING APPROVAL', centre, box.y + 35, mono(700, 12.5), '#0284C7', { align: 'center' });
}

export function drawBlueprintFooter(
  context: CanvasRenderingContext2D,
  card: ProofCard,
  y: number,
  height: number,
): void {
  const { padX, innerW } = geometryOf(card);
  // Without the confirmation the table takes the whole width. With it, an inner width of 1508
  // leaves 1158, and the inner borders lie 74, 463, 741 and 1007 from the left.
  const tableW = innerW - (card.showsConfirmation ? STAMP_WIDTH : 0);
  drawBox(context, { x: padX, y, w: innerW, h: height }, { fill: '#FFFFFF' });
  if (card.showsSpecs) {
    drawBox(context, { x: padX + 1, y: y + 1, w: tableW - 2, h: ROW }, { fill: '#F1F5F9' });
    const borders = [0, 74, tableW * 0.4, tableW * 0.64, tableW * 0.87].map((x) => padX + Math.round(x));
    for (const x of borders.slice(1)) drawLine(context, [x, y, x, y + height], '#CBD5E1', 1.2);
    drawLine(context, [padX, y + 49, padX + tableW, y + 49], '#CBD5E1', 1.2);
    // Texts start 14 after their border, which columnsOf takes off again at the end, so a text
    // reaches no further than the next border.
    const write = columnsOf(
      context,
      borders.map((x) => x + 14),
      padX + tableW + 6,
    );
    const heads = [
      'NO',
      '품목명 / 시안 코드',
      '규격 (W×H mm)',
      '자재 / 조명 / 마감',
      card.showsPrices ? '수량·공급가' : '수량',
    ];
    for (const [column, head] of heads.entries()) write(column, head, y + 25, sans(800, 13.5), '#0F172A');
    for (const [i, item] of card.items.entries()) {
      // The first row begins 50 below the top, under the head and its line, so its centre is at y
      // + 74; the next follows at y + 122.
      const centre = y + 50 + ROW * i + 24;
      // False where prices are hidden and 0 where none was entered; in both cases the quantity
      // stands alone.
      const price = card.showsPrices && priceOf(item);
      write(0, `0${i + 1}`, centre, mono(700, 14), '#0284C7');
      write(1, item.label, centre, sans(700, 14), '#0F172A');
      write(2, parseDpsSpecDimensions(item.spec).cleanSpec || '-', centre, mono(600, 13.5), '#0F172A', 0);
      write(3, item.material || '-', centre, sans(500, 13.5), '#475569');
      const qty = item.qty || '1식';
      write(4, price ? `${qty} · ${won(price)}` : qty, centre, sans(700, 13.5), '#0F172A', 0);
      drawLine(context, [padX, centre + 24, padX + tableW, centre + 24], '#CBD5E1', 1.2);
    }
  }
  if (card.showsConfirmation) drawStampColumn(context, padX + tableW, y, height);
  // The outline comes last, as the fills and lines before it run up to the edges and would cover
  // part of it.
  drawBox(context, { x: padX, y, w: innerW, h: height }, { stroke: '#0F172A', width: 2 });
}

// --- By itself ---

const RULES: Record<string, string> = { editorial_serif: '#E7E0D4', obsidian_dark: '#27272A' };

/**
 * Draws the ground and rules of the head; drawSpecTable writes the words over it afterwards. The
 * filled head stays 1 inside the table, so that the border drawn earlier remains visible at the
 * sides.
 */
function drawTableHead(
  context: CanvasRenderingContext2D,
  { theme }: ProofCard,
  x: number,
  y: number,
  w: number,
) {
  if (theme.id === 'swiss_minimal') {
    drawLine(context, [x, y + ROW, x + w, y + ROW], '#111827', 2);
  } else if (theme.id === 'editorial_serif') {
    drawBox(context, { x, y, w, h: ROW }, { fill: '#F8F4EC' });
    for (const line of [y, y + ROW]) drawLine(context, [x, line, x + w, line], '#8C6D46', 1.5);
  } else {
    drawBox(context, { x: x + 1, y: y + 1, w: w - 2, h: ROW }, { radius: 10, fill: theme.tableHdr });
    drawLine(context, [x, y + 49, x + w, y + 49], theme.tableBorder, 1);
  }
}

/**
 * The layers build on each other: frame, head, then the rows and the sum. The height must come
 * from sectionHeights, as the rows are set by their number and don't look at it.
 */
export function drawSpecTable(
  context: CanvasRenderingContext2D,
  card: ProofCard,
  y: number,
  height: number,
): void {
  const { theme, items, showsPrices } = card;
  const { padX, innerW } = geometryOf(card);
  const isSerif = theme.id === 'editorial_serif';
  if (!isSerif && theme.id !== 'swiss_minimal')
    drawBox(
      context,
      { x: padX, y, w: innerW, h: height },
      { radius: 10, fill: theme.cardBg, stroke: theme.tableBorder, width: 1.3 },
    );
  drawTableHead(context, card, padX, y, innerW);
  // With prices the last column starts earlier, as it holds quantity and amount together: at an
  // inner width of 1472 it has 228 for its text, without them 139.
  const shares = showsPrices ? [0.38, 0.63, 0.84] : [0.43, 0.69, 0.9];
  const write = columnsOf(
    context,
    [padX + 20, padX + 95, ...shares.map((share) => padX + Math.round(innerW * share))],
    padX + innerW + 6,
  );
  const heads = [
    ...(isSerif
      ? ['순번', '품목 및 시안명', '제작 규격 (mm)', '소재 및 마감 사양']
      : ['No.', '시안 구분 / 품목명', '제작 규격 (mm)', '재질 · 조명 · 마감 사양']),
    showsPrices ? '수량 / 공급가' : '수량',
  ];
  const headFont = isSerif ? serif(14.5) : sans(700, 14.5);
  for (const [column, head] of heads.entries()) write(column, head, y + 25, headFont, theme.tableHdrText);
  const { textMain, textSub } = theme;
  for (const [i, item] of items.entries()) {
    const top = y + 50 + ROW * i;
    const centre = top + 24;
    const price = showsPrices && priceOf(item);
    const qty = item.qty || '1식';
    // The rule lies 47 under the row's top and stops 4 short of both sides, so it doesn't touch
    // the frame.
    drawLine(context, [padX + 4, top + 47, padX + innerW - 4, top + 47], RULES[theme.id] ?? '#F1F5F9', 1);
    write(0, `0${i + 1}`, centre, sans(700, 14.5), theme.isDark ? '#FBBF24' : textSub);
    write(1, item.label, centre, sans(700, 15), textMain);
    write(2, parseDpsSpecDimensions(item.spec).cleanSpec || '-', centre, mono(600, 14.5), textMain, 0);
    write(3, item.material || '-', centre, sans(500, 14), textSub);
    write(4, price ? `${qty} · ${won(price)}` : qty, centre, sans(700, 14.5), textMain, 0);
  }
  const total = items.reduce((sum, item) => sum + priceOf(item), 0);
  // No sum where prices are hidden, where nothing has a price, or where the customer picks one of
  // several options: 1,850,000 and 1,750,000 for A and B must not appear as 3,600,000.
  if (!showsPrices || !total || hasAlternatives(card)) return;
  // The sum stands where one more row would follow, in the 48 that sectionHeights adds when prices
  // are shown.
  drawText(
    context,
    `합계 공급가액: ${won(total)}원 (부가세 별도)`,
    padX + innerW - 22,
    y + 50 + ROW * items.length + 24,
    { font: sans(800, 16), color: theme.accent, align: 'right', ...middle },
  );
}
