/**
 * Whoever gets a new PC copies the data folder, whose files bear the former one's name. The program asks whether it goes on
 * with them: several PCs may also run it from one shared folder.
 */
import fs from 'node:fs';
import path from 'node:path';
import { DATA_FILES } from '../src/core/device/stored';
import { isRecord } from '../src/core/values/json';
import { loadConfig, saveConfig } from './config';
import type { Handlers } from './handlers';
import { HOST_ID } from './host';
import { CONFIG_FILE, DATA_DIR } from './store/data-folder';
import { otherPcs, readSettingsOf } from './store/other-pcs';
import { withPatience, writeJsonSafely } from './store/safe-file';
import { relaunch } from './update/update';

/**
 * Without the places of its windows, and with this PC's own address for browsers. Nobody is logged in: a copied folder alone
 * gives nobody the rights that somebody had there.
 */
function settingsOf(name: string): Record<string, unknown> {
  const settings = readSettingsOf(name);
  const { lockMode = '' } = Object(settings['login']);
  const { bounds, restoreBounds, hostId, aiPopoutBounds, chatPopoutBounds, takesOver, ...others } = settings;
  const { withoutScreen, broughtAlong } = loadConfig();
  return {
    ...{ ...others, withoutScreen, broughtAlong, asksForFormerPc: false },
    login: { userId: 'none', lockMode },
  };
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
      copyIfThere(of(name), of(HOST_ID));
    }
  }
  writeJsonSafely(CONFIG_FILE, settingsOf(name), isRecord);
}

/** Call it before anything else reads or writes the data folder. */
export function prepareDataFolder(): void {
  try {
    const { takesOver } = loadConfig();
    if (takesOver) takeOver(takesOver);
  } catch (error) {
    console.error('Data of another PC notice:', error);
  }
}

export const formerPcHandlers = {
  findFormerPcs: otherPcs,

  goOnWithPc(name) {
    const isKnown = otherPcs().some((pc) => pc.name === name);
    saveConfig({ asksForFormerPc: false, ...(name && isKnown && { takesOver: name }) });
    if (name && isKnown) relaunch();
    return { ok: true };
  },
} satisfies Partial<Handlers>;
