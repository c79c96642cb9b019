/*
 * Sorts Korean wordings by what they say of VAT on a price, with '' where `findVat` finds nothing.
 */
import { expect, test } from 'vitest';
import { findVat } from './vat';

test.each([
  [
    'exclusive',
    '부가세 별도, 부가세 별도야, 부별, VAT 10% 별도, 세금별도입니다, 10% 별도, 부가세(10%) 미포함, + VAT, 300만+vat, 300만vat별도, 30만원부가세별도, VAT별도금액, 부가세 추가됩니다, 부가세 더해서, 부가세 포함 안됨, 세금계산서 별도, 5만원 별도, 9천원씩 별도',
  ],
  ['inclusive', '부가세 포함, VAT포함가, 부포, 10% 포함, 부가세 넣어서, 부가세까지 55만원'],
  ['none', '면세, 영세율, 부가세 없이, VAT 없음, 부가세 안받기로, 부가세 미적용, 무자료'],
  [
    '',
    '10% 빼고 90만원, 운반비 별도, 시공비 10만원 별도, 돌출 60만원 철거 10만원 별도, 33만원 별도 청구, 계산서 별도 발행, 설치 포함, 공항면세점, 부가세 5만원, 부가세 신고',
  ],
])('is %s: %s', (mode, wordings) => {
  // The text is compared along with its mode so that a failure shows which wording broke.
  for (const text of wordings.split(', ')) expect([text, findVat(text)[0]?.mode ?? '']).toEqual([text, mode]);
});
