/*
 * Checks the proof board from its arithmetic up to the saved job. The first tests call
 * placeDrafts, hasAlternatives and sizeOfProof directly, with drafts that hold little more than a
 * width and a height, so the expected pixels can be worked out by hand. The others open the page
 * with stored jobs, settings or a role, run its commands by name and read back fields, toasts,
 * canvas pixels and stored rows. Pictures load in their own time, so these tests poll for the
 * first sign of a loaded draft before taking the next step.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../../test/fixtures';
import { followEncoding, reload } from '../../../test/loading';
import { openPage, rowsOn, run, says, toastsOn } from '../../../test/page';
import { pickJob } from '../../../test/pick-job';
import type { MesuroBridge } from '../measuring/bridge';
import { hasAlternatives, type ProofCard, type ProofDraftItem, placeDrafts, sizeOfProof } from './sheet';
import { themeOf } from './themes';

/**
 * The layout reads just the proportions of a picture, so a bare width and height stand in for a
 * loaded image.
 */
const draft = (width: number, height: number) => ({ imgObj: { width, height } }) as unknown as ProofDraftItem;
/**
 * The theme royal_navy has no entry in FRAMED, so the plain measures hold: 1600 wide, 64 at each
 * side, which leaves 1472, and a header of 192.
 */
const card = (fields: Partial<ProofCard>) =>
  ({
    theme: themeOf('royal_navy'),
    layout: 'hero_single',
    showsSpecs: true,
    showsConfirmation: true,
    items: [],
    ...fields,
  }) as ProofCard;

/**
 * The proportions are about 2.86, 0.33 and 1.33. They fall on different sides of the two limits in
 * placeDrafts: below 0.85 a picture is a portrait, and above 2.35 it is too wide to stand beside
 * another.
 */
const [WIDE, TALL, PHOTO] = [draft(1200, 420), draft(600, 1800), draft(1600, 1200)];

test.each<[ProofCard['layout'], ProofDraftItem[], [number, number][]]>([
  // x and y of each draft
  ['hero_single', [PHOTO, WIDE], [[64, 192]]],
  [
    'ab_compare',
    [PHOTO, TALL, WIDE],
    [
      [64, 192],
      [814, 192],
    ],
  ],
  [
    'ab_compare',
    [WIDE, WIDE],
    [
      [64, 192],
      [64, 808],
    ],
  ],
  [
    'multi_grid',
    [PHOTO, PHOTO, PHOTO],
    [
      [64, 192],
      [813, 192],
      [64, 698],
    ],
  ],
])('the layout %s places its drafts', (layout, items, places) => {
  const { slots } = placeDrafts(card({ layout, items }));
  // Side by side, the second draft starts at 64 + 722 + 28 = 814. Two WIDE ones are stacked
  // instead, the second at 192 + 490 + 100 + 26 = 808. In the grid a row takes 380 + 100 + 26 =
  // 506, so the third draft starts at 698.
  expect(slots.map(({ x, y }) => [x, y])).toEqual(places);
  // The last draft of an odd number has the row for itself.
  if (layout === 'multi_grid') expect(slots.at(-1)!.w).toBe(1472);
});

test.each([
  [['A안', 'B안 · 골드'], true],
  [['OPTION A (A안)', 'OPTION B (B안)', '시안 #3'], false],
  [['OPTION A (A안)', 'OPTION B · 골드'], true],
  [['A안 전면간판', 'A안 돌출간판'], false],
  [['전면간판', '보안 안내판', '안내판 2'], false],
])('drafts named %j have no common price: %s', (labels, expected) => {
  const items = labels.map((label) => ({ ...PHOTO, label }));
  // The layout has to be another than ab_compare, which answers true before it looks at any label.
  expect(hasAlternatives(card({ layout: 'multi_grid', items }))).toBe(expected);
});

test('an empty board keeps its header, its confirmation box and its footer', () => {
  // The terms are the header, the space kept for missing drafts, the confirmation box with its
  // gap, and the footer. The table adds nothing although showsSpecs is on, since it has no rows
  // without drafts.
  expect(sizeOfProof(card({}))).toEqual({ width: 1600, height: 192 + 430 + 164 + 22 + 70 });
});

test.each([
  ['#14213d', true],
  ['#ffffff', false],
])('a logo in %s is seen on the navy header', async (ink, isOnPlate) => {
  const logo = `<svg xmlns="http://www.w3.org/2000/svg" width="280" height="96"><rect x="90" y="20" width="100" height="50" fill="${ink}"/></svg>`;
  const logoDataUrl = `data:image/svg+xml;base64,${Buffer.from(logo).toString('base64')}`;
  const config = JSON.stringify({ companyName: '한빛사인', logoDataUrl });
  const page = await openPage({ storage: { zodaz_quote_supplier_config_v2: config } });
  await run(page, 'openDesignProofStudioModal');
  // Beside the logo's ink and in it.
  const colours = () =>
    page.locator('#dps-preview-canvas').evaluate((canvas) => {
      const context = (canvas as HTMLCanvasElement).getContext('2d')!;
      const isWhite = (x: number) =>
        context
          .getImageData(x, 57, 1, 1)
          .data.slice(0, 3)
          .every((part) => part > 250);
      // 1536 is the right edge of the content, 1600 - 64. Dark ink needs a white plate around it,
      // so the first point is white and the second isn't; white ink stands on the navy itself,
      // which turns both answers round.
      return [isWhite(1536 - 20), isWhite(1536 - 75)];
    });
  await expect.poll(colours).toEqual([isOnPlate, !isOnPlate]);
});

const svg = (width: number, height: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="#1e3a8a"/></svg>`;
const sign = (name: string, content = svg(600, 1800)) => ({
  name: `${name}.svg`,
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(content),
});
/**
 * Gives one value for each draft, in the order of the page, so a single comparison checks number,
 * order and content.
 */
const valuesOf = (page: Page, label: string) =>
  page
    .getByLabel(label, { exact: true })
    .evaluateAll((inputs) => inputs.map((input) => (input as HTMLInputElement).value));

test('drafts from files are approved on the job that they belong to', async () => {
  const stored = `data:image/svg+xml,${encodeURIComponent(svg(40, 30))}`;
  // Has the form of a stored picture but can't be decoded, so loading the job's pictures has to
  // count it as unread and still go on with the other.
  const broken = 'data:image/png;base64,AAAA';
  const job = anEvent({
    title: '[디자인/시안] 카페 간판 시안 전달',
    client_name: '하늘카페',
    description: '오전 시공',
    image_data: JSON.stringify([stored, broken]),
    quote_data: {
      vatMode: 'inclusive',
      items: [{ name: '채널간판', spec: '4200×950', qty: 2, unitPrice: 1_100_000 }],
    } as never,
  });
  const page = await openPage({ events: [job] });
  await run(page, 'openDesignProofStudioModal');
  await page.setInputFiles('#dps-file-input', [
    sign('A안_600x1800'),
    sign('망가진 파일', '<svg'),
    sign('배너 90x240'),
  ]);
  // The size comes from the file name: 600x1800 stays as it is, while 90x240 becomes ten times as
  // much. The damaged file in the middle leaves no empty draft behind.
  await expect.poll(() => valuesOf(page, '규격')).toEqual(['600*1800', '900*2400']);
  expect(await valuesOf(page, '시안 이름')).toEqual(['A안_600x1800', '배너 90x240']);
  expect(await page.locator('#dps-layout-grid .active').innerText()).toContain('A안 vs B안');

  await pickJob(page, '#dps-event-link-select', '카페 간판');
  // Declining keeps both drafts, yet the job gets linked all the same: no customer was typed, so
  // the board doesn't count as another job's.
  await page.getByText('지금 시안 유지').click();
  expect(await valuesOf(page, '시안 이름')).toHaveLength(2);
  await page.click('#dps-event-link-select');
  // Taking the link off clears linkedEventId alone. The board still remembers its job, so choosing
  // it again asks about replacing the drafts and not about a foreign job.
  await page.getByText('연결 해제').click();
  await pickJob(page, '#dps-event-link-select', '카페 간판');
  await page.click('#app-confirm-ok');
  await says(page, '첨부 이미지 1장과 품목 정보');
  expect(await toastsOn(page)).toContainEqual(
    expect.stringContaining('시안 이미지 1장을 불러오지 못했습니다'),
  );
  expect(await valuesOf(page, '시안 이름')).toEqual(['채널간판']);
  // The quote includes VAT: 2 × 1,100,000 = 2,200,000, of which 2,000,000 is the supply amount
  // that the card shows.
  expect(await valuesOf(page, '금액')).toEqual(['2,000,000']);
  expect(await page.inputValue('#dps-title')).toBe('카페 간판 디자인 시안 안내');

  await page.getByText('일정에 시안저장·컨펌기록').click();
  await says(page, '✅ [하늘카페] 일정에 시안카드');
  const [saved] = await rowsOn(page, 'events');
  expect(saved!.description).toBe(
    `오전 시공\n\n[🎨 1차 시안 제안 시안카드 기록 (${TODAY})]\n• #1 채널간판: 4200×950 / -`,
  );
  // The finished card is put in front of the two stored pictures, and the undecodable one is kept
  // too: saving must not drop what the job already had.
  const images = JSON.parse(saved!.image_data!) as string[];
  expect(images).toHaveLength(3);
  expect(images[0]).toMatch(/^data:image\/webp/);
  expect(saved!._pendingSync).toBeDefined();
  // The card is no photo of the site.
  await run(page, 'openPhotoReportModal', job.id);
  await says(page, '첨부 사진 2장을 자동으로');
  await run(page, 'openMesuroWorkspaceModal', job.id);
  const widthToHeight = () =>
    page.evaluate(async () => {
      const payload = (window as unknown as { getMesuroBridge: () => MesuroBridge })
        .getMesuroBridge()
        .exportPayload();
      const photo = new Image();
      if (payload.ok) photo.src = payload.jpgDataUrl;
      await photo.decode().catch(() => undefined);
      // Until a picture is there this is 0 / 0, which is NaN and close to nothing, so the poll
      // goes on. The stored photo is 40 × 30; the card in its place would give another ratio.
      return photo.width / photo.height;
    });
  await expect.poll(widthToHeight).toBeCloseTo(4 / 3, 2);
});

test('drafts that are kept stay with their customer, and are saved into no other one’s job', async () => {
  const jobs = ['하늘카페', '금강건설'].map((client_name) => anEvent({ title: '간판', client_name }));
  const page = await openPage({ events: jobs });
  await run(page, 'openDesignProofStudioModal', jobs[0]!.id);
  await page.setInputFiles('#dps-file-input', [sign('A안_600x1800')]);
  await expect.poll(() => valuesOf(page, '시안 이름')).toHaveLength(1);
  // The board belongs to the first job here, so keeping the drafts also refuses the new link,
  // unlike on a board that has no job yet.
  await pickJob(page, '#dps-event-link-select', '금강건설');
  await page.getByText('지금 시안 유지').click();
  expect(await page.inputValue('#dps-client')).toBe('하늘카페');
  await run(page, 'saveDesignProofToSchedule');
  const saved = await rowsOn(page, 'events');
  expect(saved.filter(({ image_data }) => image_data).map(({ client_name }) => client_name)).toEqual([
    '하늘카페',
  ]);
});

test('a design card outlives a page that a phone ends in the background, also once it was sent', async () => {
  const page = await openPage({ phone: true });
  await run(page, 'openDesignProofStudioModal');
  const isEncoded = await followEncoding(page);
  await page.setInputFiles('#dps-file-input', [sign('A안_600x1800')]);
  await expect.poll(() => valuesOf(page, '규격')).toEqual(['600*1800']);
  const card = () =>
    page.locator('#dps-preview-canvas').evaluate((canvas) => {
      const { width, height } = canvas as HTMLCanvasElement;
      const { data } = (canvas as HTMLCanvasElement)
        .getContext('2d')!
        .getImageData(width / 2, height / 2, 1, 1);
      // Colours are rounded to steps of 16, so that a slight change from encoding the picture anew
      // doesn't count as another card.
      return [height, data.map((part) => Math.round(part / 16))].join();
    });
  await run(page, 'openDesignProofStudioModal');
  const drawn = await card();
  await isEncoded();
  // Each round ends with a download, so the first reload meets a card that was only begun and the
  // second one that was already sent.
  for (const _ of ['begun', 'sent']) {
    await reload(page);
    await expect
      .poll(() => run(page, 'openDesignProofStudioModal').then(() => valuesOf(page, '규격')))
      .toEqual(['600*1800']);
    await expect.poll(card).toBe(drawn);
    await run(page, 'downloadDesignProofCardPng');
  }
});

test('without a job the proof starts one, with the files under the customer’s name', async () => {
  const page = await openPage();
  await run(page, 'openDesignProofStudioModal');
  await run(page, 'copyDesignProofCardToClipboard');
  expect(await toastsOn(page)).toEqual(['먼저 시안 이미지를 1장 이상 추가해 주세요!']);
  await run(page, 'loadSampleDraftsIntoProofStudio');
  await page.fill('#dps-client', '우리 간판(주)');
  // The wait has to begin before the command runs, or the download could be over before anybody
  // listens.
  const download = page.waitForEvent('download');
  await run(page, 'downloadDesignProofCardPng');
  // The space and both brackets each turn into an underscore; the closing one meets the separator,
  // hence the two in a row.
  expect((await download).suggestedFilename()).toBe(`우리_간판_주__디자인시안카드_${TODAY}.png`);
  await page.getByText('일정에 시안저장·컨펌기록').click();
  await page.locator('#event-modal .image-strip img').waitFor();
  expect(await page.inputValue('#evt-client')).toBe('우리 간판(주)');
  expect(await page.inputValue('#evt-title')).toBe(
    '[디자인/시안] 전면 LED 채널간판 디자인 시안 비교 (A안 / B안)',
  );
  expect(await page.inputValue('#evt-category')).toBe('디자인/시안');
});

test('who may not see amounts gets none from a job', async () => {
  const job = anEvent({
    image_data: `data:image/svg+xml,${encodeURIComponent(svg(40, 30))}`,
    quote_data: { items: [{ name: '채널간판', qty: 1, unitPrice: 1_850_000 }] } as never,
  });
  const page = await openPage({ role: 'staff', events: [job] });
  await run(page, 'openDesignProofStudioModal', job.id);
  expect(await valuesOf(page, '시안 이름')).toEqual(['채널간판']);
  // The job does have an amount, so a missing field shows that the role decides, and not an empty
  // price.
  expect(await page.getByLabel('금액', { exact: true }).count()).toBe(0);
  expect(await page.locator('#dps-chk-price').count()).toBe(0);
});
