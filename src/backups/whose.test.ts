/*
 * Tries `whoseBackup` on pairs of a backup and the calendar that receives it. The cases set its
 * proofs against each other: the calendar's code, ids known from an earlier import, the business
 * number, and a calendar without work.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { getDefaultSeedData } from '../core/seed';
import { moveToWorkspace } from './restore-rules';
import { type Firm, whoseBackup } from './whose';

const OLD = 'nv-old-pc';
const NEW = 'nv-new-pc';
const jobs = { events: [anEvent()], clients: [aClient()] };
/**
 * Built like `jobs`, but has to have other ids, as a shared id would be proof.
 */
const others = { events: [anEvent()], clients: [aClient()] };
const firm = (workspaceId: string, lists: object, bizNo = ''): Firm => ({ workspaceId, bizNo, ...lists });
/**
 * What the new calendar holds once `jobs` was imported, as its own or as another firm's; the moved
 * ids tell which.
 */
const brought = (isForeign: boolean) => moveToWorkspace(jobs, OLD, NEW, isForeign);
/**
 * Ten digits each once the hyphens are gone; '222-22' has five and proves nothing.
 */
const [ONE, TWO] = ['111-11-11111', '222-22-22222'];

test.each<[string, Firm, Firm, string]>([
  ['of a new PC’s own firm', firm(OLD, jobs), firm(NEW, getDefaultSeedData(), ONE), 'ours'],
  ['that nothing proves', firm(OLD, jobs), firm(NEW, others), 'unproven'],
  ['with the same business number', firm(OLD, jobs, ONE), firm(NEW, others, '1111111111'), 'ours'],
  ['with another one', firm(OLD, jobs, TWO), firm(NEW, brought(false), ONE), 'anothers'],
  ['with another one, for a new PC', firm(OLD, jobs, TWO), firm(NEW, { events: [] }, ONE), 'anothers'],
  ['half a number of which is typed', firm(OLD, jobs, '222-22'), firm(NEW, brought(false), ONE), 'ours'],
  ['that was imported before', firm(OLD, jobs), firm(NEW, brought(false)), 'ours'],
  ['that was imported as another firm’s', firm(OLD, jobs), firm(NEW, brought(true)), 'anothers'],
  ['of this calendar', firm(NEW, others), firm(NEW, jobs), 'ours'],
  [
    'of this calendar, before the firm got another number',
    firm(NEW, jobs, ONE),
    firm(NEW, jobs, TWO),
    'ours',
  ],
])('a backup %s', (_, copy, here, whose) => {
  expect(whoseBackup(copy, here)).toBe(whose);
});
