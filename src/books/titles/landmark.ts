/** The known parties of a text, and whether one of them only tells by whom or where somebody else is found. */
import { findParties, type PartyNames, type PartySpan } from '../../korean/names/parties';
import { collapseSpaces } from '../../korean/text';
import { isOfTrade } from '../../korean/trade-words';
import { guessNewClient, isAnyShop } from './new-client';

const WHERE = String.raw`(?:[정후]문 |건물 )?(?:옆|앞|뒤|건너편|맞은편|근처|위층|윗층|아래층)|같은 건물|건물|상가|지하|\d+층`;
const KIN =
  '형수|형님?|누님|누나|(?:남|여)?동생|처남|처형|처제|매형|매제|사촌|조카|친구|후배|선배|지인|건물주|집주인';
/** 하늘카페 옆 미용실, 하늘카페 사장님 형수 가게, 하늘카페 소개 둘리분식 */
const FINDS_OTHER = new RegExp(
  String.raw`^\s?(?:(?:(?:${WHERE})에?|(?:${KIN})(?:님|분)?네?|소개(?:로|한|해준|받은)?(?: ?온)?) )+`,
);
const NEXT_DOOR = /^\s?[옆앞뒷윗아랫]+집(?= )/;
const ENDS_NAME = /^(?:님|에서|에게|한테|에|께|네)(?=\s)/;
/** "미용실 간판 (하늘카페 옆)" */
const ONLY_TELLS_WHERE = /^\s?(?:옆|앞|뒤|건너편|맞은편|근처|소개로?|지인)\s*(?:\)|$)/;

/** The party with all that is written there, where that says more than its own name. */
function asWritten(text: string, party: PartySpan, { spellings }: PartyNames): PartySpan {
  const { name, start, end } = party;
  const behind = text.slice(end);
  const more = (written: string, length: number, from = start): PartySpan => {
    // The user may have said that "하늘카페 2층 학원" is 하늘카페 itself.
    if (!written || written === name || spellings?.get(written) === name) return party;
    const particle = ENDS_NAME.exec(behind.slice(length))?.[0] ?? '';
    return { ...party, start: from, end: end + length + particle.length, isCertain: false, written };
  };
  const note = ONLY_TELLS_WHERE.exec(behind)?.[0];
  if (note) {
    const before = text.slice(0, start).replace(/[\s(,]+$/, '');
    return more(guessNewClient(collapseSpaces(before)), note.length, before.length);
  }
  const nextDoor = NEXT_DOOR.exec(behind)?.[0];
  if (nextDoor) return more(`${name} ${nextDoor.trim()}`, nextDoor.length);
  const where = FINDS_OTHER.exec(behind)?.[0];
  if (where) {
    const rest = behind.slice(where.length);
    const [next = ''] = rest.split(' ');
    if (isOfTrade(next) && !isAnyShop(next)) return party;
    const other = guessNewClient(rest);
    return other && !isAnyShop(other)
      ? more(other, where.length + other.length)
      : more(`${text.slice(start, end)}${where}${next}`, where.length + next.length);
  }
  const said = text.slice(start, end).trimEnd();
  const whole = guessNewClient(collapseSpaces(text.slice(start)));
  // 대한아크릴에서 하늘카페 간판: so the name ends.
  const isWhole = !name.endsWith(said.at(-1)!) || /\d(?:동|호)$/.test(said);
  return whole.startsWith(`${said} `) && !isWhole ? more(whole, whole.length - said.length) : party;
}

/** 마포구청 공원녹지과 isn't the 마포구청 홍보과 whom the firm knows. */
function isOther(text: string, { name, part = '', start }: PartySpan): boolean {
  const whole = part && guessNewClient(collapseSpaces(text.slice(start)));
  return whole !== part && whole.startsWith(`${part} `) && !name.startsWith(whole);
}

/** The known parties of a text. Beside or through one of them, somebody else may be meant: only the user knows. */
export const findCustomers = (text: string, names: PartyNames): PartySpan[] =>
  findParties(text, names)
    .filter((party) => !isOther(text, party))
    .map((party) => (party.isCertain ? asWritten(text, party, names) : party));
