/** An order that names more or less than a known party waits until the user has said whose the name is. */
import { isSupplier } from '../books/party/directory';
import { openBetween, type Whose, whoseName } from '../books/party/whose';
import { findCustomers } from '../books/titles/title-client';
import { partyMeant } from '../calendar/actions/party-question';
import { callCommand } from '../core/command';
import { compactName, plainText } from '../core/values/text';
import { homeIn } from '../korean/names/parties';
import { closeButtons, conversation, say } from './conversation';
import type { ActionName, ParsedIntent } from './intent';
import { isWorkerName } from './language/ledger/goods';
import { isNoAnswer, isShortAnswer, readSentence, type Surroundings } from './language/reading';
import { getKnownVendorList } from './money/parties';
import { bold, button, buttons, paragraph } from './parts';
import type { ButtonActions, Message, OpenName } from './types';

const ENTERS: readonly ActionName[] = [
  ...(['create_ledger_entry', 'settle_party', 'create_event', 'draft_quote', 'open_modal'] as const),
];
/** Of these, a short name tells who is meant, and a wrong one shows at once. More than a known name may be somebody else. */
const TELLS: readonly ActionName[] = [
  ...(['query_vendor', 'query_items', 'query_contact', 'query_saved_quotes'] as const),
  ...(['open_statement', 'open_schedule', 'kakao_center', 'update_event', 'delete_event'] as const),
];

interface Named {
  vendorName?: unknown;
  others?: readonly string[];
}
function partiesOf({ params }: ParsedIntent): string[] {
  const { vendorName, others = [] }: Named = 'ledgerEntry' in params ? params.ledgerEntry : (params as Named);
  return [plainText(vendorName), ...others].filter(Boolean);
}

const isBought = ({ params }: ParsedIntent) =>
  'ledgerEntry' in params && ['purchase', 'payment'].includes(plainText(params.ledgerEntry['entryType']));

function whoseIs(party: string, text: string, order: ParsedIntent, isTold: boolean): Whose | undefined {
  const parties = getKnownVendorList();
  const span = findCustomers(text, parties).find(({ name, others = [] }) =>
    [name, ...others].includes(party),
  );
  if (span ? span.isCertain : parties.includes(party)) return undefined;
  // Of "푸르지오 1204호" the order holds 푸르지오.
  const home = homeIn(text);
  const said = home.startsWith(`${party} `) ? home : party;
  const written = span?.written ?? (isTold ? undefined : span ? span.part : said);
  if (!written) return undefined;
  const whose = whoseName(written);
  // 김씨, who is paid for his work, isn't the customer 김씨네.
  const isPaidWorker =
    isWorkerName(written) && whose.choices.every(({ name, isNew }) => isNew || !isSupplier(name));
  if (isPaidWorker && isBought(order)) return undefined;
  const open = whose.choices[0] ? whose : span && openBetween(written, [span.name, ...(span.others ?? [])]);
  const choices = open?.choices.filter(({ isNew }) => !(isNew && isTold)) ?? [];
  // 영희씨네 타일 언제 가기로 했지, where one is called so
  return open && choices[isTold ? 1 : 0] ? { ...open, choices } : undefined;
}

/** Whose a party of the order may be, as its words say it. */
export function openNameIn(text: string, order: ParsedIntent): Whose | undefined {
  const isTold = TELLS.includes(order.action);
  if (!isTold && !ENTERS.includes(order.action)) return undefined;
  if ('whose' in order.params && order.params.whose) return order.params.whose;
  for (const party of partiesOf(order)) {
    const whose = whoseIs(party, text, order, isTold);
    if (whose) return whose;
  }
  return undefined;
}

/** 아니 김영희2야, which the user hasn't been asked about yet. */
export function openNameAlone(name: string): Whose | undefined {
  const whose = getKnownVendorList().includes(name) ? undefined : whoseName(name);
  return whose?.choices[0] && whose;
}

/** A typed yes is for no card until it is answered. */
export function askWhose(text: string, whose: Whose, correctsCard = false): void {
  const { waiting, ledgerDraft } = conversation.get();
  const open: OpenName = { text, whose, ...(correctsCard && { cards: { waiting, ledgerDraft } }) };
  const { id: messageId } = say('guide', [
    paragraph(['🏢 ', bold(whose.written ? `[${whose.written}]` : text), ', 어느 거래처인가요?']),
    buttons(
      ...whose.choices.map(({ name, isNew }) =>
        button(
          isNew ? `🆕 ${name} (새 거래처)` : `🏢 ${name}`,
          'chooseParty',
          { open, party: name },
          'ghost',
        ),
      ),
    ),
  ]);
  conversation.patch({ openName: { ...open, messageId }, waiting: null, ledgerDraft: null });
}

const SAYS_NEW =
  /^(?:새|신규|처음|다른)(?:로운)?\s?(?:거래처|손님|고객|곳|분|사람)?(?:이?[요야]|이에요|예요|입니다)?[.!~]*$/;

/** The order's words, once the user has answered whose its name is. */
export function orderWithName(
  said: string,
  { text, whose, messageId = '' }: OpenName,
  surroundings: Surroundings,
): string | undefined {
  const { written, choices } = whose;
  const withName = (name: string) => (written ? text.replace(written, name) : `${name} ${text}`);
  const meant = SAYS_NEW.test(said)
    ? choices.find(({ isNew }) => isNew)
    : choices.find(({ name }) => compactName(name) === compactName(said));
  if (meant) {
    closeButtons(messageId, meant.name);
    // 대명, which two firms are called, is asked about each time.
    const isShared = choices.filter(({ isNew }) => !isNew).length > 1;
    // 1203호 is no name of its own, and may be the other one's the next time.
    if (written && (!isShared || choices.some(({ isNew }) => isNew)))
      conversation.patch({ names: [...conversation.get().names, { written, party: meant.name }] });
    return isShared || !written ? withName(meant.name) : text;
  }
  // 정우 20만원 입금: 미소치과
  const answer = readSentence(said, surroundings);
  const isName = isShortAnswer(answer) && !answer.facts.amounts.length && !isNoAnswer(said);
  if (!isName) return undefined;
  const other = answer.party.name || answer.text;
  closeButtons(messageId, other);
  return withName(other);
}

/** A pressed answer goes the way of a typed one. */
export async function chooseParty(
  { open, party }: ButtonActions['chooseParty'],
  { id }: Message,
): Promise<void> {
  conversation.patch({ openName: { ...open, messageId: id } });
  await callCommand('handleUserCommand', party);
}

/** The party of a card, whose name may have been typed anew into its field. Nothing when the user goes back to the card. */
export async function partyOfCard(typed: string, shown: string): Promise<string | undefined> {
  return compactName(typed) === compactName(shown) ? typed : partyMeant(typed);
}
