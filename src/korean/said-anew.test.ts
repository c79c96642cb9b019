import { expect, test } from 'vitest';
import { withoutTakenBack } from './said-anew';

test.each([
  ['시트 15만원 아니 12만원', '시트 12만원'],
  ['현수막 2장, 아니 3장 9만원', '현수막 3장 9만원'],
  ['내일 3시 아니 4시 실측', '내일 4시 실측'],
  ['금요일 아니 토요일 실측', '토요일 실측'],
  ['수요일 말고 목요일에 실측', '목요일에 실측'],
  ['내일 2시 말고 4시 실측', '내일 4시 실측'],
  // That order is in the books with its first count.
  ['현수막 2장 말고 3장 9만원', '현수막 2장 말고 3장 9만원'],
  ['이번달은 어렵고 다음달 10일에 드릴게요', '다음달 10일에 드릴게요'],
  ['삼일절은 쉬고 화요일에 간판 시공', '화요일에 간판 시공'],
  ['간판 토요일에 고치기로 했어 내일은 신정이라', '간판 토요일에 고치기로 했어'],
  // Two things, each with its price
  ['시트 15만원 배너 아니면 현수막 12만원', '시트 15만원 배너 아니면 현수막 12만원'],
])('"%s" means "%s"', (said, meant) => expect(withoutTakenBack(said, '2026-03-10')).toBe(meant));
