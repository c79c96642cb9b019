/** The full-screen image viewer: a gallery with zoom, rotation, copy and save. */
import { holds } from '../core/user/desk';
import './lightbox.css';
import { useLayoutEffect } from 'preact/hooks';
import { command } from '../core/command';
import { emitter } from '../core/emitter';
import { showToast } from '../core/toast';
import { clamp } from '../core/values/numbers';
import { closeModal, Icon, Modal, observable, openModals, pageValues, showModal, useObservable } from '../ui';
import { ensureDataUrlFromImageSrc, rotateDataUrlByDegrees } from './convert';
import { copyImageDataToClipboard, imageFileName, saveImageDataToFile } from './copy-save';

/** A picture was turned here; whoever shows the same one may want to follow. */
export const pictureTurned = emitter<{ source: string; turned: string }>();

const DEFAULT_TITLE = '첨부 이미지 원본 보기';
const MODAL = 'image-lightbox-modal';

/**
 * The gallery array is replaced and not changed in place: `rotate` compares its identity to notice
 * that another one has been opened meanwhile.
 */
const lightbox = observable({
  gallery: [] as readonly string[],
  index: 0,
  title: DEFAULT_TITLE,
  zoomed: false,
});
holds([lightbox.keep]);
pageValues(lightbox, {
  lightboxGallery: 'gallery',
  lightboxIndex: 'index',
  lightboxTitle: 'title',
  lightboxZoomed: 'zoomed',
});

/**
 * Falls back to the first picture if the index has none; undefined for an empty gallery.
 */
function shownImage() {
  const { gallery, index } = lightbox.get();
  return gallery[index] || gallery[0];
}

const close = () => closeModal(MODAL);

/**
 * Shared by opening and stepping, so either one begins at the normal size. With an empty gallery
 * no window appears.
 */
const updateLightboxView = command('updateLightboxView', () => {
  if (!lightbox.get().gallery.length) return;
  lightbox.patch({ zoomed: false });
  showModal(MODAL);
});

export const openImageLightbox = command(
  'openImageLightbox',
  (sources: string | readonly string[] | null | undefined, title = DEFAULT_TITLE, startIndex = 0) => {
    // Turns a single source, a list or null into one list without empty entries. It is a new array
    // at each opening, which lets a pending rotation see that its gallery is gone.
    const gallery = [sources ?? ''].flat().filter(Boolean);
    if (!gallery.length) return;
    // What isn't a number counts as 0, and the rest is held in range: 9 of two pictures becomes 1.
    const index = clamp(Number(startIndex) || 0, 0, gallery.length - 1);
    // The parameter's default covers only undefined; `||` replaces an empty title as well.
    lightbox.patch({ gallery, index, title: title || DEFAULT_TITLE });
    updateLightboxView();
  },
);

const toggleLightboxZoom = command('toggleLightboxZoom', () =>
  lightbox.patch({ zoomed: !lightbox.get().zoomed }),
);

const stepLightboxImage = command('stepLightboxImage', (step: number) => {
  const { gallery, index } = lightbox.get();
  if (gallery.length < 2) return;
  // Adding the length keeps a step back from going negative: from 0 of 2, (0 - 1 + 2) % 2 = 1, the
  // last picture.
  lightbox.patch({ index: (index + step + gallery.length) % gallery.length });
  updateLightboxView();
});

/**
 * Reads the gallery only when its turn in the queue comes, so it starts from the result of the
 * rotation before it.
 */
async function rotate(index: number, degrees: number): Promise<void> {
  const { gallery } = lightbox.get();
  if (!gallery[index]) return;
  const source = await ensureDataUrlFromImageSrc(gallery[index]);
  const rotated = await rotateDataUrlByDegrees(source, degrees);
  // Another gallery may have been opened during the two awaits; writing now would replace its
  // pictures with the old ones.
  if (gallery !== lightbox.get().gallery) return;
  // Getting the same string back is taken as failure, so the gallery stays as it was and nothing
  // is emitted.
  if (rotated === source) return showToast('이 사진을 읽을 수 없어 회전하지 못했습니다.', 'error');
  lightbox.patch({ gallery: gallery.map((each, i) => (i === index ? rotated : each)) });
  // Sends the entry as the gallery had it, not its converted data URL, so that a listener can find
  // the same string among its own pictures.
  pictureTurned.emit({ source: gallery[index], turned: rotated });
  showToast(`🔄 원본 사진을 ${degrees > 0 ? '우측' : '좌측'} 90° 회전했습니다.`);
}

/**
 * The end of the queue: each press is chained to it and then takes its place.
 */
let rotating = Promise.resolve();

/** Turns the gallery's copy only. Quick presses queue, so that each turns the result of the one before. */
const rotateCurrentLightboxImage = command('rotateCurrentLightboxImage', (degrees = 90) => {
  // Taken at the press, not when the queue gets there, so stepping on meanwhile doesn't turn a
  // different picture.
  const { index } = lightbox.get();
  rotating = rotating.then(() => rotate(index, degrees));
  return rotating;
});

const copyCurrentLightboxImage = command('copyCurrentLightboxImage', () =>
  copyImageDataToClipboard(shownImage()),
);

/**
 * The title and index are read at the click, so the name belongs to the picture shown.
 */
const saveCurrentLightboxImage = command('saveCurrentLightboxImage', () =>
  saveImageDataToFile(
    shownImage(),
    imageFileName(lightbox.get().title || '누브라 AI 비서_이미지', lightbox.get().index),
  ),
);

/**
 * Only looks up the action and doesn't run it, so that `onKeyDown` can leave other keys to the
 * browser.
 */
function actionFor({ key, code, ctrlKey, metaKey }: KeyboardEvent): (() => unknown) | undefined {
  if (key === 'ArrowLeft') return () => stepLightboxImage(-1);
  if (key === 'ArrowRight') return () => stepLightboxImage(1);
  // With the Korean layout on, the C key reports a jamo.
  const isC = key.toLowerCase() === 'c' || code === 'KeyC';
  // A plain C does nothing; it takes Ctrl or the Mac's Command key.
  return isC && (ctrlKey || metaKey) ? copyCurrentLightboxImage : undefined;
}

function onKeyDown(event: KeyboardEvent) {
  const action = actionFor(event);
  // The listener sits on the window, so keys are ignored unless the viewer is the topmost modal.
  // This comes before `preventDefault`, so typing and copying elsewhere keep working.
  if (!action || openModals.get().at(-1) !== MODAL) return;
  event.preventDefault();
  action();
}

/**
 * Calls `run` without arguments, so the click event can't slip in as a parameter; the id, title
 * and children go on to the button.
 */
const Tool = ({ run, ...rest }: { run(): unknown; id?: string; title?: string; children: string }) => (
  <button onClick={() => run()} {...rest} />
);

function Lightbox() {
  const { gallery, index, title, zoomed } = useObservable(lightbox);
  // With no dependencies, the listener is added once per mount and removed at unmount, so
  // reopening doesn't make one key press step twice.
  useLayoutEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
  return (
    <>
      <header>
        <h2 id={`${MODAL}-title`}>
          <span id="lightbox-caption">
            <Icon emoji="🖼️" /> {title}
          </span>
        </h2>
        {gallery.length > 1 && (
          <span id="lightbox-counter">
            {index + 1} / {gallery.length}장
          </span>
        )}
        <div class="lightbox-tools">
          {gallery.length > 1 && (
            <>
              <Tool id="lightbox-prev" run={() => stepLightboxImage(-1)}>
                ‹ 이전
              </Tool>
              <Tool id="lightbox-next" run={() => stepLightboxImage(1)}>
                다음 ›
              </Tool>
            </>
          )}
          <Tool title="반시계방향 90도 회전" run={() => rotateCurrentLightboxImage(-90)}>
            ↺ 좌회전
          </Tool>
          <Tool title="시계방향 90도 회전" run={() => rotateCurrentLightboxImage(90)}>
            ↻ 우회전
          </Tool>
          <Tool id="lightbox-zoom-btn" title="원본 크게 확대 / 화면 맞춤 전환" run={toggleLightboxZoom}>
            {zoomed ? '🔎 기본크기' : '🔍 크게확대'}
          </Tool>
          <Tool
            title="클립보드에 이미지 복사 (일러스트·포토샵·카톡에서 Ctrl+V)"
            run={copyCurrentLightboxImage}
          >
            복사
          </Tool>
          <Tool title="내 PC에 파일로 저장" run={saveCurrentLightboxImage}>
            저장
          </Tool>
        </div>
        <Tool id="lightbox-close" title="닫기" run={close}>
          ✕
        </Tool>
      </header>
      <div class={zoomed ? 'lightbox-stage zoomed' : 'lightbox-stage'} onClick={close}>
        <img
          id="lightbox-img"
          src={shownImage()}
          alt="첨부 이미지"
          title="클릭: 크게 확대/축소 · 우클릭: 클립보드에 즉시 복사됩니다"
          onClick={(click) => {
            // The stage around the picture closes the viewer on a click, so without this a click
            // to zoom would close it too.
            click.stopPropagation();
            toggleLightboxZoom();
          }}
          onContextMenu={(click) => {
            // Suppresses the browser's own image menu, since a right click copies at once.
            click.preventDefault();
            void copyCurrentLightboxImage();
          }}
        />
      </div>
    </>
  );
}

/**
 * Wraps the content in the modal whose id `showModal`, `closeModal` and the key handler use.
 */
export const LightboxModal = () => (
  <Modal id={MODAL} class="lightbox" closesUnasked>
    <Lightbox />
  </Modal>
);
