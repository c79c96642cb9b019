/** Two PCs and a phone, all ticking, one cloud and a real mail server: every reminder arrives once. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { formatDateYMD, formatTimeHM } from '../src/core/values/dates';
import { anEvent, aUser } from './fixtures';
import { reload } from './loading';
import { type Office, startOffice } from './office';
import { rowsOn, run } from './page';

/**
 * Opens one office, drives its pages by their own commands, and compares the mail log on each page
 * with what the mail server received. The tests share that office and need their order: the first
 * saves the mail accounts on the PCs, the second counts the first one's mails too, and the third
 * moves the job of the second one's member.
 */
let office: Office;
let pcs: Office['pcs'];
let server: Office['mailServer'];
let phone: Page;

const pages = () => [phone, ...pcs.map(({ page }) => page)];
const onAll = (name: string) => Promise.all(pages().map((page) => run(page, name)));
/**
 * Sorted, since the order of arrival is not fixed.
 */
const received = (address: string) =>
  server.received
    .filter(({ recipients }) => recipients.includes(address))
    .map(({ mail }) => mail.subject)
    .sort();

beforeAll(async () => {
  office = await startOffice();
  ({ pcs, phone, mailServer: server } = office);
});

afterAll(() => office?.stop());

/** A member whose briefing and whose alert are both due now. */
async function addMemberWithJob(email: string) {
  const user = aUser({ email, morning_mail_time: '00:00' });
  // The day is taken from the start and not from now: at 23:45 the job starts at 00:15 on the next
  // day.
  const start = new Date(Date.now() + 30 * 60_000);
  const day = formatDateYMD(start);
  const event = anEvent({
    owner_id: user.id,
    all_day: false,
    email_alert_enabled: true,
    start_date: day,
    end_date: day,
    start_time: formatTimeHM(start),
  });
  // The job goes up before its owner, so whoever finds the member in the cloud can find the job as
  // well.
  await run(pcs[0]!.page, 'batchUpsertToCloud', 'cal_events', [event]);
  await run(pcs[0]!.page, 'batchUpsertToCloud', 'cal_users', [user]);
  await onAll('refreshFromCloud');
}

const statesOn = async (page: Page, email: string) =>
  (await rowsOn(page, 'emailLogs'))
    .filter((mail) => mail.recipient_email === email)
    .map((mail) => `${mail.status} ${mail.attempt_count}`);

async function expectOnceEach(email: string) {
  const settle = async () => {
    await onAll('runSchedulerTick');
    await onAll('refreshFromCloud');
    return Promise.all(pages().map((page) => statesOn(page, email)));
  };
  // Two mails, each sent at the first attempt, and every page has to say so.
  await expect.poll(settle).toEqual(pages().map(() => ['sent 1', 'sent 1']));
  // One more round, in which a second sending would show.
  await settle();
  expect(received(email)).toEqual([
    expect.stringContaining('이직원님 브리핑'),
    expect.stringContaining('⏰ [일정 30분 전 알림] 하늘카페 간판 시공'),
  ]);
}

test('what the phone has queued waits until a PC can send it', async () => {
  await addMemberWithJob('early@firm.kr');
  for (let i = 0; i < 4; i++) await run(phone, 'runSchedulerTick');
  // The set folds both mails into one state: queued, and not tried yet.
  await expect
    .poll(async () => new Set(await statesOn(pcs[1]!.page, 'early@firm.kr')))
    .toEqual(new Set(['pending 0']));
  await Promise.all(pcs.map(office.saveMailAccount));
  await expectOnceEach('early@firm.kr');
});

test('three devices that tick in the same moment send each mail once, and none after a restart', async () => {
  await addMemberWithJob('race@firm.kr');
  await expectOnceEach('race@firm.kr');
  await Promise.all(pages().map(reload));
  await Promise.all(pages().map((page) => page.waitForSelector('#sync-badge.online', { state: 'attached' })));
  await expectOnceEach('race@firm.kr');
  // Two mails for each of the two members so far.
  expect(server.received).toHaveLength(4);
});

test('a job that is moved after its alert is mailed once more, by one of the three', async () => {
  const address = 'race@firm.kr';
  const { page } = pcs[0]!;
  const { id } = (await rowsOn(page, 'users')).find(({ email }) => email === address)!;
  const event = (await rowsOn(page, 'events')).find(({ owner_id }) => owner_id === id)!;
  const start = new Date(Date.now() + 20 * 60_000);
  const moved = {
    start_date: formatDateYMD(start),
    end_date: formatDateYMD(start),
    start_time: formatTimeHM(start),
  };
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...event, ...moved }]);
  // The alert for the old time is in the mailbox too, so the new time in the subject tells them
  // apart.
  const alerts = () => received(address).filter((subject) => subject?.includes(`(${moved.start_time})`));
  const tick = async () => {
    await onAll('refreshFromCloud');
    await onAll('runSchedulerTick');
    return alerts().length;
  };
  await expect.poll(tick).toBe(1);
  // Two rounds more may not add another.
  await tick();
  expect(await tick()).toBe(1);
});
