/*
 * Drives the whole program in a browser page whose desktop host is a fake that records mails and
 * notices. A test seeds users, events or log rows, sets the page's clock, runs scheduler ticks,
 * and then compares what the host received with the stored rows and the toasts. The clock has to
 * be set before a tick, because the tick judges what is due by it. The fake lives on the page's
 * window, so a reload starts it afresh, while what the program has stored survives.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { PageOptions } from '../../test/browser';
import { anEvent, TODAY, USERS } from '../../test/fixtures';
import { openPage, rowsOn, run, says, takeErrors, toastsOn } from '../../test/page';
import type { CalendarEvent, EmailLog } from '../core/types';

const boss = { ...USERS.admin, email: 'boss@firm.kr' };
const worker = { ...USERS.staff, email: 'worker@firm.kr' };
/**
 * Keeps briefings out of tests that count alerts or other mails.
 */
const quiet = (user: typeof boss) => ({ ...user, morning_mail_enabled: false });
/**
 * The offset is written out, so the moment doesn't depend on the time zone of the machine that
 * runs the tests.
 */
const at = (time: string) => `${TODAY}T${time}+09:00`;
const ACCOUNT = { smtpUser: 'office@firm.kr', smtpPass: 'secret' };

/**
 * The two lists grow in the order of the calls. Tests swap the answer midway to turn a refusing
 * server into a working one, and isDiskFull makes saving the settings yield null.
 */
interface FakeHost {
  sent: { to: string; subject: string; html: string }[];
  notices: { title: string; body: string }[];
  answer: object;
  isDiskFull: boolean;
}

/**
 * Playwright runs this inside the page, so it can use its argument and the page's globals but no
 * constant of this module. It runs again on every load, which empties both lists.
 */
function installHost(config: object) {
  const host: FakeHost = { sent: [], notices: [], answer: { ok: true }, isDiskFull: false };
  const calendarApp = {
    getConfig: async () => config,
    saveConfig: async (change: object) => (host.isDiskFull ? null : { ...Object.assign(config, change) }),
    // push returns the new length, at least 1, so the expression goes on to the answer. Refused
    // mails are recorded as well, which lets tests count attempts.
    sendEmail: async (mail: FakeHost['sent'][number]) => host.sent.push(mail) && host.answer,
    notifyNative: async (notice: FakeHost['notices'][number]) => host.notices.push(notice),
  };
  Object.assign(window, { host, calendarApp });
}

/**
 * The script is added to the context before the page loads, so the program finds calendarApp from
 * its first line on. An empty config makes a PC without a mail account.
 */
const openPc = (options: PageOptions, config: object = ACCOUNT) =>
  openPage({ ...options, setUp: (context) => context.addInitScript(installHost, config) });
/**
 * Returns a serialised copy: changing it has no effect on the page, which is what setHost is for.
 */
const hostOf = (page: Page) => page.evaluate(() => (window as unknown as { host: FakeHost }).host);
const setHost = (page: Page, fields: Partial<FakeHost>) =>
  page.evaluate(
    (fields) => void Object.assign((window as unknown as { host: FakeHost }).host, fields),
    fields,
  );
const subjectsOn = async (page: Page) => (await hostOf(page)).sent.map(({ subject }) => subject);
/**
 * One string for each row in stored order, such as 'pending 1' for a row that waits after its
 * first attempt.
 */
const statesOn = async (page: Page) =>
  (await rowsOn(page, 'emailLogs')).map((mail) => `${mail.status} ${mail.attempt_count}`);

/** Two overlapping ticks at this time. */
async function tickAt(page: Page, time: string) {
  // The clock stays at this time until it is set again. Neither tick waits for the other, so a
  // mail that both of them took would show up twice in the host's list.
  await page.clock.setFixedTime(at(time));
  await Promise.all([run(page, 'runSchedulerTick'), run(page, 'runSchedulerTick')]);
}

/**
 * The id is also the subject and the end of the key, so a test recognises a row by any of them.
 * Two rows are twins only if dedupe_key is overridden.
 */
const aMail = (id: string, fields: Partial<EmailLog> = {}): EmailLog => ({
  id,
  dedupe_key: `KEY_${id}`,
  mail_type: 'morning_briefing',
  recipient_name: '이직원',
  recipient_email: worker.email,
  subject: id,
  status: 'pending',
  attempt_count: 0,
  created_at: at('06:59:30'),
  updated_at: at('06:59:30'),
  ...fields,
});

const job = (title: string, fields: Partial<CalendarEvent> = {}) =>
  anEvent({
    title,
    all_day: false,
    email_alert_enabled: true,
    start_time: '09:00',
    end_time: '10:00',
    ...fields,
  });

test('a briefing goes out once, at its time, with what its recipient may see', async () => {
  // Three of the seven events drop out for everybody: the quote draft, the deleted one and the one
  // dated 2026-03-11. That leaves four for the boss. The worker gets two, the shared 시공 and the
  // personal 면담 that he attends. The manager has his briefing switched off.
  const page = await openPc({
    role: 'staff',
    users: [
      boss,
      { ...worker, morning_mail_time: '08:40' },
      quiet({ ...USERS.manager, email: 'm@firm.kr' }),
      USERS.viewer,
    ],
    events: [
      anEvent({ title: '<b>시공</b>' }),
      anEvent({ title: '병원', scope: 'personal' }),
      anEvent({ title: '면담', scope: 'personal', attendees: [worker.id] }),
      anEvent({ title: '수금', quote_data: { items: [], files: [], memo: '', isCollectionVoucher: true } }),
      anEvent({ title: '보관견적', payment_status: 'quote_draft' }),
      anEvent({ title: '삭제', is_deleted: true }),
      anEvent({ title: '내일', start_date: '2026-03-11', end_date: '2026-03-11' }),
    ],
  });
  // The boss's briefing is due at 08:30 sharp, so a second earlier nothing may go out.
  await tickAt(page, '08:29:59');
  expect(await subjectsOn(page)).toEqual([]);
  await tickAt(page, '08:30:00');
  expect(await subjectsOn(page)).toEqual([
    `[누브라 AI 비서 오늘의 일정] ${TODAY} (김대표님 브리핑 - 총 4건)`,
  ]);
  await tickAt(page, '08:41:00');
  // An event's title is bold text that ends right where its cell ends, so the bold name in the
  // greeting isn't matched. The tag typed into the first title arrives with its less-than signs
  // escaped, which is why the pattern can run across it.
  const titlesIn = (html: string) => [...html.matchAll(/<b>([^<]*)<\/b><\/td>/g)].map(([, title]) => title);
  expect((await hostOf(page)).sent.map(({ to, html }) => [to, ...titlesIn(html)])).toEqual([
    [boss.email, '&lt;b>시공&lt;/b>', '병원', '면담', '수금'],
    [worker.email, '&lt;b>시공&lt;/b>', '면담'],
  ]);
  expect(await page.textContent('#today-sent-count')).toBe('2건');

  // The boss's briefing isn't the worker's to read.
  const mails = await rowsOn(page, 'emailLogs');
  await run(page, 'openEmailLogPreviewModal', mails.find((mail) => mail.recipient_user_id === boss.id)!.id);
  await page.waitForSelector('#psm-email-preview-modal :text("열람 권한이 없는")');

  // The key outlives its row and a restart; a send by hand gets a key of its own.
  await run(
    page,
    'deleteRowsForGood',
    'cal_email_logs',
    mails.map(({ id }) => id),
  );
  // The deletion must be stored before the reload, or the old rows could come back and hide a lost
  // key.
  await run(page, 'saveStoreLocally', true);
  await page.reload();
  await page.click('#app-root:not([aria-busy]) #btn-send-my-morning-now');
  // Both briefing times have passed and the rows are gone, so a forgotten key would bring a second
  // briefing here. The single row left is the one sent by hand.
  await tickAt(page, '08:45:00');
  await expect.poll(() => statesOn(page)).toEqual(['sent 1']);
  // The plain key was used already, so enqueueAndDispatchEmail added _MANUAL_ and a time stamp to
  // it.
  expect((await rowsOn(page, 'emailLogs'))[0]!.dedupe_key).toMatch(`MORNING_${TODAY}_${worker.id}_MANUAL_`);
});

test('the morning’s mails are told of once, and not over a form', async () => {
  const page = await openPc({ users: [boss, { ...worker, morning_mail_time: '08:40' }] });
  // The open form is what holds the news back until closeModal further down.
  await run(page, 'openEventModal', null, TODAY);
  await tickAt(page, '08:30:00');
  await tickAt(page, '08:41:00');
  await expect.poll(() => statesOn(page)).toEqual(['sent 1', 'sent 1']);
  const told = async () => (await toastsOn(page)).filter((text) => text.includes('메일'));
  expect(await told()).toEqual([]);
  await run(page, 'closeModal', 'event-modal');
  await says(page, '✉️ 오늘의 아침 브리핑 메일을 보냈습니다.');
  // Two briefings went out, but tellOfFirstToday notes the day under their common topic, so the
  // second one adds no message.
  expect(await told()).toHaveLength(1);
});

test('an alert comes once, for those who take part', async () => {
  // An undefined alert_minutes_before still gives an alert 30 minutes ahead, while the empty list
  // of 알림없음 gives none. The last jobs each have one reason to stay silent: all day, done, an
  // excluded date, or a start that has passed.
  const page = await openPc({
    role: 'staff',
    users: [quiet(boss), quiet(worker)],
    events: [
      job('시공', { attendees: [worker.id, boss.id], alert_minutes_before: undefined }),
      job('병원', { scope: 'personal', attendees: [] }),
      job('내일', {
        start_date: '2026-03-11',
        end_date: '2026-03-11',
        start_time: '08:30',
        alert_minutes_before: [1440],
        pc_alert_enabled: false,
      }),
      job('화면만', { email_alert_enabled: false }),
      job('종일', { all_day: true }),
      job('알림없음', { alert_minutes_before: [] }),
      job('끝난 일', { is_done: true }),
      job('쉬는날', { start_date: '2026-03-01', recurrence_type: 'daily', excluded_dates: [TODAY] }),
      job('시작함', { start_time: '08:20' }),
    ],
  });
  // At 08:29:30 the start at 09:00 is 30 minutes and 30 seconds away, which is still too early.
  // One second later 30 minutes and 29 seconds count as 30.
  await tickAt(page, '08:29:30');
  expect(await hostOf(page)).toMatchObject({ sent: [], notices: [] });
  await tickAt(page, '08:29:31');
  await tickAt(page, '08:32:00');
  const { sent, notices } = await hostOf(page);
  // Sorted, since the order of sending isn't what is tested. 병원 is personal and has no attendees,
  // so the worker gets no mail about it, and 1440 minutes read as 하루.
  expect(sent.map(({ to, subject }) => `${to} ${subject}`).sort()).toEqual([
    'boss@firm.kr ⏰ [일정 30분 전 알림] 병원 (09:00)',
    'boss@firm.kr ⏰ [일정 30분 전 알림] 시공 (09:00)',
    'boss@firm.kr ⏰ [일정 하루 전 알림] 내일 (08:30)',
    'worker@firm.kr ⏰ [일정 30분 전 알림] 시공 (09:00)',
  ]);
  expect(sent.find(({ subject }) => subject.includes('내일'))!.html).toMatch(
    /하루 뒤.*2026-03-11 \(08:30 ~ 10:00\)/,
  );
  // Notices are for the worker who is logged in here. 화면만 has its mail switched off and still
  // shows up on the screen.
  expect(notices.map(({ body }) => body).sort()).toEqual(['시공 (09:00 ~ 10:00)', '화면만 (09:00 ~ 10:00)']);

  const postponed = (await rowsOn(page, 'events')).find(({ title }) => title === '화면만');
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...postponed, start_time: '11:00', end_time: '' }]);
  // The start moved from 09:00 to 11:00, so its 30 minutes now begin at 10:30 and the same event
  // is told again. Without an end time the body gives the start alone.
  await tickAt(page, '10:30:00');
  expect((await hostOf(page)).notices.slice(2).map(({ body }) => body)).toEqual(['화면만 (11:00)']);

  const [lock, later] = [
    { enabled: true, hash: 'x' },
    { ...postponed, start_time: '12:00', end_time: '' },
  ];
  await page.evaluate(
    (json) => localStorage.setItem('zodaz_personal_cal_lock_v1', json),
    JSON.stringify(lock),
  );
  await run(page, 'batchUpsertToCloud', 'cal_events', [later]);
  await run(page, 'lockPersonalCalendarNow');
  await page.waitForSelector('#personal-cal-lock-overlay');
  await tickAt(page, '11:30:00');
  // While the personal calendar is locked, the notice gives the time but not the title.
  expect((await hostOf(page)).notices.slice(3).map(({ body }) => body)).toEqual(['12:00']);
  await page.evaluate(() => localStorage.removeItem('zodaz_personal_cal_lock_v1'));
  await page.click('#personal-cal-lock-overlay .btn-primary');

  await run(page, 'switchTab', 'email');
  await page.waitForSelector('#email-logs-tbody :text("비공개 일정 알림")');
  // The alert about 병원 is in the log, but the worker's screen may show only a neutral subject for
  // it.
  expect(await page.textContent('body')).not.toContain('병원');
});

test('a PC that was off tells of the work ahead once, and again when it is postponed', async () => {
  // Both alert times have passed at 08:34: the day before at 08:50, and today at 08:20. One alert
  // covers the two and gives the real 16 minutes that are left.
  const page = await openPc({
    now: at('08:34:00'),
    users: [quiet(boss)],
    events: [job('시공', { start_time: '08:50', alert_minutes_before: [1440, 30] })],
  });
  const told = async () => {
    const { sent, notices } = await hostOf(page);
    return [...notices.map(({ title, body }) => `${title} ${body}`), ...sent.map(({ subject }) => subject)];
  };
  // No tick is run by hand: the scheduler has to begin by itself once the page has opened.
  await expect
    .poll(told)
    .toEqual(['⏰ 일정 16분 전 알림 시공 (08:50 ~ 10:00)', '⏰ [일정 16분 전 알림] 시공 (08:50)']);
  await run(page, 'saveStoreLocally', true);
  await page.reload();
  await page.waitForSelector('#app-root:not([aria-busy])');
  await tickAt(page, '08:36:00');
  // The reload emptied the host's lists, so this shows that nothing was told a second time after
  // the restart.
  expect(await told()).toEqual([]);

  const [event] = await rowsOn(page, 'events');
  // From 08:40 to 11:00 it is 2 hours and 20 minutes. The day-before alert for the new start is
  // past its time, so it goes out at the next tick, and the tick at 08:50 adds nothing.
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...event, start_time: '11:00', end_time: '12:00' }]);
  await tickAt(page, '08:40:00');
  await tickAt(page, '08:50:00');
  expect(await told()).toEqual([
    '⏰ 일정 2시간 20분 전 알림 시공 (11:00 ~ 12:00)',
    '⏰ [일정 2시간 20분 전 알림] 시공 (11:00)',
  ]);
});

test('a refused mail is tried after one and five minutes, and then only by hand', async () => {
  const page = await openPc({ users: [boss] });
  await setHost(page, { answer: { ok: false, error: '535' } });
  // The attempts fall at 08:30, 08:31 and 08:36, and each wait is also checked one second before
  // it ends. After the third the row is closed, so 10:00 changes nothing.
  for (const [time, expected] of [
    ['08:30:00', 'pending 1'],
    ['08:30:59', 'pending 1'],
    ['08:31:00', 'pending 2'],
    ['08:35:59', 'pending 2'],
    ['08:36:00', 'failed 3'],
    ['10:00:00', 'failed 3'],
  ] as const) {
    await tickAt(page, time);
    expect(await statesOn(page), time).toEqual([expected]);
    // Nobody watches the log.
    const isTold = (await toastsOn(page)).some((text) => text.includes('브리핑 메일을 보내지 못했습니다'));
    // The failure is announced only when no attempt is left; a refusal that will be repeated stays
    // quiet.
    expect(isTold, time).toBe(expected === 'failed 3');
  }
  await run(page, 'switchTab', 'email');
  await page.click('#email-logs-tbody :text("재전송")');
  await expect.poll(() => toastsOn(page)).toContain('재전송 실패: 535');
  // The retry starts from 3 - 1 = 2 and counts itself, so the row ends at 3 again and fails at
  // once instead of waiting.
  expect(await statesOn(page)).toEqual(['failed 3']);
  expect(await subjectsOn(page)).toHaveLength(4);

  // Retrying all starts from 0, so this attempt makes the count 1. Attempts would be left, but a
  // mail that may have arrived is not repeated by itself, and 11:00 brings no sixth mail.
  await setHost(page, { answer: { ok: false, error: '시간 초과', maybeSent: true } });
  await page.click('#btn-retry-failed-all');
  await expect.poll(() => statesOn(page)).toEqual(['failed 1']);
  await tickAt(page, '11:00:00');
  expect(await subjectsOn(page)).toHaveLength(5);
});

test('a mail that has waited says what its recipient may read when it goes out', async () => {
  // The worker begins as an administrator, who may read the sum in the title. Saving him later
  // with his staff role takes that right away while his mails wait.
  const page = await openPc({
    users: [quiet(boss), { ...worker, role: 'admin', morning_mail_time: '08:30' }],
    events: [job('간판 시공 330만원', { attendees: [worker.id], amount: 3_300_000 })],
  });
  await setHost(page, { answer: { ok: false, error: '535' } });
  await tickAt(page, '08:30:00');
  const toWorker = async () => (await hostOf(page)).sent.filter(({ to }) => to === worker.email);
  const sums = async () => (await toWorker()).map(({ subject, html }) => /330만/.test(subject + html));
  // One briefing and one alert, both refused, both with the sum in them.
  await expect.poll(sums).toEqual([true, true]);
  await setHost(page, { answer: { ok: true } });
  await run(page, 'batchUpsertToCloud', 'cal_users', [{ ...worker, morning_mail_time: '08:30' }]);
  await tickAt(page, '08:31:00');
  // The first two entries are the refused attempts. Their repeats were worded anew by
  // withPresentWords and no longer hold the sum.
  await expect.poll(sums).toEqual([true, true, false, false]);
  const subjects = (await toWorker()).map(({ subject }) => subject);
  // The alert keeps the 30 minutes of its queued subject, although 29 are left at 08:31.
  expect(subjects.slice(2).join()).toContain('30분 전 알림] 간판 시공');
});

test('a PC takes over what others left, but nothing that is outdated, doubled or being sent', async () => {
  const started = job('시작함', { start_time: '06:30' });
  // This text makes a row due on a PC straight away: 'from a phone' is as young as 'just queued',
  // which has to wait for the copy that queued it.
  const waiting = { last_error: '클라우드 발송 대기중 (PC 데스크톱 앱 실행 시 자동 발송됨)' };
  // The two rows that use this differ in updated_at alone: 06:59:30 counts as still in progress,
  // 06:45 as abandoned.
  const sending = { status: 'sending', attempt_count: 1 } as const;
  const page = await openPc({
    users: [boss, worker],
    events: [started],
    emailLogs: [
      aMail('from a phone', waiting),
      aMail('twin', { ...waiting, dedupe_key: 'KEY_from a phone' }),
      aMail('just queued'),
      aMail('forgotten', { created_at: at('06:50:00') }),
      aMail('being sent', sending),
      aMail('abandoned', { ...sending, updated_at: at('06:45:00') }),
      aMail('yesterday', { ...waiting, target_date: '2026-03-09' }),
      aMail('too late', {
        ...waiting,
        mail_type: 'pre_event_alert',
        event_id: started.id,
        target_date: TODAY,
      }),
      aMail('statement', { mail_type: 'statement_auto', created_at: at('06:00:00') }),
    ],
  });
  // Each poll runs a further tick, because a twin is passed over in the tick that sends its mail
  // and is dropped by a later one.
  const outcome = async () => {
    await run(page, 'runSchedulerTick');
    return Object.fromEntries((await rowsOn(page, 'emailLogs')).map(({ id, status }) => [id, status]));
  };
  // The twin has no entry because its row is gone. The statement stays pending however old it is,
  // since isDueForRetry leaves statements alone.
  await expect.poll(outcome).toEqual({
    'from a phone': 'sent',
    'just queued': 'pending',
    forgotten: 'sent',
    'being sent': 'sending',
    abandoned: 'sent',
    yesterday: 'failed',
    'too late': 'failed',
    statement: 'pending',
  });
  expect((await subjectsOn(page)).sort()).toEqual(['abandoned', 'forgotten', 'from a phone']);
  // What is outdated doesn't wait.
  expect(await page.textContent('#today-retry-count')).toBe('2건');
});

test('a queued mail to an address outside the firm is never sent, also not by hand', async () => {
  const waiting = { created_at: at('06:50:00') };
  // The stored address has a leading space and capitals and still matches, because isForMember
  // trims and lowers both sides. A recipient field with two addresses is compared as a whole, so
  // it equals no member's address, even if one half does.
  const page = await openPc({
    users: [quiet(boss), { ...quiet(worker), email: ' Worker@Firm.kr' }],
    emailLogs: [
      aMail('입금 계좌 변경 안내', { ...waiting, recipient_email: 'client@elsewhere.kr' }),
      aMail('hidden in a list', { ...waiting, recipient_email: `${worker.email}, client@elsewhere.kr` }),
      aMail('오늘 일정', waiting),
    ],
  });
  await tickAt(page, '07:00:00');
  await expect.poll(() => subjectsOn(page)).toEqual(['오늘 일정']);
  // The count stays 0 because send refuses a stranger's address before it counts an attempt.
  await expect.poll(() => statesOn(page)).toEqual(['failed 0', 'failed 0', 'sent 1']);
  await run(page, 'switchTab', 'email');
  await page.click('#btn-retry-failed-all');
  // Retrying by hand goes through the same send, so it meets the same check.
  await says(page, '재전송 실패: 수신 주소가 직원 명단에 없어');
  expect(await subjectsOn(page)).toEqual(['오늘 일정']);
});

test('waiting uses up no attempt: on a phone, with a web hook that refuses, on a PC without an account', async () => {
  // The route reads this variable at each request, so setting it to 202 further down turns the
  // refusing hook into one that accepts.
  let status = 500;
  const posted: unknown[] = [];
  const hooked = await openPage({
    users: [boss],
    storage: { zodaz_smtp_webhook: '/hook' },
    setUp: (context) =>
      context.route('**/hook', (route) => {
        posted.push(route.request().postDataJSON().to);
        return route.fulfill({ status });
      }),
  });
  const pages = [hooked, await openPage({ users: [boss], phone: true }), await openPc({ users: [boss] }, {})];
  for (const page of pages) {
    for (const time of ['08:30:00', '08:30:15', '08:32:00']) await tickAt(page, time);
    // leaveWaiting writes back the count from before the attempt, so even a post that the hook
    // refused leaves 0.
    expect(await statesOn(page)).toEqual(['pending 0']);
  }
  status = 202;
  await tickAt(hooked, '08:40:00');
  expect(await statesOn(hooked)).toEqual(['sent 1']);
  // The posts were made at 08:30:00, 08:32:00 and 08:40:00. At 08:30:15 the row was still in the
  // delay after the first refusal.
  expect(posted).toEqual([boss.email, boss.email, boss.email]);
});

test('one member whose briefing fails stops neither the next nor the alerts', async () => {
  const page = await openPc({ users: [boss, worker], events: [job('시공')] });
  // Wraps the command in the page so that it rejects for the boss alone; every other id goes on to
  // the real one.
  await page.evaluate((brokenId) => {
    type Send = (id: string) => unknown;
    const { sendMorningBriefingForUser } = window as unknown as Record<
      string,
      { wrap(name: string, wrapper: (inner: Send, id: string) => unknown): void }
    >;
    sendMorningBriefingForUser!.wrap('broken', (inner, id) =>
      id === brokenId ? Promise.reject(new Error('bad row')) : inner(id),
    );
  }, boss.id);
  await tickAt(page, '08:30:00');
  expect((await subjectsOn(page)).sort()).toEqual([
    expect.stringContaining('이직원님 브리핑'),
    expect.stringContaining('시공'),
  ]);
  await page.clock.setFixedTime(at('07:00:00'));
  // The error must still be reported, not just swallowed to let the others through.
  expect(takeErrors(page).join()).toContain('bad row');
});

test('the settings card reports what happened to the account and to its test mail', async () => {
  const page = await openPc({}, {});
  const shows = (text: string) => says(page, text);
  await run(page, 'switchTab', 'settings');
  // The spaces are deliberate: the test mail below has to go to the trimmed address.
  await page.fill('#cfg-smtp-user', ' office@firm.kr ');
  await page.click('#btn-test-smtp');
  await shows('앱 비밀번호를 먼저 입력해 주세요.');
  await page.fill('#cfg-smtp-pass', 'abcd efgh');
  await setHost(page, { isDiskFull: true });
  await page.click('#btn-save-smtp');
  await shows('저장하지 못했습니다');
  // A null from saveConfig means that nothing was stored, so the message of success may not appear
  // beside the error.
  expect(await toastsOn(page)).not.toContain('Gmail SMTP 설정이 저장되었습니다.');
  await setHost(page, { isDiskFull: false });
  await page.click('#btn-test-smtp');
  await shows('메일 발송 완료');
  expect((await hostOf(page)).sent).toMatchObject([{ to: 'office@firm.kr' }]);
  // Looks for the second half of the password alone, which finds it whether or not the space was
  // kept. Neither the browser's storage nor the mail log may contain it.
  expect(
    JSON.stringify([await page.context().storageState(), await rowsOn(page, 'emailLogs')]),
  ).not.toContain('efgh');
});

test('the e-mail centre filters and searches; a preview runs no script and follows the finance right', async () => {
  const page = await openPage({
    role: 'staff',
    emailLogs: [
      aMail('briefing', { status: 'failed', body_html: '<p>본문</p><script>document.write("ran")</script>' }),
      aMail('other', { mail_type: 'unknown', status: 'sending', created_at: at('06:59:40') }),
      aMail('statement', { mail_type: 'statement_auto', status: 'failed', created_at: at('06:00:00') }),
    ],
  });
  await run(page, 'switchTab', 'email');
  const listed = () => page.locator('#email-logs-tbody .subject').allTextContents();
  // Newest first: 06:59:40, 06:59:30, 06:00:00.
  await expect.poll(listed).toEqual(['other', 'briefing', 'statement']);
  await page.click('.ec-filter-pill[data-filter=briefing]');
  await expect.poll(listed).toEqual(['other', 'briefing']);
  await page.click('.ec-filter-pill[data-filter=failed]');
  // Two rows have failed, but only KEY_statement contains 'key_st' once both sides are in lower
  // case.
  await page.fill('#email-center-search', ' key_ST ');
  await expect.poll(listed).toEqual(['statement']);
  // The figures count the whole log of three rows, although filter and search leave one in the
  // list.
  expect(await page.locator('[id^=stat-mail-]').allTextContents()).toEqual(['3', '0', '1', '2']);
  // A failed statement offers only its preview, since canRetry excludes statements.
  expect(await page.locator('#email-logs-tbody button').allTextContents()).toEqual(['👁️ 내용']);

  await run(page, 'openEmailLogPreviewModal', 'briefing');
  // Had the script run, its 'ran' would stand in the text too.
  expect(await page.frameLocator('.mail-preview iframe').locator('body').innerText()).toBe('본문');
  expect(await page.getAttribute('.mail-preview iframe', 'sandbox')).toBe('');
  await page.keyboard.press('Escape');
  await page.click('#email-logs-tbody button');
  // A statement's content needs the finance right, so this staff member is asked to unlock it and
  // sees no preview.
  await page.waitForSelector(':text("요청 항목")');
  expect(await page.isVisible('.mail-preview')).toBe(false);
});

test('an administrator’s mail account takes his PIN, and its password goes to no other server', async () => {
  const users = [{ ...USERS.admin, pin_code: '4821' }, { ...USERS.manager, pin_code: '7310' }, USERS.staff];
  // The owner's PC, once a colleague has logged in there.
  const storage = { zodaz_member_role: 'staff', zodaz_finance_lock_mode: 'locked' };
  const page = await openPc({ role: 'staff', users, storage });
  await run(page, 'switchTab', 'settings');
  await page.getByText('관리자 PIN 번호 입력').click();
  // The manager's PIN comes first. The check at the start of the second round shows that it didn't
  // open the card.
  for (const pin of ['7310', '4821']) {
    expect(await page.locator('#cfg-smtp-user, #cfg-smtp-pass, #btn-test-smtp').count()).toBe(0);
    await page.fill('#finance-pin-input', pin);
    await page.press('#finance-pin-input', 'Enter');
  }
  expect(await page.inputValue('#cfg-smtp-pass')).toBe('secret');
  await page.fill('#cfg-smtp-host', 'smtp.thief.example');
  // A changed server empties the password field, so the stored password can't be sent to a host
  // that someone has just typed in.
  expect(await page.inputValue('#cfg-smtp-pass')).toBe('');
  await page.click('#btn-test-smtp');
  await says(page, '앱 비밀번호를 먼저 입력해 주세요.');
  expect((await hostOf(page)).sent).toEqual([]);
});

test('an employee enters an account of his own on his own PC, and none on the owner’s', async () => {
  // The stored member role makes this the employee's own PC. The second page has the same role but
  // lacks that entry, and there the card asks for the administrator's PIN.
  const own = await openPc({ role: 'staff', storage: { zodaz_member_role: 'staff' } }, {});
  await run(own, 'switchTab', 'settings');
  // The second round replaces an account that is already stored, so the employee must still be
  // able to edit it after the first save.
  for (const pass of ['secret', 'newer'])
    for (const [name, text] of Object.entries({ user: 'me@private.kr', pass })) {
      await own.fill(`#cfg-smtp-${name}`, text);
      await own.click('#btn-save-smtp');
      await says(own, 'SMTP 설정이 저장되었습니다');
    }
  const owners = await openPc({ role: 'staff' }, {});
  await run(owners, 'switchTab', 'settings');
  await owners.getByText('관리자 PIN 번호 입력').waitFor();
  expect(await owners.isVisible('#cfg-smtp-user')).toBe(false);
  await run(owners, 'openWorkspaceModal');
  await owners.waitForSelector('#ws-input-passcode');
  expect(await owners.isVisible('#ws-cur-passcode-edit')).toBe(false);
});
