/*
 * Checks the permit register from its date arithmetic up to what a user sees and stores. The first
 * test calls addYears directly. The others open a page with prepared events, work through menus,
 * forms and dialogs, and then read the table, the clipboard or the saved rows. The long test is
 * one sequence: its later counts rely on the rows that earlier steps removed or added, so its
 * steps can't be reordered freely.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { reload } from '../../../test/loading';
import { openPage, rowsOn, run } from '../../../test/page';
import { addYears } from './register';

// A leap day has no counterpart one or three years on and rolls over to 1 March. A day that isn't
// written with four, two and two digits gives an empty string.
test.each([
  ['2024-02-29', 1, '2025-03-01'],
  ['2024-02-29', 3, '2027-03-01'],
  ['2026-03-10', 3, '2029-03-10'],
  ['26.3.10', 1, ''],
])('%s and %i years is %s', (day, years, later) => expect(addYears(day, years)).toBe(later));

/**
 * The cast allows quote data that holds nothing but the mark. The extra fields are spread last, so
 * they win over the ones set here.
 */
const tracked = (title: string, start_date: string, permitAsTrack: string, fields = {}) =>
  anEvent({ title, start_date, quote_data: { permitAsTrack } as never, ...fields });

// The start dates sit on the edges of the rules: permits that ended one and two days ago, one with
// 60 days left and one with 61, and a warranty that ends today.
test('installed signs are listed by what runs out first, with a message for the customer', async () => {
  const page = await openPage({
    events: [
      // Today is 2026-03-10.
      tracked('[시공/설치] 약국 간판', '2023-05-09', 'permit_3y', {
        client_name: '행복약국',
        location: '서울',
      }),
      tracked('카페 간판', '2023-05-10', 'safety_3y', { client_name: '하늘카페' }),
      tracked('치과 돌출', '2023-03-09', 'permit_3y'),
      tracked('마트 옥상', '2023-03-08', 'safety_3y'),
      tracked('서점 채널간판', '2025-03-20', 'permit_3y'),
      tracked('현수막 거치대', '2025-03-10', 'as_1y', { client_name: '한솔문구' }),
      tracked('지운 일', '2025-03-10', 'as_1y', { is_deleted: true }),
      tracked('비밀 작업', '2025-03-10', 'as_1y', {
        scope: 'personal',
        owner_id: 'x',
        owner_name: '다른 직원',
      }),
    ],
    role: 'staff',
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  // Three permits are due: the two that have ended and the one with 60 days left. The warranty
  // that ends today isn't counted. Filtering by the text makes the click wait for the delayed
  // count.
  await page.locator('[data-sb-menu=sign_calc]', { hasText: '만기 3' }).click();
  await page.locator('#scp-permit-badge').click();
  const table = page.locator('#scp-pane-permit .data-table');
  const cells = async (text: string) => table.locator('tr', { hasText: text }).locator('td').allInnerTexts();
  await table.getByText('약국 간판').waitFor();
  // The deleted job and the other person's private job are in the pattern too, so that they would
  // turn up in the order and fail the comparison if they were listed.
  const order = (await table.innerText()).match(
    /마트 옥상|치과 돌출|현수막 거치대|약국 간판|카페 간판|서점 채널간판|지운 일|비밀 작업/g,
  );
  // A row is placed by its permit when it has one. The last sign therefore comes at the end,
  // although its warranty runs out within days.
  expect(order).toEqual([
    ...['마트 옥상', '치과 돌출', '현수막 거치대'],
    ...['약국 간판', '카페 간판', '서점 채널간판'],
  ]);
  expect(await cells('치과')).toContain('🚨 만기경과 D+1\n(2026-03-09)');
  expect(await cells('약국')).toContain('⚠️ 연장임박 D-60\n(2026-05-09)');
  expect(await cells('카페 간판')).toContain('정상 D-61\n(2026-05-10)');
  expect(await cells('현수막')).toEqual(expect.arrayContaining(['보증중 D-0\n(2026-03-10)', '해당없음']));
  expect(await page.locator('#scp-permit-badge').innerText()).toBe('(🚨만기임박 3)');

  await table.locator('tr', { hasText: '약국' }).getByText('안내문 카톡복사').click();
  await page.getByText('📋 고객 안내 카톡 문구가').waitFor();
  const message = await page.evaluate(() => navigator.clipboard.readText());
  // The firm has no profile yet.
  expect(message).toMatch(
    /^안녕하세요, 행복약국 대표님\. 😊\n\n설치해 드렸던 \[약국 간판\].*만기일\(2026-05-09\)/,
  );

  // What has expired isn't announced, a permit that lasts for years isn't either, and free is only what is still free.
  for (const [job, says, saysNot] of [
    ['치과', '만기일(2026-03-09)이 지나', '만기 전'],
    ['마트', '안전점검 시기(2026-03-08)가 지나', '허가'],
    ['서점 채널', '무상 점검 만기일(2026-03-20) 전', '허가'],
    ['카페 간판', '이상 유무 알려주시면 방문 점검을', '무상'],
  ] as const) {
    // The clipboard is emptied first, so that the text found afterwards comes from this click and
    // not from the row before.
    await page.evaluate(() => navigator.clipboard.writeText(''));
    await table.locator('tr', { hasText: job }).getByText('안내문 카톡복사').click();
    const copied = () => page.evaluate(() => navigator.clipboard.readText());
    await expect.poll(copied).toContain(says);
    expect(await copied()).not.toContain(saysNot);
  }

  // Its permit was renewed.
  await table.locator('tr', { hasText: '치과' }).getByTitle('삭제').click();
  await page.click('#app-confirm-ok');
  await expect.poll(() => page.locator('#scp-permit-badge').innerText()).toBe('(🚨만기임박 2)');
  // Removing the row took away the mark, not the job.
  expect((await rowsOn(page, 'events')).map(({ title }) => title)).toContain('치과 돌출');

  await page.fill('#pmt-client', '동네서점');
  await page.fill('#pmt-title', '나무 간판');
  await page.locator('#scp-pane-permit').getByRole('button', { name: '등록', exact: true }).click();
  await table.getByText('동네서점').waitFor();
  // No date was filled in, so the sign counts from today. Three years with one leap day among them
  // are 3 × 365 + 1 = 1096 days.
  expect(await cells('동네서점')).toContain('정상 D-1096\n(2029-03-10)');
  // After a reload the row can only come from storage, which shows that the entry was saved and
  // not just displayed.
  await reload(page);
  await run(page, 'openSignCalcPermitModal', 'permit');
  await table.locator('tr', { hasText: '동네서점' }).getByTitle('삭제').click();
  await page.click('#app-confirm-ok');
  await expect.poll(() => table.getByText('동네서점').count()).toBe(0);
});

test('a mark is saved with its job, and taken off again', async () => {
  const job = anEvent({ title: '간판 시공' });
  const page = await openPage({ events: [job] });
  // The second round starts from the mark that the first one saved, and expects it to be gone
  // rather than stored as an empty string.
  for (const [choice, stored] of [
    ['permit_3y', 'permit_3y'],
    ['', undefined],
  ] as const) {
    await run(page, 'openEventModal', job.id);
    await page.click('#evt-permit-fold > summary');
    await page.selectOption('#evt-permit-as-track', choice);
    await page.click('#btn-save-event');
    // The quote data as a whole may be missing once the mark is off, hence the optional access.
    await expect
      .poll(async () => (await rowsOn(page, 'events'))[0]!.quote_data)
      .toSatisfy((quote: { permitAsTrack?: string } | undefined) => quote?.permitAsTrack === stored);
    expect((await rowsOn(page, 'events'))[0]!._pendingSync).toBeDefined();
  }
});
