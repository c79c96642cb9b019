/** The client record that a party's first document or job makes, before anybody adds to it. */
import type { ClientRecord } from '../../core/types';
import { creditBook } from '../rules/books';
import { readClient } from './client-record';
import { DEFAULT_CATEGORY, ROLE_MARKERS, writeMemoTags } from './memo-tags';

export const memoOfNewParty = (isSales: boolean, code?: string) =>
  isSales
    ? writeMemoTags({ code }, 'sales')
    : writeMemoTags({ code, category: DEFAULT_CATEGORY }, 'purchase');

/** Without the party's number, and the usual book that a job's form writes. */
const withoutUsualTags = (memo: string) =>
  [true, false].reduce(
    (left, isSales) => left.replace(`[결제장부:${creditBook(isSales)}]`, ''),
    memo.replace(/\[장부번호:[^\]]*\]/, ''),
  );

/** It says no more than the record that a party's first document or job makes. */
export function isBlankCard(record: ClientRecord): boolean {
  const { name: _name, grade: _grade, memo, ...details } = readClient(record);
  const blank = [memoOfNewParty(true), memoOfNewParty(false), ROLE_MARKERS.purchase];
  return blank.includes(withoutUsualTags(memo).trim()) && !Object.values(details).some(Boolean);
}
