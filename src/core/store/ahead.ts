/**
 * The page's first script, inside `index.html`: it reads the rows of the last workspace while the browser still compiles
 * the large one on another thread.
 */
import { getTexts } from '../device/device-db';
import { readLocal } from '../device/local-storage';
import { readAhead } from './records';

/**
 * Chromium gives a page that was reloaded from a file an empty localStorage, for as long as it is open, when the page
 * asks for it in its first milliseconds. IndexedDB has answered only after them.
 */
async function lastWorkspace() {
  await getTexts('stores', []);
  return readLocal('zodaz_workspace_id');
}

readAhead(lastWorkspace());
