/** Reads what subcontractors have answered to price questions out of an exported chat. */
import { today } from '../../core/values/dates';
import { type ChatMessage, readChatMessage } from '../../korean/chat';
import { findSizes, type Size } from '../../korean/sizes';
import { inferSubCatUniversal } from '../database/categories';
import type { SubcontractRecord } from '../database/types';
import { parseKoreanSubcontractPrice } from '../memory/measures';

export const NO_REQUEST_TEXT = '(사진/도면 문의 건)';

const DESKTOP_DIVIDER = /-{15}\s*20\d{2}년/;
const DESKTOP_HEAD = /\[[^\]]+\]\s*\[(?:오전|오후) \d{1,2}:\d{2}\]/;
const PHONE_START = /^20\d{2}\.\s*\d{1,2}\.\s*\d{1,2}\./;

const DAY = /(\d{4})\s*년\s*(\d{1,2})\s*월\s*(\d{1,2})\s*일/;

const PAYMENT = /입금|계좌|송금|이체|세금계산서/;
/** A price that stands for itself, without a question before it. */
const STATED_PRICE = /개당|조당|원\s*입니다|원이요|만원|천원/;

const dayOf = ([year, month, day]: readonly string[]) =>
  `${year}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}`;

const isChatLog = (lines: readonly string[]) =>
  lines
    .slice(0, 40)
    .some((line) => DESKTOP_DIVIDER.test(line) || DESKTOP_HEAD.test(line) || PHONE_START.test(line));

function messagesOf(lines: readonly string[]): ChatMessage[] {
  const messages: ChatMessage[] = [];
  let date = '';
  for (const line of lines) {
    const day = DAY.exec(line);
    const message = day ? undefined : readChatMessage(line);
    if (day) date = dayOf(day.slice(1));
    if (message?.day) date = message.day;
    if (message) messages.push({ ...message, day: date });
  }
  return messages;
}

const distinct = (texts: Iterable<string>, most: number) => [...new Set(texts)].slice(0, most);
const isThickness = ({ sides: [mm = 0, other] }: Size) => !other && mm >= 1 && mm <= 50;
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
  const records = messages.flatMap(({ day, sender, text }, at): SubcontractRecord[] => {
    if (!parseKoreanSubcontractPrice(text) || PAYMENT.test(text)) return [];
    const requests = messages
      .slice(Math.max(0, at - 4), at)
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
