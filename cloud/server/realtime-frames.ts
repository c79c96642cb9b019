/** The socket's frames: texts are JSON lists, messages between devices are binary. */
import { checkJsonDepth } from './http.ts';

/**
 * The content stays as bytes and is passed on without being parsed; `isJson` only travels along.
 */
export interface Broadcast {
  event: string;
  isJson: boolean;
  content: Buffer;
}

export interface Frame {
  joinRef: string;
  ref: string;
  topic: string;
  event: string;
  payload: Record<string, unknown>;
  broadcast?: Broadcast;
}

const BROADCAST_FROM_DEVICE = 3;
const BROADCAST_TO_DEVICE = 4;

export function readFrame(data: Buffer, isBinary: boolean): Frame {
  if (!isBinary) {
    const text = data.toString('utf8');
    checkJsonDepth(text);
    // A text that isn't a JSON list throws here, so the caller has to catch errors.
    const [joinRef, ref, topic, event, payload] = JSON.parse(text);
    return { joinRef, ref, topic, event, payload: payload ?? {} };
  }
  // Kind, five lengths, the encoding; then the five texts and the content.
  if (data[0] !== BROADCAST_FROM_DEVICE) throw new Error(`unknown frame kind ${data[0]}`);
  // The head takes seven bytes, 0 to 6. With the lengths 1, 1, 3, 2 and 0 the texts start at 7, 8,
  // 9, 12 and 14, and the content at 14.
  let at = 7;
  // Spread into a list first, because `map` on a Buffer would give bytes and not strings. The
  // fifth text is read only to move `at` past it.
  const [joinRef, ref, topic, event] = [...data.subarray(1, 6)].map((length) => {
    at += length;
    return data.toString('utf8', at - length, at);
  }) as [string, string, string, string, string];
  const broadcast = { event, isJson: data[6] === 1, content: data.subarray(at) };
  return { joinRef, ref, topic, event: 'broadcast', payload: {}, broadcast };
}

export function writeBroadcast(topic: string, { event, isJson, content }: Broadcast): Buffer {
  const texts = [Buffer.from(topic), Buffer.from(event)];
  // Lengths are counted in UTF-8 bytes and take one byte each, so topic and event may have 255
  // bytes at most.
  const head = [BROADCAST_TO_DEVICE, texts[0]!.length, texts[1]!.length, 0, isJson ? 1 : 0];
  return Buffer.concat([Buffer.from(head), ...texts, content]);
}
