import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../../../cloud/server/index.ts';
import { openPage, run } from '../../../test/page';
import type { aiSecretaryMemory } from './memory';

type Memory = { aiSecretaryMemory: typeof aiSecretaryMemory };

const factsOn = (page: Page) =>
  page.evaluate(() => (window as unknown as Memory).aiSecretaryMemory.getAll().map(({ fact }) => fact));

test('a fact told on one device is known on the other, and forgotten on both', async () => {
  const cloud = await startCloud();
  onTestFinished(() => cloud.stop());
  const open = async () => {
    const page = await openPage({
      now: 'real',
      storage: { zodaz_sb_url: cloud.url, zodaz_sb_key: cloud.anonKey },
    });
    await page.waitForSelector('#sync-badge.online', { state: 'attached' });
    return page;
  };
  const [office, workshop] = [await open(), await open()];
  await run(office, 'handleUserCommand', '기억해: 하늘카페는 부가세 별도');
  await run(workshop, 'handleUserCommand', '기억해: 월요일은 실측부터');
  const both = ['월요일은 실측부터', '하늘카페는 부가세 별도'];
  for (const page of [office, workshop])
    await expect.poll(async () => (await factsOn(page)).sort()).toEqual(both);
  await workshop.evaluate(() =>
    (window as unknown as Memory).aiSecretaryMemory.removeByKeyword('부가세 별도'),
  );
  await expect.poll(() => factsOn(office)).toEqual(['월요일은 실측부터']);
});
