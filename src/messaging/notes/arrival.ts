/** Telling the user that a note or a chat message has come. */

import { command } from '../../core/command';
import { holds, keeping } from '../../core/user/desk';
import { observable } from '../../ui';
import { chat } from '../chat/state';
import { getMyMemberIdentity, isBossMember } from '../members/identity';
import { ALL } from '../members/message';
import { _SECRETARY_VOICE_PERSONAS, labelOf } from '../voices/personas';
import {
  getSecretaryVoiceClipInfo,
  speakSecretaryVoiceAlert,
  switchVoiceOn,
  voiceSettings,
} from '../voices/play';

export interface Arrival {
  kind: 'dm' | 'chat';
  sender: string;
  isForAll: boolean;
  preview: string;
  memoId: string;
  /** The chat's room, or `ALL`. */
  target: string;
  /** It shows what an arrival looks like. Nobody has written it, so nobody gets an answer. */
  isSample?: boolean;
}

interface Popup {
  /** Remembered after its popup has gone. */
  last?: Arrival;
  isShown: boolean;
  /** What is being answered in the popup. */
  reply: string;
  /** The pointer is on it. */
  isHeld: boolean;
  /** What came while an answer was being written, or chosen. */
  next?: Arrival;
}

const NOTHING: Popup = { isShown: false, reply: '', isHeld: false };
export const arrivals = observable(NOTHING);

export function showArrival(arrival: Arrival): void {
  const { isShown, isHeld, reply } = arrivals.get();
  // A half-typed answer is for whom it was begun, and so is a press.
  if (isShown && (isHeld || reply.trim())) arrivals.patch({ next: arrival });
  else arrivals.set({ ...NOTHING, last: arrival, isShown: true });
}

const isAnswering = () => arrivals.get().reply.trim() !== '';
holds(
  [
    keeping(
      // What came is on the board by then. Only a half-typed answer is nowhere else.
      () => (isAnswering() ? arrivals.get() : NOTHING),
      (popup) => arrivals.set(popup),
    ),
  ],
  { storedAs: 'answer-to-note', name: '답장', isUnsaved: isAnswering },
);

/** Whom an answer reaches: the sender of a note, or all who are in the chat's room. */
export const isAnswerForAll = ({ kind, target }: Arrival) => kind === 'chat' && target === ALL;

const HEADLINES = {
  chat: { boss: '👩‍💼 대표님, 채팅 왔어요~', staff: '💬 새 채팅 도착' },
  dm: { boss: '👩‍💼 대표님, 쪽지 왔어요~', staff: '✉️ 새 쪽지 도착' },
};

export const headlineOf = ({ kind }: Pick<Arrival, 'kind'>) =>
  HEADLINES[kind][isBossMember() ? 'boss' : 'staff'];

/** Plays the chosen voice and shows what an arrival looks like. */
export const testChatSoundAndPopupNow = command('testChatSoundAndPopupNow', () => {
  switchVoiceOn(true);
  speakSecretaryVoiceAlert('chat', true);
  const { persona } = voiceSettings.get();
  const { mention } = getSecretaryVoiceClipInfo();
  const { icon } = _SECRETARY_VOICE_PERSONAS[persona];
  const preview = `${icon} [${labelOf(persona)}] "${mention}" · 프로필: ${getMyMemberIdentity().name}`;
  const { target } = chat.get();
  const sample = { kind: 'chat', sender: '알림 점검', preview, memoId: '', target } as const;
  showArrival({ ...sample, isForAll: true, isSample: true });
});
