/** Two PCs that save a new quote at the same moment give it one number. When they hear of each other, the later is numbered anew. */

import { isNumberTaken, nextQuoteNumber } from '../../books/quotes/numbers';
import { rowsChanged } from '../../core/app-events';
import { changeRows } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import { withToParticle } from '../../core/values/hangul';
import { studioDraft } from '../studio/draft';
import { clientOf, findSavedQuote, vaultDataOf, withVaultData } from './saved-quote';

/** Quotes that got their number on this device, which alone gives them another. */
const numberedHere = new Set<string>();

export const noteNewNumber = (id: string) => void numberedHere.add(id);

async function giveOwnNumber(id: string): Promise<void> {
  const quote = findSavedQuote(id);
  if (!quote || !isNumberTaken(quote)) return;
  const { quoteNo: former } = vaultDataOf(quote);
  const quoteNo = nextQuoteNumber();
  const { vaultId, badge } = studioDraft.get();
  if (vaultId === id)
    studioDraft.set({ badge: { ...badge, text: badge.text.replace(former, quoteNo) } }, 'initial');
  const outcome = await changeRows('cal_events', id, (row) => withVaultData(row, { quoteNo }));
  if (outcome === 'failed') return;
  showToast(
    `🔢 다른 PC에서 같은 번호(${former})로 견적을 먼저 저장해, [${clientOf(quote) || quote.title}] 견적은 ${withToParticle(quoteNo)} 바꾸었습니다. 이미 인쇄하거나 보내셨으면 다시 발행해 주세요.`,
    'warn',
  );
}

export const keepNumbersApart = () =>
  rowsChanged.on(({ table, source }) => {
    if (table !== 'cal_events' || source !== 'remote') return;
    for (const id of numberedHere) void giveOwnNumber(id);
  });
