/** What a person has in this device's localStorage goes with them, as their desk does, and waits for them there. */
import { userChanged } from '../core/app-events';
import { putLocal, readLocal } from '../core/device/local-storage';
import { OF_PERSON } from '../core/device/stored';
import { state } from '../core/state';

export function putSettingsAwayWithUser(): void {
  let owner: string | undefined;
  userChanged.on(() => {
    const next = state.currentUser?.id;
    if (next === undefined || next === owner) return;
    const former = owner;
    owner = next;
    // The first one who is known after a start has been here before.
    if (former === undefined) return;
    for (const key of OF_PERSON) {
      putLocal(`${key}_of_${former}`, readLocal(key));
      putLocal(key, readLocal(`${key}_of_${next}`));
    }
  });
}
