/** What every photo card is made of. All measures are pixels of the finished picture. */
import {
  type Box,
  castShadow,
  clipped,
  containedIn,
  covering,
  drawBlurred,
  drawBox,
  drawLine,
  drawPicture,
  type Picture,
  roundRectPath,
  type Shadow,
  widthOf,
  withColors,
  writerOn,
} from '../drawing/canvas';
import { FONTS } from '../drawing/fonts';
import type { PhotoCardTheme } from './themes';

/** What a card says. */
export interface PcsMeta {
  eyebrow: string;
  headline: string;
  client: string;
  date: string;
  location: string;
  note: string;
  brandName: string;
  brandPhone: string;
  subCaption: string;
  /**
   * With cover the photo fills its frame and loses what sticks out. With contain_blur all of it is
   * shown, over a darkened, blurred copy of itself that fills the rest.
   */
  fitMode: 'cover' | 'contain_blur';
  showFooter: boolean;
}

export interface Sheet {
  context: CanvasRenderingContext2D;
  width: number;
  height: number;
  theme: PhotoCardTheme;
  meta: PcsMeta;
  /**
   * Without it the footer has no white plate, and its texts start further left.
   */
  logo?: Picture;
}

/** Headlines and the firm's name get smaller letters before they are cut. */
export const LEAST_SIZE = 0.75;

export const fontOf = (weight: number, size: number) => `${weight} ${size}px ${FONTS.sans}`;
/**
 * Black at the given opacity, moved down by y pixels. It gives castShadow and drawBox the shape
 * they take.
 */
const shade = (opacity: number, blur: number, y: number): Shadow => ({
  color: `rgba(0,0,0,${opacity})`,
  blur,
  y,
});
/**
 * Drops empty strings and false before joining, so a separator stands only between texts that
 * exist. With a client but no date the header shows the client alone, without the bar.
 */
const filled = (texts: readonly (string | false)[], separator: string) =>
  texts.filter(Boolean).join(separator);

/**
 * Paints from back to front: ground, glows, grid, ribbon, frame. Each coat lies over the earlier
 * ones, so it must run before anything else is drawn on the card.
 */
export function drawPcsBackdrop({ context, width, height, theme }: Sheet, hasHeader: boolean): void {
  const whole = { x: 0, y: 0, w: width, h: height };
  const ground = context.createLinearGradient(0, 0, width, height);
  drawBox(context, whole, { fill: withColors(ground, theme.bg1, theme.bg2) });
  // Centres are fractions of width and height, the radius a fraction of the width. On a card of
  // 1600 by 1060 the first glow sits at 240, 127.2 with a radius of 880.
  for (const [x, y, radius, color] of [
    [0.15, 0.12, 0.55, theme.glowA],
    [0.88, 0.85, 0.5, theme.glowB],
  ] as const) {
    const [centreX, centreY] = [width * x, height * y];
    const glow = context.createRadialGradient(centreX, centreY, 10, centreX, centreY, width * radius);
    drawBox(context, whole, { fill: withColors(glow, color, 'transparent') });
  }
  const grid = theme.isLight ? 'rgba(15,23,42,0.032)' : 'rgba(255,255,255,0.028)';
  for (let x = 48; x < width; x += 48) drawLine(context, [x, 0, x, height], grid, 1);
  for (let y = 48; y < height; y += 48) drawLine(context, [0, y, width, y], grid, 1);
  // The ribbon covers ground and grid down to 172, which takes in the header's lowest baseline at
  // 155. Without a header there is nothing for it to carry.
  if (theme.topRibbon && hasHeader) {
    const ribbon = context.createLinearGradient(0, 0, width, 0);
    drawBox(context, { x: 0, y: 0, w: width, h: 172 }, { fill: withColors(ribbon, '#0b1f3a', '#1e3a8a') });
  }
  // Drawn last, so that the ribbon doesn't cover its upper edge. An inset of 18 on both sides
  // takes 36 off width and height.
  drawBox(
    context,
    { x: 18, y: 18, w: width - 36, h: height - 36 },
    { radius: 22, stroke: theme.outerStroke, width: 2 },
  );
}

const MARGIN = 56;

export function drawPcsHeader({ context, width, theme, meta }: Sheet): void {
  // On the dark ribbon the theme's own heading colours would be hard to read: gov_navy has a dark
  // titleColor. So fixed light ones replace them.
  const [title, sub] = theme.topRibbon ? ['#ffffff', '#cbd5e1'] : [theme.titleColor, theme.subColor];
  const inner = width - 2 * MARGIN;
  const eyebrow = meta.eyebrow.toUpperCase();
  // Capped at half the inner width, so that a long eyebrow leaves room for client and date. At a
  // width of 1600 the inner width is 1488 and the cap 744.
  const eyebrowWidth = Math.min(widthOf(context, eyebrow, fontOf(800, 16)), inner / 2);
  drawBox(
    context,
    { x: MARGIN, y: 42, w: eyebrowWidth + 30, h: 32 },
    { radius: 16, fill: theme.eyebrowBg, stroke: theme.eyebrowBorder, width: 1.2 },
  );
  const writeBeside = writerOn(context, 'middle');
  writeBeside(eyebrow, MARGIN + 15, 59, fontOf(800, 16), theme.eyebrowText, { maxWidth: eyebrowWidth + 1 });
  const facts = [meta.client && `발주처: ${meta.client}`, meta.date && `시공일: ${meta.date}`];
  // The pill is 30 wider than its text, so taking off 60 keeps a gap of 30 between it and these
  // right-aligned facts.
  writeBeside(filled(facts, '  |  '), width - MARGIN, 59, fontOf(700, 16), sub, {
    align: 'right',
    maxWidth: inner - eyebrowWidth - 60,
  });
  const write = writerOn(context);
  write(meta.headline, MARGIN, 122, fontOf(900, 42), title, { maxWidth: inner, shrinkTo: LEAST_SIZE });
  const place = filled([meta.location && `📍 ${meta.location}`, meta.subCaption], '   ·   ');
  write(place, MARGIN, 155, fontOf(600, 19), sub, { maxWidth: inner });
}

/**
 * The bar ends 36 above the lower edge, 18 inside the outer frame. On a card 1060 high it runs
 * from 940 to 1024.
 */
const BAR_HEIGHT = 84;
const LOGO = { w: 120, h: 46 };

/** Returns the width that the text beside it has to leave free. */
function drawPhone({ context, theme, meta }: Sheet, bar: Box): number {
  // Zero lets the firm's texts use the space where the pill would be.
  if (!meta.brandPhone) return 0;
  const font = fontOf(900, 20);
  const texts = [`📞 견적·시공 문의  ${meta.brandPhone}`, `📞 ${meta.brandPhone}`];
  // The number is never cut, so the invitation goes first.
  const text = texts.find((each) => widthOf(context, each, font) < bar.w * 0.55) ?? texts[1]!;
  // Adds 19 on both sides of the text. The 55 percent test above measures the text without this
  // padding.
  const width = widthOf(context, text, font) + 38;
  const pill = { x: bar.x + bar.w - 18 - width, y: bar.y + (bar.h - 48) / 2, w: width, h: 48 };
  drawBox(context, pill, { radius: 24, fill: theme.ctaBg });
  writerOn(context, 'middle')(text, pill.x + 19, pill.y + 25, font, theme.ctaText);
  // The pill and the 18 between it and the bar's right edge.
  return width + 18;
}

/** The firm's visiting card at the foot. */
export function drawPcsFooterCard(sheet: Sheet): void {
  const { context, width, height, theme, meta, logo } = sheet;
  if (!meta.showFooter) return;
  // The ribbon counts as dark because such a theme can be light elsewhere and still have a dark
  // footer, as gov_navy does.
  const isDark = theme.topRibbon || !theme.isLight;
  const bar = { x: MARGIN, y: height - 36 - BAR_HEIGHT, w: width - 2 * MARGIN, h: BAR_HEIGHT };
  drawBox(context, bar, {
    radius: 18,
    fill: theme.footerBg,
    stroke: theme.footerStroke,
    width: 1.5,
    shadow: shade(0.22, 20, 6),
  });
  drawBox(context, { x: bar.x + 16, y: bar.y + 18, w: 6, h: bar.h - 36 }, { radius: 3, fill: theme.accent });
  let textX = bar.x + 36;
  if (logo) {
    // Only the fitted size matters here, so the box starts at 0, 0; the position comes from the
    // plate below.
    const { w, h } = containedIn(logo, { x: 0, y: 0, ...LOGO });
    const plate = { x: textX, y: bar.y + (bar.h - h - 10) / 2, w: w + 14, h: h + 10 };
    drawBox(context, plate, { radius: 8, fill: '#ffffff' });
    drawPicture(context, logo, { x: plate.x + 7, y: plate.y + 5, w, h });
    // The plate is w + 14 wide, so the texts start 14 after it.
    textX += w + 28;
  }
  // Calling drawPhone also paints the pill, so this has to come after the bar, which would
  // otherwise cover it. Without logo and phone on a card 1600 wide, room is 1544 - 0 - 24 - 92 =
  // 1428, and the caps of 520 and 560 below decide.
  const room = bar.x + bar.w - drawPhone(sheet, bar) - 24 - textX;
  const write = writerOn(context);
  const name = meta.brandName || '프리미엄 맞춤 책임 시공';
  write(name, textX, bar.y + 40, fontOf(900, 24), isDark ? '#f8fafc' : '#0f172a', {
    maxWidth: Math.min(520, room),
    shrinkTo: LEAST_SIZE,
  });
  // The first text that isn't empty wins. A subCaption used here also stands in the header's place
  // line.
  const promise = meta.note || meta.subCaption || '정밀 현장 실측 · 고품격 디자인 · 안전한 책임 시공';
  const color = isDark ? '#94a3b8' : '#64748b';
  // Line breaks and runs of blanks become one blank, since the note gets a single line.
  write(promise.replace(/\s+/g, ' '), textX, bar.y + 65, fontOf(600, 16), color, {
    maxWidth: Math.min(560, room),
  });
}

interface BadgeStyle {
  fill: string;
  color: string;
  outline?: string;
}

/**
 * Shared by measuring and writing; if the two differed, badges would no longer fit their texts.
 */
const BADGE_FONT = fontOf(900, 20);
export const badgeWidth = (context: CanvasRenderingContext2D, text: string) =>
  widthOf(context, text, BADGE_FONT) + 34;

export function drawPcsPillBadge(
  context: CanvasRenderingContext2D,
  text: string,
  { x, y }: { x: number; y: number },
  { fill, color, outline }: BadgeStyle,
  maxWidth = Number.POSITIVE_INFINITY,
): void {
  // A text 100 wide gives a badge of 134 and a text limit of 101 below. With maxWidth 90 the badge
  // is 90 and the limit 57.
  const w = Math.min(badgeWidth(context, text), maxWidth);
  drawBox(
    context,
    { x, y, w, h: 42 },
    { radius: 21, fill, stroke: outline, width: 1.5, shadow: shade(0.32, 12, 4) },
  );
  writerOn(context, 'middle')(text, x + 17, y + 22, BADGE_FONT, color, { maxWidth: w - 33 });
}

/** An arrow between the photo before and the photo after. */
export function drawPcsCenterMedallion({ context, theme }: Sheet, x: number, y: number, radius = 32): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  // Meant for the filled disc alone. It is taken off again before the ring and the arrow are
  // stroked.
  castShadow(context, shade(0.48, 20, 5));
  context.fillStyle = theme.isLight ? '#0f172a' : '#0b1120';
  context.fill();
  castShadow(context);
  context.strokeStyle = theme.accent;
  context.lineWidth = 3;
  context.stroke();
  const shaft = Math.round(radius * 0.34);
  // The barbs run at 45 degrees, so their length times the root of one half gives both the
  // sideways and the upright part. A radius of 32 gives a shaft of 11 to either side and barbs 9
  // long, about 6.4 each way.
  const head = Math.round(radius * 0.27) * Math.SQRT1_2;
  context.beginPath();
  context.moveTo(x - shaft, y);
  context.lineTo(x + shaft, y);
  context.moveTo(x + shaft - head, y - head);
  context.lineTo(x + shaft, y);
  context.lineTo(x + shaft - head, y + head);
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.lineWidth = 3.6;
  context.strokeStyle = theme.isLight ? '#ffffff' : theme.accent2;
  context.stroke();
  // The context is shared with the rest of the card, so line ends and corners go back to the
  // canvas defaults.
  context.lineCap = 'butt';
  context.lineJoin = 'miter';
}

/**
 * The radius is that of the mat's outer corner; the photo inside gets a smaller one.
 */
interface FrameStyle {
  radius: number;
  outline: string;
  outlineWidth: number;
  /** The shadow's opacity. */
  shadow: number;
}

/** A photo on its mat. Its lower edge is darkened, so that a caption can be read on it. */
export function drawPcsSmartPhoto(
  { context, theme, meta }: Sheet,
  picture: Picture | undefined,
  box: Box,
  { radius, outline, outlineWidth, shadow }: FrameStyle,
): void {
  drawBox(context, box, { radius, fill: theme.cardMat, shadow: shade(shadow, 28, 12) });
  // White mats show a wider rim. The comparison is with this exact spelling, so a theme that
  // writes white in another way gets 4.
  const inset = theme.cardMat === '#ffffff' ? 8 : 4;
  const area = { x: box.x + inset, y: box.y + inset, w: box.w - 2 * inset, h: box.h - 2 * inset };
  // Without a picture the mat and its outline are still drawn, so the card keeps its arrangement.
  if (picture) {
    clipped(
      context,
      () => roundRectPath(context, area, Math.max(6, radius - inset)),
      () => {
        if (meta.fitMode === 'contain_blur') {
          drawBlurred(context, picture, area, { blur: 18, brightness: 0.62 });
          // Sets the sharp photo off from its blurred copy. It must be cleared afterwards, or the
          // darkening below would cast a shadow too.
          castShadow(context, shade(0.42, 18, 0));
          drawPicture(context, picture, containedIn(picture, area));
          castShadow(context);
        } else drawPicture(context, picture, covering(picture, area));
        // The gradient spans the same lowest 32 percent as the box it fills. In an area 500 high
        // it starts 340 down, fully clear, and reaches 62 percent black at the edge.
        const dusk = context.createLinearGradient(0, area.y + area.h * 0.68, 0, area.y + area.h);
        drawBox(
          context,
          { ...area, y: area.y + area.h * 0.68, h: area.h * 0.32 },
          { fill: withColors(dusk, 'rgba(0,0,0,0)', 'rgba(0,0,0,0.62)') },
        );
      },
    );
  }
  // Outside the clip and after the photo, so the outline isn't cut off or painted over.
  drawBox(context, box, { radius, stroke: outline, width: outlineWidth });
}
