/**
 * The AI providers on this machine: one server that speaks the paths of all of them, answers as a test tells it
 * and keeps the requests. Without a script every model answers with an intent that does nothing.
 */
import { once } from 'node:events';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import type { BrowserContext } from 'playwright-core';
import { settings } from '../settings.ts';

export type ProviderName = 'gemini' | 'vertex' | 'firebase' | 'openai' | 'claude';

/** What a model says, or how its provider refuses. */
export type ModelReply =
  | string
  /** Sent as JSON text, as a model does; not before `after`. */
  | { json: unknown; after?: Promise<unknown> }
  | { status: number; code?: string; type?: string; message?: string }
  /** Sends its headers and then nothing more. */
  | 'hang';

export interface ModelRequest {
  provider: ProviderName;
  /** Empty for a request of the list of models. */
  model: string;
  key: string;
  keyInAddress: boolean;
  // biome-ignore lint/suspicious/noExplicitAny: the body is whatever the provider's interface asks for
  body: any;
}

const NOTHING_TO_DO: ModelReply = { json: { reply: '네', action: 'none', params: {} } };
const ADDRESSES = {
  geminiApiUrl: settings.geminiApiUrl,
  vertexApiUrl: settings.vertexApiUrl,
  firebaseAiApiUrl: settings.firebaseAiApiUrl,
  openAiApiUrl: settings.openAiApiUrl,
  anthropicApiUrl: settings.anthropicApiUrl,
};

function read(request: http.IncomingMessage, text: string): ModelRequest {
  const { pathname, searchParams } = new URL(request.url!, 'http://localhost');
  const header = (name: string) => String(request.headers[name] ?? '');
  const body = text ? JSON.parse(text) : undefined;
  const google = /^\/(v1beta\/models|v1beta\/projects|v1\/publishers)(?:.*?([^/]+):generateContent)?$/.exec(
    pathname,
  );
  if (google) {
    const provider = { 'v1beta/models': 'gemini', 'v1beta/projects': 'firebase' }[google[1]!] ?? 'vertex';
    const inAddress = searchParams.get('key');
    return {
      provider: provider as ProviderName,
      model: google[2] ?? '',
      key: header('x-goog-api-key') || (inAddress ?? ''),
      keyInAddress: inAddress !== null,
      body,
    };
  }
  const isClaude = Boolean(header('x-api-key'));
  const key = isClaude ? header('x-api-key') : header('authorization').replace('Bearer ', '');
  return {
    provider: isClaude ? 'claude' : 'openai',
    model: body?.model ?? '',
    key,
    keyInAddress: false,
    body,
  };
}

function spoken(provider: ProviderName, text: string): unknown {
  if (provider === 'openai')
    return { choices: [{ message: { content: text } }], usage: { total_tokens: 42 } };
  if (provider === 'claude') {
    const isCut = text.startsWith('{') && !text.endsWith('}');
    return {
      content: [{ type: 'text', text }],
      stop_reason: isCut ? 'max_tokens' : 'end_turn',
      usage: { input_tokens: 40, output_tokens: 2 },
    };
  }
  return { candidates: [{ content: { parts: [{ text }] } }], usageMetadata: { totalTokenCount: 42 } };
}

export type ModelServer = Awaited<ReturnType<typeof startModelServer>>;

export async function startModelServer() {
  const requests: ModelRequest[] = [];
  /** By provider or model; the last reply of a list stays. */
  const scripts = new Map<string, ModelReply[]>();
  const models: Record<ProviderName, string[]> = {
    gemini: ['gemini-3.8-flash', 'gemini-2.5-flash', 'gemini-3.5-flash-lite'],
    vertex: [],
    firebase: [],
    openai: ['gpt-4o-mini', 'gpt-4o'],
    claude: ['claude-sonnet-4-5'],
  };

  const list = (provider: ProviderName) =>
    provider === 'gemini'
      ? {
          models: models.gemini.map((name) => ({
            name: `models/${name}`,
            supportedGenerationMethods: ['generateContent'],
          })),
        }
      : { data: models[provider].map((id) => ({ id })) };

  const replyTo = ({ provider, model }: ModelRequest): ModelReply | undefined => {
    const script = scripts.get(model || `${provider} list`) ?? scripts.get(model && provider);
    return script && script.length > 1 ? script.shift() : script?.[0];
  };

  const server = http.createServer(async (incoming, response) => {
    const request = read(incoming, Buffer.concat(await incoming.toArray()).toString());
    requests.push(request);
    const reply = replyTo(request) ?? (request.model ? NOTHING_TO_DO : undefined);
    const send = (status: number, body: unknown) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
    if (reply === 'hang') response.writeHead(200, { 'content-type': 'application/json' }).flushHeaders();
    else if (reply === undefined) send(200, list(request.provider));
    else if (typeof reply === 'string') send(200, spoken(request.provider, reply));
    else if ('json' in reply) {
      await reply.after;
      send(200, spoken(request.provider, JSON.stringify(reply.json)));
    } else {
      const { status, ...error } = reply;
      send(status, { error });
    }
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    url,
    /** What each provider lists for a key. */
    models,
    requests,
    /** The models that were asked, in order, as `provider:model`. */
    asked: () => requests.filter(({ model }) => model).map(({ provider, model }) => `${provider}:${model}`),
    /** `whom`: a provider, a model, or a provider and ` list` for its list of models. The last reply stays. */
    script: (whom: string, ...replies: ModelReply[]) => void scripts.set(whom, replies),
    /** Forgets requests and replies. */
    reset() {
      requests.length = 0;
      scripts.clear();
    },
    /** For code that runs in the test's own process: its `settings` lead here. */
    redirectSettings: () =>
      void Object.assign(settings, Object.fromEntries(Object.keys(ADDRESSES).map((name) => [name, url]))),
    /** For a page: what it sends to the providers' public addresses arrives here. */
    async redirectPage(context: BrowserContext) {
      for (const address of Object.values(ADDRESSES)) {
        await context.route(`${address}/**`, async (route) => {
          const request = route.request();
          const { pathname, search } = new URL(request.url());
          try {
            const answer = await fetch(`${url}${pathname}${search}`, {
              method: request.method(),
              headers: await request.allHeaders(),
              body: request.postData(),
            });
            const headers = { 'access-control-allow-origin': '*', 'content-type': 'application/json' };
            await route.fulfill({ status: answer.status, headers, body: await answer.text() });
          } catch {
            // The page has given up, or the server has stopped.
          }
        });
      }
    },
    async stop() {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
