/** A job changes nothing that its client's card says. Whoever has typed a new contact there may mean the card, too. */
import { commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import { readClient } from './client-record';
import { buildClientRecord } from './clients';
import { eventsCorrectedBy } from './corrected';
import { findClient, getPartyMasterConfig, getVendorExtraMeta } from './master';
import { markDetails, withTag } from './memo-tags';
import type { CardOffer } from './party-details';

const LABELS = {
  manager: '담당자',
  bizNumber: '사업자번호',
  email: '이메일',
  bizType: '업태/종목',
  phone: '연락처',
  bankAccount: '계좌',
} as const satisfies Record<keyof CardOffer['details'], string>;

/** A new contact doesn't own the firm: tax invoices go on naming whom they named. */
function takeOver({ name, details }: CardOffer): void {
  const { ceo } = getPartyMasterConfig(name, 'sales');
  const built = buildClientRecord({ ...details, name });
  const memo = markDetails(built.memo ?? '', Object.keys(details), true);
  const card = { ...built, memo: details.manager && ceo ? withTag(memo, 'ceo', ceo) : memo };
  const rows = { cal_clients: [card], cal_events: eventsCorrectedBy(readClient(card)) };
  void toastWhenSaved(commitRows(rows, { audit: name }), `🏢 [${name}] 거래처 카드를 바꿨습니다.`);
}

/** Call it after the message that the form was saved. */
export function offerToCard(offer: CardOffer | undefined): void {
  if (!offer) return;
  const { bankAccount } = getVendorExtraMeta(offer.name);
  const card = { ...readClient(findClient(offer.name)), bankAccount };
  const changes = (Object.keys(LABELS) as (keyof typeof LABELS)[]).flatMap((field) =>
    offer.details[field] ? `${LABELS[field]} ${card[field]} → ${offer.details[field]}` : [],
  );
  showToast(`🏢 [${offer.name}] 거래처 카드는 그대로입니다.\n${changes.join('\n')}`, 'info', {
    label: '카드도 바꾸기',
    run: () => takeOver(offer),
  });
}
