/** Draws a whole proof card. */
import { drawBox, drawText } from '../drawing/canvas';
import { drawDraft, drawSwissSplit, sans, serif } from './artwork';
import { drawConfirmation } from './confirmation';
import { drawHeader } from './headers';
import {
  geometryOf,
  hasBlueprintFooter,
  isSwissSplit,
  type ProofCard,
  placeDrafts,
  sectionHeights,
  sizeOfProof,
} from './sheet';
import { drawBlueprintFooter, drawSpecTable } from './spec-table';

/**
 * Short name for the drawing target that the sheet and the empty board share.
 */
type Context = CanvasRenderingContext2D;

function drawSheet(
  context: Context,
  { theme }: ProofCard,
  width: number,
  height: number,
  inset: number,
): void {
  // A rectangle with the same margin on all four sides. On a sheet 1200 wide, a margin of 10 gives
  // x 10 and w 1180; a margin of 0 covers the sheet to its edges.
  const within = (margin: number) => ({
    x: margin,
    y: margin,
    w: width - 2 * margin,
    h: height - 2 * margin,
  });
  drawBox(context, within(0), { fill: theme.bg1 });
  if (theme.id === 'editorial_serif') {
    drawBox(context, within(inset), { fill: '#FDFBF7', stroke: '#CBBBA0', width: 2 });
    drawBox(context, within(inset + 8), { stroke: '#E7DEC8', width: 1 });
  } else if (theme.id === 'arch_blueprint') drawBox(context, within(inset), { stroke: '#0F172A', width: 3 });
  else drawBox(context, within(10), { stroke: theme.sheetBorder, width: 2 });
}

function drawEmptyBoard(context: Context, { theme }: ProofCard, x: number, y: number, w: number): void {
  drawBox(
    context,
    { x, y, w, h: 400 },
    {
      radius: theme.id === 'arch_blueprint' ? 0 : 16,
      fill: theme.cardBg,
      stroke: theme.cardBorder,
      width: 2,
      dash: [10, 8],
    },
  );
  const centred = { align: 'center', baseline: 'middle', maxWidth: w - 40, shrinkTo: 0.6 } as const;
  drawText(context, '시안 이미지를 추가하거나 Ctrl+V로 붙여넣으세요', x + w / 2, y + 182, {
    font: theme.isSerif ? serif(27) : sans(800, 27),
    color: theme.accent,
    ...centred,
  });
  drawText(
    context,
    '규격(예: 600*1800)을 입력하면 가로·세로 외곽 치수선과 6종 고급 시안서가 자동 완성됩니다.',
    x + w / 2,
    y + 228,
    { font: sans(600, 17), color: theme.textSub, ...centred },
  );
}

/** The fonts are loaded. */
export function drawProofCard(canvas: HTMLCanvasElement, card: ProofCard): void {
  // The size has to be set before anything else, as resizing a canvas clears it and resets its
  // context, the smoothing quality included. Object.assign returns the canvas, so width and height
  // are read back from it as the whole numbers it really has.
  const { width, height } = Object.assign(canvas, sizeOfProof(card));
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  const { padX, innerW, headerH, inset } = geometryOf(card);
  drawSheet(context, card, width, height, inset);
  drawHeader(context, card);

  const { slots, height: areaHeight } = placeDrafts(card);
  const draw = isSwissSplit(card) ? drawSwissSplit : drawDraft;
  for (const slot of slots) draw(context, card, slot);
  if (!slots.length) drawEmptyBoard(context, card, padX, headerH, innerW);

  const { table, confirmation } = sectionHeights(card);
  // The sections are stacked from here, and a section of height 0 is left out together with its
  // gap. With a header of 170 and drafts of 400, the table starts at 588; if it is 120 high, the
  // confirmation starts at 730.
  let y = headerH + areaHeight + 18;
  if (table) {
    const drawTable = hasBlueprintFooter(card) ? drawBlueprintFooter : drawSpecTable;
    drawTable(context, card, y, table);
    y += table + 22;
  }
  if (confirmation) drawConfirmation(context, card, y, confirmation);

  // In the serif theme the last line is measured from the frame, so that it stays inside the inner
  // one at inset + 8.
  const isSerif = card.theme.id === 'editorial_serif';
  drawText(
    context,
    `본 디자인 시안의 저작권은 [${card.firm}]에 있으며 무단 복제 및 타 업체 도용을 금합니다.`,
    width / 2,
    height - (isSerif ? inset + 24 : 28),
    { font: sans(600, 13), color: card.theme.textSub, align: 'center', maxWidth: innerW },
  );
}
