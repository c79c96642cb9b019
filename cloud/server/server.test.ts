/*
 * Checks the cloud server from outside, through the Supabase client and plain HTTP. The first test
 * runs it as a child process on one temporary data folder, kills it in the middle of writing in
 * three rounds, and then opens the same folder in this process. The next two tests each start a
 * cloud of their own and stop it at their end, and the last calls the device limit directly with
 * made-up times. The folder and the handle of the latest child are shared with the cleanup at the
 * end, which has to end the child before it deletes the folder.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import crypto from 'node:crypto';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { AuthResponse, Session, SupabaseClient } from '@supabase/supabase-js';
import { afterAll, expect, test } from 'vitest';
import { eventually } from '../../test/eventually.ts';
import { connect, device } from './devices.ts';
import { startCloud } from './index.ts';
import { mayAdd } from './sign-in.ts';

const dataDir = fs.mkdtempSync(path.join(os.tmpdir(), 'cloud-test-'));
/**
 * Set by each launch, so that a child is ended even when an expectation fails before the test
 * kills it.
 */
let running: ChildProcess | undefined;
afterAll(() => {
  running?.kill('SIGKILL');
  fs.rmSync(dataDir, { recursive: true });
});

/** The server as an office runs it: a process of its own. */
async function launch() {
  const script = path.resolve(import.meta.dirname, '../../scripts/cloud.mjs');
  // Port 0 asks for whichever port is free, so the address differs from launch to launch and has
  // to be read from the output.
  const child = spawn(process.execPath, [script, '--port=0', `--data=${dataDir}`]);
  running = child;
  let said = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (said += text));
  // The address and the key are taken from the output without a check for a missing match, so both
  // must have been printed by the time this text appears.
  await eventually(() => expect(said).toContain('Ctrl+C'));
  const url = /http:\/\/[\d.]+:\d+/.exec(said)![0];
  const anonKey = /sb_publishable_\S+/.exec(said)![0];
  // The wait for the exit is set up before the signal is sent, so the exit can't be missed.
  // Whoever awaits this knows that the process is gone and the folder can be opened again.
  return { url, anonKey, kill: () => Promise.all([once(child, 'exit'), child.kill('SIGKILL')]) };
}

/**
 * Reads page by page until one has fewer than 1000 rows. With 2300 memos the ranges start at 0,
 * 1000 and 2000, and the last brings 300; with exactly 1000, a second, empty page ends the loop.
 * The fixed order by id keeps pages from overlapping.
 */
async function allMemos(client: SupabaseClient): Promise<string[]> {
  const ids: string[] = [];
  for (let isShort = false; !isShort; ) {
    const { data } = await client
      .from('tq_memos')
      .select('id')
      .order('id')
      .range(ids.length, ids.length + 999);
    ids.push(...data!.map(({ id }) => id));
    isShort = data!.length < 1000;
  }
  return ids;
}

test('what was acknowledged survives a kill at any moment', async () => {
  const acknowledged: string[] = [];
  const files: [string, string][] = [];
  // Carried from round to round: the first signs in anew, the later ones refresh with a token from
  // before the kill, so the sign-in has to survive as well.
  let session: Session | null = null;
  const keys = new Set<string>();

  for (const count of [8, 30, 70]) {
    const cloud = await launch();
    keys.add(cloud.anonKey);
    const client = connect(cloud);
    const signedIn: AuthResponse = session
      ? await client.auth.refreshSession(session)
      : await client.auth.signInAnonymously();
    expect(signedIn.error).toBeNull();
    session = signedIn.data.session;
    await client.rpc('open_workspace', { code: 'firm-kill', may_create: true });
    // More memos than these may be there: a row can be stored although the kill cut off its
    // answer. Only a missing one is a failure.
    expect(await allMemos(client)).toEqual(expect.arrayContaining(acknowledged));
    for (const [url, content] of files) {
      // The noted address has the port of an earlier process, so only its path is used, on the
      // address of the current one.
      const path = new URL(url).pathname;
      expect(await (await fetch(cloud.url + path)).text()).toBe(content);
    }

    let isAlive = true;
    const before = acknowledged.length;
    const write = async (writer: string) => {
      for (let i = 0; isAlive; i++) {
        const id = crypto.randomUUID();
        const row = { id, workspace_id: 'firm-kill', content: `${writer} ${i}`.repeat(200) };
        // An id is noted only after an answer without an error, which is what makes it a promise
        // of the server.
        if (!(await client.from('tq_memos').insert(row)).error) acknowledged.push(id);
        // Goes on to the upload for i = 0, 5, 10 and so on; the other turns write a memo only.
        if (i % 5) continue;
        const bucket = client.storage.from('cal-attachments');
        const name = `velmar/firm-kill/2026-03/${id}.txt`;
        const sent = await bucket.upload(name, Buffer.from(id), { contentType: 'text/plain' });
        if (!sent.error) files.push([bucket.getPublicUrl(name).data.publicUrl, id]);
      }
    };
    const writers = ['a', 'b', 'c'].map(write);
    while (acknowledged.length < before + count) await new Promise((resolve) => setTimeout(resolve, 1));
    // The writers are still sending while the process dies, so the kill can fall into open
    // requests. The flag is cleared only afterwards; requests that fail in between are not noted,
    // and the loops then run out.
    await cloud.kill();
    isAlive = false;
    await Promise.all(writers);
  }
  const cloud = await startCloud({ dataDir });
  keys.add(cloud.anonKey);
  expect(keys.size).toBe(1);
  // The first cloud still holds the folder here, so a second one on it has to be refused.
  await expect(startCloud({ dataDir })).rejects.toThrow('이미 켜져 있습니다');
  expect(await allMemos(await device(cloud, 'firm-kill'))).toEqual(expect.arrayContaining(acknowledged));
  await cloud.stop();
});

test('files: members write into the folder of their firm, whoever has the address reads', async () => {
  const cloud = await startCloud();
  const [member, stranger] = [await device(cloud, 'ABC-사무실'), await device(cloud, 'firm-2')];
  const folder = (await member.from('tq_workspaces').select('folder').single()).data!.folder;
  // The Korean letters and the space in the name test that it comes through the encoding of
  // addresses unchanged.
  const name = `velmar/${folder}/2026-03/ev_0123 견적.webp`;
  const put = (client: typeof member, content: string, upsert: boolean, bucket = 'cal-attachments') =>
    client.storage.from(bucket).upload(name, new Blob([content], { type: 'image/webp' }), {
      upsert,
      cacheControl: '31536000',
    });
  expect((await put(member, 'eins', true)).error).toBeNull();
  expect((await put(member, 'zwei', true)).data?.path).toBe(name);
  // Without upsert an existing file stays as it is, which is why the content read at the end is
  // still 'zwei'.
  expect((await put(member, 'drei', false)).error?.message).toContain('already exists');
  expect((await put(stranger, 'fremd', true)).error?.message).toContain('row-level security');
  expect((await put(member, 'x', false, 'nowhere')).error).not.toBeNull();
  const share = (content: string, type: string) =>
    stranger.storage
      .from('pelmo-lounge')
      .upload(`lounge/${crypto.randomUUID()}`, new Blob([content], { type }));
  expect((await share('webp', 'image/webp')).error).toBeNull();
  expect((await share('<script>', 'text/html')).error?.message).toContain('not supported');
  expect((await share('x'.repeat(1_100_000), 'image/webp')).error?.message).toContain('maximum');
  const { publicUrl } = member.storage.from('cal-attachments').getPublicUrl(name).data;
  // Fetched without a key or token: the address alone is enough to read.
  const answer = await fetch(publicUrl);
  expect(answer.headers.get('content-type')).toBe('image/webp');
  expect(answer.headers.get('cache-control')).toBe('max-age=31536000');
  expect(await answer.text()).toBe('zwei');
  await cloud.stop();
});

test('an access token is believed only as it was signed', async () => {
  const cloud = await startCloud();
  const client = await device(cloud, 'firm-1');
  expect((await client.auth.getUser()).data.user?.is_anonymous).toBe(true);
  const [head, body, signature] = (await client.auth.getSession()).data.session!.access_token.split('.');
  const claims = JSON.parse(Buffer.from(body!, 'base64url').toString());
  const read = async (token: string) => {
    const headers = { apikey: cloud.anonKey, authorization: `Bearer ${token}` };
    return (await fetch(`${cloud.url}/rest/v1/tq_workspaces?select=workspace_id`, { headers })).status;
  };
  // Changes some claims and keeps the rest, so that a refusal is due to the signature and not to a
  // claim left out.
  const forge = (changes: object) =>
    Buffer.from(JSON.stringify({ ...claims, ...changes })).toString('base64url');
  expect(await read(`${head}.${body}.${signature}`)).toBe(200);
  expect(await read(`${head}.${forge({ sub: crypto.randomUUID() })}.${signature}`)).toBe(401);
  const none = Buffer.from('{"alg":"none","typ":"JWT"}').toString('base64url');
  expect(await read(`${none}.${forge({ role: 'service_role' })}.`)).toBe(401);
  expect(await read('')).toBe(401);

  // Taken before signing out, because the client forgets its session then.
  const { refresh_token } = (await client.auth.getSession()).data.session!;
  await client.auth.signOut();
  expect((await connect(cloud).auth.refreshSession({ refresh_token })).error?.code).toBe(
    'refresh_token_not_found',
  );
  await cloud.stop();
});

test('one address adds thirty devices an hour, this PC itself as many as it likes', () => {
  const seen = new Map<string, number[]>();
  const add = (address: string, minute: number) => mayAdd(seen, address, minute * 60_000);
  for (let i = 0; i < 30; i++) expect(add('192.168.0.7', i)).toBe(true);
  // At minute 59 all thirty entries, from minutes 0 to 29, are less than an hour old. At minute 60
  // the one from minute 0 is exactly an hour old and no longer counts, so one place is free.
  expect(add('192.168.0.7', 59)).toBe(false);
  expect(add('192.168.0.8', 59)).toBe(true);
  expect(add('192.168.0.7', 60)).toBe(true);
  for (let i = 0; i < 40; i++) expect(add('::ffff:127.0.0.1', 0)).toBe(true);
});
