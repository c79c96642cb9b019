/** What is typed at a card that leaves open what the money is: 받을 돈이요, 줄 거야, 매입. */

import type { MoneyKind } from '../../../books/titles/money';

const END = '(?:\\s?(?:돈|거|것|건))?(?:이?[요야]|이?에요|예요|입니다|이지|죠|임)?[.!~]*$';
const MUST = '\\s?(?:[할될]|[돼되해]요?|합니다|됩니다)';
const answer = (words: string) =>
  new RegExp(`^(?:(?:우리|저희|내|제)가\\s|그거\\s|외상으로\\s)?(?:${words})${END}`);
const ANSWERS: readonly (readonly [said: RegExp, kinds: readonly MoneyKind[]])[] = [
  [answer(`받(?:을|아야${MUST})|매출|판|팔았어요?|청구|외상|미수`), ['billed', 'carried']],
  [answer('견적'), ['offered']],
  [answer('받(?:은|았어요?|음)|들어[올온]|입금(?:된|됐어요?|됨)?|수금'), ['received', 'paid']],
  [
    answer(`줄|준|줘야${MUST}|줬어요?|쓴|썼어요?|보[낼낸]|보냈어요?|나[갈간]|매입|산|샀어요?|지출`),
    ['spent', 'repaid'],
  ],
];
export const kindsAnswered = (text: string): readonly MoneyKind[] =>
  ANSWERS.find(([said]) => said.test(text))?.[1] ?? [];
