import { useRef } from 'preact/hooks';
import { ATTACHABLE_TYPES } from '../../books/attachment';
import { callCommand } from '../../core/command';
import { ImageStrip } from '../../images/image-strip';
import { Button, Field, Icon, runAction, Section, Spacer, TextArea, Toolbar, useObservable } from '../../ui';
import { eventDraft } from './draft';
import { attachChosenFiles } from './incoming-files';
import {
  clearEventImg,
  copyPendingEventImageAt,
  openPendingEventLightbox,
  removeEventImgAt,
  savePendingEventImageAt,
} from './photos';

const measureButton = (index: number) => (
  <button
    type="button"
    tabIndex={-1}
    title="이 현장 사진 바로 사이즈 실측하기"
    onClick={() => callCommand('openPendingEventImageInMesuro', index)}
  >
    📐실측
  </button>
);

function takeChosenFiles(input: HTMLInputElement) {
  const files = [...(input.files ?? [])];
  // Emptied, so that the same file can be chosen again.
  input.value = '';
  void runAction(() => attachChosenFiles(files));
}

export function MemoFields() {
  const { images } = useObservable(eventDraft);
  const picker = useRef<HTMLInputElement>(null);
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
        <Button id="btn-evt-attach-img" size="sm" onClick={() => picker.current?.click()}>
          📷 사진/이미지/파일 첨부 (+추가)
        </Button>
        <input
          ref={picker}
          id="evt-img-file-input"
          type="file"
          accept={ATTACHABLE_TYPES}
          multiple
          hidden
          onChange={(event) => takeChosenFiles(event.currentTarget)}
        />
      </Toolbar>
      {images.length > 0 && (
        <div id="evt-img-preview-wrap">
          <Toolbar>
            <span class="evt-label">
              <Icon emoji="📷" /> 첨부 이미지 {images.length}장
            </span>
            <Spacer />
            <Button variant="ghost" size="sm" onClick={() => clearEventImg()}>
              전체 삭제
            </Button>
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
