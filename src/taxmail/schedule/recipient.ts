import { storedEmailOf } from '../mail/address';
import { CARD, type RuleSettings } from './rule';

/** Empty when the address was taken off the party's card: then the mail waits for another. */
export const recipientOf = ({ vendorName, recipient }: Pick<RuleSettings, 'vendorName' | 'recipient'>) =>
  recipient === CARD ? storedEmailOf(vendorName) : recipient;

/** An address that is the card's own was taken from it, and follows it. */
export const recipientFor = (vendorName: string, email: string) =>
  email === storedEmailOf(vendorName) ? CARD : email;
