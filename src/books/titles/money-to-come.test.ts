/*
 * Checks which typed sentences about money count as reminders, building most of them by combining
 * names, verbs and days. Sentences about money still to move must also yield no booking option,
 * while money that has moved or is newly owed must not be a reminder.
 */
import { beforeEach, expect, test } from 'vitest';
import { openFirm } from '../../../test/no-page';
import { moneyOptions } from './money';
import { remindsOfMoney } from './money-to-come';

/** A Tuesday. */
beforeEach(() => openFirm([]));

const WHO = ['태산크레인', '누리인쇄', '동해방수', '김반장', '바다횟집', '은하미용실'];
const DAYS = ['내일', '낼모레', '금요일에', '담주 월욜', '3/20'];
const AHEAD = ['송금하기', '보내야 돼', '이체할 예정', '주기로 했어', '받기', '준대', '받으러 가기'];
const NOUNS = ['송금', '이체', '입금', '수금'];
const CALLED = ['', '외상값 ', '잔금 ', '밀린 돈 '];

/**
 * Days and names for the debt rotate with the index sum instead of being fully crossed: 누리인쇄 (1)
 * with 이체할 예정 (2) takes entry 3 of both, "담주 월욜 누리인쇄 밀린 돈 40만 이체할 예정".
 */
const all = (verbs: readonly string[], days: readonly string[]) =>
  WHO.flatMap((who, at) =>
    verbs.flatMap((verb, next) => {
      const day = days[(at + next) % days.length]!;
      const called = CALLED[(at + next) % CALLED.length];
      // An empty day leaves a space at one end, hence the trim.
      return [`${day} ${who} ${called}40만 ${verb}`, `${who} ${called}40만 ${verb} ${day}`].map((said) =>
        said.trim(),
      );
    }),
  );

test('money that is still to move books nothing, whoever gets or sends it', () => {
  // "금요일에 송금" may tell of last Friday.
  const said = [
    ...all(AHEAD, DAYS),
    ...all(AHEAD, ['']),
    ...all(
      NOUNS,
      DAYS.filter((day) => day !== '금요일에'),
    ),
  ];
  // Comparing the filtered list with an empty one makes a failure print the sentences that broke
  // the rule.
  expect(said.filter((text) => !remindsOfMoney(text) || moneyOptions(text)[0])).toEqual([]);
});

test.each([
  '월요일 월세 66만 나갈거',
  '바다횟집 결제일 42만',
  '올해 안으로 태성철판 외상값 정리해야 돼 총 132만',
  '새한도장 33만 아직 못 보냈어 담주에 줘야 돼',
  '김씨 일당 17만 토욜에 줘야돼',
])('"%s" is to be remembered', (text) => expect(remindsOfMoney(text)).toBe(true));

test('money that has moved is none', () => {
  // A bare 송금 without a day counts as moved, though with 내일 it is still to come.
  const said = [...all(['송금함', '보냈어', '받았어', '입금됨'], ['오늘', '어제']), ...all(NOUNS, [''])];
  expect(said.filter((text) => remindsOfMoney(text))).toEqual([]);
});

test.each(['두리카페 메뉴판 4만원 금요일에 준대', '고려철강 각관값 56만원 월말에 주기로 했어'])(
  '"%s" is owed from now on',
  (text) => expect(remindsOfMoney(text)).toBe(false),
);
