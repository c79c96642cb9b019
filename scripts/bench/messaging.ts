/** The office chat: a message on its way to another screen, writing in a full room, many members reading at once. */
import { chromium, type Page } from 'playwright-core';
import { type Cloud, startCloud } from '../../cloud/server/index.ts';
import { findChromium } from '../../desktop-standin/browser';
import { closeBrowser, launchPage } from '../../test/browser';
import { startDevice } from '../../test/devices';
import { USERS } from '../../test/fixtures';
import { LOCAL_ONLY } from '../../test/switches';
import { median, startTiming } from './shared/busy';
import { openDevice, timeTexts, timeWords, watchText } from './shared/two-devices';

/**
 * Shared by the keys, the single words and the messages, so their medians rest on equally many
 * samples.
 */
const ROUNDS = 20;

/** 400 messages, of which 40 are pictures. */
const PICTURE = `data:image/png;base64,${Buffer.alloc(60_000, 'x').toString('base64')}`;
/**
 * One message a minute, the last 6 hours and 39 minutes after the first, then turned round so that
 * the newest comes first. Each is read by its sender alone. A picture is 60,000 bytes, which makes
 * 80,000 characters in base64.
 */
const FULL_ROOM = Array.from({ length: 400 }, (_, i) => {
  const sender = Object.values(USERS)[i % 4]!;
  const at = new Date(Date.UTC(2026, 2, 9, 0, i)).toISOString();
  return {
    id: `00000000-0000-4000-8000-${String(i).padStart(12, '0')}`,
    scope: 'chat',
    title: JSON.stringify({ toId: 'ALL', readBy: [sender.name], devId: `dev_${sender.id}` }),
    content: `내일 라임아울렛은 8시 반까지 후문 하역장 집결입니다 ${i}`,
    image_data: i % 10 ? '' : PICTURE,
    owner_name: sender.name,
    created_at: at,
    updated_at: at,
  };
}).reverse();

/**
 * Each key adds a letter at the end, so the text grows from one letter to twenty, in the same way
 * for both rooms. The chat is opened before the timer starts and its opening is not counted.
 */
async function timeKeys(memos: typeof FULL_ROOM): Promise<number> {
  const { page } = await launchPage({ memos });
  await page.click('#office-chat-fab');
  const time = await startTiming(page);
  const times: number[] = [];
  for (let i = 0; i < ROUNDS; i++) {
    times.push(
      await time(`
        const input = document.querySelector('#office-chat-input');
        input.setRangeText('가', input.value.length, input.value.length, 'end');
        input.dispatchEvent(new InputEvent('input', { bubbles: true }));
        await painted();
      `),
    );
  }
  // Closes this room's page, so that it does not go on working while the next one is timed.
  await page.context().close();
  return median(times);
}

/** From Enter on one device until the text is painted on the other. */
async function timeMessages(near: Page, far: Page): Promise<number[]> {
  // The chat has to be open on both sides: one writes in it, the other must paint the message. The
  // watcher is set up before the first message is sent.
  for (const page of [near, far]) await page.click('#office-chat-fab');
  await watchText(far, '.chat-msg-row:last-child .chat-text');
  // The pause is for the receipt to be written.
  return timeTexts(far, ROUNDS, 500, async (text) => {
    // Filled in before the clock is read, so the time starts with the sending and not with the
    // typing.
    await near.fill('#office-chat-input', text);
    return near.evaluate(() => {
      // Each page counts performance.now() from its own start. Adding the origin gives a time that
      // both pages share: 1000 + 50 here and 1020 + 35 there are 5 ms apart.
      const at = performance.timeOrigin + performance.now();
      (window as unknown as { sendOfficeChatMessage(): void }).sendOfficeChatMessage();
      return at;
    });
  });
}

/**
 * The single word is timed on the same two devices just before the messages, as the yardstick for
 * what the way between them costs by itself.
 */
async function measureMessages(cloud: Cloud) {
  const browser = await chromium.launch({ executablePath: findChromium(), args: [LOCAL_ONLY] });
  try {
    const near = await openDevice(browser, cloud, 'bench-chat');
    const far = await openDevice(browser, cloud, 'bench-chat');
    const word = median(await timeWords(near, far, ROUNDS));
    return { word, painted: median(await timeMessages(near, far)) };
  } finally {
    await browser.close();
  }
}

const MEMBERS = 8;
const UNREAD = 50;

/** Until every device lists every reader and has nothing left to send. */
async function timeReaders(cloud: Cloud): Promise<number> {
  const members = await Promise.all(
    Array.from({ length: MEMBERS }, async (_, i) => {
      const device = await startDevice(cloud, 'bench-readers');
      await device.run(async ({ state, sync, receipts }, name) => {
        receipts.followReceipts();
        await sync.initSupabaseConnection();
        state.currentUser = { id: name, name, role: 'staff' };
      }, `member ${i}`);
      return device;
    }),
  );
  // The newest fifty messages, without their pictures, so that the time is spent on the receipts
  // and not on moving images.
  const rows = FULL_ROOM.slice(0, UNREAD).map((row) => ({ ...row, image_data: '' }));
  await members[0]!.run(({ sync }, unread) => sync.batchUpsertToCloud('cal_memos', unread), rows);
  // Waits for one device after another, looking every 20 ms. A device is done when it holds all
  // the messages, none of them is waiting to be sent, and each lists exactly the given number of
  // readers.
  const until = async (count: number) => {
    for (const device of members) {
      while (
        !(await device.run(
          ({ state }, unread, readers) => {
            const messages = state.memos.filter(({ scope }) => scope === 'chat');
            return (
              messages.length === unread &&
              messages.every(
                ({ title, _pendingSync }) => !_pendingSync && JSON.parse(title!).readBy.length === readers,
              )
            );
          },
          UNREAD,
          count,
        ))
      )
        await new Promise((resolve) => setTimeout(resolve, 20));
    }
  };
  // At first just the sender is listed. Waiting for this on every device keeps the delivery of the
  // messages out of the time.
  await until(1);
  const start = performance.now();
  // All members mark the same fifty rows at the same moment, so their writes meet.
  await Promise.all(
    members.map((device) =>
      device.run(({ state, receipts }) =>
        receipts.markRead(
          state.memos.filter(({ scope }) => scope === 'chat'),
          'ALL',
        ),
      ),
    ),
  );
  // The sender and eight members make nine readers. The members' names differ from those of the
  // senders, so nobody is counted twice. If one receipt replaced another, a list would stay
  // shorter than nine and the wait would go on.
  await until(1 + MEMBERS);
  const time = performance.now() - start;
  for (const device of members) await device.stop();
  return time;
}

export default async function measure() {
  // One room after the other, and the browser they used is closed before the cloud is started for
  // the rest.
  const [inFullRoom, inEmptyRoom] = [await timeKeys(FULL_ROOM), await timeKeys([])];
  await closeBrowser();
  const cloud = await startCloud();
  const { word, painted } = await measureMessages(cloud);
  const settled = await timeReaders(cloud);
  await cloud.stop();
  // The first two ratios compare times with each other. The third is plain seconds: 3200 ms give
  // 3.2 against a goal of 5.
  return [
    {
      what: `a chat message painted on another device (${painted.toFixed(1)} ms), against a single word painted there (${word.toFixed(1)} ms)`,
      ratio: painted / word,
      goal: 2,
    },
    {
      what: `a key in the chat with ${FULL_ROOM.length} messages (${inFullRoom.toFixed(1)} ms), against an empty room`,
      ratio: inFullRoom / inEmptyRoom,
      goal: 1.5,
    },
    {
      what: `seconds until ${MEMBERS} members who read ${UNREAD} messages at once agree on their readers`,
      ratio: settled / 1000,
      goal: 5,
    },
  ];
}
