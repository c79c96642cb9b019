/*
 * Checks how recognised boxes become text again: boxes of about one height form a row with tabs
 * between its cells, doubtful ones drop out, and two parties printed side by side come out one
 * after the other. Small builders turn a text and a position into boxes, so each case reads as a
 * sketch of a page. The party cases share a title above and a goods table below, and differ only
 * in what stands between.
 */
import { expect, test } from 'vitest';
import { type OcrTextBox, reconstructTableTextFromPaddleBoxes } from './table-text';

/**
 * Every box is 60 wide whatever its text, so only `left` and `middle` decide the layout. The
 * default mean of 0.9 lies well above the 0.32 that a box needs to be kept.
 */
const at = (text: string, left: number, middle: number, { height = 20, mean = 0.9 } = {}): OcrTextBox => ({
  text,
  mean,
  box: [
    [left, middle - height / 2],
    [left + 60, middle - height / 2],
    [left + 60, middle + height / 2],
    [left, middle + height / 2],
  ],
});

test('boxes of one height are a row, from left to right; doubtful ones are dropped', () => {
  // Given out of order on purpose. Middles 100 and 108 overlap at height 20, while 130 begins a
  // new row; a mean of 0.31 falls just short.
  const boxes = [
    at('둘', 300, 108),
    at('하나', 10, 100),
    at('셋', 10, 130),
    at('얼룩', 600, 100, { mean: 0.31 }),
  ];
  expect(reconstructTableTextFromPaddleBoxes(boxes)).toBe('하나\t둘\n셋');
  // `place` stretches a height of 3 to 8, giving 98.5–106.5, 108.5–116.5 and 115.5–123.5. The
  // first two share a row though they don't overlap; the third, 17 below the first, doesn't join
  // them.
  const thin = [
    at('가', 0, 100, { height: 3 }),
    at('나', 100, 110, { height: 3 }),
    at('다', 0, 117, { height: 3 }),
  ];
  expect(reconstructTableTextFromPaddleBoxes(thin)).toBe('가\t나\n다');
});

/**
 * Steps of 24 at height 20 leave gaps of 4, so five syllables reach from 120 to 216, beside fields
 * at 130.
 */
const upright = (label: string, left: number) =>
  [...label].map((syllable, row) => at(syllable, left, 120 + row * 24));

const table = [at('품 목 명', 100, 400), at('수량', 500, 402), at('아크릴', 100, 440), at('3', 500, 440)];
const TABLE_TEXT = '품 목 명\t수량\n아크릴\t3';

// The supplier comes first even from the right half. Without a side-by-side split that names the
// parties, rows stay whole and unmarked.
test.each([
  [
    'the addressee stands on the left',
    [at('하늘카페 귀하', 50, 150), at('가나자재', 600, 150), at('02-123-4567', 600, 200)],
    '[공급자] 가나자재\n[공급자] 02-123-4567\n[공급받는자] 하늘카페 귀하',
  ],
  [
    'the supplier stands on the left',
    [at('공급자 가나자재', 50, 150), at('공급 받는 자', 600, 150)],
    '[공급자] 공급자 가나자재\n[공급받는자] 공급받는자',
  ],
  [
    'nothing says who is who',
    [at('가나자재', 50, 150), at('하늘카페', 600, 150), at('1층', 50, 200)],
    '가나자재\t하늘카페\n1층',
  ],
  [
    'their labels stand upright, one syllable below the other',
    [
      ...upright('공급받는자', 20),
      at('상호', 60, 130),
      at('누브라 사인', 150, 130),
      ...upright('공급자', 600),
      at('상호', 640, 130),
      at('가나자재', 730, 130),
    ],
    '[공급자] 상호\t가나자재\n[공급받는자] 상호\t누브라 사인',
  ],
  [
    'the letters of a label stand far apart',
    [at('하늘카페 귀하', 50, 130), at('상', 600, 130), at('호 : 가나자재', 680, 130), at('전화', 600, 170)],
    '[공급자] 상호 : 가나자재\n[공급자] 전화\n[공급받는자] 하늘카페 귀하',
  ],
  [
    'each has a line of its own',
    [
      at('수신', 50, 130),
      at('하늘카페', 150, 130),
      at('공급자', 50, 170),
      at('가나자재', 150, 170),
      at('등록번호', 600, 170),
    ],
    '수신\t하늘카페\n공급자\t가나자재\t등록번호',
  ],
  [
    'their labels are the heads of their boxes',
    [
      at('공급받는자', 200, 100),
      at('공급자', 800, 100),
      at('상호', 50, 140),
      at('누브라 사인', 150, 140),
      at('상호', 650, 140),
      at('가나자재', 750, 140),
    ],
    '[공급자] 공급자\n[공급자] 상호\t가나자재\n[공급받는자] 공급받는자\n[공급받는자] 상호\t누브라 사인',
  ],
  [
    'the engine has joined the syllables to the fields, and lost some',
    [
      at('급상호', 20, 130),
      at('누브라 사인', 150, 130),
      at('는 주소', 20, 170),
      at('상호', 640, 130),
      at('가나자재', 730, 130),
      at('자주소', 600, 170),
    ],
    '[공급자] 상호\t가나자재\n[공급자] 주소\n[공급받는자] 상호\t누브라 사인\n[공급받는자] 주소',
  ],
  [
    'a narrow cell breaks their labels into words, one of which the engine has joined to a field',
    [
      at('등록번호', 60, 130),
      at('공급', 0, 145),
      at('공급', 600, 145),
      at('등록번호', 680, 130),
      at('상호', 60, 170),
      at('누브라 사인', 150, 170),
      at('받는 상호', 600, 170),
      at('하늘카페', 770, 170),
    ],
    '[공급자] 등록번호\n[공급자] 상호\t누브라 사인\n[공급받는자] 등록번호\n[공급받는자] 상호\t하늘카페',
  ],
  [
    'only one of them has a label, and the other no fields',
    [
      at('누브라 사인', 50, 130),
      ...upright('공급받는자', 600),
      at('상호', 640, 130),
      at('하늘카페', 730, 130),
    ],
    '[공급자] 누브라 사인\n[공급받는자] 상호\t하늘카페',
  ],
])('the two parties are read one after the other: %s', (_, parties, expected) => {
  // Parties have middles from 100 to 216, clear of the title at 50 and the table from 400, neither
  // of which may get a party's mark.
  const boxes = [at('거래명세표', 400, 50), ...parties, ...table];
  expect(reconstructTableTextFromPaddleBoxes(boxes)).toBe(`거래명세표\n${expected}\n${TABLE_TEXT}`);
});
