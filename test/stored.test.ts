/**
 * Types something into everything that a firm can fill in, and looks for it wherever the declaration of what is stored
 * says that it must be.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { hostIdOf } from '../main/host';
import { type FirmKey, ownerOf } from '../src/core/device/stored';
import { hashPin } from '../src/people/pin';
import { askHost } from './bridge';
import { logIn, openDevice, startFirmCloud, stopFirmCloud } from './firm-devices';
import { aClient, anEvent, USERS } from './fixtures';
import { goTo, reload } from './loading';
import { openPage, rowsOn, run, says } from './page';
import { startProgram } from './program';

const FIRM = 'firm-stored';
const CLIENT = '하늘카페';

interface Case {
  /** Entries of localStorage that an earlier version has left. */
  storage?: Record<string, string>;
  type?(page: Page): Promise<unknown>;
  /** What the page has of it, as text. */
  read(page: Page): Promise<unknown>;
  typed: string;
  /** Names the client, who may be called otherwise by now. */
  namesClient?: true;
}

const LIST = (key: string, value: object): Case => ({
  type: (page) =>
    page.evaluate(([key, text]) => localStorage.setItem(key!, text!), [key, JSON.stringify(value)]),
  read: (page) => page.evaluate((key) => localStorage.getItem(key), key),
  typed: '직접 적은 것',
});
const record = (name: string, value: unknown, more: Partial<Case> = {}): Case => ({
  type: (page) => run(page, 'saveWorkRecord', FIRM, name, value),
  read: (page) => run(page, 'readWorkRecord', FIRM, name),
  typed: '직접 적은 것',
  ...more,
});

const CASES: Record<FirmKey, Case | FirmKey> = {
  // The firm's, on all its devices.
  zodaz_calendar_db: {
    type: async (page) => {
      const image_data = `data:image/png;base64,${'A'.repeat(20_000)}`;
      const job = anEvent({ title: '벽화 작업', client_name: CLIENT, image_data });
      await run(page, 'batchUpsertToCloud', 'cal_events', [job]);
      await run(page, 'batchUpsertToCloud', 'cal_clients', [aClient({ client_name: CLIENT })]);
    },
    read: (page) => page.evaluate('state.events'),
    typed: '벽화 작업',
    namesClient: true,
  },
  zodaz_store_late: 'zodaz_calendar_db',
  zodaz_quote_supplier_config_v2: {
    type: (page) => run(page, 'saveQuoteSupplierConfig', { companyName: '한빛', bankAccount: '국민 111' }),
    read: (page) => run(page, 'getQuoteSupplierConfig'),
    typed: '국민 111',
  },
  tekvo_quote_supplier_config_v1: 'zodaz_quote_supplier_config_v2',
  zodaz_vendor_meta_v1: {
    type: async (page) => {
      await run(page, 'openErpPartyModal', CLIENT);
      await page.fill('#erp-p-ceo', '강하늘');
      await page.fill('#erp-p-mobile', '010-1234-5678');
      await run(page, 'saveErpPartyModal');
      await says(page, '장부 설정 저장 완료');
    },
    read: (page) => page.evaluate('getVendorMetaMap()'),
    typed: '010-1234-5678',
    namesClient: true,
  },
  psm_batch_email_tpl_v1: {
    storage: { psm_batch_email_tpl_v1: JSON.stringify({ subject: '우리 편지', body: '안녕하세요' }) },
    read: async (page) => {
      await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
      await run(page, 'openPsmBatchEmailModal');
      const subject = await page.inputValue('#pbe-subject');
      await run(page, 'closeModal', 'psm-batch-email-modal');
      return subject;
    },
    typed: '우리 편지',
  },
  psm_batch_email_tpl_purchase_v1: 'psm_batch_email_tpl_v1',
  psm_auto_stmt_schedules_v1: {
    type: async (page) => {
      const prefillVendors = [{ name: CLIENT, email: 'sky@cafe.kr' }];
      await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales', prefillVendors });
      await page.click('#pas-save-btn');
      await page.waitForSelector('#pas-rules-list li:has-text("sky@cafe.kr")');
      await run(page, 'closeModal', 'psm-auto-schedule-modal');
    },
    read: async (page) => {
      await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales' });
      const rules = await page.locator('#pas-rules-list').textContent();
      await run(page, 'closeModal', 'psm-auto-schedule-modal');
      return rules;
    },
    typed: 'sky@cafe.kr',
    namesClient: true,
  },
  ai_sec_memories_v1: {
    type: (page) =>
      page.evaluate(`aiSecretaryMemory.addOrUpdate({ fact: '${CLIENT} 배너는 화요일에 맡긴다' })`),
    read: (page) => page.evaluate('aiSecretaryMemory.getAll()'),
    typed: '배너는 화요일에 맡긴다',
    namesClient: true,
  },
  zodaz_work_items: {
    type: (page) =>
      run(page, 'saveWorkItems', [{ id: 'own', icon: '🎨', name: '벽화 도색', color: '#112233' }]),
    read: (page) => run(page, 'getWorkItems'),
    typed: '벽화 도색',
  },
  zodaz_subtask_presets: {
    type: (page) => run(page, 'saveSubtaskPresets', ['사다리차 예약']),
    read: (page) => run(page, 'getSubtaskPresets'),
    typed: '사다리차 예약',
  },
  zodaz_quote_presets: {
    type: (page) => run(page, 'saveQuotePresets', [{ label: '+벽화', name: '벽화 1면', price: 500_000 }]),
    read: (page) => run(page, 'getQuotePresets'),
    typed: '벽화 1면',
  },
  zodaz_fav_quote_items: LIST(`zodaz_fav_quote_items_${FIRM}`, { 배너: { name: '직접 적은 것' } }),
  tekvo_permit_as_tracker_v1: record(
    'tekvo_permit_as_tracker_v1',
    [{ id: 'pmt_1', client: CLIENT, title: '직접 적은 간판', installDate: '2026-01-02', type: 'permit_3y' }],
    {
      read: (page) => page.evaluate(`state.memos.filter(({ scope }) => scope === 'permit_site')`),
      typed: '직접 적은 간판',
      namesClient: true,
    },
  ),

  // The firm's, on this PC.
  zodaz_shared_price_dict_v1: LIST(`zodaz_shared_price_dict_v1_${FIRM}`, { a: { name: '직접 적은 것' } }),
  zodaz_designer_custom_sites_v1: LIST(`zodaz_designer_custom_sites_v1_${FIRM}`, [
    { id: 'a', title: '직접 적은 것' },
  ]),
  zodaz_designer_fav_sites_v1: LIST(`zodaz_designer_fav_sites_v1_${FIRM}`, ['직접 적은 것']),
  quote_learn_db_v1: {
    type: (page) =>
      page.evaluate(
        (quote) => {
          const { quoteAutoLearner } = window as unknown as {
            quoteAutoLearner: { importLearnedDbJson(backup: object): Promise<unknown> };
          };
          return quoteAutoLearner.importLearnedDbJson({ quotesMaster: [quote] });
        },
        {
          ...{ quote_no: '1', date: '2026-01-02', client: CLIENT, source_hash: 'h' },
          items: [{ name: '배운 배너', unit_price: 5000 }],
        },
      ),
    read: (page) =>
      page.evaluate((key) => {
        const { calendarApp } = window as unknown as {
          calendarApp?: { loadQuoteLearnDb(): Promise<unknown> };
        };
        return calendarApp?.loadQuoteLearnDb() ?? localStorage.getItem(key);
      }, `quote_learn_db_v1_${FIRM}`),
    typed: '배운 배너',
    namesClient: true,
  },
  quote_learn_history_v1: 'quote_learn_db_v1',
  zodaz_boq_master_db_v1: record('zodaz_boq_master_db_v1', {
    materials: [{ name: '직접 적은 것' }],
    unitCosts: [],
  }),
  zodaz_boq_projects_v1: record('zodaz_boq_projects_v1', [{ id: 'p', title: '직접 적은 것', sections: [] }]),
  zodaz_boq_active_project_v1: record('zodaz_boq_active_project_v1', {
    id: 'q',
    title: '직접 적은 것',
    sections: [],
  }),
};
const cases = Object.entries(CASES).flatMap(([key, found]) =>
  typeof found === 'string' ? [] : [[key, found] as const],
);
const storage = Object.assign({ zodaz_workspace_id: FIRM }, ...cases.map(([, { storage }]) => storage));

async function typeEverything(page: Page): Promise<void> {
  for (const [, { type }] of cases) await type?.(page);
  // What was left by an earlier version, or lies beside the page's own state, is read at a start.
  await reload(page);
}

/** What is missing there, and what should be. */
async function missingOn(page: Page, owners = ['firm', 'firm-here']): Promise<string[]> {
  const missing: string[] = [];
  for (const [key, { read, typed }] of cases) {
    const isThere = JSON.stringify(await read(page))?.includes(typed) ?? false;
    if (isThere !== owners.includes(ownerOf(key)!))
      missing.push(`${key} ${isThere ? 'is there' : 'is missing'}`);
  }
  return missing;
}
const hasAll = (page: Page, owners?: string[]) => expect.poll(() => missingOn(page, owners)).toEqual([]);

async function exportBackup(page: Page) {
  await run(page, 'switchTab', 'audit');
  const [file] = await Promise.all([page.waitForEvent('download'), page.click('#btn-export-json')]);
  return file.path();
}
async function importBackup(page: Page, file: string, way?: '합치기' | '백업 시점으로 되돌리기') {
  await run(page, 'switchTab', 'audit');
  await page.setInputFiles('#import-json-input', file);
  if (way) await page.getByRole('button', { name: way }).click();
  await says(page, way === '합치기' ? '백업을 합쳤습니다' : '복원되었습니다');
}

const openPc = () => openPage({ users: [USERS.admin], storage: { zodaz_workspace_id: FIRM } });

/** Where the client's former name is still written, or the new one isn't. */
async function notFollowing(page: Page, former: string, name: string): Promise<string[]> {
  const texts = await Promise.all(
    cases.flatMap(([key, { read, namesClient }]) =>
      namesClient ? [read(page).then((found) => ({ key, text: JSON.stringify(found) }))] : [],
    ),
  );
  return texts.flatMap(({ key, text }) => (text.includes(former) || !text.includes(name) ? key : []));
}

test('without a cloud all of it comes back on the same PC, on a new one and on one that was used beside it', async () => {
  const secret = '아무도 모를 암호';
  const secrets = {
    zodaz_workspace_passcode: secret,
    psm_batch_smtp_cfg_v1: JSON.stringify({ pass: secret }),
  };
  const page = await openPage({ users: [USERS.admin], storage: { ...storage, ...secrets } });
  await typeEverything(page);
  await hasAll(page);
  const backup = await exportBackup(page);
  expect(fs.readFileSync(backup, 'utf8')).not.toContain(secret);
  const counts = () => page.evaluate('[state.events.length, state.clients.length, getWorkItems().length]');
  const before = await counts();
  await importBackup(page, backup, '백업 시점으로 되돌리기');
  await hasAll(page);
  expect(await counts()).toEqual(before);

  const beside = await openPc();
  await run(beside, 'batchUpsertToCloud', 'cal_events', [anEvent({ title: '다른 일' })]);
  await run(beside, 'saveWorkItems', [{ id: 'x', icon: '', name: '다른 업무', color: '#112233' }]);
  await importBackup(beside, backup, '합치기');
  await hasAll(beside);
  expect(await run(beside, 'getWorkItems')).toMatchObject([{ name: '다른 업무' }, { name: '벽화 도색' }]);

  const fresh = await openPc();
  await importBackup(fresh, backup);
  await hasAll(fresh);
  await run(fresh, 'openErpPartyModal', CLIENT);
  await fresh.fill('#erp-p-name', '바다식당');
  await run(fresh, 'saveErpPartyModal');
  await expect.poll(() => notFollowing(fresh, CLIENT, '바다식당')).toEqual([]);
  await importBackup(fresh, backup, '백업 시점으로 되돌리기');
  await expect.poll(() => notFollowing(fresh, CLIENT, '바다식당')).toEqual([]);
});

test('with a cloud the firm’s own is on every PC and phone, and what each PC keeps stays there', async () => {
  await startFirmCloud();
  const owner = { ...USERS.admin, pin_code: hashPin('1111') };
  const store = { saveCount: 1, workspaceId: FIRM, users: [owner], events: [] };
  const ofOwner = { ...storage, zodaz_current_user_id: owner.id };
  const page = await openDevice({ ...ofOwner, [`zodaz_calendar_db_${FIRM}`]: JSON.stringify(store) });
  const isOnline = (device: Page) => device.waitForSelector('#sync-badge.online', { state: 'attached' });
  await isOnline(page);
  await typeEverything(page);
  await isOnline(page);
  await hasAll(page);
  for (const isPhone of [false, true]) {
    const other = await openDevice({ zodaz_workspace_id: FIRM, zodaz_current_user_id: '' }, '', isPhone);
    await isOnline(other);
    await logIn(other, owner.id, '1111');
    await says(other, '환영합니다');
    await hasAll(other, ['firm']);
    await goTo(other, 'about:blank');
  }

  // The server's disk breaks.
  const photoOn = async (device: Page) =>
    (await rowsOn(device, 'events')).find(({ title }) => title === '벽화 작업')?.image_data;
  expect(await photoOn(page)).toMatch(/^http/);
  const backup = await exportBackup(page);
  await goTo(page, 'about:blank');
  await stopFirmCloud();
  const fresh = await openPc();
  await importBackup(fresh, backup);
  await hasAll(fresh);
  expect(await photoOn(fresh)).toMatch(/^data:image/);
});

test('all of it is there on a new PC to which the data folder was copied', async () => {
  const former = await startProgram();
  await askHost(former.page, 'saveConfig', { workspaceId: FIRM });
  await former.page.evaluate((entries) => Object.assign(localStorage, entries), {
    ...storage,
    zodaz_plain_keys_workspace: FIRM,
  });
  await reload(former.page);
  await typeEverything(former.page);
  await hasAll(former.page);
  await former.stop();

  const mark = hostIdOf(os.hostname());
  const copied = await startProgram({
    init(userDataDir) {
      const folder = path.join(userDataDir, 'nv_data');
      fs.cpSync(former.dataDir, folder, { recursive: true });
      for (const name of fs.readdirSync(folder).filter((file) => file.includes(mark)))
        fs.renameSync(path.join(folder, name), path.join(folder, name.replace(mark, 'OFFICE')));
    },
  });
  await copied.page.getByText('OFFICE 이어서 쓰기').click();
  // It wants to be started again.
  expect(await copied.exitCode()).toBe(75);
  const pc = await startProgram({ userDataDir: copied.userDataDir });
  onTestFinished(() => pc.stop());
  await hasAll(pc.page);
});
