/*
 * Runs the rule store against a cloud kept in memory, newest list first, and a host that saves
 * nothing. The tests follow edits made while the cloud can't be asked, a party merged into
 * another, and rules that come back from a backup. The cloud and the store's own state outlive a
 * test, so each one saves the list it needs first.
 */
import { expect, test, vi } from 'vitest';
import { readParts, restoreParts } from '../../backups/parts';
import { type StatementScheduleRule as Rule, readRule, rescheduled } from './rule';
import {
  backUpRules,
  changeRule,
  loadPsmAutoSchedules,
  refreshRules,
  renamePartyInRules,
  savePsmAutoSchedules,
} from './store';

const cloud = vi.hoisted(() => ({ isReachable: true, lists: [] as { updatedAt: string; rules: Rule[] }[] }));

vi.mock('../../core/host', () => ({ saveHostConfig: async () => {} }));
vi.mock('../../core/data/shared-settings', () => ({
  knownSettingRows: () => [],
  // `undefined` stands for a cloud that can't be asked: refreshRules then gives up before it
  // adopts or publishes anything.
  fetchSettingRows: async () =>
    cloud.isReachable ? cloud.lists.map((after_data) => ({ after_data })) : undefined,
  publishSetting: (_action: string, _id: string, _title: string, list: (typeof cloud.lists)[0]) =>
    cloud.lists.unshift(list),
}));

test("edits made offline are published on top of the colleagues' edits", async () => {
  const rule = (id: string, fields?: Partial<Rule>) =>
    readRule({ id, lastSentPeriodKey: '2026-02', ...fields });
  const ids = ['deleted-there', 'deleted-here', 'edited-by-both'];
  cloud.lists.unshift({ updatedAt: '2020-03-01T00:00:00Z', rules: ids.map((id) => rule(id)) });
  await refreshRules();

  cloud.isReachable = false;
  const sentThere = { email: 'new@sky.kr', lastSentPeriodKey: '2026-03' };
  // The colleagues' list lacks 'deleted-there', so the change made to that rule below has to
  // vanish in the merge.
  cloud.lists.unshift({
    updatedAt: '2020-03-02T00:00:00Z',
    rules: [rule('added-there'), rule('deleted-here'), rule('edited-by-both', sentThere)],
  });
  changeRule('deleted-there', () => ({ unpaidOnly: true }));
  // Rescheduling clears lastSentPeriodKey here while the colleagues set it to 2026-03. Both sides
  // changed that field, so theirs holds, but the new sendTime stays.
  changeRule('edited-by-both', (stored) => rescheduled(stored, { ...stored, sendTime: '15:00' }));
  savePsmAutoSchedules([
    rule('added-here'),
    ...loadPsmAutoSchedules().filter(({ id }) => id !== 'deleted-here'),
  ]);
  await refreshRules();
  expect(cloud.lists).toHaveLength(2);

  cloud.isReachable = true;
  // publishRules stores the list without its `base` before it publishes, so the second refresh
  // finds nothing left to send: 2 lists become 3, not 4.
  await Promise.all([refreshRules(), refreshRules()]);
  expect(cloud.lists).toHaveLength(3);
  expect(cloud.lists[0]!.rules).toMatchObject([
    { id: 'added-here' },
    { id: 'added-there' },
    { id: 'edited-by-both', sendTime: '15:00', ...sentThere },
  ]);
  expect(loadPsmAutoSchedules()).toEqual(cloud.lists[0]!.rules);
});

test('a party that is merged into another one leaves it with one rule', () => {
  const rule = (id: string, vendorName: string) => readRule({ id, vendorName });
  savePsmAutoSchedules([rule('1', '하늘'), rule('2', '하늘카페'), rule('3', '미소')]);
  // Rule 1 would become the same mailing as rule 2 and is dropped; rule 3 meets no such twin and
  // is renamed.
  renamePartyInRules({ former: '하늘', name: '하늘카페' });
  renamePartyInRules({ former: '미소', name: '미소치과' });
  expect(loadPsmAutoSchedules().map(({ id, vendorName }) => id + vendorName)).toEqual([
    '2하늘카페',
    '3미소치과',
  ]);
});

test('rules come back with a backup, ask before they send what was due until then, and stay off beside another PC', async () => {
  backUpRules();
  savePsmAutoSchedules([readRule({ id: '1', vendorName: '하늘', lastSentPeriodKey: '2026-03' })]);
  const backup = await readParts();
  savePsmAutoSchedules([]);
  const rename = (party: string) => (party === '하늘' ? '하늘카페' : party);
  for (const isMerge of [false, true]) {
    // The second round must find the rule that the first brought in, not add it again.
    for (let times = 0; times < 2; times++)
      await restoreParts(backup, { isMerge, isLater: () => !isMerge, nameOf: rename });
    expect(loadPsmAutoSchedules()).toMatchObject([
      {
        vendorName: '하늘카페',
        lastSentPeriodKey: '2026-03',
        enabled: !isMerge,
        restoredAt: expect.any(String),
      },
    ]);
    savePsmAutoSchedules([]);
  }
});
