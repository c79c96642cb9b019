/** A stored job that is given to another client: whose are its address and its phone number? */
import { detailsOfEvent, readClient } from '../../books/party/client-record';
import { buildClientRecord } from '../../books/party/clients';
import {
  addressOfSite,
  detailsOfFormer,
  knownDetails,
  type SiteDetail,
} from '../../books/party/known-details';
import { findClient } from '../../books/party/master';
import { resolveParty } from '../../books/party/vendors';
import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent, ClientRecord } from '../../core/types';
import { askWhichWay } from '../../ui';
import { eventDraft } from './draft';
import type { EventForm } from './form';
import { eventAsOpened, openedForm } from './open';

type Site = Partial<Record<SiteDetail, string>>;

const SITE = ['location', 'phone'] as const;

/** What the client's card said before this job has given it what was typed here: nothing, but where an older version saved. */
const cardBefore = (job: CalendarEvent | undefined): Site =>
  (job && (getEventQuoteData(job)['cardBefore'] as Site | undefined)) || {};

/** What this client's card has from the open job, which may correct it. */
export function givenByOpenJob(client: string): SiteDetail[] {
  const job = eventAsOpened.get();
  if (job?.client_name !== client) return [];
  const [own, card] = [detailsOfEvent(job), readClient(findClient(client))];
  return SITE.filter((field) => cardBefore(job)[field] === '' && card[field] === own[field]);
}

/** The job with what it gives to its client's card, which is stored along with it. */
export function withCardBefore(
  job: CalendarEvent,
  card: ClientRecord | undefined,
  stored: CalendarEvent | undefined,
): CalendarEvent {
  const isSameClient = stored?.client_name === job.client_name;
  const known = readClient(findClient(job.client_name ?? ''));
  const given = SITE.filter((field) => card && readClient(card)[field] !== known[field]);
  const before: Site = {
    ...Object.fromEntries(given.map((field) => [field, ''])),
    ...(isSameClient && cardBefore(stored)),
  };
  const { cardBefore: copied, ...data } = getEventQuoteData(job);
  if (!Object.keys(before).length) return copied ? { ...job, quote_data: data } : job;
  return { ...job, quote_data: { ...data, cardBefore: before } };
}

/**
 * The work may still be done at the former client's, whoever pays for it now. If that one was a slip, its address leaves
 * with it, and what was typed for the job leaves its card. Nothing when the user doesn't go on.
 */
export async function askAboutSite(form: EventForm) {
  const [former, client] = [openedForm.get().client.trim(), resolveParty(form.client).name];
  const kept = form.id ? detailsOfFormer(form, former, client) : [];
  if (!kept.length) return { form, siteCards: [] };
  const answer = await askWhichWay({
    title: '현장은 그대로인가요?',
    text: `거래처를 [${former}]에서 [${client}](으)로 바꿉니다.\n현장 정보(${kept.map((field) => form[field]).join(' · ')})는 [${former}] 카드에 있는 것입니다.`,
    choices: { slip: '거래처를 잘못 골랐음', payer: '현장은 그대로' },
  });
  if (answer !== 'slip') return answer && { form, siteCards: [] };
  const before = cardBefore(eventAsOpened.get());
  const typed = kept.filter((field) => before[field] !== undefined);
  const known = { phone: knownDetails(client).phone, location: addressOfSite(client, form.title) };
  const ofFormer = kept.filter((field) => !typed.includes(field));
  eventDraft.set(Object.fromEntries(ofFormer.map((field) => [field, known[field]])), 'initial');
  // What was typed for the job was meant for the right client, whose card gets what it lacks.
  const news = typed.filter((field) => !known[field]);
  eventDraft.set(Object.fromEntries(news.map((field) => [field, form[field]])));
  const card = Object.fromEntries(typed.map((field) => [field, before[field]]));
  return {
    form: eventDraft.get(),
    siteCards: typed.length ? [buildClientRecord({ name: former, ...card })] : [],
  };
}
