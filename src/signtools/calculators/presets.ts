/** Prices a whole sign from its type and size. There is no screen for it: it is used through its commands. */

import { command } from '../../core/command';
import { holds } from '../../core/user/desk';
import { formatWon } from '../../core/values/money';
import { toggleQsmStudioBody } from '../../quotes/studio/open';
import { mayUseStudio } from '../../quotes/studio/rights';
import { copyWithFeedback, observable } from '../../ui';
import { putIntoQuote } from './calculator';

/**
 * What a type of sign brings with it. Label, character surcharge and fill are looked up on each
 * calculation; the other values are copied into the input, where they can be changed.
 */
interface SignagePreset {
  label: string;
  sqmPrice: number;
  /** The distance between LEDs; 0 for a sign without light. */
  pitch: number;
  /**
   * Charged once for the order and spread over its pieces.
   */
  installFee: number;
  /**
   * Doubles the face, the LEDs and the character surcharge, but not the installation.
   */
  doubleSide?: boolean;
  /** More for every channel character. */
  charUnitAdd: number;
  /** How much of the area carries LEDs. */
  fill: number;
}

// biome-ignore format: a table
const SIGNAGE_CALC_PRESETS: Record<string, SignagePreset> = {
  led_channel: { label: '전면 갈바프레임 + LED 채널간판', sqmPrice: 180_000, pitch: 120, installFee: 250_000, charUnitAdd: 35_000, fill: 0.58 },
  flex_led: { label: 'LED 플렉스(텐션) 조명간판', sqmPrice: 150_000, pitch: 120, installFee: 200_000, charUnitAdd: 0, fill: 0.92 },
  protrude_2side: { label: '돌출 LED 양면간판', sqmPrice: 220_000, pitch: 120, installFee: 180_000, doubleSide: true, charUnitAdd: 0, fill: 0.92 },
  window_sheet: { label: '유리창 실사출력 시트 / 썬팅 시공', sqmPrice: 55_000, pitch: 0, installFee: 80_000, charUnitAdd: 0, fill: 0.92 },
  galva_acrylic: { label: '갈바 레이저 타공 / 아크릴 스카시 간판', sqmPrice: 165_000, pitch: 150, installFee: 200_000, charUnitAdd: 18_000, fill: 0.58 },
  banner_large: { label: '대형 현수막 / 메쉬배너 출력·시공', sqmPrice: 28_000, pitch: 0, installFee: 100_000, charUnitAdd: 0, fill: 0.92 },
};

export interface SignageInput {
  type: string;
  width: number;
  height: number;
  qty: number;
  characters: number;
  sqmPrice: number;
  installFee: number;
  pitch: number;
  doubleSide: boolean;
}

/**
 * An unknown type is priced as a channel sign, whose entry must therefore stay in the table.
 */
const presetOf = (type: string) => SIGNAGE_CALC_PRESETS[type] ?? SIGNAGE_CALC_PRESETS['led_channel']!;

/**
 * Counts the LEDs of the whole order as a grid over one face, then scales it by fill, sides and
 * quantity. The sizes must already have their defaults.
 */
function ledsOf({ width, height, pitch, qty }: SignageInput, sides: number, fill: number) {
  // Leaves before the division by the pitch, which is 0 for signs without light.
  if (pitch <= 0) return { ledCount: 0, watts: 0, smpsLabel: '비조명 (SMPS 불필요)' };
  // Takes 80mm off the length before dividing: 4,500 gives 4,420 / 120, rounded up to 37. Even the
  // shortest side keeps one LED.
  const along = (length: number) => Math.max(1, Math.ceil((length - 80) / pitch));
  const ledCount = Math.max(4, Math.round(along(width) * along(height) * fill * sides * qty));
  const watts = Math.round(ledCount * 0.72);
  // A quarter is added as reserve: 155W needs 194W, so a 200W supply. Above 400W the load is
  // divided among 300W units.
  const needed = Math.ceil(watts * 1.25);
  const size = [200, 300, 400].find((each) => needed <= each);
  const smpsLabel = size ? `12V ${size}W × 1대` : `12V 300W × ${Math.ceil(needed / 300)}대 분산`;
  return { ledCount, watts, smpsLabel };
}

/**
 * Turns the input into the quote's row, the totals and the text to copy. It stores nothing, so
 * each command calculates from the input as it is at that moment.
 */
function summarizeSign(given: SignageInput) {
  const { label, charUnitAdd, fill } = presetOf(given.type);
  // Missing sizes become 4500×1200 and the quantity is at least 1, which also keeps the fee below
  // from being divided by zero.
  const input = {
    ...given,
    width: Math.max(100, given.width || 4500),
    height: Math.max(100, given.height || 1200),
    qty: Math.max(1, given.qty),
  };
  const { width, height, qty, doubleSide } = input;
  const sides = doubleSide ? 2 : 1;
  const face = (width / 1000) * (height / 1000);
  // The area of all sides and pieces, for the texts; the price below is for one piece and starts
  // from the single face.
  const area = face * sides * qty;
  // One 자 is taken as 300mm: 4,500 gives 15.0.
  const inJa = (length: number) => (length / 300).toFixed(1);
  const { ledCount, watts, smpsLabel } = ledsOf(input, sides, fill);
  // The price of one piece. With two channel signs each carries 125,000 of the 250,000 fee and
  // costs 1,097,000.
  const price =
    face * sides * input.sqmPrice + charUnitAdd * input.characters * sides + input.installFee / qty;
  // Rounded before the totals are formed, so that the quote's unit price times its quantity gives
  // the same sum.
  const unitPrice = Math.round(price / 1000) * 1000;
  const totalSupplyAmt = unitPrice * qty;
  const totalWithVat = Math.round(totalSupplyAmt * 1.1);
  const both = doubleSide ? '양면, ' : '';
  return {
    name: label,
    spec: `${width}×${height}mm${doubleSide ? '(양면)' : ''} (${area.toFixed(2)}㎡ / 가로 ${inJa(width)}자)`,
    qty,
    unitPrice,
    totalSupplyAmt,
    totalWithVat,
    ledCount,
    smpsLabel,
    fullSpecMemo: [
      '[간판 규격·자재 산출내역]',
      `• 품목: ${label}`,
      `• 규격: ${width} × ${height}mm (${both}수량 ${qty}식)`,
      `• 면적/자수: 총 ${area.toFixed(2)}㎡ (약 ${(area / 3.3058).toFixed(2)}평 / 가로 ${inJa(width)}자 × 세로 ${inJa(height)}자)`,
      ...(ledCount
        ? [`• 예상 자재: 국산 3구 방수 LED모듈 약 ${ledCount}개 (${watts}W) / 권장 방수 SMPS ${smpsLabel}`]
        : []),
      `• 산출 금액: 공급가 ${formatWon(totalSupplyAmt)} (VAT포함 ${formatWon(totalWithVat)})`,
    ].join('\n'),
  };
}
export type SignCalcSummary = ReturnType<typeof summarizeSign>;

/**
 * A complete input, so that nothing of the former type remains. The projecting sign stands
 * upright, the others lie.
 */
const inputFor = (type: string): SignageInput => {
  const { sqmPrice, pitch, installFee, doubleSide = false } = presetOf(type);
  const size = type === 'protrude_2side' ? { width: 800, height: 2400 } : { width: 4500, height: 1200 };
  return { type, ...size, qty: 1, characters: 0, sqmPrice, pitch, installFee, doubleSide };
};

/**
 * The one input that all commands below share: what one changes, the next one calculates with.
 */
const input = observable(inputFor('led_channel'));
holds([input.keep]);

/**
 * Puts the changes into the shared input and returns the new summary. Without an argument it just
 * calculates the present input.
 */
const recalcSignageSpecTool = command(
  'recalcSignageSpecTool',
  (changes: Partial<SignageInput> = {}): SignCalcSummary => {
    input.patch(changes);
    return summarizeSign(input.get());
  },
);

/**
 * Replaces all fields, so quantity and characters also go back to 1 and 0.
 */
export const onSignCalcPresetChange = command('onSignCalcPresetChange', (type: string = 'led_channel') =>
  recalcSignageSpecTool(inputFor(type)),
);

const sendSignCalcResultToQuoteStudio = command('sendSignCalcResultToQuoteStudio', (): void => {
  // Hands over this same command, so that it can be started again; the summary is then calculated
  // afresh.
  if (!mayUseStudio(() => sendSignCalcResultToQuoteStudio())) return;
  const summary = summarizeSign(input.get());
  const { name, ledCount, smpsLabel, totalSupplyAmt } = summary;
  // Isn't waited for: the studio body is toggled below without knowing whether the row has
  // arrived.
  void putIntoQuote(
    { ...summary, note: ledCount ? `LED 약${ledCount}개·${smpsLabel}` : '규격산출' },
    `📐 산출된 [${name} · ${formatWon(totalSupplyAmt)}] 품목이 견적서 스튜디오에 자동 입력되었습니다!`,
  );
  toggleQsmStudioBody(true);
});

// The text is made when it is asked for, so it fits the latest input.
command('copySignCalcSummaryText', () =>
  copyWithFeedback(summarizeSign(input.get()).fullSpecMemo, {
    toast:
      '📋 간판 규격·헤베·LED·SMPS 산출내역이 클립보드에 복사되었습니다! 카톡이나 발주서에 바로 붙여넣으세요.',
  }),
);
