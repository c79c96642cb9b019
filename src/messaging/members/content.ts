/** What a chat message says: a text, a sticker, a few large emoji, or a picture alone. */
import { command } from '../../core/command';
import { _STICKER_LOOKUP, type StickerItem } from './stickers';

/** The text of a message that is only a picture. */
export const PICTURE_ONLY = '📷 사진 메시지';

export const stickerContent = (code: string) => `[STICKER:${code}]`;

export function parseChatStickerContent(content: string | undefined): StickerItem | undefined {
  const code = /^\[STICKER:(\w+)\]$/i.exec((content ?? '').trim())?.[1];
  return code ? _STICKER_LOOKUP.get(code) : undefined;
}

export function isJumboEmojiOnly(content: string | undefined): boolean {
  const text = (content ?? '').trim();
  return (
    text.length <= 14 && !/[a-z\d가-힣ㄱ-ㅎㅏ-ㅣ]/i.test(text) && /\p{Extended_Pictographic}/u.test(text)
  );
}

/** The message as plain text, for wherever it is quoted. */
export const formatChatHumanPreview = command('formatChatHumanPreview', (content?: string): string => {
  const sticker = parseChatStickerContent(content);
  return sticker ? `${sticker.icon} ${sticker.text}` : content || PICTURE_ONLY;
});

/** For a placeholder in a narrow input: what stands in brackets is in its line as a whole or not at all. */
export const withWholeBrackets = (text: string) => text.replace(/ (?=[^(]*\))/g, '\u00a0');

/** The beginning of a text. Half an emoji at the cut would show as a broken character. */
export const beginningOf = (text: string, length: number) =>
  text.slice(0, length).replace(/\p{Surrogate}$/u, '');
