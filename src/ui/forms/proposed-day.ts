import { dayChanged } from '../../core/app-events';
import { today } from '../../core/values/dates';
import type { Draft } from './draft';

type TextKey<T> = { [K in keyof T]: T[K] extends string ? K : never }[keyof T];

/** The day in the field is the one that the form opened with: neither chosen by the user nor read from a document. */
export const isProposed = <T extends object>(draft: Draft<T>, key: keyof T) =>
  ['initial', 'opening'].includes(draft.originOf(key));

/** A form that stands open overnight, or is opened again on another day, proposes the new day. */
export function followToday<T extends object>(
  draft: Draft<T>,
  key: TextKey<T>,
  mayFollow = () => isProposed(draft, key),
  proposedDay = today,
): void {
  dayChanged.on(() => {
    const day = draft.get()[key] as string;
    if (day && day < today() && mayFollow())
      draft.set({ [key]: proposedDay() } as unknown as Partial<T>, 'opening');
  });
}
