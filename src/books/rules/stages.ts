/** A contract is billed as a whole, or stage by stage: its own sum is then lowered by what each stage bills. */
import type { CalendarEvent } from '../../core/types';
import { partyOf } from './classify';
import { isPayable } from './details';
import { getPartyLedger } from './ledgers';
import type { StatementDetails } from './types';

const STAGE = /계약금|착수금|중도금|잔금|유보금|기성(?![가-힣]*(?:품|복|세대))/;

export const namesStage = (text: string) => STAGE.test(text);

export const isStageBill = ({ title, projectMemo, items }: StatementDetails) =>
  namesStage(`${title} ${projectMemo} ${items.map(({ name }) => name).join(' ')}`);

/** Whether another bill of the client names a stage. What this one lacks to its lines may then be no discount. */
export const isBilledInStages = (sale: CalendarEvent) =>
  getPartyLedger(partyOf(sale, true), true).some(
    (row) => row.id !== sale.id && isPayable(row) && isStageBill(row),
  );
