/** One message of a chat, as a PC copies it and as a phone exports it. */
export interface ChatMessage {
  /** Only a phone writes it on every line. */
  day: string;
  sender: string;
  text: string;
}

const COPIED = /^\[([^\]]+)\]\s*\[(?:오전|오후)\s*\d{1,2}:\d{2}\]\s*(.*)$/;
const EXPORTED =
  /^(\d{4})\.\s*(\d{1,2})\.\s*(\d{1,2})\.\s*(?:오전|오후)\s*\d{1,2}:\d{2},\s*([^:]+?)\s*:\s*(.*)$/;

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
