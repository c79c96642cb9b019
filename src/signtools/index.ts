import { measurePhoto, openPhotoReport as openReportFromForm } from '../calendar/outside-slots';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import type { Feature } from '../shell/feature';
import { routeModal } from '../ui';
import {
  forgetLink,
  MEASURING_MODAL,
  openMesuroWorkspaceModal,
  openPendingEventImageInMesuro,
} from './measuring/link';
import { addToPhotoReport, openPhotoReport } from './measuring/outside-slots';
import { MeasuringWindow } from './measuring/window';
import { forgetCard, openPhotoCardStudioModal, PHOTO_CARD_MODAL } from './photo-cards/studio';
import { PhotoCardWindow } from './photo-cards/window';
import {
  appendExternalPhotoToReport,
  forgetReport,
  openPhotoReportFromCurrentEvent,
  openPhotoReportModal,
} from './photo-report/commands';
import { PHOTO_REPORT_MODAL } from './photo-report/report';
import { PhotoReportWindow } from './photo-report/window';

export const signTools: Feature = {
  name: 'signtools',
  layers: [MeasuringWindow, PhotoReportWindow, PhotoCardWindow],
  menu: {
    mesuro: (eventId) => openMesuroWorkspaceModal(eventId),
    photo_report: (eventId) => openPhotoReportModal(eventId),
  },
  wrap() {
    routeModal(MEASURING_MODAL, () => openMesuroWorkspaceModal());
    routeModal(PHOTO_REPORT_MODAL, () => openPhotoReportModal());
    routeModal(PHOTO_CARD_MODAL, () => openPhotoCardStudioModal());
    measurePhoto.fill(openPendingEventImageInMesuro);
    openReportFromForm.fill(openPhotoReportFromCurrentEvent);
    openPhotoReport.fill(openPhotoReportModal);
    addToPhotoReport.fill(appendExternalPhotoToReport);
  },
  start: [
    () =>
      onWorkspaceSwitch(() => {
        forgetLink();
        forgetReport();
        forgetCard();
      }),
  ],
};
