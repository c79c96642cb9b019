import { measurePhoto } from '../calendar/outside-slots';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import type { Feature } from '../shell/feature';
import { routeModal } from '../ui';
import {
  forgetLink,
  MEASURING_MODAL,
  openMesuroWorkspaceModal,
  openPendingEventImageInMesuro,
} from './measuring/link';
import { MeasuringWindow } from './measuring/window';

export const signTools: Feature = {
  name: 'signtools',
  layers: [MeasuringWindow],
  menu: { mesuro: (eventId) => openMesuroWorkspaceModal(eventId) },
  wrap() {
    routeModal(MEASURING_MODAL, () => openMesuroWorkspaceModal());
    measurePhoto.fill(openPendingEventImageInMesuro);
  },
  start: [() => onWorkspaceSwitch(forgetLink)],
};
