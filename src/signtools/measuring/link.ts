/** The job that the measuring is for, and opening the workspace for one. */

import { readable } from '../../books/readable';
import { canViewEvent } from '../../books/visibility';
import { EVENT_MODAL, eventDraft } from '../../calendar/event-modal/draft';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import { holds, keeping } from '../../core/user/desk';
import { ensureDataUrlFromImageSrc } from '../../images/convert';
import { closeStudioWorkspaceModals, setActiveStudioMenu } from '../../shell/navigation';
import { closeModal, confirmAction, isModalOpen, observable, showModal } from '../../ui';
import { sitePhotosOf } from '../jobs';
import type { MesuroSummary } from './bridge';
import { clientOf, photoValue } from './event-photos';
import { getMesuroBridge } from './frame';
import { notePlacing } from './model/precision';
import { typedSize, workChanged, workspace } from './model/workspace';

export const MEASURING_MODAL = 'mesuro-modal';

/** `picked` is the picker's value. The link outlives the window. */
export const link = observable({ eventId: '', picked: '' });

function jobOf(eventId: string) {
  const event = findRow('cal_events', eventId);
  return event && canViewEvent(event) ? event : undefined;
}
export const linkedEvent = () => jobOf(link.get().eventId);

const contentOf = ({ items }: MesuroSummary) => items.map(({ summaryLine }) => summaryLine).join('\n');
let handedOver = '';
export function noteHandOver(summary: MesuroSummary): void {
  handedOver = contentOf(summary);
}

function unsavedShapes(): number {
  const summary = getMesuroBridge().getSummary();
  return contentOf(summary) === handedOver ? 0 : summary.items.length;
}

/** Another photo takes the shapes with it, and undo doesn't bring them back. */
async function mayReplaceWork(): Promise<boolean> {
  const length = unsavedShapes();
  if (!length) return true;
  return confirmAction({
    text: `새 사진을 불러오면 지금 측정한 도형 ${length}개가 지워집니다. 불러올까요?`,
    confirmLabel: '새 사진 불러오기',
    cancelLabel: '지금 실측 유지',
    danger: true,
  });
}

let wanted = '';

/** False, with a message, when the photo can't be had: an address may be out of reach. */
async function load(source: string): Promise<boolean> {
  wanted = source;
  const dataUrl = await ensureDataUrlFromImageSrc(source);
  // Another photo was chosen meanwhile, and may be measured already.
  if (wanted !== source) return false;
  const isLoaded = await getMesuroBridge().loadPhotoDataUrl(dataUrl);
  if (!isLoaded) showToast('사진을 불러오지 못했습니다. 인터넷 연결을 확인하고 다시 선택해 주세요.', 'warn');
  return isLoaded;
}

interface WorkspaceOptions {
  eventId?: string;
  /** Which of the event's photos. */
  imgIdx?: number;
  dataUrl?: string;
  label?: string;
}

export const openMesuroWorkspaceModal = command(
  'openMesuroWorkspaceModal',
  async (target: string | WorkspaceOptions = {}): Promise<void> => {
    const { eventId = '', imgIdx, dataUrl } = typeof target === 'string' ? { eventId: target } : target;
    const index = Number.isInteger(imgIdx) ? imgIdx! : 0;
    const job = jobOf(eventId);
    const source = dataUrl || (job && sitePhotosOf(job)[index]);
    const keepsWork = Boolean(source) && !(await mayReplaceWork());
    if (document.body.dataset['studio']) closeStudioWorkspaceModals();
    setActiveStudioMenu('mesuro');
    if (eventId && !keepsWork) link.set({ eventId, picked: photoValue(eventId, dataUrl ? index : 0) });
    showModal(MEASURING_MODAL);
    if (source && !keepsWork) await load(source);
  },
);

export const closeMesuroWorkspaceModal = command('closeMesuroWorkspaceModal', () =>
  closeModal(MEASURING_MODAL),
);

export const onMesuroEventPhotoSelected = command('onMesuroEventPhotoSelected', async (picked: string) => {
  const [eventId = '', index = ''] = picked.split('::');
  const event = jobOf(eventId);
  const source = event && index !== 'none' ? sitePhotosOf(event)[Number(index) || 0] : undefined;
  const isReplaced = source !== undefined && (await mayReplaceWork());
  // What was measured for another job stays with that.
  if (source && !isReplaced && linkedEvent() && linkedEvent() !== event) return;
  link.set({ eventId, picked });
  if (!event) return;
  // To save into a job with photos, too, one has to choose it here.
  if (index === 'none' || (source && !isReplaced))
    return showToast(
      `📌 [${clientOf(event) || readable(event).title}] 일정이 연결되었습니다. 실측 후 [📅 일정에 실측저장]을 누르면 이 일정에 바로 들어갑니다!`,
    );
  if (source && (await load(source)))
    showToast('📷 일정에 첨부된 현장 사진을 실측 캔버스로 불러왔습니다!', 'success');
});

/** The event form waits behind the workspace, with whatever has been typed into it. */
let isFormWaiting = false;

export const openPendingEventImageInMesuro = command(
  'openPendingEventImageInMesuro',
  async (index: number, click?: Event): Promise<void> => {
    click?.stopPropagation();
    const { id, images } = eventDraft.get();
    const dataUrl = images[index];
    if (!dataUrl) return;
    isFormWaiting = isModalOpen(EVENT_MODAL);
    closeModal(EVENT_MODAL);
    // The photo of a new event has nothing to do with the job that was measured before.
    if (!id) link.set({ eventId: '', picked: '' });
    await openMesuroWorkspaceModal({ eventId: id, imgIdx: index, dataUrl });
  },
);

/** Brings back the form that was open before; false when there is none. */
export function returnToForm(): boolean {
  const event = findRow('cal_events', eventDraft.get().id);
  const returns = isFormWaiting && (!event || canViewEvent(event));
  isFormWaiting = false;
  if (returns) showModal(EVENT_MODAL);
  return returns;
}

/** The waiting form of this event (of a new one for an empty id), for what is added to it meanwhile. */
export const isWaitingFormOf = (eventId: string) => isFormWaiting && eventDraft.get().id === eventId;

// Another event in the form takes the place of the one that waited.
eventDraft.on(({ keys, origin }) => {
  if (origin === 'initial' && keys.includes('id')) isFormWaiting = false;
});

/** Points that come from the disk were set about as closely as the view shows them. */
function noteStoredPoints(): void {
  const { refPts, zoom } = workspace.get();
  notePlacing(refPts, zoom);
}

const hasTypedFormWaiting = () => isFormWaiting && eventDraft.isDirty();

holds(
  [
    workspace.keep,
    typedSize.keep,
    link.keep,
    keeping(
      () => [handedOver, '', hasTypedFormWaiting()] as const,
      (values) => {
        [handedOver, wanted, isFormWaiting] = values;
      },
    ),
    Object.assign(() => workChanged.emit, { value: { read: () => undefined, write: noteStoredPoints } }),
  ],
  {
    storedAs: 'measuring',
    name: '사진 실측',
    isUnsaved: () => unsavedShapes() > 0 || hasTypedFormWaiting(),
    modalId: MEASURING_MODAL,
  },
);
