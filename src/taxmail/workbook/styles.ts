import type { BinWriter } from './bin-writer';
import { RECORD, UTF16_TEXT } from './records';

/** Cell styles, by their index among the XF records. The format reserves the first fifteen. */
export const XF = {
  default: 15,
  text: 16,
  number: 17,
  requiredHeader: 18,
  optionalHeader: 19,
  title: 20,
  warning: 21,
} as const;

/** Indexes into the default palette. */
const COLOR = { black: 8, yellow: 43, blue: 44, orange: 51, foreground: 64, background: 65, auto: 0x7fff };

const FONT_FACE = '맑은 고딕';
const FONT_TWIPS = 200;
const HANGUL_CHARSET = 0x81;
const FONTS = [
  { weight: 400, color: COLOR.auto },
  { weight: 700, color: COLOR.auto },
  { weight: 400, color: COLOR.auto },
  { weight: 400, color: COLOR.auto },
  { weight: 700, color: COLOR.black },
];
/** The format has no font 4, so the fifth record is font 5. */
const BOLD = 5;

const FORMAT = { general: 0, whole: 1, text: 49 };
const ALIGN = { bottom: 0x20, rightBottom: 0x23, centerWrapped: 0x1a, leftMiddle: 0x11 };
/** Thin lines in the automatic colour on all four sides, as the two border words of an XF. */
const THIN_BORDER = [0x20401111, 0x00002040] as const;
const SOLID_FILL = 0x04000000;

interface Style {
  isParent?: boolean;
  font?: number;
  format?: number;
  align?: number;
  border?: boolean;
  fill?: number;
}

const HEADER: Style = { font: BOLD, format: FORMAT.text, align: ALIGN.centerWrapped, border: true };
const CELL_STYLES: Record<keyof typeof XF, Style> = {
  default: {},
  text: { format: FORMAT.text, border: true },
  number: { format: FORMAT.whole, align: ALIGN.rightBottom, border: true },
  requiredHeader: { ...HEADER, fill: COLOR.orange },
  optionalHeader: { ...HEADER, fill: COLOR.blue },
  title: { font: BOLD, format: FORMAT.text, align: ALIGN.leftMiddle },
  warning: { font: BOLD, format: FORMAT.text, border: true, fill: COLOR.yellow },
};

function writeXf(out: BinWriter, style: Style): void {
  const { isParent, font = 0, format = FORMAT.general, align = ALIGN.bottom, border, fill } = style;
  const [sides, ends] = border ? THIN_BORDER : [0, 0];
  out.rec(RECORD.XF, () => {
    out.u16(font).u16(format);
    out.u16(isParent ? 0xfff5 : 0x0001); // locked; a style without parent, or a cell of style 0
    out.u8(align).u8(0).u8(0); // no rotation, no indent
    out.u8(isParent ? 0 : 0xfc); // a cell sets all its attributes itself
    out.u32(sides).u32(fill ? ends | SOLID_FILL : ends);
    out.u16((fill ?? COLOR.foreground) | (COLOR.background << 7));
  });
}

export function writeStyles(out: BinWriter): void {
  for (const { weight, color } of FONTS) {
    out.rec(RECORD.FONT, () => {
      out.u16(FONT_TWIPS).u16(0).u16(color).u16(weight).u16(0);
      out.u8(0).u8(0).u8(HANGUL_CHARSET).u8(0);
      out.u8(FONT_FACE.length).u8(UTF16_TEXT).utf16le(FONT_FACE);
    });
  }
  for (let index = 0; index < XF.default; index++) writeXf(out, { isParent: true });
  for (const style of Object.values(CELL_STYLES)) writeXf(out, style);
  out.rec(RECORD.STYLE, () => out.u16(0x8000).u8(0).u8(0xff)); // the built-in "Normal", on XF 0
}
