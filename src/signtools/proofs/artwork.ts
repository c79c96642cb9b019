/** The drafts on a proof card, each on its stage with its outer dimensions. */
import { clamp } from '../../core/values/numbers';
import {
  type Box,
  castShadow,
  clipped,
  covering,
  drawBox,
  drawLine,
  drawPicture,
  fitText,
  roundRectPath,
  widthOf,
  withColors,
  writerOn,
} from '../drawing/canvas';
import { FONTS } from '../drawing/fonts';
import { type ProofSpecDimensions, parseDpsSpecDimensions } from './dimensions';
import { type ProofCard, type ProofCardSlot, type ProofDraftItem, priceOf } from './sheet';
import type { ProofTheme } from './themes';

/**
 * The parts must stand in the order of the CSS font shorthand, weight, size, family. A canvas
 * ignores a font string it can't parse and keeps the previous one.
 */
export const sans = (weight: number, size: number) => `${weight} ${size}px ${FONTS.sans}`;
export const mono = (weight: number, size: number) => `${weight} ${size}px ${FONTS.mono}`;
export const serif = (size: number) => `700 ${size}px ${FONTS.serif}`;
/**
 * Groups the digits in the Korean manner: 1250000 becomes ₩1,250,000.
 */
export const won = (amount: number) => `₩${amount.toLocaleString('ko-KR')}`;

// --- Dimension lines ---

const ARROW = 7.5;

/**
 * Fills a triangle whose tip lies exactly on (x, y), so callers pass the end of the measured
 * length and the head grows back from there along the line.
 */
function drawCadArrowhead(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  direction: 'left' | 'right' | 'up' | 'down',
  color: string,
): void {
  const isLevel = direction === 'left' || direction === 'right';
  // Signed offset from tip to base. Canvas y grows downwards, so for 'left' and 'up' the base lies
  // on the positive side of the tip.
  const back = direction === 'left' || direction === 'up' ? ARROW : -ARROW;
  const half = ARROW * 0.62;
  context.beginPath();
  context.moveTo(x, y);
  // For 'left' with the tip at (100, 50), the two base corners are (107.5, 45.35) and (107.5,
  // 54.65).
  context.lineTo(isLevel ? x + back : x - half, isLevel ? y - half : y + back);
  context.lineTo(isLevel ? x + back : x + half, isLevel ? y + half : y + back);
  context.closePath();
  context.fillStyle = color;
  context.fill();
}

/**
 * Shared by measuring and writing. If the two used different fonts, the pills would no longer fit
 * their text.
 */
const LABEL_FONT = mono(900, 13.5);
const labelWidth = (context: CanvasRenderingContext2D, text: string) =>
  Math.ceil(widthOf(context, text, LABEL_FONT));

/**
 * Centres the pill on (x, y). Its opaque ground covers the dimension line beneath, so it has to be
 * drawn after that line.
 */
function drawCadPillLabel(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  text: string,
  { line, ground }: { line: string; ground: string },
): void {
  // 10 px of padding on either side: a text 80 px wide gives a pill of 100, which at x = 200 runs
  // from 150 to 250. The height of 25 with a radius of 12.5 makes the ends half circles.
  const w = labelWidth(context, text) + 20;
  const box = { x: Math.round(x - w / 2), y: Math.round(y - 12.5), w, h: 25 };
  drawBox(context, box, { radius: 12.5, fill: ground, stroke: line, width: 1.6 });
  const write = writerOn(context, 'middle');
  write(text, Math.round(x), Math.round(y) + 0.5, LABEL_FONT, line, { align: 'center' });
}

interface Stage extends Box {
  isDark: boolean;
}

/**
 * Draws the height to the left of the picture when both measures are known, and the width below it
 * in any case. It relies on the wider left and bottom margins that drawOnStage leaves for measured
 * drafts.
 */
function drawArtworkCadDimensions(
  context: CanvasRenderingContext2D,
  stage: Stage,
  image: Box,
  size: ProofSpecDimensions,
  theme: ProofTheme,
): void {
  // Chosen by the stage's darkness and not by the theme's, since a light theme can still have a
  // dark stage through the card's fit.
  const colors = stage.isDark
    ? { line: theme.dimColorDark, ground: '#18181B' }
    : { line: theme.dimColorLight, ground: '#FFFFFF' };
  const [right, bottom] = [image.x + image.w, image.y + image.h];
  const line = (...points: [number, number, number, number]) => drawLine(context, points, colors.line, 2.1);
  const extension = (...points: [number, number, number, number]) =>
    drawLine(context, points, colors.line, 1.5);

  if (size.hasWH) {
    // The line stands 28 px left of the picture but at least 46 px inside the stage. With the
    // stage at 0, a picture at 104 puts it at 76 and one at 60 puts it at 46.
    const x = Math.max(stage.x + 46, image.x - 28);
    // The extension lines start 5 px off the picture and run 9 px past the dimension line.
    extension(image.x - 5, image.y, x - 9, image.y);
    extension(image.x - 5, bottom, x - 9, bottom);
    line(x, image.y + 1, x, bottom - 1);
    drawCadArrowhead(context, x, image.y, 'up', colors.line);
    drawCadArrowhead(context, x, bottom, 'down', colors.line);
    // Half the text, 10 px of the pill's padding and 8 px of air.
    const margin = Math.ceil(labelWidth(context, size.hText) / 2) + 18;
    // Moves the label left until it clears the picture. With a text 60 px wide, the margin is 48;
    // a picture at 104 and a line at 76 give a centre of 56, so the pill ends at 96. If there
    // isn't room for both, the stage's edge wins and the pill may reach over the picture.
    const centre = Math.max(stage.x + margin, Math.min(x, image.x - margin));
    drawCadPillLabel(context, centre, image.y + image.h / 2, size.hText, colors);
  }

  const depth = size.dText && ` (D:${size.dText})`;
  // Without a separate width and height, the pill carries wText behind a ruler sign and the depth
  // is left out.
  const text = size.hasWH ? `${size.wText}${depth}` : `📐 ${size.wText}`;
  const pill = labelWidth(context, text) + 20;
  // The pill would cover nearly the whole line and its arrowheads. At least 13 px must stay
  // visible on either side, otherwise the label moves below the line.
  const isNarrow = image.w < pill + 26;
  const stageBottom = stage.y + stage.h;
  // A narrow picture's line sits higher to make room for the label beneath it. With the picture's
  // bottom at 500 and the stage's at 562, the line is at 524 normally, and at 518 when narrow,
  // with its label at 538.
  const y = Math.min(stageBottom - (isNarrow ? 36 : 18), bottom + (isNarrow ? 18 : 24));
  extension(image.x, bottom + 5, image.x, y + 8);
  extension(right, bottom + 5, right, y + 8);
  line(image.x + 1, y, right - 1, y);
  drawCadArrowhead(context, image.x, y, 'left', colors.line);
  drawCadArrowhead(context, right, y, 'right', colors.line);
  const half = pill / 2 + 8;
  // Keeps the pill 8 px inside the stage even where it is wider than the picture. If the stage is
  // too small for that, the left edge wins.
  const centre = Math.max(stage.x + half, Math.min(image.x + image.w / 2, stage.x + stage.w - half));
  drawCadPillLabel(context, centre, isNarrow ? Math.min(y + 20, stageBottom - 15) : y, text, colors);
}

// --- The picture on its stage ---

interface Margins {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** As large as fits between the margins, in the middle of the stage where the margins leave room for it. */
function placeImage({ imgObj }: ProofDraftItem, stage: Box, margins: Margins, least: number, shift = 0): Box {
  // The floor keeps the room positive on a small stage, where the margins could use up all the
  // space and turn the scale negative.
  const room = {
    w: Math.max(least, stage.w - margins.left - margins.right),
    h: Math.max(least, stage.h - margins.top - margins.bottom),
  };
  // The smaller ratio keeps the whole picture visible. There is no cap at 1, so small pictures are
  // enlarged: 400 × 200 in a room of 800 × 300 gets a scale of 1.5 and becomes 600 × 300.
  const scale = Math.min(room.w / imgObj.width, room.h / imgObj.height);
  const [w, h] = [Math.round(imgObj.width * scale), Math.round(imgObj.height * scale)];
  // The inner Math.max keeps the upper bound from falling below the lower one when rounding makes
  // the picture slightly longer than its room.
  const within = (wanted: number, start: number, space: number, length: number) =>
    Math.round(clamp(wanted, start, Math.max(start, start + space - length)));
  // Horizontally the picture aims for the middle of the stage, then is pushed back between the
  // margins. On a stage 600 wide with margins of 104 and 32, a picture 300 wide stays at 150,
  // while one 464 wide would start at 68 and is moved to 104. Vertically it is centred between the
  // margins.
  return {
    w,
    h,
    x: within(stage.x + (stage.w - w) / 2 + shift, stage.x + margins.left, room.w, w),
    y: within(stage.y + margins.top + (room.h - h) / 2, stage.y + margins.top, room.h, h),
  };
}

/**
 * What differs between the two kinds of card. `edge` is the left margin when no height line is
 * drawn, and it also selects the right margin; `least` is the smallest room that placeImage works
 * with.
 */
interface StageStyle {
  radius: number;
  edge: number;
  top: number;
  least: number;
  shadow: { color: string; blur: number; y: number };
  /** Moves the picture towards the wider margin's side. */
  shifts?: boolean;
}

function drawOnStage(
  context: CanvasRenderingContext2D,
  card: ProofCard,
  item: ProofDraftItem,
  stage: Stage,
  style: StageStyle,
): void {
  const size = parseDpsSpecDimensions(item.spec);
  // Dimension lines need the card's setting, a spec that isn't blank, and a draft that isn't
  // marked as annotated.
  const isMeasured = card.showsDimensions && !item.isAnnotated && item.spec.trim() !== '';
  // The clip keeps picture, shadow and dimension lines inside the stage's rounded corners.
  clipped(
    context,
    () => roundRectPath(context, stage, style.radius),
    () => {
      // A covering picture fills the stage and leaves no margin to draw in, so it gets neither
      // shadow nor dimension lines, even when the card asks for dimensions.
      if (card.fit === 'cover') {
        drawPicture(context, item.imgObj, covering(item.imgObj, stage));
        return;
      }
      // 104 px on the left hold the height line with its label, and 62 px at the bottom hold the
      // width line. The extra left margin depends on hasWH, because the height line is drawn in
      // that case alone.
      const margins = {
        left: isMeasured && size.hasWH ? 104 : style.edge,
        right: style.edge === 26 ? 28 : 32,
        top: style.top,
        bottom: isMeasured ? 62 : 28,
      };
      // With margins of 104 and 28 the picture moves 26.6 px to the right, which makes up for part
      // of the uneven space.
      const shift = style.shifts ? 0.35 * (margins.left - margins.right) : 0;
      const image = placeImage(item, stage, margins, style.least, shift);
      // A canvas shadow applies to whatever is drawn until it is reset. The bare call after the
      // picture has to come before the dimension lines, or they would cast shadows too.
      castShadow(context, style.shadow);
      drawPicture(context, item.imgObj, image);
      castShadow(context);
      if (isMeasured) drawArtworkCadDimensions(context, stage, image, size, card.theme);
    },
  );
}

/**
 * Fits that force a ground whatever the theme. For the others the lookup is undefined and the
 * caller's own colour applies.
 */
const GROUNDS: Partial<Record<ProofCard['fit'], string>> = {
  contain_white: '#FFFFFF',
  contain_dark: '#090D16',
};

// --- One wide card with its specification beside it ---

export function drawSwissSplit(
  context: CanvasRenderingContext2D,
  card: ProofCard,
  { item, ...slot }: ProofCardSlot,
): void {
  // The stage takes 57 % of the width and the table the rest, after a gap of 44. In a slot 1000
  // wide, the stage is 570 and the table starts at 614.
  const stage = {
    x: slot.x,
    y: slot.y,
    w: Math.round(slot.w * 0.57),
    h: slot.imgH,
    isDark: card.fit === 'contain_dark',
  };
  drawBox(context, stage, { fill: GROUNDS[card.fit] ?? '#FAFAFA', stroke: '#E5E7EB', width: 1.5 });
  drawOnStage(context, card, item, stage, {
    radius: 0,
    edge: 26,
    top: 28,
    least: 80,
    shadow: { color: 'rgba(0,0,0,0.18)', blur: 20, y: 8 },
    shifts: true,
  });
  const size = parseDpsSpecDimensions(item.spec);
  // Takes the unit off so that it can be named once. "1200 mm" and "800 mm" give "W 1200 × H 800
  // MM". If either text doesn't end in " mm", both are printed as they came.
  const [w, h] = [size.wText, size.hText].map((text) => text.replace(/ mm$/, ''));
  const isInMm = w !== size.wText && h !== size.hText;
  const unit = isInMm ? `UNIT: MM   |   W ${w} × H ${h} MM` : `W ${size.wText} × H ${size.hText}`;
  const named = size.wText ? `SPEC: ${size.wText}` : 'ORIGINAL PROPORTION VIEW';
  const underline = size.hasWH ? unit : named;
  const write = writerOn(context, 'top');
  write(underline, stage.x + stage.w / 2, stage.y + stage.h + 14, mono(600, 13), '#6B7280', {
    align: 'center',
    maxWidth: stage.w,
  });

  const x = stage.x + stage.w + 44;
  const right = slot.x + slot.w;
  // Centres a block of about 360 px beside the stage, but starts no higher than 24 px below its
  // top. A stage 600 high starts it at 120.
  let y = stage.y + Math.max(24, (stage.h - 360) / 2);
  write('PRODUCTION SPECIFICATION', x, y, mono(700, 13.5), '#6B7280');
  y += 26;
  drawBox(context, { x, y, w: right - x, h: 2 }, { fill: '#111827' });
  y += 6;
  const price = card.showsPrices && priceOf(item);
  const rows = [
    ['품목 구분', item.label || '메인 디자인 시안'],
    ['제작 규격', size.cleanSpec || '-'],
    ['재질 · 사양', item.material || '표준 실사 / 제작 사양'],
    ['제작 수량', item.qty || '1식'],
    ['검토 단계', card.stage],
    price ? ['공급 금액', `${won(price)}원`] : ['납기 안내', '시안 확정 후 즉시 제작 착수'],
  ] as const;
  const writeCell = writerOn(context, 'middle');
  for (const [key, value] of rows) {
    writeCell(key, x, y + 26, sans(500, 15.5), '#6B7280');
    // Leaves 110 px for the row's name on the left. A long value may shrink to 80 % of its size.
    writeCell(value, right, y + 26, sans(700, 15.5), '#111827', {
      align: 'right',
      maxWidth: right - x - 110,
      shrinkTo: 0.8,
    });
    y += 52;
    drawLine(context, [x, y, right, y], '#E5E7EB', 1);
  }
  drawLine(context, [slot.x, slot.y + slot.h, right, slot.y + slot.h], '#E5E7EB', 1.2);
}

// --- A card with its caption below ---

const SQUARE = new Set(['arch_blueprint', 'editorial_serif', 'swiss_minimal']);

function drawStageGround(
  context: CanvasRenderingContext2D,
  { theme, fit }: ProofCard,
  stage: Stage,
  radius: number,
) {
  // A ground forced by the fit comes before the theme's own.
  let fill: string | CanvasGradient = GROUNDS[fit] ?? theme.stageBg;
  if (theme.id === 'obsidian_dark' && !GROUNDS[fit]) {
    const [x, y] = [stage.x + stage.w / 2, stage.y + stage.h / 2];
    // The glow ends at 0.65 of the longer side: a stage of 800 × 500 gets a radius of 520, enough
    // to reach past its corners.
    const glow = context.createRadialGradient(x, y, 30, x, y, Math.max(stage.w, stage.h) * 0.65);
    fill = withColors(glow, '#252932', '#15171C');
  }
  drawBox(context, stage, { radius, fill });
  const [right, bottom] = [stage.x + stage.w, stage.y + stage.h];
  if (theme.id === 'arch_blueprint') {
    if (fit !== 'contain_dark') {
      // The grid starts one step inside the stage, so no line falls on its left or top edge. It is
      // left out on the dark ground, while the base line below is drawn either way.
      for (let x = stage.x + 24; x < right; x += 24) drawLine(context, [x, stage.y, x, bottom], '#E2E8F0', 1);
      for (let y = stage.y + 24; y < bottom; y += 24) drawLine(context, [stage.x, y, right, y], '#E2E8F0', 1);
    }
    drawLine(context, [stage.x, bottom, right, bottom], '#0F172A', 2);
  } else if (theme.id !== 'editorial_serif')
    drawBox(context, stage, { radius, stroke: theme.stageBorder, width: 1 });
}

function badgeText({ theme }: ProofCard, { roleTag, idx }: ProofCardSlot): string {
  // A role given by the slot replaces the numbering. Otherwise idx counts from 0, so the first
  // draft reads "01".
  if (roleTag) return roleTag;
  if (theme.id === 'arch_blueprint') return `VIEW 0${idx + 1} : FRONT ELEVATION (UNIT: MM)`;
  return theme.id === 'obsidian_dark' ? `DRAFT #0${idx + 1}` : `0${idx + 1}`;
}

/** In the stage's corner. */
function badgeOf(context: CanvasRenderingContext2D, card: ProofCard, slot: ProofCardSlot, stage: Box) {
  const { id } = card.theme;
  const text = badgeText(card, slot);
  const font = id === 'arch_blueprint' || id === 'obsidian_dark' ? mono(700, 13) : sans(700, 13);
  // Only measures and places the badge. drawDraft needs its width to set the picture's top margin
  // before anything is drawn on the stage. The 24 px are 12 on either side, matching the offset in
  // drawBadge.
  return {
    text,
    font,
    box: { x: stage.x + 14, y: stage.y + 14, w: widthOf(context, text, font) + 24, h: 28 },
  };
}

function drawBadge(
  context: CanvasRenderingContext2D,
  { theme }: ProofCard,
  { text, font, box }: ReturnType<typeof badgeOf>,
): void {
  const radius = theme.id === 'arch_blueprint' ? 0 : 6;
  // Its own colour is translucent on the dark theme, and a picture may lie behind it.
  if (theme.isDark) drawBox(context, box, { radius, fill: theme.stageBg });
  drawBox(context, box, {
    radius,
    fill: theme.badgeBg,
    stroke: theme.isDark ? 'rgba(245,158,11,0.45)' : undefined,
    width: 1.2,
  });
  writerOn(context, 'middle')(text, box.x + 12, box.y + 14.5, font, theme.badgeText);
}

/**
 * Writes one centred line with name and size, and a second with the facts. The name gives way
 * first, so that the size stays readable.
 */
function drawSerifCaption(
  context: CanvasRenderingContext2D,
  card: ProofCard,
  { item, idx, ...slot }: ProofCardSlot,
  top: number,
): void {
  const { cleanSpec } = parseDpsSpecDimensions(item.spec);
  const price = card.showsPrices && priceOf(item);
  const write = writerOn(context, 'middle');
  const centred = { align: 'center', maxWidth: slot.w - 40, shrinkTo: 0.8 } as const;
  const x = slot.x + slot.w / 2;
  const size = cleanSpec && ` (규격 ${cleanSpec})`;
  // A long name is shortened, not the size behind it.
  context.font = serif(18 * centred.shrinkTo);
  // In a slot 440 wide the line may take 400. If the size text measures 120, the name gets 278.
  const room = centred.maxWidth - Math.ceil(context.measureText(size).width) - 2;
  const name = fitText(context, `제안 시안 0${idx + 1} — ${item.label || '디자인 시안'}`, room);
  write(name + size, x, top + 24, serif(18), '#292524', centred);
  // A quantity alone doesn't bring up the second line; it takes a material or a price.
  if (!item.material && !price) return;
  const facts = [
    item.material && `소재/사양: ${item.material}`,
    item.qty && `수량: ${item.qty}`,
    price && `공급가: ${won(price)}원`,
  ];
  write(facts.filter(Boolean).join('   •   '), x, top + 54, sans(500, 14), '#78716C', centred);
}

/** What a workshop wants to read first. */
function drawToleranceBar(
  context: CanvasRenderingContext2D,
  { item, ...slot }: ProofCardSlot,
  top: number,
): void {
  const size = parseDpsSpecDimensions(item.spec);
  const measure = size.hasWH
    ? `W: ${size.wText}   ×   H: ${size.hText}`
    : `SPEC: ${size.cleanSpec || '현장 실측 기준'}`;
  const text = `${measure}   |   TOLERANCE: ±2mm`;
  const font = mono(700, 13.5);
  // The bar follows its text with 16 px on either side, but stays 12 px inside the slot's edges.
  // When it hits that limit, the text is fitted into the bar's width less 20.
  const w = Math.min(widthOf(context, text, font) + 32, slot.w - 24);
  const x = slot.x + slot.w / 2;
  drawBox(
    context,
    { x: x - w / 2, y: top - 2, w, h: 30 },
    { fill: '#FFFFFF', stroke: '#0F172A', width: 1.4 },
  );
  const fitting = { align: 'center', maxWidth: w - 20, shrinkTo: 0.8 } as const;
  writerOn(context, 'middle')(text, x, top + 13.5, font, '#0284C7', fitting);
}

function drawCaption(
  context: CanvasRenderingContext2D,
  card: ProofCard,
  slot: ProofCardSlot,
  mat: number,
): void {
  const { theme } = card;
  const { item, idx } = slot;
  // Flat themes have no mat, and their caption would otherwise touch the card's edge.
  const edge = mat || 24;
  const [left, right] = [slot.x + edge, slot.x + slot.w - edge];
  // The stage ends at slot.y + imgH whatever the mat is, because drawDraft takes the mat off the
  // height as well. The caption can therefore start from there for any theme.
  let top = slot.y + slot.imgH + 14;
  if (theme.id === 'editorial_serif') {
    drawSerifCaption(context, card, slot, top);
    return;
  }
  if (theme.id === 'arch_blueprint') {
    drawToleranceBar(context, slot, top);
    top += 40;
  } else if (theme.id === 'sage_stone') {
    drawLine(context, [slot.x + mat, top - 4, slot.x + slot.w - mat, top - 4], '#EDF0EC', 1.2);
    top += 6;
  }
  const price = card.showsPrices && priceOf(item) ? `${won(priceOf(item))}원` : '';
  const priceFont = sans(900, 20);
  // The price is measured first and its room taken from the name and the details. In a caption 450
  // wide, a price of 116 leaves them 310.
  const maxWidth = right - left - (price ? widthOf(context, price, priceFont) + 24 : 0);
  const write = writerOn(context, 'top');
  write(item.label || `시안 #${idx + 1}`, left, top, sans(800, 20), theme.textMain, { maxWidth });
  const { cleanSpec } = parseDpsSpecDimensions(item.spec);
  const facts = [
    cleanSpec && `규격: ${cleanSpec}`,
    item.material && `사양: ${item.material}`,
    item.qty && `수량: ${item.qty}`,
  ];
  const details = facts.filter(Boolean).join('   |   ') || '세부 규격 및 마감 사양 협의';
  write(details, left, top + 30, sans(600, 14.5), theme.textSub, { maxWidth, shrinkTo: 0.85 });
  const priceColor = theme.id === 'royal_navy' ? '#0F1C3F' : theme.accent;
  if (price) write(price, right, top + 10, priceFont, priceColor, { align: 'right' });
}

/**
 * Draws from back to front: card, stage ground, picture with its dimensions, badge, caption. The
 * order matters, because each step may paint over the one before it.
 */
export function drawDraft(context: CanvasRenderingContext2D, card: ProofCard, slot: ProofCardSlot): void {
  const { theme, fit } = card;
  const isFlat = theme.id === 'editorial_serif' || theme.id === 'arch_blueprint';
  const isSquare = SQUARE.has(theme.id);
  const cornerRadius = theme.id === 'sage_stone' ? 14 : 12;
  drawBox(context, slot, {
    radius: isSquare ? 0 : cornerRadius,
    fill: theme.id === 'editorial_serif' ? '#F4EFE6' : theme.cardBg,
    stroke: theme.cardBorder,
    width: theme.id === 'arch_blueprint' ? 2 : 1.4,
    shadow: isFlat
      ? undefined
      : { color: theme.isDark ? 'rgba(0,0,0,0.45)' : 'rgba(15,23,42,0.05)', blur: 18, y: 6 },
  });
  const mat = isFlat ? 0 : 18;
  // The mat frames the stage at the left, right and top. Below it the caption follows, so the
  // height loses the mat once and the width twice.
  const stage = {
    x: slot.x + mat,
    y: slot.y + mat,
    w: slot.w - 2 * mat,
    h: slot.imgH - mat,
    isDark: fit === 'contain_dark' || (fit === 'contain_mat' && theme.stageIsDark === true),
  };
  const radius = isSquare ? 0 : 10;
  drawStageGround(context, card, stage, radius);
  const badge = theme.id === 'editorial_serif' ? undefined : badgeOf(context, card, slot, stage);
  drawOnStage(context, card, slot.item, stage, {
    radius,
    edge: 28,
    // The badge must not lie on the artwork. A short one stands beside it.
    top: badge && badge.box.w > 60 ? 50 : 30,
    least: 70,
    shadow: { color: stage.isDark ? 'rgba(0,0,0,0.55)' : 'rgba(15,23,42,0.20)', blur: 22, y: 8 },
  });
  // Comes after the picture, since a covering picture ignores the top margin and would hide the
  // badge.
  if (badge) drawBadge(context, card, badge);
  drawCaption(context, card, slot, mat);
}
