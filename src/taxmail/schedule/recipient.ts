import { storedEmailOf } from '../mail/address';
import { CARD, type RuleSettings } from './rule';

export const recipientOf = ({
  vendorName,
  email,
  recipient,
}: Pick<RuleSettings, 'vendorName' | 'email' | 'recipient'>) =>
  recipient === CARD ? storedEmailOf(vendorName) || email.trim() : recipient;

/** An address that is the card's own was taken from it, and follows it. */
export const recipientFor = (vendorName: string, email: string) =>
  email === storedEmailOf(vendorName) ? CARD : email;
