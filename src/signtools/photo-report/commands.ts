/** Opening the report and filling it. */

import { workTitle } from '../../books/customer-view';
import { isSameParty } from '../../books/party/vendors';
import { lastDayOfWork } from '../../books/recurrence';
import { canViewEvent } from '../../books/visibility';
import { eventDraft } from '../../calendar/event-modal/draft';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { pictureKey } from '../../core/sync/merge/image-sources';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { holds, watchDesk } from '../../core/user/desk';
import { today } from '../../core/values/dates';
import { closeModal, confirmAction, observable, readPictures, showModal } from '../../ui';
import { sitePhotosOf, workOf } from '../jobs';
import {
  nextDefaultStage,
  PHOTO_REPORT_MODAL,
  type PhotoReport,
  type PhotoReportItem,
  photosOf,
  reportDraft,
} from './report';

const LARGEST_SIDE = 1600;
const QUALITY = 0.86;

/** Photos that are being read now. */
export const unreadPhotos = observable(0);

const FROM_JOB = 'job';
const setPhotos = (prPhotos: PhotoReportItem[], origin?: typeof FROM_JOB) =>
  reportDraft.set({ prPhotos }, origin);

/** Asks when the user has added, sorted or described some of the present photos. */
async function mayReplacePhotos(next: number, isOther: boolean): Promise<boolean> {
  const { length } = reportDraft.get().prPhotos;
  if (!length || reportDraft.originOf('prPhotos') !== 'user') return true;
  return confirmAction({
    text: isOther
      ? `지금 보고서의 사진 ${length}장은 다른 일정의 것입니다. 지우고 새로 시작할까요?`
      : `일정 사진 ${next}장을 불러오면 지금 올린 사진 ${length}장이 지워집니다. 불러올까요?`,
    confirmLabel: next ? '일정 사진 불러오기' : '사진 지우고 시작',
    cancelLabel: '지금 사진 유지',
    danger: true,
  });
}

type Facts = Pick<PhotoReport, 'client' | 'project' | 'date' | 'location'>;

const factsOf = (event: CalendarEvent): Facts => ({
  client: event.client_name ?? '',
  project: workOf(event),
  // While the work goes on, it is a report of today.
  date: [event.start_date, [today(), lastDayOfWork(event)].sort()[0]!].sort()[1] || today(),
  location: event.location ?? '',
});

/** The job whose facts and photos the report holds, also after the link was taken off. */
const jobOfReport = observable('');
/** An event that isn't stored yet has no id. */
const UNSAVED_JOB = 'unsaved';

/** Whether the report was made for another job than this one, or for another customer. */
function isOthersReport(job: string, client: string): boolean {
  if (jobOfReport.get()) return jobOfReport.get() !== job || job === UNSAVED_JOB;
  const typed = reportDraft.get().client.trim();
  return typed !== '' && client !== '' && !isSameParty(typed, client);
}

/**
 * Makes it the report of this job. When the user keeps the photos of another one, the report stays that one's, and the
 * answer is false.
 */
async function reportOn(
  job: string,
  facts: Facts,
  images: readonly string[],
): Promise<false | 'with its photos' | 'with the present photos'> {
  const isOther = isOthersReport(job, facts.client);
  const takesPhotos = (images.length > 0 || isOther) && (await mayReplacePhotos(images.length, isOther));
  if (isOther && !takesPhotos) return false;
  jobOfReport.set(job);
  // What was remarked about one customer's job must not be printed for another's.
  if (isOther) reportDraft.set({ note: '' });
  reportDraft.set({ eventId: job === UNSAVED_JOB ? '' : job });
  reportDraft.set(facts, FROM_JOB);
  if (takesPhotos) setPhotos(photosOf(images), FROM_JOB);
  return takesPhotos ? 'with its photos' : 'with the present photos';
}

/** The photos that the job had when they came into the report. */
const photosOfJob = observable('');
holds([jobOfReport.keep, photosOfJob.keep], { storedAs: 'job-of-report' });
const photosIn = (event: CalendarEvent) => sitePhotosOf(event).map(pictureKey).join();

export const onSelectPhotoReportEvent = command(
  'onSelectPhotoReportEvent',
  async (eventId: string): Promise<boolean> => {
    const event = findRow('cal_events', eventId);
    if (!event || !canViewEvent(event)) {
      reportDraft.set({ eventId });
      return true;
    }
    const images = sitePhotosOf(event);
    const outcome = await reportOn(eventId, factsOf(event), images);
    if (!outcome) return false;
    photosOfJob.set(photosIn(event));
    if (!images.length) showToast('📅 일정 정보를 불러왔습니다. 이제 현장 사진을 추가해 주세요.');
    else if (outcome === 'with its photos')
      showToast(`📸 일정 정보와 첨부 사진 ${images.length}장을 자동으로 불러왔습니다!`, 'success');
    return true;
  },
);

/** Without a job, the report that is being written goes on. False when the user keeps that of another job. */
export const openPhotoReportModal = command(
  'openPhotoReportModal',
  async (eventId: string = ''): Promise<boolean> => {
    showModal(PHOTO_REPORT_MODAL);
    const report = reportDraft.get();
    if (!report.date) reportDraft.set({ date: today() }, 'opening');
    if (!eventId) return true;
    const event = eventId === report.eventId ? findRow('cal_events', eventId) : undefined;
    // The report of this job is being written: its order and captions stay as long as the job has the same photos.
    if (event && report.prPhotos.length && photosIn(event) === photosOfJob.get()) {
      reportDraft.autofill(FROM_JOB, factsOf(event));
      return true;
    }
    return onSelectPhotoReportEvent(eventId);
  },
);

/** For a photo that belongs to this job, or to none. False when it has no place in the report. */
export async function openPhotoReportOf(eventId = ''): Promise<boolean> {
  if (!(await openPhotoReportModal(eventId))) return false;
  if (eventId || !jobOfReport.get()) return true;
  const outcome = await reportOn('', { client: '', project: '', date: today(), location: '' }, []);
  return outcome !== false;
}

export const closePhotoReportModal = command('closePhotoReportModal', () => closeModal(PHOTO_REPORT_MODAL));

export const openPhotoReportFromCurrentEvent = command('openPhotoReportFromCurrentEvent', async () => {
  const form = eventDraft.get();
  await openPhotoReportModal(form.id);
  if (form.id) return;
  const typed = jobOfReport.get() ? undefined : reportDraft.get();
  const facts = {
    client: form.client.trim() || (typed?.client ?? ''),
    project: workTitle(form.title, form.quoteItems, form.client) || (typed?.project ?? ''),
    date: form.startDate || today(),
    location: form.location.trim() || (typed?.location ?? ''),
  };
  await reportOn(UNSAVED_JOB, facts, form.images);
});

export const resetPhotoReportForm = command('resetPhotoReportForm', () => {
  jobOfReport.set('');
  reportDraft.set({
    eventId: '',
    client: '',
    project: '',
    location: '',
    note: '',
    prPhotos: [],
  });
  reportDraft.set({ date: today() }, 'opening');
});

// --- Photos ---

export const handlePhotoReportFiles = command(
  'handlePhotoReportFiles',
  async (files: Iterable<File> | null | undefined): Promise<void> => {
    const offered = [...(files ?? [])];
    if (!offered.length) return;
    const pictures = offered.filter(({ type }) => type.startsWith('image/'));
    if (!pictures.length) return showToast('이미지 파일만 추가할 수 있습니다.', 'warn');
    unreadPhotos.set(unreadPhotos.get() + pictures.length);
    const isSameDesk = watchDesk();
    const sources = await readPictures(pictures, LARGEST_SIDE, QUALITY);
    unreadPhotos.set(unreadPhotos.get() - pictures.length);
    if (!sources.length || !isSameDesk()) return;
    const { prPhotos } = reportDraft.get();
    setPhotos([...prPhotos, ...photosOf(sources, prPhotos.length)]);
    showToast(`📸 사진 ${sources.length}장이 사진대지에 추가되었습니다!`, 'success');
  },
);

export const appendExternalPhotoToReport = command(
  'appendExternalPhotoToReport',
  (src: string, stage: string, caption: string) =>
    setPhotos([...reportDraft.get().prPhotos, { src, stage, caption }]),
);

export const clearAllPhotoReportPhotos = command('clearAllPhotoReportPhotos', () => setPhotos([]));

export const autoLabelPhotoReportPairs = command('autoLabelPhotoReportPairs', (): void => {
  setPhotos(
    reportDraft.get().prPhotos.map((photo, i) => ({
      ...photo,
      stage: nextDefaultStage(i),
      isStageGuessed: false,
    })),
  );
  showToast('⚡ 사진 구분 태그를 순서에 맞춰 자동 배정했습니다.', 'success');
});

function changePhoto(index: number, fields: Partial<PhotoReportItem>): void {
  const { prPhotos } = reportDraft.get();
  const photo = prPhotos[index];
  if (photo) setPhotos(prPhotos.with(index, { ...photo, ...fields }));
}

export const updatePhotoReportItemStage = command(
  'updatePhotoReportItemStage',
  (index: number, stage: string) => changePhoto(index, { stage, isStageGuessed: false }),
);
export const updatePhotoReportItemCaption = command(
  'updatePhotoReportItemCaption',
  (index: number, caption: string) => changePhoto(index, { caption }),
);

export const movePhotoReportItem = command('movePhotoReportItem', (index: number, direction: -1 | 1) => {
  const { prPhotos } = reportDraft.get();
  const [photo, neighbour] = [prPhotos[index], prPhotos[index + direction]];
  if (photo && neighbour) setPhotos(prPhotos.with(index, neighbour).with(index + direction, photo));
});

export const removePhotoReportItem = command('removePhotoReportItem', (index: number) =>
  setPhotos(reportDraft.get().prPhotos.filter((_, at) => at !== index)),
);
