/** What the job form fills in depends on what stands in it now, not on how it came to stand there. */
import { expect, test } from 'vitest';
import { duplicateEvent } from '../src/calendar/actions/quick-actions';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { anEvent } from './fixtures';
import { openJob } from './job-form';
import { booksOf } from './ledger';
import { textsOfTables } from './table-texts';

/**
 * Keeps the texts at indexes 0, 16, 32 and so on: each title is tried in three kinds of job and
 * opens the form several times.
 */
const TITLES = textsOfTables([
  'src/books/titles/smart-title',
  'src/calendar/automatics/open-money',
  'test/one-reading',
  'test/job-form',
]).filter((_, at) => at % 16 === 0);

const FORMER = [
  '금강건설 현수막 2장 6만원 부가세별도 완납 카드결제 오전 10시 010-1234-5678',
  '[시공] 하늘카페 간판 33만원 계약금 10만원 받음 계산서 발행 완료',
];

test.each(['new', 'stored', 'copied'])('a %s job is the same, typed or pasted', async (kind) => {
  const job = { title: '하늘카페 배너 3만원', client_name: '하늘카페', amount: 30_000 };
  const { id } = booksOf(anEvent({ ...job, payment_status: 'unpaid' }))[0]!;
  // Opens the job anew on each call and sets the titles one after the other in the same draft.
  // Only the last state is returned, so calls that end in the same title must give equal drafts,
  // whatever came before.
  const formAfter = async (...titles: string[]) => {
    if (kind === 'copied') await duplicateEvent(id);
    else openJob(kind === 'stored' ? id : '');
    for (const title of titles) eventDraft.set({ title });
    return eventDraft.get();
  };
  for (const title of TITLES) {
    const pasted = await formAfter(title);
    for (const former of FORMER) expect(await formAfter(former, title), `after "${former}"`).toEqual(pasted);
    // Grows the title from its first character: '간판' gives '간', then '간판'.
    const letters = Array.from(title, (_, at) => title.slice(0, at + 1));
    if (kind === 'new') expect(await formAfter(...letters), 'letter by letter').toEqual(pasted);
  }
});
