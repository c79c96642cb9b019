/** The firm as an employee sees it: on no screen any of its money, wherever the owner has typed it. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { EmailLog } from '../src/core/types';
import { formatAmount } from '../src/core/values/money';
import { DEMO_NOW, demoFirm } from './demo-firm';
import { anEvent } from './fixtures';
import { openPage, rowsOn, run, says } from './page';
import { openScreen, PHONE_SCREENS, SCREENS } from './screens';

/**
 * Each sum sits in a free text of its own: 357만 in titles, 127만 in descriptions, 83만 in subtasks
 * and 641만 in client memos. As no two are alike, a leaked one tells which field it came from.
 */
const TYPED = ['357만', '127만', '83만', '641만'];
/**
 * Keys into both SCREENS and PHONE_SCREENS. A name listed here must show the supplier 라임아울렛 on its
 * screen, or the test fails there.
 */
const SHOWING_JOBS =
  'month briefing job route client photos photo-cards proof calculators assistant agenda mails two-weeks day'.split(
    ' ',
  );

/**
 * Spreads sums over texts where no amount field marks them as money, so hiding the amounts alone
 * isn't enough to pass. The rows' own fields, such as the booked amounts, stay as the demo firm
 * has them.
 */
function firmWithTypedSums() {
  const firm = demoFirm();
  const events = firm.events.map((event) => ({
    ...event,
    title: `${event.title} 357만원`,
    description: `${event.description ?? ''}\n잔금 127만 받기`,
    subtasks: [{ text: '선금 83만원 확인', done: false }],
  }));
  const clients = firm.clients.map((client) => ({ ...client, memo: '외상 한도 641만원, 단골' }));
  // Built from the changed events, so each subject repeats the 357만원 of its title. The supplier's
  // name is added by hand, since the test looks for it on each screen.
  const emailLogs: EmailLog[] = events.slice(0, 3).map(({ id, title, start_date }) => ({
    id: `mail-${id}`,
    mail_type: 'pre_event_alert',
    event_id: id,
    recipient_user_id: firm.users[0]!.id,
    subject: `⏰ [일정 30분 전 알림] ${title} 라임아울렛`,
    target_date: start_date,
    status: 'sent',
    created_at: `${start_date}T00:00:00.000Z`,
  }));
  return { ...firm, events, clients, emailLogs };
}

/** Texts, fields and tooltips of all that is in sight, also in papers. */
const textsOn = (page: Page) =>
  page.evaluate(() => {
    const texts = new Set<string>();
    const read = (root: Document) => {
      for (const element of root.querySelectorAll<HTMLInputElement>('body *')) {
        // By default this leaves out what has no box, such as display: none, but still counts what
        // is merely transparent or has visibility: hidden.
        if (!element.checkVisibility()) continue;
        // Reads only the element's own text nodes. Its whole textContent would bring in hidden
        // descendants through a visible parent.
        for (const node of element.childNodes)
          if (node.nodeType === Node.TEXT_NODE) texts.add(node.textContent!);
        // What is typed into a field is in no text node. The type check is needed because the cast
        // is loose: many elements have no value, and that of a list item is a number.
        for (const text of [element.value, element.title]) if (typeof text === 'string') texts.add(text);
        const frame = element as unknown as HTMLIFrameElement;
        if (frame.contentDocument) read(frame.contentDocument);
      }
    };
    read(document);
    return [...texts];
  });

test.each([
  ['window', SCREENS],
  ['phone', PHONE_SCREENS],
])('an employee’s %s shows no sums', async (device, screens) => {
  const firm = firmWithTypedSums();
  // Jobs with an amount of 0 or none add nothing, as a formatted zero could turn up in harmless
  // texts.
  const booked = firm.events.flatMap(({ amount }) => (amount ? formatAmount(amount) : []));
  const sums = [...TYPED, ...booked];
  const page = await openPage({ ...firm, role: 'staff', now: DEMO_NOW, phone: device === 'phone' });
  const seen: Record<string, string[]> = {};
  for (const name of SHOWING_JOBS) {
    const steps = screens[name];
    if (!steps) continue;
    await openScreen(page, steps);
    // The frame callback runs before the browser paints, so the timer set inside it lets that
    // frame finish first.
    await page.evaluate(() => new Promise((painted) => requestAnimationFrame(() => setTimeout(painted))));
    const texts = await textsOn(page);
    // An empty or failed screen would show no sums either, and pass.
    expect(texts.join()).toContain('라임아울렛');
    const found = texts.filter((text) => sums.some((sum) => text.includes(sum)));
    // Gathered instead of failing at once, so one run names each leaking screen with its texts.
    if (found.length) seen[name] = found;
    await page.keyboard.press('Escape');
  }
  expect(seen).toEqual({});
});

test('whom the owner’s private events name, an employee finds in no list', async () => {
  const owner = await openPage();
  await run(owner, 'openEventModal');
  await owner.selectOption('#evt-scope', 'personal');
  await owner.fill('#evt-title', '검진');
  await owner.fill('#evt-client', '미소병원');
  await owner.fill('#evt-phone', '010-9999-0000');
  await run(owner, 'saveEventFromModal');
  await says(owner, '일정이 등록되었습니다');
  // Saving the private event made no client row, so the name and number reach the employee's page
  // through the event alone.
  expect(await rowsOn(owner, 'clients')).toEqual([]);

  const page = await openPage({ events: await rowsOn(owner, 'events'), role: 'staff' });
  await run(page, 'openClientHistoryModal');
  await page.click('#ai-secretary-fab');
  await page.fill('#ais-input', '미소병원 연락처');
  await page.press('#ais-input', 'Enter');
  // Waits for the third message in the chat. Looking earlier could pass just because the answer
  // wasn't there yet.
  await page.locator('.ais-msg').nth(2).waitFor();
  expect(await page.innerText('body')).not.toContain('010-9999');
  expect(await page.locator('option', { hasText: '미소병원' }).count()).toBe(0);
});

test('an employee’s edit leaves the owner’s price in the title', async () => {
  const event = anEvent({ id: 'job', title: '간판 교체 350만원' });
  const page = await openPage({ events: [event], role: 'staff' });
  await run(page, 'openEventModal', 'job');
  // Only the figure is masked: 350만원 becomes ***원. On saving, the stars have to turn back into
  // 350만 while the employee's addition stays.
  expect(await page.inputValue('#evt-title')).toBe('간판 교체 ***원');
  await page.fill('#evt-title', '간판 교체 ***원 (후문 진입)');
  await run(page, 'saveEventFromModal');
  await says(page, '일정이 수정되었습니다');
  expect((await rowsOn(page, 'events'))[0]!.title).toBe('간판 교체 350만원 (후문 진입)');
});
