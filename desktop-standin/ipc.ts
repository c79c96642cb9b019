/** Messages between the program and its pages, in the order in which they were sent. */
import { EventEmitter } from 'node:events';
import { LARGE, makeCodec } from './page-side';

type Listener = (event: object, ...args: unknown[]) => unknown;
const codec = makeCodec();
const handlers = new Map<string, Listener>();

export const ipcMain = Object.assign(new EventEmitter(), {
  handle(channel: string, listener: Listener) {
    if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`);
    handlers.set(channel, listener);
  },
  removeHandler(channel: string) {
    handlers.delete(channel);
  },
});

/** One document in a window: a reload starts a new one, and what was meant for the old one is dropped. */
interface Page {
  id: string;
  received: number;
  early: Map<number, string>;
  sent: number;
  /** Large messages that the page has still to fetch. */
  parcels: Map<number, string>;
}

export interface Mailbox {
  /** A text from a page's script, by whichever way it came. */
  receive(text: string): void;
  /** Hands out a large message, once. */
  fetch(page: string, number: number): string;
  send(channel: string, args: unknown[]): void;
}

/** `deliver` calls the receiving function of the page's script with these arguments. */
export function makeMailbox(
  sender: EventEmitter & { getURL(): string },
  deliver: (page: string, number: number, text: string | null) => void,
): Mailbox {
  const pages = new Map<string, Page>();
  let current: Page | undefined;

  function tell(
    page: Page,
    kind: 'event' | 'answer' | 'failure',
    id: number,
    channel: string,
    args: unknown[],
  ) {
    const text = `${JSON.stringify([kind, id, channel])}\n${codec.encode(args)}`;
    const number = page.sent++;
    if (text.length < LARGE) {
      deliver(page.id, number, text);
      return;
    }
    page.parcels.set(number, text);
    deliver(page.id, number, null);
  }

  function takeParcel(page: Page, number: number): string {
    const text = page.parcels.get(number) ?? '';
    page.parcels.delete(number);
    return text;
  }

  async function invoke(page: Page, id: number, channel: string, event: object, args: unknown[]) {
    try {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler registered for '${channel}'`);
      tell(page, 'answer', id, channel, [await handler(event, ...args)]);
    } catch (error) {
      tell(page, 'failure', id, channel, [String(error)]);
    }
  }

  function handle(page: Page, text: string): void {
    const end = text.indexOf('\n');
    const [, , kind, id, channel] = JSON.parse(text.slice(0, end));
    const args = codec.decode(text.slice(end + 1)) as unknown[];
    const event = {
      sender,
      senderFrame: { url: sender.getURL() },
      reply: (to: string, ...payload: unknown[]) => tell(page, 'event', 0, to, payload),
    };
    if (kind === 'hello') current = page;
    else if (kind === 'invoke') void invoke(page, id, channel, event, args);
    else if (kind === 'resend') deliver(page.id, id, takeParcel(page, id));
    else if (kind === 'send') ipcMain.emit(channel, event, ...args);
    else sender.emit(kind, ...args);
  }

  return {
    receive(text) {
      const [id, number] = JSON.parse(text.slice(0, text.indexOf('\n')));
      const page = pages.get(id) ?? { id, received: 0, early: new Map(), sent: 0, parcels: new Map() };
      pages.set(id, page);
      page.early.set(number, text);
      for (
        let next = page.early.get(page.received);
        next !== undefined;
        next = page.early.get(page.received)
      ) {
        page.early.delete(page.received++);
        handle(page, next);
      }
    },
    fetch(id, number) {
      const page = pages.get(id);
      return page ? takeParcel(page, number) : '';
    },
    send(channel, args) {
      if (current) tell(current, 'event', 0, channel, args);
      else codec.encode(args);
    },
  };
}
