/** How many permits run out soon, on the menu: nobody opens the register to find out. */
import { dayChanged, rowsChanged, userChanged } from '../../core/app-events';
import { frameChanged } from '../../shell/frame/use-frame';
import { collectAllPermitAndAsRecords, countPermits } from './register';

let due = 0;
let pending: ReturnType<typeof setTimeout> | undefined;

export const duePill = () => (due ? `만기 ${due}` : '');

function count(): void {
  const before = due;
  ({ due } = countPermits(collectAllPermitAndAsRecords()));
  if (due !== before) frameChanged.emit();
}

/** The calendar comes first, and a sync brings its rows in several pieces. */
function schedule(): void {
  clearTimeout(pending);
  pending = setTimeout(count, 500);
}

export function countDuePermits(): void {
  for (const news of [rowsChanged, dayChanged, userChanged]) news.on(schedule);
  schedule();
}
