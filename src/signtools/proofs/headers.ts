/** The head of a proof card: each theme has its own. */
import {
  containedIn,
  drawBox,
  drawLine,
  drawPicture,
  drawText,
  hasDarkInk,
  type TextStyle,
  widthOf,
} from '../drawing/canvas';
import { mono, sans, serif } from './artwork';
import { type Geometry, geometryOf, type ProofCard } from './sheet';

type Draw = (context: CanvasRenderingContext2D, card: ProofCard, geometry: Geometry) => void;

/** Long titles get smaller letters before they are cut. */
const TITLE = { shrinkTo: 0.68 } as const;
/** Who offers and who receives is never cut. */
const WHOLE = { shrinkTo: 0 } as const;
const withoutFax = (phone: string) => phone.split('|')[0]!.trim();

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
  const [nameFont, phoneFont] = [sans(name.weight, name.size), sans(500, line.size)];
  const atRight = { align: 'right', baseline, maxWidth: 420 } as const;
  drawText(context, firm, right, name.y, { font: nameFont, color: '#FFFFFF', ...atRight, ...WHOLE });
  drawText(context, phone, right, line.y, { font: phoneFont, color: line.color, ...atRight, ...WHOLE });
  return Math.min(420, Math.max(widthOf(context, firm, nameFont), widthOf(context, phone, phoneFont)));
}

const royalNavy: Draw = (context, card, { width, padX, innerW, headerH, isPhone }) => {
  const band = context.createLinearGradient(0, 0, width, headerH - 18);
  band.addColorStop(0, '#0F1C3F');
  band.addColorStop(1, '#1E3A8A');
  drawBox(context, { x: 0, y: 0, w: width, h: headerH - 18 }, { fill: band });
  drawBox(context, { x: 0, y: headerH - 22, w: width, h: 4 }, { fill: '#D4AF37' });

  const right = width - padX;
  const { logo, firm } = card;
  const phone = { size: 14, color: '#BFDBFE' };
  let taken: number;
  if (logo) {
    const { w, h } = containedIn(logo, { x: 0, y: 0, w: 140, h: 48 });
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
    taken = Math.max(taken, right - x + 8);
  } else {
    taken = drawFirm(context, card, {
      right,
      name: { size: 24, weight: 800, y: 78 },
      phone: { ...phone, size: 14.5, y: 114 },
      baseline: 'middle',
    });
    const start = right - Math.min(420, widthOf(context, firm, sans(800, 24)));
    drawBox(context, { x: start - 44, y: 60, w: 34, h: 34 }, { radius: 8, fill: '#D4AF37' });
    drawText(context, [...firm][0]!.toUpperCase(), start - 27, 78, {
      font: sans(900, 20),
      color: '#0F1C3F',
      align: 'center',
      baseline: 'middle',
    });
    taken = Math.max(taken, right - start + 44);
  }

  const room = innerW - taken - 36;
  const stageFont = sans(700, 14);
  const pill = { x: padX, y: 34, w: widthOf(context, card.stage, stageFont) + 28, h: 30 };
  drawBox(context, pill, { radius: 15, fill: 'rgba(212,175,55,0.18)', stroke: '#D4AF37', width: 1.4 });
  const middle = { baseline: 'middle' } as const;
  drawText(context, card.stage, padX + 14, 49.5, { font: stageFont, color: '#FDE68A', ...middle });
  drawText(context, 'DESIGN PROOF & SPECIFICATION SHEET', pill.x + pill.w + 14, 49.5, {
    font: sans(700, 13),
    color: '#93C5FD',
    maxWidth: room - pill.w - 14,
    ...middle,
  });
  drawText(context, card.title, padX, 98, {
    font: sans(900, isPhone ? 32 : 36),
    color: '#FFFFFF',
    maxWidth: room,
    ...middle,
    ...TITLE,
  });
  drawText(context, `수신: ${card.client} 귀중   |   작성일: ${card.date}`, padX, 140, {
    font: sans(600, 16),
    color: '#CBD5E1',
    maxWidth: room,
    ...middle,
    ...WHOLE,
  });
};

const swissMinimal: Draw = (context, card, { width, padX, innerW, headerH, isPhone }) => {
  const { client, date, firm, phone } = card;
  const top = { baseline: 'top' } as const;
  drawText(context, `${card.stage.toUpperCase()}  /  SPECIFICATION`, padX, 46, {
    font: mono(700, 13),
    color: '#6B7280',
    ...top,
  });
  let taken = 0;
  if (isPhone) {
    drawText(context, `CLIENT: ${client} 귀중  |  DATE: ${date}  |  ${firm}`, padX, 132, {
      font: sans(600, 15),
      color: '#6B7280',
      maxWidth: innerW,
      ...top,
      ...WHOLE,
    });
  } else {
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
      const valueWidth = Math.min(400, widthOf(context, value, font));
      const style: TextStyle = {
        font,
        color: '#111827',
        align: 'right',
        maxWidth: 401,
        ...WHOLE,
        ...top,
      };
      drawText(context, value, right, 48 + 28 * i, style);
      drawText(context, key, right - valueWidth - 24, 49 + 28 * i, {
        font: mono(600, 12.5),
        color: '#9CA3AF',
        align: 'right',
        ...top,
      });
      taken = Math.max(taken, valueWidth + 24 + 60);
    }
  }
  drawText(context, card.title, padX, 76, {
    font: sans(900, isPhone ? 34 : 40),
    color: '#111827',
    maxWidth: innerW - taken - (taken && 36),
    ...top,
    ...TITLE,
  });
  drawBox(context, { x: padX, y: headerH - 22, w: innerW, h: 2.5 }, { fill: '#111827' });
};

const editorialSerif: Draw = (context, card, { width, padX, innerW, inset, headerH, isPhone }) => {
  const centred = { align: 'center', baseline: 'middle', maxWidth: innerW } as const;
  drawText(context, 'DESIGN PROOF & CRAFTSMANSHIP SPECIFICATION', width / 2, inset + 40, {
    font: serif(14.5),
    color: '#8C6D46',
    ...centred,
  });
  drawText(context, card.title, width / 2, inset + 86, {
    font: serif(isPhone ? 32 : 36),
    color: '#1C1917',
    ...centred,
    ...TITLE,
  });
  const date = card.date.replace(/^(\d{4})-(\d{2})-(\d{2})$/, '$1년 $2월 $3일');
  const facts = [`수신: ${card.client} 귀중`, `작성일자: ${date}`, `제안사: ${card.firm}`];
  drawText(context, facts.join('    •    '), width / 2, inset + 132, {
    font: sans(500, 15.5),
    color: '#78716C',
    ...centred,
    ...WHOLE,
  });
  drawLine(context, [padX, headerH - 18, width - padX, headerH - 18], '#DCD3C4', 1.4);
};

const archBlueprint: Draw = (context, card, { width, inset, headerH, isPhone }) => {
  const bottom = headerH - 16;
  const [right, first, last] = [width - inset, isPhone ? 190 : 240, isPhone ? 270 : 370];
  const [middleX, lastX] = [inset + first, right - last];
  drawLine(context, [inset, bottom, right, bottom], '#0F172A', 2.5);
  for (const x of [middleX, lastX]) drawLine(context, [x, inset, x, bottom], '#0F172A', 1.5);

  const top = { baseline: 'top' } as const;
  drawText(context, 'DOC CODE', inset + 22, inset + 26, { font: mono(700, 12), color: '#64748B', ...top });
  drawText(context, `SP-${card.date.replaceAll('-', '')}-01`, inset + 22, inset + 52, {
    font: mono(700, 18),
    color: '#0284C7',
    maxWidth: first - 36,
    shrinkTo: 0,
    ...top,
  });
  const room = lastX - middleX - 44;
  drawText(context, `PROJECT / CLIENT : ${card.client} 귀중`, middleX + 24, inset + 24, {
    font: mono(700, 12.5),
    color: '#64748B',
    maxWidth: room,
    ...top,
    ...WHOLE,
  });
  drawText(context, `${card.title} (${card.stage.trim()})`, middleX + 24, inset + 52, {
    font: sans(900, isPhone ? 23 : 27),
    color: '#0F172A',
    maxWidth: room,
    ...top,
    ...TITLE,
  });
  const inLast = { maxWidth: last - 40, ...top };
  drawText(context, 'CONTRACTOR', lastX + 22, inset + 22, {
    font: mono(700, 12),
    color: '#64748B',
    ...inLast,
  });
  drawText(context, card.firm, lastX + 22, inset + 44, {
    font: sans(800, 19),
    color: '#0F172A',
    ...inLast,
    ...WHOLE,
  });
  drawText(context, card.phone, lastX + 22, inset + 74, {
    font: sans(600, 12.5),
    color: '#475569',
    shrinkTo: 0,
    ...inLast,
  });
};

const sageStone: Draw = (context, card, { padX, innerW, headerH, isPhone }) => {
  const top = 28;
  drawBox(context, { x: padX, y: top, w: innerW, h: headerH - 48 }, { radius: 16, fill: '#23382C' });
  const taken = drawFirm(context, card, {
    right: padX + innerW - 36,
    name: { size: 22, weight: 800, y: top + 74 },
    phone: { size: 14, y: top + 106, color: '#A3B8AA' },
    baseline: 'middle',
  });
  const left = padX + 36;
  const room = innerW - 72 - taken - 32;
  const stage = `${card.stage} · DESIGN PROOF`;
  const font = sans(700, 13.5);
  const pill = { x: left, y: top + 26, w: widthOf(context, stage, font) + 28, h: 28 };
  const middle = { baseline: 'middle' } as const;
  drawBox(context, pill, { radius: 14, fill: '#3A5746' });
  drawText(context, stage, left + 14, top + 40.5, { font, color: '#D3E4D7', ...middle });
  drawText(context, card.title, left, top + 86, {
    font: sans(800, isPhone ? 30 : 34),
    color: '#F2F5F0',
    maxWidth: room,
    ...middle,
    ...TITLE,
  });
  drawText(context, `수신: ${card.client} 귀중   ·   작성일: ${card.date}`, left, top + 126, {
    font: sans(500, 15.5),
    color: '#B7C9BD',
    maxWidth: room,
    ...middle,
    ...WHOLE,
  });
};

const obsidianDark: Draw = (context, card, { width, padX, innerW, headerH, isPhone }) => {
  const top = { baseline: 'top' } as const;
  const taken = drawFirm(context, card, {
    right: width - padX,
    name: { size: 23, weight: 800, y: 82 },
    phone: { size: 14, y: 116, color: '#A1A1AA' },
    baseline: 'top',
  });
  const room = innerW - taken - 36;
  drawText(context, `DESIGN PROOF  ·  ${card.stage.toUpperCase()}`, padX, 42, {
    font: mono(700, 13),
    color: '#F59E0B',
    ...top,
  });
  drawText(context, card.title, padX, 72, {
    font: sans(900, isPhone ? 32 : 38),
    color: '#FFFFFF',
    maxWidth: room,
    ...top,
    ...TITLE,
  });
  drawText(context, `수신: ${card.client} 귀중   |   작성일: ${card.date}`, padX, 126, {
    font: sans(500, 15.5),
    color: '#A1A1AA',
    maxWidth: room,
    ...top,
    ...WHOLE,
  });
  drawLine(context, [padX, headerH - 22, width - padX, headerH - 22], '#27272A', 1.5);
};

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
