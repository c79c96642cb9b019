/** The box in which the customer is asked to check the drafts before they are made. */
import { drawBox, drawLine, wrapInto, writerOn } from '../drawing/canvas';
import { sans, serif } from './artwork';
import { geometryOf, type ProofCard } from './sheet';

/**
 * The serif and the boxed terms write the first two lines on every card. The third gives way to
 * the card's own notice when there is one.
 */
const LINES = [
  '1. 시안 내 상호 · 문구 오탈자 · 전화번호 · 영문 표기에 이상이 없는지 꼭 확인 부탁드립니다.',
  '2. 기재된 가로 × 세로 제작 규격(mm) 및 수량, 시공 위치를 확인해 주세요.',
  '3. 모니터 화면 색상(RGB)과 실제 인쇄 출력 색상(CMYK)은 미세한 차이가 있을 수 있으며, 최종 컨펌 후 수정·환불이 불가합니다.',
] as const;
/**
 * Stands in for an empty notice in the Swiss layout, which has a single wrapped paragraph instead
 * of numbered lines.
 */
const SHORT_TERMS =
  '오탈자, 연락처, 가로×세로 규격(mm)을 반드시 검토해 주시기 바랍니다. 화면(RGB)과 실제 인쇄물(CMYK) 간 색상 편차가 발생할 수 있으며, 최종 승인 이후에는 수정 및 취소가 불가합니다.';

const centred = { align: 'center' } as const;

interface Lines {
  font: string;
  /**
   * The top edge of the letters, since the writer below uses the 'top' baseline.
   */
  color: string;
  /** Of the first line; the others follow at this distance. */
  y: number;
  step: number;
}

function writeWrapped(
  context: CanvasRenderingContext2D,
  text: string,
  x: number,
  maxWidth: number,
  most: number,
  { font, color, y, step }: Lines,
): void {
  const write = writerOn(context, 'top');
  // wrapInto is given no font, so the right one must be on the context before it measures where
  // the lines break. Setting it later would wrap the text by the widths of another font.
  context.font = font;
  for (const [i, line] of wrapInto(context, text, maxWidth, most).entries())
    write(line, x, y + i * step, font, color);
}

/**
 * The 330 pixels kept free beside the text are the signing line of 270 and a gap of 60. On phones
 * there is no signing line, so the text gets the full width.
 */
function drawSwissTerms(context: CanvasRenderingContext2D, card: ProofCard, y: number): void {
  const write = writerOn(context, 'top');
  const { padX, innerW, isPhone } = geometryOf(card);
  write('제작 전 확인 안내', padX, y + 14, sans(700, 14), '#111827');
  writeWrapped(context, card.notice || SHORT_TERMS, padX, isPhone ? innerW : innerW - 330, 3, {
    font: sans(500, 13.5),
    color: '#6B7280',
    y: y + 42,
    step: 24,
  });
  if (isPhone) return;
  const line = { x: padX + innerW - 270, y: y + 64, w: 270, h: 2 };
  drawBox(context, line, { fill: '#111827' });
  write('발주처 최종 승인', line.x, line.y + 14, sans(700, 15), '#111827');
  write('(인 / 서명)', line.x + line.w, line.y + 14, sans(700, 15), '#6B7280', { align: 'right' });
}

function drawSerifTerms(context: CanvasRenderingContext2D, card: ProofCard, y: number): void {
  const write = writerOn(context, 'top');
  const { padX, innerW, isPhone } = geometryOf(card);
  // Leaves out the approval box of 250 pixels and a gap of 40 before it.
  const room = isPhone ? innerW : innerW - 290;
  const text = { font: sans(500, 13.5), color: '#78716C' };
  drawLine(context, [padX, y, padX + innerW, y], '#DCD3C4', 1.4);
  write('[제작 착수 전 유의사항]', padX, y + 20, serif(15), '#5C462C');
  // These two lines stand at y + 50 and y + 76. The wrapped text below starts at y + 102 to keep
  // the same distance of 26, so a third line here would run into it.
  for (const [i, line] of LINES.slice(0, 2).entries())
    write(line, padX, y + 50 + 26 * i, text.font, text.color, { maxWidth: room });
  writeWrapped(context, card.notice || LINES[2], padX, room, 2, { ...text, y: y + 102, step: 24 });
  if (isPhone) return;
  const box = { x: padX + innerW - 250, y: y + 24, w: 250, h: 114 };
  drawBox(context, box, { fill: '#FAF7F2', stroke: '#8C6D46', width: 1.5 });
  const x = box.x + box.w / 2;
  write('발주처 최종 시안 승인', x, box.y + 24, serif(15.5), '#5C462C', centred);
  // Just the part of the phone entry before the first "|" is shown, as the box is narrow. Without
  // a "|" the split gives the whole text, so there is a first part in either case.
  for (const [i, line] of ['“시안 확정” 회신 시 즉시 제작 착수', card.phone.split('|')[0]!.trim()].entries())
    write(line, x, box.y + 56 + 24 * i, sans(500, 13), '#78716C', {
      maxWidth: box.w - 20,
      shrinkTo: 0,
      ...centred,
    });
}

/**
 * The colours and corners of one theme's box. The stamp is the smaller approval box inside it and
 * has colours of its own, as it may be dark on a light ground.
 */
interface BoxLook {
  radius: number;
  fill: string;
  outline: string;
  heading: string;
  text: string;
  stamp: { fill: string; outline?: string; title: string; titleColor: string; color: string };
}

/**
 * Also the base of the blueprint look, which takes over its text colour and its stamp. A change to
 * either shows in both themes.
 */
const NAVY: BoxLook = {
  radius: 10,
  fill: '#F1F5F9',
  outline: '#CBD5E1',
  heading: '#0F1C3F',
  text: '#334155',
  stamp: {
    fill: '#FFFFFF',
    outline: '#94A3B8',
    title: '발주처 최종 컨펌 확인',
    titleColor: '#0F1C3F',
    color: '#64748B',
  },
};

/**
 * Keyed by theme id. It needs an entry for every theme that drawConfirmation doesn't send to the
 * Swiss or the serif terms; for a theme without one, drawBoxedTerms would throw when it takes the
 * look apart.
 */
const LOOKS: Record<string, BoxLook> = {
  royal_navy: NAVY,
  // Where the construction drawing's own frame isn't used, as on phones.
  arch_blueprint: { ...NAVY, radius: 0, fill: '#F8FAFC', outline: '#0F172A', heading: '#0F172A' },
  sage_stone: {
    radius: 14,
    fill: '#E8EDE7',
    outline: '#DCE2DA',
    heading: '#23382C',
    text: '#334155',
    stamp: { fill: '#23382C', title: '발주처 최종 컨펌 확인', titleColor: '#FFFFFF', color: '#C6D6CB' },
  },
  obsidian_dark: {
    radius: 10,
    fill: '#18181B',
    outline: '#27272A',
    heading: '#FBBF24',
    text: '#D4D4D8',
    stamp: { fill: '#F59E0B', title: '시안 확정 컨펌', titleColor: '#121316', color: '#18181B' },
  },
};

function drawBoxedTerms(context: CanvasRenderingContext2D, card: ProofCard, y: number, height: number): void {
  const write = writerOn(context, 'top');
  const { theme } = card;
  const { padX, innerW, isPhone } = geometryOf(card);
  const { stamp, ...look } = LOOKS[theme.id]!;
  drawBox(
    context,
    { x: padX, y, w: innerW, h: height },
    { radius: look.radius, fill: look.fill, stroke: look.outline, width: 1.4 },
  );
  // A coloured strip along the left edge. It is drawn after the box, whose fill would otherwise
  // cover it.
  if (theme.id === 'royal_navy')
    drawBox(context, { x: padX, y, w: 6, h: height }, { radius: 3, fill: '#0F1C3F' });
  const x = padX + 24;
  // On phones 24 pixels stay free on both sides. Elsewhere the text ends 256 pixels before the
  // box's right edge and the stamp begins 242 before it, which leaves a gap of 14.
  const room = isPhone ? innerW - 48 : innerW - 280;
  write(
    '제작 착수 전 고객님 최종 시안 확인 사항 (오탈자 · 규격 · 색상 안내)',
    x,
    y + 20,
    sans(800, 16),
    look.heading,
    { maxWidth: room },
  );
  for (const [i, line] of LINES.slice(0, 2).entries())
    write(line, x, y + 52 + 26 * i, sans(600, 13.5), look.text, { maxWidth: room });
  writeWrapped(context, card.notice || LINES[2], x, room, 2, {
    font: sans(600, 13.5),
    color: theme.textSub,
    y: y + 104,
    step: 24,
  });
  if (isPhone) return;
  const box = { x: padX + innerW - 22 - 220, y: y + 24, w: 220, h: 116 };
  // A radius of 0 stays 0, so the square blueprint box gets a square stamp; for the other looks
  // the stamp's radius is 10, even where the box has 14.
  drawBox(context, box, { radius: look.radius && 10, fill: stamp.fill, stroke: stamp.outline, width: 1.4 });
  const centre = box.x + box.w / 2;
  write(stamp.title, centre, box.y + 22, sans(800, 14.5), stamp.titleColor, centred);
  for (const [i, line] of ['카톡 “시안 확정” 회신 시', '즉시 제작에 착수합니다.'].entries())
    write(line, centre, box.y + 54 + 24 * i, sans(600, 13), stamp.color, centred);
}

/**
 * The height reaches the boxed terms alone, which need it for their background. The other two
 * place everything at fixed distances from y, so a change to their text has to agree with the
 * height that sectionHeights reserves.
 */
export function drawConfirmation(
  context: CanvasRenderingContext2D,
  card: ProofCard,
  y: number,
  height: number,
): void {
  if (card.theme.id === 'swiss_minimal') drawSwissTerms(context, card, y);
  else if (card.theme.id === 'editorial_serif') drawSerifTerms(context, card, y);
  else drawBoxedTerms(context, card, y, height);
}
