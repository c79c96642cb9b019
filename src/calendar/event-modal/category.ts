import { getWorkItems } from '../../books/work-items';
import { safeColor } from '../../core/values/colors';
import type { EventForm } from './form';

/** The colour tells the kind of work, so it follows the category unless the user has picked one of their own. */
export function inCategory(category: string, { color }: Pick<EventForm, 'color'>) {
  const items = getWorkItems();
  const isOfKind = color === safeColor('') || items.some((item) => safeColor(item.color) === color);
  const kind = items.find(({ name }) => name === category);
  return { category, color: isOfKind ? safeColor(kind?.color) : color };
}

/** The work item that a typed title begins with: [시공/설치], or [시공] for short. */
export function categoryOfTag(title: string): string | undefined {
  const tag = /^\s*\[([^\]]+)\]/.exec(title)?.[1]?.trim();
  if (!tag) return undefined;
  const names = getWorkItems().map(({ name }) => name);
  const isShortFor = (name: string) => name.startsWith(tag) || name.split(/[/·]/).includes(tag);
  return names.find((name) => name === tag) ?? names.find(isShortFor);
}
