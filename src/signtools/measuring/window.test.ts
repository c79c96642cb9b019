/*
 * Drives the measuring workspace in a browser page, from a job's photo to the quote, proof or job
 * that takes the sizes. Gestures and clicks go into the editor's iframe, while results are read
 * from the bridge on the page's window, from toasts and from the stored event rows. Many tests
 * share one path: open the workspace, let loadFrontView draw a single sign on a sample photo, send
 * it on and check what arrived. Others hold back a photo or a stylesheet, paste files, or reload
 * the page, to pin down what happens when things come late or are cut short. Whatever fades or
 * fires once is listened for before the step that causes it.
 */
import fs from 'node:fs';
import type { FrameLocator, Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { followEncoding, reload } from '../../../test/loading';
import { openPage, rowsOn, run, says, toastsOn } from '../../../test/page';
import { pickJob } from '../../../test/pick-job';
import {
  DOOR,
  dragFinger,
  dragMouse,
  onScreen,
  PLATE,
  p,
  SHOP_FRONT,
  SIGN,
  TRIANGLE,
} from '../../../test/shop-front';
import type { QuoteItem } from '../../core/types';
import type { MesuroBridge, MesuroSummary } from './bridge';
import type { Point } from './model/geometry';

/**
 * Asks the bridge inside the page, so the result is a copy of that moment. Call it again, or poll
 * it, after each change.
 */
const summary = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { getMesuroBridge: () => { getSummary: () => MesuroSummary } })
      .getMesuroBridge()
      .getSummary(),
  );
/** The editor's notices fade soon. Returns how to wait for one that is shown from now on. */
async function followNotices(editor: FrameLocator) {
  // The handle keeps the array in the page, where the observer goes on filling it after this call
  // has returned.
  const notices = await editor.locator('.mesuro-notice').evaluateHandle((notice) => {
    const shown: (string | null)[] = [];
    const note = () => shown.push(notice.textContent);
    // A notice can change by a new child or by new text in the same node, so both are watched.
    // Texts shown before this point are not recorded: call followNotices before the step that
    // causes the notice.
    new MutationObserver(note).observe(notice, { childList: true, characterData: true, subtree: true });
    return shown;
  });
  // Each poll copies the array anew and searches all texts so far, so a notice that has already
  // faded or been replaced is still found.
  return async (text: string) =>
    expect.poll(async () => (await notices.jsonValue()).join('\n')).toContain(text);
}
/**
 * Pairs of width and height in millimetres, in the order of the summary's items.
 */
const sizesOf = async (page: Page) =>
  (await summary(page)).items.map(({ widthMm, heightMm }) => [widthMm, heightMm]);

/**
 * Compares by position, so both lists need the same order. The share is a relative tolerance: with
 * 0.06, a known 4000 mm passes from just above 3760 to just below 4240.
 */
const expectSizes = (measured: number[][], known: number[][], share: number) => {
  expect(measured).toHaveLength(known.length);
  for (const [i, [width, height]] of known.entries()) {
    expect(Math.abs(measured[i]![0]! / width! - 1)).toBeLessThan(share);
    expect(Math.abs(measured[i]![1]! / height! - 1)).toBeLessThan(share);
  }
};

// Runs twice, with mouse and with touch. The phone layout also moves some commands into menus,
// which the two `if (phone)` steps open first.
test.each([false, true])(
  'a slanted shop front is measured and goes into the job and a quote (phone: %s)',
  async (phone) => {
    const event = anEvent({
      id: 'job',
      title: '전면간판 교체',
      client_name: '하늘카페',
      image_data: SHOP_FRONT,
    });
    const page = await openPage({ phone, events: [event] });
    await run(page, 'openEventModal', 'job');
    await page.click('text=📐실측');
    const editor = page.frameLocator('#mesuro-iframe');
    const drag = phone ? dragFinger : dragMouse;
    const tap = ({ x, y }: Point) => (phone ? page.touchscreen.tap(x, y) : page.mouse.click(x, y));

    await editor.getByText('4점 기준점 측정').click();
    await editor.getByText('4점 직접 찍기').click();
    await editor.locator('.mesuro-canvas').scrollIntoViewIfNeeded();
    // These are points of the screen, so they are taken after the scroll. Scrolling later would
    // make them stale, and they are asked for again before the next shapes.
    const [a, b, c, d] = await onScreen(editor, DOOR);
    // The corners are tapped out of order on purpose: the measured sizes must not depend on which
    // corner comes first.
    for (const corner of [c, a, d, b]) await tap(corner!);
    // The door is the reference: its preset gives the four corners a real size of 1000 by 2100 mm,
    // from which the other sizes follow.
    await editor.getByText('🪟유리문/창 1000×2100').click();
    await editor.getByText('4점 원근 보정됨').waitFor();

    await editor.locator('.mesuro-canvas').scrollIntoViewIfNeeded();
    // Corners 0 and 2 lie opposite each other, so one drag along the diagonal draws the whole
    // rectangle.
    for (const sign of [SIGN, PLATE]) await drag(page, await onScreen(editor, [sign[0]!, sign[2]!]));
    await editor.getByText('⬠ 다각형').click();
    for (const vertex of await onScreen(editor, TRIANGLE)) await tap(vertex);
    await editor.getByText('완료', { exact: true }).click();
    // In the order of drawing: the sign, the plate, the triangle. A polygon is checked by its
    // overall width and height.
    const known = [
      [4000, 900],
      [600, 1200],
      [2000, 2000],
    ];
    const measured = await sizesOf(page);
    // The whole photo is in view, so a pixel of the screen is some 15 mm.
    expectSizes(measured, known, 0.06);

    if (phone) await editor.getByText('사진 편집').click();
    await editor.getByText('✨ 정면 이미지로 만들기').click();
    await editor.getByText('스케일 보정됨').waitFor();
    // Checked against the sizes measured before, not the known ones: straightening must keep them
    // within 0.2 percent, which is 8 mm on 4000 mm.
    expectSizes(await sizesOf(page), measured, 0.002);
    // The straightened photo knows no better.
    expect((await summary(page)).advisorBadge).toContain('까지 다를 수 있습니다');

    await editor.getByText('작업 ▾').click();
    // The wait begins before the click, since a download that starts earlier than the wait would
    // be missed. The file chooser below is handled the same way.
    const download = page.waitForEvent('download');
    await editor.getByText('💾 프로젝트 저장').click();
    const project = await (await download).path();
    // The counter stands at 3 after three shapes. The project is saved here, so that the cleared
    // editor can be filled from the file alone.
    expect(JSON.parse(fs.readFileSync(project, 'utf8'))).toMatchObject({
      app: 'MESURO_PRO',
      mode: 'two',
      shapeSeq: 3,
    });
    await editor.getByText('작업 ▾').click();
    await editor.getByText('초기화').click();
    await editor.getByText('02 · 전체 작업 비우기').click();
    // Proves that the editor is empty, or else the sizes found after loading could be left over
    // from before.
    expect(await summary(page)).toMatchObject({ hasImage: false, items: [] });
    await editor.getByText('작업 ▾').click();
    const chooser = page.waitForEvent('filechooser');
    await editor.getByText('📂 열기').click();
    // Listening starts before the file is handed over, because the notice may come at once.
    const tells = await followNotices(editor);
    await (await chooser).setFiles(project);
    await tells('📂 프로젝트 파일을 불러왔습니다!');
    expectSizes(await sizesOf(page), measured, 0.002);
    // Being in the page is enough here; the hint need not be visible in both layouts.
    await page.locator('#zrw-live-advisor', { hasText: '실측 3건 완료' }).waitFor({ state: 'attached' });

    // On a phone HandOvers puts the save command into this menu instead of showing it as a button.
    if (phone) await page.getByText('보내기 ▾').click();
    await page.getByText('📅 일정에 실측저장').click();
    await expect
      .poll(() => toastsOn(page))
      .toContainEqual(expect.stringContaining('[하늘카페] 일정에 치수선 사진과'));
    const [job] = await rowsOn(page, 'events');
    // The photo that the job had stays, and the one with the dimension lines joins it.
    expect(JSON.parse(job!.image_data!)).toHaveLength(2);
    expect(job!.description).toMatch(/^\[📐 사진 실측 치수 기록 \(2026-\d\d-\d\d\)\]\n사각간판 1: /);

    // The form that the photo came from waits behind the workspace, and must not save over the new one.
    const waiting = () => (window as unknown as { pendingEventImages: string[] }).pendingEventImages.length;
    expect(await page.evaluate(waiting)).toBe(2);

    await page.getByText('🧾 실측치수 → 견적작성').click();
    await page.locator('#quote-statement-manager-modal').getByText('🧾', { exact: false }).first().waitFor();
    const rows = await page.evaluate(() => (window as unknown as { qsmItems: QuoteItem[] }).qsmItems);
    // A measured row has a quantity of 1 and an empty price, which is left to the user. Rectangles
    // and polygons share one count, so the polygon after two rectangles is number 3.
    expect(rows.map(({ name, qty, unitPrice }) => [name, qty, unitPrice])).toEqual([
      ['사각간판 1', 1, ''],
      ['사각간판 2', 1, ''],
      ['다각형 3', 1, ''],
    ]);
  },
);

/**
 * Leaves the editor with a corrected sample photo and exactly one sign on it, named 사각간판 1 in an
 * editor that was empty. The drag covers a fifth of the canvas: on one 1000 pixels wide it runs
 * from 400 to 600, and from 60 to 110 down. The workspace must be open already.
 */
const loadFrontView = async (page: Page) => {
  const editor = page.frameLocator('#mesuro-iframe');
  await editor.getByText('원근 샘플 사진 테스트').click();
  await editor.getByText('01 · 측면 원근 상가').click();
  await editor.getByText('4점 원근 보정됨').waitFor();
  const stage = (await editor.locator('.mesuro-canvas').boundingBox())!;
  await dragMouse(page, [
    p(stage.x + 0.4 * stage.width, stage.y + 60),
    p(stage.x + 0.6 * stage.width, stage.y + 110),
  ]);
  return editor;
};

test('without a job, the sizes start a new event', async () => {
  const page = await openPage();
  await run(page, 'openMesuroWorkspaceModal');
  await page.getByText('📅 일정에 실측저장').click();
  // The list is compared as a whole: the refusal is the only toast, and nothing was saved.
  expect(await toastsOn(page)).toEqual(['먼저 실측할 현장 사진을 불러와 주세요!']);
  await loadFrontView(page);
  await page.getByText('📅 일정에 실측저장').click();
  // The form is filled some time after the click, so its title is polled. It carries the name of
  // the sign and its size.
  await expect
    .poll(() => page.inputValue('#evt-title'))
    .toMatch(/^\[실측\/견적\] 사각간판 1 \([\d,]+×[\d,]+mm\)$/);
  await page.getByText('📷 첨부 이미지 1장').waitFor();
  expect(await page.isVisible('#mesuro-modal')).toBe(false);
});

test('a quote that is being written keeps its priced rows, however often the sizes are sent', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal');
  // Puts a priced row straight into the open studio's list, as if the user had typed it.
  await page.evaluate(() =>
    Object.assign(window, { qsmItems: [{ name: '스카이차', spec: '1일', qty: 1, unitPrice: 550_000 }] }),
  );
  await run(page, 'openMesuroWorkspaceModal');
  const editor = await loadFrontView(page);
  // The second sending must find the row of the first and replace it. Appending would give 사각간판 1
  // twice.
  for (let i = 0; i < 2; i++) await run(page, 'sendMesuroToQuoteStudio');
  const names = async () => {
    const rows = await page.evaluate(() => (window as unknown as { qsmItems: QuoteItem[] }).qsmItems);
    return rows.map(({ name }) => name);
  };
  expect(await names()).toEqual(['스카이차', '사각간판 1']);

  await run(page, 'openMesuroWorkspaceModal');
  await editor.getByLabel('명칭').fill('정면 간판');
  await run(page, 'sendMesuroToQuoteStudio');
  // The renamed sign takes the place of its old row, so the row is not recognised by its name.
  expect(await names()).toEqual(['스카이차', '정면 간판']);
  expect(await page.inputValue('#qsm-memo')).toMatch(/^\[실측 규격\]\n정면 간판: .*㎡\)$/);
});

test('a job that is open in the studio takes the sizes into its own quote', async () => {
  // The second row has a name and nothing else. It must survive too, though it has no price.
  const quote_data = {
    items: [{ name: '스카이차', spec: '1일', qty: 1, unitPrice: 550_000 }, { name: '도면' }],
  };
  const job = anEvent({
    id: 'job',
    title: '간판 실측',
    client_name: '하늘카페',
    quote_data: quote_data as never,
  });
  const page = await openPage({ events: [job] });
  await run(page, 'openQuoteStatementManagerModal', '', 'job');
  // The job has no photo, so it is linked on its own, and the sample photo that is loaded next is
  // measured for it.
  await run(page, 'onMesuroEventPhotoSelected', 'job::none');
  await run(page, 'openMesuroWorkspaceModal');
  await loadFrontView(page);
  for (let i = 0; i < 2; i++) await run(page, 'sendMesuroToQuoteStudio');
  await run(page, 'saveQsmStudioToCalendar');
  const [saved, ...others] = await rowsOn(page, 'events');
  // The sizes went into the job's own quote: no second event came into being.
  expect(others).toEqual([]);
  const { items } = saved!.quote_data as { items: readonly QuoteItem[] };
  expect(items.map(({ name }) => name)).toEqual(['스카이차', '도면', '사각간판 1']);
});

test('signs on two photos of a job are two rows of its quote, also when one is measured again', async () => {
  // One colour is changed, so that the two photos differ as data and can be told apart.
  const image_data = JSON.stringify([SHOP_FRONT, SHOP_FRONT.replace('%23334155', '%23445566')]);
  const job = anEvent({ id: 'job', title: '간판 실측', client_name: '하늘카페', image_data });
  const page = await openPage({ events: [job] });
  // Measures one sign on the given photo and returns its size text. The first drag spans 0.3 to
  // 0.7 of the canvas and sets the scale; the second, 60 pixels taller, draws the sign. Other
  // shares give other widths: 0.7 covers 0.4 of the canvas, 0.65 covers 0.35 and 0.6 covers 0.3.
  const measure = async (share: number, imgIdx = 0) => {
    await run(page, 'openMesuroWorkspaceModal', { eventId: 'job', imgIdx });
    const editor = page.frameLocator('#mesuro-iframe');
    // Each photo has to start without a scale, or the first drag would draw a sign instead of the
    // reference.
    await editor.getByText('기준 미설정').waitFor();
    const { x, y, width } = (await editor.locator('.mesuro-canvas').boundingBox())!;
    const across = (to: number, down = 0) =>
      dragMouse(page, [p(x + 0.3 * width, y + 200), p(x + to * width, y + 200 + down)]);
    await across(0.7);
    // Accepts the length that the question offers; the test compares size texts with each other,
    // not with a real size.
    await editor.getByText('기준점 적용').click();
    await editor.getByText('스케일 보정됨').waitFor();
    await across(share, 60);
    const { specText } = (await summary(page)).items[0]!;
    await run(page, 'sendMesuroToQuoteStudio');
    return specText;
  };
  await measure(0.7);
  const other = await measure(0.65, 1);
  // Prices the row of the first photo. The price must still be there after that photo is measured
  // again.
  await page.locator('.qsm-inp-price').first().fill('1800000');
  await run(page, 'saveQsmStudioToCalendar');
  // The first photo again, with a narrower sign than before. Its size text has to replace the old
  // one in the same row.
  const spec = await measure(0.6);
  await run(page, 'saveQsmStudioToCalendar');
  const [saved] = await rowsOn(page, 'events');
  const { items } = saved!.quote_data as { items: readonly QuoteItem[] };
  // An array has to match in length too, so a third row would fail here.
  expect(items).toMatchObject([
    { name: '사각간판 1', spec, unitPrice: 1_800_000 },
    { name: '사각간판 1', spec: other },
  ]);
});

test('what was measured for a job goes on into its proof and its quote, not the customer’s before it', async () => {
  const before = anEvent({ id: 'before', title: '앞 일정', client_name: '금강건설', image_data: SHOP_FRONT });
  const job = anEvent({ id: 'job', title: '카페 간판', client_name: '하늘카페' });
  const page = await openPage({ events: [before, job] });
  await run(page, 'openDesignProofStudioModal', 'before');
  // The studio really holds the other customer now, otherwise the change checked below would prove
  // nothing.
  expect(await page.inputValue('#dps-client')).toBe('금강건설');
  await run(page, 'onMesuroEventPhotoSelected', 'job::none');
  await run(page, 'openMesuroWorkspaceModal');
  await loadFrontView(page);
  const { specText } = (await summary(page)).items[0]!;
  await run(page, 'sendMesuroToProofStudio');
  expect(await page.inputValue('#dps-client')).toBe('하늘카페');
  // The list of all size fields is compared, so a card left over from the job before would show up
  // as a second entry.
  const specs = page.getByLabel('규격', { exact: true });
  expect(
    await specs.evaluateAll((inputs) => inputs.map((input) => (input as HTMLInputElement).value)),
  ).toEqual([specText]);

  await run(page, 'sendMesuroToQuoteStudio');
  await run(page, 'saveQsmStudioToCalendar');
  const events = await rowsOn(page, 'events');
  expect(events).toHaveLength(2);
  // Looked up by its id, since the order of the rows is not what is tested.
  const { items } = events.find(({ id }) => id === 'job')!.quote_data as { items: readonly QuoteItem[] };
  expect(items.map(({ spec }) => spec)).toEqual([specText]);
});

test('sizes take the place of a quote that was changed and not saved only when the user agrees', async () => {
  const quote_data = { items: [{ name: '간판', spec: '1식', qty: 1, unitPrice: 7_770_000 }] };
  const job = anEvent({ id: 'job', client_name: '하늘카페', quote_data: quote_data as never });
  const page = await openPage({ events: [job] });
  await run(page, 'openQuoteStatementManagerModal', '', 'job');
  // This edit is not saved, which is what makes the command ask before it replaces the quote.
  await page.fill('.qsm-inp-price', '8880000');
  await run(page, 'openMesuroWorkspaceModal');
  await loadFrontView(page);
  // Not awaited yet: the command ends only after the question is answered, so waiting here would
  // block the click that answers it.
  const sent = run(page, 'sendMesuroToQuoteStudio');
  await page.click('#app-confirm-cancel');
  await sent;
  // After a refusal nothing is lost on either side: the sign stays measured, the workspace stays
  // open, and the typed price is still in the quote.
  expect((await summary(page)).items).toHaveLength(1);
  expect(await page.isVisible('#mesuro-modal')).toBe(true);
  await run(page, 'openQuoteStatementManagerModal');
  expect(await page.inputValue('.qsm-inp-price')).toBe('8,880,000');
});

test('shapes without a scale go into no quote or job before their reference is set', async () => {
  const page = await openPage();
  await run(page, 'openMesuroWorkspaceModal');
  const editor = await loadFrontView(page);
  // The sign was drawn with the four-point reference. In this mode it has no scale until a line is
  // set.
  await editor.getByText('2점 기준선 측정').click();
  for (const command of ['sendMesuroToQuoteStudio', 'saveMesuroToCalendarEvent']) {
    await run(page, command);
    // Toasts pile up over the loop, so the last one is read. The command is passed along to name
    // the failing case.
    expect((await toastsOn(page)).at(-1), command).toContain('기준선이나 4점 기준을 먼저 맞춰 주세요');
    expect(await page.isVisible('#mesuro-modal'), command).toBe(true);
  }
});

test('Escape ends the question for a length, or a dialog, and not the whole window', async () => {
  const page = await openPage({ events: [anEvent({ id: 'job', image_data: SHOP_FRONT })] });
  await run(page, 'openMesuroWorkspaceModal', 'job');
  const editor = page.frameLocator('#mesuro-iframe');
  await editor.locator('.mesuro-canvas').scrollIntoViewIfNeeded();
  // On a photo without a scale this drag draws a reference line, and the editor asks for its
  // length.
  await dragMouse(page, await onScreen(editor, [SIGN[0]!, SIGN[2]!]));
  for (const question of [editor.getByText('기준점 적용'), editor.locator('dialog')]) {
    await question.waitFor();
    await page.keyboard.press('Escape');
    await question.waitFor({ state: 'detached' });
    // Opens the dialog that the second round closes. In the last round, the click shows that the
    // window is still open and usable.
    await editor.getByRole('button', { name: '내보내기' }).click();
  }
});

test('a measured photo does not follow into another workspace', async () => {
  const page = await openPage();
  await run(page, 'openMesuroWorkspaceModal');
  await loadFrontView(page);
  await run(page, 'applyWorkspaceSwitch', 'other-firm', '다른 회사', '', '김대표');
  await run(page, 'openMesuroWorkspaceModal');
  // Opening the workspace again must show an empty editor, though the same page was never
  // reloaded.
  expect(await summary(page)).toMatchObject({ hasImage: false, items: [] });
});

test('a measurement outlives a page that a phone ends in the background', async () => {
  const page = await openPage();
  await run(page, 'openMesuroWorkspaceModal');
  await loadFrontView(page);
  // Collects the items and the pixel size of the exported photo, so that both can be compared
  // before and after a reload.
  const work = () =>
    page.evaluate(async () => {
      const { exportPayload, getSummary } = (
        window as unknown as { getMesuroBridge: () => MesuroBridge }
      ).getMesuroBridge();
      const payload = exportPayload(300);
      const photo = Object.assign(new Image(), { src: payload.ok ? payload.jpgDataUrl : '' });
      // Width and height are known only once the picture is decoded. A failed decoding rejects and
      // ends the test.
      await photo.decode();
      return { items: getSummary().items, size: [photo.width, photo.height] };
    });
  const measured = await work();
  await reload(page);
  const editor = page.frameLocator('#mesuro-iframe');
  // Nothing opens the workspace after the reload: it has to come back by itself, with its scale.
  await editor.getByText('4점 원근 보정됨').waitFor();
  expect(await work()).toEqual(measured);

  // Its photo can still be worked on, and is then another one.
  const isEncoded = await followEncoding(page);
  await editor.getByText('✨ 정면 이미지로 만들기').click();
  await editor.getByText('스케일 보정됨').waitFor();
  const straightened = await work();
  // The straightened photo has another size, so the comparison after the next reload cannot pass
  // with the old photo.
  expect(straightened.size).not.toEqual(measured.size);
  // The new photo is encoded after it is shown. Reloading earlier could end the page before that
  // work is done.
  await isEncoded();
  await reload(page);
  await editor.getByText('스케일 보정됨').waitFor();
  expect(await work()).toEqual(straightened);
});

test('another photo takes the place of measured shapes only when the user agrees', async () => {
  const job = anEvent({ id: 'job', title: '지난 일정', image_data: SHOP_FRONT });
  const page = await openPage({ events: [job] });
  await run(page, 'openMesuroWorkspaceModal');
  await loadFrontView(page);
  await pickJob(page, '#zrw-event-photo-select', '지난');
  // Links the job but keeps the sample photo and its sign, instead of loading the photo of the
  // job.
  await page.getByText('지금 실측 유지').click();
  await says(page, '📌 [지난 일정] 일정이 연결되었습니다.');
  expect((await summary(page)).items).toHaveLength(1);

  await run(page, 'saveMesuroToCalendarEvent');
  // The job's own photo and the measured one. The second is the one picked next as #2.
  expect(JSON.parse((await rowsOn(page, 'events'))[0]!.image_data!)).toHaveLength(2);
  // What has been saved may go.
  await page.fill('#zrw-event-photo-select', '지난');
  await page.getByRole('option', { name: '#2' }).click();
  // The shapes are gone without a question being answered, because they had been saved.
  await expect.poll(async () => (await summary(page)).items).toEqual([]);
});

test('a form that is being filled survives the measuring of its photo, and takes the sizes', async () => {
  const other = anEvent({ id: 'other', title: '지난 일정', image_data: SHOP_FRONT });
  const page = await openPage({ events: [other] });
  // Leaves a link to another job behind. The new form must not inherit it, which the last check of
  // this test confirms.
  await run(page, 'openMesuroWorkspaceModal', 'other');
  await run(page, 'closeMesuroWorkspaceModal');
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '방금 적은 일정');
  // Gives the unsaved form a photo without going through a file dialog.
  await page.evaluate((photo) => Object.assign(window, { pendingEventImages: [photo] }), SHOP_FRONT);
  await page.click('text=📐실측');
  await page.frameLocator('#mesuro-iframe').getByText('기준 미설정').waitFor();
  await page.getByText('달력으로 ✕').click();
  expect(await page.inputValue('#evt-title')).toBe('방금 적은 일정');

  // Measured again from the same form, this time to save. The sizes go into the form and not into
  // a stored event.
  await page.click('text=📐실측');
  await expect.poll(async () => (await summary(page)).hasImage).toBe(true);
  await page.getByText('📅 일정에 실측저장').click();
  await page.getByText('📷 첨부 이미지 2장').waitFor();
  expect(await page.inputValue('#evt-title')).toBe('방금 적은 일정');
  expect(await page.inputValue('#evt-desc')).toContain('[📐 현장 실측 보정 사진 첨부');
  expect((await rowsOn(page, 'events'))[0]!.description ?? '').toBe('');
});

/**
 * Sends a paste event with an SVG file to the element. It is built in the element's own frame and
 * bubbles, so listeners further up receive it.
 */
const pasteAt = (element: Locator, content: string) =>
  element.evaluate((target, content) => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([content], 'shop.svg', { type: 'image/svg+xml' }));
    target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, content);
/**
 * The bare SVG text: everything after the first comma of the data URL, percent-decoded.
 * `data:image/svg+xml,%3Csvg` would give `<svg`.
 */
const PHOTO = decodeURIComponent(SHOP_FRONT.slice(SHOP_FRONT.indexOf(',') + 1));

test('a photo can be pasted as soon as the workspace is open; a damaged one changes nothing', async () => {
  const page = await openPage();
  await run(page, 'openMesuroWorkspaceModal');
  const editor = page.frameLocator('#mesuro-iframe');
  await editor.getByText('현장 사진에서 실제 규격을 측정하세요').waitFor();
  // A real paste goes to where the focus is, so the editor's frame must have it right after
  // opening.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('mesuro-iframe');
  const tells = await followNotices(editor);
  await pasteAt(editor.locator('body'), PHOTO);
  await tells('📋 클립보드 사진을 불러왔습니다!');
  // An unclosed tag is no readable picture. The photo pasted before it has to stay.
  await pasteAt(editor.locator('body'), '<svg');
  await tells('사진을 읽을 수 없습니다');
  expect(await summary(page)).toMatchObject({ hasImage: true });
});

test('a photo is also pasted while the focus is in the list of jobs', async () => {
  const page = await openPage();
  await run(page, 'openMesuroWorkspaceModal');
  const editor = page.frameLocator('#mesuro-iframe');
  await editor.getByText('현장 사진에서 실제 규격을 측정하세요').waitFor();
  // This field lies in the outer page, so the editor's frame never gets the event itself. The
  // workspace has to pass the photo on.
  await pasteAt(page.locator('#zrw-event-photo-select'), PHOTO);
  await expect.poll(() => summary(page)).toMatchObject({ hasImage: true });
});

const SLOW_PHOTO = 'https://photos.test/slow.png';
const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('a photo that arrives late does not replace the one that was chosen after it', async () => {
  const slow = anEvent({ id: 'slow', title: '느린 사진', image_data: SLOW_PHOTO });
  const quick = anEvent({ id: 'quick', title: '빠른 사진', image_data: SHOP_FRONT });
  // A placeholder until the promise puts its resolver here, which happens at once, as the executor
  // runs synchronously.
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  const page = await openPage({
    events: [slow, quick],
    setUp: (context) =>
      context.route(SLOW_PHOTO, async (route) => {
        // Holds the answer until open() is called, so the test decides when the slow photo
        // arrives.
        await opened;
        // The photo comes from another origin; the header lets the page read it.
        await route.fulfill({
          contentType: 'image/png',
          headers: { 'access-control-allow-origin': '*' },
          body: Buffer.from(PIXEL, 'base64'),
        });
      }),
  });
  await run(page, 'openMesuroWorkspaceModal');
  await pickJob(page, '#zrw-event-photo-select', '느린');
  await pickJob(page, '#zrw-event-photo-select', '빠른');
  // The quick photo must be in place before the slow one is let go, or the order under test would
  // not be certain.
  await expect.poll(async () => (await summary(page)).hasImage).toBe(true);
  open();
  // Asked for after the first, so that has arrived as well.
  for (let i = 0; i < 2; i++) await run(page, 'ensureDataUrlFromImageSrc', SLOW_PHOTO);
  // One toast for two picks: the late photo was neither loaded nor announced.
  expect(await toastsOn(page)).toEqual(['📷 일정에 첨부된 현장 사진을 실측 캔버스로 불러왔습니다!']);
});

test('an editor that loads late leaves the focus where the user types', async () => {
  let load = () => {};
  const isWanted = new Promise<void>((resolve) => {
    load = resolve;
  });
  const page = await openPage({
    events: [anEvent({ id: 'shop', title: '가게 앞', image_data: SHOP_FRONT })],
    setUp: (context) =>
      context.route('**/styles.css', async (route) => {
        // Both the page and the editor ask for this file. Only a request from a frame with a
        // parent waits, so the outer page is usable while the editor is still loading.
        if (route.request().frame().parentFrame()) await isWanted;
        await route.continue();
      }),
  });
  await run(page, 'openMesuroWorkspaceModal');
  const field = page.locator('#zrw-event-photo-select');
  await field.pressSequentially('가게');
  load();
  await page.frameLocator('#mesuro-iframe').locator('.mesuro-canvas').waitFor();
  // Typed to whatever has the focus, not to the field. Had the editor taken the focus on loading,
  // the field would still read 가게.
  await page.keyboard.type(' 앞');
  expect(await field.inputValue()).toBe('가게 앞');
  await page.locator('.combo-option').click();
  await expect.poll(async () => (await summary(page)).hasImage).toBe(true);
});

test('only the editor changes the hint', async () => {
  const page = await openPage();
  await run(page, 'openMesuroWorkspaceModal');
  await loadFrontView(page);
  const hint = page.locator('#zrw-live-advisor', { hasText: '실측 1건 완료' });
  await hint.waitFor();
  await page.evaluate(
    () =>
      new Promise((arrived) => {
        // Added after the hint's own listener, so that one has seen the message first. The 50 ms
        // leave time for a new text to be drawn.
        window.addEventListener('message', () => setTimeout(arrived, 50));
        window.postMessage(
          { type: 'MESURO_SYNC', summary: { advisorBadge: '가짜', advisorTone: 'ok' } },
          '*',
        );
      }),
  );
  // Counts without waiting: the hint must still have its old text at this moment.
  expect(await hint.count()).toBe(1);
});
