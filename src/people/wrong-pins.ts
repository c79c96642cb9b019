/** Whoever sits at a device may type five wrong PINs in five minutes. The cloud counts too, but isn't always asked. */
import { readLocalJson, writeLocal } from '../core/device/local-storage';

const WRONG_PINS = 'zodaz_wrong_pins';
const MOST = 5;
const PERIOD = 5 * 60_000;

export const TOO_MANY_PINS = '🔒 PIN 번호를 여러 번 잘못 입력했습니다. 5분 뒤에 다시 시도해 주세요.';

/** What to tell whoever has typed this PIN: nothing when it is right, and in time. */
export function pinError(isRight: boolean, wrong: string): string | undefined {
  const times = (readLocalJson<number[]>(WRONG_PINS) ?? []).filter(
    (at) => Math.abs(Date.now() - at) < PERIOD,
  );
  if (times.length >= MOST) return TOO_MANY_PINS;
  if (isRight) return undefined;
  writeLocal(WRONG_PINS, JSON.stringify([...times, Date.now()]));
  return wrong;
}
