/** A browser can show the calendar in several windows, which ask each other. */
import { pause } from '../core/values/pause';

const ANSWERED_WITHIN_MS = 300;
const channel = typeof BroadcastChannel === 'function' ? new BroadcastChannel('zodaz_desks') : undefined;

export function answerWindows(question: string, answer: () => unknown): void {
  channel?.addEventListener('message', ({ data }) => {
    if (data.asks === question) channel.postMessage({ answers: question, answer: answer() });
  });
}

/** The answers of all other windows. */
export async function askWindows<T>(question: string): Promise<T[]> {
  const answers: T[] = [];
  const take = ({ data }: MessageEvent) => {
    if (data.answers === question) answers.push(data.answer);
  };
  channel?.addEventListener('message', take);
  channel?.postMessage({ asks: question });
  await pause(ANSWERED_WITHIN_MS);
  channel?.removeEventListener('message', take);
  return answers;
}
