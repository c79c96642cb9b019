/** Reads what subcontractors have answered to price questions out of an exported chat. */
import { today } from '../../core/values/dates';
import { type ChatMessage, readChatMessage } from '../../korean/chat-message';
import { findSizes, type Size } from '../../korean/sizes';
import { inferSubCatUniversal } from '../database/categories';
import type { SubcontractRecord } from '../database/types';
import { isThickness, parseKoreanSubcontractPrice } from '../memory/measures';

export const NO_REQUEST_TEXT = '(사진/도면 문의 건)';

/** A line of its own between the days: "--------------- 2026년 12월 1일 화요일 ---------------". */
const DAY_LINE = /^[-\s]*(20\d{2})년\s*(\d{1,2})월\s*(\d{1,2})일(?:\s*[월화수목금토일]요일)?[-\s]*$/;
const DIVIDER = /-{15}\s*20\d{2}년/;
/** Also "2026년 12월 1일 오후 2:10, 김하늘님이 들어왔습니다." */
const NOTICE = /^20\d{2}[.년]\s*\d{1,2}[.월]\s*\d{1,2}[.일]\s*(?:(?:오전|오후)\s*)?\d{1,2}:\d{2}(?:,|$)/;
const HEADING = /^(.+?)\s*님과\s*카카오톡 대화/;

const PAYMENT = /입금|계좌|송금|이체|세금계산서/;
/** A price that stands for itself, without a question before it. */
const STATED_PRICE = /개당|조당|원\s*입니다|원이요|만원|천원/;

const dayOf = ([year, month, day]: readonly string[]) =>
  `${year}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}`;

const isChatLog = (lines: readonly string[]) =>
  lines.slice(0, 40).some((line) => DIVIDER.test(line) || readChatMessage(line) !== undefined);

function messagesOf(lines: readonly string[]): ChatMessage[] {
  const messages: ChatMessage[] = [];
  let date = '';
  for (const line of lines) {
    const message = readChatMessage(line);
    const day = DAY_LINE.exec(line);
    if (day) date = dayOf(day.slice(1));
    if (message?.day) date = message.day;
    if (message) messages.push({ ...message, day: date });
    if (message || day || NOTICE.test(line) || !line.trim()) continue;
    // A message may have several lines, with the goods in one and the price in the next.
    const last = messages.at(-1);
    if (last) last.text = `${last.text} ${line.trim()}`.trim();
  }
  return messages;
}

/** Whoever exports a chat with one other person has written the rest of it: what they name is no supplier's price. */
function isFromOther(lines: readonly string[], messages: readonly ChatMessage[]) {
  const other = HEADING.exec(lines.find((line) => line.trim()) ?? '')?.[1]?.trim();
  const isTalkOfTwo = messages.some(({ sender }) => sender === other);
  return ({ sender }: ChatMessage) => !isTalkOfTwo || sender === other;
}

const distinct = (texts: Iterable<string>, most: number) => [...new Set(texts)].slice(0, most);
const wordsOf = (text: string, isMeant: (size: Size) => boolean) =>
  findSizes(text).flatMap((size) => (isMeant(size) ? text.slice(size.start, size.end) : []));

export const sizesIn = (text: string, most: number) =>
  distinct(
    wordsOf(text, ({ sides }) => sides.length > 1),
    most,
  );
export const thicknessIn = (text: string, most: number) => distinct(wordsOf(text, isThickness), most);

interface ChatLog {
  isChatLog: boolean;
  records: SubcontractRecord[];
}

export function parseKakaoTalkSubcontractTxt(content: string, fileName: string): ChatLog {
  const lines = content.split(/\r?\n/).map((line) => line.replace(/^\uFEFF/, ''));
  if (!isChatLog(lines)) return { isChatLog: false, records: [] };
  const vendor =
    fileName
      .replace(/\.txt$/i, '')
      .replace(/KakaoTalk_?\d*_?/i, '')
      .trim() || '카톡하청';
  const messages = messagesOf(lines);
  const isSupplier = isFromOther(lines, messages);
  const records = messages.flatMap((message, at): SubcontractRecord[] => {
    const { day, sender, text } = message;
    if (!isSupplier(message) || !parseKoreanSubcontractPrice(text) || PAYMENT.test(text)) return [];
    const before = messages.slice(Math.max(0, at - 4), at);
    // What was asked before an earlier price has its answer.
    const answered = before.findLastIndex(
      (earlier) => earlier.sender === sender && parseKoreanSubcontractPrice(earlier.text) > 0,
    );
    const requests = before
      .slice(answered + 1)
      .filter((earlier) => earlier.sender !== sender && earlier.day === day && earlier.text.length >= 2);
    if (!requests.length && !STATED_PRICE.test(text)) return [];
    const request = requests.map((earlier) => earlier.text).join(' / ');
    const both = `${request} ${text}`;
    return [
      {
        date: day || today(),
        vendor: sender || vendor,
        category: inferSubCatUniversal(both),
        request_context: request.slice(0, 260) || NO_REQUEST_TEXT,
        sizes: sizesIn(both, 4),
        thickness: thicknessIn(both, 3),
        vendor_reply: text.slice(0, 180),
      },
    ];
  });
  return { isChatLog: true, records };
}
