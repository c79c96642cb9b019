import { storedEmailOf } from '../mail/address';
import type { RuleSettings } from './rule';

/** The party's card holds over the address that the rule was made with, which may be out of date. */
export const recipientOf = ({ vendorName, email }: Pick<RuleSettings, 'vendorName' | 'email'>) =>
  storedEmailOf(vendorName) || email.trim();
