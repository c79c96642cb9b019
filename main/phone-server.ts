/** Serves the page to phones and other PCs of the local network: the page's own files and nothing else. */
import dgram from 'node:dgram';
import { once } from 'node:events';
import fs from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { app, shell } from 'electron';
import { settings } from '#settings';
import type { Handlers } from './handlers';
import { APP_DIR } from './host';

const FIRST_PORT = 18765;
const LAST_PORT = 18775;
const PAGE = 'index.html';

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.wav': 'audio/wav',
};

const isFile = (file: string) => fs.statSync(file, { throwIfNoEntry: false })?.isFile() ?? false;

function decoded(pathname: string): string {
  try {
    return decodeURIComponent(pathname);
  } catch {
    return pathname;
  }
}

/** One file name directly in `src` or `assets`; every other path, whatever its spelling, is the page. */
function fileFor(target: string, appDir: string): string {
  const { pathname } = new URL(target, 'http://localhost');
  const [, folder = 'src', name] = /^\/+(?:(src|assets)\/)?([^/\\]+)$/.exec(decoded(pathname)) ?? [];
  const file = name && path.join(appDir, folder, name);
  return file && isFile(file) ? file : path.join(appDir, 'src', PAGE);
}

/** The part that a request asks for, first and last byte; null for one that the file doesn't have. */
function requestedPart(range: string | undefined, size: number): [number, number] | null | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? [];
  // Several parts at once may be answered with the whole file.
  if (!from && !to) return undefined;
  const first = from ? Number(from) : Math.max(0, size - Number(to));
  const last = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return first <= last ? [first, last] : null;
}

export const servePage =
  (appDir: string): http.RequestListener =>
  (request, response) => {
    const answer = (status: number, type: string, body: string | Buffer, headers = {}) =>
      response.writeHead(status, { 'Content-Type': type, 'Cache-Control': 'no-cache', ...headers }).end(body);
    try {
      const file = fileFor(request.url ?? '/', appDir);
      if (!isFile(file)) return answer(404, 'text/plain; charset=utf-8', 'Not found');
      const type = CONTENT_TYPES[path.extname(file).toLowerCase()] ?? 'application/octet-stream';
      const { size, mtimeMs } = fs.statSync(file);
      const tag = { ETag: `"${size}-${mtimeMs}"` };
      // The browser keeps the file, and with the page's script what it has compiled of it.
      if (request.headers['if-none-match'] === tag.ETag) return answer(304, type, '', tag);
      const content = fs.readFileSync(file);
      // Phones play a sound only from a server that gives them parts of it.
      const part = requestedPart(request.headers.range, content.length);
      if (part === undefined) return answer(200, type, content, { 'Accept-Ranges': 'bytes', ...tag });
      if (!part) return answer(416, type, '', { 'Content-Range': `bytes */${content.length}` });
      const [first, last] = part;
      return answer(206, type, content.subarray(first, last + 1), {
        'Content-Range': `bytes ${first}-${last}/${content.length}`,
      });
    } catch (error) {
      console.error('Phone server error:', error);
      return answer(500, 'text/plain; charset=utf-8', 'Server error');
    }
  };

async function listenOnFreePort(listener: http.RequestListener, lastPort: number): Promise<number> {
  const ports = Array.from({ length: LAST_PORT - FIRST_PORT + 1 }, (_, i) => FIRST_PORT + i);
  for (const port of new Set([lastPort || FIRST_PORT, ...ports])) {
    const server = http.createServer(listener).listen(port, '0.0.0.0');
    try {
      await once(server, 'listening');
      return (server.address() as AddressInfo).port;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    }
  }
  throw new Error(`휴대폰 접속용 포트(${FIRST_PORT}~${LAST_PORT})가 모두 사용 중입니다.`);
}

export const phonePages = servePage(APP_DIR);

let listening: Promise<number> | undefined;

/** Starts the server once, at the port that it had the last time; after a failure the next call tries again. */
export async function startLocalMobileWebServer(
  listener = phonePages,
  lastPort = 0,
): Promise<{ ip: string; port: number; url: string }> {
  listening ??= listenOnFreePort(listener, lastPort).catch((error) => {
    listening = undefined;
    throw error;
  });
  const port = await listening;
  const ip = await getPrimaryLanIp();
  return { ip, port, url: `http://${ip}:${port}/` };
}

const isLanAddress = (address: string) => address !== '127.0.0.1' && !address.startsWith('169.254.');

/** The address of the interface that the system would use to reach the internet. Nothing is sent. */
async function getPrimaryLanIp(): Promise<string> {
  const socket = dgram.createSocket('udp4');
  try {
    socket.connect(80, settings.lanProbeAddress);
    await once(socket, 'connect');
    const { address } = socket.address();
    return isLanAddress(address) ? address : getFallbackLanIp();
  } catch {
    // No route to the internet: the list of interfaces knows the address of the office network.
    return getFallbackLanIp();
  } finally {
    socket.close();
  }
}

const VIRTUAL_ADAPTER = /vEthernet|WSL|VirtualBox|VMware|Hyper-V|Docker/i;

export function getFallbackLanIp(): string {
  const addresses = Object.entries(os.networkInterfaces())
    .filter(([name]) => !VIRTUAL_ADAPTER.test(name))
    .flatMap(([, entries]) => entries ?? [])
    .filter((entry) => entry.family === 'IPv4' && !entry.internal && isLanAddress(entry.address))
    .map((entry) => entry.address);
  return addresses.find((address) => address.startsWith('192.168.')) ?? addresses[0] ?? '127.0.0.1';
}

/** A folder to drag onto the upload page of the firm's static-site host. */
function prepareDeployFolder(): string {
  const prepared = path.join(APP_DIR, 'Netlify_드래그업로드용_폴더');
  if (fs.existsSync(prepared)) return prepared;
  const folder = path.join(app.getPath('userData'), '모바일웹_무료배포_폴더');
  fs.mkdirSync(folder, { recursive: true });
  for (const name of [PAGE, 'app.js', 'styles.css', 'zodaz-seed-db.js', 'zodaz-boq-studio.js']) {
    fs.copyFileSync(path.join(APP_DIR, 'src', name), path.join(folder, name));
  }
  return folder;
}

export const phoneHandlers = {
  getLocalMobileUrl: async () => ({ ok: true, ...(await startLocalMobileWebServer()) }),

  openNetlifyDeployHelper: async () => {
    if (!settings.siteUploadUrl) return { ok: false, error: '웹 배포 페이지 주소가 설정되어 있지 않습니다.' };
    const deployDir = prepareDeployFolder();
    const problem = await shell.openPath(deployDir);
    if (problem) return { ok: false, error: problem };
    await shell.openExternal(settings.siteUploadUrl);
    return { ok: true, deployDir };
  },
} satisfies Partial<Handlers>;
