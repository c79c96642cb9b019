/*
 * Renders the memo of an event and the pictures attached to it. Both live in eventDraft: the text
 * is bound to it directly, while chosen files go through attachChosenFiles and the buttons of the
 * strip call the photo commands. The draft's images then render the strip anew, so this component
 * keeps no list of its own.
 */
import { ATTACHABLE_TYPES } from '../../books/attachment';
import { callCommand } from '../../core/command';
import { ImageStrip } from '../../images/image-strip';
import {
  Field,
  FileButton,
  quietEmoji,
  Section,
  SmallButton,
  Spacer,
  TextArea,
  Toolbar,
  useObservable,
} from '../../ui';
import { eventDraft } from './draft';
import { attachChosenFiles } from './incoming-files';
import {
  clearEventImg,
  copyPendingEventImageAt,
  openPendingEventLightbox,
  removeEventImgAt,
  savePendingEventImageAt,
} from './photos';

/**
 * Reaches the measuring tool by the name of its command, without importing it. The index is the
 * picture's position in the draft's images, and tabIndex -1 takes the button out of the tab order.
 */
const measureButton = (index: number) => (
  <button
    tabIndex={-1}
    title="이 현장 사진 바로 사이즈 실측하기"
    onClick={() => callCommand('openPendingEventImageInMesuro', index)}
  >
    📐실측
  </button>
);

export function MemoFields() {
  const { images } = useObservable(eventDraft);
  // The preview, with its button that removes all pictures, exists only while there is at least
  // one.
  return (
    <Section>
      <Field
        id="evt-desc"
        label={
          <>
            상세 메모 / 사진·이미지 첨부{' '}
            <span class="evt-how">(여러 장 선택 · 드래그 · Ctrl+V 연속 붙여넣기 지원)</span>
          </>
        }
      >
        <TextArea {...eventDraft.bind('description')} />
      </Field>
      <Toolbar>
        <FileButton
          id="btn-evt-attach-img"
          inputId="evt-img-file-input"
          size="sm"
          accept={ATTACHABLE_TYPES}
          multiple
          onFiles={attachChosenFiles}
        >
          📷 사진/이미지/파일 첨부 (+추가)
        </FileButton>
      </Toolbar>
      {images.length > 0 && (
        <div id="evt-img-preview-wrap">
          <Toolbar>
            <span class="evt-label">{quietEmoji(`📷 첨부 이미지 ${images.length}장`)}</span>
            <Spacer />
            <SmallButton variant="ghost" onClick={() => clearEventImg()}>
              전체 삭제
            </SmallButton>
          </Toolbar>
          <ImageStrip
            images={images}
            onOpen={openPendingEventLightbox}
            onCopy={copyPendingEventImageAt}
            onSave={savePendingEventImageAt}
            onRemove={removeEventImgAt}
            actions={measureButton}
          />
        </div>
      )}
    </Section>
  );
}
