/** Everything that a firm can fill in, by the declaration of what is stored: how it is typed, and where it is read. */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { type FirmKey, ownerOf } from '../src/core/device/stored';
import { aClient, anEvent } from './fixtures';
import { reload } from './loading';
import { run, says } from './page';

/**
 * The one client named by the things marked `namesClient`. `notFollowing` looks for exactly this
 * text after a rename, so a new name that contains it would count as the former one.
 */
const CLIENT = '하늘카페';

interface Thing {
  /** Writes something with this word in it, in place of what was typed there before. */
  type(page: Page, word: string): Promise<unknown>;
  /** What the page has of it, as text. */
  read(page: Page): Promise<unknown>;
  /** Names the client, who may be called otherwise by now. */
  namesClient?: true;
}

/**
 * Asked at each use, not once, because a page can change its firm and the storage keys end in the
 * firm's code.
 */
const firmOf = (page: Page) => page.evaluate<string>('state.workspaceId');

/**
 * For what lies in localStorage under `name_firm`. It is written straight to storage, past the
 * page's own state, which is why `typeEverything` ends with a reload.
 */
const list = (name: string, value: (word: string) => object): Thing => ({
  type: async (page, word) =>
    page.evaluate(
      ([name, firm, text]) => {
        const times = `zodaz_changed_at_${firm}`;
        // One map per firm holds the times of several lists. Spreading the former map keeps the
        // others' times, and the `Date` becomes ISO text in `JSON.stringify`.
        const changed = { ...JSON.parse(localStorage.getItem(times) ?? '{}'), [name!]: new Date() };
        localStorage.setItem(`${name}_${firm}`, text!);
        localStorage.setItem(times, JSON.stringify(changed));
      },
      [name, await firmOf(page), JSON.stringify(value(word))],
    ),
  read: async (page) => page.evaluate((key) => localStorage.getItem(key), `${name}_${await firmOf(page)}`),
});
/**
 * Goes through the page's own commands for work records. `more` is spread last, so an entry can
 * put another `read` in place of this one.
 */
const record = (name: string, value: (word: string) => unknown, more: Partial<Thing> = {}): Thing => ({
  type: async (page, word) => run(page, 'saveWorkRecord', await firmOf(page), name, value(word)),
  read: async (page) => run(page, 'readWorkRecord', await firmOf(page), name),
  ...more,
});

const IMAGE = `data:image/png;base64,${'A'.repeat(20_000)}`;

/**
 * The `Record` over `FirmKey` makes the type check fail for a stored key without an entry here. A
 * string instead of a thing says that the other key's thing covers this one too; `things` leaves
 * such keys out.
 */
const THINGS: Record<FirmKey, Thing | FirmKey> = {
  // The firm's, on all its devices.
  zodaz_calendar_db: {
    // The job is recognised by its location, since its title changes with each word. The first
    // call creates it, and later calls change the same row.
    type: async (page, word) => {
      // Spreading `undefined` gives `{}`, so without such a job `known` is an empty object and has
      // no `id`.
      const known = await page.evaluate<object>(
        `({ ...state.events.find(({ location }) => location === '정문') })`,
      );
      // `known` comes last: the stored row's id and client win over the fixture's. The other way
      // round, a second word would make a second job and write the former client name back.
      const job = { ...anEvent({ client_name: CLIENT, image_data: IMAGE, location: '정문' }), ...known };
      await run(page, 'batchUpsertToCloud', 'cal_events', [
        { ...job, title: `벽화 ${word}`, updated_at: undefined },
      ]);
      // Only together with a new job. By a later call the client may have been renamed, and adding
      // it again would bring the former name back.
      if (!('id' in known))
        await run(page, 'batchUpsertToCloud', 'cal_clients', [aClient({ client_name: CLIENT })]);
    },
    read: (page) => page.evaluate('state.events.filter(({ is_deleted }) => !is_deleted)'),
    namesClient: true,
  },
  zodaz_store_late: 'zodaz_calendar_db',
  zodaz_quote_supplier_config_v2: {
    type: (page, word) =>
      run(page, 'saveQuoteSupplierConfig', { companyName: '한빛', bankAccount: `국민 ${word}` }),
    read: (page) => run(page, 'getQuoteSupplierConfig'),
  },
  tekvo_quote_supplier_config_v1: 'zodaz_quote_supplier_config_v2',
  zodaz_vendor_meta_v1: {
    type: async (page, word) => {
      await run(page, 'openErpPartyModal', CLIENT);
      await page.fill('#erp-p-ceo', `강${word}`);
      await run(page, 'saveErpPartyModal');
      await says(page, '장부 설정 저장 완료');
    },
    read: (page) => page.evaluate('getVendorMetaMap()'),
    namesClient: true,
  },
  psm_batch_email_tpl_v1: {
    // An earlier version has left it on the device; what the firm has already is changed there.
    type: (page, word) =>
      page.evaluate((subject) => {
        // This function runs in the browser and can't reach anything declared in this module, so
        // the page's globals are typed here and the subject comes in as an argument.
        const { state, batchUpsertToCloud } = window as unknown as {
          state: { memos: { scope?: string }[] };
          batchUpsertToCloud(table: string, rows: object[]): Promise<unknown>;
        };
        const memo = state.memos.find(({ scope }) => scope === 'statement_letter');
        const letter = { subject, body: '안녕하세요' };
        // Without a memo the letter goes under the old key, with the fields `subject` and `body`;
        // a memo calls them `sales_subject` and `sales_body`.
        if (!memo) return localStorage.setItem('psm_batch_email_tpl_v1', JSON.stringify(letter));
        const content = JSON.stringify({ sales_subject: subject, sales_body: letter.body });
        const updated_at = new Date().toISOString();
        // Spreading the memo keeps its id, so the firm's letter is changed and no second one
        // appears beside it.
        return batchUpsertToCloud('cal_memos', [{ ...memo, content, updated_at }]);
      }, `편지 ${word}`),
    // Read from the input that the user sees, so it doesn't matter whether the letter came from
    // the memo or from the old key.
    read: async (page) => {
      await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
      await run(page, 'openPsmBatchEmailModal');
      const subject = await page.inputValue('#pbe-subject');
      await run(page, 'closeModal', 'psm-batch-email-modal');
      return subject;
    },
  },
  psm_batch_email_tpl_purchase_v1: 'psm_batch_email_tpl_v1',
  psm_auto_stmt_schedules_v1: {
    type: async (page, word) => {
      const prefillVendors = [{ name: CLIENT, email: `${word}@cafe.kr` }];
      await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales', prefillVendors });
      // `count()` answers at once without waiting. A rule that is there already gets the new
      // address; only the first call makes one from `prefillVendors`. The click needs a single
      // match, so there must not be two rules.
      const former = page.locator('#pas-rules-list li').getByText('수정');
      if (await former.count()) {
        await former.click();
        await page.fill('#pas-email', `${word}@cafe.kr`);
      }
      await page.click('#pas-save-btn');
      // The modal may close only when the list shows the new address, or the next step could run
      // ahead of the save.
      await page.waitForSelector(`#pas-rules-list li:has-text("${word}@cafe.kr")`);
      await run(page, 'closeModal', 'psm-auto-schedule-modal');
    },
    read: async (page) => {
      await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales' });
      const rules = await page.locator('#pas-rules-list').allTextContents();
      await run(page, 'closeModal', 'psm-auto-schedule-modal');
      return rules;
    },
    namesClient: true,
  },
  ai_sec_memories_v1: {
    type: (page, word) =>
      page.evaluate((fact) => {
        const { aiSecretaryMemory: memory } = window as unknown as {
          aiSecretaryMemory: { getAll(): { id: string }[]; addOrUpdate(fact: object): unknown };
        };
        // The first memory is replaced, if there is one. On an empty list `replaceId` is
        // `undefined` and the fact is added.
        return memory.addOrUpdate({ fact, replaceId: memory.getAll()[0]?.id });
      }, `${CLIENT} 배너는 ${word}에 맡긴다`),
    read: (page) => page.evaluate('aiSecretaryMemory.getAll()'),
    namesClient: true,
  },
  zodaz_work_items: {
    type: (page, word) =>
      run(page, 'saveWorkItems', [{ id: 'own', icon: '🎨', name: `벽화 ${word}`, color: '#112233' }]),
    read: (page) => run(page, 'getWorkItems'),
  },
  zodaz_subtask_presets: {
    type: (page, word) => run(page, 'saveSubtaskPresets', [`사다리차 ${word}`]),
    read: (page) => run(page, 'getSubtaskPresets'),
  },
  zodaz_quote_presets: {
    type: (page, word) =>
      run(page, 'saveQuotePresets', [{ label: '+벽화', name: `벽화 ${word}`, price: 500_000 }]),
    read: (page) => run(page, 'getQuotePresets'),
  },
  zodaz_fav_quote_items: list('zodaz_fav_quote_items', (word) => ({ 배너: { name: `배너 ${word}` } })),
  tekvo_permit_as_tracker_v1: record(
    'tekvo_permit_as_tracker_v1',
    (word) => [
      {
        id: `pmt_${word}`,
        client: CLIENT,
        title: `간판 ${word}`,
        installDate: '2026-01-02',
        type: 'permit_3y',
      },
    ],
    {
      // Typed as a work record, but read from the memos of this scope, so the word shows up only
      // once the page has turned the record into memos.
      read: (page) => page.evaluate(`state.memos.filter(({ scope }) => scope === 'permit_site')`),
      namesClient: true,
    },
  ),

  // The firm's, on this PC.
  zodaz_shared_price_dict_v1: list('zodaz_shared_price_dict_v1', (word) => ({ a: { name: `배너 ${word}` } })),
  zodaz_designer_custom_sites_v1: list('zodaz_designer_custom_sites_v1', (word) => [
    { id: 'a', title: word },
  ]),
  zodaz_designer_fav_sites_v1: list('zodaz_designer_fav_sites_v1', (word) => [word]),
  quote_learn_db_v1: {
    type: (page, word) =>
      page.evaluate(
        (quote) => {
          const { quoteAutoLearner } = window as unknown as {
            quoteAutoLearner: { importLearnedDbJson(backup: object): Promise<unknown> };
          };
          return quoteAutoLearner.importLearnedDbJson({ quotesMaster: [quote] });
        },
        {
          ...{ quote_no: word, date: '2026-01-02', client: CLIENT, source_hash: word },
          items: [{ name: `배너 ${word}`, unit_price: 5000 }],
        },
      ),
    read: async (page) =>
      page.evaluate(
        (key) => {
          const { calendarApp } = window as unknown as {
            calendarApp?: { loadQuoteLearnDb(): Promise<unknown> };
          };
          // The stored text is read only where the page has no `calendarApp`. With one, the call
          // gives a promise, which is never nullish, so an empty result doesn't fall back to
          // storage.
          return calendarApp?.loadQuoteLearnDb() ?? localStorage.getItem(key);
        },
        `quote_learn_db_v1_${await firmOf(page)}`,
      ),
    namesClient: true,
  },
  quote_learn_history_v1: 'quote_learn_db_v1',
  zodaz_boq_master_db_v1: record('zodaz_boq_master_db_v1', (word) => ({
    materials: [{ name: word }],
    unitCosts: [],
  })),
  zodaz_boq_projects_v1: record('zodaz_boq_projects_v1', (word) => [{ id: 'p', title: word, sections: [] }]),
  zodaz_boq_active_project_v1: record('zodaz_boq_active_project_v1', (word) => ({
    id: 'q',
    title: word,
    sections: [],
  })),
};
/**
 * Pairs of key and thing, without the keys that merely point to another. `as const` keeps each
 * pair a tuple, so that the loops below can take it apart with its types.
 */
const things = Object.entries(THINGS).flatMap(([key, found]) =>
  typeof found === 'string' ? [] : [[key, found] as const],
);

/**
 * One after another, in the order of `THINGS`: several things use modals of the same page, and the
 * first one adds the client that later ones name.
 */
export async function typeEverything(page: Page, word: string): Promise<void> {
  for (const [, { type }] of things) await type(page, word);
  // What was left by an earlier version, or lies beside the page's own state, is read at a start.
  await reload(page);
}

/** What the page has of each thing, as text. */
export async function everythingOn(page: Page): Promise<Record<string, string>> {
  const found: Record<string, string> = {};
  // `JSON.stringify(undefined)` gives `undefined`, not text, so a thing the page doesn't have
  // becomes ''.
  for (const [key, { read }] of things) found[key] = JSON.stringify(await read(page)) ?? '';
  return found;
}

/** Which of these words the page has, for each thing. */
export async function wordsOn(page: Page, words: readonly string[]): Promise<Record<string, string>> {
  // With the words 'old' and 'new', a text that has only 'new' gives 'new', one with both gives
  // 'old new', and one with neither gives ''. The search is for substrings, so no word may be part
  // of another or of the fixtures' own text.
  const texts = Object.entries(await everythingOn(page));
  return Object.fromEntries(
    texts.map(([key, text]) => [key, words.filter((word) => text.includes(word)).join(' ')]),
  );
}

/** What is missing there, and what should be. */
async function missingOn(page: Page, word: string, owners: readonly string[]): Promise<string[]> {
  // Reports both directions. With the owners `['firm']`, a 'firm' key without the word "is
  // missing", and a 'firm-here' key that has it "is there".
  return Object.entries(await wordsOn(page, [word])).flatMap(([key, found]) =>
    Boolean(found) === owners.includes(ownerOf(key)!) ? [] : `${key} ${found ? 'is there' : 'is missing'}`,
  );
}
/**
 * Polls, because rows from the cloud arrive some time after the page is open. Each try reads every
 * thing again, modals included.
 */
export const hasAll = (page: Page, word: string, owners = ['firm', 'firm-here']) =>
  expect.poll(() => missingOn(page, word, owners)).toEqual([]);

/** Where the client's former name is still written, or the new one isn't. */
export async function notFollowing(page: Page, name: string): Promise<string[]> {
  // These reads run at the same time, which works because just one of the things with
  // `namesClient` opens a modal for it. A second one would have to wait its turn.
  const texts = await Promise.all(
    things.flatMap(([key, { read, namesClient }]) =>
      namesClient ? [read(page).then((found) => ({ key, text: JSON.stringify(found) }))] : [],
    ),
  );
  return texts.flatMap(({ key, text }) => (text.includes(CLIENT) || !text.includes(name) ? key : []));
}

export async function exportBackup(page: Page): Promise<string> {
  await run(page, 'switchTab', 'audit');
  // The wait for the download starts before the click, or a quick download would be missed.
  // `path()` then waits until the file is complete; Playwright deletes it when the browser context
  // closes.
  const [file] = await Promise.all([page.waitForEvent('download'), page.click('#btn-export-json')]);
  return file.path();
}
