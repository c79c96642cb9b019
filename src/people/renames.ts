import { rowsChanged } from '../core/app-events';
import { mayChangeRow } from '../core/data/editing';
import { moveWhatIsLeft } from '../core/data/former-names';
import { commitRows, findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent, Memo } from '../core/types';
import { withNewName } from './accounts';

/** Members are addressed by name. The listener hears of a new one, also when another device has given it. */
export function onMemberRenamed(listener: (former: string, name: string) => void): void {
  const nameById = new Map<string, string>();
  rowsChanged.on(({ table, ids }) => {
    if (table !== 'cal_users') return;
    for (const user of ids ? ids.map((id) => findRow('cal_users', id)) : state.users) {
      if (!user) continue;
      const [former, name] = [nameById.get(user.id), user.name.trim()];
      nameById.set(user.id, name);
      if (former && former !== name) listener(former, name);
    }
  });
}

/** Rows that an offline device has made keep the name that the member had then, in a message's address too. */
export function moveRowsOfRenamedMembers(): void {
  const isInUse = (name: string) => state.users.some((user) => user.name.trim() === name);
  const { note } = moveWhatIsLeft(isInUse, (former, name) => {
    const id = state.users.find((user) => user.name.trim() === name)?.id;
    // Whoever isn't logged in writes under a name that somebody may have had.
    const isTheirs = (row: CalendarEvent | Memo) => row.owner_id === id && row.owner_name === former;
    const events = state.events
      .filter((event) => isTheirs(event) && mayChangeRow('cal_events', event))
      .map((event) => ({ ...event, owner_name: name }));
    const memos = state.memos.flatMap((memo) => {
      const title = withNewName(memo, former, name) ?? memo.title;
      const owner_name = isTheirs(memo) ? name : memo.owner_name;
      const isSame = title === memo.title && owner_name === memo.owner_name;
      return isSame || !mayChangeRow('cal_memos', memo) ? [] : { ...memo, title, owner_name };
    });
    if (events.length || memos.length) void commitRows({ cal_events: events, cal_memos: memos });
  });
  onMemberRenamed(note);
}
