/** The members' boards, which no screen shows yet: their code is run with their first command. */
import { command } from '../../core/command';
import { observable, useObservable } from '../../ui';
import { BOARD_COMMANDS, POST_COMMANDS } from './names';

const loaded = observable<typeof import('./loaded') | undefined>(undefined);

/**
 * Two commands that come before the first load has finished may both get here; the module is still
 * evaluated only once.
 */
async function load() {
  const boards = await import('./loaded');
  loaded.set(boards);
  return boards;
}

/**
 * The inner `flat` opens the lists of alternative names, so both names of `paste` are registered.
 */
const names = Object.values(BOARD_COMMANDS).flatMap((commands) => Object.values(commands).flat());

for (const name of [...names, ...POST_COMMANDS]) {
  command(name, (...args: unknown[]) => {
    const boards = loaded.get();
    // The call that starts the load returns a promise; once the boards are loaded, a command
    // returns its own result directly.
    return boards ? boards.commands[name]!(...args) : load().then(({ commands }) => commands[name]!(...args));
  });
}

export function PostDetailModal() {
  const boards = useObservable(loaded);
  return boards ? <boards.PostDetailModal /> : null;
}
