/** Calls between the calendar's own screens that would be import cycles. Filled in index.ts. */
import { slot } from '../core/slot';

export const redrawGrid = slot<() => void>('renderCalendarGrid');
export const redrawDayPanel = slot<() => void>('renderSelectedDayPanel');
