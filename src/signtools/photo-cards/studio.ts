/** What the user has chosen for the card, and the pictures that come of it. */

import { isPrivateCustomer } from '../../books/titles/new-client';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { today } from '../../core/values/dates';
import { pause } from '../../core/values/pause';
import { saveDrawnPng } from '../../images/copy-save';
import { copyPng } from '../../output/share-image';
import { canShareFile, shareFile } from '../../output/system-share';
import { closeModal, observable, offerDownload, showModal } from '../../ui';
import { createDraft } from '../../ui/forms/draft';
import { blobOf, newCanvas } from '../drawing/canvas';
import { cardFontsLoaded } from '../drawing/fonts';
import { cardPicture, warnOfMissing } from '../drawing/pictures';
import { getSupplierInfoForReport, type PhotoReport, reportDraft } from '../photo-report/report';
import { drawPhotoCard, type PhotoCardLayout } from './layouts';
import type { PcsMeta } from './parts';
import { PCS_THEMES, type PhotoCardThemeId } from './themes';

export const PHOTO_CARD_MODAL = 'photo-card-studio-modal';

/** It lives as long as the page. */
export const pcsState = createDraft({
  theme: 'onyx_gold' as PhotoCardThemeId,
  layout: 'split_lr' as PhotoCardLayout,
  before: 0,
  after: 1,
  fitMode: 'cover' as PcsMeta['fitMode'],
  showFooter: true,
  eyebrow: 'SIGNAGE & SPACE PORTFOLIO',
  headline: '',
  brandName: '',
  brandPhone: '',
  subCaption: '',
});
type Choices = ReturnType<typeof pcsState.get>;

/**
 * An odd last photo belongs to no pair: five photos make two.
 */
export const pairCount = ({ prPhotos }: PhotoReport) => Math.floor(prPhotos.length / 2);

/** The first photo from before the work, and the first one from after it. */
export function defaultPair(stages: readonly string[]) {
  // No match gives -1, which becomes the first photo.
  const before = Math.max(
    0,
    stages.findIndex((stage) => stage.includes('전')),
  );
  // Skips the photo already taken as before, even if its stage also matches.
  const after = stages.findIndex((stage, i) => i !== before && /완료|마감/.test(stage));
  // Used when no stage is marked as finished: the second photo, or the first if the second is
  // before. A single photo is paired with itself.
  const other = before === 1 ? 0 : Math.min(1, stages.length - 1);
  return { before, after: after < 0 ? other : after };
}

/** Two photos that follow each other, whichever of them was taken first. */
export function pairAt(pair: number, { prPhotos }: PhotoReport) {
  // Indexes are found within the two photos and then moved back to the whole list. Pair 1 with a
  // finished photo first gives before 3 and after 2. For an odd last photo both indexes are its
  // own.
  const first = pair * 2;
  const { before, after } = defaultPair(prPhotos.slice(first, first + 2).map(({ stage }) => stage));
  return { before: first + before, after: first + after };
}

/**
 * A block and a door number, with or without a blank between them.
 */
const FLAT = /\d동\s*\d+호/;
/** Cards are published: whoever had work done at home is not named there, and neither is their door. */
export function publicFacts({ client, location }: Pick<PhotoReport, 'client' | 'location'>) {
  const [name, place] = [client.trim(), location.trim()];
  // Either sign is enough: a private customer, or a flat in the address. The place is then cut
  // from the first word with a digit to the end, over line breaks too, so a street stays but its
  // house number goes.
  return isPrivateCustomer(name) || FLAT.test(place)
    ? { client: '', location: place.replace(/\s*\S*\d.*$/s, '') }
    : { client: name, location: place };
}

/** The job whose photos the card was opened with last. */
const jobOfCard = observable('');
// Held together, because the id tells fillTexts whose job the held texts belong to.
holds([pcsState.keep, jobOfCard.keep], { storedAs: 'photo-card' });

function fillTexts(): void {
  const report = reportDraft.get();
  const { eventId, project } = report;
  // What was written about one customer's sign isn't to be published with another's.
  if (jobOfCard.get() && eventId !== jobOfCard.get())
    pcsState.set({ headline: '', subCaption: '' }, 'report');
  // Must follow the comparison above, which needs the earlier id. While no id is remembered, the
  // texts are kept.
  jobOfCard.set(eventId);
  const { company, phone } = getSupplierInfoForReport();
  // A headline the user typed is left alone. Clearing it for another job sets its origin to
  // report, so it is filled anew here.
  if (pcsState.originOf('headline') !== 'user') {
    const { client } = publicFacts(report);
    const work = project.trim() || '고품격 맞춤 시공 전 · 후 비교';
    // The client isn't named twice when the project's title already contains it. The name comes
    // from publicFacts, so a private customer's doesn't get in this way.
    const headline = client && !work.includes(client) ? `[${client}] ${work}` : work;
    pcsState.set({ headline }, 'report');
  }
  pcsState.autofill('profile', { brandName: company, brandPhone: phone });
}

export const openPhotoCardStudioModal = command('openPhotoCardStudioModal', () => {
  const { prPhotos } = reportDraft.get();
  if (prPhotos.length < 2)
    return showToast('홍보용 비교 카드를 만들려면 먼저 최소 2장 이상의 사진을 올려주세요!', 'warn');
  fillTexts();
  // The pair is chosen anew at each opening, since indexes from last time may point at other
  // photos.
  pcsState.set(defaultPair(prPhotos.map(({ stage }) => stage)));
  showModal(PHOTO_CARD_MODAL);
});
command('exportPhotoReportBeforeAfterCard', () => openPhotoCardStudioModal());
export const closePhotoCardStudioModal = command('closePhotoCardStudioModal', () =>
  closeModal(PHOTO_CARD_MODAL),
);

/**
 * Checks own keys, so an unknown name, or one like toString that objects inherit, falls back to
 * onyx_gold.
 */
export const setPcsTheme = command('setPcsTheme', (theme: string) =>
  pcsState.set({ theme: Object.hasOwn(PCS_THEMES, theme) ? (theme as PhotoCardThemeId) : 'onyx_gold' }),
);
export const setPcsLayout = command('setPcsLayout', (layout: PhotoCardLayout | '') =>
  pcsState.set({ layout: layout || 'split_lr' }),
);
/**
 * The indexes aren't checked here; renderPcsToTargetCanvas limits them to the last photo.
 */
export const selectPcsQuickPair = command('selectPcsQuickPair', (before: number, after: number) =>
  pcsState.set({ before, after }),
);

// --- Drawing ---

function collectPcsMeta(choices: Choices, report: PhotoReport): PcsMeta {
  const { fitMode, showFooter } = choices;
  // Trimming comes first, so a field with blanks alone counts as empty and gets its fallback.
  // Client and location pass through publicFacts here, for the drawn card as for the file name.
  return {
    eyebrow: choices.eyebrow.trim() || 'SIGNAGE & SPACE PORTFOLIO',
    headline: choices.headline.trim() || report.project.trim() || '시공 전 · 후 비교 포트폴리오',
    ...publicFacts(report),
    date: report.date || today(),
    note: report.note.trim(),
    brandName: choices.brandName.trim(),
    brandPhone: choices.brandPhone.trim(),
    subCaption: choices.subCaption.trim(),
    fitMode,
    showFooter,
  };
}

export interface CardRequest {
  choices: Choices;
  report: PhotoReport;
}

/**
 * Reads choices and report at the moment of the call, so a caller can work on with what it got
 * then.
 */
const present = (): CardRequest => ({ choices: pcsState.get(), report: reportDraft.get() });

/** Draws nothing when it is no longer wanted by the time its pictures are there. Returns what is missing. */
export async function renderPcsToTargetCanvas(
  canvas: HTMLCanvasElement,
  { choices, report }: CardRequest,
  isWanted = () => true,
): Promise<string[]> {
  const { prPhotos } = report;
  if (!prPhotos.length) return [];
  const last = prPhotos.length - 1;
  // Photos may have been removed since the pair was chosen. With five photos left, an index of 7
  // becomes 4.
  const [before, after] = [Math.min(choices.before, last), Math.min(choices.after, last)];
  // Decides both which pictures are loaded and which are reported as missing.
  const isShown = (index: number) => {
    if (choices.layout === 'blog_long') return true;
    return choices.layout === 'grid_4' ? index < 4 : index === before || index === after;
  };
  // Photos that aren't shown stay in the list as undefined, so indexes still match prPhotos. The
  // fonts are awaited too, because texts are measured while drawing.
  const [logo, pictures] = await Promise.all([
    cardPicture(getSupplierInfoForReport().logo),
    Promise.all(prPhotos.map(({ src }, index) => (isShown(index) ? cardPicture(src) : undefined))),
    cardFontsLoaded('sans'),
  ]);
  // Asked after the waiting and before the canvas is touched. Nothing is awaited between here and
  // the drawing, so an unwanted card leaves the canvas as it was.
  if (!isWanted()) return [];
  const photos = prPhotos.map(({ stage, caption }, i) => ({
    stage,
    caption: caption.trim(),
    picture: pictures[i],
  }));
  // The long layout gets its photos reordered pair by pair, before first: place 3 takes the after
  // photo of pair 1. The others get them in the report's order.
  drawPhotoCard(canvas, {
    theme: PCS_THEMES[choices.theme],
    layout: choices.layout,
    meta: collectPcsMeta(choices, report),
    logo,
    photos:
      choices.layout === 'blog_long'
        ? photos.map((_, i) => photos[pairAt(i >> 1, report)[i % 2 ? 'after' : 'before']]!)
        : photos,
    before: photos[before]!,
    after: photos[after]!,
  });
  // Numbered from 1 for the reader.
  return photos.flatMap(({ picture, stage }, i) => (isShown(i) && !picture ? [`#${i + 1} ${stage}`] : []));
}

async function presentPng(): Promise<Blob> {
  // The size is just a start, as drawPhotoCard gets the canvas without being told a size.
  const { canvas } = newCanvas({ width: 1, height: 1 });
  warnOfMissing(await renderPcsToTargetCanvas(canvas, present()));
  return blobOf(canvas, 'image/png');
}

// --- Ways out ---

function pngName({ choices, report }: CardRequest, suffix = ''): string {
  const { headline } = collectPcsMeta(choices, report);
  // Replaces characters that Windows refuses in file names. The cut at 36 counts UTF-16 units and
  // can split an emoji; the last step then drops the half that is left.
  const name = headline
    .replace(/[\\/:*?"<>|]/g, '_')
    .slice(0, 36)
    .replace(/\p{Surrogate}$/u, '');
  return `${name}_${choices.theme}${suffix}.png`;
}

export const downloadPcsCurrentPng = command('downloadPcsCurrentPng', async (): Promise<void> => {
  // Read in the same turn as the choices that presentPng draws, so file name and picture agree.
  const request = present();
  if (!request.report.prPhotos.length) return;
  const file = new File([await presentPng()], pngName(request), { type: 'image/png' });
  // Narrow windows get the system's share sheet. Any outcome but failed ends here, so a user who
  // has dealt with the sheet doesn't get a download as well.
  if (innerWidth <= 860 && canShareFile(file)) {
    const outcome = await shareFile(file, collectPcsMeta(request.choices, request.report).headline);
    if (outcome !== 'failed') return;
  }
  await saveDrawnPng(file, file.name, '✨ 고해상도 프리미엄 홍보카드 PNG가 저장되었습니다!');
});

export const copyPcsCanvasToClipboard = command('copyPcsCanvasToClipboard', async (): Promise<void> => {
  if (!reportDraft.get().prPhotos.length) return;
  // When copying fails, the card is drawn again and goes out as a file.
  if (await copyPng(await presentPng()))
    return showToast(
      '📋 고화질 홍보카드가 클립보드에 복사되었습니다! 네이버 블로그·카카오톡에서 Ctrl+V로 바로 붙여넣으세요!',
      'success',
    );
  showToast('클립보드 복사 대신 PNG 파일로 바로 저장합니다.');
  await downloadPcsCurrentPng();
});

/** Browsers drop downloads that follow each other too closely. */
const BETWEEN_DOWNLOADS_MS = 220;

export const downloadAllPcsPairsBatch = command('downloadAllPcsPairsBatch', async (): Promise<void> => {
  // Read once for the whole batch, so changes made while it runs don't mix into later files.
  const { choices, report } = present();
  const pairs = pairCount(report);
  if (!pairs) return;
  const { canvas } = newCanvas({ width: 1, height: 1 });
  const missing: string[] = [];
  for (let pair = 0; pair < pairs; pair++) {
    // The later entries win: layout and pair replace the user's choices, while theme and texts
    // stay. The studio's own state isn't changed.
    const request = {
      report,
      choices: { ...choices, layout: 'split_lr' as const, ...pairAt(pair, report) },
    };
    missing.push(...(await renderPcsToTargetCanvas(canvas, request)));
    // The blob is awaited before the next round draws on the same canvas.
    offerDownload(pngName(request, `_세트${pair + 1}`), await blobOf(canvas, 'image/png'), 'image/png');
    await pause(BETWEEN_DOWNLOADS_MS);
  }
  // One warning for the whole batch rather than one per pair.
  warnOfMissing(missing);
  showToast(`📚 총 ${pairs}세트의 Before/After 홍보카드가 모두 고화질 PNG로 저장되었습니다!`, 'success');
});
