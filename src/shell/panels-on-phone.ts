import { type FloatingPanel, isPhoneLayout, openModals } from '../ui';
import { frameChanged } from './frame/use-frame';
import { menuInFront } from './navigation';

/** The viewer of pictures hides the panels while it is open. */
const SHOWN_OVER_PANELS = 'image-lightbox-modal';

/** A phone's panel covers what was opened from it, so it closes. */
export function makeWayOnPhone(panel: FloatingPanel): void {
  const leave = () => void (isPhoneLayout() && panel.close());
  let modals = openModals.get().length;
  openModals.on((ids) => {
    if (ids.length > modals && ids.at(-1) !== SHOWN_OVER_PANELS) leave();
    modals = ids.length;
  });
  let screen = menuInFront();
  frameChanged.on(() => {
    const now = menuInFront();
    if (now !== screen) leave();
    screen = now;
  });
}
