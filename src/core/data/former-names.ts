/**
 * Clients and members are known by name. What a device enters under a name before it hears of the new one would stay
 * behind, as if it belonged to somebody else.
 */
import { cloudReloaded, workspaceEntered } from '../app-events';
import { emitter } from '../emitter';

/** Rows of other origin have come: from the cloud, or out of a backup. */
const rowsCame = emitter();
cloudReloaded.on(() => rowsCame.emit());
/** Call it after a restore or a merge, which a device without a cloud has, too. */
export const renameWhatCame = () => rowsCame.emit();

/** Tell `note` of each renaming. `move` renames what is left under a former name, when other rows have come. */
export function moveWhatIsLeft(
  isInUse: (name: string) => boolean,
  move: (former: string, name: string) => void,
) {
  const nextName = new Map<string, string>();
  workspaceEntered.on(() => nextName.clear());

  function nameNow(former: string): string {
    const next = nextName.get(former);
    return next === undefined ? former : nameNow(next);
  }

  rowsCame.on(() => {
    for (const former of nextName.keys()) if (!isInUse(former)) move(former, nameNow(former));
  });
  function note(former: string, name: string): void {
    nextName.set(former, name);
    nextName.delete(name);
  }
  return { note, nameNow: (name: string) => (isInUse(name) ? name : nameNow(name)) };
}
