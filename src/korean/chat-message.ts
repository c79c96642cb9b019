/** One message of a chat, as a PC copies it and as phones export it. */
export interface ChatMessage {
  /** Only a phone writes it on every line. */
  day: string;
  sender: string;
  text: string;
}

const TIME = String.raw`(?:(?:오전|오후)\s*)?\d{1,2}:\d{2}`;
const COPIED = new RegExp(String.raw`^\[([^\]]+)\]\s*\[${TIME}\]\s*(.*)$`);
/** What stands in brackets before a title, as in "[시공] 하늘카페 간판". Who has written a message is no tag. */
export const TITLE_TAG = String.raw`(?!\[[^\]]+\]\s*\[${TIME}\])\[[^\]]+\]\s*`;
/** "2026. 12. 1. 오후 2:10, 조성민 : …" on one kind of phone, "2026년 12월 1일 오후 2:10, 조성민 : …" on the other. */
const EXPORTED = new RegExp(
  String.raw`^(\d{4})[.년]\s*(\d{1,2})[.월]\s*(\d{1,2})[.일]\s*${TIME},\s*([^:]+?)\s*:\s*(.*)$`,
);

/** Where the next message begins, also once a field has taken the line breaks out. */
export const NEXT_MESSAGE = new RegExp(
  String.raw`\n|(?=\[[^\]]+\]\s*\[${TIME}\])|(?=(?<!\d)\d{4}[.년]\s*\d{1,2}[.월]\s*\d{1,2}[.일]\s*${TIME},)`,
);

export function readChatMessage(line: string): ChatMessage | undefined {
  const copied = COPIED.exec(line);
  if (copied) return { day: '', sender: copied[1]!.trim(), text: copied[2]!.trim() };
  const exported = EXPORTED.exec(line);
  if (!exported) return undefined;
  const [, year, month, day, sender, text] = exported as unknown as string[];
  return {
    day: `${year}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}`,
    sender: sender!.trim(),
    text: text!.trim(),
  };
}
