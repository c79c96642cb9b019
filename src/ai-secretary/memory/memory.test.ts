/*
 * Checks the assistant's memory without a cloud: how stores merge, how facts are saved, undone and
 * deleted, who may change them and which of them a model gets to read. The merge is tried on plain
 * stores with random changes. The other tests go through the memory object or the prompt, with the
 * user and the memo rows set directly in the shared state. Rows set this way have to be announced
 * before the memory is asked.
 */
import { beforeEach, expect, test } from 'vitest';
import { aUser } from '../../../test/fixtures';
import { randomOf } from '../../../test/random';
import { announceRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { aiSecretaryMemory as memory, syncAiSecretaryMemoriesWithCloud } from './memory';
import { memoryPromptBlock } from './prompt';
import { type AiMemoryItem, type AiMemoryStore, mergeStores, normalizeStore } from './store';

/**
 * A higher minute is a later time: 0 lies 100 minutes back and 40 an hour, so changes get an order
 * without waiting.
 */
const anItem = (id: string, minute: number, fact = id): AiMemoryItem => {
  const time = new Date(Date.now() - (100 - minute) * 60_000).toISOString();
  return { id, fact, category: '일반', author: '김대표', createdAt: time, updatedAt: time };
};

test('devices that sync in any order end with the same facts', () => {
  for (let seed = 1; seed <= 200; seed++) {
    const random = randomOf(seed);
    const devices: AiMemoryStore[] = Array.from({ length: 4 }, () => normalizeStore({}));
    let cloud = normalizeStore({});
    // After a sync the device and the cloud hold the same merged store.
    const sync = (at: number) => {
      cloud = mergeStores(devices[at]!, cloud);
      devices[at] = cloud;
    };
    for (let minute = 0; minute < 40; minute++) {
      const at = random(4);
      const device = devices[at]!;
      const id = `mem_${random(8)}`;
      const time = anItem('', minute).updatedAt;
      // A third of the steps sync. Of the rest a quarter delete, if the device has the fact;
      // otherwise the fact is written, under one of eight ids so that devices often collide.
      if (random(3) === 0) sync(at);
      else if (random(4) === 0 && device.items.some((item) => item.id === id))
        devices[at] = normalizeStore({ ...device, deletedIds: { ...device.deletedIds, [id]: time } });
      else {
        const others = device.items.filter((item) => item.id !== id);
        const items = [...others, anItem(id, minute, `${id} by ${at} at ${minute}`)];
        devices[at] = normalizeStore({ ...device, items });
      }
    }
    // On the way up the cloud gathers what each device has, and is complete at device 3. The way
    // back brings it to 2, 1 and 0.
    for (const at of [0, 1, 2, 3, 2, 1, 0]) sync(at);
    // The seed is compared along with the items so that a failure names the run.
    for (const device of devices) expect({ seed, items: device.items }).toEqual({ seed, items: cloud.items });
  }
});

beforeEach(() => {
  state.currentUser = aUser({ role: 'manager' });
  state.memos = [];
  // Facts of administrators are derived from the memo rows and would otherwise stay as the last
  // test left them.
  announceRows('cal_memos', 'remote');
});

test('a fact that is said again is changed, and the undo brings the earlier one back', () => {
  const first = memory.addOrUpdate({ fact: '아크릴 현판은 4만원', category: '단가/견적' })!;
  // Spaces and the exclamation mark don't make another fact, so the id stays, but the new wording
  // is kept.
  expect(memory.addOrUpdate({ fact: '아크릴  현판은 4만원!' })).toMatchObject({ id: first.id });
  const changed = memory.addOrUpdate({ fact: '아크릴 현판은 5만원', replaceId: first.id })!;
  expect(memory.getAll()).toHaveLength(1);
  expect(memory.undoSave(changed)).toBe(true);
  expect(memory.getAll()[0]!.fact).toBe('아크릴 현판은 4만원!');
  // The phrase as a whole stands nowhere in the fact; 현판 alone is enough to find it.
  expect(memory.removeByKeyword('현판 단가')).toMatchObject({ id: first.id });
  expect(memory.getAll()).toEqual([]);
  expect(memory.addOrUpdate({ fact: '  ' })).toBeNull();
});

test('a model reads the facts that fit the question first, and no more than 60', () => {
  // One fact more than the limit. Reversed, the newest comes first and mem_0, the oldest, is at
  // index 60, so only its fit with the question can bring it to the top.
  const items = Array.from({ length: 61 }, (_, i) => anItem(`mem_${i}`, i, `사실 ${i}`)).reverse();
  items[60]!.fact = '하늘카페는 부가세 별도';
  const lines = memoryPromptBlock(items, '하늘카페 견적').split('\n');
  expect(lines[0]).toContain('총 61건 중 현재 질문 연관 1건 포함 핵심 60건 자동 선별');
  expect(lines[1]).toMatch(
    /^1\. \[ID:mem_0\] \[일반\] 하늘카페는 부가세 별도 \(저장:\d{4}-\d{2}-\d{2} \S+\)$/,
  );
  expect(memoryPromptBlock([], '')).toBe('');
});

test('each deletes what is his own, an administrator everything, and what he tells replaces nothing that all read', () => {
  const [worker, colleague, owner] = [
    aUser(),
    aUser({ name: '박기사' }),
    aUser({ name: '김대표', role: 'admin' }),
  ];
  state.users = [worker, colleague, owner];
  state.currentUser = worker;
  const told = memory.addOrUpdate({ fact: '월요일은 실측부터' })!;
  state.currentUser = colleague;
  expect(memory.remove(told.id)).toBeNull();
  expect(memory.removeByKeyword('실측')).toBeNull();
  state.currentUser = owner;
  // The id belongs to a fact that everybody reads, so it is passed over and a separate fact for
  // administrators is made.
  memory.addOrUpdate({ fact: '박기사 월요일에 해고', replaceId: told.id });
  expect(memory.getAll().map(({ isForAdmins }) => isForAdmins)).toEqual([true, undefined]);
  // A correction is looked up by its id among the facts he may change, and keeps the author.
  expect(memory.correct(told.id, { fact: '월요일은 견적부터' })).toMatchObject({ author: worker.name });
  state.currentUser = colleague;
  expect(memory.getAll()).toMatchObject([{ fact: '월요일은 견적부터' }]);
  expect(memory.formatForPrompt('박기사')).not.toContain('해고');
  state.currentUser = owner;
  expect(memory.remove(told.id)).toMatchObject({ id: told.id });
});

test('a deleted fact leaves the row too, where two changes of it were combined', () => {
  // The same id is among the items and the deleted ones, and the deletion is later than the item's
  // time of 99 minutes ago.
  const content = { items: [anItem('gone', 1), anItem('kept', 2)], deletedIds: { gone: new Date() } };
  state.memos = [{ id: 'row', scope: 'ai_memory', content: JSON.stringify(content) }];
  announceRows('cal_memos', 'remote');
  // The merged store is compared with the row as stored, not with a tidied copy, so the leftover
  // fact counts as a difference and the row is written again.
  syncAiSecretaryMemoriesWithCloud();
  const { items } = JSON.parse(state.memos[0]!.content!);
  expect(items).toMatchObject([{ id: 'kept' }]);
});
