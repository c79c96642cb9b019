/** The desktop around the windows. What can't be seen is kept here, for a test to read and to fire. */
import { spawn } from 'node:child_process';
import crypto from 'node:crypto';
import { EventEmitter } from 'node:events';
import fs from 'node:fs';
import path from 'node:path';
import { app, hasScreen, needsReady } from './app';
import { makeEvent } from './event';
import { asImage, type NativeImage } from './image';

/**
 * Shared log in order of calls, which control.ts reads. Closing a notification puts a new array in
 * place, so read the lists through this object instead of keeping a reference to one.
 */
export const calls = {
  shell: [] as { call: string; target: string; details?: unknown }[],
  drags: [] as { file: string }[],
  dialogs: [] as { kind: DialogKind; options: Record<string, unknown>; answer?: unknown }[],
  notifications: [] as Notification[],
};

// ---- shell

async function openWithSystem(call: string, target: string): Promise<void> {
  // Recorded before the screen is checked, so the call can be read even where nothing opens.
  calls.shell.push({ call, target });
  // A missing xdg-open arrives as an "error" event, which would end the program if nobody
  // listened. Nobody waits for the opened program either.
  if (hasScreen())
    spawn('xdg-open', [target], { stdio: 'ignore', detached: true }).on('error', console.error);
}

/**
 * Links exist only in this map, for as long as the program runs; no link file is written.
 */
const shortcutLinks = new Map<string, Electron.ShortcutDetails>();

export const shell = {
  openExternal: (url: string) => openWithSystem('openExternal', url),
  // Failure is told by the returned text and not by an exception; an empty text means success.
  async openPath(target: string) {
    if (!fs.existsSync(target)) return 'Failed to open path';
    await openWithSystem('openPath', target);
    return '';
  },
  showItemInFolder(target: string) {
    calls.shell.push({ call: 'showItemInFolder', target });
  },
  writeShortcutLink(target: string, ...rest: unknown[]) {
    // The operation in the middle may be left out, so the details are whatever comes last.
    const details = rest.at(-1) as Electron.ShortcutDetails;
    const isThere = shortcutLinks.has(target);
    // A refused update leaves no entry in the log.
    if (rest[0] === 'update' && !isThere) return false;
    calls.shell.push({ call: 'writeShortcutLink', target, details });
    // An update keeps the fields it doesn't name: { target: "a", args: "x" } updated with { args:
    // "y" } keeps target "a". Any other write replaces the whole record.
    shortcutLinks.set(target, rest[0] === 'update' ? { ...shortcutLinks.get(target), ...details } : details);
    return true;
  },
  readShortcutLink(target: string) {
    const details = shortcutLinks.get(target);
    if (!details) throw new Error('Failed to read shortcut link');
    return details;
  },
} satisfies Partial<Electron.Shell>;

// ---- dialogs

type DialogKind = 'open' | 'save' | 'message' | 'error';
type Answer = Record<string, unknown>;
/**
 * Answers that came before their dialog, and below, dialogs that wait for an answer. Each side
 * looks at the other before it queues, so at most one of the two lists has entries.
 */
const answers: Answer[] = [];
const waiting: ((answer: Answer) => void)[] = [];

/** The user's choice for the dialog that is open, or else for the next one that opens. */
export function answerDialog(answer: Answer): void {
  // The dialog that has waited longest gets the answer.
  const take = waiting.shift();
  if (take) take(answer);
  else answers.push(answer);
}

/** Where nobody can answer, a dialog ends as if Enter had been pressed; nothing is replaced by that. */
function answerAlone(kind: DialogKind, options: Record<string, unknown>): Answer {
  // A cancelId of 0 counts, since only null and undefined fall through to defaultId and then to 0.
  if (kind === 'message') return { response: options['cancelId'] ?? options['defaultId'] ?? 0 };
  if (kind !== 'save') return {};
  // An absolute defaultPath stays as it is; a relative one lands in the documents folder.
  const proposed = path.resolve(app.getPath('documents'), String(options['defaultPath'] ?? 'untitled'));
  const { dir, name, ext } = path.parse(proposed);
  let filePath = proposed;
  // If "report.pdf" exists, "report (2).pdf" is tried, then "report (3).pdf", until a name is
  // free.
  for (let n = 2; fs.existsSync(filePath); n++) filePath = path.join(dir, `${name} (${n})${ext}`);
  // The caller will write to this path, and the proposed folder may not exist yet.
  fs.mkdirSync(dir, { recursive: true });
  console.log(`Saved where the dialog proposed it: ${filePath}`);
  return { filePath };
}

async function ask(kind: DialogKind, args: unknown[]): Promise<Answer> {
  // A parent window may come first, so the options are the last argument.
  const options = args.at(-1) as Record<string, unknown>;
  const dialog: (typeof calls.dialogs)[number] = { kind, options };
  // Logged while still open: an entry without an answer is a dialog that waits. The same object
  // gets its answer below.
  calls.dialogs.push(dialog);
  // An answer given in advance is used up first, even where nobody is attending.
  const answer =
    answers.shift() ??
    (app.isAttended
      ? await new Promise<Answer>((resolve) => waiting.push(resolve))
      : answerAlone(kind, options));
  dialog.answer = answer;
  return answer;
}

export const dialog = {
  async showOpenDialog(...args: unknown[]) {
    const { filePaths = [] } = (await ask('open', args)) as { filePaths?: string[] };
    // An empty answer counts as closing the dialog without a choice.
    return { canceled: filePaths.length === 0, filePaths };
  },
  async showSaveDialog(...args: unknown[]) {
    const { filePath = '' } = (await ask('save', args)) as { filePath?: string };
    return { canceled: !filePath, filePath };
  },
  async showMessageBox(...args: unknown[]) {
    const { response = 0, checkboxChecked = false } = (await ask('message', args)) as {
      response?: number;
      checkboxChecked?: boolean;
    };
    return { response, checkboxChecked };
  },
  showErrorBox(title: string, content: string) {
    // Needs no choice, so it neither waits nor uses up a queued answer.
    calls.dialogs.push({ kind: 'error', options: { title, content }, answer: {} });
    console.error(`${title}\n${content}`);
  },
} satisfies Partial<Electron.Dialog>;

// ---- clipboard

export class ClipboardItem {
  #items: Record<string, unknown>;
  constructor(items: Record<string, unknown>) {
    this.#items = items;
  }
  get types() {
    return Object.keys(this.#items);
  }
  async getType(type: string): Promise<Blob> {
    if (!(type in this.#items)) throw new Error(`The type was not found: ${type}`);
    // A value may be a promise, so it is awaited here; strings are then wrapped in a Blob of the
    // asked type.
    const value = await this.#items[type];
    return typeof value === 'string' ? new Blob([value], { type }) : (value as Blob);
  }
}

/**
 * The whole clipboard, apart from the system's own. Every write replaces the list, so nothing of
 * the earlier content remains.
 */
let copied: ClipboardItem[] = [];

export const clipboard = {
  clear() {
    copied = [];
  },
  has: async (type: string) => copied.some((item) => item.types.includes(type)),
  read: async () => copied as unknown as Electron.ClipboardItem[],
  async readText() {
    const item = copied.find(({ types }) => types.includes('text/plain'));
    return item ? (await item.getType('text/plain')).text() : '';
  },
  async write(items: unknown[]) {
    // Taken as they are, so the items must offer types and getType like the class above.
    copied = items as ClipboardItem[];
  },
  async writeText(text: string) {
    copied = [new ClipboardItem({ 'text/plain': text })];
  },
} satisfies Partial<Electron.Clipboard>;

/**
 * readCopied and copyElsewhere both decide by this, so what one gives out as base64 the other
 * takes in as base64.
 */
const isText = (type: string) => type.startsWith('text/');

/** What is copied now: texts as they are, other types in base64. */
export async function readCopied(): Promise<Record<string, string>> {
  // If two items hold the same type, the later one wins in the record.
  const entries = copied.flatMap((item) =>
    item.types.map(async (type) => {
      const blob = await item.getType(type);
      const value = isText(type)
        ? await blob.text()
        : Buffer.from(await blob.arrayBuffer()).toString('base64');
      return [type, value];
    }),
  );
  return Object.fromEntries(await Promise.all(entries));
}

/** Another program has copied something. */
export function copyElsewhere(data: Record<string, string>): void {
  const items = Object.entries(data).map(([type, value]) => [
    type,
    new Blob([isText(type) ? value : Buffer.from(value, 'base64')], { type }),
  ]);
  // An empty record empties the clipboard instead of leaving an item without types.
  copied = items.length ? [new ClipboardItem(Object.fromEntries(items))] : [];
}

// ---- notifications, tray, menus, shortcuts

export class Notification extends EventEmitter {
  static isSupported = () => true;
  readonly title: string;
  readonly body: string;
  readonly silent: boolean;
  constructor({ title = '', body = '', silent = false }: Electron.NotificationConstructorOptions = {}) {
    super();
    this.title = title;
    this.body = body;
    this.silent = silent;
  }
  show() {
    calls.notifications.push(this);
    this.emit('show', makeEvent());
  }
  /** The system lists it no longer. */
  close() {
    // Removes every entry of this notification, also when it was shown more than once.
    calls.notifications = calls.notifications.filter((each) => each !== this);
    this.emit('close', makeEvent());
  }
}

export class MenuItem {
  label = '';
  id = '';
  type: Electron.MenuItemConstructorOptions['type'] = 'normal';
  checked = false;
  enabled = true;
  visible = true;
  submenu?: Menu;
  click: () => void;

  constructor({ click, submenu, ...options }: Electron.MenuItemConstructorOptions) {
    // The defaults above are set before this runs, so the template's values win. The click handler
    // was taken out, to be wrapped below.
    Object.assign(this, options);
    // Nested templates build their own items through buildFromTemplate, down to any depth.
    if (submenu) this.submenu = Array.isArray(submenu) ? Menu.buildFromTemplate(submenu) : (submenu as never);
    this.click = () => {
      if (!this.enabled) return;
      // Switched before the handler runs, so the handler sees the new state.
      if (this.type === 'checkbox') this.checked = !this.checked;
      click?.(this as never, undefined, makeEvent() as never);
    };
  }
}

export class Menu extends EventEmitter {
  items: MenuItem[] = [];
  /** Undefined while Electron would show its default menu. */
  static applicationMenu: Menu | null | undefined;
  static setApplicationMenu(menu: Menu | null) {
    Menu.applicationMenu = menu;
  }
  static buildFromTemplate(template: (Electron.MenuItemConstructorOptions | MenuItem)[]) {
    const menu = new Menu();
    // Finished items are kept as the same objects, so later changes to them show in this menu.
    menu.items = template.map((item) => (item instanceof MenuItem ? item : new MenuItem(item)));
    return menu;
  }
}

/**
 * A set keeps the order of creation, by which control.ts takes the newest tray.
 */
export const trays = new Set<Tray>();

export class Tray extends EventEmitter {
  image: NativeImage;
  toolTip = '';
  menu: Menu | null = null;
  constructor(image: unknown) {
    super();
    // Throws before the tray is listed, so a tray made too early leaves nothing behind.
    needsReady('Tray');
    this.image = asImage(image);
    trays.add(this);
  }
  setImage(image: unknown) {
    this.image = asImage(image);
  }
  setToolTip(text: string) {
    this.toolTip = text;
  }
  setContextMenu(menu: Menu | null) {
    this.menu = menu;
  }
  isDestroyed = () => !trays.has(this);
  destroy() {
    trays.delete(this);
  }
}

/**
 * Keys are compared as written: "Ctrl+A" and "CTRL+A" are two entries. The actions run when
 * control.ts calls them.
 */
export const shortcuts = new Map<string, () => void>();
/** Keys that another program holds: registering them fails. */
export const takenShortcuts = new Set<string>();

export const globalShortcut = {
  register(keys: string, action: () => void) {
    needsReady('globalShortcut');
    // A second registration fails too, and the first action stays.
    if (takenShortcuts.has(keys) || shortcuts.has(keys)) return false;
    shortcuts.set(keys, action);
    return true;
  },
  isRegistered: (keys: string) => shortcuts.has(keys),
  unregister(keys: string) {
    shortcuts.delete(keys);
  },
  unregisterAll() {
    shortcuts.clear();
  },
} satisfies Partial<Electron.GlobalShortcut>;

// ---- protected texts

function storageKey(): Buffer {
  needsReady('safeStorage');
  const file = path.join(app.getPath('userData'), 'safe-storage.key');
  // Made at first use and then kept: texts encrypted earlier can't be read with another key. It
  // lies in userData, so moving that folder with setPath leads to another key file.
  if (!fs.existsSync(file)) {
    fs.mkdirSync(path.dirname(file), { recursive: true });
    // 32 bytes are the key length of AES-256; the mode leaves the file to its owner.
    fs.writeFileSync(file, crypto.randomBytes(32), { mode: 0o600 });
  }
  return fs.readFileSync(file);
}

/**
 * Its three bytes are counted into the fixed offsets in decryptString.
 */
const MARK = Buffer.from('v10');

export const safeStorage = {
  isEncryptionAvailable: () => true,
  encryptString(text: string) {
    // GCM must not see the same nonce twice under one key, so each text gets a fresh one.
    const nonce = crypto.randomBytes(12);
    const cipher = crypto.createCipheriv('aes-256-gcm', storageKey(), nonce);
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    // Mark in bytes 0 to 2, nonce in 3 to 14, tag in 15 to 30, then the text: "hi" becomes 33
    // bytes. The tag exists only after final() has run.
    return Buffer.concat([MARK, nonce, cipher.getAuthTag(), body]);
  },
  decryptString(encrypted: Buffer) {
    if (!encrypted.subarray(0, 3).equals(MARK)) {
      throw new Error('Error while decrypting the ciphertext provided to safeStorage.decryptString.');
    }
    const decipher = crypto.createDecipheriv('aes-256-gcm', storageKey(), encrypted.subarray(3, 15));
    // Must be set before final(), which throws if key, nonce, tag or content don't fit together,
    // so no altered text is returned.
    decipher.setAuthTag(encrypted.subarray(15, 31));
    return Buffer.concat([decipher.update(encrypted.subarray(31)), decipher.final()]).toString('utf8');
  },
} satisfies Partial<Electron.SafeStorage>;
