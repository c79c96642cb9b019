/** The studio's records in localStorage, a set for each workspace. Each is written whole at every change. */
import { readLocal, removeLocal, workspaceKey, writeLocal } from '../../core/device/local-storage';
import { page, toast } from '../page';
import type { BoqCostResult } from './engine';
import { clone, createBlankProject } from './projects';
import type { BoqMasterDb, BoqProject, PpsPriceItem } from './types';

export const LS_MASTER_KEY = 'zodaz_boq_master_db_v1';
export const LS_PROJECTS_KEY = 'zodaz_boq_projects_v1';
export const LS_ACTIVE_KEY = 'zodaz_boq_active_project_v1';
export const LS_PPS_CACHE_KEY = 'zodaz_pps_cached_items_v1';
const BLANK_MIGRATED = 'zodaz_boq_blank_migrated_v1';

const MOST_PROJECTS = 40;
const MOST_PPS_ITEMS = 400;
export const SAMPLE_ID = 'zodaz_proj_sample';

/** Whose records are open. They stay this firm's own when the page enters another workspace meanwhile. */
export let openedWorkspace = '';

export function followWorkspace(): void {
  openedWorkspace = page.state?.workspaceId ?? '';
}

const keyOf = (name: string) => workspaceKey(name, openedWorkspace);

let isWarned = false;

/** False when the device refuses. That is said once, until saving works again. */
function write(name: string, record: unknown): boolean {
  const isWritten = writeLocal(keyOf(name), JSON.stringify(record));
  if (!isWritten && !isWarned) {
    toast(
      '⚠️ 이 기기의 저장 공간이 부족해 내역서를 저장하지 못했습니다. 보관함의 오래된 내역서를 삭제해 주세요.',
      'warn',
    );
  }
  isWarned = !isWritten;
  return isWritten;
}

/** A damaged record is laid aside under a name of its own: one broken field must not cost a firm its prices. */
function keepAside(key: string, text: string): void {
  const aside = `${key}_damaged_${Date.now()}`;
  const isCopied = writeLocal(aside, text);
  removeLocal(key);
  // A full storage has no room for both.
  if (!isCopied) writeLocal(aside, text);
}

function read<T>(name: string, isValid: (value: Partial<T>) => boolean): T | undefined {
  const key = keyOf(name);
  const text = readLocal(key);
  if (!text) return undefined;
  try {
    const value = JSON.parse(text);
    if (value && isValid(value)) return value;
  } catch {
    // Treated like a record of the wrong form.
  }
  keepAside(key, text);
  return undefined;
}

export const saveMasterDb = (db: BoqMasterDb) => write(LS_MASTER_KEY, db);

/** The stored database as it is, or a new one from the seed, which never adds anything to a stored one. */
export function loadMasterDb(): BoqMasterDb {
  const stored = read<BoqMasterDb>(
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
  saveMasterDb(db);
  return db;
}

export const newProject = (title = '') => createBlankProject(title, page.getQuoteSupplierConfig?.());

function withRows(project: BoqProject): BoqProject {
  for (const section of project.sections) section.items ??= [];
  return project;
}

export const saveActiveProject = (project: BoqProject) => write(LS_ACTIVE_KEY, project);

export function loadActiveProject(): BoqProject {
  const stored = read<BoqProject>(LS_ACTIVE_KEY, ({ sections }) => Array.isArray(sections));
  // An earlier version opened the sample by itself; a sample that the user has opened since stays.
  const isOldSample = stored?.id === SAMPLE_ID && readLocal(BLANK_MIGRATED) === null;
  const isNoted = writeLocal(BLANK_MIGRATED, '1');
  if (stored && !(isOldSample && isNoted)) return withRows(stored);
  const blank = newProject();
  saveActiveProject(blank);
  return blank;
}

export const loadSavedProjects = () =>
  (read<BoqProject[]>(LS_PROJECTS_KEY, Array.isArray) ?? []).map(withRows);

/** False when the device refuses, which the caller tells. */
export const writeSavedProjects = (projects: BoqProject[]) =>
  writeLocal(keyOf(LS_PROJECTS_KEY), JSON.stringify(projects.slice(0, MOST_PROJECTS)));

/** The project that a full vault gives up for this one. */
export function displacedBy({ id }: BoqProject): BoqProject | undefined {
  const projects = loadSavedProjects();
  return projects.some((each) => each.id === id) ? undefined : projects[MOST_PROJECTS - 1];
}

/** Replaces the project's copy in its place, or puts a new one in front. */
export function saveProjectToVault(project: BoqProject, computed: BoqCostResult | undefined): boolean {
  const copy: BoqProject = {
    ...clone(project),
    savedAt: new Date().toISOString(),
    computedSummary: {
      directTotal: computed?.directTotal ?? 0,
      contractPrice: computed?.contractPrice ?? 0,
      grandTotal: computed?.grandTotal ?? 0,
    },
  };
  const projects = loadSavedProjects();
  const at = projects.findIndex(({ id }) => id === copy.id);
  return writeSavedProjects(at < 0 ? [copy, ...projects] : projects.with(at, copy));
}

export const loadPpsCache = () => read<PpsPriceItem[]>(LS_PPS_CACHE_KEY, Array.isArray) ?? [];
export const savePpsCache = (items: PpsPriceItem[]) =>
  write(LS_PPS_CACHE_KEY, items.slice(0, MOST_PPS_ITEMS));
