/** A way past the browser's debugging pipe for what is large or must be answered while the page waits. */
import { once } from 'node:events';
import http from 'node:http';
import type { AddressInfo } from 'node:net';

/** Answers a page: the rest of the address that it asked, and the text that it sent. */
export type DoorKeeper = (wish: string, text: string) => string;
const keepers = new Map<string, DoorKeeper>();

async function openDoor(): Promise<number> {
  const server = http.createServer(async (request, response) => {
    const [, key = '', wish = ''] = /^\/([^/]+)\/(.*)$/.exec(request.url ?? '') ?? [];
    const keeper = keepers.get(key);
    const parts: Buffer[] = [];
    for await (const part of request) parts.push(part);
    response.setHeader('Access-Control-Allow-Origin', '*');
    response.statusCode = keeper ? 200 : 404;
    response.end(keeper?.(wish, Buffer.concat(parts).toString()));
  });
  server.listen(0, '127.0.0.1').unref();
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

let port: Promise<number> | undefined;

/** Gives a page its own address here; nobody else can guess the key. */
export async function sideDoorFor(key: string, keeper: DoorKeeper): Promise<string> {
  port ??= openDoor();
  keepers.set(key, keeper);
  return `http://127.0.0.1:${await port}/${key}/`;
}
export const closeSideDoor = (key: string) => keepers.delete(key);
