/**
 * The page's first script, inside `index.html`: the database opens, and looks for the last workspace, while the
 * browser still reads the large one.
 */
import { readLocal } from '../device/local-storage';
import { readAhead } from './records';

const lastWorkspace = readLocal('zodaz_workspace_id');
if (lastWorkspace) readAhead(lastWorkspace);
