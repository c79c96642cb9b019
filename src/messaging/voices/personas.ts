/** The recorded voices that announce messages. The files lie in `assets/`, and each has a wording for the boss. */

export const _SECRETARY_VOICE_PERSONAS = {
  lumo: { name: '루모', icon: '👩‍💼', desc: '차분하고 단정한 여성 비서' },
  sefa: { name: '세파', icon: '👩', desc: '부드럽고 세련된 여성 비서' },
  toren: { name: '토렌', icon: '👨‍💼', desc: '신뢰감 있는 남성 비서' },
  vado: { name: '바도', icon: '🧒', desc: '밝고 경쾌한 비서' },
  wisp: { name: '위프', icon: '👧', desc: '또렷하고 상냥한 여성 비서' },
} as const;

/**
 * Follows the table's keys, so a voice added there is accepted here without a second list.
 */
export type PersonaKey = keyof typeof _SECRETARY_VOICE_PERSONAS;

export const DEFAULT_PERSONA: PersonaKey = 'lumo';
/**
 * Object.keys keeps the order in which the table is written, and that is the order of the rows in
 * the voice list.
 */
export const _SECRETARY_VOICE_ORDER = Object.keys(_SECRETARY_VOICE_PERSONAS) as PersonaKey[];

/**
 * Takes unknown because stored settings and command arguments can be any text. "off" is not a
 * voice and gives false.
 */
export const isPersona = (key: unknown): key is PersonaKey =>
  _SECRETARY_VOICE_ORDER.includes(key as PersonaKey);

export const labelOf = (key: PersonaKey) => `비서 ${_SECRETARY_VOICE_PERSONAS[key].name}`;

export interface Clip {
  isBoss: boolean;
  fileName: string;
  /** What is said in it. */
  mention: string;
}

/**
 * The displayed name is also part of the file name, so renaming a voice needs renamed recordings.
 * For sefa the boss gets 세파.wav and staff get 직원용_세파.wav.
 */
export const clipOf = (key: PersonaKey, isBoss: boolean): Clip => {
  const { name } = _SECRETARY_VOICE_PERSONAS[key];
  return isBoss
    ? { isBoss, fileName: `${name}.wav`, mention: '대표님, 채팅 왔어요' }
    : { isBoss, fileName: `직원용_${name}.wav`, mention: '채팅 왔어요' };
};

/**
 * Depends on the role alone; the chosen persona has no part in the greeting.
 */
export const greetingClip = (isBoss: boolean): Clip =>
  isBoss
    ? { isBoss, fileName: 'AI비서_인사_대표님.wav', mention: '대표님 어서오세요, 오늘도 힘내세요' }
    : { isBoss, fileName: 'AI비서_인사_직원용.wav', mention: '어서오세요, 오늘도 힘내세요' };
