/**
 * What somebody has open and half-typed in this window is theirs. It is put away when another user or firm takes the
 * window over, and is there again when they come back.
 */
import { presentNames, tellRenamesSince, watchRenames } from '../books/party/rename';
import { userChanged } from '../core/app-events';
import { hasOwnWindow, hostBridge } from '../core/host';
import { state } from '../core/state';
import { currentSession } from '../core/store';
import {
  bringStoredBack,
  emptyDesk,
  holdsSomethingOfUse,
  holdsWork,
  isWrittenIn,
  keepAcrossClosing,
  keepDesk,
  readStored,
  type StoredValues,
  storableDesk,
  unsavedWork,
} from '../core/user/desk';
import { announceRights, hasFinancePermission } from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { cancelDialogs, closeModal, isModalOpen, openModals, showModal } from '../ui';
import { drawNow } from '../ui/dom/draw-now';
import { isLoggedOut } from './device-user';
import {
  findStoredDesk,
  forgetStoredDesk,
  forgetStoredDesks,
  returnStoredDesk,
  storeDesk,
  takeStoredDesk,
} from './stored-desks';

/** It belongs to a script of its own, which the page's list of modals doesn't know. */
const closeBillStudio = () => closeModal('zodaz-boq-modal');

/** Its prices are the firm's, and follow the finance right. */
export function guardBillStudio(): void {
  userChanged.on(() => void (hasFinancePermission() || closeBillStudio()));
}

/**
 * The windows with money close when it is locked, or when the right is withdrawn. What was typed there is the user's, who
 * finds it as it was once he sees money again. To be called before the windows' own features begin to listen.
 */
export function returnToMoney(): void {
  let hadMoney = false;
  let closed: { owner: string; windows: readonly string[]; bringBack: () => void } | undefined;
  userChanged.on(() => {
    const hasMoney = hasFinancePermission();
    const owner = presentOwner();
    if (hadMoney && !hasMoney) {
      const [typed, whenClosed] = [typedWindows(), keepAcrossClosing()];
      queueMicrotask(() => {
        closed = { owner, windows: typed.filter((id) => !isModalOpen(id)), bringBack: whenClosed() };
      });
    } else if (!hadMoney && hasMoney) {
      if (closed?.owner === owner && closed.windows.length) {
        closed.bringBack();
        for (const id of closed.windows) showModal(id);
      }
      closed = undefined;
    }
    hadMoney = hasMoney;
  });
}

interface StoredDesk {
  /** The windows with something typed in them. */
  windows: readonly string[];
  values: StoredValues;
  partyNames: ReadonlyMap<string, string>;
}
interface Desk extends Pick<StoredDesk, 'windows'> {
  bringBack: () => void;
  tellRenames: () => void;
  /** Whether the end of the program would lose some of it. */
  isAtRisk: boolean;
  /** Where it waits on the disk, too. */
  key?: Promise<string | undefined>;
}
/** By firm and user, the one that was put away last at the end. */
const desks = new Map<string, Desk[]>();
const ownerOf = (workspaceId: string, userId: string | undefined) => JSON.stringify([workspaceId, userId]);
const presentOwner = () => ownerOf(state.workspaceId, state.currentUser?.id);

/** What waits for somebody who was removed from the firm would wait for good, and be read by whoever looks there. */
export async function forgetDesksOfRemoved(): Promise<void> {
  const { id: workspaceId } = currentSession() ?? {};
  // A list that has been begun anew knows nobody.
  if (!workspaceId || state.users.some(({ _isSeed }) => _isSeed)) return;
  const members = new Set(activeUsers().map(({ id }) => ownerOf(workspaceId, id)));
  const ofFirm = ownerOf(workspaceId, '').slice(0, -2);
  const isGone = (owner: string) => owner.startsWith(ofFirm) && !members.has(owner);
  for (const owner of desks.keys()) if (isGone(owner)) desks.delete(owner);
  await forgetStoredDesks(isGone);
}

const OF_OTHERS = '다른 사용자가 작성 중이던 내용';
holdsWork({
  name: () => OF_OTHERS,
  isUnsaved: () => [...desks.values()].flat().some(({ isAtRisk }) => isAtRisk),
});
const hasOwnWork = () => unsavedWork().some((name) => name !== OF_OTHERS);

function closeWindows(): void {
  cancelDialogs();
  // The closing of one may bring back another that waited behind it.
  while (openModals.get().length) for (const id of openModals.get()) closeModal(id);
  closeBillStudio();
}

let isBetweenUsers = false;

const typedWindows = () => openModals.get().filter(isWrittenIn);

/**
 * To be called while its owner is still the one who works here. What shows a picture that is still being encoded follows,
 * since the page may end before.
 */
async function storePresentDesk(
  windows: readonly string[],
): Promise<{ key: string | undefined; isWhole: boolean }> {
  const { values, isWhole, complete } = storableDesk();
  const stored: StoredDesk = { windows, values, partyNames: presentNames() };
  const key = await storeDesk(presentOwner(), stored);
  if (!key || !complete) return { key, isWhole };
  try {
    await returnStoredDesk(key, { ...stored, values: await complete });
    return { key, isWhole };
  } catch (error) {
    console.warn('[desk]', error);
    return { key, isWhole: false };
  }
}

/**
 * A phone may end a page that it doesn't show, as while its camera is open. What is half-typed then waits on the disk for
 * the next start. A page that comes to the front again still has it.
 */
export function outliveHiding(): void {
  // The desktop app goes on while it is hidden, and asks before it ends.
  if (hasOwnWindow()) return;
  let copy: ReturnType<typeof storePresentDesk> | undefined;
  document.addEventListener('visibilitychange', () => {
    void copy?.then(({ key }) => (key ? forgetStoredDesk(key) : undefined));
    copy = undefined;
    if (document.visibilityState === 'visible' || isLoggedOut()) return;
    if (!hasOwnWork() && !holdsSomethingOfUse()) return;
    copy = storePresentDesk(typedWindows());
  });
}

/** To be called while the user and the firm are still those who leave, and followed by `bringDeskBack`. */
export function putDeskAway(): void {
  const desk: Desk = {
    windows: typedWindows(),
    isAtRisk: hasOwnWork(),
    bringBack: keepDesk(),
    tellRenames: watchRenames(),
  };
  if (!isLoggedOut() && desk.isAtRisk)
    desk.key = storePresentDesk(desk.windows).then(({ key, isWhole }) => {
      desk.isAtRisk = !(key && isWhole);
      return key;
    });
  // Drawn at once: what stands only in a window's fields goes with it, also when the next user has the same one open.
  drawNow(() => {
    closeWindows();
    emptyDesk();
  });
  isBetweenUsers = true;
  hostBridge()?.forgetNotifications?.();
  if (!isLoggedOut()) desks.set(presentOwner(), [...(desks.get(presentOwner()) ?? []), desk]);
}

/** To be called when the next user and firm are known. */
export function bringDeskBack(): void {
  // A screen may have filled itself again for the user who was still there, such as the assistant's with its last words.
  if (isBetweenUsers) emptyDesk();
  isBetweenUsers = false;
  // What was begun while nobody was logged in belongs to the one who logs in for it, and lies on the desk now.
  const desk = hasOwnWork() ? undefined : desks.get(presentOwner())?.pop();
  if (!desk) return void bringStoredDeskBack();
  void desk.key?.then((key) => (key ? forgetStoredDesk(key) : undefined));
  desk.bringBack();
  desk.tellRenames();
  openAgain(desk);
}

function openAgain({ windows }: Pick<Desk, 'windows'>): void {
  for (const id of windows) showModal(id);
  // The user may have lost a right meanwhile, and a right closes windows.
  announceRights();
}

async function bringBackStoredOf(owner: string): Promise<void> {
  const isFree = () =>
    presentOwner() === owner && !isLoggedOut() && !hasOwnWork() && !desks.get(owner)?.length;
  const key = isFree() && (await findStoredDesk(owner));
  if (!key || !isFree()) return;
  const stored = (await takeStoredDesk(key)) as StoredDesk | undefined;
  if (!stored) return;
  const values = await readStored(stored.values);
  // Somebody else has logged in, or typed, within these milliseconds.
  if (!isFree()) return void (await returnStoredDesk(key, stored));
  bringStoredBack(values);
  tellRenamesSince(stored.partyNames);
  openAgain(stored);
}

let isLooking = false;

/** What the user left half-typed before the program ended, while somebody else worked here. */
export async function bringStoredDeskBack(): Promise<void> {
  if (isLooking || isLoggedOut()) return;
  isLooking = true;
  const owner = presentOwner();
  try {
    await bringBackStoredOf(owner);
  } finally {
    isLooking = false;
  }
  // Whoever has logged in meanwhile has theirs brought back, too.
  if (presentOwner() !== owner) await bringStoredDeskBack();
}
