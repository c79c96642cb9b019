/** The learner's commands, for the console and for other programs' buttons. */
import { exportLearnedDbJson, importLearnedDbJson } from './database/backup';
import { loadPersistedLearnedDb } from './database/store';
import { computePricingSummaryWithRecent1Yr } from './database/summary';
import { askAiQuote, focusHighlight } from './learning/bar-state';
import { openFolder, pickFolder, scanNow, stop, toggleWatch } from './learning/folder';
import { parseKakaoTalkSubcontractTxt } from './readers/chat-log';
import { parseExcelQuoteLocally } from './readers/spreadsheet';
import { openLearningOcrModal } from './scanner/state';

Object.assign(globalThis, {
  quoteAutoLearner: {
    exportLearnedDbJson,
    importLearnedDbJson,
    openLearningOcrModal,
    openFolder,
    pickFolder,
    toggleWatch,
    scanNow,
    stop,
    computePricingSummaryWithRecent1Yr,
    parseExcelQuoteLocally,
    parseKakaoTalkSubcontractTxt,
    reload: loadPersistedLearnedDb,
    focusHighlight,
    askAiQuote,
  },
});
