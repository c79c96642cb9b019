/** Messages, presence and row changes over one WebSocket for each device (protocol version 2.0.0). */
import crypto from 'node:crypto';
import type { Server } from 'node:http';
import type { Transaction } from '@electric-sql/pglite';
import { type WebSocket, WebSocketServer } from 'ws';
import { become, type Caller, type Database } from './database.ts';
import { type DatedChange, type FeedWish, findReaders, type Listener, toMessage, tryFeeds } from './feeds.ts';
import { badRequest, decodePath, parseBody, Refusal, type Reply, type Request } from './http.ts';
import { log } from './log.ts';
import { type Broadcast, type Frame, readFrame, writeBroadcast } from './realtime-frames.ts';

/**
 * A topic that one socket has joined, together with the caller and feeds of a Listener. The two
 * rights, maySend and mayBeSeen, are copies of the last answer of channelRights and hold until
 * recheck renews them.
 */
interface Channel extends Listener {
  socket: WebSocket;
  topic: string;
  joinRef: string;
  isPrivate: boolean;
  maySend: boolean;
  mayBeSeen: boolean;
  hearsItself: boolean;
  wantsAnswers: boolean;
  presenceKey: string;
  presence?: Record<string, unknown>;
}

/**
 * What the device asks for, cast and not checked. That is why join compares strictly with true:
 * the text "true" counts as no.
 */
interface JoinConfig {
  private?: boolean;
  broadcast?: { self?: boolean; ack?: boolean };
  presence?: { key?: string; enabled?: boolean };
  postgres_changes?: FeedWish[];
}

type Payload = Record<string, unknown>;
/**
 * Topics on the socket carry this prefix, the names in the database rules don't:
 * realtime:tq-realtime-x is asked about as tq-realtime-x.
 */
const PREFIX = 'realtime:';
/** A device that has not been heard of for this long is gone; living ones send a beat every 25 s. */
const SILENCE = 60_000;
const MAX_FEEDS = 100;
/** A presence is kept, and sent again to everybody who joins. */
const MAX_PRESENCE = 64 * 1024;

interface Service {
  db: Database;
  callerOf: (token: string) => Caller;
  channels: Set<Channel>;
}

const push = (channel: Channel, event: string, payload: unknown, ref: string | null = null) =>
  channel.socket.send(JSON.stringify([channel.joinRef, ref, channel.topic, event, payload]));

/**
 * At most one can match, because join takes the earlier channel out before it adds the new one.
 */
const channelOf = ({ channels }: Service, socket: WebSocket, topic: string) =>
  [...channels].find((c) => c.socket === socket && c.topic === topic);

/** Everybody on the same channel, itself included. */
const listenersOf = ({ channels }: Service, { topic, isPrivate }: Pick<Channel, 'topic' | 'isPrivate'>) =>
  [...channels].filter((c) => c.topic === topic && c.isPrivate === isPrivate);

function announce(service: Service, channel: Channel, joins: Payload, leaves: Payload) {
  for (const other of listenersOf(service, channel)) push(other, 'presence_diff', { joins, leaves });
}

/**
 * The old presence is gathered before it is overwritten. A second track under the key a sends the
 * old metas of a as leaves and the new ones as joins; any event but track clears the presence, and
 * joins stays empty.
 */
function track(
  service: Service,
  channel: Channel,
  { event, payload }: { event?: string; payload?: Payload },
) {
  const leaves = channel.presence ? gather([channel]) : {};
  channel.presence = event === 'track' ? { ...payload, phx_ref: crypto.randomUUID().slice(0, 8) } : undefined;
  announce(service, channel, channel.presence ? gather([channel]) : {}, leaves);
}

/**
 * Deleting comes first, so that the leaving channel is not among those told of it; its presence is
 * still read from the object afterwards.
 */
function leave(service: Service, channel: Channel) {
  service.channels.delete(channel);
  if (channel.presence) announce(service, channel, {}, gather([channel]));
}

/**
 * Rights and feeds are awaited before the set is touched, so a refused join leaves an earlier
 * channel of the same topic in place. What is thrown here becomes the reason in the error reply of
 * receive.
 */
async function join(service: Service, socket: WebSocket, { topic, ref, payload }: Frame, key: string) {
  const { db, channels, callerOf } = service;
  const config = (payload.config ?? {}) as JoinConfig;
  const caller = callerOf(String(payload.access_token ?? key));
  const isPrivate = config.private === true;
  const rights = await channelRights(db, { caller, topic, isPrivate });
  if (!rights.read) {
    throw new Error(`Unauthorized: You do not have permissions to read from this Channel topic: ${topic}`);
  }
  const wishes = config.postgres_changes ?? [];
  if (wishes.length > MAX_FEEDS) throw new Error('too many change feeds');
  // Ids go by position, "1" for the first wish, and stand after the spread so that an id sent by
  // the device doesn't win.
  const feeds = wishes.map((wish, i) => ({ ...wish, id: String(i + 1) }));
  await tryFeeds(db, { caller, feeds });
  // While the rights were being asked the socket may have closed and its close handler run; a
  // channel added after that would stay in the set for good.
  if (socket.readyState !== socket.OPEN) return;
  // A second join replaces the first. From here to the end of welcome nothing is awaited, so no
  // other frame or diff comes in between.
  const before = channelOf(service, socket, topic);
  if (before) leave(service, before);
  const channel: Channel = {
    socket,
    topic,
    joinRef: ref,
    isPrivate,
    maySend: rights.broadcast,
    mayBeSeen: rights.presence,
    hearsItself: config.broadcast?.self === true,
    wantsAnswers: config.broadcast?.ack === true,
    caller,
    feeds,
    presenceKey: String(config.presence?.key || crypto.randomUUID()),
  };
  channels.add(channel);
  welcome(service, channel, ref);
}

/** Tells a new listener what it will hear, and who is there. */
function welcome(service: Service, channel: Channel, ref: string) {
  const { feeds, topic } = channel;
  push(channel, 'phx_reply', { status: 'ok', response: { postgres_changes: feeds } }, ref);
  if (feeds.length) {
    const message = { extension: 'postgres_changes', status: 'ok', message: 'Subscribed to PostgreSQL' };
    push(channel, 'system', { ...message, channel: topic.slice(PREFIX.length) });
  }
  push(channel, 'presence_state', gather(listenersOf(service, channel).filter((c) => c.presence)));
}

function deliver(
  service: Service,
  to: Pick<Channel, 'topic' | 'isPrivate'>,
  message: Broadcast,
  from?: Channel,
) {
  const frame = writeBroadcast(to.topic, message);
  for (const channel of listenersOf(service, to)) {
    // Without a sender, as in post, no channel is equal to it and everybody on the topic gets the
    // frame.
    if (channel !== from || channel.hearsItself) channel.socket.send(frame);
  }
}

/** An access token was renewed or a membership has changed: whoever may no longer listen is cut off. */
async function recheck(service: Service, channel: Channel) {
  const { read, broadcast, presence } = await channelRights(service.db, channel);
  // Set before the next await: frames handled while the feeds are being tried are already judged
  // by the new rights.
  Object.assign(channel, { maySend: broadcast, mayBeSeen: presence });
  const mayFollow = await tryFeeds(service.db, channel).then(
    () => true,
    () => false,
  );
  // Two awaits lie behind, in which the device may have left or joined anew. This channel object
  // is then no longer in the set, and the one that took its place is not touched.
  if ((read && mayFollow) || !service.channels.has(channel)) return;
  leave(service, channel);
  push(channel, 'phx_close', {});
}

/** What a device says on its socket. */
async function receive(service: Service, socket: WebSocket, data: Buffer, isBinary: boolean, key: string) {
  const frame = readFrame(data, isBinary);
  const { joinRef, ref, topic, event, payload, broadcast } = frame;
  const answer = (status: 'ok' | 'error', response: unknown = {}) =>
    socket.send(JSON.stringify([joinRef, ref, topic, 'phx_reply', { status, response }]));
  if (topic === 'phoenix') return answer('ok');
  if (event === 'phx_join') {
    try {
      // Awaited inside the try, otherwise a rejection would pass by this catch and close the whole
      // socket instead of refusing one topic.
      return await join(service, socket, frame, key);
    } catch (error) {
      return answer('error', { reason: (error as Error).message });
    }
  }
  const channel = channelOf(service, socket, topic);
  if (!channel) return answer('error', { reason: 'unmatched topic' });
  if (event === 'phx_leave') {
    leave(service, channel);
    return answer('ok');
  }
  if (event === 'access_token') {
    channel.caller = service.callerOf(String(payload.access_token ?? key));
    return recheck(service, channel);
  }
  // A broadcast is judged by maySend, anything else that gets this far by mayBeSeen.
  if (!(broadcast ? channel.maySend : channel.mayBeSeen))
    return answer('error', { reason: 'You do not have permissions to write here' });
  if (broadcast) {
    deliver(service, channel, broadcast, channel);
    if (channel.wantsAnswers) answer('ok');
  } else if (event === 'presence') {
    if (data.length > MAX_PRESENCE) return answer('error', { reason: 'The presence is too large' });
    track(service, channel, payload);
    answer('ok');
  }
}

/** Hears a device until it is gone. */
function listen(service: Service, socket: WebSocket, key: string) {
  let lastHeard = Date.now();
  // One after the other: a message must not overtake the join before it.
  let queue = Promise.resolve();
  // Looked at every 15 s, so a silent device is cut off between 60 and 75 s after its last frame.
  // Terminating brings on the close event, whose handler clears up.
  const watch = setInterval(() => {
    if (Date.now() - lastHeard > SILENCE) socket.terminate();
  }, SILENCE / 4);
  socket.on('message', (data: Buffer, isBinary) => {
    lastHeard = Date.now();
    // Each link has its own catch: without it one rejection would make the chain skip the messages
    // after it. 1011 tells the device of an internal error.
    queue = queue
      .then(() => receive(service, socket, data, isBinary, key))
      .catch((error) => {
        log('realtime', error);
        socket.close(1011);
      });
  });
  socket.on('error', () => socket.terminate());
  socket.on('close', () => {
    clearInterval(watch);
    for (const channel of [...service.channels].filter((c) => c.socket === socket)) {
      // An exception in an event handler would end the process.
      try {
        leave(service, channel);
      } catch (error) {
        log('realtime', error);
      }
    }
  });
}

/** Opens a socket for each device that comes with a valid key. */
function acceptSockets(service: Service, server: Server): WebSocketServer {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 16 * 1024 * 1024 });
  server.on('upgrade', (message, stream, head) => {
    // A device may be gone before it has its answer.
    stream.on('error', () => stream.destroy());
    let key = '';
    try {
      const { pathname, searchParams } = new URL(message.url ?? '/', 'http://cloud');
      if (pathname !== '/realtime/v1/websocket') throw new Error('no such address');
      key = searchParams.get('apikey') ?? '';
      // Called only to see whether it throws; join works out the caller anew for each topic.
      service.callerOf(key);
    } catch {
      stream.end('HTTP/1.1 401 Unauthorized\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(message, stream, head, (socket) => listen(service, socket, key));
  });
  return sockets;
}

/** Tells the devices of changed rows, and looks again what each of them may hear. */
async function feed(service: Service, changes: DatedChange[]) {
  const { db, channels } = service;
  for (const { listener, message } of await findReaders(db, [...channels], changes)) {
    push(listener, 'postgres_changes', message);
  }
  const changedIn = (table: string) => changes.flatMap((c) => (c.table === table ? [c.record] : []));
  // A membership row concerns the one device whose id is the sub of its claims, a row of a person
  // the whole workspace: workspace a stands for the topic realtime:tq-realtime-a.
  const devices = new Set(changedIn('tq_members').map((member) => member.device_id));
  // What a person may do now, his devices may say.
  const topics = new Set(changedIn('tq_users').map((user) => `${PREFIX}tq-realtime-${user.workspace_id}`));
  // The set may change while a recheck is awaited. A JavaScript Set allows that: it skips what was
  // removed and still comes to what was added.
  for (const channel of channels) {
    if (devices.has(channel.caller.claims.sub) || topics.has(channel.topic)) await recheck(service, channel);
  }
}

/** Feeds all changes from now on. While a batch is on its way the next one gathers, so that a flood can't outrun the feeds. */
function feedChanges(service: Service) {
  const { db } = service;
  let waiting: DatedChange[] = [];
  let feeding = Promise.resolve();
  // The list is swapped before the await, so what arrives meanwhile goes into the next batch. If
  // onChanges is called three times during one feed, the first run after it takes all three and
  // the other two find nothing.
  const feedWaiting = async () => {
    const changes = waiting;
    waiting = [];
    if (changes.length) await feed(service, changes);
  };
  db.onChanges = (changes) => {
    const moment = new Date().toISOString();
    waiting.push(...changes.map((change) => toMessage(db, change, moment)));
    feeding = feeding.then(feedWaiting).catch((error) => log('change feed', error));
  };
  return { done: () => feeding };
}

/** Messages sent without a socket: one by its address, or a list. */
async function post(service: Service, request: Request): Promise<Reply> {
  // The fourth part of the path is passed over: api/broadcast/room/x/hello gives the topic room
  // and the event hello.
  const [api, broadcast, topic, , event] = request.path.split('/').map(decodePath);
  if (request.method !== 'POST' || api !== 'api' || broadcast !== 'broadcast') {
    throw new Refusal(404, { message: 'no such address' });
  }
  const body = (await parseBody(request)) as Payload;
  const isPrivate = request.query.get('private') === 'true';
  const messages = topic
    ? [{ topic, event, payload: body, private: isPrivate }]
    : (body.messages as { topic: string; event?: string; payload: unknown; private?: boolean }[]);
  const isValid = (message: (typeof messages)[number] | null) =>
    typeof message?.topic === 'string' && typeof (message.event ?? '') === 'string';
  if (!Array.isArray(messages) || !messages.every(isValid)) throw badRequest('Not a list of messages');
  // One after the other: messages before a refused one have already gone out. An empty list sends
  // nothing and still gets 202.
  for (const { topic, event, payload, private: isPrivate = false } of messages) {
    const place = { caller: request.caller, topic: PREFIX + topic, isPrivate };
    if (!(await channelRights(service.db, place)).broadcast) {
      throw new Refusal(403, { message: 'You do not have permissions to write here' });
    }
    const content = Buffer.from(JSON.stringify(payload ?? {}));
    deliver(service, place, { event: event ?? '', isJson: true, content });
  }
  return { status: 202 };
}

export function realtimeService(db: Database, server: Server, callerOf: (token: string) => Caller) {
  const service: Service = { db, callerOf, channels: new Set() };
  const sockets = acceptSockets(service, server);
  const feeds = feedChanges(service);
  return {
    post: (request: Request) => post(service, request),
    async close() {
      for (const socket of sockets.clients) socket.terminate();
      await feeds.done();
    },
  };
}

/**
 * Groups by key: two channels with the key a give one entry a, whose metas hold both presences.
 */
const gather = (present: Channel[]): Payload => {
  // Devices choose their keys: "__proto__" is one like any other.
  const state: Record<string, { metas: unknown[] }> = Object.create(null);
  for (const { presenceKey, presence } of present) {
    state[presenceKey] ??= { metas: [] };
    state[presenceKey].metas.push(presence);
  }
  return state;
};

/** Asks the rules of `realtime.messages` by trying; nothing of the try stays. */
async function channelRights(
  db: Database,
  { caller, topic, isPrivate }: Pick<Channel, 'caller' | 'topic' | 'isPrivate'>,
): Promise<{ read: boolean; broadcast: boolean; presence: boolean }> {
  if (!isPrivate) return { read: true, broadcast: true, presence: true };
  const name = topic.slice(PREFIX.length);
  const insert = 'insert into realtime.messages (topic, extension) values ($1, $2)';
  // Each try has a transaction of its own: after a refused insert PostgreSQL fails every further
  // statement of the same one.
  const attempt = (work: (tx: Transaction) => Promise<boolean>) =>
    db.asServer(async (tx) => {
      const result = await work(tx);
      await tx.rollback();
      return result;
    });
  // The server puts in a row first and then reads as the caller; with an empty table a permitted
  // reader would look like a refused one. The select names no columns, yet its rows can be
  // counted.
  const read = await attempt(async (tx) => {
    await tx.query(insert, [name, 'broadcast']);
    await become(tx, caller, { 'realtime.topic': name });
    return (await tx.query('select from realtime.messages')).rows.length > 0;
  });
  const mayWrite = (extension: string) =>
    attempt(async (tx) => {
      await become(tx, caller, { 'realtime.topic': name });
      await tx.query(insert, [name, extension]);
      return true;
    }).catch((error) => {
      // 42501 is insufficient_privilege, which PostgreSQL also raises when a row rule turns an
      // insert down. Anything else is a failure and not an answer, so it goes up.
      if (error.code === '42501') return false;
      throw error;
    });
  return { read, broadcast: await mayWrite('broadcast'), presence: await mayWrite('presence') };
}
