/**
 * The learned prices of a workspace and the history of their sources. They stay on the device: the host keeps all of them,
 * a browser the newest.
 */

import { readLocalJson, removeLocal, writeLocal } from '../../core/device/local-storage';
import { hostBridge } from '../../core/host';
import { observable } from '../../core/observable';
import { state } from '../../core/state';
import { workspacesHere } from '../../core/store/local-copy';
import { showToast } from '../../core/toast';
import { finishBeforeLeaving } from '../../core/user/work-under-way';
import { atOnce, inSlices, type Steps } from '../../core/values/slices';
import { casesOf } from '../readers/extraction';
import { isSupplierByName } from '../readers/whose-prices';
import { type Published, published } from './published';
import { caseKeyOf, newOnes, quoteKeyOf, readLearned, wrapCases } from './records';
import { computePricingSummaryWithRecent1Yr, type PricingSummary, summarize } from './summary';
import type { LearnedQuote, LearnHistoryEntry, SubcontractRecord } from './types';

interface Additions {
  history: [string, LearnHistoryEntry][];
  quotes: readonly LearnedQuote[];
  cases: readonly SubcontractRecord[];
}

const MOST_IN_BROWSER = 350;
/** The keys of documents that were taught by hand begin with it. */
export const TAUGHT = 'qlo_';
/** The status of a source that a newer version of the same file has replaced. */
export const REPLACED = 'replaced';

const keysOf = (workspace: string) =>
  ({
    history: `quote_learn_history_v1_${workspace}`,
    lists: `quote_learn_db_v1_${workspace}`,
  }) as const;
const workspaceName = () => String(state.workspaceId ?? '').trim() || 'default';
const emptyDb = () => ({
  /** A hash of the file, or a key of the scanner. */
  history: new Map<string, LearnHistoryEntry>(),
  /** In the order learned, duplicates included. */
  quotes: [] as LearnedQuote[],
  cases: [] as SubcontractRecord[],
  workspace: workspaceName(),
  /** What the host doesn't have yet; nothing when it needs the whole database again. */
  unsaved: [] as Additions[] | undefined,
});
export type LearnedDb = ReturnType<typeof emptyDb> & { summary?: PricingSummary };

let db = emptyDb();
/** Nothing is learned or saved before a load has succeeded: an empty database would replace the full one. */
let isLoaded = false;

/** The folder that the host watches. */
export const learnFolder = observable({ path: '', isWatched: true });

/** A run of the learner keeps to the one it began with, even when another workspace is entered. */
export const learnedDb = (): LearnedDb => db;

/** "하청단가표.xlsx", which earlier versions learned as a quote of the firm's own. */
const isSuppliers = ({ source_type, file_name }: LearnedQuote) =>
  ['excel', 'csv'].includes(source_type) && isSupplierByName(file_name) === true;

/** The last learned come first, so that of equal ones, and of two prices of one day, the last holds. */
function* readyToPublish(source: LearnedDb): Steps<Published> {
  const learned = newOnes(source.quotes.toReversed(), quoteKeyOf);
  yield;
  const quotes = learned.filter((quote) => !isSuppliers(quote));
  const costs = learned
    .filter(isSuppliers)
    .flatMap((quote) => casesOf(quote, quote.items, quote.source_hash));
  yield;
  const cases = newOnes([...source.cases.toReversed(), ...costs], caseKeyOf);
  yield;
  return { quotes, summary: yield* summarize(quotes), cases };
}

/** Publications by the order in which they began: none takes the place of a later one. */
let [begun, shown] = [0, 0];

function publish(source: LearnedDb, news: Published, turn: number): void {
  if (turn < shown) return;
  shown = turn;
  source.summary = news.summary;
  published.set(news);
}

export function rebuildMergedGlobalsAndRefreshUI(): void {
  publish(db, atOnce(readyToPublish(db)), ++begun);
}

/** The same while files are learned, when the page has to stay quick. */
export async function publishInSlices(): Promise<void> {
  const [source, turn] = [db, ++begun];
  publish(source, await inSlices(readyToPublish(source)), turn);
}

export function addTo(
  target: LearnedDb,
  { history = [], quotes = [], cases = [] }: Partial<Additions>,
): void {
  for (const quote of quotes) target.quotes.push(quote);
  for (const record of cases) target.cases.push(record);
  for (const [key, entry] of history) target.history.set(key, entry);
  target.unsaved?.push({ history, quotes, cases });
}

/** The document's new prices take the place of those that were saved for it before. */
export function replaceIn(target: LearnedDb, hash: string, additions: Partial<Additions>): void {
  const isOther = ({ source_hash }: { source_hash?: string }) => source_hash !== hash;
  target.quotes = target.quotes.filter(isOther);
  target.cases = target.cases.filter(isOther);
  addTo(target, additions);
  target.unsaved = undefined;
}

/** The database becomes exactly this. */
export function putLearned({ history, quotes, cases }: Additions): void {
  Object.assign(db, { history: new Map(history), quotes, cases, unsaved: undefined });
  // A browser adds what it has stored to what it saves.
  const keys = keysOf(db.workspace);
  removeLocal(keys.lists);
  removeLocal(keys.history);
}

/** Adds what the database lacks. An entry of the history that is there already stays. */
export function mergeInto(target: LearnedDb, { history, quotes, cases }: Additions) {
  // What was taught by hand may have been corrected since: its earlier prices must not come back.
  const taught = new Set([...target.quotes, ...target.cases].map(({ source_hash }) => source_hash));
  const isNews = ({ source_hash = '' }: { source_hash?: string }) =>
    target.history.get(source_hash)?.status !== REPLACED &&
    (!source_hash.startsWith(TAUGHT) || !taught.has(source_hash));
  const added = {
    quotes: newOnes(quotes.filter(isNews), quoteKeyOf, target.quotes),
    cases: newOnes(cases.filter(isNews), caseKeyOf, target.cases),
    history: history.filter(([key]) => !target.history.has(key)),
  };
  addTo(target, added);
  return { addedQ: added.quotes.length, addedS: added.cases.length, addedH: added.history.length };
}

function readBrowserDb(workspace: string) {
  const keys = keysOf(workspace);
  return readLearned({ ...Object(readLocalJson(keys.lists)), history: readLocalJson(keys.history) });
}

function saveInBrowser(target: LearnedDb): string {
  // Another tab may have learned something meanwhile.
  mergeInto(target, readBrowserDb(target.workspace));
  target.unsaved = [];
  const keys = keysOf(target.workspace);
  const lists = {
    quotesMaster: target.quotes.slice(-MOST_IN_BROWSER),
    subcontract: target.cases.slice(-MOST_IN_BROWSER),
  };
  // The history comes last: a source counts as learned only when its prices are safe.
  const isSaved =
    writeLocal(keys.lists, JSON.stringify(lists)) &&
    writeLocal(keys.history, JSON.stringify(Object.fromEntries(target.history)));
  return isSaved ? '' : '브라우저 저장 공간이 가득 찼습니다.';
}

const hostForm = ({ history, quotes, cases }: Additions, { workspace, quotes: all, summary }: LearnedDb) => ({
  workspaceId: workspace,
  history: Object.fromEntries(history),
  quotesMaster: [...quotes],
  pricingSummary: { ...(summary ?? computePricingSummaryWithRecent1Yr(all)) },
  subcontract: wrapCases(cases),
});

/** While files are learned, only what is new goes to the host: the whole database would stop the page each time. */
async function saveOnHost(target: LearnedDb): Promise<string> {
  const host = hostBridge()!;
  const { unsaved } = target;
  target.unsaved = [];
  try {
    if (unsaved && host.addToQuoteLearnDb) {
      const additions = {
        history: unsaved.flatMap(({ history }) => history),
        quotes: unsaved.flatMap(({ quotes }) => quotes),
        cases: unsaved.flatMap(({ cases }) => cases),
      };
      const { ok } = await host.addToQuoteLearnDb(hostForm(additions, target));
      if (ok) return '';
    }
    const whole = { ...target, history: [...target.history] };
    const outcome = await host.saveQuoteLearnDb!(hostForm(whole, target));
    if (outcome.ok) return '';
    target.unsaved = undefined;
    return outcome.error || '저장 실패';
  } catch (error) {
    target.unsaved = undefined;
    return (error as Error).message;
  }
}

/** Returns what went wrong, or an empty text. */
const save = async (target: LearnedDb) =>
  hostBridge()?.saveQuoteLearnDb ? saveOnHost(target) : saveInBrowser(target);

export const NOT_STORED = '이 기기에 저장하지 못해, 다시 저장될 때까지는 프로그램을 끄면 사라집니다.';
let isWarned = false;
let lastSave = Promise.resolve(true);
const waiting = new Map<LearnedDb, Promise<boolean>>();

/**
 * One save after the other, each with all that is known when it begins. A failed one, which gives false, is made up for
 * by the next.
 */
export function persistLearnedDb(target: LearnedDb = db): Promise<boolean> {
  const planned = waiting.get(target);
  if (planned) return planned;
  lastSave = lastSave.then(async () => {
    waiting.delete(target);
    const problem = await save(target);
    if (problem && !isWarned)
      showToast(
        `⚠️ 학습한 단가를 저장하지 못했습니다: ${problem} 프로그램을 끄기 전까지는 그대로 쓸 수 있고, 다음 저장 때 다시 시도합니다.`,
        'error',
      );
    isWarned = Boolean(problem);
    return !problem;
  });
  waiting.set(target, lastSave);
  return lastSave;
}

/** After a damaged file, which the host sets aside, all the prices in it are gone: their sources are learned again. */
function forgetLostSources({ history, quotes, cases }: LearnedDb): boolean {
  const ofCosts = new Set(cases.map(({ source_hash }) => source_hash));
  const lost = [...history].filter(
    ([key, { status, fileType }]) =>
      status === 'learned' && !(fileType === 'kakao_txt' ? cases : quotes).length && !ofCosts.has(key),
  );
  for (const [key] of lost) history.delete(key);
  return lost.length > 0;
}

/** Read again, the stored database may lack what a run is just adding, so it only adds what it has more. */
function adopt({ history, ...lists }: Additions): void {
  if (isLoaded && db.workspace === workspaceName()) {
    const unsaved = db.unsaved && [...db.unsaved];
    mergeInto(db, { history, ...lists });
    db.unsaved = unsaved;
    return;
  }
  db = { ...emptyDb(), history: new Map(history), quotes: [...lists.quotes], cases: [...lists.cases] };
  isLoaded = true;
}

async function loadFromHost(): Promise<void> {
  const host = hostBridge()!;
  const workspaceId = workspaceName();
  const [config, stored] = await Promise.all([
    host.getQuoteLearnConfig?.(),
    host.loadQuoteLearnDb!({ workspaceId, others: workspacesHere() }),
  ]);
  // Another one was entered meanwhile.
  if (workspaceId !== workspaceName()) return loadFromHost();
  if (config?.ok)
    learnFolder.set({ path: config.folderPath || '', isWatched: config.watchEnabled !== false });
  if (!stored.ok) throw new Error(stored.error);
  adopt(readLearned({ ...stored }));
  if (!forgetLostSources(db)) return;
  db.unsaved = undefined;
  void persistLearnedDb();
}

let loading: Promise<void> | undefined;

/** Reads the database again; what isn't saved yet is saved first. */
export function loadPersistedLearnedDb(): Promise<void> {
  loading ??= (async () => {
    try {
      await lastSave;
      if (hostBridge()?.loadQuoteLearnDb) await loadFromHost();
      else adopt(readBrowserDb(workspaceName()));
    } catch (error) {
      console.warn('[QuoteLearn] load err:', error);
    }
    loading = undefined;
    rebuildMergedGlobalsAndRefreshUI();
  })();
  return loading;
}

/** Before anything is learned or restored: whether there is a database to add to. */
export async function isReadyToLearn(isSilent = false): Promise<boolean> {
  if (!isLoaded) await finishBeforeLeaving(loadPersistedLearnedDb());
  if (!isLoaded && !isSilent)
    showToast(
      '⚠️ 저장된 학습 DB를 읽지 못해 학습을 시작하지 않았습니다. 잠시 후 다시 시도해 주세요.',
      'error',
    );
  return isLoaded;
}

/** What one firm takes is no other's business, nor learned from its folder. */
export function followWorkspace(): void {
  db = emptyDb();
  isLoaded = false;
  learnFolder.set({ path: '', isWatched: true });
  rebuildMergedGlobalsAndRefreshUI();
  void loadPersistedLearnedDb();
}
