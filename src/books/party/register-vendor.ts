/*
 * Resolves the typed name of a sale's party against the known ones and saves a client card only
 * where none is found. The new card's memo carries code, book and VAT mode as tags, the other
 * details go into its fields.
 */
import { command } from '../../core/command';
import type { VatMode } from '../../core/types';
import { storedVatMode } from '../rules/amounts';
import { creditBook } from '../rules/books';
import { clientNameOf } from './client-record';
import { type ClientFields, saveClient } from './clients';
import { findClient, getNextErpPartyCode } from './master';
import { writeMemoTags } from './memo-tags';
import { isNoParty, resolveParty } from './vendors';

interface VendorDetails extends Pick<ClientFields, 'manager' | 'email' | 'bizType' | 'phone' | 'workFolder'> {
  bizNo?: string;
  address?: string;
  vatCalc?: VatMode;
}

/** Gives a new sales party its client record and ledger code. A party that has a record is left as it is. */
command(
  'ensureSalesVendorRegistered',
  async (typed: string, details: VendorDetails = {}): Promise<{ name: string; createdNew: boolean }> => {
    const name = typed.trim();
    if (isNoParty(name)) return { name, createdNew: false };
    // A name may be known from events alone. Then there is no card to find, and one is made under
    // the typed spelling.
    const stored = findClient(resolveParty(name).name);
    if (stored) return { name: clientNameOf(stored), createdNew: false };

    const { bizNo, address, vatCalc, ...fields } = details;
    const settings = {
      code: getNextErpPartyCode(),
      ledgerBook: creditBook(true),
      ...(vatCalc && { vatCalc: storedVatMode(vatCalc) }),
    };
    const memo = writeMemoTags(settings, 'sales');
    const outcome = await saveClient({ ...fields, name, bizNumber: bizNo, location: address, memo });
    // A failed save also gives false, just as a party that had its card already.
    return { name, createdNew: outcome !== 'failed' };
  },
);
