/** A question about one of several departments or branches, of whom only the common beginning was said. */
import { intent, type ParsedIntent } from '../intent';
import type { Reading } from './reading';
import { OPEN_MONEY } from './words';

const MONEY = new RegExp(`${OPEN_MONEY}|외상|매출|매입|얼마|입금|수금`);
/** Shorter ones are words of every sentence. */
const SHORTEST = 3;
const MOST = 8;

/** Asks who is meant by a common beginning of several names. */
export function whichOf(said: string, parties: readonly string[]): string | undefined {
  const names = parties.filter((name) => name.startsWith(said));
  if (names.length < 2) return undefined;
  const list = names.slice(0, MOST).map((name) => `• ${name}`);
  const more = names.length > MOST ? [`… 외 ${names.length - MOST}곳`] : [];
  const question = `🏢 [${said}] 거래처가 ${names.length}곳입니다. 어느 곳인지 이름을 끝까지 말씀해 주세요.`;
  return [question, ...list, ...more].join('\n');
}

/** 10단지 in 한빛마을10단지 관리사무소, and no 110단지. */
const NUMBERED_PLACE = /^\d+(?:단지|동|호)(?=$|[은는이가의])/;

/** Such a number alone names nobody, and a question about it is none about the whole firm. */
function whoHas(said: string, parties: readonly string[]): string | undefined {
  const [place] = NUMBERED_PLACE.exec(said) ?? [];
  if (!place) return undefined;
  const names = parties.filter((name) => new RegExp(`(?<!\\d)${place}`).test(name));
  if (!names.length) return undefined;
  const list = names.slice(0, MOST).map((name) => `• ${name}`);
  return [`🏢 [${place}] 거래처는 이름을 끝까지 말씀해 주세요.`, ...list].join('\n');
}

/** 마포구청 미수금, when both 마포구청 홍보과 and 마포구청 공원녹지과 are known. */
export function askWhichParty(reading: Reading): ParsedIntent | undefined {
  const { text, party, parties, facts, seesMoney, isAnalyticalOrCreative } = reading;
  if (party.name || facts.amounts.length || isAnalyticalOrCreative || seesMoney === false) return undefined;
  const [said = ''] = text.split(' ');
  if (said.length < SHORTEST || !MONEY.test(text.slice(said.length))) return undefined;
  const question = whichOf(said, parties) ?? whoHas(said, parties);
  return question === undefined ? undefined : intent('none', {}, question);
}
