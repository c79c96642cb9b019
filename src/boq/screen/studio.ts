/** What the studio shows, and the one way to change it: change a record, save it, compute and draw anew. */

import { readLocal, writeLocal } from '../../core/device/local-storage';
import { pickedToast } from '../../core/values/picked-toast';
import { type BoqCostResult, computeProject, pricesIn } from '../model/engine';
import { writtenIn } from '../model/projects';
import { takePricesFor } from '../model/saved-prices';
import {
  followWorkspace,
  loadActiveProject,
  loadMasterDb,
  loadPpsCache,
  loadSavedProjects,
  newProject,
  openedWorkspace,
  saveActiveProject,
  saveMasterDb,
  writeSavedProjects,
} from '../model/storage';
import type { BoqItem, BoqMasterDb, BoqProject, BoqUnitCost, PpsPriceItem, Priced } from '../model/types';
import { toast } from '../page';
import { OPERATIONS, SEARCH_FIELDS } from '../prices/client';
import { loadServiceKey } from '../prices/service-key';

export type TabKey = 'boq' | 'ilwi' | 'danga' | 'pps' | 'summary' | 'cost' | 'io';

/** What one click has removed. The same window offers to put it back. */
interface Removal {
  name: string;
  /** Where it was removed, and is offered. */
  tab: TabKey;
  /** The record that lost it; once another has been read in its place, it can't be put back. */
  from?: BoqProject | BoqMasterDb;
  putBack: () => unknown;
}

const START = {
  activeTab: 'boq' as TabKey,
  /** What stood in it when it came from the vault or a workbook; empty for one that is being written. */
  openedAs: '',
  selectedSecIdx: 0,
  selectedUcId: '',
  /** Shows the analysis as the open bill was saved with it, not the firm's present one. */
  isSavedUcShown: false,
  ilwiFilter: '',
  dangaFilter: '',
  ppsResults: [] as PpsPriceItem[],
  ppsSearch: { operation: OPERATIONS[0]!.value, fieldMode: SEARCH_FIELDS[0]!.value, query: '' },
  ppsStatus: '',
  removals: [] as readonly Removal[],
};

interface Records {
  masterDb: BoqMasterDb;
  activeProject: BoqProject;
  savedProjects: readonly BoqProject[];
  computed: BoqCostResult;
  ppsCachedItems: PpsPriceItem[];
}

/** Survives closing the window; the records in it are read again at each opening. */
export const studio = { ...START } as typeof START & Records;

let draw: () => void = () => {};
export function drawWith(drawWindow: () => void): void {
  draw = drawWindow;
}

export function renderStudioBody(): void {
  studio.computed = computeProject(studio.masterDb, studio.activeProject);
  if (studio.selectedSecIdx >= studio.activeProject.sections.length) studio.selectedSecIdx = 0;
  draw();
}

const UI_THEME = 'zodaz_boq_ui_theme_v1';

/** The studio's own brightness, whatever theme the page has. */
export const getStudioUiTheme = () => (readLocal(UI_THEME) === 'dark' ? 'dark' : 'light');

export function setStudioUiTheme(mode: string): void {
  writeLocal(UI_THEME, mode === 'dark' ? 'dark' : 'light');
  renderStudioBody();
}

/** Rejects when the records can't be read now: new ones would take their place. */
export async function reloadRecords(): Promise<void> {
  const before = openedWorkspace;
  followWorkspace();
  const workspace = openedWorkspace;
  const [masterDb, activeProject, savedProjects] = await Promise.all([
    loadMasterDb(),
    loadActiveProject(),
    loadSavedProjects(),
  ]);
  if (workspace !== openedWorkspace) return;
  // What one firm has looked up is none of the next one's business.
  if (workspace !== before) Object.assign(studio, START);
  Object.assign(studio, { masterDb, activeProject, savedProjects, ppsCachedItems: loadPpsCache() });
  void loadServiceKey().then(renderStudioBody);
}

/** Another window may have changed the vault since it was read. Answers what went wrong, or an empty text. */
export async function changeVault(
  change: (projects: readonly BoqProject[]) => readonly BoqProject[],
): Promise<string> {
  const changed = change(await loadSavedProjects());
  const problem = await writeSavedProjects(changed);
  if (!problem) studio.savedProjects = changed;
  renderStudioBody();
  return problem;
}

export function changeProject(change: (project: BoqProject) => void): void {
  change(studio.activeProject);
  void saveActiveProject(studio.activeProject);
  renderStudioBody();
}

export function changeMasterDb(change: (db: BoqMasterDb) => void): void {
  change(studio.masterDb);
  void saveMasterDb(studio.masterDb);
  renderStudioBody();
}

export function noteRemoval(removal: Omit<Removal, 'tab'>): void {
  studio.removals = [...studio.removals, { ...removal, tab: studio.activeTab }];
  renderStudioBody();
}

/** The latest in the open tab. */
export const lastRemoval = () =>
  studio.removals.findLast(
    ({ tab, from }) =>
      tab === studio.activeTab && (!from || from === studio.activeProject || from === studio.masterDb),
  );

/** Removes a row of the bill or of an analysis. `change` makes a change to the record that holds the list. */
export function removeRow<Row extends { name: string }>(
  list: Row[],
  row: Row,
  from: BoqProject | BoqMasterDb,
  change: (edit: () => void) => void,
): void {
  const at = list.indexOf(row);
  if (at < 0) return;
  change(() => void list.splice(at, 1));
  noteRemoval({ name: row.name, from, putBack: () => change(() => void list.splice(at, 0, row)) });
}

/** A reopened bill has analyses of its own. */
export const recordOf = (unitCost: BoqUnitCost) =>
  studio.activeProject.prices?.unitCosts.includes(unitCost) ? studio.activeProject : studio.masterDb;

/** From now on the analysis costs what its components add up to. */
export function changeUnitCost(unitCost: BoqUnitCost, change: () => void): void {
  const isOfBill = recordOf(unitCost) === studio.activeProject;
  (isOfBill ? changeProject : changeMasterDb)(() => {
    change();
    unitCost._dirty = true;
  });
}

export function showTab(tab: TabKey): void {
  studio.activeTab = tab;
  studio.ppsStatus = '';
  renderStudioBody();
}

/** The project that was open stays only in the vault, if the user has put it there. */
export function openProject(project: BoqProject, tab: TabKey = studio.activeTab): void {
  studio.activeProject = project;
  studio.openedAs = writtenIn(project);
  studio.selectedSecIdx = 0;
  studio.activeTab = tab;
  changeProject(() => {});
}

export const openBlankProject = (title = '', tab?: TabKey) => openProject(newProject(title), tab);

const selectedSection = () =>
  studio.activeProject.sections[studio.selectedSecIdx] ?? studio.activeProject.sections[0];

const sayAdded = pickedToast(toast, (count) => `✅ 품목 ${count}건이 내역서에 추가되었습니다!`);

/** Appends a row to the section that is open in the bill. */
export function addItem(item: BoqItem, message?: (section: string) => string): void {
  const section = selectedSection();
  if (!section) return;
  changeProject((project) => {
    section.items.push(item);
    takePricesFor(studio.masterDb, project, item);
  });
  if (message) sayAdded(message(section.name));
}

/** A bill row from something that has a price; it follows what it is linked to. */
export const itemFrom = (source: Priced, link: Partial<BoqItem> = {}): BoqItem => ({
  name: source.name,
  spec: source.spec,
  unit: source.unit || '식',
  qty: 1,
  ...pricesIn(source, Math.round),
  refUcId: '',
  refMatId: '',
  manualOverride: false,
  ...link,
});
