import { quietEmoji } from '../ui/quiet-emoji';
import type { Item } from './cards';

/** A section's list, the same on the screen and on paper. */
export const ItemList = ({ items }: { items: readonly Item[] }) => (
  <ul>
    {items.map(({ lead, text }) => (
      <li key={lead}>
        <b>{lead}</b>
        <span>
          {text.split('`').map((part, i) => (i % 2 ? <code key={i}>{quietEmoji(part)}</code> : part))}
        </span>
      </li>
    ))}
  </ul>
);
