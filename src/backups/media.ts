/**
 * Photos and files of a firm with a cloud lie there, and its rows hold their addresses. A file that is kept for the day on
 * which the cloud is gone takes them along.
 */
import { derived } from '../core/data/derived';
import { readFileAsDataUrl } from '../core/device/images';
import { mapTexts } from '../core/device/media';
import { fetchWithTimeout } from '../core/fetch';
import { state } from '../core/state';
import { chooseBackend } from '../core/sync/transfer/client';
import { forgetAddresses } from '../core/sync/transfer/uploads';
import type { BackupSnapshot } from './snapshot';

const ADDRESS = /https?:\/\/[^"'\s\\]+\/cal-attachments\/[^"'\s\\]+/g;
/** A longer text can't be read again in one piece. */
const MOST_CHARACTERS = 300_000_000;
const AT_ONCE = 6;

/** Address to data URL. */
type Media = Record<string, string>;
type Lists = Pick<BackupSnapshot, 'events' | 'memos'>;

/** Those of the newest rows first. */
function addressesIn({ events = [], memos = [] }: Partial<Lists>): string[] {
  const found = new Set<string>();
  const note = (text: string) => {
    if (text.includes('/cal-attachments/'))
      for (const [address] of text.matchAll(ADDRESS)) found.add(address);
    return text;
  };
  const newestFirst = events.toSorted((a, b) => (b.start_date ?? '').localeCompare(a.start_date ?? ''));
  for (const row of [...newestFirst, ...memos]) mapTexts([row.image_data, row.quote_data], note);
  return [...found];
}

export const countCloudMedia = derived(['cal_events', 'cal_memos'], () => addressesIn(state).length);

/** The copy has only their addresses in a cloud that this device isn't connected to. */
export const countMediaElsewhere = (lists: Partial<Lists>): number =>
  addressesIn(lists).filter((address) => !address.startsWith(chooseBackend().url || 'none')).length;

async function inParallel<T>(items: readonly T[], step: (item: T) => Promise<unknown>): Promise<void> {
  const waiting = items.values();
  const work = async () => {
    for (const item of waiting) await step(item);
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
}

/** `missing`: how many couldn't be fetched, or have no room. */
export async function fetchCloudMedia(lists: Lists): Promise<{ media: Media; missing: number }> {
  const media: Media = {};
  let [length, missing] = [0, 0];
  await inParallel(addressesIn(lists), async (address) => {
    const answer =
      length < MOST_CHARACTERS ? await fetchWithTimeout(address).catch(() => undefined) : undefined;
    if (!answer?.ok) return void missing++;
    media[address] = await readFileAsDataUrl(await answer.blob());
    length += media[address].length;
  });
  return { media, missing };
}

/** What the cloud no longer has comes from the backup, and goes to the present cloud with its row. */
export async function withLostMedia<T extends Partial<BackupSnapshot>>(snapshot: T): Promise<T> {
  const media = Object(snapshot.media) as Media;
  const lost = new Map<string, string>();
  await inParallel(Object.entries(media), async ([address, content]) => {
    const answer = await fetchWithTimeout(address, { method: 'HEAD' }).catch(() => undefined);
    if (!answer?.ok) lost.set(address, content);
  });
  if (!lost.size) return snapshot;
  forgetAddresses(new Set(lost.keys()));
  const put = (text: string) =>
    text.includes('/cal-attachments/')
      ? text.replace(ADDRESS, (address) => lost.get(address) ?? address)
      : text;
  const { events, memos } = snapshot;
  return { ...snapshot, events: mapTexts(events, put), memos: mapTexts(memos, put) };
}
