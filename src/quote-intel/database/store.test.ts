/*
 * Runs the real import, store and publication against a fake host, and checks what reaches the
 * host and what readers then see. The host's answers are set before each step, so one test can
 * pass from a failed load through a good one to a failed save. The store keeps its state in the
 * module, so the order of steps within a test matters, and the test about damaged files loads a
 * fresh copy of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { importLearnedDbJson } from './backup';
import { published } from './published';
import { isReadyToLearn, loadPersistedLearnedDb, persistLearnedDb, publishInSlices } from './store';

/**
 * The hash alone identifies the quote; readQuotes fills the absent fields with empty values.
 */
const aQuote = (source_hash: string) => ({ source_hash, items: [{ name: '현수막', unit_price: 45_000 }] });
const backupOf = (...hashes: string[]) => ({ quotesMaster: hashes.map(aQuote) });
/**
 * Keeps the order of the list, which some expectations below compare as well.
 */
const hashesIn = (lists: { quotesMaster: unknown[] }) =>
  (lists.quotesMaster as { source_hash: string }[]).map(({ source_hash }) => source_hash);

const STORED = { ok: true, history: {}, pricingSummary: {}, subcontract: {}, quotesMaster: [aQuote('old')] };
const host = {
  loadQuoteLearnDb: vi.fn(),
  saveQuoteLearnDb: vi.fn(),
  addToQuoteLearnDb: vi.fn(),
};

// The store finds its host through this global, so it has to be in place before a test calls the
// store.
beforeEach(() => {
  vi.stubGlobal('calendarApp', host);
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => vi.unstubAllGlobals());

test('nothing is learned or saved before the stored prices are there, and none is lost by a failed save', async () => {
  // While loading fails, the import must report failure and neither way of writing to the host may
  // be used.
  host.loadQuoteLearnDb.mockResolvedValue({ ok: false, error: 'EBUSY' });
  expect(await importLearnedDbJson(backupOf('a'))).toMatchObject({ ok: false });
  expect(await isReadyToLearn(true)).toBe(false);
  expect(host.addToQuoteLearnDb).not.toHaveBeenCalled();
  expect(host.saveQuoteLearnDb).not.toHaveBeenCalled();

  host.loadQuoteLearnDb.mockResolvedValue(STORED);
  host.addToQuoteLearnDb.mockResolvedValue({ ok: true });
  // 'old' is already stored, so of the two quotes only 'a' counts as added, and only 'a' is sent
  // to the host.
  expect(await importLearnedDbJson(backupOf('old', 'a'))).toMatchObject({ ok: true, addedQ: 1 });
  expect(hashesIn(host.addToQuoteLearnDb.mock.lastCall![0])).toEqual(['a']);

  // With the addition refused and one full save set to fail, 'b' is held in memory only. The next
  // save must therefore carry the whole list.
  host.addToQuoteLearnDb.mockResolvedValue({ ok: false });
  host.saveQuoteLearnDb.mockResolvedValueOnce({ ok: false, error: 'ENOSPC' });
  await importLearnedDbJson(backupOf('b'));
  host.saveQuoteLearnDb.mockResolvedValue({ ok: true });
  await persistLearnedDb();
  expect(hashesIn(host.saveQuoteLearnDb.mock.lastCall![0])).toEqual(['old', 'a', 'b']);

  // Read again, the host's older copy takes nothing away.
  await loadPersistedLearnedDb();
  // The host still answers with 'old' alone, yet 'a' and 'b' stay. Readers get the list in the
  // reverse of its saved order.
  expect(hashesIn({ quotesMaster: [...published.get().quotes] })).toEqual(['b', 'a', 'old']);
});

test('a publication that takes long while files are learned never hides what came after it', async () => {
  host.loadQuoteLearnDb.mockResolvedValue(STORED);
  host.addToQuoteLearnDb.mockResolvedValue({ ok: true });
  // Each look at the clock moves it on by 100 ms, so work that measures itself this way seems
  // slow.
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 100));
  // Deliberately not awaited: the import has to run while this publication is under way, and the
  // check comes after both have ended.
  const earlier = publishInSlices();
  await importLearnedDbJson(backupOf('later'));
  await earlier;
  expect(hashesIn({ quotesMaster: [...published.get().quotes] })).toContain('later');
});

test('sources whose prices went with a damaged file are learned again', async () => {
  vi.resetModules();
  const fresh = await import('./store');
  const learned = { status: 'learned', fileType: 'excel' };
  // 'a' claims to be learned but no stored quote has its hash, so it must be forgotten. 'b' never
  // had a quote to lose, and the hash of 'c' is found among the cases.
  const history = { a: learned, b: { status: 'no_quote' }, c: { ...learned, fileType: 'kakao_txt' } };
  const subcontract = { all_records: [{ vendor_reply: '3만원', source_hash: 'c' }] };
  host.loadQuoteLearnDb.mockResolvedValue({ ...STORED, quotesMaster: [], history, subcontract });
  host.saveQuoteLearnDb.mockResolvedValue({ ok: true });
  await fresh.loadPersistedLearnedDb();
  await fresh.persistLearnedDb();
  expect(Object.keys(host.saveQuoteLearnDb.mock.lastCall![0].history)).toEqual(['b', 'c']);
});

test('a supplier’s list that was once learned as a quote is a cost', async () => {
  const list = { ...aQuote('list'), file_name: '하청단가표.xlsx', source_type: 'excel' };
  host.loadQuoteLearnDb.mockResolvedValue({ ...STORED, quotesMaster: [aQuote('own'), list] });
  await loadPersistedLearnedDb();
  const { quotes, cases } = published.get();
  expect(quotes.map(({ source_hash }) => source_hash)).not.toContain('list');
  // The item's price of 45,000 becomes the supplier's reply, and the hash moves along with it.
  // Matching against an array also demands that there be exactly one case.
  expect(cases).toMatchObject([{ source_hash: 'list', vendor_reply: '45,000원' }]);
});
