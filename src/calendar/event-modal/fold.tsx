import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import { Disclosure, useObservable } from '../../ui';
import { eventDraft } from './draft';
import type { EventForm } from './form';
import { openedForm } from './open';

interface FoldProps {
  id: string;
  title: string;
  /** What it holds, for its heading. */
  summary: string;
  /** What other features fill in here. */
  fields?: readonly (keyof EventForm)[];
  class?: string;
  children: ComponentChildren;
}

/**
 * A part of the form that most jobs don't need. It is closed when the form opens, and opens when a scan, a paste or another
 * feature writes into its fields on the user's behalf.
 */
export function Fold({ fields = [], ...props }: FoldProps) {
  const opened = useObservable(openedForm);
  const [isOpen, setOpen] = useState(false);
  useLayoutEffect(() => {
    setOpen(fields.some((field) => eventDraft.originOf(field) === 'user'));
    return eventDraft.on(({ keys, origin }) => {
      if (origin === 'user' && keys.some((key) => fields.includes(key))) setOpen(true);
    });
  }, [opened]);
  return (
    <Disclosure {...props} open={isOpen} onToggle={({ currentTarget }) => setOpen(currentTarget.open)} />
  );
}
