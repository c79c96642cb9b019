export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

const formats = new Map<number, Intl.NumberFormat>();

/**
 * 12,345.6, with up to three decimals. What needs no rounding is written without the browser's own formatter, whose
 * language data takes long to load at the start.
 */
export function formatNumber(value: number, maxDecimals = 3): string {
  const [whole = '', decimals = ''] = String(value).split('.');
  if (/^-?\d{1,15}$/.test(whole) && /^\d*$/.test(decimals) && decimals.length <= maxDecimals)
    return whole.replace(/\B(?=(\d{3})+$)/g, ',') + (decimals && `.${decimals}`);
  let format = formats.get(maxDecimals);
  if (!format) {
    format = new Intl.NumberFormat('ko-KR', { maximumFractionDigits: maxDecimals });
    formats.set(maxDecimals, format);
  }
  return format.format(value);
}
