/*
 * Joins the sign tools to the shell as one feature: their windows, the menu entries that open
 * them, a pill on the calculator's entry and a field among an event's details. A window opens in
 * two ways: from the menu, where all but the calculator are given the event's id, or by its route,
 * without an event. The photo cards have a route but no menu entry here. The drafts and routes are
 * tied up in `wrap`, the work on permits stands in `start`.
 */
import { userChanged, workspaceChanged } from '../core/app-events';
import { workRecordsRestored } from '../core/device/work-records';
import type { Feature } from '../shell/feature';
import { followToday, routeModal } from '../ui';
import './calculators/presets';
import { CALCULATOR_MODAL, openSignCalcPermitModal } from './calculators/calculator';
import { CalculatorWindow } from './calculators/window';
import { MEASURING_MODAL, openMesuroWorkspaceModal } from './measuring/link';
import { MeasuringWindow } from './measuring/window';
import { countDuePermits, duePill } from './permits/due-count';
import { PermitSelect } from './permits/event-field';
import { followRenamedClients, isPermitFormEmpty, movePermitsToFirm, permitForm } from './permits/register';
import { openPhotoCardStudioModal, PHOTO_CARD_MODAL } from './photo-cards/studio';
import { PhotoCardWindow } from './photo-cards/window';
import { openPhotoReportModal } from './photo-report/commands';
import { PHOTO_REPORT_MODAL, reportDraft } from './photo-report/report';
import { PhotoReportWindow } from './photo-report/window';
import { dpsState, PROOF_MODAL } from './proofs/board';
import { openDesignProofStudioModal } from './proofs/studio';
import { ProofWindow } from './proofs/window';

export const signTools: Feature = {
  name: 'signtools',
  layers: [MeasuringWindow, PhotoReportWindow, PhotoCardWindow, ProofWindow, CalculatorWindow],
  menu: {
    mesuro: (eventId) => openMesuroWorkspaceModal(eventId),
    photo_report: (eventId) => openPhotoReportModal(eventId),
    design_proof: (eventId) => openDesignProofStudioModal(eventId),
    sign_calc: () => openSignCalcPermitModal(),
  },
  menuPills: { sign_calc: duePill },
  regions: { 'event-details': PermitSelect },
  wrap() {
    followRenamedClients();
    followToday(dpsState, 'date');
    followToday(reportDraft, 'date');
    // Unlike the two drafts above, the permit form hands over a condition as well,
    // `isPermitFormEmpty`.
    followToday(permitForm, 'installDate', isPermitFormEmpty);
    routeModal(MEASURING_MODAL, () => openMesuroWorkspaceModal());
    routeModal(PHOTO_REPORT_MODAL, () => openPhotoReportModal());
    routeModal(PHOTO_CARD_MODAL, () => openPhotoCardStudioModal());
    routeModal(PROOF_MODAL, () => openDesignProofStudioModal());
    routeModal(CALCULATOR_MODAL, () => openSignCalcPermitModal());
  },
  start: [
    () => {
      // Three events lead to the same move, and the call below makes it once at the start too,
      // since a listener hears only of what comes later.
      for (const event of [workspaceChanged, userChanged, workRecordsRestored]) event.on(movePermitsToFirm);
      void movePermitsToFirm();
    },
    countDuePermits,
  ],
};
