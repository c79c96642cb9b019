/*
 * Plays two devices against keepNumbersApart: rows added with addRow stand for this device, rows
 * passed to hear for the other. The last two digits of each voucher number then show which one was
 * renumbered.
 */
import { expect, test } from 'vitest';
import { aDocument } from '../../../test/ledger';
import { getLedgerData } from '../../books/rules/classify';
import { announceRows } from '../../core/data/derived';
import { addRow, findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { keepNumbersApart } from './own-number';

// Has to listen before the first row is added, or the local number is not noted.
keepNumbersApart();

const booked = (id: string, seconds: number, sequence: string) => ({
  ...aDocument('collection', 1000, { id, voucherNo: `V-20260310-${sequence}` }),
  created_at: new Date(Date.now() + seconds * 1000).toISOString(),
});

/**
 * The rows are in state before they are announced, because the listener looks them up by id.
 */
function hear(...events: ReturnType<typeof booked>[]): void {
  const ids = events.map(({ id }) => id);
  state.events = [...state.events.filter(({ id }) => !ids.includes(id)), ...events];
  announceRows('cal_events', 'remote', ids);
}

const numberOf = (id: string) => getLedgerData(findRow('cal_events', id)!).voucherNo?.slice(-2);

test('of two payments that two devices book with one number in the same second, the later gets the next; a chosen double stays', () => {
  void addRow('cal_events', booked('own', 0, '01'));
  hear(booked('later', 1, '01'));
  expect([numberOf('own'), numberOf('later')]).toEqual(['01', '01']);
  // Now own is the later of the two, and it was numbered here, so it moves to 02.
  hear(booked('earlier', -1, '01'));
  expect(['earlier', 'own', 'later'].map(numberOf)).toEqual(['01', '02', '01']);

  const other = booked('bill', -2, '07');
  hear(other);
  // bill holds 07 already, so this number counts as chosen and is not noted for renumbering.
  void addRow('cal_events', booked('chosen', 0, '07'));
  hear({ ...other, title: 'paid' });
  expect(numberOf('chosen')).toBe('07');
});
