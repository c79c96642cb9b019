/**
 * Whoever gets a new PC copies the data folder, whose files bear the former one's name. At its first start the program asks
 * whether it goes on with them: several PCs may also run it from one shared folder.
 */
import fs from 'node:fs';
import path from 'node:path';
import { DATA_FILES } from '../src/core/device/stored';
import { isRecord } from '../src/core/values/json';
import type { FormerPc } from './channels';
import { loadConfig, saveConfig } from './config';
import type { Handlers } from './handlers';
import { CONFIG_FILE, DATA_DIR, LOCAL_DB_FILE } from './store/data-folder';
import { readJsonFile, withPatience, writeJsonSafely } from './store/safe-file';
import { relaunch } from './update/update';

const HOST_MARK = path.basename(LOCAL_DB_FILE).slice('zodaz_store_'.length, -'.json'.length);
const STORE = /^zodaz_store_(.+)\.json$/;

/** The last used first. */
const formerPcs = (): FormerPc[] =>
  fs
    .readdirSync(DATA_DIR)
    .flatMap((file) => {
      const name = STORE.exec(file)?.[1];
      if (!name || name === HOST_MARK) return [];
      return { name, usedAt: fs.statSync(path.join(DATA_DIR, file)).mtime.toISOString() };
    })
    .sort((a, b) => b.usedAt.localeCompare(a.usedAt));

/**
 * Without the places of its windows, and with this PC's own address for browsers. Nobody is logged in: a copied folder alone
 * gives nobody the rights that somebody had there.
 */
function settingsOf(name: string): Record<string, unknown> {
  const read = readJsonFile(path.join(DATA_DIR, `zodaz_config_${name}.json`), isRecord);
  const settings = read.state === 'read' ? (read.value as Record<string, unknown>) : {};
  const { lockMode = '' } = Object(settings['login']);
  const { bounds, restoreBounds, hostId, aiPopoutBounds, chatPopoutBounds, takesOver, ...others } = settings;
  const { withoutScreen } = loadConfig();
  return { ...others, withoutScreen, login: { userId: 'none', lockMode } };
}

function copyIfThere(from: string, to: string): void {
  fs.rmSync(to, { force: true, recursive: true });
  if (fs.existsSync(from)) withPatience(() => fs.cpSync(from, to, { recursive: true }));
}

/** What the firm has in files that bear a PC's name. */
const FILES = Object.entries(DATA_FILES).flatMap(([file, declared]) =>
  'isOfPc' in declared && declared.of !== 'device' ? file : [],
);

/** The other PC's files stay as they are. The configuration comes last: until then the next start tries again. */
function takeOver(name: string): void {
  for (const file of FILES) {
    for (const ending of ['', '.json', '.json.journal']) {
      const of = (pc: string) => path.join(DATA_DIR, `${file}_${pc}${ending}`);
      copyIfThere(of(name), of(HOST_MARK));
    }
  }
  writeJsonSafely(CONFIG_FILE, settingsOf(name), isRecord);
}

/** Call it before anything else reads or writes the data folder. */
export function prepareDataFolder(): void {
  try {
    const isFirstStart = !fs.existsSync(CONFIG_FILE) && !fs.existsSync(LOCAL_DB_FILE);
    if (isFirstStart && formerPcs().length) saveConfig({ asksForFormerPc: true });
    const { takesOver } = loadConfig();
    if (takesOver) takeOver(takesOver);
  } catch (error) {
    console.error('Data of another PC notice:', error);
  }
}

export const formerPcHandlers = {
  findFormerPcs: () => (loadConfig().asksForFormerPc ? formerPcs() : []),

  goOnWithPc(name) {
    const isKnown = formerPcs().some((pc) => pc.name === name);
    saveConfig({ asksForFormerPc: false, ...(name && isKnown && { takesOver: name }) });
    if (name && isKnown) relaunch();
    return { ok: true };
  },
} satisfies Partial<Handlers>;
