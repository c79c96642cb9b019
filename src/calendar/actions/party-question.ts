/** Whose a name is, when only the user can say so. */
import { keepSpelling, type Whose, whoseName } from '../../books/party/whose';
import { askWhichWay } from '../../ui';

/** Asks, and keeps the answer. Nothing when the user goes back to the form. */
export async function askWhose(whose: Whose): Promise<string | undefined> {
  const party = await askWhichWay({
    title: '어느 거래처인가요?',
    text: `[${whose.written}]은(는) 장부에 없는 이름입니다. 이미 있는 거래처를 달리 적었으면 골라 주세요.`,
    choices: whose.choices.map(({ name, isNew }) => ({
      value: name,
      label: isNew ? `새 거래처 [${name}]` : name,
    })),
    isEven: true,
  });
  if (party) await keepSpelling(whose, party);
  return party;
}

/** The question about a typed name, if it is open whose it is. */
export function partyQuestion(typed: string): (() => Promise<string | undefined>) | undefined {
  const whose = whoseName(typed);
  return whose.choices[0] && (() => askWhose(whose));
}
