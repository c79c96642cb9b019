/**
 * Whose paper it is, for files and pictures alike: the firm's own, which customers read and pay, or somebody else's,
 * whose prices the firm pays. Taken for the other, a sale would be booked as a purchase, or a cost offered as a price.
 * In doubt there is no side, and the user says it.
 */
import { digitsOf } from '../../core/values/text';
import { firmOf } from './vendors';

export interface PaperParty {
  name: string;
  /** Empty where the paper names none. */
  bizNumber: string;
}

/** Who stands where. On an order, who is addressed is the supplier. */
interface NamedOnPaper {
  supplier?: PaperParty | undefined;
  buyer?: PaperParty | undefined;
  /** Another party than the firm, which the paper gives no side. */
  unsided?: PaperParty | undefined;
  /** The firm is named, and given no side. */
  isFirmNamed: boolean;
}

interface WhosePaper {
  side?: 'ours' | 'bought';
  /** Where the other party stands. */
  other?: 'supplier' | 'buyer' | 'unsided';
}

/** In the books only a client, or only a supplier. Nothing for a stranger, and for whom the firm deals with both ways. */
export type RoleOf = (party: PaperParty) => 'client' | 'supplier' | undefined;

/** 한빚광고기획 or 한광고기획 for 한빛광고기획: in a long name, one syllable that an engine took for another, or lost. */
export function isMisread(read: string, name: string, leastLength = 5): boolean {
  if (name.length < leastLength || read === name) return false;
  const at = [...name].findIndex((letter, at) => letter !== read[at]);
  const rest = name.slice(at + 1);
  return at >= 0 && (read.slice(at) === rest || read.slice(at + 1) === rest);
}

/** By its business number, by its name, and by a part or a misreading of that. */
export function isFirm({ name, bizNumber }: PaperParty, firm: PaperParty): boolean {
  const [number, own] = [digitsOf(bizNumber), digitsOf(firm.bizNumber)];
  if (own && number === own) return true;
  const [written, known] = [firmOf(name), firmOf(firm.name)];
  if (!written || !known) return false;
  const isPart =
    Math.min(written.length, known.length) >= 3 && (written.includes(known) || known.includes(written));
  return written === known || isPart || isMisread(written, known);
}

export function whosePaper(paper: NamedOnPaper, firm: PaperParty, roleOf: RoleOf): WhosePaper {
  const { supplier, buyer, unsided, isFirmNamed } = paper;
  const isSold = supplier !== undefined && isFirm(supplier, firm);
  const isBought = buyer !== undefined && isFirm(buyer, firm);
  if (isSold && isBought) return {};
  if (isSold) return { side: 'ours', other: buyer ? 'buyer' : 'unsided' };
  if (isBought) return { side: 'bought', other: supplier ? 'supplier' : 'unsided' };
  const seller = supplier ?? (isFirmNamed ? undefined : unsided);
  // Between two others: the firm has bought from whom it always buys from, under a name of its own that the paper has.
  // Another business number is another firm's, and so is the name of a party that the books know.
  const isOthers =
    buyer !== undefined && Boolean((buyer.bizNumber && digitsOf(firm.bizNumber)) || roleOf(buyer));
  if (seller && buyer)
    return {
      ...(roleOf(seller) === 'supplier' && !isOthers && { side: 'bought' }),
      other: supplier ? 'supplier' : 'unsided',
    };
  if (supplier) return { side: 'bought', other: 'supplier' };
  if (buyer)
    return { ...((isFirmNamed || roleOf(buyer) !== 'supplier') && { side: 'ours' }), other: 'buyer' };
  if (!unsided) return {};
  const role = roleOf(unsided);
  const side = role === 'supplier' ? 'bought' : role === 'client' && isFirmNamed ? 'ours' : undefined;
  return { ...(side && { side }), other: 'unsided' };
}
