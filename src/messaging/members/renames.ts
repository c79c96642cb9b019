import { rowsChanged } from '../../core/app-events';
import { findRow } from '../../core/rows';
import { state } from '../../core/state';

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
