/** What is being written belongs to the place where it was begun: a room, a board, a recipient. */
import { holds, keeping } from '../../core/user/desk';
import { createDraft, type Draft, readPictures } from '../../ui';

/** `name` is what the user calls such a text. */
export function draftsByPlace<T extends { text: string; picture: string }>(name: string, empty: T) {
  const drafts = new Map<string, Draft<T>>();
  const keep = keeping(
    () => [...drafts].map(([place, draft]) => [place, draft.get()] as const),
    (begun) => {
      const shown = [...drafts.values()];
      drafts.clear();
      for (const [place, values] of begun) {
        const draft = createDraft(empty);
        draft.reset({ ...values });
        drafts.set(place, draft);
      }
      // Whatever shows one of them looks for its place's draft again.
      for (const draft of shown) draft.reset({ ...empty });
    },
  );
  const isBegun = (draft: Draft<T>) => Boolean(draft.get().text.trim() || draft.get().picture);
  holds([keep], { storedAs: name, name, isUnsaved: () => [...drafts.values()].some(isBegun) });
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
  };
}

const beingRead = new WeakMap<object, Promise<unknown>>();

/** One picture goes with a message: a new one takes the place of the last. False when it can't be read. */
export async function attachTo<T extends { picture: string }>(
  draft: Draft<T>,
  source: Blob | string | undefined,
): Promise<boolean> {
  if (!source) return false;
  const reading = readPictures([source]);
  beingRead.set(draft, reading);
  const [picture] = await reading;
  if (beingRead.get(draft) !== reading) return false;
  beingRead.delete(draft);
  if (picture) draft.set({ picture } as Partial<T>);
  return Boolean(picture);
}

/** What is sent while its picture is being read waits for that. None for a draft without such a picture. */
export const pictureFor = (draft: object): Promise<unknown> | undefined => beingRead.get(draft);
