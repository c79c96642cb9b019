/**
 * What runs inside a page. These functions are sent there as text: each uses nothing but its arguments
 * and the page's own globals.
 */

/** Turns values into text and back as the structured clone does, with plain JSON for all that JSON can hold. */
export function makeCodec() {
  // Set by mark() during one encode; it travels with the text, so decode() can skip the walk
  // through a value that was plain JSON.
  let isSpecial = false;

  const mark = (type: string, value?: unknown) => {
    isSpecial = true;
    return { $: type, value };
  };
  const toBase64 = (bytes: Uint8Array) =>
    typeof Buffer === 'undefined'
      ? (bytes as Uint8Array & { toBase64(): string }).toBase64()
      : Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64');
  // In Node the bytes are copied out of the Buffer, whose memory may be part of a shared pool:
  // unpack() hands out the whole .buffer of the result.
  const fromBase64 = (text: string) =>
    typeof Buffer === 'undefined'
      ? (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64(text)
      : new Uint8Array(Buffer.from(text, 'base64'));

  // Copies the container only once an entry changes, so the caller's object stays untouched and a
  // plain one costs no copy. { a: 1, b: undefined } becomes a new object whose b is marked { $:
  // 'undefined' }.
  function packEntries<Container extends object>(container: Container): Container {
    let copy: Record<string, unknown> | undefined;
    const entries = container as Record<string, unknown>;
    for (const key of Object.keys(container)) {
      const packed = pack(entries[key]);
      if (packed === entries[key]) continue;
      copy ??= (Array.isArray(container) ? [...container] : { ...container }) as Record<string, unknown>;
      copy[key] = packed;
    }
    return (copy as Container | undefined) ?? container;
  }

  // Returns what JSON can hold as it is and wraps the rest in a mark that unpack() reads back.
  // Functions, symbols and unlisted kinds of object reach the throw at the end.
  function pack(value: unknown): unknown {
    if (value === undefined) return mark('undefined');
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
    if (typeof value === 'number') {
      // JSON would turn NaN and the infinities into null and -0 into 0; String(-0) is '0' too, so
      // that one is spelled out.
      return Number.isFinite(value) && !Object.is(value, -0)
        ? value
        : mark('number', Object.is(value, -0) ? '-0' : String(value));
    }
    if (typeof value === 'bigint') return mark('bigint', String(value));
    // Array.from turns holes into undefined, which then gets its mark; Object.keys would pass over
    // a hole.
    if (Array.isArray(value)) return packEntries(Array.from(value));
    if (typeof value === 'object') {
      // A view of any type is sent as the bytes it covers and arrives as a Uint8Array.
      if (ArrayBuffer.isView(value)) {
        return mark('bytes', toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)));
      }
      switch (Object.prototype.toString.call(value).slice(8, -1)) {
        case 'Object':
          // An object with a $ of its own is wrapped, or unpack() would take it for a mark: { $: 5
          // } travels as { $: 'object', value: { $: 5 } }.
          return '$' in value ? mark('object', packEntries(value)) : packEntries(value);
        case 'Date':
          return mark('date', Number(value));
        case 'Map':
          return mark('map', pack([...(value as Map<unknown, unknown>)]));
        case 'Set':
          return mark('set', pack([...(value as Set<unknown>)]));
        case 'ArrayBuffer':
          return mark('buffer', toBase64(new Uint8Array(value as ArrayBuffer)));
        case 'Error':
          return mark('error', String((value as Error).message));
      }
    }
    throw new Error('An object could not be cloned.');
  }

  function unpack(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value;
    if (!('$' in value)) return unpackEntries(value);
    const { $: type, value: inner } = value as { $: string; value: unknown };
    switch (type) {
      case 'number':
        return Number(inner);
      case 'bigint':
        return BigInt(inner as string);
      case 'bytes':
        return fromBase64(inner as string);
      case 'buffer':
        return fromBase64(inner as string).buffer;
      case 'date':
        return new Date(inner as number);
      case 'map':
        return new Map(unpack(inner) as [unknown, unknown][]);
      case 'set':
        return new Set(unpack(inner) as unknown[]);
      case 'error':
        return new Error(inner as string);
      case 'object':
        return unpackEntries(inner as object);
      default:
        return undefined;
    }
  }

  function unpackEntries(container: object): object {
    const entries = container as Record<string, unknown>;
    // Works in place: the container has just come out of JSON.parse and has no other owner.
    for (const key of Object.keys(container)) entries[key] = unpack(entries[key]);
    return container;
  }

  return {
    encode(value: unknown): string {
      isSpecial = false;
      const packed = pack(value);
      return JSON.stringify([isSpecial, packed]);
    },
    decode(text: string): unknown {
      const [special, value] = JSON.parse(text);
      return special ? unpack(value) : value;
    },
  };
}

/**
 * Goes into the page's script through JSON.stringify, so the fields must be values that JSON can
 * hold.
 */
export interface PageOptions {
  /** The name under which the page finds its way to the host; it is taken off the page at once. */
  binding: string;
  /** Address on this machine for what is too large for that way. */
  sideDoor: string;
  platform: string;
  /** The window stands on a real screen: mouse and keyboard there are the person's own. */
  isOnScreen: boolean;
}

/** Messages longer than this take the side door. */
export const LARGE = 200_000;

/**
 * The order of parameters must match the function that pageScript() wraps around the preload text.
 */
type Preload = (require: (name: string) => unknown, module: object, exports: object, process: object) => void;

/** Runs before any script of the page: the way to the host, and the program's preload script on top of it. */
export function setUpPage(
  { binding, sideDoor, platform, isOnScreen }: PageOptions,
  large: number,
  codec: ReturnType<typeof makeCodec>,
  preload?: Preload,
): void {
  const globals = globalThis as unknown as Record<string, unknown>;
  const post = globals[binding] as (text: string) => void;
  delete globals[binding];
  if (window !== window.top || !post) return;

  // Names this document: the host counts messages separately for each name, and receive() drops
  // what was meant for another.
  const page = Math.random().toString(36).slice(2);
  const listeners = new Map<string, ((event: object, ...args: unknown[]) => void)[]>();
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let sent = 0;
  let received = 0;
  const early = new Map<number, string>();

  function tell(kind: string, id: number, channel: string, args: unknown[]): void {
    // Encoded before a number is taken: a value that can't be cloned throws here, and a used-up
    // number without a message would leave the host waiting at the gap.
    const body = codec.encode(args);
    const text = `${JSON.stringify([page, sent++, kind, id, channel])}\n${body}`;
    // The fetch may arrive after later, smaller messages; the host puts them in order by number.
    // If the side door fails, the same text goes the small way.
    if (text.length < large) post(text);
    else fetch(`${sideDoor}message`, { method: 'POST', body: text }).catch(() => post(text));
  }

  function handle(text: string): void {
    const end = text.indexOf('\n');
    const [kind, id, channel] = JSON.parse(text.slice(0, end));
    const args = codec.decode(text.slice(end + 1)) as unknown[];
    if (kind === 'event') {
      // A listener that throws is reported without keeping the others from the event.
      for (const listener of [...(listeners.get(channel) ?? [])]) {
        try {
          listener({ sender: ipcRenderer, ports: [] }, ...args);
        } catch (error) {
          reportError(error);
        }
      }
      return;
    }
    const request = requests.get(id);
    requests.delete(id);
    if (kind === 'answer') request?.resolve(args[0]);
    else request?.reject(new Error(`Error invoking remote method '${channel}': ${args[0]}`));
  }

  /** Small messages overtake large ones on the way: here they get back into their order. */
  function receive(forPage: string, number: number, text: string | null): void {
    if (forPage !== page) return;
    // No text means that the message is too large and waits at the side door. Until it is here,
    // later numbers wait in early: while 3 is being fetched, 4 is held back, and both run once 3
    // arrives. A failed fetch asks the host to resend it directly.
    if (text === null) {
      fetch(`${sideDoor}fetch/${page}/${number}`)
        .then((response) => response.text())
        .then((body) => receive(forPage, number, body))
        .catch(() => tell('resend', number, '', []));
      return;
    }
    early.set(number, text);
    for (let next = early.get(received); next !== undefined; next = early.get(received)) {
      early.delete(received++);
      handle(next);
    }
  }
  Object.defineProperty(window, `${binding}Receive`, { value: receive });

  const ipcRenderer = {
    send: (channel: string, ...args: unknown[]) => tell('send', 0, channel, args),
    async invoke(channel: string, ...args: unknown[]) {
      // The number that tell() is about to use, read with nothing in between, so it is unique in
      // this document and the answer finds its request.
      const id = sent;
      return new Promise((resolve, reject) => {
        requests.set(id, { resolve, reject });
        tell('invoke', id, channel, args);
      });
    },
    on(channel: string, listener: (event: object, ...args: unknown[]) => void) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
      return ipcRenderer;
    },
    off(channel: string, listener: unknown) {
      listeners.set(
        channel,
        (listeners.get(channel) ?? []).filter((each) => each !== listener),
      );
      return ipcRenderer;
    },
  };

  // Functions pass through as they are; objects and arrays are copied and frozen, so the page
  // can't alter the preload script's own API object.
  const frozenCopy = (value: unknown): unknown => {
    if (typeof value !== 'object' || value === null) return value;
    const copy = Array.isArray(value)
      ? value.map(frozenCopy)
      : Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, frozenCopy(entry)]));
    return Object.freeze(copy);
  };
  const contextBridge = {
    exposeInMainWorld(key: string, api: unknown) {
      if (key in window)
        throw new Error('Cannot bind an API on top of an existing property on the window object');
      Object.defineProperty(window, key, { value: frozenCopy(api), enumerable: true });
    },
  };

  // Must be the first message: it makes this document the one that the host sends to, before the
  // preload script can speak.
  tell('hello', 0, '', []);

  if (isOnScreen) {
    // The host emits kinds that it has no case for as events on the page's sender, so '-cursor'
    // reaches listeners there.
    const tellCursor = ({ screenX, screenY }: PointerEvent) => tell('-cursor', 0, '', [screenX, screenY]);
    for (const type of ['pointerdown', 'pointermove'] as const)
      window.addEventListener(type, tellCursor, true);
    for (const type of ['focus', 'blur']) {
      window.addEventListener(
        type,
        (event) => event.target === window && tell('-focus', 0, '', [type === 'focus']),
      );
    }
    // The window's own close button: the program is asked first.
    window.addEventListener('beforeunload', (event) => event.preventDefault());
  }

  const openWindow = window.open;
  window.open = (url = '', target = '', features = '') => {
    if (!/^_(self|parent|top)$/i.test(target)) {
      // window.open must answer at once, so the request is synchronous and blocks the page until
      // the host has decided. Relative addresses are made whole first.
      const request = new XMLHttpRequest();
      try {
        request.open('POST', `${sideDoor}open`, false);
        request.send(url ? new URL(url, document.baseURI).href : 'about:blank');
        if (request.responseText === 'deny') return null;
      } catch {
        // A page whose policy allows no request at all: the host then closes the window it doesn't want.
      }
    }
    return openWindow.call(window, url, target, features);
  };

  if (!preload) return;
  const module = { exports: {} };
  const require = (name: string) => {
    // A plain browser never tells a page where a file lies.
    if (name === 'electron') return { contextBridge, ipcRenderer, webUtils: { getPathForFile: () => '' } };
    throw new Error(`module not found: ${name}`);
  };
  try {
    preload(require, module, module.exports, { platform, versions: {}, env: {}, argv: [] });
  } catch (error) {
    console.error('Unable to load preload script', error);
  }
}

/** The whole script for a page. */
export const pageScript = (options: PageOptions, preload?: string) =>
  `(${setUpPage})(${JSON.stringify(options)}, ${LARGE}, (${makeCodec})()${
    preload === undefined ? '' : `, function (require, module, exports, process) {\n${preload}\n}`
  });`;
