/** Whether this device's clock can be trusted with what happens by itself: the cloud's tells. */
import { showToast } from '../../toast';
import { formatDateTimeKR } from '../../values/dates';
import { buildClient } from './client';

const TOLERATED_MS = 3_600_000;

/** By how much the clock was fast at the last visit to the cloud. */
let fastBy: number | undefined;

export const isClockWrong = () => Math.abs(fastBy ?? 0) > TOLERATED_MS;

/** By the cloud's clock where this one is wrong. */
export const presentTime = () => Date.now() - (isClockWrong() ? fastBy! : 0);

/** For what deletes by age. Where there is a cloud it has to be asked first. */
export const isClockConfirmed = () => !isClockWrong() && (fastBy !== undefined || !buildClient());

/** `cloudsTime` is missing in the answer of a cloud whose schema is older. */
export function compareClock(cloudsTime: string | undefined): void {
  const wasWrong = isClockWrong();
  fastBy = cloudsTime ? Date.now() - Date.parse(cloudsTime) : 0;
  if (!isClockWrong() || wasWrong) return;
  showToast(
    `⏰ 이 기기의 날짜·시간이 맞지 않습니다. 지금은 ${formatDateTimeKR(cloudsTime!).slice(0, 16)}입니다. 일정과 장부가 다른 날짜에 적히지 않게 기기의 날짜·시간 설정을 고쳐 주세요. 그때까지 이 기기에서는 예약 메일과 알림 메일을 보내지 않습니다.`,
    'warn',
  );
}
