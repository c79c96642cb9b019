/** The recipient block: filled from the client directory, and saved to it. */

import { offerToCard } from '../../books/party/card-offer';
import { detailsOfEvent, PARTY_DETAILS, partyDetails } from '../../books/party/client-record';
import { knownDetails } from '../../books/party/known-details';
import { DIRECTORY, partyFields } from '../../books/party/party-details';
import { resolveParty } from '../../books/party/vendors';
import { command } from '../../core/command';
import { commitRows } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { type Recipient, readStudio, studioDraft } from './draft';
import { studioCommand } from './rights';

export const hasDetails = (recipient: Recipient) => PARTY_DETAILS.some((key) => recipient[key]);

/** What an event says about its client; the directory fills the gaps. */
export const recipientOf = (event: CalendarEvent, client = event.client_name?.trim() ?? ''): Recipient => ({
  client,
  ...partyDetails(detailsOfEvent(event), knownDetails(client)),
});

/** The former client's address is on no paper for the next one, but what was typed for a job is its site. */
const recipientFields = partyFields(
  studioDraft,
  (field, isTyped) => field === 'location' && isTyped && studioDraft.get().eventId !== '',
);

/** A job that goes on has its work done where it was, whoever pays for it. */
export function keepSiteOf({ location }: CalendarEvent): void {
  if (location && studioDraft.originOf('location') === DIRECTORY) studioDraft.set({ location }, 'initial');
}

/** What was typed in the block means this for the client's card. */
export const forCardOf = ({ client }: Recipient) => recipientFields.forCard(client, true);

/** Fills in what the directory knows of the client that was chosen. */
export const onQsmClientInput = command('onQsmClientInput', (typed: string): void => {
  if (!recipientFields.follow(typed ?? '')) return;
  const { name } = resolveParty(typed);
  showToast(`🏢 [${name}] 거래처에 저장된 정보를 채웠습니다.`, 'info');
});

export const saveQsmClientToCrm = studioCommand(
  'saveQsmClientToCrm',
  async (showFeedback: boolean = false) => {
    const doc = readStudio();
    if (!doc.client) {
      if (showFeedback) showToast('🏢 거래처/수신처 이름을 먼저 입력해 주세요.', 'warn');
      return false;
    }
    const { cards, offer } = forCardOf(doc);
    if ((await commitRows({ cal_clients: cards })) === 'failed') return false;
    if (!showFeedback) return true;
    if (cards.length || !offer)
      showToast(
        `🏢 [${doc.client}] 거래처 사업자번호·담당자·이메일 정보가 원장에 저장되었습니다!`,
        'success',
      );
    offerToCard(offer);
    return true;
  },
);
