/** Whatever refuses an order says so in a message that fades. In the conversation each order has its answer, too. */
import { showToast, type ToastKind } from '../core/toast';
import { conversation, say } from './conversation';

const REFUSES: readonly (ToastKind | undefined)[] = ['warn', 'error'];

/** What was refused during each order that is under way. */
const orders = new Set<string[]>();

export const hearRefusals = () =>
  showToast.wrap('assistant', (inner, message, kind, action) => {
    if (REFUSES.includes(kind)) for (const refusals of orders) refusals.push(message);
    inner(message, kind, action);
  });

const answers = () =>
  conversation.get().messages.flatMap(({ role, blocks }) => (role === 'bot' ? [blocks] : []));

export async function answeringRefusals<T>(carryOut: () => T): Promise<Awaited<T>> {
  const refusals: string[] = [];
  const before = answers();
  orders.add(refusals);
  try {
    return await carryOut();
  } finally {
    orders.delete(refusals);
    const after = answers();
    const isAnswered = after.length !== before.length || after.some((blocks, i) => blocks !== before[i]);
    if (refusals[0] && !isAnswered) say('idle', refusals[0]);
  }
}
