/** A question that leaves out what was said before: 지난달은?, 미소치과는?, 전화번호는? */
import { spokenDay, today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { wordsLeft } from '../../korean/text';
import { wordsFor } from '../../korean/vocabulary';
import type { ParsedIntent } from '../intent';
import { wantsAnswer } from './questions/rule';
import { namesOf } from './questions/things';
import { type Reading, readSentence, type Surroundings } from './reading';
import { parseLocalKoreanCommand } from './rules';

/** What may stand around the one new word of a question. */
const ONLY_ASKS = /^\s*(?:은|는|도)?(?:요)?\s*[?.!~]*$/;
/** The party spoken of last, as a word that points to it: 거긴 얼마야, 거기서 130만원 보냈대; but 우리 사무실 is the firm's. */
const THERE = new RegExp(`^(?:아까\\s)?(?!우리|저희)${wordsFor('pointer')}(에?서)?(?=\\S{0,2}\\s)`);
/** A topic by itself, whose party or day was said before: 미수는?, 매입은 얼마야, 외상 얼마 남았지. */
const TOPIC = new RegExp(
  `^${namesOf('jobs', 'owed', 'payable', 'sums', 'profit')}[은는]요?(?:\\s*(?:얼마|어때|뭐)\\S*)?[?.!~]*$`,
);

const BESIDE_REST = '(?:(?:이제|지금|아직|여기|총|돈|다|전부|통장에)\\s*)*';
/** 얼마 남았죠?, 잔금 얼마예요?, 돈 다 줬나, asked before a customer: the firm's figures would show him what others owe. */
const ASKS_FOR_REST = new RegExp(
  `^${BESIDE_REST}(?:${namesOf('owed', 'payable')}[은는이가]?\\s*${BESIDE_REST}){0,2}(?:${wordsFor('rest')}|남은\\s*(?:돈|금액)|얼마나?\\s*(?:더\\s*)?(?:남|[받주줘드내보])|(?:입금|수금|결제|완납|정산|들어왔|[줬냈받]|보냈)\\S*$)`,
);

/** The last question with its day or party changed; nothing where it isn't clear what takes whose place. */
function askedAgain({ text, facts, today }: Reading, asked: Reading): string | undefined {
  const kinds = [
    [facts.days, asked.facts.days],
    [facts.parties, asked.facts.parties],
  ] as const;
  for (const [[said, ...others], former] of kinds) {
    if (!said || others.length || former.length > 1 || !ONLY_ASKS.test(wordsLeft(text, [said]))) continue;
    // 하늘카페 미수 and then 내일은? asks for tomorrow's jobs.
    if (said.kind === 'day' && (said.from > today || (!former.length && asked.party.name))) continue;
    const { start, end } = former[0] ?? { start: 0, end: 0 };
    const word = text.slice(said.start, said.end).replace(/(?<=.)[은는도]$/, '');
    const rest = asked.text.slice(end);
    return `${asked.text.slice(0, start)}${word}${former.length ? '' : ' '}${rest}`;
  }
  return undefined;
}

const THAT_DAY = /(?<!\S)(?:그|같은|당)\s?날(?:에는|에|엔|은|도)?(?!\S)/;
/** 오후에는 미소치과 실측, 3시엔 세모안경, 끝나고 미소치과도 들러야 돼 */
const GOES_ON =
  /^(?:(?:오전|오후|저녁|아침|점심|\S+시\s?반?)(?:에는|엔|은)|끝나고|(?:그\s)?다음에?[는은]?)\s/;
/** What follows a job on its day. */
export function onDayOf(job: string, said: string): string {
  const day = spokenDay(job);
  if (THAT_DAY.test(said)) return said.replace(THAT_DAY, day);
  return GOES_ON.test(said) && !findDays(said, { today: today() })[0] ? `${day} ${said}` : said;
}

/** `asked` is the question that was answered last. */
export function completeQuestion(said: string, asked: string, around: Surroundings): string {
  const { lastVendor = '' } = around;
  const reading = readSentence(said, around);
  const { facts, party } = reading;
  if (lastVendor && !party.name && THERE.test(said))
    return said.replace(THERE, (_, from) => `${lastVendor}${from ? '에서' : ''}`);
  const before = asked ? readSentence(asked, around) : undefined;
  const again = before && askedAgain(reading, before);
  const isOfRest = !facts.days.length && wantsAnswer(reading) && ASKS_FOR_REST.test(said);
  // 줄 돈 얼마 남았어, and to him the firm owes nothing: to all others.
  const isOfFirm = facts.senses.has('payable') && around.owedTo?.(lastVendor) === 0;
  if (again || isOfFirm || !(isOfRest || TOPIC.test(said))) return again || said;
  const [day] = before?.facts.days ?? [];
  // 미수금 얼마 남았어, after a worker was paid: he owes the firm nothing.
  const isAnothers = /미수|받을/.test(said) && around.isVendor?.(lastVendor) === true;
  const subject = (!isAnothers && lastVendor) || (day && before!.text.slice(day.start, day.end));
  return subject ? `${subject} ${said}` : said;
}

/** Nothing in them may be about somebody else: 김씨 언제 오지, 문구점에 전화하기 */
const OF_PARTY = [
  /^(?:사장님?\s*)?(?:전화\s?번호|전번|폰\s?번호|번호|핸드폰|휴대폰|연락처|이?메일(?:\s?주소)?|주소|위치|담당자|사업자\s?번호)[은는이가도]?(?:\s*(?:좀|뭐|몇|어디|누구|알려)\S*(?!\S))*[?.!~]*$/,
  /^(?:언제|몇\s?시|며칠|마지막|지난번|저번)/,
  /^누가\s*(?:가|와|오|하|나가)\S*[?.!~]*$/,
];

/** 전화번호는?, 입금했어?, 언제 가기로 했지, which nobody understands without a name: the party just spoken of is meant. */
export function askOfLastParty(said: string, around: Surroundings): ParsedIntent | undefined {
  const { lastVendor } = around;
  const words = said;
  if (!lastVendor || !OF_PARTY.some((question) => question.test(words))) return undefined;
  const found = parseLocalKoreanCommand(`${lastVendor} ${words}`, around);
  return found && /^(?:query_(?:contact|schedule|vendor))$/.test(found.action) ? found : undefined;
}
