import { command } from '../core/command';

const RED = '#dc2626';
/** A seal reads down its right column, then down its left. */
const CELL_CENTRES = [
  [86, 42],
  [86, 86],
  [42, 42],
  [42, 86],
] as const;

/** A name without titles and spaces. */
export const sealName = (name: string) => name.replace(/대표자|대표|귀하|[\s外외]/g, '');

export function sealCells(name: string): string[] {
  const letters = [...(sealName(name) || '직인')];
  return [...letters, ...(letters.length === 1 ? '인직인' : '인')].slice(0, 4);
}

/** A square red seal as a PNG data URL with a transparent ground. */
export const generateAutoStampDataUrl = command('generateAutoStampDataUrl', (name = ''): string => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 128, height: 128 });
  const context = canvas.getContext('2d')!;
  context.strokeStyle = RED;
  context.lineWidth = 6;
  context.strokeRect(8, 8, 112, 112);
  context.lineWidth = 2;
  context.strokeRect(15, 15, 98, 98);
  context.fillStyle = RED;
  context.font = '900 40px "Noto Serif KR", "Noto Serif CJK KR", Batang, "Malgun Gothic", serif';
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  sealCells(name).forEach((letter, cell) => {
    const [x, y] = CELL_CENTRES[cell]!;
    context.fillText(letter, x, y);
  });
  return canvas.toDataURL('image/png');
});
