/** Orders are read with the spaces that were left out, and saved without them. */
import { isRecord } from '../core/values/json';
import { asTyped } from '../korean/spacing';
import { conversation } from './conversation';
import type { ParsedIntent } from './intent';

/** What names work, goods or a note. Names of parties and words to search for are the program's own. */
const SAVED = ['title', 'newTitle', 'itemName', 'memo', 'note', 'fact'];

/** What the user has typed, the last message first. */
const typedInTalk = () =>
  conversation
    .get()
    .messages.flatMap(({ role, blocks }) =>
      blocks.flatMap((block) =>
        role === 'user' && block.kind === 'text' && typeof block.text === 'string' ? block.text : [],
      ),
    )
    .reverse()
    .join('\n');

/** The order with the user's own words for whatever it saves: 유리시트지, and not 유리 시트지. */
export function inTypedWords<Order extends ParsedIntent>(order: Order): Order {
  const typed = typedInTalk();
  const write = (value: unknown, key: string, isItem = false): unknown => {
    if (typeof value === 'string')
      return SAVED.includes(key) || (isItem && key === 'name') ? asTyped(value, typed) : value;
    if (Array.isArray(value)) return value.map((each) => write(each, key));
    return isRecord(value)
      ? Object.fromEntries(
          Object.entries(value).map(([name, each]) => [name, write(each, name, key === 'items')]),
        )
      : value;
  };
  return { ...order, params: write(order.params, '') };
}
