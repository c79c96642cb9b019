/** Workspace modals begin right of the left column, which stays usable. docking.css has the rest. */
import { command } from '../../core/command';
import { isPhoneLayout } from '../../ui';
import { zoomFactor } from './themes';

const COLUMNS = { '--studio-modal-left': 'studio-left-sidebar', '--studio-cmd-left': 'studio-command-col' };

export const syncStudioSidebarModalOffset = command('syncStudioSidebarModalOffset', () => {
  const { style } = document.documentElement;
  const isDocking = document.body.dataset.studio && !isPhoneLayout();
  for (const [variable, id] of Object.entries(COLUMNS)) {
    const column = isDocking ? document.getElementById(id) : null;
    if (!isDocking) style.removeProperty(variable);
    if (!column || column.offsetWidth <= 10) continue;
    // A narrow window's menu that is pointed at lies over the page, by as much as its margin is negative.
    const margin = parseFloat(getComputedStyle(column).marginRight) * zoomFactor();
    const right = column.getBoundingClientRect().right + margin;
    style.setProperty(variable, `${Math.ceil(right) + 8}px`);
  }
});
