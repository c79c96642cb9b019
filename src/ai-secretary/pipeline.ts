/** The one road of every command: typed, spoken, chosen from a chip or sent from the pop-out. */

import { type AiAnswer, aiKeysChanged, multiAiProviders } from '../ai-engine/api';
import { liveEngine } from '../ai-engine/screens/status';
import { isSalesDirection, isSettlement } from '../books/documents/directions';
import { isNoParty } from '../books/party/vendors';
import { namesGoods } from '../books/titles/priced-parts';
import { offeredClients } from '../books/titles/title-client';
import { command } from '../core/command';
import { today } from '../core/values/dates';
import { findAmounts, hasSum } from '../korean/money/amounts';
import { findVat } from '../korean/money/vat';
import { withNewName } from '../korean/names/parties';
import { wordsLeft } from '../korean/text';
import { isSupplyShop } from '../korean/trade-words';
import { findVerbs, type Verb } from '../korean/verbs';
import { cancelCard, stopWaiting } from './actions/events/event-cards';
import { proposeAgain } from './actions/events/new-event';
import { cardOf, dropWaitingEntry, withCorrection } from './actions/ledger/entry-card';
import { whoseMoney } from './actions/ledger/entry-facts';
import { LACKS_DETAILS } from './actions/ledger/open-questions';
import { adviceFor } from './advice';
import { pressButton } from './button-actions';
import {
  asToldBefore,
  attachPicture,
  changeMessage,
  closeButtons,
  conversation,
  conversationId,
  findMessage,
  lastAnswer,
  recordAiHistory,
  rememberContext,
  removeMessage,
  repeatStatus,
  say,
  setValue,
  showUserMessage,
} from './conversation';
import { tellNoCredit } from './credit';
import { executeParsedIntent } from './dispatch';
import { type IntentOf, intent, type ParsedIntent } from './intent';
import { isBareApproval, YES_WORD } from './language/approval';
import { readBankMessage } from './language/bank-message';
import { CORRECTS, isAboutOther, mayCorrect, readCorrection } from './language/corrections';
import { isWord, readFacts } from './language/facts';
import { askOfLastParty, completeQuestion, orderOfLastJob } from './language/follow-up';
import { isSmallTalk, readWithoutModel } from './language/last-resort';
import { sumIn } from './language/ledger/entry';
import { readDirection } from './language/ledger/orders';
import { SAID_AT_PARTY } from './language/ledger/payees';
import { asAppointment, offersCalendar, withoutShortSum } from './language/ledger/refusals';
import { isNoAnswer, isShortAnswer, readSentence, type Surroundings, saysHowPaid } from './language/reading';
import { parseLocalKoreanCommand } from './language/rules';
import { readTold } from './language/told-clauses';
import { isAboutPrices } from './memory/memory';
import { HOW_TO_ORDER, mendAnswer } from './model/answer';
import { askGeminiCommandParser } from './model/ask';
import { getKnownVendorList } from './money/parties';
import { bold, paragraph } from './parts';
import { connectPastedKey, maskKeys, pastedKey } from './pasted-keys';
import { surroundingsNow } from './surroundings';
import { callsOffCard, takeBack } from './take-back';
import type {
  AttachedPicture,
  Block,
  Conversation,
  EntryType,
  Message,
  MessageButton,
  ProposedEvent,
} from './types';
import { askWhose, openNameAlone, openNameIn, orderWithName } from './whose-order';

const READ_PICTURE = '첨부한 사진의 글자·숫자·내용을 OCR로 빠짐없이 읽고 정리해줘';

// ---- a card that waits for a yes

const PLEASE = '\\s*(?:해\\s?주세요|해\\s?줘요?|해요?|하자|할게요?|주세요|줘요?|부탁\\S*)?';
const YES = new RegExp(
  `^(?:${YES_WORD}?[\\s,]*(?:바로\\s*)?(?:등록|추가|저장|반영|확인|실행|진행|잡아|넣어|올려)${PLEASE}|${YES_WORD})[.!?~]*$`,
  'i',
);
const BARE_YES = new RegExp(`^${YES_WORD}[.!?~]*$`, 'i');
/** 전부요, 다 받았어 */
const ALL =
  /^(?:싹\s?)?(?:(?:전부|모두)\s)?(?:다|전부|전액|모두)\s?(?:요|이요|야|(?:받|들어|입금|보내|보냈|줬)\S*)?[.!~]*$/;
const NO =
  /^(?:아[\s,.]+)?(?:아니[요야오다]?|아뇨|아냐)?[\s,]*(?:취소|아니[요야오다]?|아뇨|아냐|ㄴㄴ|안\s*해요?|그만|됐어요?|놔\s?둬요?|하지\s?마세요|하지\s?마)(?:\s?해\s?주세요|\s?해\s?줘|해)?[.!?~]*$/;

function eventOn(messageId: string): ProposedEvent | undefined {
  const commit = findMessage(messageId)
    ?.blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []))
    .find((button) => button.action === 'commitEvent');
  return commit?.action === 'commitEvent' ? commit.args.event : undefined;
}

/** The job's card again, with another price. */
function correctPrice(messageId: string, amount: number): boolean {
  const card = findMessage(messageId);
  const event = eventOn(messageId);
  const { title = '', party = '', date = '', time = '' } = card?.values ?? {};
  if (!card || !event || hasSum(title)) return false;
  cancelCard({}, card);
  const job = { ...event, title, party, date, time, isAllDay: !time, amount };
  return proposeAgain(job, '📅 고쳐서 다시 적었습니다. 등록할까요?');
}

/** How the money of an entry is told of. */
const TOLD: Record<EntryType, Verb> = {
  sales: 'receive',
  collection: 'receive',
  prepaid_in: 'receive',
  purchase: 'pay',
  payment: 'pay',
  prepaid_out: 'pay',
};
/**
 * What may be said once more while it is corrected: 아니 5만원만 받았어, 어제 받았어. Of a sale only how it was paid:
 * 현금으로 받았어, since 10만원만 받았어 is a payment of its own.
 */
function toldAgain(text: string, entryType: EntryType, isCorrection: boolean): readonly Verb[] {
  const isMeant = isSettlement(entryType)
    ? isCorrection || !hasSum(text)
    : /현금|카드/.test(text) && !hasSum(text);
  return isMeant ? [TOLD[entryType]] : [];
}

/** 미소치과 완납, but not 미소치과가 입금한 거야 */
const tellsOfMoney = (text: string) =>
  findVerbs(text).some(({ verb, mood }) => (verb === 'receive' || verb === 'pay') && mood !== 'modifier');

/** 한솥도시락, said at the card of a cost that has no shop yet. */
function newNameIn(text: string, known: Surroundings): string {
  const answer = readSentence(text, known);
  const isName =
    isShortAnswer(answer) &&
    !answer.facts.amounts.length &&
    !isBareApproval(text) &&
    !isSmallTalk(text) &&
    !BARE_YES.test(text) &&
    !NO.test(text) &&
    !isNoAnswer(text);
  return isName ? answer.text.replace(SAID_AT_PARTY, '') : '';
}

/** Takes what was corrected into the card that waits. A sum needs no 아니: it can mean nothing else. */
async function correctCard(text: string, isAtCard: boolean): Promise<boolean> {
  const { waiting, ...older } = conversation.get();
  // A job's card that waits beside an entry is the newer one.
  const ledgerDraft = waiting ? null : older.ledgerDraft;
  const isCorrection = mayCorrect(text);
  if (!waiting && !ledgerDraft) return false;
  const known = { parties: getKnownVendorList(), today: today() };
  const shop = ledgerDraft && isAtCard && isNoParty(ledgerDraft.vendorName) ? newNameIn(text, known) : '';
  const correction = readCorrection(text, {
    ...known,
    ...(shop && { parties: withNewName(shop, known.parties) }),
    isEach: conversation.get().told?.isEach ?? false,
    ...(ledgerDraft && { told: toldAgain(text, ledgerDraft.entryType, isCorrection) }),
  });
  // 미소치과도 and 미소치과 완납: one more, and no other name for this one.
  const isOneMore = /도[\s.!~]*$/.test(text) || (!isCorrection && tellsOfMoney(text));
  if (!correction || (correction.party && isOneMore)) return false;
  const card = waiting
    ? {
        party: findMessage(waiting.messageId)?.values['party'] ?? '',
        amount: eventOn(waiting.messageId)?.amount,
      }
    : { party: ledgerDraft!.vendorName, amount: ledgerDraft!.amount };
  const sums = [card.amount ?? 0, conversation.get().told?.sum ?? 0];
  if (isAboutOther(text, { party: card.party, sums }, known.parties)) return false;
  const { party, date, time, method } = correction;
  const whose = party && (isCorrection || isAtCard || !card.party) ? openNameAlone(party) : undefined;
  if (whose) {
    askWhose(text, whose, true);
    return true;
  }
  if (ledgerDraft) {
    // Nothing was received tomorrow: that asks for the day.
    const isMeant = isCorrection || correction.amount || method || (isAtCard && !(date && date > today()));
    if (time || !isMeant) return false;
    const ledgerEntry = { ...withCorrection(ledgerDraft, correction) };
    dropWaitingEntry();
    await executeParsedIntent(
      intent('create_ledger_entry', { ledgerEntry }, '📒 고쳐서 다시 적었습니다. 맞는지 확인해 주세요!'),
    );
    conversation.patch({ isAtCard: true });
    return true;
  }
  if (waiting?.type !== 'event' || method || correction.vatMode) return false;
  if (correction.amount) return correctPrice(waiting.messageId, asToldBefore(correction.amount));
  const lacksParty = !findMessage(waiting.messageId)?.values['party'];
  if (!isCorrection && !isAtCard && !(party && lacksParty)) return false;
  const { party: former, title = '' } = findMessage(waiting.messageId)?.values ?? {};
  const corrected = { party, date, time, title: party && former && title.replace(former, party) };
  for (const [name, value] of Object.entries(corrected)) if (value) setValue(waiting.messageId, name, value);
  say('cal', [
    '📅 위 카드를 ',
    bold(party ?? date ?? time ?? ''),
    '(으)로 적었습니다. "응"이라고 하시면 등록합니다.',
  ]);
  conversation.patch({ isAtCard: true });
  return true;
}

/** True when the text was the answer to a card. */
async function answerCard(said: string): Promise<boolean> {
  const { waiting, ledgerDraft } = conversation.get();
  const text = (waiting || ledgerDraft) && callsOffCard(said) ? '취소' : said;
  if ((waiting || ledgerDraft) && CORRECTS.test(text) && !NO.test(text)) {
    // A later yes would mean what was corrected. The card's own fields and button still work.
    conversation.patch({ waiting: null, ledgerDraft: null });
    return false;
  }
  if (!waiting) {
    if (!ledgerDraft) {
      if (!NO.test(text)) return false;
      if (!text.startsWith('취소')) {
        say('idle', '네, 그대로 두었습니다.');
        return true;
      }
      say(
        'guide',
        '↩️ 기다리는 등록이 없습니다. 이미 등록한 것은 그 카드의 [방금 등록 취소]나 [되돌리기] 버튼으로 취소하실 수 있어요.',
      );
      return true;
    }
    if (NO.test(text)) {
      dropWaitingEntry();
      say('idle', '↩️ 방금 등록 대기를 취소했습니다.');
      return true;
    }
    // Money needs more than a nod, and 전부 is one where all of it stands on the card.
    if (!BARE_YES.test(text) && !(ledgerDraft.paysAll && ALL.test(text))) return false;
    say('guide', [
      '📒 장부에 등록하시려면 ',
      bold('"반영해"'),
      '라고 말씀하시거나 위 카드의 버튼을 눌러 주세요.',
    ]);
    conversation.patch({ isAtCard: true });
    return true;
  }
  // What stands in the calendar is changed by the very next words only.
  if (waiting.type === 'change') stopWaiting(waiting.messageId);
  const isYes = YES.test(text);
  if (!isYes && !NO.test(text)) return false;
  const buttons = findMessage(waiting.messageId)?.blocks.find((block) => block.kind === 'buttons');
  const [commit, cancel] = buttons?.buttons ?? [];
  if (!commit || !cancel) return false;
  if (!isYes) {
    await pressButton(waiting.messageId, cancel);
    say('idle', waiting.type === 'change' ? '네, 그대로 두었습니다.' : '↩️ 방금 등록 대기를 취소했습니다.');
    return true;
  }
  const isSaved = await pressButton(waiting.messageId, commit);
  if (waiting.type === 'change') {
    repeatStatus(waiting.messageId);
    return true;
  }
  // A refusal or an error has told its reason already.
  if (isSaved !== true) return true;
  const what = waiting.type === 'memo' ? '포스트잇' : '캘린더 일정';
  say('wink', `✅ 말씀하신 대로 바로 ${what}을 등록 완료했습니다!`);
  recordAiHistory(text, '핸즈프리 즉시 등록 완료');
  return true;
}

/** 줄 돈이야, after the question who owes whom: as its button. */
async function answerDirection(text: string): Promise<boolean> {
  const question = lastAnswer();
  const choices = question?.blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  // 쓴 돈인가요? 응
  const isOnly = choices?.length === 1 && BARE_YES.test(text);
  const direction = isOnly ? 'purchase' : readDirection(text);
  const fitting = choices?.filter(
    (button) =>
      button.action === 'proposeEntry' &&
      isSalesDirection(button.args.entry.entryType) === (direction === 'sales'),
  );
  // 받은 돈 or 받을 돈
  const chosen =
    fitting?.find(
      (button) =>
        button.action === 'proposeEntry' && text.startsWith(whoseMoney(button.args.entry).text.slice(0, 2)),
    ) ?? fitting?.[0];
  if (!question || !direction || !chosen) return false;
  await pressButton(question.id, chosen);
  return true;
}

// ---- a model at work

const NEXT_LINES: [seconds: number, note: string][] = [
  [6, '• 세부 품목·단가 근거를 정밀 계산하고 있습니다. 곧 완료됩니다...'],
  [2.5, '• AI 모델이 최적의 답변과 실행 데이터를 생성 중입니다...'],
];

/** Shows that somebody thinks, from now until `stop`. */
function showProgress(hasPicture: boolean) {
  const started = Date.now();
  const first = {
    title: hasPicture ? '📸 장부 OCR 엔진으로 사진 정밀 판독 중...' : '🔍 일정·장부·단가 데이터 수집 중...',
    note: hasPicture
      ? '• 장부 명세표 OCR과 동일한 초고속·초정밀 AI 비전 모델 실행 중'
      : '• 영구 기억 · 저장 견적 보관함 · 실거래 원가 검색 중',
  };
  let progress: Extract<Block, { kind: 'progress' }> = {
    kind: 'progress',
    ...first,
    seconds: 0,
    percent: 18,
  };
  const { id } = say('think', progress, { isPassing: true });
  const show = (change: Partial<typeof progress>) => {
    progress = { ...progress, ...change };
    changeMessage(id, () => ({ blocks: [progress] }));
  };
  const timer = setInterval(() => {
    const seconds = (Date.now() - started) / 1000;
    const { percent } = progress;
    const grown = percent < 88 ? Math.min(88, percent + (seconds < 3 ? 6 : 2)) : percent;
    const note = NEXT_LINES.find(([from]) => seconds >= from)?.[1] ?? first.note;
    show({ seconds, percent: grown, note });
  }, 300);
  return {
    report(title: string) {
      const { percent } = progress;
      show({ title, percent: Math.max(percent, Math.min(94, percent < 52 ? 52 : percent + 12)) });
    },
    stop() {
      clearInterval(timer);
      removeMessage(id);
    },
  };
}

function engineName({ provider, modelName, usedLedgerOcrEngine, fallbackInfo }: AiAnswer): string {
  if (fallbackInfo) {
    const missing = fallbackInfo.provider === 'claude' ? 'Claude' : 'GPT';
    return `✨ Gemini (${modelName || 'Flash'}) · ${missing} 크레딧부족→자동전환`;
  }
  if (usedLedgerOcrEngine) return `📸 장부 OCR 엔진 (${modelName || 'gemini-2.5-flash'})`;
  if (provider === 'openai') return `🤖 OpenAI GPT (${modelName || 'GPT'})`;
  if (provider === 'claude') return `🟣 Claude (${modelName || 'Claude'})`;
  if (provider === 'firebase_ai') return `✨ Firebase AI (${modelName || 'Gemini'})`;
  return `✨ 내 Gemini (${modelName || 'Flash'})`;
}

// ---- without a model

const REMEMBER_FIRST = /^(?:기억해줘|기억해|외워줘|외워|학습해줘|학습해|메모리\s*저장)[\s:：]+(.+)$/s;
const REMEMBER_LAST = /^(.+?)(?:라고|으로|로)\s+(?:기억해줘|기억해|외워줘|외워|저장해줘|저장해)[.!?]*$/s;

function factToRemember(text: string): IntentOf<'save_memory'> | undefined {
  const fact = (REMEMBER_FIRST.exec(text) ?? REMEMBER_LAST.exec(text))?.[1]?.trim() ?? '';
  if (fact.length < 3) return undefined;
  const category = isAboutPrices(fact)
    ? '단가/견적'
    : /거래처|업체|사장님|담당/.test(fact)
      ? '거래처'
      : '일반';
  return intent('save_memory', { fact, category });
}

const COMMITS: readonly MessageButton['action'][] = ['bookEntry', 'commitEvent', 'commitMemo'];
const isOpen = ({ blocks }: Message) =>
  blocks.some(
    (block) => block.kind === 'buttons' && block.buttons.some(({ action }) => COMMITS.includes(action)),
  );

/** The messages whose cards a typed yes would answer. */
function waitingCards(): string[] {
  const { waiting, ledgerDraft } = conversation.get();
  return [waiting?.messageId, ledgerDraft && cardOf(ledgerDraft)?.id].filter((id) => typeof id === 'string');
}

function toldFor(text: string): Conversation['told'] {
  const { waiting, ledgerDraft } = conversation.get();
  const amount = waiting ? eventOn(waiting.messageId)?.amount : ledgerDraft?.amount;
  const [sum, ...others] = findAmounts(text);
  if (!sum || !amount || others.length) return null;
  // A model's misreading is no way of telling: 아니 20만원 after its 2,000,000 means 200,000.
  const facts = readFacts(text, { today: today(), parties: getKnownVendorList(), looking: 'back' });
  const own = sumIn(text, facts)?.amount ?? amount;
  if (amount !== own && amount !== Math.round(own * 1.1)) return null;
  return { sum: sum.value, isEach: sum.per !== undefined, times: amount / sum.value };
}

async function carryOut(text: string, order: ParsedIntent): Promise<void> {
  const whose = openNameIn(text, order);
  if (whose) {
    askWhose(text, whose);
    recordAiHistory(text, `[${whose.written}] 거래처 확인 대기`);
    return;
  }
  const former = waitingCards();
  const summary = await executeParsedIntent(order);
  // A yes after a question of the assistant's own isn't for an older card.
  // Nor is one after money that was told and couldn't be booked.
  const isRefused = order.action === 'explain_ledger' && findAmounts(text).length > 0;
  if (summary === LACKS_DETAILS || isRefused) conversation.patch({ waiting: null, ledgerDraft: null });
  // 간판 달았어, 등록해: the second is for what was just done, and not for the lunch of an hour ago.
  if (/^(?:update|delete)_/.test(order.action)) conversation.patch({ ledgerDraft: null });
  const isAtCard = waitingCards().some((id) => !former.includes(id));
  if (isAtCard) conversation.patch({ told: toldFor(text) });
  conversation.patch({
    incomplete: summary === LACKS_DETAILS ? text : '',
    ordered: isAtCard ? text : '',
    postponed: offersCalendar(order) ? text : '',
    asked: /^(?:query_|open_modal$)/.test(order.action) ? text : '',
    isAtCard,
  });
  recordAiHistory(text, summary || order.reply || order.action);
}

/**
 * Words that nobody has understood may have corrected the card that waits, and a later yes would mean that. True when
 * there is such a card, whose own button still works.
 */
function stopWaitingForYes(): boolean {
  conversation.patch({ waiting: null, ledgerDraft: null });
  return showsOpenCard();
}
function showsOpenCard(): boolean {
  const answers = conversation.get().messages.filter(({ role }) => role === 'bot');
  return answers.slice(-2).some(isOpen);
}
const NOT_FOR_CARD =
  '💬 그 말씀은 알아듣지 못해, 위 카드는 아직 등록하지 않았습니다. 카드가 맞으면 카드의 버튼을 눌러 주시고, 다르면 처음부터 한 문장으로 다시 말씀해 주세요.';

async function answerWithoutModel(text: string, order: ParsedIntent | undefined): Promise<void> {
  const memory = factToRemember(text);
  if (memory) {
    await executeParsedIntent(memory);
    recordAiHistory(text, `영구 기억 저장: ${memory.params.fact ?? ''}`);
  } else if (order) await carryOut(text, order);
  else if (stopWaitingForYes()) say('think', NOT_FOR_CARD);
  else say(multiAiProviders.hasAnyPersonalKey() ? 'think' : 'idle', adviceFor(text));
}

// ---- the command

const IS_WALK_IN = /^(?:(?:그냥|지나가던|일반|동네|현금)\s?)?손님(?:이?[요야]|이에요|입니다)?[.!~]*$/;

/** The order that lacked something, with what was said when the assistant asked for it. */
function joinAnswer(typed: string, incomplete: string, surroundings: Surroundings): string {
  // 얼마였더라 8만원
  const said = incomplete ? typed.replace(/^(?:얼마[였더]\S*|음+|어+|그게)[\s,.]+(?=\S)/, '') : typed;
  // "얼마인가요? 현재 미수잔액은 132,000원입니다." "응": all of it.
  if (incomplete && (isYes(said) || ALL.test(said))) {
    // "[카페 온도 성수점] 말씀이신가요?" "응"
    const [offered, ...others] = isYes(said) ? offeredClients(incomplete) : [];
    if (offered && !others.length) return offered.text;
    const asked = parseLocalKoreanCommand(incomplete, surroundings);
    // 최사장 반 받았어: a yes makes it no more than that.
    const isPart = isYes(said) && readSentence(incomplete, surroundings).facts.senses.has('partial');
    return asked?.action === 'settle_party' && !isPart ? `전액 ${incomplete}` : said;
  }
  // 아니다 정우건설이네, 아니 130만원
  const { party: other, amount: otherSum } = (incomplete && readCorrection(said, surroundings)) || {};
  const answer = readSentence(other || (otherSum ? `${otherSum}원` : said), surroundings);
  // 부가세 포함이야 is nobody's name.
  const isOther = NO.test(said) || findVat(said).length > 0;
  // "어느 거래처인가요?" "그냥 손님이요"
  if (incomplete && IS_WALK_IN.test(said)) return `손님 ${incomplete}`;
  if (!incomplete || isOther || isNoAnswer(said) || !isShortAnswer(answer)) return said;
  const { party, facts } = readSentence(incomplete, surroundings);
  const { amounts, parties, spans } = facts;
  // 동네서점 12만원, 명함값: it says what for.
  const thing = said.replace(/값$/, '');
  // 대한아크릴 is a shop, though it ends in what it sells.
  const isThing = !answer.party.name && namesGoods(thing) && !isSupplyShop(thing);
  if (party.isCertain && amounts.length === 1 && !answer.facts.amounts.length && isThing)
    return `${party.name} ${thing} ${incomplete.slice(amounts[0]!.start)}`;
  // Whoever is named in answer to that question is a party, known or not.
  if (!answer.facts.amounts.length && !answer.party.name)
    surroundings.parties = withNewName(answer.text.replace(SAID_AT_PARTY, ''), surroundings.parties);
  // 카페 온도 성수점, after "카페 온도 300만원 들어왔어"
  const whole = offeredClients(incomplete).find(({ name }) => name === answer.party.name);
  if (whole) return whole.text;
  // What is said now takes the place of a sum that wasn't clear, or of another client.
  const isSum = answer.facts.amounts.length > 0;
  // The 일당 of "일당 40만원" says what was paid for.
  const sums = amounts.map((sum) => ({
    ...sum,
    start: sum.start + (/^일당/.exec(incomplete.slice(sum.start))?.[0].length ?? 0),
  }));
  // 최사장 반 받았어, 175만원: that is the half.
  const parts = spans.filter((span) => isWord(span) && span.sense === 'partial');
  const left = wordsLeft(
    incomplete,
    isSum ? [...sums, ...parts] : parties.filter(({ isCertain }) => isCertain),
  );
  const order = isSum ? withoutShortSum(left) : left;
  // 하늘카페 페인트 12만원 샀어: whoever is named now sold it, and may be a customer as well.
  const asked = isSum ? undefined : parseLocalKoreanCommand(incomplete, surroundings);
  if (asked?.action === 'create_ledger_entry' && asked.params.missing === 'party') {
    const payee = answer.text.replace(SAID_AT_PARTY, '');
    const client = parties.find(({ name, isCertain }) => isCertain && name === party.name)?.start;
    if (client === undefined) return `${payee}한테 ${order}`;
    // The client stays beside whoever was paid: it was spent on that job.
    const { isVendor } = surroundings;
    surroundings.isVendor = (name) => name === (answer.party.name || payee) || isVendor?.(name) === true;
    return `${incomplete.slice(0, client)}${payee}한테 ${incomplete.slice(client)}`;
  }
  return order.includes(answer.text) ? order : `${answer.text} ${order}`;
}

/** 미소치과도, 미소치과도 받았어: what was told of one client, of another. */
function forAnother(said: string, ordered: string, surroundings: Surroundings): string | undefined {
  const { facts, text } = readSentence(said, surroundings);
  const [party, ...others] = facts.parties;
  const [former, ...more] = ordered ? readSentence(ordered, surroundings).facts.parties : [];
  const isAlso =
    party?.isCertain &&
    !others.length &&
    /^도(?:\s(?:같이|똑같이))?(?:\s\S+)?[.!~]*$/.test(text.slice(party.start + party.name.length));
  if (!isAlso || !former || more.length || facts.amounts.length) return undefined;
  return `${ordered.slice(0, former.start)}${party.name}${ordered.slice(former.start + former.name.length)}`;
}

/** 현금으로 받았어, 외상이야, 부가세 별도: said at the card, it belongs to the order that the card was made from. */
function addToOrder(said: string, ordered: string, surroundings: Surroundings): string | undefined {
  const { waiting, ledgerDraft } = conversation.get();
  if (!ordered || !saysHowPaid(readSentence(said, surroundings), waiting !== null)) return undefined;
  const card = waiting ? findMessage(waiting.messageId) : ledgerDraft && cardOf(ledgerDraft);
  if (!card || waiting?.type === 'memo') return undefined;
  // The card's job is a new one, and its money pays nothing older.
  const around = waiting
    ? { ...surroundings, hasOpenSale: () => false, isCustomer: () => true }
    : surroundings;
  const text = `${ordered} ${said}`;
  const order = parseLocalKoreanCommand(text, around) ?? readWithoutModel(readTold(text, around));
  if (order?.action !== 'create_event' && order?.action !== 'create_ledger_entry') return undefined;
  Object.assign(surroundings, around);
  // The new card takes its place.
  if (waiting) cancelCard({}, card);
  else dropWaitingEntry();
  return text;
}

const isYes = (text: string) => BARE_YES.test(text) || isBareApproval(text);
const ASKED_FOR_MORE = '💬 아직 등록한 것은 없습니다. 여쭤본 것을 말씀해 주시면 이어서 적어 드릴게요.';
const CARD_NEEDS_BUTTON = '☝️ 위 카드는 아직 등록하지 않았습니다. 맞으면 카드의 버튼을 눌러 주세요.';

const lastSaid = () => conversation.get().messages.findLast(({ role }) => role === 'user')?.id;

/** What was said while the model thought is newer: its answer only proposes. */
function asProposal(order: ParsedIntent): ParsedIntent {
  if (order.action === 'create_ledger_entry') {
    const { ledgerEntry } = order.params;
    return { ...order, params: { ...order.params, ledgerEntry: { ...ledgerEntry, autoExecute: false } } };
  }
  return order.action === 'update_event'
    ? { ...order, params: { ...order.params, isOrdered: false } }
    : order;
}

const CARD_STAYS =
  '☝️ 위 카드는 바뀌지 않았고, 아직 등록하지 않았습니다. 그대로 맞으면 카드의 버튼을 눌러 주세요.';

/**
 * Words that go to a model may correct the card that waits. From then on no typed yes is for that card: neither before
 * the answer is there nor after it. The card's own button still works.
 */
function holdCards() {
  const { waiting, ledgerDraft } = conversation.get();
  const said = lastSaid();
  conversation.patch({ waiting: null, ledgerDraft: null });
  return {
    isHeld: waiting !== null || ledgerDraft !== null,
    isLate: () => lastSaid() !== said,
    /** `order` is what a model made of the words; nothing when none answered. */
    async answerWith(answer: () => Promise<void>, order?: ParsedIntent) {
      const isLate = lastSaid() !== said;
      const card = waiting && findMessage(waiting.messageId);
      const held = {
        waiting: card && isOpen(card) ? waiting : null,
        ledgerDraft: ledgerDraft && cardOf(ledgerDraft) ? ledgerDraft : null,
      };
      // A new card names the one that it replaces.
      if (!isLate) conversation.patch(held);
      const before = conversation.get();
      await answer();
      const now = conversation.get();
      const isSame = now.waiting === before.waiting && now.ledgerDraft === before.ledgerDraft;
      if (isLate) {
        // Of two cards, a yes may be for either.
        if (!isSame) conversation.patch({ waiting: null, ledgerDraft: null });
        if (!now.incomplete) conversation.patch({ incomplete: before.incomplete });
        return;
      }
      // An entry waits on beside a job.
      if (!order || order.action === 'create_event') return;
      if (now.waiting === held.waiting) conversation.patch({ waiting: null });
      if (now.ledgerDraft === held.ledgerDraft) conversation.patch({ ledgerDraft: null });
      if (isSame && (held.waiting || held.ledgerDraft)) say('guide', CARD_STAYS);
    },
  };
}

async function askModel(
  text: string,
  surroundings: Surroundings,
  picture: AttachedPicture | null,
  talk: number,
): Promise<void> {
  const { parties } = surroundings;
  const reading = readSentence(text, surroundings);
  const cards = holdCards();
  const progress = showProgress(picture !== null);
  const result = await askGeminiCommandParser(text, parties, picture, progress.report).finally(progress.stop);
  // Another firm, another user or a cleared conversation: this answer belongs nowhere any more.
  if (talk !== conversationId()) return;
  if (!result.ok) {
    const order = picture ? undefined : readWithoutModel(readTold(text, surroundings));
    await cards.answerWith(() => answerWithoutModel(text, order));
    return;
  }
  liveEngine.set(engineName(result));
  aiKeysChanged.emit();
  const mended = mendAnswer(reading, result.data, result.known);
  // Beside a card, words that a model only talked about correct it and are no note: 부가세는 빼야지.
  const isNoAnswer = mended.action === 'create_memo' || mended.reply === HOW_TO_ORDER;
  const isAboutCard = cards.isHeld && result.data.action === 'none' && isNoAnswer;
  const order = isAboutCard ? intent('none', {}, '💬 그 말씀은 카드에 넣지 못했습니다.') : mended;
  const answer = cards.isLate() ? asProposal(order) : order;
  await cards.answerWith(() => carryOut(text, answer), answer);
  if (result.fallbackInfo) tellNoCredit(result.fallbackInfo.provider);
}

/** The order once more, with what the user has answered about its name. */
async function answerCommand(text: string, talk: number): Promise<void> {
  const surroundings = surroundingsNow();
  const found = parseLocalKoreanCommand(text, surroundings);
  if (found) await carryOut(text, found);
  else await askModel(text, surroundings, null, talk);
}

/** `picture` goes along with the text; by default it is the one attached to the conversation. */
export const handleUserCommand = command(
  'handleUserCommand',
  async (input: string, { picture }: { picture?: AttachedPicture } = {}): Promise<void> => {
    const attached = picture ?? conversation.get().picture;
    const typed = String(input ?? '').trim() || (attached ? READ_PICTURE : '');
    if (!typed) return;
    attachPicture(null);
    const talk = conversationId();
    const key = pastedKey(typed);
    if (key) {
      await connectPastedKey(key);
      return;
    }
    const shown = maskKeys(typed);
    const said = readBankMessage(shown) ?? shown;
    showUserMessage([
      ...(attached ? [{ kind: 'picture', dataUrl: attached.dataUrl } as const] : []),
      paragraph(shown),
    ]);
    const { openName, asked, postponed, isAtCard, ordered, changedEvent, enteredJob, shownEvent } =
      conversation.get();
    const incomplete = openName?.text ?? conversation.get().incomplete;
    const isAskedAgain = { incomplete: openName ? '' : incomplete, openName };
    conversation.patch({
      ...{ incomplete: '', openName: null, asked: '', postponed: '' },
      ...{ isAtCard: false, ordered: '' },
    });
    // 응 and 고마워 change no subject.
    if (!isSmallTalk(said)) conversation.patch({ changedEvent: '', enteredJob: null, shownEvent: '' });
    const named = openName && !attached && orderWithName(said, openName, surroundingsNow());
    if (named) {
      if (openName.cards) conversation.patch(openName.cards);
      if (!openName.cards || !(await correctCard(named, true))) await answerCommand(named, talk);
      return;
    }
    if (!attached && (await answerDirection(said))) return;
    // After a question of its own, a sum or a name answers that.
    if (!attached && !incomplete && (await correctCard(said, isAtCard))) return;
    if (!attached && incomplete && NO.test(said)) {
      if (openName?.messageId) closeButtons(openName.messageId, '취소되었습니다.');
      say('idle', '↩️ 네, 아무것도 등록하지 않았습니다.');
      return;
    }
    if (!attached && (await takeBack(said, { changedEvent, enteredJob, shownEvent }))) return;
    if (!attached && (await answerCard(said))) return;
    if (talk !== conversationId()) return;

    const { ledgerDraft } = conversation.get();
    const surroundings = surroundingsNow();
    const appointment = attached || !postponed ? undefined : asAppointment(postponed, said);
    const joined = attached
      ? said
      : (appointment ??
        addToOrder(said, ordered, surroundings) ??
        forAnother(said, ordered, surroundings) ??
        joinAnswer(said, openName ? '' : incomplete, surroundings));
    // A yes that nothing waits for must not sound as if it had registered what was spoken of.
    if (!attached && !ledgerDraft && joined === said && isYes(said) && (incomplete || showsOpenCard())) {
      say('guide', incomplete ? ASKED_FOR_MORE : CARD_NEEDS_BUTTON);
      conversation.patch(isAskedAgain);
      return;
    }
    // The question stays open, unless the words are an order or a question of their own.
    const isOpenStill =
      !attached && incomplete && joined === said && isNoAnswer(said) && said.split(/\s+/).length <= 3;
    if (isOpenStill && !parseLocalKoreanCommand(said, surroundings)) {
      say('guide', ASKED_FOR_MORE);
      conversation.patch(isAskedAgain);
      return;
    }
    const text = attached || joined !== said ? joined : completeQuestion(said, asked, surroundings);
    const found = attached
      ? undefined
      : (orderOfLastJob(text, changedEvent || shownEvent, surroundings) ??
        parseLocalKoreanCommand(text, surroundings) ??
        askOfLastParty(text, surroundings));
    if (!found) {
      await askModel(text, surroundings, attached, talk);
      return;
    }
    const vendorName = 'vendorName' in found.params && found.params.vendorName;
    if (vendorName) rememberContext({ lastVendor: vendorName });
    await carryOut(text, found);
  },
);

declare module '../core/command' {
  interface NamedCommands {
    handleUserCommand: typeof handleUserCommand;
  }
}
