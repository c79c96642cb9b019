/** Which known party a sentence names. */
import { escapeWord } from './words';

/** Words of everyday orders, which are never taken for a piece of a party's name. */
const STOP_WORDS = new Set(
  (
    '오늘 내일 모레 이번 지난 다음 매월 말일 오전 오후 일정 미수 미수금 매출 매입 거래 명세서 거래명세서 거래명세표 ' +
    '청구서 대금청구서 원장 메일 발송 자동 예약 등록 추가 잡아줘 보여줘 열어줘 알려줘 포스트잇 메모 적어줘 홈택스 엑셀 ' +
    '스캔 견적서 지로 공과금 직원 권한 사용법 어떻게 얼마 얼마야 거래처 상위 제일 많은'
  ).split(' '),
);

export interface NamedParty {
  name: string;
  /** The piece of the text that names it. */
  said: string;
}

const NOBODY: NamedParty = { name: '', said: '' };

const compact = (text: string) => text.replace(/\s+/g, '');

/** Whether the name was said as it is. A piece of it may mean somebody else, and so may 청담 시공 for 청담시공. */
export const isFullName = ({ name, said }: NamedParty) =>
  name !== '' && (said === name || said === compact(name));

/** People type 하늘 카페 and 법무법인정도. Shorter names would turn up by chance where two words meet. */
function findSpacedOtherwise(text: string, parties: readonly string[]): NamedParty | undefined {
  const letters = compact(text);
  const name = parties.find((name) => compact(name).length >= 4 && letters.includes(compact(name)));
  if (!name) return undefined;
  const said = new RegExp([...compact(name)].map(escapeWord).join('\\s*')).exec(text)![0];
  return { name, said };
}

/** `parties`: the known names, longest first, so that a longer name beats one that it contains. */
export function findParty(text: string, parties: readonly string[]): NamedParty {
  const whole = parties.find((name) => name.length >= 2 && text.includes(name));
  if (whole) return { name: whole, said: whole };
  const spaced = findSpacedOtherwise(text, parties);
  if (spaced) return spaced;
  const tokens = text
    .replace(/[^가-힣A-Za-z0-9\s]/g, ' ')
    .split(/\s+/)
    .filter((token) => token.length >= 2 && !STOP_WORDS.has(token));
  for (const said of tokens) {
    const wanted = said.toLowerCase();
    const holders = parties.filter((name) => name.toLowerCase().includes(wanted));
    if (holders.length === 1) return { name: holders[0]!, said };
  }
  return NOBODY;
}

/** The party's name, or an empty text. */
export const matchVendorInText = (text: string, parties: readonly string[]) => findParty(text, parties).name;
