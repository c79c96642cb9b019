/** A question that leaves out what was said before: 지난달은?, 미소치과는?, 전화번호는? */
import { wordsLeft } from '../../korean/text';
import type { ParsedIntent } from '../intent';
import { type Reading, readSentence, type Surroundings } from './reading';
import { parseLocalKoreanCommand } from './rules';

/** What may stand around the one new word of a question. */
const ONLY_ASKS = /^\s*(?:(?:그럼|그러면|그리고|근데)\s+)?\s*(?:은|는|도)?(?:요)?\s*[?.!~]*$/;
const THERE =
  /^(?:(?:그럼|그러면|근데)\s+)?(?:거긴|거기|(?:그|이)\s?(?:집|쪽|업체|거래처|사람|사장님?))(?:[은는이가]|한테|에서|에)?\s+/;
/** 미수는?, 매입은 얼마야, 외상 얼마 남았지 */
const TOPIC =
  /^(?:(?:그럼|그러면|근데)\s+)?(?:(?:미수금?|외상값?|받을\s?돈|줄\s?돈|매출|매입|이익|비용|일정)[은는]요?(?:\s*(?:얼마|어때|뭐)\S*)?|(?:미수금?|외상값?|받을\s?돈|줄\s?돈)[은는이가]?\s*(?:얼마나?\s*)?남\S*)[?.!~]*$/;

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

/** `asked` is the question that was answered last. */
export function completeQuestion(said: string, asked: string, around: Surroundings): string {
  const reading = readSentence(said, around);
  const { facts, party } = reading;
  if (facts.amounts.length) return said;
  const before = asked ? readSentence(asked, around) : undefined;
  const again = before && askedAgain(reading, before);
  if (again) return again;
  const { lastVendor = '' } = around;
  if (party.name || facts.days.length) return said;
  if (lastVendor && THERE.test(said)) return said.replace(THERE, `${lastVendor} `);
  if (!TOPIC.test(said)) return said;
  const [day] = before?.facts.days ?? [];
  const subject = lastVendor || (day && before!.text.slice(day.start, day.end));
  return subject ? `${subject} ${said}` : said;
}

/** Nothing in them may be about somebody else: 김씨 언제 오지, 문구점에 전화하기 */
const OF_PARTY = [
  /^(?:사장님?\s*)?(?:전화\s?번호|전번|폰\s?번호|번호|핸드폰|휴대폰|연락처|이?메일(?:\s?주소)?|주소|위치|담당자|사업자\s?번호)[은는이가도]?(?:\s*(?:좀|뭐|몇|어디|누구|알려)\S*)*[?.!~]*$/,
  /^(?:언제|몇\s?시|며칠|마지막|지난번|저번)/,
  /^(?:(?:돈|다|전부|통장에|얼마나?)\s*)*(?:입금|수금|결제|완납|정산|들어왔|[줬냈받]|보냈)\S*[?.!~]*$/,
];

/** 전화번호는?, 입금했어?, 언제 가기로 했지, which nobody understands without a name: the party just spoken of is meant. */
export function askOfLastParty(said: string, around: Surroundings): ParsedIntent | undefined {
  const { lastVendor } = around;
  const words = said.replace(/^(?:그럼|그러면|근데)\s+/, '');
  if (!lastVendor || !OF_PARTY.some((question) => question.test(words))) return undefined;
  const { facts, party } = readSentence(said, around);
  if (party.name || facts.amounts.length) return undefined;
  const found = parseLocalKoreanCommand(`${lastVendor} ${words}`, around);
  return found && /^query_(?:contact|schedule|vendor)$/.test(found.action) ? found : undefined;
}
