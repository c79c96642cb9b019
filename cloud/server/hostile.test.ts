/** Requests that no page of ours sends: each is refused, and the server goes on. */
import { once } from 'node:events';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import WebSocket from 'ws';
import { device } from './devices.ts';
import { type Cloud, startCloud } from './index.ts';

let cloud: Cloud;
let client: Awaited<ReturnType<typeof device>>;
let token: string;
beforeAll(async () => {
  cloud = await startCloud();
  client = await device(cloud, 'firm-1');
  // The raw requests below carry this token, so they come from a signed-in member of the firm and
  // not from a nameless caller.
  token = (await client.auth.getSession()).data.session!.access_token;
});
// A refusal alone doesn't prove that the server is well. After each test the member must still
// read its one workspace row, so a request that took the server or the database down fails the
// test that sent it.
afterEach(async () => {
  expect((await client.from('tq_workspaces').select('workspace_id')).data).toHaveLength(1);
});
afterAll(() => cloud.stop());

/**
 * A depth of 3 gives "[[[]]]", which is valid JSON, so only its depth can be the reason for a
 * refusal.
 */
const nested = (depth: number) => '['.repeat(depth) + ']'.repeat(depth);
/**
 * `JSON.stringify` adds the quotes, so the bodies below insert it bare. A Hangul syllable takes
 * three bytes in UTF-8, which makes about 180,000 bytes.
 */
const long = JSON.stringify('가'.repeat(60_000));

test.each<[string, string, string?]>([
  ['deep JSON', 'rest/v1/rpc/push_rows', `{"target":"tq_events","changes":${nested(10_000)}}`],
  [
    'deep JSON inside a text',
    'rest/v1/rpc/push_rows',
    `{"target":"tq_events","changes":"${nested(10_000)}"}`,
  ],
  ['deep JSON in a filter', `rest/v1/tq_events?quote_data=eq.${'['.repeat(15_000)}`],
  ['deep brackets in a filter', `rest/v1/tq_memos?or=${'(or'.repeat(3000)}(id.eq.1${')'.repeat(3001)}`],
  ['a long code', 'rest/v1/rpc/open_workspace', `{"code":${long},"may_create":true}`],
  ['a long code to look up', 'rest/v1/rpc/workspace_exists', `{"code":${long}}`],
  ['a long PIN', 'rest/v1/rpc/claim_ownership', `{"code":"firm-1","pin":${long}}`],
  ['null for a function', 'rest/v1/rpc/open_workspace', 'null'],
  ['null for a sign-in', 'auth/v1/signup', 'null'],
  ['null for a broadcast', 'realtime/v1/api/broadcast', 'null'],
  ['a broadcast without messages', 'realtime/v1/api/broadcast', '{"messages":[null]}'],
  ['a bad escape in a table', 'rest/v1/%E0%A4%A'],
  ['a bad escape in a file', 'storage/v1/object/public/cal-attachments/%zz'],
  ['a zero character in a file', 'storage/v1/object/public/cal-attachments/%00'],
  ['a bad escape in a topic', 'realtime/v1/api/broadcast/%zz/events/x', '{}'],
])('%s is a 400', async (_, address, body) => {
  const headers = { apikey: cloud.anonKey, authorization: `Bearer ${token}` };
  // A row without a third element is sent as GET, one with a body as POST; even "{}" and "null"
  // are texts that aren't empty.
  const answer = await fetch(`${cloud.url}/${address}`, { method: body ? 'POST' : 'GET', headers, body });
  expect(answer.status).toBe(400);
});

test('a deeply nested presence closes its own socket only', async () => {
  const join = async () => {
    const socket = new WebSocket(
      `${cloud.url.replace('http', 'ws')}/realtime/v1/websocket?apikey=${cloud.anonKey}`,
    );
    await once(socket, 'open');
    socket.send('["1","1","realtime:open","phx_join",{}]');
    await once(socket, 'message');
    return socket;
  };
  const [other, hostile] = [await join(), await join()];
  // `checkJsonDepth` throws at the 101st open bracket, long before these 20,000 are parsed.
  hostile.send(`["1","2","realtime:open","presence",{"event":"track","payload":{"a":${nested(20_000)}}}]`);
  await once(hostile, 'close');
  // The heartbeat goes out only after the hostile socket has closed, so its "ok" shows that the
  // other connection outlived that.
  other.send('[null,"3","phoenix","heartbeat",{}]');
  expect(String((await once(other, 'message'))[0])).toContain('"ok"');
  other.close();
});

test.each([
  ['text/html', 'text/plain; charset=utf-8'],
  ['image/svg+xml', 'image/svg+xml'],
])('an uploaded %s file can run no script', async (contentType, servedAs) => {
  const bucket = client.storage.from('cal-attachments');
  const name = `velmar/firm-1/${contentType}`;
  expect((await bucket.upload(name, Buffer.from('<script>1</script>'), { contentType })).error).toBeNull();
  const { headers } = await fetch(bucket.getPublicUrl(name).data.publicUrl);
  // HTML loses its type and is shown as text. SVG keeps its type, so there the sandbox policy
  // alone stops the script.
  expect([headers.get('content-type'), headers.get('content-security-policy')]).toEqual([
    servedAs,
    'sandbox',
  ]);
});
