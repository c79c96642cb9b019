/*
 * Runs short sentences through `findVerbs` and compares the verbs, in the order of the text, with
 * how they are said. Since the endings compete for the same letters, a change to one pattern or to
 * its place in `ENDINGS` can turn the mood of sentences that seem unrelated.
 */
import { expect, test } from 'vitest';
import { findVerbs } from './verbs';

/**
 * Places are left out, so a span that starts or ends elsewhere still passes; a text without verbs
 * gives ''.
 */
const inWords = (text: string) =>
  findVerbs(text)
    .map(({ verb, mood, isNegated }) => `${isNegated ? 'not ' : ''}${verb}/${mood}`)
    .join(', ');

// 받았어 and 받았어? match over the same letters, as the question mark is only looked ahead for. The
// question therefore has to stand before the plain `done` in `ENDINGS`.
test.each([
  ['하늘카페 매출 5만원 등록해줘', 'add/order'],
  ['매출 5만원 등록', 'add/noun'],
  ['장부에 넣어줄 수 있어?', 'add/order'],
  ['장부에 올려놔', 'add/order'],
  ['등록 좀 부탁드려요', 'add/order'],
  ['입력해주시면 감사하겠습니다', 'add/order'],
  ['매출 5만원 취소 처리해줘', 'cancel/order'],
  ['매출 45만원으로 정정 처리해줘', 'correct/order'],
  ['달력에 등록하지 말고 장부에만 추가해줘', 'not add/order, add/order'],
  ['등록하지 마세요', 'not add/order'],
  ['미입금 30만원 처리해줘', 'not receive/noun, handle/order'],
  ['미수금 30만원 입금 처리해줘', 'receive/order'],
  ['30만원 받았어', 'receive/done'],
  ['30만원 받았어?', 'receive/question'],
  ['30만원 입금됐나', 'receive/question'],
  ['30만원 안 들어왔어', 'not receive/done'],
  ['입금 안 됐어', 'not receive/done'],
  ['30만원 보내야 돼', 'pay/coming'],
  ['30만원 보내줘야 돼', 'pay/coming'],
  ['메뉴판 다시 뽑아줘야 돼', 'show/coming'],
  ['내일 30만원 준대', 'pay/coming'],
  ['월요일로 미루자고 하시네요', 'move/coming'],
  ['30만원 바로 계좌로 쏴주심', 'pay/done'],
  ['실측 취소래', 'work/noun, cancel/coming'],
  ['입금 예정', 'receive/coming'],
  ['입금하기로 했어', 'receive/coming'],
  ['20만원 입금완료', 'receive/done'],
  ['시공 완료 처리해줘', 'work/noun, finish/order'],
  ['실측 끝났어', 'work/noun, finish/done'],
  ['24일 시공 26일로 미뤄줘', 'work/noun, move/order'],
  ['일정 취소해도 돼?', 'cancel/question'],
  ['입금처리하고 명세표 보여줘', 'receive/link, show/order'],
  ['받으면 등록할게', 'receive/condition, add/coming'],
  ['등록하면 안돼', 'add/condition'],
  ['시공 언제 끝나', 'work/noun'],
  ['철거 끝', 'work/noun, finish/noun'],
  ['추가 좀 해 드릴까요', 'add/question'],
  ['등록해 드렸습니다', 'add/done'],
  ['일정 지워', 'cancel/order'],
  ['환불해줬어', 'refund/done'],
  ['50만원 보내주셨어', 'pay/done'],
  ['사장님이 현금으로 주심', 'pay/done'],
  ['외상값 갚으러 오셨어', 'pay/done'],
  ['잔금 받으러 가기', 'receive/coming'],
  ['입금하셨어?', 'receive/question'],
  ['사장님이 10만원 계산하셨어', 'pay/done'],
  ['10만원 정산했어?', 'pay/question'],
  ['10만원 챙겼어', ''],
  ['카드결제', 'pay/noun'],
  ['현수막 500x90 3장', ''],
])('%s: %s', (text, expected) => {
  expect(inWords(text)).toBe(expected);
});
