/** Short names for the pieces of an answer. */
import { formatWon } from '../core/values/money';
import type { Tone } from '../ui/classes';
import type { Block, ButtonActions, Card, CardRow, MessageButton, RichText, Span } from './types';

/** To 고마워 and 응. It answers nothing, so what was said before is still spoken of. */
export const SMALL_TALK_REPLY = '😊 네, 언제든 편하게 말씀해 주세요!';

/** Its buttons are only drawn, and a typed yes has nothing left to book. */
export const OF_EARLIER_TALK =
  '☝️ 지난 대화의 카드라 이제 누르거나 답하실 수 없습니다. 아직 필요하시면 처음 말씀을 다시 해 주세요.';

export const bold = (text: string, tone?: Tone): Span => ({ text, bold: true, ...(tone && { tone }) });
export const toned = (tone: Tone, text: string): Span => ({ text, tone });

/** A model writes Markdown, whatever it is told: **bold** words, # headings and * lists. */
export function readMarkdown(text: string): RichText {
  const parts = text
    .replace(/^#+\s+/gm, '')
    .replace(/^(\s*)[*-]\s+/gm, '$1• ')
    .split('**');
  return parts.length % 2 && parts.length > 1
    ? parts.map((part, index) => (index % 2 ? bold(part) : part))
    : parts.join('**');
}

export const paragraph = (text: RichText): Block => ({ kind: 'text', text });
export const card = (...rows: (CardRow | RichText | false)[]): Card => ({
  kind: 'card',
  rows: rows.flatMap((row) => {
    if (!row) return [];
    return typeof row === 'object' && 'text' in row ? [row] : [{ text: row as RichText }];
  }),
});
/** Things below each other, where a card holds the facts of one. */
export const list = (rows: readonly CardRow[]): Card => ({ kind: 'card', isList: true, rows });
export const button = <Name extends keyof ButtonActions>(
  label: string,
  action: Name,
  args: ButtonActions[Name],
  look?: MessageButton['look'],
) => ({ label, action, args, ...(look && { look }) }) as MessageButton;
export const buttons = (...list: (MessageButton | false)[]): Block => ({
  kind: 'buttons',
  buttons: list.filter((button) => button !== false),
});

/** A balance in words: credit has a name instead of a minus sign. */
export const signedText = (balance: number, isSales: boolean) =>
  balance < 0 ? `${isSales ? '선입' : '선지급'} ${formatWon(-balance)}` : formatWon(balance);
