/** The remembered facts as a model gets to read them. */
import { formatDateYMD } from '../../core/values/dates';
import { searchWords } from '../../core/values/text';
import { type AiMemoryItem, MAX_MEMORIES } from './store';

const MAX_INJECT = 60;
/**
 * At least 18 of the 60 places stay for the newest other facts, however many match.
 */
const MAX_MATCHED = 42;
const STOP_WORDS = new Set(
  '오늘 내일 이번 지난 알려줘 보여줘 해줘 있어 얼마 어떻게 부탁 지금 전체 모두 그냥'.split(' '),
);
/**
 * Tested on the category too, so each fact under 단가/견적 gets these 6 points; alone they stay below
 * the 30 that a match needs.
 */
const WEIGHTY = /단가|견적|할인|부가세|규칙|필수|항상/;

function scorer(userText: string) {
  const query = userText.trim().toLowerCase();
  const tokens = [...new Set(searchWords(query, STOP_WORDS))];
  // A fact with two of the words and a weighty one scores 66, and 166 if it holds the whole
  // question. The length check matters because every text includes an empty string.
  return ({ category, fact }: AiMemoryItem) => {
    const text = `${category} ${fact}`.toLowerCase();
    return (
      (query.length >= 2 && text.includes(query) ? 100 : 0) +
      30 * tokens.filter((token) => text.includes(token)).length +
      (WEIGHTY.test(text) ? 6 : 0)
    );
  };
}

/** The facts that fit the question, filled up with the newest ones. */
function choose(items: readonly AiMemoryItem[], userText: string) {
  const scoreOf = scorer(userText);
  // The sort is stable, so equal scores stay newest first.
  const matched = items
    .map((item) => ({ item, score: scoreOf(item) }))
    .filter(({ score }) => score >= 30)
    .sort((a, b) => b.score - a.score)
    .slice(0, MAX_MATCHED)
    .map(({ item }) => item);
  // Compares by reference, which works because `matched` holds the same objects.
  const rest = items.filter((item) => !matched.includes(item));
  return { matched: matched.length, chosen: [...matched, ...rest].slice(0, MAX_INJECT) };
}

/** `items`: the newest first. Ends with an empty line, or is empty. */
export function memoryPromptBlock(items: readonly AiMemoryItem[], userText: string): string {
  if (!items.length) return '';
  // Up to 60 facts all go in, in the given order, whatever the question.
  const isCut = items.length > MAX_INJECT;
  const { matched, chosen } = isCut ? choose(items, userText) : { matched: 0, chosen: items };
  const note = isCut
    ? `총 ${items.length}건 중 현재 질문 연관 ${matched}건 포함 핵심 ${chosen.length}건 자동 선별`
    : `총 ${items.length}건 / 최대 ${MAX_MEMORIES}건`;
  const lines = chosen.map(
    ({ id, category, fact, author, updatedAt }, index) =>
      `${index + 1}. [ID:${id}] [${category}] ${fact} (저장:${formatDateYMD(updatedAt)} ${author})`,
  );
  // The closing '\n' joined by another makes the empty line at the end.
  return [
    `[🧠 회사에서 교정·지시한 영구 기억 — 최우선 적용 (${note})]`,
    ...lines,
    '※ 위 영구 기억은 과거 견적 DB·하청 DB·기본 가정보다 항상 최우선으로 적용하세요!',
    '\n',
  ].join('\n');
}
