/** Workspace modals begin right of the left column, which stays usable. docking.css has the rest. */
import { command } from '../../core/command';
import { isPhoneLayout } from '../../ui';
import { zoomFactor } from './themes';

const COLUMNS = { '--studio-modal-left': 'studio-left-sidebar', '--studio-cmd-left': 'studio-command-col' };

let rule: CSSStyleDeclaration | undefined;
/** Of the root, they would have the whole page restyled whenever they change. */
function offsetsOfModals(): CSSStyleDeclaration {
  if (rule) return rule;
  const sheet = new CSSStyleSheet();
  sheet.insertRule('.modal-backdrop, #qhi-learn-float-status {}');
  document.adoptedStyleSheets.push(sheet);
  rule = (sheet.cssRules[0] as CSSStyleRule).style;
  return rule;
}

export const syncStudioSidebarModalOffset = command('syncStudioSidebarModalOffset', () => {
  const style = offsetsOfModals();
  const isDocking = document.body.dataset.studio && !isPhoneLayout();
  for (const [variable, id] of Object.entries(COLUMNS)) {
    const column = isDocking ? document.getElementById(id) : null;
    if (!isDocking) style.removeProperty(variable);
    if (!column || column.offsetWidth <= 10) continue;
    // A narrow window's menu that is pointed at lies over the page, by as much as its margin is negative.
    const margin = parseFloat(getComputedStyle(column).marginRight) * zoomFactor();
    const right = column.getBoundingClientRect().right + margin;
    const offset = `${Math.ceil(right) + 8}px`;
    if (style.getPropertyValue(variable) !== offset) style.setProperty(variable, offset);
  }
});
