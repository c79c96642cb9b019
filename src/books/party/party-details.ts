/** A party's details in the forms: filled from the directory, and written back to its card. */

import type { ClientRecord } from '../../core/types';
import { branchOf } from '../../korean/names/parties';
import { creditBook } from '../rules/books';
import { type PartyDetails, readClient } from './client-record';
import { buildClientRecord, recordsForNewParty } from './clients';
import { addressOfSite, BUSINESS_DETAILS, DETAILS, type Detail, knownDetails } from './known-details';
import { findClient, getNextErpPartyCode, getVendorExtraMeta } from './master';
import { markDetails, ROLE_MARKERS } from './memo-tags';
import { namesakeOf } from './namesakes';
import type { Form } from './rename';
import { resolveParty } from './vendors';

type BizDetails = Pick<PartyDetails, (typeof BUSINESS_DETAILS)[number]>;

/** For the quote data of a job. */
export const storedDetails = ({ manager, bizNumber, email, bizType }: BizDetails) => ({
  clientManager: manager.trim(),
  clientBizNo: bizNumber.trim(),
  clientEmail: email.trim(),
  clientBizType: bizType.trim(),
});

type Fields = PartyDetails & { client: string; workFolder?: string };

/** The origin of what a party has brought into the form. */
export const DIRECTORY = 'client-directory';
/** Typed before the party was another one. */
const EARLIER = 'earlier-party';

/** `bankAccount`: where a supplier wants to be paid, which only its papers say. */
type CardDetails = Partial<Record<Detail | 'bankAccount', string>>;

interface TypedForParty {
  isSales: boolean;
  /** A job's may name a branch of the party, whose address isn't the party's. */
  title?: string;
  /** A paper tells of the party itself, not of a site, and whether it is another one's is asked before. */
  isOnPaper?: boolean;
  details: CardDetails;
  /** What the card has from this very job, which may correct it. */
  given?: readonly string[] | undefined;
}

export interface PartyFields {
  /**
   * Call it when a party was chosen or its name is complete, not while it is typed: 대성 isn't 대성건설. Fills the
   * empty fields, and those that the former party had brought. Returns whether it has found anything.
   */
  follow(party: string, only?: readonly Detail[]): boolean;
  /** What the details that were typed for the party mean for its card. */
  forCard(party: string, isSales: boolean, given?: readonly Detail[]): ForCard;
}

/** A job's phone and address may be those of its site. */
const OFFERED = [...BUSINESS_DETAILS, 'phone', 'bankAccount'] as const;

export interface CardOffer {
  name: string;
  details: Partial<Record<(typeof OFFERED)[number], string>>;
}

export interface ForCard {
  /** The card with what it lacked, to store along with the form. What it says already stays. */
  cards: ClientRecord[];
  /** What was typed otherwise than the card has it, for `offerToCard` once the form is saved. */
  offer?: CardOffer;
}

/** What the details that were typed for a party's job, or stand on its paper, mean for its card. */
export function forCardOf(name: string, typedFor: TypedForParty): ForCard {
  const { isSales, title = '', isOnPaper = false, details, given = [] } = typedFor;
  const stored = findClient(name);
  const typed = [...DETAILS, 'bankAccount' as const].filter(
    (field) => details[field] && !(field === 'location' && branchOf(name, title)),
  );
  const detailsIn = (fields: typeof typed): CardDetails =>
    Object.fromEntries(fields.map((field) => [field, details[field]]));
  const news = detailsIn(typed.filter((field) => !given.includes(field)));
  // Another person of that name, unless the user has given them one of their own: the card is the first one's.
  if (!name || (stored && !isOnPaper && namesakeOf(name, news))) return { cards: [] };
  const client = readClient(stored);
  const { bankAccount } = getVendorExtraMeta(name);
  const card = { ...client, bankAccount };
  const missing = typed.filter((field) => !card[field] || given.includes(field));
  const marker = ROLE_MARKERS[isSales ? 'sales' : 'purchase'];
  const memo = `${marker} [장부번호:${getNextErpPartyCode()}] [결제장부:${creditBook(isSales)}]`;
  const filled = stored && missing.length ? [buildClientRecord({ ...detailsIn(missing), name })] : [];
  const cards = stored ? filled : recordsForNewParty(name, isSales, { ...detailsIn(missing), memo });
  const others = (isOnPaper ? OFFERED : BUSINESS_DETAILS).filter(
    (field) => typed.includes(field) && card[field] && card[field] !== details[field],
  );
  return {
    cards: cards.map((each) => ({ ...each, memo: markDetails(each.memo ?? '', missing, !isOnPaper) })),
    offer: others.length ? { name, details: detailsIn(others) } : undefined,
  };
}

/**
 * `isOfJob`: the field describes the site of the work, and stays when another party pays for it. `titleOf`: the title of
 * the job, which may name a branch of the party.
 */
export function partyFields<T extends Fields>(
  form: Form<T>,
  isOfJob: (field: Detail, isTyped: boolean) => boolean = () => false,
  titleOf: () => string = () => '',
): PartyFields {
  const textOf = (field: Detail, from: T = form.get()) => from[field]?.trim() ?? '';
  const used = () => DETAILS.filter((field) => form.get()[field] !== undefined);
  let opened = form.get();
  /** Whose details stand in the form. */
  let party = '';
  form.on(({ keys, origin }) => {
    if (origin !== 'initial' || !keys.includes('client')) return;
    opened = form.get();
    party = opened.client.trim();
  });

  return {
    follow(typed, only = DETAILS) {
      const { name, exists } = resolveParty(typed);
      const isOther = name !== party;
      // Between two names that nobody knows, one may have corrected the other.
      const isReplaced = isOther && party !== '' && (exists || resolveParty(party).exists);
      const known = { ...knownDetails(name), location: addressOfSite(name, titleOf()) };
      const isOpened = name === opened.client.trim();
      const fields: Partial<Record<Detail, string>> = {};
      const kept: typeof fields = {};
      for (const field of used().filter((each) => only.includes(each))) {
        const origin = form.originOf(field);
        const isOfFormer =
          origin === DIRECTORY ||
          (!isOfJob(field, origin === 'user') && (origin === 'initial' ? isOther : isReplaced));
        if (isOfFormer || !textOf(field)) fields[field] = (isOpened && textOf(field, opened)) || known[field];
        else if (isReplaced && origin === 'user') kept[field] = form.get()[field];
      }
      const isNews = Object.entries(fields).some(
        ([field, value]) => value && value !== textOf(field as Detail),
      );
      form.set(fields as Partial<T>, DIRECTORY);
      form.set(kept as Partial<T>, EARLIER);
      party = name;
      return isNews;
    },

    forCard(typed, isSales, given) {
      const { name } = resolveParty(typed);
      const isMoved = name !== opened.client.trim();
      const isKnown = findClient(name) !== undefined;
      const isOwn = (origin: string) =>
        isKnown ? origin === 'user' : origin !== EARLIER && !(isMoved && origin === 'initial');
      const own = used().filter((field) => isOwn(form.originOf(field)));
      const details = Object.fromEntries(own.map((field) => [field, textOf(field)]));
      return forCardOf(name, { isSales, title: titleOf(), details, given });
    },
  };
}
