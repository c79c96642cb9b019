/**
 * On a PC without a screen the calendar's window is a browser, on whichever device: it gets the page with a bridge to this
 * host, whose store file is then the only copy that counts. One browser has it at a time, as a PC has one window.
 */
import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import type http from 'node:http';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import type { StoredSnapshot } from '../channels';
import { loadConfig, saveConfig } from '../config';
import { answerRequest, type Handlers } from '../handlers';
import { APP_DIR, HOST_ID } from '../host';
import { DATA_DIR } from '../store/data-folder';
import { readJsonFile, writeJsonSafely } from '../store/safe-file';
import { LATE, type LateRows, LEFT, OFFERED, RESTARTED, TAKEN, TURN, type Turn } from './offered';
import script from './page-bridge.ts?inline';

const SCRIPT = '/pc-bridge.js';
const KEY = 'pc';
const RUN = randomUUID();
const YEAR = 31_536_000;
const HTML = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' };

/** Whoever types the address without its key would begin a calendar of his own. Phones that were invited go on. */
const NO_KEY = `<!doctype html><html lang="ko"><meta charset="utf-8"><title>누브라 AI 비서</title>
<script>if (localStorage.getItem('zodaz_workspace_id')) location.replace('/src/index.html');</script>
<p>이 PC의 달력은 프로그램을 켤 때 나온 주소로 열립니다. 그 주소를 끝까지 복사해 넣으세요.</p></html>`;

const accessOf = () => loadConfig().withoutScreen ?? { key: '', browser: '', address: '' };

/** The address that opens this PC's calendar: the same at each start, as long as the port is free. */
export function openAddress(server: string): string {
  const access = accessOf();
  const key = access.key || randomUUID();
  const address = `${server}?${KEY}=${key}`;
  saveConfig({ withoutScreen: { ...access, key, address } });
  return address;
}

/** Where the program runs that was started without a screen; empty for one with a window. */
export const presentAddress = () => accessOf().address;

/** A program with a window has no such address. */
export function forgetAddress(): void {
  const access = accessOf();
  if (access.address) saveConfig({ withoutScreen: { ...access, address: '' } });
}

/** A browser that has lost its line says nothing more. */
const LONGEST_FAREWELL = 5000;

/** Saves are numbered, and the browser that had the calendar before may have counted on: this copy has to be the later one. */
const COUNT_AHEAD = 1000;
function countedAhead(answer: unknown): unknown {
  const store = typeof answer === 'string' && answer.startsWith('{') ? JSON.parse(answer) : answer;
  if (typeof store !== 'object' || store === null) return answer;
  return { ...store, saveCount: ((store as StoredSnapshot).saveCount ?? 0) + COUNT_AHEAD };
}

function fail(pathname: string, error: unknown, response: http.ServerResponse): void {
  console.error(`[${pathname}]`, error);
  response.writeHead(500).end();
}

const LATE_FILE = path.join(DATA_DIR, `late_rows_${HOST_ID}.json`);
/** They stay on the disk until the browser that has the calendar has saved them. */
function lateRows(): readonly LateRows[] {
  const read = readJsonFile(LATE_FILE, Array.isArray);
  if (read.state === 'unreadable') throw read.error;
  return read.state === 'read' ? (read.value as LateRows[]) : [];
}

export function serveCalendar(handlers: Handlers, others: http.RequestListener): http.RequestListener {
  /** Each with its workspace. */
  const waiting = new Map<http.ServerResponse, string>();
  /** It has read this PC's store, and hasn't saved it yet. */
  let isNewHere = false;

  let hasLeft = () => {};

  function passOn(): void {
    const late = waiting.size ? lateRows() : [];
    for (const [response, workspaceId] of waiting) {
      const own = late.filter((each) => each.workspaceId === workspaceId);
      if (!own.length) continue;
      waiting.delete(response);
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(own));
      return;
    }
  }

  /** The browser that has the calendar first saves what was typed there within the last moments. */
  async function handOver(browser: string): Promise<void> {
    if (accessOf().browser === browser) return;
    if (waiting.size) {
      const farewell = new Promise<void>((resolve) => {
        hasLeft = resolve;
      });
      for (const response of waiting.keys()) response.writeHead(TAKEN).end();
      waiting.clear();
      await Promise.race([farewell, pause(LONGEST_FAREWELL, undefined, { ref: false })]);
    }
    isNewHere = true;
    saveConfig({ withoutScreen: { ...accessOf(), browser } });
  }

  let handingOver = Promise.resolve();

  async function sendPage(browser: string, response: http.ServerResponse): Promise<void> {
    handingOver = handingOver.then(() => handOver(browser));
    await handingOver;
    const page = fs.readFileSync(path.join(APP_DIR, 'src/index.html'), 'utf8');
    const cookie = `${KEY}=${accessOf().key}.${browser}; Path=/; Max-Age=${YEAR}; HttpOnly; SameSite=Strict`;
    response
      .writeHead(200, { ...HTML, 'Set-Cookie': cookie })
      .end(page.replace('<script src="app.js">', (app) => `<script src="${SCRIPT}?${RUN}"></script>${app}`));
  }

  async function answer(
    method: string,
    browser: string,
    request: http.IncomingMessage,
    response: http.ServerResponse,
  ) {
    if (browser !== accessOf().browser) return response.writeHead(TAKEN).end();
    if (method === TURN) {
      const { workspaceId, saved }: Turn = JSON.parse(await text(request));
      if (saved.length)
        writeJsonSafely(
          LATE_FILE,
          lateRows().filter(({ id }) => !saved.includes(id)),
          Array.isArray,
        );
      waiting.set(response, workspaceId);
      response.on('close', () => waiting.delete(response));
      return passOn();
    }
    if (method === LEFT) {
      hasLeft();
      return response.writeHead(204).end();
    }
    const offered = OFFERED.find((name) => name === method);
    if (!offered) return response.writeHead(404).end();
    const { argument } = JSON.parse(await text(request));
    let result = await answerRequest(handlers, offered, argument);
    if (offered === 'loadLocalDb' && isNewHere) result = countedAhead(result);
    if (offered === 'saveLocalDb') isNewHere = false;
    return response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify({ result }));
  }

  async function keepLate(request: http.IncomingMessage, response: http.ServerResponse) {
    const late: LateRows = JSON.parse(await text(request));
    writeJsonSafely(LATE_FILE, [...lateRows(), late], Array.isArray);
    response.writeHead(204).end();
    passOn();
  }

  return (request, response) => {
    const { pathname, search, searchParams } = new URL(request.url ?? '/', 'http://localhost');
    const [, key, browser = ''] = /(?:^|;\s*)pc=([^;.]+)\.([^;]+)/.exec(request.headers.cookie ?? '') ?? [];
    const isKnown = key === accessOf().key;
    if (pathname.startsWith('/host/')) {
      if (!isKnown) return response.writeHead(403).end();
      if (pathname === `/host/${LATE}`)
        return keepLate(request, response).catch((error) => fail(pathname, error, response));
      if (search !== `?${RUN}`) return response.writeHead(RESTARTED).end();
      return answer(pathname.slice('/host/'.length), browser, request, response).catch((error) =>
        fail(pathname, error, response),
      );
    }
    if (pathname === SCRIPT)
      return response.writeHead(200, { 'Content-Type': 'text/javascript; charset=utf-8' }).end(script);
    const isInvited = searchParams.size > 0 && !searchParams.has(KEY);
    if (pathname !== '/' || isInvited) return others(request, response);
    if (isKnown || searchParams.get(KEY) === accessOf().key)
      return sendPage(isKnown ? browser : randomUUID(), response).catch((error) =>
        fail(pathname, error, response),
      );
    return response.writeHead(200, HTML).end(NO_KEY);
  };
}
