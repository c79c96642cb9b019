/** The names by which a pop-out reports what was done to the copy of a control. */
import type { Message } from '../types';

let lastNumber = 0;
const numbers = new WeakMap<object, number>();

/**
 * Belongs to one button or field of one message, and is never given twice: a press in a pop-out that still shows
 * an older state hits nothing else.
 */
export function mirrorId(message: Message, control: object): string | undefined {
  if (message.isRestored) return undefined;
  if (!numbers.has(control)) numbers.set(control, ++lastNumber);
  return `m_${message.id}_${numbers.get(control)}`;
}
