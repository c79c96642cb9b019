/** Typing in the client history's search, in a small firm and a large one. */

import { aClient, anEvent } from '../../test/fixtures';
import { SIZES } from './shared/firm';
import { inBrowser } from './shared/page';
import { compare, openFirms } from './shared/two-firms';

const WORKS = ['채널 간판', '현수막', '유리 시트', '돌출 간판', '실내 사인'];

/**
 * Ten events for each client: a size of 200 gives 20 clients, and event 25 belongs to 거래처 5. The
 * factor 7919 shares no divisor with 1095, so the first 1095 events fall on different days in a
 * scattered order; event 1 lands 254 days after the start.
 */
function firmOf(size: number) {
  const name = (n: number) => `거래처 ${n % (size / 10)}`;
  return {
    clients: Array.from({ length: size / 10 }, (_, n) => aClient({ client_name: name(n) })),
    events: Array.from({ length: size }, (_, n) =>
      anEvent({
        title: `${WORKS[n % WORKS.length]} 시공 ${n}`,
        description: '현장 실측 후 시안 확정, 사다리차 필요',
        client_name: name(n),
        start_date: new Date(Date.UTC(2024, 0, 1 + ((n * 7919) % 1095))).toISOString().slice(0, 10),
        amount: 110_000,
      }),
    ),
  };
}

/** From the input event to the finished layout: words typed letter by letter, and deleted again. */
async function timeKeystrokes() {
  // Defined inside, because the function is sent to the page as text and cannot reach names of
  // this module.
  const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  (window as unknown as { openClientHistoryModal(): void }).openClientHistoryModal();
  await frame();
  const input = document.querySelector<HTMLInputElement>('#client-history-search')!;
  const times: number[] = [];
  for (const word of ['거래처 12', '현수막', '거래처 7', '돌출 간판', '거래처 19', '유리 시트']) {
    // A word of three letters gives six inputs: one, two, three letters, then two, one and none.
    // The slice drops the full word from the way back, so it is not entered twice in a row.
    const typed = [...word].map((_, at) => word.slice(0, at + 1));
    for (const text of [...typed, ...typed.toReversed().slice(1), '']) {
      await frame();
      const start = performance.now();
      input.value = text;
      input.dispatchEvent(new Event('input', { bubbles: true }));
      // Lets work that was queued as microtasks run. The rectangle read after it forces the
      // layout, which then falls within the measured time.
      for (let tick = 0; tick < 20; tick++) await Promise.resolve();
      document.body.getBoundingClientRect();
      times.push(performance.now() - start);
      if (text === word && !document.querySelector('.cli-row')!.textContent!.includes(word))
        throw new Error('The list was timed before its redraw');
    }
  }
  return times;
}

export default inBrowser(async () => {
  const pages = await openFirms(SIZES.map(firmOf));
  const times = await Promise.all(pages.map((page) => page.evaluate(timeKeystrokes)));
  return compare('a keystroke in the client search', times);
});
