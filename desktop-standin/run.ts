/** Runs a program's folder: `node run.cjs FOLDER [switches]`, as the real runtime is called. */
import Module, { createRequire } from 'node:module';
import { hasScreen, runProgram } from './app';
import { obeyParent } from './control';
import * as electron from './electron';
import { readScreens } from './pages';
import { changeDisplays } from './screen';

// With the script's own path cut out, the arguments start with the folder, so slice(1) below finds
// it first and the program reads the rest as its own.
process.argv.splice(1, 1);
const folder = process.argv.slice(1).find((argument) => !argument.startsWith('-')) ?? '.';

const { _load: load } = Module as unknown as { _load(name: string, ...rest: unknown[]): unknown };
Object.assign(Module, {
  // Only the name electron is answered here. This must stand before runProgram loads the main
  // file.
  _load: (name: string, ...rest: unknown[]) => (name === 'electron' ? electron : load(name, ...rest)),
});

async function findScreens(): Promise<void> {
  if (hasScreen()) changeDisplays(await readScreens());
}

obeyParent();
runProgram(folder, (main) => createRequire(main)(main), findScreens).catch((error) => {
  console.error(error);
  process.exit(1);
});
