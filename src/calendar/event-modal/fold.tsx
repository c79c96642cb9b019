import type { ComponentChildren, TargetedKeyboardEvent } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import { Disclosure, tabPast, useObservable } from '../../ui';
import { eventDraft } from './draft';
import type { EventForm } from './form';
import { openings } from './open';

interface FoldProps {
  id: string;
  title: string;
  /** What it holds, for its heading. */
  summary: string;
  /** What other features fill in here. */
  fields?: readonly (keyof EventForm)[];
  /** Open from the start: there is something to do in it. */
  isDue?: boolean;
  class?: string;
  children: ComponentChildren;
}

/**
 * A part of the form that most jobs don't need. It is closed when the form opens, and opens when a scan, a paste or another
 * feature writes into its fields on the user's behalf.
 */
export function Fold({ fields = [], isDue = false, ...props }: FoldProps) {
  const opening = useObservable(openings);
  const [isOpen, setOpen] = useState(false);
  useLayoutEffect(() => {
    setOpen(isDue || fields.some((field) => eventDraft.originOf(field) === 'user'));
    return eventDraft.on(({ keys, origin }) => {
      if (origin === 'user' && keys.some((key) => fields.includes(key))) setOpen(true);
    });
  }, [opening]);
  return (
    <Disclosure {...props} open={isOpen} onToggle={({ currentTarget }) => setOpen(currentTarget.open)} />
  );
}

const CLOSED = '.evt-folds > details:not([open]) > summary';

/** From a closed heading, the arrow keys lead to the others, and Tab past them: to an open one, or to the save button. */
function moveAmongFolds(event: TargetedKeyboardEvent<HTMLElement>) {
  const heading = event.target as HTMLElement;
  if (!heading.matches('.evt-folds > details > summary')) return;
  if (event.key === 'Tab' && heading.matches(CLOSED)) tabPast(event, (element) => element.matches(CLOSED));
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const headings = [...event.currentTarget.querySelectorAll<HTMLElement>(':scope > details > summary')];
  headings[headings.indexOf(heading) + step]?.focus();
}

export const Folds = ({ children }: { children: ComponentChildren }) => (
  <div class="evt-folds" onKeyDown={moveAmongFolds}>
    {children}
  </div>
);
