/** The learner's commands, for the console and for other programs' buttons. */
import { exportLearnedDbJson, importLearnedDbJson } from './database/backup';
import { loadPersistedLearnedDb } from './database/store';
import { computePricingSummaryWithRecent1Yr } from './database/summary';
import { askAiQuote, focusHighlight } from './learning/bar-state';
import {
  openFolder,
  pickFolder,
  scanNow,
  stop,
  toggleWatch,
  triggerImportLearnedDbJson,
} from './learning/folder';
import { handleFileInput } from './learning/learn-bar';
import { parseKakaoTalkSubcontractTxt } from './readers/chat-log';
import { parseExcelQuoteLocally } from './readers/spreadsheet';
import { openLearningOcrModal } from './scanner/state';

// The shorthand keys are the names that outside callers use, so renaming one of these imports also
// renames a global command. Only reload differs from the function behind it. The assignment runs
// once, when the module is first loaded, and replaces any earlier quoteAutoLearner object as a
// whole.
Object.assign(globalThis, {
  quoteAutoLearner: {
    exportLearnedDbJson,
    triggerImportLearnedDbJson,
    importLearnedDbJson,
    openLearningOcrModal,
    openFolder,
    pickFolder,
    toggleWatch,
    scanNow,
    stop,
    handleFileInput,
    computePricingSummaryWithRecent1Yr,
    parseExcelQuoteLocally,
    parseKakaoTalkSubcontractTxt,
    reload: loadPersistedLearnedDb,
    focusHighlight,
    askAiQuote,
  },
});
