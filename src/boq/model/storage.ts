/**
 * The studio's records, a set for each workspace. The page keeps them where a power cut can't reach them; each
 * is written whole at every change.
 */
import { readLocal, readLocalList, workspaceKey, writeLocal } from '../../core/device/local-storage';
import { page, toast } from '../page';
import type { BoqCostResult } from './engine';
import { clone, createBlankProject } from './projects';
import type { BoqMasterDb, BoqProject, PpsPriceItem } from './types';

export const LS_MASTER_KEY = 'zodaz_boq_master_db_v1';
const LS_PROJECTS_KEY = 'zodaz_boq_projects_v1';
export const LS_ACTIVE_KEY = 'zodaz_boq_active_project_v1';
const LS_PPS_CACHE_KEY = 'zodaz_pps_cached_items_v1';
const BLANK_MIGRATED = 'zodaz_boq_blank_migrated_v1';

const MOST_PROJECTS = 40;
const MOST_PPS_ITEMS = 400;
const SAMPLE_ID = 'zodaz_proj_sample';

/** Whose records are open. They stay this firm's own when the page enters another workspace meanwhile. */
export let openedWorkspace = '';

export function followWorkspace(): void {
  openedWorkspace = page.state?.workspaceId ?? '';
}

const otherWindows =
  typeof BroadcastChannel === 'function' ? new BroadcastChannel('zodaz_boq_records') : undefined;
// In Node an open channel would keep the process alive.
(otherWindows as { unref?: () => void } | undefined)?.unref?.();

/** Another window of the browser writes whole records, too: written from those of before, its work would be lost. */
export function onOtherWindowsWrite(reload: () => unknown): void {
  otherWindows?.addEventListener('message', ({ data }) => void (data === openedWorkspace && reload()));
}

/** What went wrong, or an empty text once the record is on the disk. */
async function write(name: string, record: unknown): Promise<string> {
  const workspace = openedWorkspace;
  try {
    await page.saveWorkRecord!(workspace, name, record);
    otherWindows?.postMessage(workspace);
    return '';
  } catch (error) {
    return (error as Error).message;
  }
}

let isWarned = false;

/** Nobody waits for the save of an edit: a failure is told once, until saving works again. */
async function writeEdit(name: string, record: unknown): Promise<void> {
  const problem = await write(name, record);
  if (problem && !isWarned) toast(`⚠️ 내역서의 변경 내용을 저장하지 못했습니다. ${problem}`, 'error');
  isWarned = problem !== '';
}

/** A record of another form is laid aside: one broken field must not cost a firm its prices. */
async function read<T>(name: string, isValid: (value: Partial<T>) => boolean): Promise<T | undefined> {
  const value = await page.readWorkRecord!(openedWorkspace, name);
  if (value === undefined || value === null) return undefined;
  if (isValid(value)) return value as T;
  await page.saveWorkRecord!(openedWorkspace, `${name}_damaged_${Date.now()}`, value);
  return undefined;
}

export const saveMasterDb = (db: BoqMasterDb) => writeEdit(LS_MASTER_KEY, db);
export const saveLearnedPrices = (db: BoqMasterDb) => write(LS_MASTER_KEY, db);

/** The stored database as it is, or a new one from the seed, which never adds anything to a stored one. */
export async function loadMasterDb(): Promise<BoqMasterDb> {
  const stored = await read<BoqMasterDb>(
    LS_MASTER_KEY,
    ({ materials, unitCosts }) => Array.isArray(materials) && Array.isArray(unitCosts),
  );
  if (stored) {
    for (const unitCost of stored.unitCosts) unitCost.components ??= [];
    return stored;
  }
  const seed = page.__ZODAZ_SEED_DB__;
  const db = {
    materials: clone(seed?.materials ?? []),
    unitCosts: clone(seed?.unitCosts ?? []),
    sources: [seed?.meta?.sourceFile || '어린이집 리모델링(기본 탑재)'],
  };
  void saveMasterDb(db);
  return db;
}

export const newProject = (title = '') => createBlankProject(title, page.getQuoteSupplierConfig?.());

function withRows(project: BoqProject): BoqProject {
  for (const section of project.sections) section.items ??= [];
  return project;
}

const hasSections = (project: Partial<BoqProject> | null) => Array.isArray(project?.sections);

export const saveActiveProject = (project: BoqProject) => writeEdit(LS_ACTIVE_KEY, project);

/** An earlier version, which kept its records in localStorage, opened the sample by itself. */
function isOldSample({ id }: BoqProject): boolean {
  const isUnseen = readLocal(BLANK_MIGRATED) === null;
  const isFromEarlier = readLocal(workspaceKey(LS_ACTIVE_KEY, openedWorkspace)) !== null;
  return id === SAMPLE_ID && isUnseen && isFromEarlier;
}

export async function loadActiveProject(): Promise<BoqProject> {
  const stored = await read<BoqProject>(LS_ACTIVE_KEY, hasSections);
  const isKept = stored && !isOldSample(stored);
  writeLocal(BLANK_MIGRATED, '1');
  if (isKept) {
    // Restored samples used to share one id, and each that was saved replaced the one before it.
    if (stored.id === SAMPLE_ID && !stored.savedAt) stored.id = newProject().id;
    return withRows(stored);
  }
  const blank = newProject();
  void saveActiveProject(blank);
  return blank;
}

export const loadSavedProjects = async (): Promise<BoqProject[]> =>
  ((await read<BoqProject[]>(LS_PROJECTS_KEY, Array.isArray)) ?? []).filter(hasSections).map(withRows);

/** Answers what went wrong, or an empty text. */
export const writeSavedProjects = (projects: readonly BoqProject[]) => write(LS_PROJECTS_KEY, projects);

/** The project that a full vault gives up for this one. */
export function displacedBy({ id }: BoqProject, projects: readonly BoqProject[]): BoqProject | undefined {
  const isFull = projects.length >= MOST_PROJECTS && !projects.some((each) => each.id === id);
  return isFull ? projects.at(-1) : undefined;
}

/** The vault with a copy of the project: in the place of its earlier one, or in front. */
export function withProject(
  projects: readonly BoqProject[],
  project: BoqProject,
  computed: BoqCostResult | undefined,
): BoqProject[] {
  const copy: BoqProject = {
    ...clone(project),
    savedAt: new Date().toISOString(),
    computedSummary: {
      directTotal: computed?.directTotal ?? 0,
      contractPrice: computed?.contractPrice ?? 0,
      grandTotal: computed?.grandTotal ?? 0,
    },
  };
  const at = projects.findIndex(({ id }) => id === copy.id);
  if (at >= 0) return projects.with(at, copy);
  const displaced = displacedBy(project, projects);
  return [copy, ...projects.filter((each) => each !== displaced)];
}

const ppsCacheKey = () => workspaceKey(LS_PPS_CACHE_KEY, openedWorkspace);

/** Looked up again at any time, so the browser's own storage will do. */
export const loadPpsCache = () => readLocalList<PpsPriceItem>(ppsCacheKey());
export const savePpsCache = (items: PpsPriceItem[]) =>
  writeLocal(ppsCacheKey(), JSON.stringify(items.slice(0, MOST_PPS_ITEMS)));
