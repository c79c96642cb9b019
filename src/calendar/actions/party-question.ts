/** A name that the books don't know opens an account of its own, also when it is short for that of a client. */
import { clientsShortenedTo } from '../../books/titles/title-client';
import { askWhichWay } from '../../ui';

/** Asks whose name was typed, and gives nothing when the user goes back to the form. */
export function partyQuestion(typed: string): (() => Promise<string | undefined>) | undefined {
  const known = clientsShortenedTo(typed).map((name) => ({ value: name, label: name }));
  if (!known.length) return undefined;
  const another = { value: typed, label: `새 거래처 [${typed}]` };
  return () =>
    askWhichWay({
      title: '어느 거래처인가요?',
      text: `[${typed}]은(는) 장부에 없는 이름입니다. 이미 있는 거래처를 줄여 적었으면 골라 주세요.`,
      // The likeliest answer comes last.
      choices: known.length > 1 ? [...known, another] : [another, ...known],
    });
}
