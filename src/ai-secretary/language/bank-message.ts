/** What a bank or a card company writes to the phone, as its owner would tell it: "12/28 박정민 20,000,000원 입금". */
import { BANK } from '../../korean/codes';
import { collapseSpaces } from '../../korean/text';

const CARD = '\\[?(?:신한|KB|국민|KB국민|삼성|현대|롯데|하나|우리|BC|비씨|농협|NH농협|씨티)카드\\S*';
const IS_MESSAGE = new RegExp(`^\\[?Web\\s?발신|\\d\\*{2,}|\\*{2,}\\d|^${CARD}\\s?승인`, 'i');
const APPOINTMENT = /(?:\d{4}[/.-])?(\d{1,2}[/.-]\d{1,2})[\s,]*\d{1,2}:\d{2}(?::\d{2})?/;
const SUM = /(?<![\d*,-])(?:\d{1,3}(?:,\d{3})+|\d+(?=원))원?/;
/** Neither the sum nor who it came from: what is left on the account, whose it is, and how the bank calls the move. */
const OTHERS = [
  /^\[?Web\s?발신\]?/i,
  /(?:잔액|누적|합계|한도)\s?[:：]?\s?-?[\d,]+원?/g,
  /\[[^\]]*\]/g,
  /\S*\*\S*/g,
  /\S*(?:입금|출금|승인|일시불|할부|개월)\S*/g,
  new RegExp(CARD, 'gi'),
  new RegExp(`(?<!\\S)${BANK}[,:]?(?!\\S)`, 'gi'),
];

export function readBankMessage(text: string): string | undefined {
  if (!IS_MESSAGE.test(text) || text.includes('취소')) return undefined;
  const [appointment = '', day = ''] = APPOINTMENT.exec(text) ?? [];
  const move = OTHERS.slice(0, 2).reduce((left, other) => left.replace(other, ' '), text);
  const [sum = ''] = SUM.exec(move.replace(appointment, ' ')) ?? [];
  const name = collapseSpaces(
    OTHERS.reduce(
      (left, other) => left.replace(other, ' '),
      text.replace(appointment, ' ').replace(sum, ' '),
    ),
  );
  if (!sum || !name) return undefined;
  const won = sum.replace(/원?$/, '원');
  if (/카드/.test(text) && /승인/.test(text)) return `${day} ${name}에서 ${won} 카드로 샀어`.trim();
  if (/출금/.test(text)) return `${day} ${name}에 ${won} 이체했어`.trim();
  return /입금/.test(text) ? `${day} ${name} ${won} 입금`.trim() : undefined;
}
