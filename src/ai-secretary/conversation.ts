/** The one conversation of this window. Every change replaces the changed records, so that screens can follow it. */

import { onPartyRenamed, replaceName } from '../books/party/rename';
import { isNoParty } from '../books/party/vendors';
import { userChanged } from '../core/app-events';
import { observable } from '../core/observable';
import { holds } from '../core/user/desk';
import { canAccessFinanceForAi } from './money/rights';
import { SMALL_TALK_REPLY } from './parts';
import type {
  AiLedgerSpec,
  AttachedPicture,
  Block,
  Entered,
  HistoryLine,
  LastContext,
  Message,
  MessageButton,
  Mood,
  OpenName,
  RichText,
  WaitingCard,
} from './types';

const MOST_HISTORY_LINES = 24;
const LONGEST_LINE = { user: 500, bot: 700 };

export const NO_CONTEXT: LastContext = { lastVendor: '', lastDate: '', lastAction: '' };
const EMPTY = {
  messages: [] as readonly Message[],
  mood: 'idle' as Mood,
  waiting: null as WaitingCard | null,
  ledgerDraft: null as AiLedgerSpec | null,
  /** An order that lacks its party or sum. The assistant has asked for it, and the next words may say it. */
  incomplete: '',
  /** An order that names more or less than a known party. The assistant has asked whose it is. */
  openName: null as OpenName | null,
  /** What the user has answered about names: whose they are, or that nobody had them yet. */
  names: [] as readonly { written: string; party: string }[],
  /** The question that was answered last: 지난달은? asks it again for other days. */
  asked: '',
  /** The last words were answered with the card that waits, so a name, a day or a sum alone corrects it. */
  isAtCard: false,
  /** The one sum that was said for the card that waits, and how often its amount holds it: 5만원씩 3개, 부가세 별도. */
  told: null as { sum: number; isEach: boolean; times: number } | null,
  /** The words from which the card that waits was made. Empty once it was corrected. */
  ordered: '',
  /** What the last command has entered or changed: "아니 3시로" means it. */
  changedEvent: '',
  /** All that was entered, the latest last: "한결은 6만이야" means one of them. */
  entered: [] as readonly Entered[],
  /** The only open job of the last answer: "그거 3시로 옮겨줘" means it. */
  shownEvent: '',
  /** Goes along with the next command. */
  picture: null as AttachedPicture | null,
  /** The last 24. */
  history: [] as readonly HistoryLine[],
  lastContext: NO_CONTEXT,
};
export type Conversation = typeof EMPTY;

export const conversation = observable(EMPTY);

const LONGEST_NAMING_TEXT = 2000;

/** What a card books, it books for the party that it shows, by the name that a colleague may have given it since. */
onPartyRenamed((former, name) => {
  // A draft and its card hold the same entry, also afterwards.
  const renamed = new Map<object, unknown>();
  const rename = (value: unknown): unknown => {
    if (typeof value === 'string')
      return value.length < LONGEST_NAMING_TEXT ? replaceName(value, former, name) : value;
    if (typeof value !== 'object' || !value || ('role' in value && value.role === 'user')) return value;
    if (!renamed.has(value)) {
      const copy = Array.isArray(value)
        ? value.map(rename)
        : Object.fromEntries(Object.entries(value).map(([key, part]) => [key, rename(part)]));
      renamed.set(value, copy);
    }
    return renamed.get(value);
  };
  conversation.set(rename(conversation.get()) as Conversation);
});

let lastId = 0;

type Content = RichText | Block | readonly Block[];
const isBlock = (content: Content): content is Block => typeof content === 'object' && 'kind' in content;
const isBlocks = (content: Content): content is readonly Block[] =>
  Array.isArray(content) && content.every((part) => typeof part === 'object' && 'kind' in part);

const toBlocks = (content: Content): readonly Block[] => {
  if (isBlock(content)) return [content];
  return isBlocks(content) ? content : [{ kind: 'text', text: content }];
};

type MessageOptions = Partial<Pick<Message, 'values' | 'isPassing' | 'isRestored'>>;

function append(role: Message['role'], mood: Mood, content: Content, options: MessageOptions): Message {
  const message: Message = {
    id: `m${++lastId}`,
    role,
    mood,
    blocks: toBlocks(content),
    values: {},
    ...options,
  };
  const { messages } = conversation.get();
  conversation.patch({ messages: [...messages, message], ...(role === 'bot' && { mood }) });
  return message;
}

export const say = (mood: Mood, content: Content, options: MessageOptions = {}) =>
  append('bot', mood, content, options);
export const showUserMessage = (content: Content) => append('user', 'idle', content, {});

export const findMessage = (id: string) => conversation.get().messages.find((message) => message.id === id);

export function changeMessage(id: string, change: (message: Message) => Partial<Message>): void {
  const messages = conversation
    .get()
    .messages.map((message) => (message.id === id ? { ...message, ...change(message) } : message));
  conversation.patch({ messages });
}

export const removeMessage = (id: string) =>
  conversation.patch({ messages: conversation.get().messages.filter((message) => message.id !== id) });

/** 아니 6만원, after 5만원씩 3개 or 5만원 부가세 별도. Where the sum is nearer to the whole, or the number is told with it, it means that. */
export function asToldBefore(amount: number, qty?: number): number {
  const { told } = conversation.get();
  const isWhole = qty || !told || (told.isEach && amount ** 2 >= told.sum ** 2 * told.times);
  return isWhole ? amount : Math.round(amount * told.times);
}

/** What can be pressed on a message. */
export const buttonsOn = (message: Pick<Message, 'blocks'> | undefined): readonly MessageButton[] =>
  message?.blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : [])) ?? [];

export const changeButtons = (id: string, change: (button: MessageButton) => MessageButton) =>
  changeMessage(id, ({ blocks }) => ({
    blocks: blocks.map((block) =>
      block.kind === 'buttons' ? { ...block, buttons: block.buttons.map(change) } : block,
    ),
  }));

/** What the user types or chooses in a message's field. */
export const setValue = (messageId: string, name: string, value: string) =>
  changeMessage(messageId, ({ values }) => ({ values: { ...values, [name]: value } }));

/** Stands on a new card whose typed yes no longer means the one before. An entry waits on beside a job or a memo. */
export function noteOnReplaced(isEntry: boolean): Block[] {
  const { waiting, ledgerDraft } = conversation.get();
  const isReplaced = waiting ? waiting.type !== 'change' : isEntry && ledgerDraft !== null;
  if (!isReplaced) return [];
  const text = '☝️ 앞의 카드는 아직 등록하지 않았습니다. 그것도 맞으면 그 카드의 버튼을 따로 눌러 주세요.';
  return [{ kind: 'text', text }];
}

/** Puts one quiet line in the place of the message's buttons: their work is done, and no yes is for them any more. */
export function closeButtons(messageId: string, text: RichText, buttons?: readonly MessageButton[]): void {
  if (conversation.get().waiting?.messageId === messageId) conversation.patch({ waiting: null });
  changeMessage(messageId, ({ blocks }) => ({
    isClosed: true,
    blocks: blocks.map((block) =>
      block.kind === 'buttons' || block.kind === 'status'
        ? { kind: 'status', text, ...(buttons && { buttons }) }
        : block,
    ),
  }));
}

/** What the assistant has said last, but for small talk. */
export const lastAnswer = () =>
  conversation
    .get()
    .messages.findLast(
      ({ role, blocks: [first] }) =>
        role === 'bot' && !(first?.kind === 'text' && first.text === SMALL_TALK_REPLY),
    );

/** What a typed word has done to a card stands below that word too, with the button that takes it back. */
export function repeatStatus(messageId: string): void {
  const last = lastAnswer();
  const status = last?.id === messageId && last.blocks.find(({ kind }) => kind === 'status');
  if (status) say('wink', status);
}

/** Puts a text in the place of one button. All others of the message go on working. */
export const closeButton = (
  messageId: string,
  action: MessageButton['action'],
  text: RichText,
  more: readonly MessageButton[] = [],
) =>
  changeMessage(messageId, ({ blocks }) => ({
    blocks: blocks.map((block) =>
      (block.kind === 'buttons' || block.kind === 'status') &&
      block.buttons?.some((button) => button.action === action)
        ? {
            kind: 'status',
            text,
            buttons: [...block.buttons.filter((button) => button.action !== action), ...more],
          }
        : block,
    ),
  }));

export const attachPicture = (picture: AttachedPicture | null) => conversation.patch({ picture });

export function rememberContext({ lastVendor, ...context }: Partial<LastContext>): void {
  // A lunch that was paid to nobody's account changes not whom the next sentence is about.
  const named = lastVendor && !isNoParty(lastVendor) && { lastVendor };
  conversation.patch({ lastContext: { ...conversation.get().lastContext, ...context, ...named } });
}

export function keepEntered(one: Entered): void {
  const others = conversation.get().entered.filter(({ id }) => id !== one.id);
  conversation.patch({ entered: [...others, one] });
}

/** For the next questions to a model. */
export function recordAiHistory(userText: string, summary: string): void {
  const lines: HistoryLine[] = [
    { role: 'user', text: userText.slice(0, LONGEST_LINE.user) },
    { role: 'bot', text: summary.slice(0, LONGEST_LINE.bot) },
  ];
  conversation.patch({ history: [...conversation.get().history, ...lines].slice(-MOST_HISTORY_LINES) });
}

let talkId = 0;
/** Another one after each new start: an answer that comes later than that belongs to nobody. */
export const conversationId = () => talkId;

/** A new conversation: nothing waits and nothing is known of the last one. */
export function clearConversation(): void {
  talkId++;
  conversation.set({ ...EMPTY });
}

/** What one firm or user was told must not reach the next, and nor must an entry that waits to be booked. */
holds([
  () => {
    const [chat, hadFinance] = [conversation.get(), canAccessFinanceForAi()];
    return () => {
      clearConversation();
      if (!hadFinance || canAccessFinanceForAi()) conversation.set(chat);
    };
  },
]);

/** It may speak of sums. */
export function followFinanceRight(): void {
  let hadFinance = canAccessFinanceForAi();
  userChanged.on(() => {
    const hasFinance = canAccessFinanceForAi();
    if (hadFinance && !hasFinance) clearConversation();
    hadFinance = hasFinance;
  });
}
