/** What is being written belongs to the place where it was begun: a room, a board, a recipient. */
import { holdsWork } from '../../core/unsaved-work';
import { createDraft, type Draft, readPictures } from '../../ui';

export function draftsByPlace<T extends { text: string; picture: string }>(empty: T) {
  const drafts = new Map<string, Draft<T>>();
  const isWriting = (draft: Draft<T>) => {
    const { text, picture } = draft.get();
    return Boolean(text.trim() || picture);
  };
  holdsWork(() => [...drafts.values()].some(isWriting), '쓰던 메시지나 메모');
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
