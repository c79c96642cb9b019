/**
 * An event's texts for whoever is looking. People type prices into titles, notes and checklists; without the finance
 * right these read ***원, and what the ledger has noted below the memo isn't there. Every screen, message and notice
 * takes an event's words from here. Only for showing: an edit is stored by `editedTexts`, which keeps all of that.
 */
import { perEvent } from '../core/data/event-views';
import { state } from '../core/state';
import type { CalendarEvent, Subtask } from '../core/types';
import { hasFinancePermission, hasOfficeRights } from '../core/user/rights';
import { hideSums, restoreSums, withoutSums } from '../korean/money/hidden-sums';
import { costsIn, isOwnedByMe, memoWithoutCosts } from './visibility';

const textsOf = (event: CalendarEvent, read: (text: string) => string): CalendarEvent => ({
  ...event,
  title: read(event.title ?? ''),
  description: event.description && read(memoWithoutCosts(event.description)),
  subtasks: event.subtasks?.map((step) => ({ ...step, text: read(step.text) })),
});

const withHiddenSums = perEvent((event) => textsOf(event, hideSums));

/** An employee's private note about money is their own. */
const isOwnNote = (event: CalendarEvent) =>
  event.scope !== 'shared' &&
  state.currentUser !== null &&
  !hasOfficeRights(state.currentUser) &&
  isOwnedByMe(event);

export const readable = (event: CalendarEvent, hasFinance: () => boolean = hasFinancePermission) =>
  hasFinance() || isOwnNote(event) ? event : withHiddenSums(event);

/** What a new event takes over from this one, or a message tells of it. */
export const copyable = (event: CalendarEvent, hasFinance: () => boolean = hasFinancePermission) =>
  readable(event, hasFinance) === event ? event : textsOf(event, withoutSums);

/** The same for a text that is no event's, such as what the firm notes about a client. */
export const readableText = (text: string) => (hasFinancePermission() ? text : hideSums(text));

const join = (between: string, ...parts: readonly string[]) =>
  [...new Set(parts.map((part) => part.trim()))].filter(Boolean).join(between);

/** What to store after an edit of `readableText(stored)`. */
export function editedText(stored: string, edited: string): string {
  const { text, lost } = restoreSums(stored, edited.trim());
  return hasFinancePermission() ? text : join(' ', text, ...lost.map(({ sum }) => sum));
}

/** Whether the event says more than the present user may read. */
export function holdsHiddenSums(event: CalendarEvent): boolean {
  const { title, description } = readable(event);
  return title !== event.title || description !== event.description;
}

type Texts = Pick<CalendarEvent, 'title' | 'description' | 'subtasks'>;

function editedSteps(stored: Texts['subtasks'], edited: Texts['subtasks']): Subtask[] {
  const left = [...(stored ?? [])];
  return (edited ?? []).map((step) => {
    const at = left.findIndex(({ text }) => hideSums(text) === step.text);
    return at < 0 ? { ...step } : { ...step, text: left.splice(at, 1)[0]!.text };
  });
}

/** What to store after an edit of what `readable` showed. What the editor couldn't read, they can't delete. */
export function editedTexts(event: CalendarEvent, edited: Texts): Texts {
  const shown = readable(event);
  const isWholeInSight = shown === event;
  const [title, memo] = [edited.title.trim(), edited.description?.trim() ?? ''];
  const name = restoreSums(event.title ?? '', title);
  const note = restoreSums(memoWithoutCosts(event.description), memo);
  const hidden = isWholeInSight
    ? { sums: [], lines: [], costs: [] }
    : {
        sums: name.lost.map(({ sum }) => sum),
        lines: note.lost.map(({ line }) => line),
        costs: costsIn(event.description),
      };
  return {
    title: join(' ', name.text, ...hidden.sums),
    description:
      edited.description === (shown.description ?? '')
        ? event.description
        : join('\n\n', join('\n', note.text, ...hidden.lines), ...hidden.costs),
    subtasks: editedSteps(event.subtasks, edited.subtasks),
  };
}
