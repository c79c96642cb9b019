import { rowsChanged } from '../core/app-events';
import { moveWhatIsLeft } from '../core/former-names';
import { commitRows, findRow } from '../core/rows';
import { state } from '../core/state';
import { renamedRows } from './accounts';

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

/** Rows that an offline device has made keep the name that the member had then, in the message's address too. */
export function moveRowsOfRenamedMembers(): void {
  const noteName = moveWhatIsLeft(
    (name) => state.users.some((user) => user.name.trim() === name),
    (former, name) => {
      const member = state.users.find((user) => user.name.trim() === name);
      const { cal_events = [], cal_memos = [] } = member
        ? renamedRows({ ...member, name: former }, name)
        : {};
      const events = cal_events.filter(({ id }) => findRow('cal_events', id)?.owner_name !== name);
      const memos = cal_memos.filter((memo) => {
        const stored = findRow('cal_memos', memo.id);
        return stored?.owner_name !== memo.owner_name || stored?.title !== memo.title;
      });
      if (events.length || memos.length) void commitRows({ cal_events: events, cal_memos: memos });
    },
  );
  onMemberRenamed(noteName);
}
