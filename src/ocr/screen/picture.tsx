/** The left side: taking a picture in, and what was read from it. */
import {
  ActionMenu,
  Button,
  cx,
  Disclosure,
  FileButton,
  firstPicture,
  isTouchScreen,
  quietEmoji,
  SmallButton,
  TextArea,
  Toolbar,
  useObservable,
  usePhoneLayout,
  usePictureIntake,
} from '../../ui';
import {
  openOcrPreviewLightbox,
  pasteImageIntoOcrStudio,
  readChosenFile,
  readPastedPicture,
  rotateOcrCurrentImage,
  runPaddleOcrOnCurrentImage,
} from '../read';
import { parseOcrRawTextManual } from '../studio/fill';
import { resetOcrStudioForm } from '../studio/open';
import { ocrDraft, studio } from '../studio/state';

/**
 * Takes just `progress` out of the studio's state; null there removes the box altogether, which is
 * also how the end of a scan can be seen from outside.
 */
function Progress() {
  const progress = useObservable(studio, ({ progress }) => progress);
  if (!progress) return null;
  // Keeps the bar between 5 and 100: 2.4 is rounded to 2 and shown as 5, so a scan that has barely
  // begun is visible, and 103 is shown as 100. Number and bar share this value and so agree.
  const percent = Math.min(100, Math.max(5, Math.round(progress.percent)));
  return (
    <div id="ocr-progress-box" role="status">
      <span id="ocr-progress-status">{progress.text}</span>
      <span id="ocr-progress-pct">{percent}%</span>
      <progress id="ocr-progress-bar" max={100} value={percent} />
    </div>
  );
}

/**
 * Opens the file dialog by clicking the input of the second FileButton in PicturePane. The id here
 * and its `inputId` must stay the same; where no such element is found, the click does nothing.
 */
const chooseFile = () => document.getElementById('ocr-file-input')?.click();

function DropZone() {
  const image = useObservable(studio, ({ image }) => image);
  // Dropped pictures take the way of pasted ones, and one picture is read however many come. The
  // `!` rests on the hook calling back with a list that holds a picture.
  const { isOver, areaProps } = usePictureIntake((pictures) => readPastedPicture(firstPicture(pictures)!));
  return (
    <div id="ocr-image-dropzone" class={cx(isOver && 'over')} {...areaProps}>
      {image ? (
        <img id="ocr-preview-img" src={image} alt="판독할 문서" onClick={() => openOcrPreviewLightbox()} />
      ) : (
        <button id="ocr-empty-placeholder" onClick={chooseFile}>
          <span aria-hidden="true">🧾📸</span>
          <strong>여기를 터치하여 거래명세표·영수증 사진을 찍거나 선택하세요</strong>
          <small>사진을 올리면 상하좌우 방향을 자동으로 똑바로 회전시켜 정밀 판독합니다!</small>
          {!isTouchScreen() && <small>PC에서는 카톡으로 받은 명세표 복사 후 Ctrl + V를 누르세요!</small>}
        </button>
      )}
    </div>
  );
}

/** Here nothing is waited for: whoever takes a better photo or turns it again need not let the scan end first. */
const read = ([file]: File[]) => {
  // A file dialog can hand over an empty list, which leaves `file` undefined and the current
  // picture as it is.
  if (file) void readChosenFile(file);
};

/**
 * Built once, outside the component, so the menu gets the same array at each drawing. Clearing is
 * wrapped so that `resetOcrStudioForm` is called without arguments, whatever the menu passes on.
 */
const RARE_ACTIONS = [
  { label: '🐼 PaddleOCR 판독', onClick: runPaddleOcrOnCurrentImage },
  { label: '🗑️ 지우기', onClick: () => resetOcrStudioForm() },
];

/**
 * Mounted by PicturePane while there is a picture, so the handlers have one to work on. The turns
 * are signed quarter turns in degrees: -90 to the left, 90 to the right.
 */
const PictureTools = () => (
  <Toolbar class="ocr-picture-tools">
    <SmallButton title="좌회전" aria-label="↺ 좌회전" onClick={() => void rotateOcrCurrentImage(-90)}>
      ↺
    </SmallButton>
    <SmallButton title="우회전" aria-label="↻ 우회전" onClick={() => void rotateOcrCurrentImage(90)}>
      ↻
    </SmallButton>
    <SmallButton id="ocr-preview-zoom-btn" onClick={() => openOcrPreviewLightbox()}>
      🔍 원본 크게 확대
    </SmallButton>
    <ActionMenu size="sm" items={RARE_ACTIONS} />
  </Toolbar>
);

/**
 * Lays out intake, progress, picture and raw text. Both file buttons end in `read`; the paste
 * button goes its own way through the clipboard.
 */
export function PicturePane() {
  // Reduced to a yes or no: a picture that is turned or replaced gives the same value as before.
  const hasPicture = useObservable(studio, ({ image }) => Boolean(image));
  // Without a picture, the form is checked against the text that was pasted.
  const hasText = useObservable(studio, ({ image, chips }) => !image && chips.length > 0);
  // Off a phone the camera button is hidden by a class, not left out, so its input stays in the
  // page.
  const isPhone = usePhoneLayout();
  return (
    <section class={cx('ocr-picture', hasPicture && 'has-picture', hasText && 'has-text')}>
      <h3>{quietEmoji('1️⃣ 거래명세표 · 영수증 사진 촬영 / 첨부')}</h3>
      <Toolbar class="ocr-intake">
        <FileButton
          inputId="ocr-camera-input"
          accept="image/*"
          capture="environment"
          class={cx('ocr-camera', !isPhone && 'hidden')}
          onFiles={read}
        >
          📸 휴대폰 카메라 촬영
        </FileButton>
        <FileButton inputId="ocr-file-input" accept="image/*" onFiles={read}>
          🖼️ 사진첩 / 파일 선택
        </FileButton>
        <Button onClick={() => void pasteImageIntoOcrStudio()}>📋 카톡 캡처 붙여넣기(Ctrl+V)</Button>
      </Toolbar>
      <Progress />
      <DropZone />
      {hasPicture && <PictureTools />}
      <RawText isOpen={hasText} />
    </section>
  );
}

/**
 * Opens by itself when a pasted text was read without a picture, since `isOpen` then turns true.
 * With a picture the text stays folded until someone asks for it.
 */
function RawText({ isOpen }: { isOpen: boolean }) {
  // The result is dropped on purpose. The call subscribes this component to the raw text, so that
  // what a scan writes there shows up in the field that `bind` feeds.
  useObservable(ocrDraft, () => ocrDraft.get().rawText);
  return (
    <Disclosure title="📝 추출된 원본 텍스트 보기 / 카톡 내역 붙여넣어 분석하기" open={isOpen}>
      <TextArea
        id="ocr-raw-text"
        aria-label="원본 텍스트"
        rows={6}
        placeholder="사진에서 읽은 원본 글자가 이곳에 표시됩니다. (카톡/문자로 받은 거래내역을 붙여넣고 [위 텍스트로 항목 다시 추출]을 눌러도 자동 분류됩니다)"
        {...ocrDraft.bind('rawText')}
      />
      <Button onClick={() => parseOcrRawTextManual()}>⚡ 위 텍스트로 항목 다시 추출</Button>
    </Disclosure>
  );
}
