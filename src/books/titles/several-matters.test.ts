import { beforeAll, expect, test } from 'vitest';
import { openBooks } from '../../../test/assistant-rules';
import { moneyOptions } from './money';
import { mattersIn } from './several-matters';

beforeAll(openBooks);

test.each([
  ['한솔 100 하늘카페 20 입금', '한솔 100 입금', '하늘카페 20 입금'],
  ['김반장 일당 15만원 최반장 일당 18만원 줌', '김반장 일당 15만원 줌', '최반장 일당 18만원 줌'],
  ['하늘카페 현수막 5만, 새봄분식 배너 3만 외상', '하늘카페 현수막 5만 외상', '새봄분식 배너 3만 외상'],
  ['하늘카페 50만 받고 대한아크릴에 40만 보냈어', '하늘카페 50만 받았어', '대한아크릴에 40만 보냈어'],
  ['하늘카페랑 한빛상사 5만원씩 입금', '하늘카페 5만원 입금', '한빛상사 5만원 입금'],
  ['어제 하늘카페 50만 한빛상사 30만 입금', '어제 하늘카페 50만 입금', '어제 한빛상사 30만 입금'],
  ['하늘카페는 3시 청담은 내일 11시로 변경', '하늘카페는 3시로 변경', '청담은 내일 11시로 변경'],
  ['하늘카페는 취소하고 한빛상사는 모레로 미뤄줘', '하늘카페는 취소해줘', '한빛상사는 모레로 미뤄줘'],
  ['하늘카페 시공이랑 한빛상사 실측 완료', '하늘카페 시공 완료', '한빛상사 실측 완료'],
  ['금요일 하늘카페 시공 월요일 한빛상사 실측', '금요일 하늘카페 시공', '월요일 한빛상사 실측'],
])('"%s" tells of two matters', (line, ...matters) => {
  expect(mattersIn(line)).toEqual(matters);
});

test.each([
  '대한아크릴에서 하늘카페 아크릴 30만원 샀어',
  '하늘카페 말고 한빛상사 30만원 입금',
  '김목수 일당 18만원 하늘카페 현장 3일',
  '하늘카페 김반장 외 2명 18만원씩',
  '하늘카페 간판 300만원 크레인 30만원',
  '하늘카페랑 한빛상사 10만원 입금',
])('"%s" tells of one', (line) => {
  expect(mattersIn(line)).toEqual([line]);
});

test('the money of two clients is offered as nobody’s', () => {
  expect(moneyOptions('하늘카페 100만 한빛상사 20만 입금')).toEqual([]);
});
