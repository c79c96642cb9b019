/** A tick with twenty mail rules and none due: it must not depend on the size of the books. */
import { closeBrowser, launchPage } from '../../test/browser';
import { WORKSPACE } from '../../test/fixtures';
import { firmOf, median } from './ledger';

const ROUNDS = 15;

const rules = Array.from({ length: 20 }, (_, n) => ({
  id: `r${n}`,
  vendorName: `거래처 ${n}`,
  sendMode: 'auto',
}));
const storage = {
  [`psm_auto_stmt_schedules_v1_${WORKSPACE}`]: JSON.stringify({ updatedAt: '2026-03-01T00:00:00Z', rules }),
};

/** The ledgers are forgotten before each tick, so a tick that needed one would pay for building it. */
async function timeTicks(): Promise<number> {
  const ticks = 50;
  const page = window as unknown as Record<string, () => unknown>;
  Object.assign(window, {
    calendarApp: { sendHtmlPdfEmail: () => Promise.reject(new Error('None is due')) },
  });
  const start = performance.now();
  for (let tick = 0; tick < ticks; tick++) {
    page['invalidatePsmStatementsCache']!();
    await page['checkAndRunScheduledStatementEmails']!();
  }
  return (performance.now() - start) / ticks;
}

export default async function statementMails() {
  try {
    const small = await launchPage({ ...firmOf(200, 30), storage });
    const large = await launchPage({ ...firmOf(20_000, 300), storage });
    const times: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
      times[0].push(await small.page.evaluate(timeTicks));
      times[1].push(await large.page.evaluate(timeTicks));
    }
    const [few, many] = times.map(median) as [number, number];
    return {
      what: `a tick with twenty rules and none due: 20,000 events (${many.toFixed(2)} ms) against 200 (${few.toFixed(2)} ms)`,
      ratio: many / few,
      goal: 1.5,
    };
  } finally {
    await closeBrowser();
  }
}
