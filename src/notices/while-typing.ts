import { openForms } from '../core/user/open-forms';
import { pause } from '../core/values/pause';
import { isWriting } from '../update/in-use';

/** A popup would take the keys of whoever is in the middle of a form. */
export async function untilNobodyTypes(): Promise<void> {
  while (isWriting() || openForms().length) await pause(250);
}
