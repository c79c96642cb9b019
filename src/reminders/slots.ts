/** What the scheduled statement mails add to the e-mail centre. */
import type { ComponentChildren } from 'preact';
import { slot } from '../core/slot';

export const scheduleManagerOpener = slot<() => unknown>('openPsmAutoScheduleModal');
/** Returns an element that follows its own data. */
export const scheduleBanner = slot<() => ComponentChildren>('renderPsmAutoScheduleBanner');
