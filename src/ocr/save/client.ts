/** What a captured document means for its party's card. */
import { offerToCard } from '../../books/party/card-offer';
import { readClient, realBizType } from '../../books/party/client-record';
import { findClient, getVendorExtraMeta } from '../../books/party/master';
import { type ForCard, forCardOf } from '../../books/party/party-details';
import { isNoParty, resolveParty } from '../../books/party/vendors';
import { commitRows } from '../../core/data/rows';
import type { OcrForm, OcrResult } from '../studio/form';
import { ocrDraft } from '../studio/state';

/** Engines misread letters: what they read completes the card, and only what the user wrote may be meant to change it. */
const news = (field: keyof OcrForm, text: string, stored: string) =>
  stored && ocrDraft.originOf(field) !== 'user' ? '' : text;

export function forCardOfPaper(result: OcrResult, isSales: boolean): ForCard {
  if (isNoParty(result.vendorName)) return { cards: [] };
  const { name } = resolveParty(result.vendorName);
  const card = readClient(findClient(name));
  return forCardOf(name, {
    isSales,
    isOnPaper: true,
    details: {
      manager: news('ceoName', result.manager, card.manager),
      bizNumber: news('bizNo', result.bizNumber, card.bizNumber),
      email: news('email', result.email, card.email),
      bizType: news('bizType', realBizType(result.bizType), card.bizType),
      phone: news('phone', result.phone, card.phone),
      location: news('address', result.location, card.location),
      // On a sale, the account that the paper names is the firm's own.
      bankAccount: isSales
        ? ''
        : news('bankAccount', result.bankAccount, getVendorExtraMeta(name).bankAccount),
    },
  });
}

export async function saveCardOfPaper(result: OcrResult, isSales: boolean): Promise<void> {
  const { cards, offer } = forCardOfPaper(result, isSales);
  if ((await commitRows({ cal_clients: cards })) !== 'failed') offerToCard(offer);
}
