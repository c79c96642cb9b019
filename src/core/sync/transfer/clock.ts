/** Whether this device's clock can be trusted with what happens by itself: the cloud's tells. */
import { showToast } from '../../toast';
import { formatDateTimeKR } from '../../values/dates';
import { buildClient } from './client';

const TOLERATED_MS = 3_600_000;

/** By how much the clock was fast at the last visit to the cloud, and what it said there beside the page's own time. */
let visit: { fastBy: number; clock: number; pageTime: number } | undefined;

const isTooMuch = (fastBy: number) => Math.abs(fastBy) > TOLERATED_MS;

/** Its user, or the network's time, may have put it right since: a job or message would get another wrong time. */
export function isClockWrong(): boolean {
  if (!visit || !isTooMuch(visit.fastBy)) return false;
  const setBy = Date.now() - visit.clock - (performance.now() - visit.pageTime);
  return isTooMuch(visit.fastBy + setBy);
}

/** By the cloud's clock where this one is wrong. */
export const presentTime = () => Date.now() - (isClockWrong() ? visit!.fastBy : 0);

/** For what deletes by age. Where there is a cloud it has to be asked first. */
export const isClockConfirmed = () => !isClockWrong() && (visit !== undefined || !buildClient());

/** `cloudsTime` is missing in the answer of a cloud whose schema is older. */
export function compareClock(cloudsTime: string | undefined): void {
  const wasWrong = isClockWrong();
  const clock = Date.now();
  visit = { fastBy: cloudsTime ? clock - Date.parse(cloudsTime) : 0, clock, pageTime: performance.now() };
  if (!isClockWrong() || wasWrong) return;
  showToast(
    `⏰ 이 기기의 날짜·시간이 맞지 않습니다. 지금은 ${formatDateTimeKR(cloudsTime!).slice(0, 16)}입니다. 일정과 장부가 다른 날짜에 적히지 않게 기기의 날짜·시간 설정을 고쳐 주세요. 그때까지 이 기기에서는 예약 메일과 알림 메일을 보내지 않습니다.`,
    'warn',
  );
}
