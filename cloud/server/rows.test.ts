/*
 * Sends requests through the Supabase client library to a cloud started for the purpose, and
 * checks that filters, refusals, written rows and pages come back as that library expects. All
 * tests share one client in one firm. The four memos written before the first test are what the
 * filter cases search, so no other test may leave a memo behind or change one. Tests that write
 * use other tables for it, and the refused requests must change nothing.
 */
import type { PostgrestFilterBuilder } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { device } from './devices.ts';
import { type Cloud, startCloud } from './index.ts';

const WS = 'firm-rows';
let cloud: Cloud;
let client: Awaited<ReturnType<typeof device>>;
beforeAll(async () => {
  cloud = await startCloud();
  client = await device(cloud, WS);
  // Each text holds characters that mean something in a filter, in SQL or in a pattern, and one
  // height is null. The ids are single letters, so that a result can be written as 'ad'. The
  // insert names the columns of all rows together, so `is_done` is sent as null for b, c and d.
  const memos = [
    { id: 'a', content: '간판 "LED", 3개', color: 'red', custom_height: 120, is_done: true },
    { id: 'b', content: "it's 50% (반값)", color: 'blue', custom_height: 90 },
    { id: 'c', content: 'back\\slash, or=(id.eq.a)', color: 'blue', custom_height: null },
    { id: 'd', content: '', color: '빨강, 파랑', custom_height: 200.5 },
  ].map((memo) => ({ ...memo, workspace_id: WS }));
  // The library returns an error instead of throwing it; without this line the filter cases would
  // run on an empty table.
  const { error } = await client.from('tq_memos').insert(memos);
  if (error) throw error;
});
afterAll(() => cloud.stop());

// biome-ignore lint/suspicious/noExplicitAny: the builder's own types need a generated schema.
type Query = PostgrestFilterBuilder<any, any, any, any>;
/**
 * A title, the filter and the ids it must find, joined in order. For 'gt and lte', 120 and 200.5
 * pass, 90 isn't above 90, and null fails any comparison: 'ad'. For 'or under not', c alone is
 * blue with an id other than b, so the rest remain: 'abd'.
 */
const FILTERS: [string, (query: Query) => Query, string][] = [
  ['eq with quotes and commas', (q) => q.eq('content', '간판 "LED", 3개'), 'a'],
  ['eq with a text that looks like a filter', (q) => q.eq('content', 'back\\slash, or=(id.eq.a)'), 'c'],
  ['eq with a text that looks like SQL', (q) => q.eq('content', "' or true --"), ''],
  ['neq', (q) => q.neq('color', 'blue'), 'ad'],
  ['gt and lte', (q) => q.gt('custom_height', 90).lte('custom_height', '200.5'), 'ad'],
  [
    'gte and lt on moments',
    (q) => q.gte('created_at', '2020-01-01T00:00:00Z').lt('created_at', '2020-01-02'),
    '',
  ],
  ['in with commas', (q) => q.in('color', ['red', '빨강, 파랑']), 'ad'],
  ['in of nothing', (q) => q.in('id', []), ''],
  ['not in', (q) => q.not('id', 'in', '(a,b)'), 'cd'],
  ['is null', (q) => q.is('custom_height', null), 'c'],
  ['not is', (q) => q.not('is_done', 'is', true), 'bcd'],
  ['like', (q) => q.like('content', '%50*%'), 'b'],
  ['ilike', (q) => q.ilike('content', '%led%'), 'a'],
  ['or', (q) => q.or('id.eq.a,and(color.eq.blue,custom_height.is.null)'), 'ac'],
  ['or with quoted values', (q) => q.or('content.eq."간판 \\"LED\\", 3개",color.in.("빨강, 파랑",x)'), 'ad'],
  ['or under not', (q) => q.or('not.and(color.eq.blue,id.neq.b)'), 'abd'],
];
test.each(FILTERS)('%s', async (_, filter, ids) => {
  // Without an order PostgreSQL may return rows in any sequence, and the joined ids would differ
  // from run to run.
  const { data, error } = await filter(client.from('tq_memos').select('id')).order('id');
  expect(error).toBeNull();
  expect(data?.map(({ id }: { id: string }) => id).join('')).toBe(ids);
});

/**
 * Each request is wrapped in a function because this table is built before beforeAll() has set
 * `client`.
 */
const REFUSED: [string, () => PromiseLike<{ error: unknown; status: number }>, number, string][] = [
  [
    'an unknown column in a row',
    () => client.from('tq_memos').insert({ id: 'x', deleted_at: 1 }),
    400,
    'PGRST204',
  ],
  [
    'an unknown column in one row of a list',
    () => client.from('tq_memos').upsert([{ id: 'x' }, { ids: 1 }]),
    400,
    'PGRST204',
  ],
  ['an unknown column in a selection', () => client.from('tq_memos').select('id,pin'), 400, '42703'],
  [
    'SQL in place of a column',
    () => client.from('tq_memos').select('id"; drop table tq_memos; --'),
    400,
    '42703',
  ],
  ['SQL in an order', () => client.from('tq_memos').select().order('(select 1)'), 400, '42703'],
  [
    'SQL in a conflict',
    () => client.from('tq_memos').upsert({ id: 'x' }, { onConflict: 'id) do nothing; --' }),
    400,
    'PGRST204',
  ],
  ['a table that is not there', () => client.from('pg_authid').select(), 404, 'PGRST205'],
  ['a table of another schema', () => client.from('private.passcodes').select(), 404, 'PGRST205'],
  ['a function with a wrong argument', () => client.rpc('workspace_exists', { id: 'x' }), 404, 'PGRST202'],
  ['an inner function', () => client.rpc('my_workspaces'), 404, 'PGRST202'],
  [
    'a value of the wrong kind',
    () => client.from('tq_events').select().eq('start_date', '내일'),
    400,
    '22007',
  ],
  [
    'a row without what it needs',
    () => client.from('tq_events').insert({ workspace_id: WS, title: '시공' }),
    400,
    '23502',
  ],
  [
    'a second row with the same key',
    () => client.from('tq_memos').insert({ id: 'a', workspace_id: WS }),
    409,
    '23505',
  ],
  ['one row of none', () => client.from('tq_memos').select().eq('id', 'x').single(), 406, 'PGRST116'],
  ['a change of everything', () => client.from('tq_memos').delete(), 400, '21000'],
];
test.each(REFUSED)('refuses %s', async (_, ask, status, code) => {
  // Status and code are compared, the wording of the message isn't.
  expect(await ask()).toMatchObject({ status, error: { code } });
});

test('a row comes back as it was written', async () => {
  // Values that are easily spoilt on the way: an amount beyond 32 bits, nested JSON with a
  // fraction and an empty list, a tab and a line break, a joined emoji, milliseconds in a moment,
  // and a null.
  const row = {
    id: crypto.randomUUID(),
    workspace_id: WS,
    title: '견적 — "특수" 문자\n\t👷‍♂️',
    start_date: '2026-03-02',
    end_date: '2026-03-04',
    amount: 1234567890123,
    attendees: ['u1'],
    quote_data: { items: [{ name: '채널', qty: 1.5 }], memo: '', files: [] },
    recurrence_until: null,
    updated_at: '2026-03-02T01:02:03.456+00:00',
  };
  await client.from('tq_events').upsert(row);
  // The same id again, so this goes through the conflict branch and must change the row instead of
  // adding one.
  const changed = await client
    .from('tq_events')
    .upsert({ ...row, is_done: true })
    .select()
    .single();
  expect(changed.data).toMatchObject({ ...row, is_done: true });
  const some = await client
    .from('tq_events')
    .update({ title: '끝' })
    .eq('id', row.id)
    .select('title')
    .maybeSingle();
  expect(some.data).toEqual({ title: '끝' });
  // The status is 204 because the deleted rows weren't asked back.
  expect((await client.from('tq_events').delete().eq('id', row.id)).status).toBe(204);
  expect((await client.from('tq_events').select().eq('id', row.id).maybeSingle()).data).toBeNull();
});

test('a read brings 1,000 rows at most, a paged one all of them once', async () => {
  const rows = Array.from({ length: 2300 }, (_, i) => ({
    id: `${i}`,
    workspace_id: WS,
    client_name: `거래처 ${i}`,
  }));
  expect((await client.from('tq_clients').insert(rows)).error).toBeNull();
  // A function, since each read needs a request of its own.
  const read = () => client.from('tq_clients').select('id', { count: 'exact' }).order('id');
  expect((await read().limit(5000)).data).toHaveLength(1000);
  // Asks for rows 0–999, 1000–1999 and 2000–2999; the last page has 300. The count must be 2300 on
  // each, as it covers the whole filter and not the page.
  const pages = await Promise.all([0, 1000, 2000].map((from) => read().range(from, from + 999)));
  expect(pages.map(({ count }) => count)).toEqual([2300, 2300, 2300]);
  // 2300 different ids among 1000 + 1000 + 300 rows: none is missing and none came twice.
  expect(new Set(pages.flatMap(({ data }) => data!.map(({ id }) => id))).size).toBe(2300);
  const head = await client.from('tq_clients').select('*', { count: 'exact', head: true });
  expect(head).toMatchObject({ count: 2300, data: null });
});
