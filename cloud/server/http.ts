/*
 * Gives the services plain request and reply values in place of Node's own message objects, and
 * holds the checks that they share. A body is collected under a size limit, then checked for depth
 * and only then parsed. Whatever fails a check throws a `Refusal`, which the server's request
 * handler catches and sends as JSON with its status. The headers for pages must be set before a
 * reply is sent, because sending writes the head and ends the response.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Caller } from './database.ts';

export interface Request {
  method: string;
  /** Path behind the service's prefix, still percent-encoded. */
  path: string;
  query: URLSearchParams;
  headers: Record<string, string | undefined>;
  caller: Caller;
  /** Address of the device, to slow down what is sent in bulk. */
  from: string;
  /**
   * The server backs this with the connection's stream, which can be read once, so a service
   * should keep the result and not call it again.
   */
  body(): Promise<Buffer>;
}

export interface Reply {
  status: number;
  body?: string | Buffer;
  headers?: Record<string, string>;
}

/** Ends a request with this answer. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly answer: Record<string, unknown>,
  ) {
    super(String(answer.message ?? answer.msg ?? status));
  }
}

export const json = (status: number, value: unknown): Reply => ({ status, body: JSON.stringify(value) });

export const badRequest = (message: string) =>
  new Refusal(400, { code: 'PGRST102', message, details: null, hint: null });

/**
 * The limit itself is allowed: 100 open brackets pass and the 101st is refused.
 */
const MAX_DEPTH = 100;

/** Deep nesting overflows the stack of `JSON.stringify`, and that of the database, which doesn't recover. */
export function checkJsonDepth(text: string): void {
  let depth = 0;
  let isQuoted = false;
  for (let i = 0; i < text.length; i++) {
    const char = text[i];
    // Brackets inside a text don't count. There a backslash also skips the character after it, so
    // the escaped quote in "a\"[" doesn't end the text.
    if (char === '"') isQuoted = !isQuoted;
    else if (isQuoted) i += Number(char === '\\');
    else if (char === ']' || char === '}') depth--;
    else if ((char === '[' || char === '{') && ++depth > MAX_DEPTH)
      throw badRequest('JSON is nested too deeply');
  }
}

/** An object or a list. */
export async function parseBody(request: Request): Promise<object> {
  // An empty body counts as an empty object, so a call without arguments needs none.
  const text = (await request.body()).toString('utf8') || '{}';
  checkJsonDepth(text);
  let body: unknown;
  try {
    body = JSON.parse(text);
  } catch {
    throw badRequest('Empty or invalid json');
  }
  // `typeof null` is "object" too, so null needs its own check.
  if (typeof body !== 'object' || body === null) throw badRequest('The body must be an object or a list');
  return body;
}

export function decodePath(text: string): string {
  // "%00" is a valid escape that `decodeURIComponent` would accept, so it has to be refused
  // beforehand.
  if (text.includes('%00')) throw badRequest('The address has a zero character');
  try {
    return decodeURIComponent(text);
  } catch {
    throw badRequest('The address has a malformed percent escape');
  }
}

const MAX_BODY = 64 * 1024 * 1024;

export async function readBody(message: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of message) {
    // Counted before the part is kept, so no more than 64 MiB are ever collected, whatever length
    // the sender announced.
    size += part.length;
    if (size > MAX_BODY) throw new Refusal(413, { code: '413', message: 'The request is too large' });
    parts.push(part);
  }
  return Buffer.concat(parts);
}

/** The page is opened from disk (origin "null") or from a phone server, so every origin may ask. */
export function allowPages(message: IncomingMessage, response: ServerResponse): void {
  response.setHeader('access-control-allow-origin', '*');
  response.setHeader('access-control-expose-headers', 'content-range, x-supabase-api-version');
  if (message.method !== 'OPTIONS') return;
  response.setHeader('access-control-allow-methods', 'GET, HEAD, POST, PUT, PATCH, DELETE');
  // Echoes the headers that the browser asks about, so a new header of the client library needs no
  // change here.
  response.setHeader(
    'access-control-allow-headers',
    message.headers['access-control-request-headers'] ?? '*',
  );
  response.setHeader('access-control-allow-private-network', 'true');
  response.setHeader('access-control-max-age', '86400');
}

export function send(response: ServerResponse, { status, body = '', headers = {} }: Reply): void {
  // The reply's own headers come last, so a service can replace the JSON content type, as a file
  // needs.
  response.writeHead(status, { 'content-type': 'application/json; charset=utf-8', ...headers });
  response.end(body);
}
