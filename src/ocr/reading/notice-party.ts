/** Who stands in the message of a bank or a card company: what is left of it without all that these print themselves. */
import { BANK } from '../../korean/codes';
import { cleanVendorCand } from './names';

const HOUSE = new RegExp(`${BANK}|카드|뱅크|은행`, 'i');
const ACT = /입금|출금|이체|송금|승인|취소|결제|일시불|할부|사용/;

const PRINTED = [
  /\[[^\]\n]*\]/g,
  // 잔액 1,233,000, 누적 900,000원, 입금250,000원
  /(?:[가-힣]*(?:잔액|누적|잔고|한도|금액|수수료|입금|출금|이체|송금|승인|취소|결제|사용))?[ \t:]*\d{1,3}(?:,\d{3})+\s?원?/g,
  /(?:20\d{2}[./-])?\d{1,2}[./-]\d{1,2}(?!\d)|\d{1,2}:\d{2}(?::\d{2})?/g,
  // The firm's own name and account: 홍*동님, 302-****-1234-51
  /\S*\*\S*/g,
  new RegExp(
    `(?:${BANK}){1,3}(?:은행|뱅크|카드|체크|법인|기업){0,3}(?:\\s?\\(?\\d{3,4}\\)?)?(?![가-힣])`,
    'gi',
  ),
  /[가-힣A-Z]{2,4}카드(?:\s?\(?\d{4}\)?)?|한도\s?초과|잔액\s?부족|→.*$|받는\s?분|보낸\s?분|수취인|의뢰인/gm,
  /(?<![가-힣])(?:체크카드|전자금융|인터넷|모바일|타행|당행|폰뱅킹|자동)?(?:입금|출금|이체|송금|승인|취소|승인취소|승인거절|거절|결제|일시불|할부|사용|님)(?![가-힣])/g,
  /(?<![가-힣])\d{1,2}\s?개월(?:\s?할부)?/g,
  /(?<!\S)[\d,.()-]+원?(?!\S)/g,
];

/** Empty when nothing, or more than one thing, is left. */
export function partyInNotice(text: string): string {
  const lines = text.split('\n').filter((line) => line.trim());
  if (lines.length > 8 || !HOUSE.test(text) || !ACT.test(text)) return '';
  const left = PRINTED.reduce((rest, pattern) => rest.replace(pattern, '\t'), text)
    .split(/[\t\n]+/)
    .map((part) => part.trim())
    .filter((part) => /[가-힣A-Za-z]{2}/.test(part));
  return left.length === 1 ? cleanVendorCand(left[0]!) : '';
}
