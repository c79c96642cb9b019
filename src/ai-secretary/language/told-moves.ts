/** 하늘카페 시공 목요일로 밀렸어: nobody orders a move, but the calendar has to follow. */
import type { ParsedIntent } from '../intent';
import { readMoveOrder } from './events/move';
import { type Reading, readSentence } from './reading';

const ENDING = '(?:어|네|대|다|다고|습니다|거든|는데)?요?';
const WAS_MOVED = new RegExp(
  String.raw`\s*(?:(?<earlier>앞?당(?:겨졌|겼|겨짐|김))|(?<later>미뤄졌|미뤄짐|미뤘|미룸|밀렸|밀림|늦춰졌|늦췄|(?:미루|늦추|연기하)기로\s?했|연기(?:됐|되었|했|됨|함))|옮겨졌|옮겼|옮기기로\s?했|바뀌었|바꼈|바뀜|변경(?:됐|되었|했|됨|함))${ENDING}[.!~]*$`,
);
/** 두 달 밀렸어 tells of a debt. */
const SAYS_WHERE_TO =
  /(?:로|하루|이틀|사흘|나흘|\d\s?일|일주일|[한두세\d]\s?주|시간|\d\s?분)(?:\s?(?:더|정도|쯤))?$/;

/** It is proposed only: the user may have moved the job already. */
export function readToldMove(reading: Reading): ParsedIntent | undefined {
  const { text, facts } = reading;
  const told = WAS_MOVED.exec(text);
  const said = text.slice(0, told?.index);
  const isMoney = facts.verbs.some(({ verb }) => verb === 'receive' || verb === 'pay');
  if (!told || isMoney || !SAYS_WHERE_TO.test(said)) return undefined;
  const { earlier, later } = told.groups!;
  const verb = earlier ? '당겨' : later ? '미뤄' : '옮겨';
  const order = readMoveOrder(readSentence(`${said} ${verb}줘`, reading));
  return order?.action === 'update_event' && order.params.mode === 'reschedule'
    ? { ...order, params: { ...order.params, isOrdered: false } }
    : undefined;
}
