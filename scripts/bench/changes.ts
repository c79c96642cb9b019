/**
 * What the user waits for when one row changes: a colleague's change with each big screen open, an own one, and
 * opening each screen after it. In a firm of 20,000 events against one of 200.
 */
import type { Page } from 'playwright-core';
import { startTiming } from './shared/busy';
import { partyName } from './shared/firm';
import { inBrowser } from './shared/page';
import { compare, inTurns, openFirms } from './shared/two-firms';

const ROUNDS = 11;

/**
 * Label, name of the global that opens the screen, and id of its modal. The calendar has no opener
 * and must stay first: its empty strings switch off the scripts that open and close, and slice(1)
 * leaves it out of the cases that time an opening.
 */
const SCREENS = [
  ['the calendar', '', ''],
  ['the statement manager', 'openPurchaseStatementManagerModal', 'purchase-statement-manager-modal'],
  ['the client history', 'openClientHistoryModal', 'client-history-modal'],
  ['the settlement', 'openSettlementModal', 'settlement-modal'],
  ['the quote studio', 'openQuoteStatementManagerModal', 'quote-statement-manager-modal'],
  ['the Hometax export', 'openPsmHometaxExcelModal', 'psm-hometax-excel-modal'],
  ['the batch mail', 'openPsmBatchEmailModal', 'psm-batch-email-modal'],
] as const;

interface Case {
  what: string;
  /** Scripts with `round` in scope; only `act` is timed. */
  before?: string;
  act: string;
  after?: string;
}

/** Title and amount of a job that lies on a day of the shown month. */
const REMOTE_CHANGE = `
  window.job ??= state.events.find((event) =>
    event.payment_status === 'unpaid' && event.title.startsWith('한빛') && !event.quote_data.voucherNo &&
    document.querySelector('[data-event-id="' + event.id + '"]')).id;
  const event = state.events.find(({ id }) => id === job);
  const update = { ...event, title: '고친 제목 ' + round, amount: 330_000 + 1000 * round };
  const change = { eventType: 'UPDATE', new: { ...update, updated_at: new Date().toISOString() }, old: {} };
`;
/**
 * Takes the last matching button in document order. The label lands between single quotes in the
 * script, so it must not contain one itself.
 */
const press = (label: string) =>
  `[...document.querySelectorAll('button')].findLast((each) => each.textContent.includes('${label}')).click();`;
/**
 * The text is a JavaScript expression that is evaluated in the page, not a literal: "'새 제목 ' +
 * round" becomes '새 제목 3' in round 3. It declares a constant named input, so it can appear just
 * once in a script.
 */
const type = (selector: string, text: string) => `
  const input = document.querySelector('${selector}');
  input.focus();
  input.value = ${text};
  input.dispatchEvent(new Event('input', { bubbles: true }));
`;
/**
 * The loop goes on for as long as the box is in the document, so the time includes the saving that
 * comes before the closing. The last wait takes in the frame painted without the box.
 */
const whenClosed = (modal: string) =>
  `while (document.querySelector('#${modal} .modal-box')) await painted(); await painted();`;

/**
 * Sixteen cases: seven screens with a change arriving, six openings, three actions of the user. In
 * the first group a screen is opened once and stays open until the last round, number 10, so that
 * no opening is mixed into the times. The second group closes its modal after every round, as each
 * round has to open it anew. The amount depends on the round, 333,000 in round 3, so each change
 * really alters the row.
 */
const CASES: Case[] = [
  ...SCREENS.flatMap(([what, open, modal]): Case[] => [
    {
      what: `a colleague's change painted with ${what} open`,
      before: open && `if (!document.querySelector('#${modal} .modal-box')) ${open}();`,
      act: `${REMOTE_CHANGE} applyIncomingEventDelta(change); await painted();`,
      after: modal && `if (round === ${ROUNDS - 1}) closeModal('${modal}');`,
    },
  ]),
  ...SCREENS.slice(1).map(([what, open, modal]) => ({
    what: `opening ${what} after one row changed`,
    before: `${REMOTE_CHANGE} applyIncomingEventDelta(change);`,
    act: `${open}(); await painted(); if (!document.querySelector('#${modal} .modal-box')) throw new Error('not open');`,
    after: `closeModal('${modal}');`,
  })),
  {
    what: 'saving one edit',
    before: `${REMOTE_CHANGE} openEventModal(job); await painted(); ${type('#evt-title', "'새 제목 ' + round")}`,
    act: `document.getElementById('btn-save-event').click(); ${whenClosed('event-modal')}`,
  },
  {
    what: 'saving a new event',
    before: `openEventModal(); await painted(); ${type('#evt-title', "'새 일정 ' + round")}`,
    act: `document.getElementById('btn-save-event').click(); ${whenClosed('event-modal')}`,
  },
  {
    what: 'booking a payment',
    before: `openErpVoucherModal('', { direction: 'collection', party: '${partyName(3)}' }); await painted();
      ${type('#erp-v-paid-amount', "'1000'")}`,
    act: `${press('확인 (저장)')} ${whenClosed('erp-voucher-modal')}`,
  },
];

export default inBrowser(async () => {
  // ONLY picks cases by a part of their label; "opening" leaves the six openings. Without it the
  // text is empty, which every label includes, so all cases run.
  const wanted = process.env['ONLY'] ?? '';
  const pages = await openFirms();
  // One timer for each page serves all cases, because the pages are not reloaded between them.
  const clocks = new Map<Page, Awaited<ReturnType<typeof startTiming>>>();
  for (const page of pages) clocks.set(page, await startTiming(page));
  const lines = [];
  for (const { what, before = '', act, after = '' } of CASES) {
    if (!what.includes(wanted)) continue;
    const times = await inTurns(pages, ROUNDS, async (page, round) => {
      // Each script runs in a function of its own, so constants of the first are out of reach for
      // the second. That is why the round is declared anew in each, and why the id of the changed
      // job is kept on window: after the first change its title no longer fits the search that
      // found it.
      const inRound = (script: string) => `const round = ${round}; ${script}`;
      await page.evaluate(`(async () => { ${inRound(before)} })()`);
      const time = await clocks.get(page)!(inRound(act));
      await page.evaluate(`(async () => { ${inRound(after)} })()`);
      return time;
    });
    lines.push(compare(what, times));
  }
  return lines;
});
