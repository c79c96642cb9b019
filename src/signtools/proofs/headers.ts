/** The head of a proof card: each theme has its own. */
import {
  containedIn,
  drawBox,
  drawLine,
  drawPicture,
  hasDarkInk,
  widthOf,
  withColors,
  writerOn,
} from '../drawing/canvas';
import { mono, sans, serif } from './artwork';
import { type Geometry, geometryOf, type ProofCard } from './sheet';

/**
 * One theme's header. The geometry is handed in so that drawHeader works it out once for whichever
 * theme it calls.
 */
type Draw = (context: CanvasRenderingContext2D, card: ProofCard, geometry: Geometry) => void;

/** Long titles get smaller letters before they are cut. */
const TITLE = { shrinkTo: 0.68 } as const;
/** Who offers and who receives is never cut. */
const WHOLE = { shrinkTo: 0 } as const;
/**
 * Drops what follows the first "|" of the phone entry; an entry without one stays whole.
 */
const withoutFax = (phone: string) => phone.split('|')[0]!.trim();

/**
 * Both y values count from the top of the canvas, and what they mean depends on the baseline: the
 * middle of the letters or their top.
 */
interface Firm {
  right: number;
  name: { size: number; weight: number; y: number };
  phone: { size: number; y: number; color: string };
  baseline: CanvasTextBaseline;
}

/** The firm at the right edge. Returns the width that it takes. */
function drawFirm(
  context: CanvasRenderingContext2D,
  { firm, phone }: ProofCard,
  { right, name, phone: line, baseline }: Firm,
): number {
  // The same two fonts serve for writing and for measuring, so the returned width fits what was
  // drawn.
  const [nameFont, phoneFont] = [sans(name.weight, name.size), sans(500, line.size)];
  const write = writerOn(context, baseline);
  const atRight = { align: 'right', maxWidth: 420, ...WHOLE } as const;
  write(firm, right, name.y, nameFont, '#FFFFFF', atRight);
  write(phone, right, line.y, phoneFont, line.color, atRight);
  // Capped like the writing itself. A name of 180 and a phone line of 260 give 260, which the
  // callers subtract from the room for the title.
  return Math.min(420, Math.max(widthOf(context, firm, nameFont), widthOf(context, phone, phoneFont)));
}

/**
 * The right side is drawn first, because the title on the left may only use the width that the
 * firm and its logo leave over.
 */
const royalNavy: Draw = (context, card, { width, padX, innerW, headerH, isPhone }) => {
  const write = writerOn(context, 'middle');
  const band = withColors(context.createLinearGradient(0, 0, width, headerH - 18), '#0F1C3F', '#1E3A8A');
  drawBox(context, { x: 0, y: 0, w: width, h: headerH - 18 }, { fill: band });
  // The band ends at headerH - 18, so this gold strip covers its lowest 4 pixels.
  drawBox(context, { x: 0, y: headerH - 22, w: width, h: 4 }, { fill: '#D4AF37' });

  const right = width - padX;
  const { logo, firm } = card;
  const phone = { size: 14, color: '#BFDBFE' };
  let taken: number;
  if (logo) {
    // Only the fitted width and height are used. The logo is placed from the right edge, so the
    // box's x and y don't matter.
    const { w, h } = containedIn(logo, { x: 0, y: 0, w: 140, h: 48 });
    // A dark logo would vanish on the navy band and gets a white plate, 8 pixels wider on both
    // sides and 5 higher above and below. The logo moves 8 to the left so that the plate, and not
    // the logo, ends at the right edge.
    const isOnPlate = hasDarkInk(logo);
    const x = right - w - (isOnPlate ? 8 : 0);
    if (isOnPlate)
      drawBox(context, { x: x - 8, y: 30, w: w + 16, h: h + 10 }, { radius: 8, fill: '#FFFFFF' });
    drawPicture(context, logo, { x, y: isOnPlate ? 35 : 40, w, h });
    taken = drawFirm(context, card, {
      right,
      name: { size: 20, weight: 800, y: 110 },
      phone: { ...phone, y: 138 },
      baseline: 'middle',
    });
    // The plate reaches 8 pixels further left than the logo, so a plated logo 100 wide takes 116.
    taken = Math.max(taken, right - x + 8);
  } else {
    taken = drawFirm(context, card, {
      right,
      name: { size: 24, weight: 800, y: 78 },
      phone: { ...phone, size: 14.5, y: 114 },
      baseline: 'middle',
    });
    // The left end of the firm's name, measured with the font and the limit that drawFirm used. If
    // the two differ, the badge beside it overlaps the name or drifts away.
    const start = right - Math.min(420, widthOf(context, firm, sans(800, 24)));
    drawBox(context, { x: start - 44, y: 60, w: 34, h: 34 }, { radius: 8, fill: '#D4AF37' });
    // Spreading splits the name by code points, so a first character made of two UTF-16 units
    // isn't cut in half. The letter is centred in the badge: 44 - 34 / 2 = 27.
    write([...firm][0]!.toUpperCase(), start - 27, 78, sans(900, 20), '#0F1C3F', { align: 'center' });
    // The name with its badge may still be narrower than the phone line, so the wider of the two
    // counts.
    taken = Math.max(taken, right - start + 44);
  }

  // The room for the left side, with 36 pixels between the two. An inner width of 1000 and 260
  // taken leave 704.
  const room = innerW - taken - 36;
  const stageFont = sans(700, 14);
  // The pill grows with the stage's text and adds 14 pixels on either side, which is why the text
  // starts at padX + 14.
  const pill = { x: padX, y: 34, w: widthOf(context, card.stage, stageFont) + 28, h: 30 };
  drawBox(context, pill, { radius: 15, fill: 'rgba(212,175,55,0.18)', stroke: '#D4AF37', width: 1.4 });
  write(card.stage, padX + 14, 49.5, stageFont, '#FDE68A');
  write('DESIGN PROOF & SPECIFICATION SHEET', pill.x + pill.w + 14, 49.5, sans(700, 13), '#93C5FD', {
    maxWidth: room - pill.w - 14,
  });
  write(card.title, padX, 98, sans(900, isPhone ? 32 : 36), '#FFFFFF', { maxWidth: room, ...TITLE });
  write(`수신: ${card.client} 귀중   |   작성일: ${card.date}`, padX, 140, sans(600, 16), '#CBD5E1', {
    maxWidth: room,
    ...WHOLE,
  });
};

const swissMinimal: Draw = (context, card, { width, padX, innerW, headerH, isPhone }) => {
  const { client, date, firm, phone } = card;
  const write = writerOn(context, 'top');
  write(`${card.stage.toUpperCase()}  /  SPECIFICATION`, padX, 46, mono(700, 13), '#6B7280');
  // Stays 0 on phones, where the facts stand in one line below the title and not beside it.
  let taken = 0;
  if (isPhone) {
    write(`CLIENT: ${client} 귀중  |  DATE: ${date}  |  ${firm}`, padX, 132, sans(600, 15), '#6B7280', {
      maxWidth: innerW,
      ...WHOLE,
    });
  } else {
    // 'Tel. 000 | Fax 111' becomes '000'. If nothing is left, the row below shows the firm without
    // brackets.
    const number = withoutFax(phone)
      .replace(/tel\.?\s*/i, '')
      .trim();
    const rows = [
      ['CLIENT', `${client} 귀중`],
      ['DATE', date.replaceAll('-', '. ')],
      ['AGENCY', number ? `${firm} (${number})` : firm],
    ] as const;
    const font = sans(700, 14.5);
    const right = width - padX;
    for (const [i, [key, value]] of rows.entries()) {
      // The key stands 24 pixels to the left of its value, so the value is measured first. The cap
      // keeps a long value from pushing the key into the title.
      const valueWidth = Math.min(400, widthOf(context, value, font));
      write(value, right, 48 + 28 * i, font, '#111827', { align: 'right', maxWidth: 401, ...WHOLE });
      write(key, right - valueWidth - 24, 49 + 28 * i, mono(600, 12.5), '#9CA3AF', { align: 'right' });
      // The widest row decides, with the gap of 24 and 60 for the key: a value of 200 takes 284.
      taken = Math.max(taken, valueWidth + 24 + 60);
    }
  }
  // The gap of 36 is subtracted only where something stands beside the title; with 0 taken, the
  // title gets the whole inner width.
  write(card.title, padX, 76, sans(900, isPhone ? 34 : 40), '#111827', {
    maxWidth: innerW - taken - (taken && 36),
    ...TITLE,
  });
  drawBox(context, { x: padX, y: headerH - 22, w: innerW, h: 2.5 }, { fill: '#111827' });
};

/**
 * Everything is centred in one column, so nothing has to be measured first. The heights count from
 * the inset, as the sheet's frame is drawn there.
 */
const editorialSerif: Draw = (context, card, { width, padX, innerW, inset, headerH, isPhone }) => {
  const write = writerOn(context, 'middle');
  const centred = { align: 'center', maxWidth: innerW } as const;
  write('DESIGN PROOF & CRAFTSMANSHIP SPECIFICATION', width / 2, inset + 40, serif(14.5), '#8C6D46', centred);
  write(card.title, width / 2, inset + 86, serif(isPhone ? 32 : 36), '#1C1917', { ...centred, ...TITLE });
  // 2026-01-02 becomes 2026년 01월 02일. A date in another form doesn't match and is shown as it is.
  const date = card.date.replace(/^(\d{4})-(\d{2})-(\d{2})$/, '$1년 $2월 $3일');
  const facts = [`수신: ${card.client} 귀중`, `작성일자: ${date}`, `제안사: ${card.firm}`];
  write(facts.join('    •    '), width / 2, inset + 132, sans(500, 15.5), '#78716C', {
    ...centred,
    ...WHOLE,
  });
  drawLine(context, [padX, headerH - 18, width - padX, headerH - 18], '#DCD3C4', 1.4);
};

const archBlueprint: Draw = (context, card, { width, inset, headerH, isPhone }) => {
  const bottom = headerH - 16;
  const [right, first, last] = [width - inset, isPhone ? 190 : 240, isPhone ? 270 : 370];
  // The borders of three columns: the outer two have fixed widths and the middle one takes the
  // rest. With a width of 1200 and an inset of 20 on a desktop they lie at 260 and 810.
  const [middleX, lastX] = [inset + first, right - last];
  drawLine(context, [inset, bottom, right, bottom], '#0F172A', 2.5);
  for (const x of [middleX, lastX]) drawLine(context, [x, inset, x, bottom], '#0F172A', 1.5);

  const write = writerOn(context, 'top');
  write('DOC CODE', inset + 22, inset + 26, mono(700, 12), '#64748B');
  // The code comes from the date alone, 2026-01-02 giving SP-20260102-01, so cards of the same day
  // share it.
  write(`SP-${card.date.replaceAll('-', '')}-01`, inset + 22, inset + 52, mono(700, 18), '#0284C7', {
    maxWidth: first - 36,
    shrinkTo: 0,
  });
  // The text starts 24 pixels after the left border and keeps 20 before the right one.
  const room = lastX - middleX - 44;
  write(`PROJECT / CLIENT : ${card.client} 귀중`, middleX + 24, inset + 24, mono(700, 12.5), '#64748B', {
    maxWidth: room,
    ...WHOLE,
  });
  write(
    `${card.title} (${card.stage.trim()})`,
    middleX + 24,
    inset + 52,
    sans(900, isPhone ? 23 : 27),
    '#0F172A',
    { maxWidth: room, ...TITLE },
  );
  const inLast = { maxWidth: last - 40 };
  write('CONTRACTOR', lastX + 22, inset + 22, mono(700, 12), '#64748B', inLast);
  write(card.firm, lastX + 22, inset + 44, sans(800, 19), '#0F172A', { ...inLast, ...WHOLE });
  write(card.phone, lastX + 22, inset + 74, sans(600, 12.5), '#475569', { ...inLast, ...WHOLE });
};

const sageStone: Draw = (context, card, { padX, innerW, headerH, isPhone }) => {
  const write = writerOn(context, 'middle');
  const top = 28;
  // Unlike the navy band, this panel keeps to the side margins: it runs from 28 down to headerH -
  // 20. The heights below count from its top.
  drawBox(context, { x: padX, y: top, w: innerW, h: headerH - 48 }, { radius: 16, fill: '#23382C' });
  const taken = drawFirm(context, card, {
    right: padX + innerW - 36,
    name: { size: 22, weight: 800, y: top + 74 },
    phone: { size: 14, y: top + 106, color: '#A3B8AA' },
    baseline: 'middle',
  });
  const left = padX + 36;
  // Takes off the panel's padding of 36 on both sides, the firm's width and a gap of 32.
  const room = innerW - 72 - taken - 32;
  const stage = `${card.stage} · DESIGN PROOF`;
  const font = sans(700, 13.5);
  const pill = { x: left, y: top + 26, w: widthOf(context, stage, font) + 28, h: 28 };
  drawBox(context, pill, { radius: 14, fill: '#3A5746' });
  write(stage, left + 14, top + 40.5, font, '#D3E4D7');
  write(card.title, left, top + 86, sans(800, isPhone ? 30 : 34), '#F2F5F0', { maxWidth: room, ...TITLE });
  write(`수신: ${card.client} 귀중   ·   작성일: ${card.date}`, left, top + 126, sans(500, 15.5), '#B7C9BD', {
    maxWidth: room,
    ...WHOLE,
  });
};

/**
 * Here the heights are the tops of the letters, for the firm too, so they can't be compared with
 * those of the headers that use the 'middle' baseline.
 */
const obsidianDark: Draw = (context, card, { width, padX, innerW, headerH, isPhone }) => {
  const write = writerOn(context, 'top');
  const taken = drawFirm(context, card, {
    right: width - padX,
    name: { size: 23, weight: 800, y: 82 },
    phone: { size: 14, y: 116, color: '#A1A1AA' },
    baseline: 'top',
  });
  const room = innerW - taken - 36;
  write(`DESIGN PROOF  ·  ${card.stage.toUpperCase()}`, padX, 42, mono(700, 13), '#F59E0B');
  write(card.title, padX, 72, sans(900, isPhone ? 32 : 38), '#FFFFFF', { maxWidth: room, ...TITLE });
  write(`수신: ${card.client} 귀중   |   작성일: ${card.date}`, padX, 126, sans(500, 15.5), '#A1A1AA', {
    maxWidth: room,
    ...WHOLE,
  });
  drawLine(context, [padX, headerH - 22, width - padX, headerH - 22], '#27272A', 1.5);
};

/**
 * Needs an entry for every theme id. The lookup below merely tells the type checker that there is
 * one; calling a missing entry would throw.
 */
const HEADERS: Record<string, Draw> = {
  royal_navy: royalNavy,
  swiss_minimal: swissMinimal,
  editorial_serif: editorialSerif,
  arch_blueprint: archBlueprint,
  sage_stone: sageStone,
  obsidian_dark: obsidianDark,
};

export const drawHeader = (context: CanvasRenderingContext2D, card: ProofCard) =>
  HEADERS[card.theme.id]!(context, card, geometryOf(card));
