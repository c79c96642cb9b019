/** The office's own cloud: the database of schema.sql behind the protocols of the client library. */

import crypto from 'node:crypto';
import fs from 'node:fs';
import http, { type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { openDatabase } from './database.ts';
import { allowPages, badRequest, json, Refusal, type Reply, type Request, readBody, send } from './http.ts';
import { log } from './log.ts';
import { realtimeService } from './realtime.ts';
import { rowsService } from './rows.ts';
import { callerOf, type Keys, loadKeys, signInService } from './sign-in.ts';
import { storageService } from './storage.ts';

export interface Cloud {
  url: string;
  /** The publishable key that the program asks for. */
  anonKey: string;
  /** Passes all row rules; for what the maker writes. */
  serviceKey: string;
  stop(): Promise<void>;
}

/** Without a folder everything lies in memory and is gone after `stop`. */
export async function startCloud({
  port = 0,
  dataDir,
}: {
  port?: number;
  dataDir?: string;
} = {}): Promise<Cloud> {
  // Uploaded files need a real folder even when nothing is kept, so a temporary one stands in and
  // `stop` removes it.
  const folder = dataDir ?? fs.mkdtempSync(path.join(os.tmpdir(), 'cloud-'));
  fs.mkdirSync(path.join(folder, 'files'), { recursive: true });
  // Has to come before this server writes its own note and opens the database; afterwards the
  // other server's note would be overwritten.
  await refuseSecond(folder);

  // New at each start. It tells this server apart from another program that happens to answer on
  // the port of an old note.
  const mark = crypto.randomUUID();
  const server = http.createServer();
  server.on('request', async (message, response) => {
    // Set before anything can fail, because a browser hides an answer without these headers from
    // the page, errors included.
    allowPages(message, response);
    if (message.method === 'OPTIONS') return send(response, { status: 204 });
    // Answered without waiting for `opening`, so a second server can recognise this one while its
    // database is still being opened.
    if (message.url === '/')
      return send(response, { status: 200, body: `"누브라 AI 비서 클라우드 ${mark}"` });
    try {
      // Requests that arrive early wait here until the services are open.
      send(response, await answer(message, await opening));
    } catch (error) {
      if (error instanceof Refusal) return send(response, json(error.status, error.answer));
      // The query is cut off, since filters in it carry values of the request.
      log(`${message.method} ${message.url?.split('?')[0]}`, error);
      send(response, json(500, { code: '500', message: 'Internal error, see the log of the cloud' }));
    }
  });
  // With port 0 the real port is known only after listening, so the note can't be written earlier.
  // It is written before the database opens, to warn off a second server from then on.
  const opening = listen(server, port).then(async (taken) => {
    fs.writeFileSync(path.join(folder, RUNNING), `${taken} ${mark}`);
    return openServices(server, folder, dataDir !== undefined);
  });
  try {
    const { keys, close } = await opening;
    return {
      url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
      anonKey: keys.publishable,
      serviceKey: keys.secret,
      async stop() {
        // New connections stop first, then the open ones are cut, and only then do the services
        // close. The temporary folder goes last, when the database no longer needs it.
        server.close();
        server.closeAllConnections();
        await close();
        if (!dataDir) fs.rmSync(folder, { recursive: true });
      },
    };
  } catch (error) {
    // Without this a failed start would leave the port taken and the process alive.
    server.close();
    throw error;
  }
}

/** Port and mark of the server that uses the folder. */
const RUNNING = 'running';

/** Two servers on one folder would destroy its data. */
async function refuseSecond(folder: string): Promise<void> {
  const note = path.join(folder, RUNNING);
  if (!fs.existsSync(note)) return;
  const [port, mark] = fs.readFileSync(note, 'utf8').split(' ');
  // A half-written note such as "8080 " gives an empty mark, and every answer includes the empty
  // text.
  if (!mark) return;
  // The note stays behind after a stop or a crash. If nobody answers on its port within five
  // seconds, the text is empty, doesn't include the mark, and the start goes on.
  const answer = await fetch(`http://127.0.0.1:${port}/`, { signal: AbortSignal.timeout(5000) }).then(
    (response) => response.text(),
    () => '',
  );
  if (answer.includes(mark))
    throw new Error(`이 자료 폴더의 클라우드가 이미 켜져 있습니다 (${port}번 포트).`);
}

const listen = (server: http.Server, port: number) =>
  new Promise<number>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, () => resolve((server.address() as AddressInfo).port));
  });

interface Services {
  keys: Keys;
  byName: Record<string, (request: Request) => Promise<Reply>>;
  close(): Promise<void>;
}

async function openServices(server: http.Server, folder: string, isKept: boolean): Promise<Services> {
  // Only a kept folder gives the database a path; the files are stored under `folder` in both
  // cases.
  const db = await openDatabase(isKept ? path.join(folder, 'database') : undefined);
  const keys = await loadKeys(db);
  const realtime = realtimeService(db, server, (token) => callerOf(token, keys));
  return {
    keys,
    byName: {
      rest: rowsService(db),
      auth: signInService(db, keys),
      storage: storageService(db, path.join(folder, 'files')),
      realtime: realtime.post,
    },
    async close() {
      // Realtime was built on the database, so it closes first.
      await realtime.close();
      await db.close();
    },
  };
}

function answer(message: IncomingMessage, { keys, byName }: Services): Promise<Reply> {
  // An address such as "//" can't be parsed, and `new URL` would throw an error that ends as a 500
  // instead of a 400.
  if (!URL.canParse(message.url ?? '/', 'http://cloud')) throw badRequest('The address is malformed');
  const { pathname, searchParams } = new URL(message.url ?? '/', 'http://cloud');
  // "/rest/v1/tq_events" gives the name "rest" and the rest "tq_events". Without a match both are
  // empty and no service is found.
  const [, name = '', rest = ''] = /^\/(\w+)\/v1\/(.*)$/.exec(pathname) ?? [];
  // A plain lookup would also find inherited members, for instance under the name "constructor".
  const service = Object.hasOwn(byName, name) ? byName[name] : undefined;
  if (!service) throw new Refusal(404, { message: 'no such address' });
  const headers = message.headers as Request['headers'];
  // A bearer token goes before the `apikey` header, which counts only when there is none.
  const token = /^Bearer (.+)$/i.exec(headers.authorization ?? '')?.[1] ?? headers.apikey ?? '';
  // Public files are read as "anon" whatever the headers say, so their token isn't examined at
  // all.
  const isPublicFile = name === 'storage' && rest.startsWith('object/public/');
  return service({
    method: message.method ?? 'GET',
    path: rest,
    query: searchParams,
    headers,
    caller: isPublicFile ? { role: 'anon', claims: {} } : callerOf(token, keys),
    from: message.socket.remoteAddress ?? '',
    body: () => readBody(message),
  });
}
