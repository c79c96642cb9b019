/**
 * What a firm has chosen for its work, on all its devices: kinds of work, quick buttons, fixed prices. One row of the memo
 * table carries the lists, and each device has a copy in localStorage. A device that has a list of its own keeps that, and
 * doesn't change the firm's; nor does one whose user hasn't proven the finance right.
 */
import { cloudReloaded, rowsChanged, userChanged } from '../app-events';
import {
  firmListChanged,
  firmListsRestored,
  readFirmList,
  readOwnFirmList,
  unionOfLists,
  writeFirmList,
} from '../device/firm-lists';
import { readLocalJson, writeLocal } from '../device/local-storage';
import { type FirmListName, isCollection, SHARED_LISTS, type StoredKey } from '../device/stored';
import { emitter } from '../emitter';
import { state } from '../state';
import { sameValue } from '../sync/merge/values';
import { hasProvenFinance } from '../sync/transfer/owner';
import { findRow } from './rows';
import { sharedRecord } from './settings-row';

type Lists = Partial<Record<FirmListName, unknown>>;

/** Whether a list is now this device's own, or the firm's again. */
export const listOwnerChanged = emitter();

const SCOPE = 'firm_lists';
const lists = sharedRecord<Lists>({ scope: SCOPE, title: '__FIRM_LISTS__', color: '#bbf7d0' });
export const firmLists = lists.read;

/** The firm whose rows have all been read since the start: what it lacks, it hasn't chosen yet. */
let completeFirm = '';

const ownKey = (): StoredKey => `zodaz_own_lists_${state.workspaceId}`;
/** True for this device's own list, false for the firm's. Neither until the firm's is known here. */
const ownership = () => readLocalJson<Partial<Record<FirmListName, boolean>>>(ownKey()) ?? {};
export const isOwnList = (name: FirmListName) => ownership()[name] === true;

function setOwn(name: FirmListName, isOwn: boolean): void {
  if (ownership()[name] === isOwn) return;
  writeLocal(ownKey(), JSON.stringify({ ...ownership(), [name]: isOwn }));
  listOwnerChanged.emit();
}

function giveToFirm(name: FirmListName, list: unknown): void {
  if (sameValue(firmLists()[name], list)) return;
  void lists.save({ ...firmLists(), [name]: list });
}

/** Takes what the firm has chosen, and gives it what was chosen here before it had any. */
function bringInStep(): void {
  for (const name of SHARED_LISTS) {
    const isOwn = ownership()[name];
    if (isOwn) continue;
    const firms = firmLists()[name];
    const here = readOwnFirmList(name);
    if (firms === undefined) {
      if (here === undefined || completeFirm !== state.workspaceId || !hasProvenFinance()) continue;
      giveToFirm(name, here);
      setOwn(name, false);
    } else if (here === undefined || isOwn === false || sameValue(here, firms)) takeFromFirm(name);
    else if (!isCollection(name)) setOwn(name, true);
    else if (hasProvenFinance()) {
      setOwn(name, false);
      writeFirmList(name, unionOfLists(name, here, firms));
    }
  }
}

function takeFromFirm(name: FirmListName): void {
  const list = firmLists()[name];
  if (!sameValue(readOwnFirmList(name), list)) {
    if (!writeFirmList(name, list)) return;
    firmListsRestored.emit();
  }
  setOwn(name, false);
}

export const keepOwnList = (name: FirmListName) => setOwn(name, true);

/** The firm's list here too, in place of this device's own. */
export const followFirmList = takeFromFirm;

/** This device's own list for the whole firm. */
export function makeFirmList(name: FirmListName, list: unknown): void {
  giveToFirm(name, list);
  takeFromFirm(name);
}

export function shareFirmLists(): void {
  cloudReloaded.on(() => {
    completeFirm = state.workspaceId;
    bringInStep();
  });
  userChanged.on(bringInStep);
  rowsChanged.on(({ table, ids, source }) => {
    if (table !== 'cal_memos' || source !== 'remote') return;
    if (!ids || ids.some((id) => findRow('cal_memos', id)?.scope === SCOPE)) bringInStep();
  });
  firmListChanged.on((name) => {
    const isOwn = ownership()[name];
    const list = readFirmList(name);
    if (!SHARED_LISTS.includes(name) || isOwn || sameValue(list, firmLists()[name])) return;
    if (isOwn === undefined) bringInStep();
    else if (hasProvenFinance()) giveToFirm(name, list);
    else setOwn(name, true);
  });
}
