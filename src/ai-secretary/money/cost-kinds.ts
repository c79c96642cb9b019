import { TRADESMAN } from '../../korean/trade-words';
import { wordsFor } from '../../korean/vocabulary';

/** What an owner asks for by one name, and how it stands on the purchases: 기름값 is booked as 주유. */
export interface CostKind {
  name: string;
  said: RegExp;
  /** Left out: whatever is none of the others. */
  booked?: RegExp;
}

export const COST_KINDS: readonly CostKind[] = [
  {
    name: '기름값',
    said: new RegExp(`기름(?!때)|${wordsFor('fuel')}`),
    booked: new RegExp(`기름|유류|휘발유|경유(?!지)|${wordsFor('fuel')}`),
  },
  {
    name: '식대',
    said: new RegExp(wordsFor('meal')),
    booked: new RegExp(`식사|밥|점심|저녁|분식|식당|${wordsFor('meal')}`),
  },
  {
    name: '인건비',
    said: new RegExp(wordsFor('labour', 'wage')),
    // Or who worked: 목수 2명, 타일 박기사, 박전기. But 박기사 점심값 is a meal.
    booked: new RegExp(
      `${wordsFor('labour', 'wage')}|^(?!.*(?:${wordsFor('fuel', 'meal', 'road')})).*(?:반장|기사|${wordsFor('worker')}|(?<![가-힣])${TRADESMAN})(?![가-힣])`,
    ),
  },
  {
    name: '외주·하도급비',
    said: new RegExp(wordsFor('outsourced')),
    // What nobody has named is called 자재·외주 매입.
    booked: new RegExp(`(?<!자재·)(?:${wordsFor('outsourced')})`),
  },
  { name: '주차·통행료', said: new RegExp(wordsFor('road')), booked: new RegExp(`주차|${wordsFor('road')}`) },
  { name: '자재비', said: /(?<![가-힣])(?:자재|재료)/ },
];

/** Whether a line of a purchase, or its shop, is what was asked for. */
export function isOfKind({ booked }: CostKind, text: string): boolean {
  return booked ? booked.test(text) : !COST_KINDS.some((other) => other.booked?.test(text));
}
