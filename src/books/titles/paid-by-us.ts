/** What a cost's title says about its payment: "부속 5만원 현금 결제", "하도급비 132만원 송금 완료". */
import { findVerbs } from '../../korean/verbs';

const AT_ONCE =
  /(?<![가-힣])(?:현금|(?:법인|체크|신용)?카드)(?:으?로)?(?:\s?(?:결[제재]|지[급불]|구[매입]))?(?=\s*(?:$|[),\]]))/;
const OWED = /외상|미(?:지급|결제|납|불)/;

/** The firm has paid, and owes nothing for it. In doubt it hasn't: "말일 결제", "송금 예정". */
export function saysPaidByUs(title: string): boolean {
  const payments = findVerbs(title).filter(({ verb }) => verb === 'pay');
  if (
    OWED.test(title) ||
    payments.some(({ mood, isNegated }) => isNegated || !['done', 'noun'].includes(mood))
  )
    return false;
  return AT_ONCE.test(title) || payments.some(({ mood }) => mood === 'done');
}
