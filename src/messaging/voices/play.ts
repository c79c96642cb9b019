/** Which voice this device has, and playing it. One clip at a time: a new one stops the last. */
import { command } from '../../core/command';
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { showToast } from '../../core/toast';
import { observable } from '../../ui';
import { isBossMember } from '../members/identity';
import {
  _SECRETARY_VOICE_PERSONAS,
  type Clip,
  clipOf,
  DEFAULT_PERSONA,
  greetingClip,
  isPersona,
  labelOf,
  type PersonaKey,
} from './personas';

const VOICE = 'zodaz_secretary_voice_enabled';
const PERSONA = 'zodaz_secretary_voice_persona';
const BELL = 'zodaz_msg_bell_enabled';
const GREETING = 'zodaz_ai_greeting_voice_enabled';
const OFF = 'false';

function readSettings() {
  // With nothing stored the default voice applies, and nothing is written for it.
  const persona = readLocal(PERSONA) ?? DEFAULT_PERSONA;
  // A stored key that is no longer in the table is replaced in storage too, so the next load finds
  // a valid one.
  if (persona !== 'off' && !isPersona(persona)) writeLocal(PERSONA, DEFAULT_PERSONA);
  // Switches count as on unless the text "false" is stored, so a device with no settings starts
  // with both sounds on. VOICE wins over BELL when both exist.
  return {
    // An older version stored "off" in place of a voice, and the bell's switch alone.
    isOn: persona !== 'off' && (readLocal(VOICE) ?? readLocal(BELL)) !== OFF,
    persona: isPersona(persona) ? persona : DEFAULT_PERSONA,
    isGreetingOn: readLocal(GREETING) !== OFF,
  };
}

/**
 * Storage is read once, when the module loads. Whatever changes a setting later must write the
 * storage and patch this object, or the screen and the next load will disagree.
 */
export const voiceSettings = observable(readSettings());

const roleLabel = () => (isBossMember() ? '대표님용' : '직원용');

/**
 * The Korean file names are encoded for the URL. The path is relative to the page's base: a page
 * at /app/index.html looks in /assets/.
 */
const addressOf = ({ fileName }: Clip) =>
  new URL(`../assets/${encodeURIComponent(fileName)}`, document.baseURI).href;

/** The clip of a voice, or of the chosen one, for this member. */
export function getSecretaryVoiceClipInfo(given?: string) {
  // A missing or unknown key falls back to the chosen voice, so callers may pass user input
  // unchecked.
  const key = isPersona(given) ? given : voiceSettings.get().persona;
  const clip = clipOf(key, isBossMember());
  return { key, info: _SECRETARY_VOICE_PERSONAS[key], ...clip, uri: addressOf(clip) };
}

/** A burst of messages rings once. */
const COOLDOWN_MS = 1500;

/**
 * The kinds share one player but have separate cooldowns: a greeting does not use up the pause of
 * a message.
 */
type Kind = 'message' | 'greeting';
let playing: { kind: Kind; player: HTMLAudioElement } | undefined;
const lastPlayed: Record<Kind, number> = { message: 0, greeting: 0 };

/**
 * Without a kind it stops whatever plays. With one, it leaves a clip of the other kind running.
 */
function stop(kind?: Kind): void {
  if (!playing || (kind && playing.kind !== kind)) return;
  playing.player.pause();
  playing = undefined;
}

function play(kind: Kind, clip: Clip): boolean {
  stop();
  const player = new Audio(addressOf(clip));
  playing = { kind, player };
  player.addEventListener('ended', () => {
    // A late event from a replaced clip must not clear the entry of the clip that followed it.
    if (playing?.player === player) playing = undefined;
  });
  // Before the first click on the page, the browser plays nothing.
  player.play().catch((error) => console.warn('[voice]', clip.fileName, error.message));
  // True means that a clip was started, not that it was heard: play() settles later, and a refusal
  // is just logged.
  return true;
}

function playUnlessJustPlayed(kind: Kind, clip: Clip): boolean {
  // With messages at 0, 1000 and 1600 ms, the first plays, the second is refused, and the third
  // plays since 1600 is not below 1500. A refused one does not extend the wait. Samples call play
  // directly, so they neither obey nor start a cooldown.
  if (Date.now() - lastPlayed[kind] < COOLDOWN_MS) return false;
  lastPlayed[kind] = Date.now();
  return play(kind, clip);
}

/** Announces a note or a chat message, if this device does that. `isSample` plays it in any case. */
export const speakSecretaryVoiceAlert = command(
  'speakSecretaryVoiceAlert',
  (_kind: 'chat' | 'dm' = 'chat', isSample = false, persona?: PersonaKey): boolean => {
    const clip = getSecretaryVoiceClipInfo(persona);
    if (isSample) return play('message', clip);
    // When the voice is off, the right side is not evaluated, so no cooldown begins.
    return voiceSettings.get().isOn && playUnlessJustPlayed('message', clip);
  },
);

export function switchVoiceOn(isOn: boolean): void {
  // Both keys get the same value. Were BELL written alone, an older VOICE value would still win in
  // readSettings.
  for (const key of [VOICE, BELL] as const) writeLocal(key, String(isOn));
  voiceSettings.patch({ isOn });
}

export const toggleMsgBellSound = command('toggleMsgBellSound', (withSample = false) => {
  // This isOn is the state before the switch, so the branch below that tests it handles switching
  // off.
  const { isOn, persona } = voiceSettings.get();
  switchVoiceOn(!isOn);
  if (isOn) {
    // Names its kind so that a greeting in progress goes on.
    stop('message');
    showToast('🔕 채팅 알림음이 꺼졌습니다. (다시 누르면 켜집니다)');
    return;
  }
  if (withSample) speakSecretaryVoiceAlert('chat', true);
  showToast(`🔔 채팅 알림음 ON — [${labelOf(persona)}] (${roleLabel()})`, 'success');
});
/** An earlier name, for whoever still calls it. */
command('toggleSecretaryVoiceAlert', toggleMsgBellSound);

export const selectSecretaryVoicePersona = command('selectSecretaryVoicePersona', (key: string) => {
  // An unknown key selects the default voice instead of failing.
  const persona = isPersona(key) ? key : DEFAULT_PERSONA;
  writeLocal(PERSONA, persona);
  // Must come before the sample and the toast: both look up the chosen voice in voiceSettings.
  voiceSettings.patch({ persona });
  // Choosing a voice also switches announcements on, even if they were off.
  switchVoiceOn(true);
  speakSecretaryVoiceAlert('chat', true);
  const { icon } = _SECRETARY_VOICE_PERSONAS[persona];
  const { fileName } = getSecretaryVoiceClipInfo();
  showToast(`${icon} [${labelOf(persona)}] 선택 완료! (${roleLabel()} · ${fileName})`, 'success');
});

export const previewSecretaryVoice = command('previewSecretaryVoice', (given?: string) => {
  // The key is resolved first, so the sound and the toast name the same voice. Nothing is stored,
  // and the chosen voice stays.
  const { key, fileName } = getSecretaryVoiceClipInfo(given);
  speakSecretaryVoiceAlert('chat', true, key);
  showToast(`🔊 [${labelOf(key)}] 미리듣기 (${roleLabel()} · ${fileName})`);
});

/**
 * Built anew on each call, so a change of user is reflected without any reset.
 */
export function getAiGreetingClipInfo() {
  const clip = greetingClip(isBossMember());
  return { ...clip, uri: addressOf(clip) };
}

/** For the assistant, when it is opened. */
export const playAiSecretaryGreetingVoice = command(
  'playAiSecretaryGreetingVoice',
  (isSample = false): boolean => {
    const clip = getAiGreetingClipInfo();
    if (isSample) return play('greeting', clip);
    // Same gate as for messages: the switch first, then the greeting's own cooldown.
    return voiceSettings.get().isGreetingOn && playUnlessJustPlayed('greeting', clip);
  },
);

export const stopActiveAiGreetingVoice = command('stopActiveAiGreetingVoice', () => stop('greeting'));

export const toggleAiGreetingVoice = command('toggleAiGreetingVoice', (withSample = false) => {
  // Here the value is already the new state, unlike in toggleMsgBellSound.
  const isGreetingOn = !voiceSettings.get().isGreetingOn;
  writeLocal(GREETING, String(isGreetingOn));
  voiceSettings.patch({ isGreetingOn });
  if (!isGreetingOn) {
    stopActiveAiGreetingVoice();
    showToast('🔇 AI 비서 오픈 인사 음성이 꺼졌습니다.');
    return;
  }
  if (withSample) playAiSecretaryGreetingVoice(true);
  showToast(`🔊 AI 비서 인사 음성 ON (${roleLabel()})`, 'success');
});
