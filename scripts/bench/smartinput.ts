/** A keystroke in the event modal's fields with a list, until the painted frame, in a large and a small firm. */
import type { Page } from 'playwright-core';
import { addDays, today } from '../../src/core/values/dates';
import { closeBrowser, launchPage } from '../../test/browser';
import { aClient, anEvent } from '../../test/fixtures';
import { median } from './calendar';

const PRODUCTS = ['현수막', '채널간판', '배너', '유리시트', '아크릴 현판'];

/** A tenth as many clients as jobs, and hardly two jobs with the same title or item. */
function makeFirm(count: number) {
  const clientOf = (n: number) => `한빛상사 ${n % (count / 10)}`;
  const events = Array.from({ length: count }, (_, n) => {
    const name = `${PRODUCTS[n % PRODUCTS.length]} ${n}`;
    return anEvent({
      title: `${clientOf(n)} ${name}`,
      client_name: clientOf(n),
      start_date: addDays(today(), -((n * 11) % 1095)),
      amount: 110_000,
      payment_status: 'unpaid',
      quote_data: { items: [{ name, unitPrice: 110_000 }], files: [], memo: '' },
    });
  });
  return {
    events,
    clients: Array.from({ length: count / 10 }, (_, n) => aClient({ client_name: clientOf(n) })),
  };
}

const FIELDS = [
  { what: 'the title', selector: '#evt-title', texts: ['ㅎ', '혀', '현', '현수', '현수막', '현수막 1'] },
  {
    what: "an item's name",
    selector: '.q-inp-name',
    texts: ['ㅊ', '채', '챈', '채널', '채널간', '채널간판 1'],
  },
  {
    what: 'the client',
    selector: '#evt-client',
    texts: ['ㅎ', '한', '한빛', '한빛상', '한빛상사', '한빛상사 1'],
  },
];
const ROUNDS = 6;

/** Each key comes at the start of a frame, so that the wait for the next one isn't measured. */
const typeInto = (page: Page, field: { selector: string; texts: string[] }) =>
  page.evaluate<number[]>(`(async ({ selector, texts }) => {
    const frame = () => new Promise(requestAnimationFrame);
    const painted = () => new Promise((done) => setTimeout(done));
    openEventModal();
    addQuoteItemRow();
    await frame();
    await frame();
    const input = document.querySelector(selector);
    input.focus();
    const times = [];
    for (const text of texts) {
      await frame();
      await frame();
      const start = performance.now();
      input.value = text;
      input.dispatchEvent(new Event('input', { bubbles: true }));
      await painted();
      times.push(performance.now() - start);
      if (!document.querySelector('.combo-option')) throw new Error('no list for ' + text);
    }
    closeModal('event-modal');
    return times;
  })(${JSON.stringify(field)})`);

export default async function smartInput() {
  try {
    const pages: Page[] = [];
    for (const count of [20_000, 200])
      pages.push((await launchPage({ ...makeFirm(count), now: 'real' })).page);
    const lines = [];
    for (const field of FIELDS) {
      const times: number[][] = [[], []];
      for (let round = 0; round < ROUNDS; round++)
        for (const [at, page] of pages.entries()) times[at]!.push(...(await typeInto(page, field)));
      const [many, few] = times.map(median) as [number, number];
      const figures = `${many.toFixed(1)} ms, ${few.toFixed(1)} ms; the very first ${times[0]![0]!.toFixed(0)} ms`;
      lines.push({
        what: `a key in ${field.what}, 20,000 events against 200 (${figures})`,
        ratio: many / few,
        goal: 2,
      });
    }
    return lines;
  } finally {
    await closeBrowser();
  }
}
