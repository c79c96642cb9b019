/** Money that others have paid or asked, as people tell it: 친구네는 간판 300만에 했대. None of it is the firm's. */
import { staysOurs, tellsOfPrices } from '../../books/titles/money';
import { remindsOfMoney } from '../../books/titles/money-to-come';
import { likelihood, likelyNames } from '../../korean/usage/usage';
import { wordsFor } from '../../korean/vocabulary';
import { sayOnly } from '../intent';
import { isWord, type Word } from './facts';
import { isOwnCost, isTradeWord } from './ledger/goods';
import type { Rule } from './questions/rule';
import type { Reading } from './reading';

/** 했대, 이래, 들었다더라, 받는다네 */
const IS_REPORTED = /(?:[가-힣](?:대|래)요?|[다라](?:더라|던데|더군|네|고\s?(?:하|그러)\S*)요?)[.!~]*$/;
/** Whoever has sent money has sent it here. */
const SENDS = new RegExp(`${wordsFor('transfer')}|보[냈냄내]|부[쳤침]`);
/** 간판 300만원이면 싼 거지: nothing has that price yet. */
const IS_SUPPOSED = /[원만천]이면\s/;

/**
 * 친구가, 옆집은: the topic is somebody of whom the books know nothing. Of a known party 사장님이 pays, and 기사님이 오늘 도담약국 간판 달았대 and
 * 점심값 냈대 tell of the firm's own matters.
 */
const hasOtherTopic = ({ text, rest, facts, party }: Reading) => {
  const topic = facts.spans.find(
    (span): span is Word =>
      isWord(span) &&
      span.sense !== 'filler' &&
      !isTradeWord(span.text.slice(0, -1)) &&
      (/[가-힣][은는]$|^그러/.test(span.text) || (!party.name && /[가-힣][이가]$/.test(span.text))),
  );
  const isOurs = () =>
    isOwnCost(rest) ||
    // 신랑이 아크릴판 사왔는데 4만원 줬대, but not 경쟁업체는 300만원 들었대
    (/(?<!누)[이가]$/.test(topic?.text ?? '') && likelihood('income', text) < 0.2) ||
    likelyNames(text).some((name) => name.likelihood > 0.5 && !topic?.text.includes(name.word));
  return topic !== undefined && !isOurs();
};

const OF_OTHERS = sayOnly(
  '💬 다른 곳의 금액으로 들려 아무것도 적지 않았습니다. 우리 거래면 "[거래처명] 간판 300만원"처럼 거래처와 금액만 말씀해 주세요.',
);
const NOT_SETTLED = sayOnly(
  '💬 아직 정해진 금액이 아니라 아무것도 적지 않았습니다. 정해지면 "[거래처명] 간판 300만원"처럼 말씀해 주세요.',
);

const NEW_PRICES = sayOnly(
  '💬 바뀐 단가로 들려 장부에는 아무것도 적지 않았습니다. 나중에 물어보시려면 "기억해줘: 아크릴 5T 24만원"처럼, 사신 것이면 "[구입처명] 자재 24만원 매입"처럼 말씀해 주세요.',
);

const OWN_MONEY = sayOnly(
  '💬 우리 통장끼리 옮긴 돈, 대표님이 넣거나 빼신 돈, 대출금은 매출도 지출도 아니어서 장부에 적지 않았습니다.',
);

export const hearsay: Rule = (reading) => {
  const { text, facts, party, today } = reading;
  const mood = facts.verbs.at(-1)?.mood;
  if (!facts.amounts.length || mood === 'question' || mood === 'order') return undefined;
  if (tellsOfPrices(text, party.name)) return NEW_PRICES;
  if (staysOurs(text)) return OWN_MONEY;
  const isOfOthers =
    IS_REPORTED.test(text) &&
    !SENDS.test(text) &&
    !(facts.days.some(({ to }) => to > today) && remindsOfMoney(text, today)) &&
    (/(?:다른|옆)\s/.test(text) || hasOtherTopic(reading));
  return isOfOthers ? OF_OTHERS : IS_SUPPOSED.test(text) && NOT_SETTLED;
};
