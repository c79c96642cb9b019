/** Earlier versions let everybody change and delete what colleagues have told the assistant: the database keeps it. */
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { device } from '../../../cloud/server/devices';
import { type Cloud, startCloud } from '../../../cloud/server/index';
import { randomOf } from '../../../test/random';
import { hashPin } from '../../people/pin';
import { mergeStores, normalizeStore, signatureOf } from './store';

/**
 * One server serves both tests. They stay apart because each firm has a workspace code of its own.
 */
let cloud: Cloud;
beforeAll(async () => {
  cloud = await startCloud();
});
afterAll(() => cloud.stop());

/**
 * The first is the administrator and has a PIN, the others are staff without one. Tests rely on
 * this order.
 */
const PEOPLE = ['김대표', '이기사', '박기사'].map((name, at) => ({
  ...{ id: `00000000-0000-4000-8000-00000000000${at}`, name, role: at ? 'staff' : 'admin' },
  pin_code: at ? '' : hashPin('1111'),
}));
const ID = 'memory';

/**
 * The test replaces own.store between calls, so sync reads it from the object each time and must
 * not keep a copy.
 */
function aDevice(client: SupabaseClient, code: string, { name, role }: (typeof PEOPLE)[number]) {
  const own = { client, name, role, store: normalizeStore({}), sync };
  /** As a page does with each change that it hears of. True when it had something to send. */
  async function sync(): Promise<boolean> {
    const { data } = await client.from('tq_memos').select().eq('id', ID).throwOnError();
    const { content = '{}', updated_at: seen } = data?.[0] ?? {};
    // Merged before anything is sent, so that a push carries what others have told in the
    // meantime.
    own.store = mergeStores(own.store, normalizeStore(JSON.parse(content)));
    // Compares the row as it is stored with the merged store. When they agree nothing is sent,
    // which is what lets the devices come to rest.
    if (signatureOf(JSON.parse(content)) === signatureOf(own.store)) return false;
    // One second after the time just read, so the row's time rises with each push. The first push,
    // with no row yet, gets 2026-03-01T00:00:01Z.
    const updated_at = new Date(Date.parse(seen ?? '2026-03-01') + 1000).toISOString();
    const row = { id: ID, workspace_id: code, scope: 'ai_memory', content: JSON.stringify(own.store) };
    // Names the state of the row that this change was made from; it is undefined while there is no
    // row.
    const changes = [{ row: { ...row, updated_at }, stands_on: seen }];
    const pushed = await client.rpc('push_rows', { target: 'tq_memos', changes }).throwOnError();
    expect(pushed.data).toEqual([ID]);
    return true;
  }
  return own;
}

/** An owner and two employees, each at a device. */
async function aFirm(code: string) {
  // The founder's device enters the users first, since the staff's devices then call work_as with
  // the ids of these rows.
  const founder = await device(cloud, code);
  const users = PEOPLE.map((user) => ({ ...user, workspace_id: code }));
  await founder.from('tq_users').insert(users).throwOnError();
  const [owner, ...staff] = PEOPLE;
  const others = staff.map(async (user) => {
    const client = await device(cloud, code, { as_staff: true });
    await client.rpc('work_as', { code, user_id: user.id }).throwOnError();
    return aDevice(client, code, user);
  });
  // The owner comes first and the staff follow in the order of PEOPLE, as Promise.all keeps it;
  // the second test takes them apart by position.
  return [aDevice(founder, code, owner!), ...(await Promise.all(others))];
}

const factsOf = ({ store }: { store: ReturnType<typeof normalizeStore> }) =>
  store.items.map(({ fact, author }) => `${author}: ${fact}`).sort();

test.each([1, 2, 3, 4])(
  'colleagues take no fact from each other, and their devices come to rest: life %i',
  async (seed) => {
    const random = randomOf(seed);
    const devices = await aFirm(`firm-facts-${seed}`);
    // What should survive, kept beside the real stores as "author: fact" and compared with them at
    // the end.
    const told = new Set<string>();
    for (let step = 0; step < 25; step++) {
      const own = devices[random(devices.length)]!;
      await own.sync();
      // A second more for each step keeps later changes later, however fast the loop runs.
      const time = new Date(Date.now() + step * 1000).toISOString();
      const { items, deletedIds } = own.store;
      // Two places beyond the list mean a new fact: with 3 facts, 0 to 2 choose one and 3 or 4
      // choose none.
      const chosen = items[random(items.length + 2)];
      // Staff also try to change or delete a colleague's fact below. The expected set keeps that
      // fact, so the attempt must come to nothing in the end.
      if (chosen && (own.role === 'admin' || chosen.author === own.name))
        told.delete(`${chosen.author}: ${chosen.fact}`);
      if (chosen && random(2)) {
        own.store = normalizeStore({ items, deletedIds: { ...deletedIds, [chosen.id]: time } });
      } else {
        const changed = {
          ...(chosen ?? { id: `mem_${step}` }),
          fact: `사실 ${step}`,
          author: own.name,
          updatedAt: time,
        };
        own.store = normalizeStore({
          items: [changed, ...items.filter((item) => item !== chosen)],
          deletedIds,
        });
        // Added even when a colleague's fact was overwritten under its id: his must stay and this
        // one must stand beside it.
        told.add(`${own.name}: ${changed.fact}`);
      }
      await own.sync();
    }
    let rounds = 0;
    for (let isBusy = true; isBusy; rounds++) {
      expect(rounds).toBeLessThan(5);
      isBusy = false;
      // The sync comes before ||, so a device still syncs when an earlier one was busy. The check
      // above allows five rounds at most.
      for (const each of devices) isBusy = (await each.sync()) || isBusy;
    }
    for (const each of devices) expect(factsOf(each)).toEqual([...told].sort());
  },
);

/**
 * An empty store that marks the fact with the id "key" as deleted.
 */
const GONE = JSON.stringify({ items: [], deletedIds: { key: '2026-03-02T00:00:00.000Z' } });

test('nor does any other road lead to a colleague’s fact', async () => {
  const code = 'firm-roads';
  const [, author, colleague] = await aFirm(code);
  author!.store = normalizeStore({ items: [{ id: 'key', fact: '열쇠는 화분 밑', author: author!.name }] });
  await author!.sync();
  const memos = () => colleague!.client.from('tq_memos');
  const title = '__AI_SECRETARY_MEMORY__';
  // These three requests may be refused or change nothing, so their errors aren't looked at. The
  // insert after them has to succeed, as the two rows expected below show.
  await memos().delete().eq('id', ID);
  await memos().update({ scope: 'work', content: '' }).eq('id', ID);
  await memos().update({ content: GONE }).eq('id', ID);
  await memos().insert({ workspace_id: code, id: 'newer', title, content: GONE }).throwOnError();
  const { data } = await memos()
    .select('id, content')
    .or(`scope.eq.ai_memory,title.eq.${title}`)
    .throwOnError();
  expect(data).toHaveLength(2);
  // The inserted row was sent without the fact, yet both rows must hold it when read.
  for (const { content } of data!)
    expect(normalizeStore(JSON.parse(content)).items).toMatchObject([{ fact: '열쇠는 화분 밑' }]);
});
