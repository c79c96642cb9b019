/** Carries out what a sentence asks for. */
import { command } from '../core/command';
import { showBriefing } from './actions/briefing';
import { openScheduledMail, openShareCentre, showContact, showMemos } from './actions/directory';
import { openStatement } from './actions/documents';
import { changeEvent } from './actions/events/change-event';
import { chooseDelete } from './actions/events/delete-event';
import { proposeEvent } from './actions/events/new-event';
import { showItems, showMonth, showParty, showSavedQuotes, showTopUnpaid } from './actions/figures';
import { bookOrder } from './actions/ledger/book';
import { explainLedger } from './actions/ledger/hints';
import { settleParty } from './actions/ledger/open-questions';
import { answer, deleteMemory, memoryBlocks, saveFact, showMemories } from './actions/memories';
import { proposeMemo } from './actions/memos';
import { draftQuote } from './actions/quote';
import { backUp, openScreen, showTip } from './actions/screens';
import { copyDays } from './actions/share-schedule';
import { showSchedule } from './actions/show-schedule';
import { say } from './conversation';
import type { ActionName, IntentOf, ParsedIntent } from './intent';
import { NO_RIGHT } from './money/booking';
import { canAccessFinanceForAi } from './money/rights';
import { inTypedWords } from './typed-words';

/** Answers with a summary for the history; without one, the intent's reply stands there. */
type Action<Name extends ActionName> = (
  intent: IntentOf<Name>,
) => string | undefined | void | Promise<string | undefined>;

/**
 * The mapped type demands a handler for each action name except save_memory and none, which
 * executeParsedIntent answers before it looks here. A name added to ActionName therefore fails to
 * compile until it gets an entry.
 */
const ACTIONS: { [Name in Exclude<ActionName, 'save_memory' | 'none'>]: Action<Name> } = {
  back_up: backUp,
  boss_briefing: showBriefing,
  create_ledger_entry: bookOrder,
  explain_ledger: explainLedger,
  settle_party: settleParty,
  draft_quote: draftQuote,
  open_modal: openScreen,
  open_modal_tip: showTip,
  kakao_center: openShareCentre,
  open_schedule: openScheduledMail,
  open_statement: openStatement,
  query_saved_quotes: showSavedQuotes,
  query_vendor: showParty,
  query_top_unpaid: showTopUnpaid,
  query_monthly_summary: showMonth,
  query_items: showItems,
  query_contact: showContact,
  query_memos: showMemos,
  query_schedule: showSchedule,
  copy_schedule: copyDays,
  create_memo: proposeMemo,
  update_event: changeEvent,
  delete_event: chooseDelete,
  create_event: proposeEvent,
  list_memories: showMemories,
  delete_memory: deleteMemory,
};

/** What the conversation's history says of an answer whose action has no summary of its own. */
const ANSWERED: { [Name in ActionName]?: (params: IntentOf<Name>['params']) => string } = {
  query_vendor: ({ vendorName }) => `💰 [${vendorName}] 거래·미수 현황입니다.`,
  // For payables the text is empty, which the || in executeParsedIntent turns into undefined, so
  // the intent's own reply stands in the history.
  query_top_unpaid: ({ isPayable }) => (isPayable ? '' : '🚨 현재 미수금 상위 거래처 현황입니다.'),
  query_contact: ({ vendorName }) => `📞 [${vendorName}] 거래처 연락처 정보입니다.`,
  // A keyword wins over a vendor name when both are given; with neither, the line speaks of the
  // latest quotes.
  query_saved_quotes: ({ keyword, vendorName }) =>
    keyword || vendorName
      ? `🧾 [${keyword || vendorName}] 저장된 견적 조회 결과입니다.`
      : '🧾 저장된 견적 보관함 최신 목록입니다.',
  kakao_center: ({ vendorName }) =>
    vendorName
      ? `💬 [${vendorName}] 카톡 1초 전송 센터를 열었습니다!`
      : '💬 자주 쓰는 카톡 1초 전송 센터입니다. 거래처를 고르고 바로 전송해 보세요!',
};

/**
 * An entry here is what makes executeParsedIntent ask for the finance right; the text is what the
 * user then hears. An action without an entry goes to its handler with no check at this point, so
 * a new action that shows money needs a line here.
 */
const REFUSALS: Partial<Record<ActionName, string>> = {
  query_items: '🔒 대표/관리자 권한이 필요한 매출·매입 정보입니다.',
  create_ledger_entry: NO_RIGHT,
  settle_party: NO_RIGHT,
  draft_quote: '🔒 대표/관리자 권한이 필요한 견적서 작성 기능입니다.',
  open_schedule: '🔒 대표/관리자 권한이 필요한 기능입니다.',
  open_statement: '🔒 대표/관리자 권한이 필요한 문서입니다.',
  query_saved_quotes: '🔒 대표/관리자 권한이 필요한 견적 정보입니다.',
  query_vendor: '🔒 대표/관리자 권한이 필요한 매출·미수 정보입니다.',
  query_top_unpaid: '🔒 대표/관리자 권한이 필요한 미수금 정보입니다.',
  query_monthly_summary: '🔒 대표/관리자 권한이 필요한 매출·매입 정보입니다.',
};

/** Answers with a summary for the conversation's history, or nothing. */
export const executeParsedIntent = command(
  'executeParsedIntent',
  async (order: ParsedIntent): Promise<string | undefined> => {
    const intent = inTypedWords(order);
    // Returns before memoryBlocks is called, because here the fact is the order itself and not an
    // extra beside another action.
    if (intent.action === 'save_memory') return saveFact(intent);
    // An order can carry a memory along with its action. The blocks are made before the action
    // runs but said after it.
    const memory = intent.memory ? memoryBlocks(intent.memory) : [];
    // With no action to run, the blocks go to answer together with the intent, and the separate
    // say below is not reached.
    if (intent.action === 'none') return answer(intent, memory);
    const { action } = intent;
    const refusal = REFUSALS[action];
    const isRefused = refusal !== undefined && !canAccessFinanceForAi();
    if (isRefused) say('idle', refusal);
    // The cast is needed because TypeScript can't tie the looked-up handler to the intent's type;
    // they match since both come from the same intent. Awaiting keeps the memory blocks behind the
    // action's own output, and a handler that throws ends the run before they are said.
    const summary = isRefused ? undefined : await (ACTIONS[action] as Action<ActionName>)(intent);
    // Also reached after a refusal, since the right covers the action and not the memory that came
    // with it.
    if (memory.length) say('wink', memory);
    // The handler's own summary comes first, then the fixed line from ANSWERED. An empty string
    // counts as no summary at either step.
    return (
      summary || (ANSWERED[action] as ((params: object) => string) | undefined)?.(intent.params) || undefined
    );
  },
);
