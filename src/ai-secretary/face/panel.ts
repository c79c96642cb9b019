/*
 * Sets up the assistant's floating drawer and closes it on a phone once a modal opens or another
 * menu comes to the front, by comparing each change with the value last seen.
 */
import { frameChanged } from '../../shell/frame/use-frame';
import { menuInFront } from '../../shell/navigation';
import { floatingPanel, isPhoneLayout, openModals } from '../../ui';

export const drawer = floatingPanel({
  id: 'ai-secretary-drawer',
  boundsKey: 'ai_sec_drawer_bounds_v1',
  size: { width: 460, height: 620 },
  least: { width: 340, height: 380 },
  most: { width: 920, height: 920 },
  enlarged: { width: 760, height: 820 },
  enlargesTo: 'centre',
});

/** A phone's drawer covers what was opened from it. */
export const leaveOnPhone = () => void (isPhoneLayout() && drawer.close());

export function makeWayOnPhone(): void {
  let modals = openModals.get().length;
  openModals.on(({ length }) => {
    // Only growth counts: going from 2 modals to 1 leaves the drawer open.
    if (length > modals) leaveOnPhone();
    modals = length;
  });
  let screen = menuInFront();
  frameChanged.on(() => {
    const now = menuInFront();
    if (now !== screen) leaveOnPhone();
    screen = now;
  });
}
