import { afterEach, expect, test, vi } from 'vitest';
import { aClient } from '../../../test/fixtures';
import { openFirm } from '../../../test/no-page';
import { boughtForClient } from '../../books/site-costs';
import { state } from '../../core/state';
import { ledgerView } from '../../ledger/view-state';
import { quickDraft, submitQuickPurchaseStatement } from './form';

const user = vi.hoisted(() => ({ asked: [] as string[][], answer: undefined as string | undefined }));
vi.mock('../../ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../../ui/modal/dialogs')>()),
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) => {
    user.asked.push(choices.map(({ value }) => value));
    return user.answer;
  },
}));
vi.mock('../../core/store', async (original) => ({
  ...(await original<typeof import('../../core/store')>()),
  saveChangesNow: async () => undefined,
}));
afterEach(() => void vi.useRealTimers());

test('a purchase for a 302호 of which there are two is booked once its user has said for which', async () => {
  const [hanbit, pureun] = ['한빛빌라 302호', '푸른빌라 302호'];
  openFirm([hanbit, pureun, '대신타일'].map((client_name) => aClient({ client_name })));
  ledgerView.patch({ psmActiveLedgerMode: 'purchase' });
  quickDraft.set({ party: '대신타일', items: '타일', memo: '302호', amount: 270_000 });
  await submitQuickPurchaseStatement();
  expect([user.asked, state.events]).toEqual([[[hanbit, pureun, '']], []]);
  user.answer = pureun;
  await submitQuickPurchaseStatement();
  expect([hanbit, pureun].map((client) => boughtForClient(client))).toEqual([0, 270_000]);
});
