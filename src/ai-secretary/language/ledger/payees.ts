/** Who was paid, where the books don't know him yet. */

import { isWages } from '../../../books/documents/carry-over';
import { guessNewClient, namedIn, withoutParticle } from '../../../books/titles/new-client';
import { isByClient, PAID_IN_SHOP } from '../../../books/titles/payout';
import { seemsSpent, shopIn } from '../../../books/titles/spending';
import { clientOfTitle } from '../../../books/titles/title-client';
import type { Code } from '../../../korean/codes';
import { withNewName } from '../../../korean/names/parties';
import { isFullName } from '../../../korean/names/residents';
import { isOfVan } from '../../../korean/own-costs';
import type { Span } from '../../../korean/span';
import { wordsLeft } from '../../../korean/text';
import { EMPLOYEE, HIRED_PERSON, isByTradesman, isFirmKind } from '../../../korean/trade-words';
import { saysWhich } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { type Facts, isUnread, isWord, type Word } from '../facts';
import { type Reading, readSentence } from '../reading';
import { optionsFor } from './entry';
import { isWorkerName, SAID_AT_PARTY } from './goods';
import { ARRIVES } from './kinds';

/** 도배 이실장 50만원 지급, 미장 김반장 25만원 현금, 목공 김씨한테 50만원 줬어; but 도배 김사장 50만원 입금 may have come from him. */
const PAYS_TRADE = new RegExp(
  String.raw`(?<![가-힣])(?:페인트|${wordsFor('craft', 'laid')})\s[가-힣]{1,3}(?:사장|실장|소장|부장|과장|팀장|반장|기사|목수|씨)님?(?:\s(?=.*지급)|(?<=(?:반장|기사|목수)님?)\s(?=.*${wordsFor('transfer', 'means')})|(?:한테|에게|께)\s(?=.*(?:줬|드렸|보냈|${wordsFor('transfer')})))`,
);

/** 거기 장부에, 10만원 더 받았어: it points to somebody who was named before, or to nobody. */
export const POINTS_BACK =
  /^(?:거기|그쪽|그|이|저|같은|해당|우리|현장|더|또|다시|추가로|방금|아까|이번[에엔]?도?|그\s?중에?|나머지[는도]?)$/;
/** The word where a party stands: 대한아크릴에서, 대한아크릴한테. */
const unknownParty = ({ text, facts }: Reading): string => {
  const words = facts.spans.filter(isUnread);
  const isNamed = namedIn(text);
  // 은성부동산에서 소개해준 | 미소분식 간판
  const isParty = ({ text }: Word, at: number) =>
    SAID_AT_PARTY.test(text) && isNamed(text) && !saysWhich(words[at + 1]?.text ?? '');
  return words.find(isParty)?.text ?? '';
};

/** 1203호 잔금: whoever lives there, and not the last party. */
export const namesDoor = ({ spans }: Facts): boolean =>
  spans.some((span) => span.kind === 'code' && (span as Code).code === 'address');

const isWorker = (span: Span): span is Word => isWord(span) && isWorkerName(span.text);

/** 박씨, or of who is paid by the month 정하윤 and 이대리 */
const workerIn = ({ text, facts }: Reading): string => {
  const isCalledSo = (name: string) => isFullName(name) || EMPLOYEE.test(name);
  const isEmployee = (span: Span): span is Word =>
    isWages(text) && isWord(span) && isCalledSo(span.text.replace(/(?:한테|에게)$/, ''));
  // 현수 오늘 일당 17만원 보냈어
  const [first] = facts.spans;
  const isGivenName =
    isWages(text) && isUnread(first) && /^[가-힣]{2}$/.test(first.text) && namedIn(text, 3)(first.text);
  return (
    (facts.spans.find(isWorker) ?? facts.spans.find(isEmployee) ?? (isGivenName ? first : undefined))?.text ??
    ''
  );
};

/** Who got the money, where the books don't know him yet: 동네철물점에서 하늘카페 본드 3만원 샀어, 하늘카페 박씨 일당 18만원 입금했어. */
function newPayee(reading: Reading): string {
  const { facts, party, text, isVendor } = reading;
  if (!facts.amounts.length || isVendor?.(party.name) || ARRIVES.test(text) || isByClient(text)) return '';
  const shop = party.name && shopIn(wordsLeft(text, facts.amounts), party.name);
  if (shop) return shop;
  // 김씨 일당 18만원 is no money of the 김씨네 whom the books know.
  const worker =
    workerIn(reading) || (!party.said.includes(party.name) && isWorkerName(party.said) ? party.said : '');
  const isHired =
    facts.verbs.some(({ verb }) => verb === 'pay') && HIRED_PERSON.test(worker.replace(SAID_AT_PARTY, ''));
  if (worker && (isHired || isWages(text) || isByTradesman(text) || PAYS_TRADE.test(text))) return worker;
  const seller = unknownParty(reading);
  return seller.endsWith('에서') && (PAID_IN_SHOP.test(text) || seemsSpent(text, '')) ? seller : '';
}

/** 래미안 405호, 새봄분식: whoever the sentence names, and the books don't know yet. */
function newNameIn(reading: Reading): string {
  const { text, facts } = reading;
  const guessed =
    optionsFor(reading, '').find(({ party }) => party)?.party ??
    // 한길빌라 잔금 300만원: the books know who has work done there.
    clientOfTitle(wordsLeft(text, facts.amounts), '').open?.written ??
    '';
  const name = unknownParty(reading) || guessed || (isOfVan(text) ? '' : workerIn(reading));
  // 1203호 alone is nobody, where 103동 1204호 is somebody's home.
  return /^\d+[동호층]\S*$/.test(name) ? '' : name;
}

/** The sentence as it is read once the books know whom it names. */
function withName(reading: Reading, said: string, isSeller: boolean): Reading {
  const name = withoutParticle(said);
  // 카페 루미나에서, 윤재호씨가
  const whole = guessNewClient(reading.text);
  const newName = whole.endsWith(` ${name}`) || `${whole}씨` === name ? whole : name;
  // 유치원에서 30만원 보냈어: whichever one
  if (!newName || isFirmKind(newName) || reading.parties.includes(newName)) return reading;
  const isVendor = (party: string) => (isSeller && party === newName) || reading.isVendor?.(party) === true;
  const parties = withNewName(newName, reading.parties);
  return { ...readSentence(reading.text, { ...reading, parties, isVendor }), newName };
}
/** Else its client would be the one who was paid. */
export const withNewPayee = (reading: Reading) => withName(reading, newPayee(reading), true);
export const withNewParty = (reading: Reading) =>
  reading.party.name ? reading : withName(reading, newNameIn(reading), false);
