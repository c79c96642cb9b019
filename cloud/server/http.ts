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

export async function parseBody(request: Request): Promise<unknown> {
  const text = (await request.body()).toString('utf8');
  try {
    return text ? JSON.parse(text) : {};
  } catch {
    throw new Refusal(400, { code: 'PGRST102', message: 'Empty or invalid json', details: null, hint: null });
  }
}

/** Only what went wrong and where: a database error also carries the values of the request. */
export const log = (what: string, error: unknown) =>
  console.error(`${what}: ${error instanceof Error ? error.stack : error}`);

const MAX_BODY = 64 * 1024 * 1024;

export async function readBody(message: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of message) {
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
  response.setHeader(
    'access-control-allow-headers',
    message.headers['access-control-request-headers'] ?? '*',
  );
  response.setHeader('access-control-allow-private-network', 'true');
  response.setHeader('access-control-max-age', '86400');
}

export function send(response: ServerResponse, { status, body = '', headers = {} }: Reply): void {
  response.writeHead(status, { 'content-type': 'application/json; charset=utf-8', ...headers });
  response.end(body);
}
