/** Takes the pictures, then writes the book with the chapters whose features the program has. */
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { BrowserContext, Page } from 'playwright-core';
import { closeBrowser, launchPage } from '../../test/browser';
import { demoFirm } from '../../test/demo-firm';
import { bookHtml } from './book';
import { PICTURES, type Picture } from './pictures';

const root = path.resolve(import.meta.dirname, '../..');
/**
 * The book's `src` follows the same pattern, so a change of folder or ending has to be made in
 * both.
 */
const fileOf = (name: string) => path.join(root, 'assets', `manual-${name}.webp`);

/** Just enough of a host for the page to draw the desktop window's buttons. */
const asDesktopWindow = (context: BrowserContext) =>
  context.addInitScript(() => {
    const calls = ['minimize', 'setOpacity', 'togglePin', 'toggleAutoLaunch', 'setClickThrough'];
    Object.assign(window, {
      calendarApp: Object.fromEntries(calls.map((name) => [name, async () => false])),
    });
  });

/**
 * Commands are the functions found on the page's `window`; the browser's own are among them, which
 * does no harm to a lookup by name.
 */
const commandsOf = async (page: Page) =>
  new Set(
    await page.evaluate(() =>
      Object.keys(window).filter((name) => typeof Reflect.get(window, name) === 'function'),
    ),
  );

/**
 * Lets the browser do the conversion: the PNG goes in as base64, is drawn on a canvas and comes
 * back as a WebP data URL, of which only the part after the comma is data.
 */
async function asWebp(page: Page, png: Buffer): Promise<Buffer> {
  const url = await page.evaluate(async (base64) => {
    const image = new Image();
    image.src = `data:image/png;base64,${base64}`;
    await image.decode();
    const canvas = Object.assign(document.createElement('canvas'), {
      width: image.width,
      height: image.height,
    });
    canvas.getContext('2d')!.drawImage(image, 0, 0);
    return canvas.toDataURL('image/webp', 0.9);
  }, png.toString('base64'));
  return Buffer.from(url.split(',')[1]!, 'base64');
}

async function takePicture(name: string, { run = [], prepare, of, options }: Picture) {
  const setUp = options?.phone ? undefined : asDesktopWindow;
  // `options` comes last, so a picture's own settings win over the demo firm's.
  const { page, errors } = await launchPage({ ...demoFirm(), setUp, ...options });
  for (const call of run) {
    // `void` drops the command's result, so a promise it returns is not awaited; the pause below
    // gives it time.
    await page.evaluate(([command, ...args]) => void Reflect.get(window, command)(...args), call);
  }
  await prepare?.(page);
  await page.addStyleTag({ content: '#toast-container { display: none !important }' });
  // Sums, documents and fade-ins follow their command by a moment.
  await pause(700);
  const png = await (of ? page.locator(of) : page).screenshot({ omitBackground: true });
  // Checked before writing, so a broken screen leaves the earlier picture in place and ends the
  // run.
  if (errors.length) throw new Error(`The screen "${name}" has errors:\n${errors.join('\n')}`);
  fs.writeFileSync(fileOf(name), await asWebp(page, png));
  await page.context().close();
}

export default async function makeManual(only: readonly string[]) {
  try {
    const commands = await commandsOf((await launchPage()).page);
    fs.mkdirSync(path.join(root, 'assets'), { recursive: true });
    for (const [name, picture] of Object.entries(PICTURES)) {
      // No names means all pictures. The book is written either way.
      if (only.length && !only.includes(name)) continue;
      const missing = picture.run?.find(([command]) => !commands.has(command));
      if (!missing) await takePicture(name, picture);
      console.log(missing ? `skipped  ${name}: no command ${missing[0]}` : `taken    ${name}`);
    }
    // Pictures count when their file exists, so those taken in an earlier run stay in the book.
    const book = bookHtml(
      (name) => commands.has(name),
      (name) => fs.existsSync(fileOf(name)),
    );
    fs.writeFileSync(path.join(root, 'docs/누브라AI비서_사용설명서.html'), book);
  } finally {
    await closeBrowser();
  }
}
