/** The sign tools that take over what was measured. A button whose slot is empty is not shown. */
import { slot } from '../../core/slot';

/** Opens the report of this event, or one that belongs to none. False when the user keeps the report of another one. */
export const openPhotoReport = slot<(eventId?: string) => Promise<boolean>>('openPhotoReportModal');
/** Adds a photo to the open report, after those that it has. */
export const addToPhotoReport = slot<(dataUrl: string, stage: string, caption: string) => unknown>(
  'appendExternalPhotoToReport',
);

export interface ExternalProofDraft {
  dataUrl: string;
  label?: string;
  spec?: string;
  material?: string;
  qty?: string;
  price?: string;
  isAnnotated?: boolean;
}

export interface ProofProjectMeta {
  client?: string;
  title?: string;
  layoutId?: string;
  /** The job that the drafts belong to; empty for none. Without it they join whatever is on the board. */
  eventId?: string;
}

export const openProofStudioWith = slot<
  (drafts: readonly ExternalProofDraft[], project?: ProofProjectMeta) => unknown
>('pushExternalDraftsToProofStudio');

/** With a size in millimetres, and the job that it was measured for. */
export const openMaterialCalculator =
  slot<(tab: 'calc', size?: { w: number; h: number }, eventId?: string) => unknown>(
    'openSignCalcPermitModal',
  );
