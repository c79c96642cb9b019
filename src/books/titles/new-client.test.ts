/*
 * Checks which new client is guessed from a short Korean note, and that a note naming nobody gives
 * an empty string.
 */
import { beforeEach, expect, test } from 'vitest';
import { openFirm } from '../../../test/no-page';
import { guessNewClient } from './new-client';

// Runs anew for each row, since every row is a test of its own.
beforeEach(() => openFirm([]));

// Names are expected without their particle: 신영철재서 loses 서, 길목철물꺼 loses 꺼, and 표 반장이랑 comes back
// joined as 표반장.
test.each([
  ['신영철재서 각관 가져왔어 41만 외상', '신영철재'],
  ['모터는 길목철물꺼 19만 외상', '길목철물'],
  ['나간 온새미한의원 약봉투 22만원', '온새미한의원'],
  ['옆집 두레분식 메뉴판 2만원', '두레분식'],
  ['새봄마트 야간공사', '새봄마트'],
  ['표 반장이랑 현장 인원 얘기', '표반장'],
  // Nobody
  ['볼트와 앙카를 3만원어치 샀습니다', ''],
  ['지나가던 손님 시트 글씨 3만 현금', ''],
  ['꼬마손님 배지 2천원', ''],
  ['출력기 점검기사 방문', ''],
  ['한낮에 배너 3만원', ''],
  ['공구상가에서 드릴 5만 샀어', ''],
  ['세무대리 11만원 이체', ''],
])('"%s" names "%s"', (text, name) => {
  expect(guessNewClient(text)).toBe(name);
});
