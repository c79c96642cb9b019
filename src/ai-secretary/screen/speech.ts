/** Korean speech as a command, where the browser can recognise it. */

import { observable } from '../../core/observable';
import { showToast } from '../../core/toast';

export interface Recogniser {
  lang: string;
  start(): void;
  stop(): void;
  onresult: (event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void;
  onerror: (event: { error: string }) => void;
  onend: () => void;
}
type SpeechWindow = Partial<Record<'SpeechRecognition' | 'webkitSpeechRecognition', new () => Recogniser>>;

const UNSUPPORTED = '이 환경에서는 음성 입력을 지원하지 않습니다. 키보드로 입력해 주세요.';
/** These end a recording in the usual way. */
const QUIET_ERRORS = ['no-speech', 'aborted'];

export const isListening = observable(false);
let current: Recogniser | undefined;

/** Starts to listen, or stops it. What was understood goes to `run`. */
export function toggleListening(run: (text: string) => unknown) {
  if (current) {
    current.stop();
    return;
  }
  const { SpeechRecognition, webkitSpeechRecognition } = globalThis as SpeechWindow;
  const Recognition = SpeechRecognition ?? webkitSpeechRecognition;
  if (!Recognition) return showToast(UNSUPPORTED, 'info');
  const recogniser = new Recognition();
  const end = () => {
    current = undefined;
    isListening.set(false);
  };
  recogniser.lang = 'ko-KR';
  recogniser.onresult = ({ results }) => {
    const text = results[0]?.[0]?.transcript.trim();
    if (text) run(text);
  };
  recogniser.onerror = ({ error }) => {
    if (!QUIET_ERRORS.includes(error)) showToast(UNSUPPORTED, 'info');
    end();
  };
  recogniser.onend = end;
  recogniser.start();
  current = recogniser;
  isListening.set(true);
}
