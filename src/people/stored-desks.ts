/**
 * The half-typed work of people who aren't logged in. Each lies on this device under its owner's name, so that no
 * restart loses it, and is read for nobody else.
 */
import { deleteTexts, listKeys, putValue, takeValue } from '../core/device/device-db';
import { state } from '../core/state';
import { hasFinancePermission, hasOfficeRights } from '../core/user/rights';
import { uuid } from '../core/values/ids';
import { answerWindows, askWindows } from './ask-windows';

/** A window that is open brings back what it has put away by itself. */
const PAGE = uuid();
answerWindows('page', () => PAGE);

/** Among the `stores` lies what an earlier version has put away. */
const PLACES = ['desks', 'stores'] as const;

const keysFrom = async (prefix: string) =>
  (await Promise.all(PLACES.map((place) => listKeys(place, prefix)))).flat();

/**
 * Resolves when the database is open and has answered what it was asked before. A page that is left can write to it only
 * then: a write that still has to wait is lost with the page.
 */
export const desksAreWritable = () =>
  listKeys('desks', '').then(
    () => {},
    (error) => console.warn('[desk]', error),
  );

/** Whoever saw money has written of it. */
const WITH_MONEY = 'money';

/** Returns the key; nothing when the device refuses. */
export async function storeDesk(owner: string, desk: unknown): Promise<string | undefined> {
  const { currentUser } = state;
  const seesMoney = hasFinancePermission() || (currentUser && hasOfficeRights(currentUser));
  const key = `desk ${owner} ${PAGE} ${seesMoney ? WITH_MONEY : 'none'} ${Date.now()}`;
  try {
    await returnStoredDesk(key, desk);
    return key;
  } catch (error) {
    console.warn('[desk]', error);
    return undefined;
  }
}

export const forgetStoredDesk = (key: string) =>
  Promise.all(PLACES.map((place) => deleteTexts(place, [key]))).catch((error) =>
    console.warn('[desk]', error),
  );

/** Of the owners who won't come back. */
export async function forgetStoredDesks(isGone: (owner: string) => boolean): Promise<void> {
  const keys = await keysFrom('desk ').catch(() => []);
  // Neither a firm's code nor a user's id holds a space.
  for (const key of keys) if (isGone(key.split(' ')[1]!)) await forgetStoredDesk(key);
}

/** The latest that this owner may see now and that no open window has. */
export async function findStoredDesk(owner: string): Promise<string | undefined> {
  const keys = await keysFrom(`desk ${owner} `).catch(() => []);
  if (!keys.length) return undefined;
  const open = [PAGE, ...(await askWindows('page'))];
  return keys
    .filter((key) => !open.some((page) => key.includes(` ${page} `)))
    .filter((key) => hasFinancePermission() || !key.includes(` ${WITH_MONEY} `))
    .sort((a, b) => Number(a.split(' ').at(-1)) - Number(b.split(' ').at(-1)))
    .at(-1);
}

/** Nobody else gets it, and nor does its owner a second time. */
export const takeStoredDesk = async (key: string) =>
  (await takeValue('desks', key)) ?? (await takeValue('stores', key));
export const returnStoredDesk = (key: string, desk: unknown) => putValue('desks', key, desk);
