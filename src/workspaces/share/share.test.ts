/*
 * Checks the share links and guides, first as plain functions and then through the app in a
 * browser. The plain tests share one workspace whose values contain characters with a meaning in a
 * URL. Each browser test opens a page of its own, drives it by commands and clicks, and judges by
 * the clipboard, the toasts, the stored rows or what is on the screen.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent, WORKSPACE } from '../../../test/fixtures';
import { reload } from '../../../test/loading';
import { openPage, rowsOn, run, says } from '../../../test/page';
import { readInvitation } from '../invitation';
import { connectLink, installerGuide, shareGuide } from './invitations';

/**
 * Unencoded, `&` would end the code, `+` would be read as a space and `#` would cut off the rest
 * of the link.
 */
const workspace = { id: '한빛&광고', name: '한빛', passcode: 'a+b #1' };

test('a link brings back exactly what was put into it', () => {
  // The base has a query already. If it were kept, `ws` would end up inside the value of `old` and
  // the code would not be found.
  const url = new URL(connectLink('https://app.example/?old=1', workspace, '박 기사', 'staff'));
  expect(readInvitation(url.search)).toEqual({
    code: '한빛&광고',
    userName: '박 기사',
    role: 'staff',
    passcode: 'a+b #1',
  });
});

test('the guides carry the installer where there is one, and never an empty step', () => {
  const guide = {
    workspace,
    role: 'staff',
    connectUrl: 'LINK',
    installerUrl: 'ZIP',
    landingUrl: '',
  } as const;
  // With no landing page, a single blank line has to follow the address.
  expect(installerGuide(guide)).toContain('바로 다운로드:\nZIP\n\n▶ 2)');
  expect(shareGuide(guide)).toContain('설치파일 다운로드:\nZIP\n');
  expect(shareGuide({ ...guide, installerUrl: '' })).not.toContain('설치파일');
  // A plain HTTP address gets the steps for the office Wi-Fi, without the browser's install
  // button.
  const fromPc = shareGuide({ ...guide, connectUrl: 'http://192.168.0.10:18769/?ws=nv-1' });
  expect([fromPc.includes('와이파이'), fromPc.includes('[앱 설치]')]).toEqual([true, false]);
});

async function copiedBy(page: Page, button: string) {
  // Emptied first, so that the poll below can't take the text of an earlier copy for the new one.
  await page.evaluate(() => navigator.clipboard.writeText(''));
  await page.getByText(button).click();
  const read = () => page.evaluate(() => navigator.clipboard.readText());
  // The click returns before the copying is done, hence the poll.
  await expect.poll(read).not.toBe('');
  return read();
}

test('each kind of link has its own parameters', async () => {
  const page = await openPage({
    role: 'staff',
    storage: { zodaz_workspace_passcode: '7777' },
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  const base = `${page.url()}?ws=nv-test`;
  await run(page, 'switchTab', 'settings');
  // The passcode is stored on this device, and yet this link must not hold it.
  expect(await copiedBy(page, '팀원·모바일 자동연결 링크 복사')).toBe(base);

  await run(page, 'openWorkspaceShareCenter');
  // The link stands in the fourth line of the invitation, so a line added above it would break
  // this.
  expect((await copiedBy(page, '회사 전용코드만 복사')).split('\n')[3]).toBe(
    `• 바로 접속 링크: ${base}&pass=7777`,
  );
  // Nobody is picked, so a staff link has no `user`.
  expect(decodeURI(await copiedBy(page, '📋 공유 링크 복사'))).toBe(`${base}&role=staff&pass=7777`);
  await page.click('#btn-qr-role-admin');
  await page.selectOption('#ws-qr-staff-select', '김대표');
  // `decodeURI` turns the encoded name back into letters for the comparison.
  expect(decodeURI(await copiedBy(page, '📋 공유 링크 복사'))).toBe(
    `${base}&user=김대표&role=admin&pass=7777`,
  );
});

test('the browser’s offer to install is held back for the button, and used once', async () => {
  const page = await openPage();
  await run(page, 'openWorkspaceShareCenter');
  await page.evaluate(() => {
    const offer = { prompt: async () => {}, userChoice: Promise.resolve({ outcome: 'accepted' }) };
    dispatchEvent(Object.assign(new Event('beforeinstallprompt'), offer));
  });
  await page.getByText('1클릭 즉시 설치 가능').waitFor();
  // The first click uses up the offer; the second finds none and gets the hint for the browser's
  // own menu.
  for (const text of ['바탕화면 앱 설치가 시작되었습니다', '크롬 주소창 우측']) {
    await page.click('#btn-ws-pwa-install');
    await says(page, text);
  }
});

test('the web app starts without a network', async () => {
  const page = await openPage({ serviceWorker: true });
  // The empty `then` keeps the registration object from being handed back out of the page.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}));
  // A page loaded before its worker was active is normally not served by it, so one load has to
  // come while there is still a network.
  await reload(page);
  await page.context().setOffline(true);
  await reload(page);
  await page.getByText('김대표 (시공팀)').waitFor();
});

test('whoever founds a calendar of their own finds the way back to what was entered before', async () => {
  const page = await openPage({ events: [anEvent({ title: '하늘카페 간판' })] });
  const jobs = async () => (await rowsOn(page, 'events')).map(({ title }) => title);
  await run(page, 'openWorkspaceModal');
  await page.click('#btn-ws-solo-quick');
  await page.click('#app-confirm-cancel');
  // Cancelling must leave the device in its calendar, with the jobs still there.
  expect(await jobs()).toContain('하늘카페 간판');
  await page.click('#btn-ws-solo-quick');
  await page.click('#app-confirm-ok');
  await says(page, `회사 전용코드 칸에 '${WORKSPACE}'를 넣으면 돌아갑니다`);
  expect(await jobs()).not.toContain('하늘카페 간판');
  await run(page, 'openEventModal');
  // Left unsaved on purpose: it must neither turn up in the calendar returned to nor be lost.
  await page.fill('#evt-title', '쓰던 일정');
  await run(page, 'openWorkspaceModal');
  await page.locator('#workspace-modal').getByText(WORKSPACE, { exact: true }).waitFor();
  await page.fill('#ws-input-code', WORKSPACE);
  await page.click('#btn-ws-apply');
  await expect.poll(jobs).toEqual(['하늘카페 간판']);
  expect(await page.locator('#evt-title').count()).toBe(0);
  // What was being written in the other calendar waits there.
  const own = await page.evaluate(() => localStorage.getItem('zodaz_former_workspace_id'));
  await run(page, 'applyWorkspaceSwitch', own);
  await expect.poll(() => page.inputValue('#evt-title')).toBe('쓰던 일정');
});
