/** The arrangements of photos on a card. */
import {
  type Box,
  clipped,
  containedIn,
  covering,
  drawBlurred,
  drawBox,
  drawLine,
  drawPicture,
  type Picture,
  roundRectPath,
  widthOf,
  writerOn,
} from '../drawing/canvas';
import {
  badgeWidth,
  drawPcsBackdrop,
  drawPcsCenterMedallion,
  drawPcsFooterCard,
  drawPcsHeader,
  drawPcsPillBadge,
  drawPcsSmartPhoto,
  fontOf,
  LEAST_SIZE,
  type PcsMeta,
  type Sheet,
} from './parts';
import type { PhotoCardTheme } from './themes';

/**
 * The values are also the keys of ARRANGEMENTS, whose type demands an entry for each, so a new
 * layout without a size and a drawing doesn't compile.
 */
export const PHOTO_CARD_LAYOUTS = [
  { value: 'split_lr', label: '↔️ 좌·우 비교 갤러리 프레임 (2컷 · 표준 가로형)' },
  { value: 'diag_magazine', label: '⚡ 다이내믹 대각선 스플릿 (2컷 · 블로그 대표 썸네일)' },
  { value: 'insta_square', label: '📱 인스타 · 당근 · 카톡 정방형 카드 (2컷 · 1:1 비율)' },
  { value: 'grid_4', label: '🪟 4컷 시공 스토리 그리드 (4컷 · 전/중/후 한눈에)' },
  { value: 'blog_long', label: '📜 네이버 블로그 전체 스토리보드 (올린 사진 전부 1장에!)' },
] as const;
export type PhotoCardLayout = (typeof PHOTO_CARD_LAYOUTS)[number]['value'];

/**
 * Tells which photos of a card are used: these layouts draw before and after, the other two go
 * through the list.
 */
export const takesPair = (layout: PhotoCardLayout) => layout !== 'grid_4' && layout !== 'blog_long';

/**
 * An empty stage is replaced by a default in most badges, and an empty caption isn't written.
 */
interface CardPhoto {
  picture?: Picture;
  stage: string;
  caption: string;
}

export interface PhotoCard {
  theme: PhotoCardTheme;
  layout: PhotoCardLayout;
  meta: PcsMeta;
  logo?: Picture;
  photos: readonly CardPhoto[];
  before: CardPhoto;
  after: CardPhoto;
}

/** What the footer bar takes, with its distances. */
const reserveOf = ({ showFooter }: PcsMeta) => (showFooter ? 132 : 44);

/**
 * The role is also the first part of the theme's keys, as in beforeStroke or afterBadgeBg, so its
 * two names can't be changed on their own.
 */
type Role = 'before' | 'after';

/** Shadows are weaker on a light ground. */
const FRAMES: Record<Role, { width: number; light: number; dark: number }> = {
  before: { width: 2, light: 0.13, dark: 0.55 },
  after: { width: 3.5, light: 0.16, dark: 0.62 },
};

interface FrameOptions {
  radius?: number;
  /** On the photo, at this distance from its edges. */
  badge: string;
  inset: number;
  hasOutline?: boolean;
  /**
   * Without it no caption is written, even if the photo has one.
   */
  captionSize?: number;
  /**
   * Replaces the outline width that belongs to the role.
   */
  width?: number;
}

/**
 * Photo first, then badge and caption, since both lie on top of it. They share the inset, and the
 * badge is given the box less the inset on both sides as its greatest width.
 */
function drawFramed(sheet: Sheet, photo: CardPhoto, role: Role, box: Box, options: FrameOptions): void {
  const { context, theme } = sheet;
  const { radius = 22, badge, inset, hasOutline, captionSize } = options;
  const frame = FRAMES[role];
  drawPcsSmartPhoto(sheet, photo.picture, box, {
    radius,
    outline: theme[`${role}Stroke`],
    outlineWidth: options.width ?? frame.width,
    shadow: theme.isLight ? frame.light : frame.dark,
  });
  drawPcsPillBadge(
    context,
    badge,
    { x: box.x + inset, y: box.y + inset },
    {
      fill: theme[`${role}BadgeBg`],
      color: theme[`${role}BadgeText`],
      outline: hasOutline ? 'rgba(255,255,255,0.22)' : undefined,
    },
    box.w - 2 * inset,
  );
  if (!captionSize || !photo.caption) return;
  const write = writerOn(context);
  write(photo.caption, box.x + inset, box.y + box.h - inset, fontOf(800, captionSize), '#ffffff', {
    maxWidth: box.w - 2 * inset,
  });
}

const beforeBadge = ({ stage }: CardPhoto) => `BEFORE · ${stage || '시공 전'}`;
const afterBadge = ({ stage }: CardPhoto) => `AFTER · ${stage || '시공 완료'} ✨`;

// --- Two photos side by side ---

function drawSplit(sheet: Sheet, { before, after }: PhotoCard): void {
  drawPcsHeader(sheet);
  const [margin, gap, top] = [56, 36, 186];
  // At a width of 1600 this is (1600 - 112 - 36) / 2 = 726. The left photo runs from 56 to 782 and
  // the right one from 818 to 1544, so the medallion at 800 sits in the middle of the gap.
  const w = Math.floor((sheet.width - 2 * margin - gap) / 2);
  // With the footer 1060 - 186 - 132 = 742 remain, without it 970 - 186 - 44 = 740: the card
  // shrinks by about what the footer took, and the photos keep their size.
  const left = { x: margin, y: top, w, h: sheet.height - top - reserveOf(sheet.meta) };
  const right = { ...left, x: margin + w + gap };
  const caption = { inset: 24, captionSize: 21 };
  drawFramed(sheet, before, 'before', left, { ...caption, badge: beforeBadge(before), hasOutline: true });
  drawFramed(sheet, after, 'after', right, { ...caption, badge: afterBadge(after) });
  drawPcsCenterMedallion(sheet, sheet.width / 2, top + left.h / 2);
  drawPcsFooterCard(sheet);
}

function drawSquare(sheet: Sheet, { before, after }: PhotoCard): void {
  drawPcsHeader(sheet);
  const [margin, gap, top] = [52, 28, 188];
  const w = Math.floor((sheet.width - 2 * margin - gap) / 2);
  // The square card doesn't shrink without its footer, so here the photos grow instead, from 880
  // to 968.
  const left = { x: margin, y: top, w, h: sheet.height - top - reserveOf(sheet.meta) };
  // The badges are fixed and no caption size is given, so neither stage nor caption appears on
  // this layout.
  drawFramed(sheet, before, 'before', left, { badge: 'BEFORE', inset: 20 });
  drawFramed(sheet, after, 'after', { ...left, x: margin + w + gap }, { badge: 'AFTER ✨', inset: 20 });
  drawPcsCenterMedallion(sheet, sheet.width / 2, top + left.h / 2);
  drawPcsFooterCard(sheet);
}

// --- Two photos that meet in a slanted seam ---

const FRAME = { x: 42, y: 42, w: 1516, h: 916 };
/**
 * These are 1558 and 958. The frame leaves 42 on every side of a card of 1600 by 1000, and a
 * change to that card's size must change the frame with it.
 */
const [RIGHT, BOTTOM] = [FRAME.x + FRAME.w, FRAME.y + FRAME.h];
/**
 * The seam runs from about 845 at the top to about 724 at the bottom, so it leans to the left on
 * its way down.
 */
const SEAM = { top: FRAME.x + FRAME.w * 0.53, bottom: FRAME.x + FRAME.w * 0.45 };

interface Half {
  corners: readonly (readonly [number, number])[];
  /** What the photo fills. */
  span: Box;
  /** Where the whole photo stands clear of the seam. */
  safe: Box;
  /**
   * Used for the blurred backdrop only, not for the photo itself.
   */
  brightness: number;
}

/**
 * From 118 down to about 778, which keeps a contained photo above the lines of text, the first of
 * which stands at 836.
 */
const SAFE = { y: FRAME.y + 76, h: FRAME.h * 0.72 };
/**
 * The span reaches to the top of the seam, where this half is widest, so the photo leaves no empty
 * corner. The safe box ends 10 before the bottom of the seam, where the half is narrowest.
 */
const LEFT_HALF: Half = {
  corners: [
    [FRAME.x, FRAME.y],
    [SEAM.top, FRAME.y],
    [SEAM.bottom, BOTTOM],
    [FRAME.x, BOTTOM],
  ],
  span: { x: FRAME.x, y: FRAME.y, w: SEAM.top - FRAME.x, h: FRAME.h },
  safe: { x: FRAME.x + 14, w: SEAM.bottom - FRAME.x - 24, ...SAFE },
  brightness: 0.58,
};
/**
 * Mirrored: this half is widest at the bottom, so the span starts there, and the safe box starts
 * 10 to the right of the top of the seam.
 */
const RIGHT_HALF: Half = {
  corners: [
    [SEAM.top, FRAME.y],
    [RIGHT, FRAME.y],
    [RIGHT, BOTTOM],
    [SEAM.bottom, BOTTOM],
  ],
  span: { x: SEAM.bottom, y: FRAME.y, w: RIGHT - SEAM.bottom, h: FRAME.h },
  safe: { x: SEAM.top + 10, w: RIGHT - 14 - (SEAM.top + 10), ...SAFE },
  brightness: 0.62,
};

/**
 * Without a picture the half is left out, and the backdrop painted earlier shows there.
 */
function drawHalf({ context, meta }: Sheet, { picture }: CardPhoto, half: Half): void {
  if (!picture) return;
  const path = () => {
    // After beginPath the first lineTo only sets the starting point, so no moveTo is needed.
    context.beginPath();
    for (const [x, y] of half.corners) context.lineTo(x, y);
    context.closePath();
  };
  clipped(context, path, () => {
    // The whole photo goes into the safe box, on a blurred copy that fills the half up to the
    // seam. In the other modes one photo covers the span and is cropped.
    if (meta.fitMode === 'contain_blur') {
      drawBlurred(context, picture, half.span, { blur: 18, brightness: half.brightness });
      drawPicture(context, picture, containedIn(picture, half.safe));
      return;
    }
    drawPicture(context, picture, covering(picture, half.span));
    // The halves are told apart by identity, so this needs the very object LEFT_HALF and not a
    // copy.
    if (half === LEFT_HALF) drawBox(context, half.span, { fill: 'rgba(0,0,0,0.12)' });
  });
}

function drawMagazineTexts({ context, theme, meta }: Sheet): void {
  const x = FRAME.x + 38;
  // The 460 on the right belongs to the brand. The texts run from 80 to 1136 at most; the brand
  // ends at 1520 and is at most 364 wide, so it begins at 1156 and 20 stay free between them.
  const maxWidth = FRAME.w - 460;
  const write = writerOn(context);
  // It stands on the dark, which the light themes' own colour isn't made for.
  const color = theme.isLight || theme.eyebrowText === '#ffffff' ? '#fde047' : theme.eyebrowText;
  write(meta.eyebrow.toUpperCase(), x, BOTTOM - 122, fontOf(800, 16), color, { maxWidth });
  write(meta.headline, x, BOTTOM - 70, fontOf(900, 44), '#ffffff', { maxWidth, shrinkTo: LEAST_SIZE });
  // Missing facts are skipped without a stray dot. The sub-caption steps in only when client,
  // location and date are all empty.
  const facts = [meta.client, meta.location, meta.date].filter(Boolean).join('  ·  ') || meta.subCaption;
  write(facts, x, BOTTOM - 34, fontOf(600, 19), '#cbd5e1', { maxWidth });
  if (!meta.showFooter) return;
  const atRight = { align: 'right', maxWidth: 460 - 38 - 38 - 20 } as const;
  // The telephone sign is joined on only if there is a number, so it doesn't stand alone.
  const [name, phone] = [meta.brandName, meta.brandPhone && `📞 ${meta.brandPhone}`];
  write(name, RIGHT - 38, BOTTOM - 70, fontOf(900, 26), '#fde047', { shrinkTo: LEAST_SIZE, ...atRight });
  write(phone, RIGHT - 38, BOTTOM - 36, fontOf(800, 20), '#ffffff', { shrinkTo: 0, ...atRight });
}

function drawMagazine(sheet: Sheet, { before, after }: PhotoCard): void {
  const { context, theme } = sheet;
  // Photos, seam and shading are cut to the rounded frame. The border is drawn after the clip, as
  // half of its width lies outside the frame and would be lost.
  clipped(
    context,
    () => roundRectPath(context, FRAME, 26),
    () => {
      drawHalf(sheet, before, LEFT_HALF);
      drawHalf(sheet, after, RIGHT_HALF);
      const seam = [SEAM.top, FRAME.y, SEAM.bottom, BOTTOM] as const;
      // The dark line is twice as wide and goes first, so 2.75 of it show on either side of the
      // coloured one.
      drawLine(context, seam, 'rgba(0,0,0,0.42)', 11);
      drawLine(context, seam, theme.accent, 5.5);
      // The shading starts at about 555 and reaches 0.78 at about 777. The texts lie below that,
      // so they stand on a dark ground whatever the photo shows.
      const top = FRAME.y + FRAME.h * 0.56;
      const night = context.createLinearGradient(0, top, 0, BOTTOM);
      night.addColorStop(0, 'rgba(5,8,18,0)');
      night.addColorStop(0.55, 'rgba(5,8,18,0.78)');
      night.addColorStop(1, 'rgba(5,8,18,0.94)');
      drawBox(context, { ...FRAME, y: top, h: BOTTOM - top }, { fill: night });
    },
  );
  drawBox(context, FRAME, { radius: 26, stroke: theme.outerStroke, width: 3 });
  const y = FRAME.y + 28;
  drawPcsPillBadge(
    context,
    'BEFORE · 시공 전',
    { x: FRAME.x + 28, y },
    { fill: 'rgba(15,23,42,0.88)', color: '#f8fafc', outline: 'rgba(255,255,255,0.28)' },
  );
  const text = 'AFTER · 시공 완료 ✨';
  // A badge is placed by its left edge, so its width has to be measured first to make it end 28
  // before the frame.
  drawPcsPillBadge(
    context,
    text,
    { x: RIGHT - 28 - badgeWidth(context, text), y },
    { fill: theme.afterBadgeBg, color: theme.afterBadgeText },
  );
  // The same share is applied to both directions, which keeps the medallion on the seam: at 0.44
  // it lies at about 792 across and 445 down.
  const down = 0.44;
  drawPcsCenterMedallion(sheet, SEAM.top + (SEAM.bottom - SEAM.top) * down, FRAME.y + FRAME.h * down, 30);
  drawMagazineTexts(sheet);
}

// --- More photos ---

function drawGrid(sheet: Sheet, { photos }: PhotoCard): void {
  drawPcsHeader(sheet);
  const [margin, gap, rowGap, top] = [56, 28, 26, 186];
  const w = Math.floor((sheet.width - 2 * margin - gap) / 2);
  // Two rows share what header, footer and row gap leave: (1280 - 186 - 132 - 26) / 2 = 468.
  const h = Math.floor((sheet.height - top - reserveOf(sheet.meta) - rowGap) / 2);
  for (let cell = 0; cell < 4; cell++) {
    // With fewer than four photos they start again from the first: two fill the cells as 1, 2, 1,
    // 2. The list must hold at least one.
    const photo = photos[cell % photos.length]!;
    // The last cell is the finished work whatever its stage says. An earlier cell becomes one only
    // if its stage contains '완료'.
    const role = cell === 3 || photo.stage.includes('완료') ? 'after' : 'before';
    const stage = photo.stage || (role === 'after' ? '시공 완료' : '시공 과정');
    // The remainder gives the column and the shift gives the row, so cell 2 is the left one of the
    // second row.
    const box = { x: margin + (cell % 2) * (w + gap), y: top + (cell >> 1) * (h + rowGap), w, h };
    drawFramed(sheet, photo, role, box, {
      radius: 20,
      badge: `STEP 0${cell + 1} · ${stage}`,
      inset: 20,
      captionSize: 19,
      width: role === 'after' ? 3 : 2,
    });
  }
  drawPcsFooterCard(sheet);
}

/**
 * A card starts 38 below the top of its block and is 446 high, so it ends at 484 and leaves 26
 * before the next block at 510.
 */
const STORY = { top: 196, block: 510, card: 446, margin: 52, gap: 28 };

function drawStoryBlock(sheet: Sheet, { photos }: PhotoCard, block: number, blocks: number): void {
  const { context, theme, width } = sheet;
  const { margin, gap } = STORY;
  const y = STORY.top + block * STORY.block;
  const label =
    blocks > 1
      ? `POINT ${String(block + 1).padStart(2, '0')}  ·  시공 전·후 비교 상세`
      : 'BEFORE & AFTER DETAIL';
  const font = fontOf(900, 20);
  writerOn(context)(label, margin, y + 22, font, theme.accent2);
  const rule = theme.isLight ? 'rgba(15,23,42,0.12)' : 'rgba(255,255,255,0.14)';
  // The line begins 20 behind the label. It is measured in the font it was written in; with
  // another one the line would run into the text or stand off from it.
  const ruleStart = margin + widthOf(context, label, font) + 20;
  drawLine(context, [ruleStart, y + 15, width - margin, y + 15], rule, 1);

  // The slice runs to the end of the list, but only its first two are taken. The second is missing
  // only in the last block of an odd number of photos.
  const [first, second] = photos.slice(block * 2);
  const frame = { radius: 20, inset: 18, width: 3 };
  const whole = { x: margin, y: y + 38, w: width - 2 * margin, h: STORY.card };
  if (!second) {
    // A photo left over takes the full width, framed as finished work and without a caption. The
    // third of three photos is in block 1 and becomes #3.
    const badge = `#${block * 2 + 1} · ${first!.stage || '시공 완료'} ✨`;
    drawFramed(sheet, first!, 'after', whole, { ...frame, badge });
    return;
  }
  // From 1176 this makes 574 for each photo, with the gap from 626 to 654. Its middle is 640, half
  // the card's width, where the medallion goes.
  const left = { ...whole, w: Math.floor((whole.w - gap) / 2) };
  const right = { ...left, x: margin + left.w + gap };
  const caption = { ...frame, captionSize: 18 };
  drawFramed(sheet, first!, 'before', left, { ...caption, badge: beforeBadge(first!), width: 2 });
  drawFramed(sheet, second, 'after', right, { ...caption, badge: afterBadge(second) });
  drawPcsCenterMedallion(sheet, width / 2, whole.y + whole.h / 2);
}

/**
 * Five photos need three blocks. Both the height of the card and the drawing loop use this number,
 * so that the blocks fit the canvas.
 */
const storyBlocks = (photos: readonly CardPhoto[]) => Math.ceil(photos.length / 2);

function drawStory(sheet: Sheet, card: PhotoCard): void {
  drawPcsHeader(sheet);
  const blocks = storyBlocks(card.photos);
  for (let block = 0; block < blocks; block++) drawStoryBlock(sheet, card, block, blocks);
  drawPcsFooterCard(sheet);
}

interface Arrangement {
  /** Width, height with the footer bar, and height without it. */
  size: (card: PhotoCard) => readonly [number, number, number];
  draw: (sheet: Sheet, card: PhotoCard) => void;
}

/**
 * Split and grid lose 90 in height without the footer, close to the 88 by which reserveOf changes.
 * The magazine keeps its height because its frame is fixed.
 */
const ARRANGEMENTS: Record<PhotoCardLayout, Arrangement> = {
  split_lr: { size: () => [1600, 1060, 970], draw: drawSplit },
  diag_magazine: { size: () => [1600, 1000, 1000], draw: drawMagazine },
  insta_square: { size: () => [1200, 1200, 1200], draw: drawSquare },
  grid_4: { size: () => [1600, 1280, 1190], draw: drawGrid },
  blog_long: {
    size({ photos }) {
      // Five photos give 196 + 3 × 510 = 1726, so the canvas is 1866 high with the footer and 1774
      // without.
      const height = STORY.top + storyBlocks(photos) * STORY.block;
      return [1280, height + 140, height + 48];
    },
    draw: drawStory,
  },
};

function sizeOfCard(card: PhotoCard) {
  const [width, withFooter, without] = ARRANGEMENTS[card.layout].size(card);
  return { width, height: card.meta.showFooter ? withFooter : without };
}

/** All pictures are decoded and the fonts loaded. */
export function drawPhotoCard(canvas: HTMLCanvasElement, card: PhotoCard): void {
  // Setting the size clears a canvas and resets its context, so it has to come before the
  // smoothing and the drawing.
  const { width, height } = Object.assign(canvas, sizeOfCard(card));
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  const sheet = { context, width, height, theme: card.theme, meta: card.meta, logo: card.logo };
  // The backdrop goes first, as everything else is painted over it. The magazine layout alone
  // passes false here.
  drawPcsBackdrop(sheet, card.layout !== 'diag_magazine');
  ARRANGEMENTS[card.layout].draw(sheet, card);
}
