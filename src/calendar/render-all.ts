import { callSupplied, command } from '../core/command';
import { bumpCalDataRev } from '../core/redraw';
import { drawActiveTab } from '../shell/tabs';
import { renderSelectedDayPanel } from './day-panel';
import { renderCalendarGrid } from './grid';

/** Redraws everything that shows events. Every change of the data ends with it. */
export const renderAll = command('renderAll', () => {
  bumpCalDataRev();
  callSupplied('renderCurrentUserHeader');
  renderCalendarGrid();
  renderSelectedDayPanel();
  callSupplied('renderMemosPanel');
  callSupplied('renderQuickStatusCard');
  drawActiveTab();
  callSupplied('renderStudioThemeWidgets');
});
