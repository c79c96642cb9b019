/*
 * Checks how the reminder greets different kinds of party names, businesses, private people and
 * names that already carry a title, in the polite and the overdue tone, whose greetings can differ
 * for the same party.
 */
import { expect, test } from 'vitest';
import { buildUnpaidKakaoMessage } from './reminder-message';

test.each([
  ['행복부동산', '행복부동산 담당자님', '행복부동산 대표님(담당자님)'],
  ['정자동 이모', '정자동 이모 고객님', '정자동 이모 고객님'],
  ['김영수(망원)', '김영수(망원) 고객님', '김영수(망원) 고객님'],
  ['김소영', '김소영 고객님', '김소영 고객님'],
  ['박지원', '박지원 고객님', '박지원 고객님'],
  ['이용원', '이용원 담당자님', '이용원 대표님(담당자님)'],
  ['302호', '302호 고객님', '302호 고객님'],
  ['광교 김사장', '광교 김사장님', '광교 김사장님'],
  ['2층 사모님', '2층 사모님', '2층 사모님'],
])('%s is addressed as %s', (party, name, head) => {
  expect(buildUnpaidKakaoMessage(party, 'polite')).toContain(`안녕하세요, ${name}. `);
  expect(buildUnpaidKakaoMessage(party, 'overdue')).toContain(`안녕하세요, ${head}. `);
});
