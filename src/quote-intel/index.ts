/*
 * Ties the quote learner into the program as one feature: its panels for the regions of the quote
 * centre, its layers, and the work to be done at the start. Loading the memory is put off by a
 * timer, while the folder and the change of workspace are followed from the start. The bare import
 * of the learner is there for its side effect, which sets up the global commands.
 */
import { quoteKnowledge } from '../ai-secretary/model/prices';
import { workspaceEntered } from '../core/app-events';
import type { Feature } from '../shell/feature';
import { closeModal } from '../ui';
import { buildTekvoQuoteAiContext } from './assistant-context';
import { backUpLearnedPrices } from './database/backup';
import { followWorkspace, isReadyToLearn } from './database/store';
import { offerPastItems } from './guides/autocomplete';
import { MissingCosts } from './guides/missing-costs';
import { PriceGuide } from './guides/price-guide';
import { SimilarQuotes } from './guides/similar-quotes';
import { followFolder } from './learning/folder';
import { LearnBar, LearnButton, LearnStatus } from './learning/learn-bar';
import { linesLeftOut } from './learning/left-out';
import { requestStop } from './learning/queue';
import './learner';
import { prepareHistoricalQuotes } from './memory/quotes';
import { followRenamedClients } from './memory/renames';
import { LearningScanner } from './scanner/modal';
import { SCANNER_MODAL } from './scanner/state';

/** The calendar is drawn first: the database of a large firm takes a moment. */
const LOAD_AFTER_MS = 550;

/**
 * The order matters: the past quotes are prepared only after the wait for the store has ended.
 */
async function prepareMemory(): Promise<void> {
  await isReadyToLearn(true);
  await prepareHistoricalQuotes();
}

export const quoteIntelligence: Feature = {
  name: 'quote-intel',
  layers: [LearningScanner, LearnStatus],
  moneyModals: [SCANNER_MODAL],
  menuPills: { quote: () => 'AI학습' },
  regions: {
    'quote-centre': LearnBar,
    'quote-centre-header': LearnButton,
    'quote-item': PriceGuide,
    'quote-items': MissingCosts,
    'quote-help': SimilarQuotes,
  },
  wrap() {
    offerPastItems();
    backUpLearnedPrices();
    followRenamedClients();
    quoteKnowledge.fill(buildTekvoQuoteAiContext);
  },
  start: [
    followFolder,
    () => void setTimeout(prepareMemory, LOAD_AFTER_MS),
    () =>
      workspaceEntered.on(() => {
        // What belongs to the workspace being left is ended first: the queue is asked to stop, the
        // lines left out are emptied and the scanner is closed. Only then does the store turn to
        // the workspace entered.
        requestStop();
        linesLeftOut.set([]);
        closeModal(SCANNER_MODAL);
        followWorkspace();
      }),
  ],
};
