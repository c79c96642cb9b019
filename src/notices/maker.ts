/** The cloud as the channels of the program's maker use it: his rows lie outside the firm's workspace. */
import type { RealtimeChannel, RealtimePostgresChangesPayload, SupabaseClient } from '@supabase/supabase-js';
import { channelOpened } from '../core/app-events';
import { cloud, connectedSession } from '../core/sync';

/** This edition's name in the maker's rows. */
export const EDITION = 'velmar';
export const isForThisEdition = (target: unknown) => target === EDITION || target === 'all';

/** None until the cloud has let this device into its workspace: before that it refuses every request. */
export const makerCloud = () => (connectedSession() ? cloud.raw : null);

export type Row = Record<string, unknown>;
type Change = RealtimePostgresChangesPayload<Row>;

/** The new row of a change, when it arrived whole. */
export const newRowOf = (change: Change): Row | undefined =>
  change.new && Object.keys(change.new).length ? (change.new as Row) : undefined;

export interface MakerChannel {
  isLive(): boolean;
  send(event: string, payload: Row): void;
}

/** Calls during a read share one more read after it: an answer that is on its way may be older than their cause. */
export function sharedRead(read: () => Promise<unknown>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let isWanted = false;
  async function readUntilCurrent() {
    while (isWanted) {
      isWanted = false;
      await read();
    }
  }
  return () => {
    isWanted = true;
    running ??= readUntilCurrent().finally(() => {
      running = undefined;
    });
    return running;
  };
}

/**
 * A realtime channel beside the workspace's own, opened as soon as there is a cloud, and anew when that changes.
 * `read` runs whenever its feeds start, also after an interruption: changes made before that aren't replayed.
 */
export function followMaker(
  name: string,
  listen: (channel: RealtimeChannel) => RealtimeChannel,
  read: () => unknown,
): MakerChannel {
  let client: SupabaseClient | null = null;
  let channel: RealtimeChannel | undefined;
  const isLive = () => channel?.state === 'joined' && client?.realtime.isConnected() === true;
  function open() {
    if (!makerCloud() || client === cloud.raw) return;
    client = cloud.raw!;
    channel = listen(client.channel(name, { config: { broadcast: { self: false } } }));
    // Also when the feeds can't be had: then what there is now is all that can be known.
    channel.on('system', {}, ({ extension }) => void (extension === 'postgres_changes' && read()));
    channel.subscribe();
  }
  channelOpened.on(open);
  open();
  return {
    isLive,
    send(event, payload) {
      if (isLive()) channel!.send({ type: 'broadcast', event, payload }).catch(() => {});
    },
  };
}
