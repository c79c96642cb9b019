/** The phone, address and mail of a party, asked for or told. */

import { intent } from '../../intent';
import { isAsking } from '../reading';
import type { Rule } from './rule';

export const CONTACT =
  /전화(?!\s?(?:가\s?)?(?:와|왔|옴|온|받))|전번|핸드폰|휴대폰|연락처|(?<!계좌)번호|메일(?!로)|주소|위치|담당자|사업자|길\s*안내|길\s*찾기|네비|내비/;

/** 하늘카페 어디야, but not 하늘카페 사진 어디 있어 */
const IS_WHERE = /^\s*어디(?:야|지|고|예요|에요|에?\s*있\S*)?[?.!~]*$/;

export const contact: Rule = ({ text, rest, facts, party: { name }, isAnalyticalOrCreative }) =>
  Boolean(name) &&
  !isAnalyticalOrCreative &&
  // 하늘카페 전화번호 010-1234-5678이야 tells one.
  !facts.spans.some(({ kind }) => kind === 'code') &&
  (CONTACT.test(text) || IS_WHERE.test(rest)) &&
  intent('query_contact', { vendorName: name });

const ENDS_TELLING =
  /\s*(?:(?:으로|로)?\s*(?:저장|등록|변경|수정|추가|바꿔|고쳐|적어|넣어)\S*(?:\s(?:줘|놔|둬)\S*)?|이?야|입니다|이?에요|이?예요|이래|임)?[.!~]*$/;
const TOLD_PHONE =
  /^(?:(?:사장|대표|담당자|실장)님?\s*)?(?:전화|전번|핸드폰|휴대폰|연락처|번호)(?:\s*번호)?[은는를]?\s*([\d(][\d\s().-]{7,}\d)$/;
const TOLD_ADDRESS = /^주소[은는를]?\s+(\S.*\d.*)$/;

/** 하늘카페 전화번호 010-1234-5678 저장해줘, 하늘카페 주소는 서울 마포구 성산로 10이야 */
export const toldContact: Rule = (reading) => {
  const { rest, party } = reading;
  if (!party.isCertain || isAsking(reading)) return undefined;
  const said = rest.trim().replace(ENDS_TELLING, '');
  const [phone, location] = [TOLD_PHONE, TOLD_ADDRESS].map((form) => form.exec(said)?.[1]);
  const told = phone ? { phone } : location ? { location } : undefined;
  return told && intent('query_contact', { vendorName: party.name, told });
};
