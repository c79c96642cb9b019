/**
 * The page's first script, inside `index.html`: it reads the rows of the last workspace while the browser still compiles
 * the large one on another thread.
 */
import { readLocal } from '../device/local-storage';
import { restoreSettingsAhead } from '../device/settings-copy';
import { readAhead } from './records';

/**
 * Chromium gives a page that was reloaded from a file an empty localStorage, for as long as it is open, when the page
 * asks for it in its first milliseconds. IndexedDB, which is asked here first, answers only after them.
 */
readAhead(restoreSettingsAhead().then(() => readLocal('zodaz_workspace_id')));
