/** Removing parties from the side of the ledger that the statement manager shows. */

import { clientNameOf, readClient } from '../../books/party/client-record';
import { clientRecordsNamed } from '../../books/party/clients';
import { deleteClientCards } from '../../books/party/deleted-cards';
import { findClient, getPartyMasterConfig, roleOfClient } from '../../books/party/master';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { deleteWithSettlement } from '../../books/rules/settlement/booking';
import { command } from '../../core/command';
import { mayChangeClients } from '../../core/data/editing';
import { commitRows, type SaveOutcome } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { ClientRecord } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { confirmPresent } from '../../ui';
import { titleOfDeleted } from '../row-actions';
import { isSalesSideShown, ledgerView, NO_TICKS } from '../view-state';

/**
 * Takes a record instead of a name because records sharing a name can belong to different sides.
 * The check is by identity, so pass the stored object: a copy would be judged as a duplicate.
 */
function isOnShownSide(record: ClientRecord): boolean {
  const name = clientNameOf(record);
  // The party master speaks for the first record of a name; a duplicate speaks for itself.
  const role =
    findClient(name) === record ? getPartyMasterConfig(name).role : roleOfClient(readClient(record));
  // Only 'purchase' belongs to the purchase side. A party with the role 'other' therefore counts
  // as shown with sales (true === true) and not with purchases (true === false).
  return (role !== 'purchase') === isSalesSideShown();
}

function removeParties(names: readonly string[], records: readonly ClientRecord[]): Promise<SaveOutcome> {
  // A deleted party must not stay selected, and the ticks go with it because they refer to rows of
  // the view it had open.
  if (names.includes(ledgerView.get().psmSelectedVendor)) {
    ledgerView.patch({ psmSelectedVendor: '', psmSelectedStatementIds: NO_TICKS });
  }
  return deleteClientCards(records);
}

/** Moves the party's documents of this side to the trash and deletes its record of this side. */
export const deletePurchaseVendor = command('deletePurchaseVendor', async (party: string, click?: Event) => {
  // Comes before the early returns, so the click never reaches surrounding handlers, even if
  // nothing is deleted.
  click?.stopPropagation();
  const name = party.trim();
  if (!name || !mayChangeClients()) return;
  if (!requireFinance('거래처와 전표 삭제', () => deletePurchaseVendor(party))) return;
  const kind = isSalesSideShown() ? '매출처' : '매입처';
  // A function, so that the count comes from the ledger as it is when the text is built.
  const text = () => {
    const { length } = getPartyLedger(name, isSalesSideShown());
    return length
      ? `[${name}] ${kind}를 삭제할까요?\n전표 ${length}장도 함께 삭제되며, 전표는 휴지통에서 되살릴 수 있습니다.`
      : `[${name}] ${kind}를 목록에서 삭제할까요?`;
  };
  if (!(await confirmPresent(text, { confirmLabel: '삭제', danger: true }))) return;
  // Read again after the answer, since documents may have come or gone while the question was
  // open. The message below counts these same ids.
  const ids = getPartyLedger(name, isSalesSideShown()).map(({ id }) => id);
  const outcomes = [
    commitRows({ cal_events: deleteWithSettlement(ids) }, { audit: titleOfDeleted }),
    removeParties([name], clientRecordsNamed(name).filter(isOnShownSide)),
  ];
  const message = ids.length
    ? `🗑️ [${name}] ${kind} 및 전표 ${ids.length}장이 정리되었습니다.`
    : `🗑️ [${name}] ${kind}가 목록에서 삭제되었습니다.`;
  await toastWhenSaved(outcomes, message, 'info');
});

/**
 * With six empty parties the question lists four and adds 외 2곳; with four or fewer it lists them
 * all.
 */
const NAMES_SHOWN = 4;

/**
 * Deletes those of the listed parties of which nothing is known but a name. An event in the trash is history too: once
 * restored, it needs its party.
 */
export const cleanupEmptyPurchaseVendors = command(
  'cleanupEmptyPurchaseVendors',
  async (listed: readonly string[] = state.clients.filter(isOnShownSide).map(clientNameOf)) => {
    if (!mayChangeClients()) return;
    const kind = isSalesSideShown() ? '매출거래처' : '매입거래처';
    // Runs afresh for the first check, the question and the deletion, so a party that gets an
    // event in the meantime drops out.
    const findEmpty = () => {
      const inUse = new Set(state.events.map((event) => event.client_name?.trim()));
      const names = listed.filter((name) => {
        const { bizNumber, memo } = getPartyMasterConfig(name);
        return !inUse.has(name) && !bizNumber && !memo;
      });
      const more = names.length > NAMES_SHOWN ? ` 외 ${names.length - NAMES_SHOWN}곳` : '';
      return {
        names,
        records: names.flatMap(clientRecordsNamed).filter(isOnShownSide),
        subject: `거래가 없는 빈 ${kind} ${names.length}곳(${names.slice(0, NAMES_SHOWN).join(', ')}${more})을`,
      };
    };
    // Tests the records, not the names: a listed name without a card on this side leaves nothing
    // to delete.
    if (!findEmpty().records.length) return showToast(`거래가 없는 빈 ${kind}가 없습니다.`, 'info');
    const text = () => (findEmpty().records.length ? `${findEmpty().subject} 목록에서 삭제할까요?` : '');
    if (!(await confirmPresent(text, { confirmLabel: '삭제', danger: true }))) return;
    // All three values come from one call, so the message and the deletion rest on the same state.
    const { names, records, subject } = findEmpty();
    await toastWhenSaved(removeParties(names, records), `🧹 ${subject} 깔끔하게 정리했습니다!`);
  },
);
