import './update.css';
import type { Feature } from '../shell/feature';
import { UpdateOverlay } from './overlay';
import { startUpdateService, updateButton } from './update';

export const update: Feature = {
  name: 'update',
  layers: [UpdateOverlay],
  titleBarButtons: [updateButton],
  // It watches the cloud for releases, so the client has to exist.
  afterConnect: [startUpdateService],
};
