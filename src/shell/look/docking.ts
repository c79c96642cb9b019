/** Workspace modals begin right of the left column, which stays usable. docking.css has the rest. */
import { command } from '../../core/command';
import { isPhoneLayout } from '../../ui';

const COLUMNS = { '--studio-modal-left': 'studio-left-sidebar', '--studio-cmd-left': 'studio-command-col' };

export const syncStudioSidebarModalOffset = command('syncStudioSidebarModalOffset', () => {
  const { style } = document.documentElement;
  const isDocking = document.body.dataset.studio && !isPhoneLayout();
  for (const [variable, id] of Object.entries(COLUMNS)) {
    const column = isDocking ? document.getElementById(id)?.getBoundingClientRect() : undefined;
    if (!isDocking) style.removeProperty(variable);
    else if (column && column.width > 10) style.setProperty(variable, `${Math.ceil(column.right) + 8}px`);
  }
});
