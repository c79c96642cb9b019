/** One running program for each user data folder; a second start leaves its command line with the first. */
import fs from 'node:fs';
import path from 'node:path';

export interface SecondStart {
  argv: string[];
  cwd: string;
  data: unknown;
}

/** Names a process for good: its number alone may belong to another one tomorrow. */
function identityOf(pid: number): string | undefined {
  try {
    process.kill(pid, 0);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') return undefined;
  }
  try {
    const started = fs.readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)!.split(' ')[19];
    return `${pid} ${started} ${fs.readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()}`;
  } catch {
    return String(pid);
  }
}

const readOr = <Other>(file: string, other: Other) => {
  try {
    return fs.readFileSync(file, 'utf8');
  } catch {
    return other;
  }
};

/** Gives a function that lets go of the lock, or nothing when a living process holds it. */
export function takeLock(
  folder: string,
  start: SecondStart,
  onSecondStart: (start: SecondStart) => void,
): (() => void) | undefined {
  fs.mkdirSync(folder, { recursive: true });
  const lock = path.join(folder, 'program.lock');
  const letters = path.join(folder, 'second-starts');
  const own = `${lock}.${process.pid}`;
  const identity = identityOf(process.pid)!;
  fs.writeFileSync(own, identity);
  try {
    for (;;) {
      try {
        fs.linkSync(own, lock);
        break;
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      }
      const holder = readOr(lock, '');
      if (holder && identityOf(Number.parseInt(holder, 10)) === holder) {
        leaveLetter(letters, holder, start);
        return undefined;
      }
      removeStale(lock, holder);
    }
  } finally {
    fs.rmSync(own, { force: true });
  }

  fs.mkdirSync(letters, { recursive: true });
  const readLetters = () => {
    for (const name of fs.readdirSync(letters)) {
      if (!name.endsWith('.json')) continue;
      const letter = path.join(letters, name);
      const text = readOr(letter, undefined);
      fs.rmSync(letter, { force: true });
      if (!text) continue;
      const { holder, ...secondStart } = JSON.parse(text);
      // A letter to a program that was killed before it read it is nobody's business now.
      if (holder === identity) onSecondStart(secondStart);
    }
  };
  const watcher = fs.watch(letters, { persistent: false }, readLetters);
  readLetters();
  return () => {
    watcher.close();
    if (readOr(lock, '') === identity) fs.rmSync(lock, { force: true });
    fs.rmSync(letters, { recursive: true, force: true });
  };
}

function leaveLetter(letters: string, holder: string, start: SecondStart): void {
  const letter = path.join(letters, `${process.pid}`);
  fs.mkdirSync(letters, { recursive: true });
  fs.writeFileSync(letter, JSON.stringify({ ...start, holder }));
  fs.renameSync(letter, `${letter}.json`);
}

/** Two starts may find the same stale lock: only the one that moves it away removes it. */
function removeStale(lock: string, holder: string): void {
  const aside = `${lock}.stale-${process.pid}`;
  try {
    fs.renameSync(lock, aside);
  } catch {
    return;
  }
  if (readOr(aside, '') !== holder) fs.linkSync(aside, lock);
  fs.rmSync(aside, { force: true });
}
