/**
 * The page's first script, inside `index.html`: it reads the rows of the last workspace while the browser still compiles
 * the large one on another thread.
 */
import { readLocal } from '../device/local-storage';
import { readAhead } from './records';

const lastWorkspace = readLocal('zodaz_workspace_id');
if (lastWorkspace) readAhead(lastWorkspace);
