/** What is being written belongs to the place where it was begun: a room, a board, a recipient. */
import { createDraft, type Draft } from '../../ui';

export function draftsByPlace<T extends object>(empty: T) {
  const drafts = new Map<string, Draft<T>>();
  return {
    /**
     * Whoever waits before writing into a draft gets it first: by then another place may be shown, or another
     * member may work here.
     */
    of(place: string): Draft<T> {
      const draft = drafts.get(place) ?? createDraft(empty);
      drafts.set(place, draft);
      return draft;
    },
    /** The place has another name now. */
    rename(former: string, name: string): void {
      const begun = drafts.get(former);
      if (!begun || former === name) return;
      drafts.set(name, begun);
      drafts.delete(former);
    },
    forget(): void {
      const begun = [...drafts.values()];
      drafts.clear();
      // For whatever shows them.
      for (const draft of begun) draft.reset();
    },
  };
}
