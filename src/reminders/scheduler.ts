/**
 * The page's background clock. Every copy works for all members. Ticks may overlap, because a send can take
 * longer than the interval: each step takes its key or its claim before it first waits.
 */
import { schedulerTicked } from '../core/app-events';
import { command } from '../core/command';
import { watchFirm } from '../core/store';
import { isClockWrong } from '../core/sync/transfer/clock';
import { dropSuperfluousMails } from '../mail/claim';
import { alertMailsOf, sendAlertMail, showAlertNotice } from './alerts';
import { sendMorningBriefingForUser, usersDueForBriefing } from './briefing';
import { dueMails, retryIfDue } from './queue';
import { findDueAlerts } from './rules';

const TICK_MS = 15_000;

async function guarded(work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    console.error('[scheduler]', error);
  }
}

const runSchedulerTick = command('runSchedulerTick', async (): Promise<void> => {
  const isHere = watchFirm();
  const at = new Date();

  /** One after the other; an item that fails stops no other, and a step that fails no other step. */
  const forEach = <T>(find: () => readonly T[], work: (item: T) => unknown) =>
    guarded(async () => {
      for (const item of isHere() ? find() : []) if (isHere()) await guarded(() => work(item));
    });

  schedulerTicked.emit();
  // The notices come first: a slow mail server must not hold them up.
  let alerts: ReturnType<typeof findDueAlerts> = [];
  await guarded(() => {
    alerts = findDueAlerts(at);
  });
  await forEach(() => alerts, showAlertNotice);
  // Nobody gets a mail that is due by this clock alone.
  if (isClockWrong()) return;
  await forEach(
    () => usersDueForBriefing(at),
    ({ id }) => sendMorningBriefingForUser(id),
  );
  for (const alert of alerts) await forEach(() => alertMailsOf(alert), sendAlertMail);
  await guarded(dropSuperfluousMails);
  await forEach(dueMails, retryIfDue);
});

export function startScheduler(): void {
  void runSchedulerTick();
  setInterval(() => void runSchedulerTick(), TICK_MS);
}
