/** Words that several readers look for. */
import { wordsFor } from '../../korean/vocabulary';

/** Whatever ends in ㅆ tells of the past, but for 있 and 겠: 줬, 찍혔, 쐈. */
export const PAST = Array.from({ length: 399 }, (_, i) => String.fromCharCode(0xac00 + i * 28 + 20))
  .join('')
  .replace(/[있겠]/g, '');

/** 도배 이실장 50만원 지급, 미장 김반장 25만원 현금, 목공 김씨한테 50만원 줬어; but 도배 김사장 50만원 입금 may have come from him. */
export const PAYS_TRADE = new RegExp(
  String.raw`(?<![가-힣])(?:페인트|${wordsFor('craft', 'laid')})\s[가-힣]{1,3}(?:사장|실장|소장|부장|과장|팀장|반장|기사|목수|씨)님?(?:\s(?=.*지급)|(?<=(?:반장|기사|목수)님?)\s(?=.*${wordsFor('transfer', 'means')})|(?:한테|에게|께)\s(?=.*(?:줬|드렸|보냈|${wordsFor('transfer')})))`,
);
