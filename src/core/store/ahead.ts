/** Imported first of all: the database opens, and looks for the last workspace, while the other scripts run. */
import { readLocal } from '../device/local-storage';
import { readAhead } from './records';

const lastWorkspace = readLocal('zodaz_workspace_id');
if (lastWorkspace) readAhead(lastWorkspace);
