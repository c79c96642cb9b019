/** Free keys allow some 15 requests a minute to each model. */
import { getOcrKeyFingerprint } from '../../ai-engine/api';
import { pause } from '../../core/values/pause';

const OCR_GEMINI_BURST_FREE_CALLS = 11;
const OCR_GEMINI_PACE_MS = 4100;
const MINUTE = 60_000;

/** When the requests of the last minute went out, by key and model. Those that wait are in it already. */
const requests = new Map<string, number[]>();

/** The first requests of a minute go out at once, further ones in a row with pauses between them. */
export async function waitSmartGeminiRateSlot(key: string, model: string): Promise<void> {
  const slot = `${getOcrKeyFingerprint(key)}:${model}`;
  const now = Date.now();
  const recent = (requests.get(slot) ?? []).filter((time) => now - time < MINUTE);
  const isBurst = recent.length < OCR_GEMINI_BURST_FREE_CALLS;
  const wait = isBurst ? 0 : Math.max(0, OCR_GEMINI_PACE_MS - (now - Math.max(...recent)));
  requests.set(slot, [...recent, now + wait]);
  if (wait) await pause(wait);
}
