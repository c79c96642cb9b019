/** Whose a name is, when only the user can say so. */
import { resolveParty } from '../../books/party/vendors';
import { keepSpelling, othersCalled, type Whose, whoseName } from '../../books/party/whose';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { formatWon } from '../../core/values/money';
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

/** Whom a typed name means, which is asked where it is open. Nothing when the user goes back to the form. */
export const partyMeant = (typed: string): string | Promise<string | undefined> =>
  partyQuestion(typed)?.() ?? typed;

/** With what is still to be done: a deposit pays that. */
function owedBy(party: string): number {
  const { total, planned } = claimOn(party);
  return total + planned;
}

/**
 * Who has paid. A bank's slip says 김영희 for 김영희(신대방), too, so when she owes less than what came in, it may be the
 * other one's. Nothing when the user goes back to the form.
 */
export async function payerOf(party: string, sum: number): Promise<string | undefined> {
  // Of a new name the user has just said that it is nobody else's.
  const isOpen = resolveParty(party).exists && owedBy(party) < sum;
  const others = isOpen ? othersCalled(party).filter((name) => owedBy(name) > 0) : [];
  if (!others.length) return party;
  return askWhichWay({
    title: '누구의 입금인가요?',
    text: `[${party}]의 남은 미수금보다 많은 돈입니다. 같은 이름의 다른 거래처가 보낸 돈이면 골라 주세요.`,
    choices: [...others, party].map((name) => ({
      value: name,
      label: `${name} (미수 ${formatWon(owedBy(name))})`,
    })),
    isEven: true,
  });
}
