import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { remindOfIssuedPapers } from './issued-papers';

const said: string[] = [];
showToast.wrap('listen', (_, message) => void said.push(message));

const sale = anEvent({
  start_date: '2026-12-31',
  client_name: '금강건설',
  amount: 2_420_000,
  tax_invoice_status: 'issued',
});

test.each<[what: string, before: Partial<CalendarEvent>, after: Partial<CalendarEvent>, told: string[]]>([
  ['another price', {}, { amount: 2_200_000 }, ['금액이']],
  ['another client', {}, { client_name: '하늘카페' }, ['거래처가']],
  ['another month', {}, { start_date: '2027-01-05' }, ['12월에서 1월로']],
  ['another price and month', {}, { amount: 1, start_date: '2027-01-05' }, ['금액이', '12월에서 1월로']],
  ['another day', {}, { start_date: '2026-12-28' }, []],
  ['no invoice yet', { tax_invoice_status: 'unissued' }, { start_date: '2027-01-05' }, []],
])('%s of an invoiced sale is spoken of', (_, before, after, told) => {
  said.length = 0;
  remindOfIssuedPapers({ ...sale, ...before }, { ...sale, ...before, ...after });
  expect(said).toEqual(told.map((part) => expect.stringContaining(part)));
});
