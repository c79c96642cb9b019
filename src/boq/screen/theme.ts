import { readLocal, writeLocal } from '../../core/device/local-storage';
import { renderStudioBody } from './studio';

const UI_THEME = 'zodaz_boq_ui_theme_v1';

/** The studio's own brightness, whatever theme the page has. */
export const getStudioUiTheme = () => (readLocal(UI_THEME) === 'dark' ? 'dark' : 'light');

export function setStudioUiTheme(mode: string): void {
  writeLocal(UI_THEME, mode === 'dark' ? 'dark' : 'light');
  renderStudioBody();
}
