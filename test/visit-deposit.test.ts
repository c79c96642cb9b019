/** A deposit that was noted on the visit, before there was a price, and the work that is billed by an entry of its own. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { claimOn } from '../src/books/rules/ledger/ledgers';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { aClient } from './fixtures';
import { openJob } from './job-form';
import { openFirm } from './no-page';

const user = vi.hoisted(() => ({ asked: [] as string[], answer: '' }));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  askWhichWay: async ({ title }: { title: string }) => {
    user.asked.push(title);
    return user.answer;
  },
}));

const CLIENT = '누리한의원';
beforeEach(() => openFirm([aClient({ client_name: CLIENT })], '2026-12-28T09:00:00+09:00'));
afterEach(() => void vi.useRealTimers());

async function save(title: string, money: { amount?: number; paidAmount?: number }) {
  openJob('', '2026-12-28');
  eventDraft.set({ title, client: CLIENT });
  eventDraft.set(money);
  await saveEventFromModal();
}

test.each([
  ['own', 0, '이 일의 선금인가요?', 3_500_000],
  ['other', 0, '이 일의 선금인가요?', 5_000_000],
  ['included', 1_500_000, '이미 적어 둔 돈인가요?', 3_500_000],
  ['new', 1_500_000, '이미 적어 둔 돈인가요?', 3_500_000],
])('the user says "%s" of it, with %i noted as received', async (answer, paidAmount, question, asked) => {
  await save('간판 실측', { paidAmount: 1_500_000 });
  Object.assign(user, { asked: [], answer });
  await save('새 간판 시공', { amount: 5_000_000, paidAmount });
  expect([user.asked, claimOn(CLIENT).total]).toEqual([[question], asked]);
});
