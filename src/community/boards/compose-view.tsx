/*
 * Draws the writing form of one board and keeps no state of its own. What the user types, drops or
 * pastes goes into the draft of the Compose object handed in, and both components observe that
 * draft, so a change made by a paste or a finished submit shows at once. The board's kind decides
 * which fields, labels, ids and picture tools appear, which lets one form serve boards with quite
 * different posts.
 */
import { estimateDataUrlKB } from '../../core/device/images';
import { openImageLightbox } from '../../images/lightbox';
import {
  Button,
  cx,
  Field,
  FileButton,
  FormGrid,
  Segmented,
  Select,
  SmallButton,
  Spacer,
  TextArea,
  TextInput,
  Toolbar,
  useObservable,
  usePictureIntake,
} from '../../ui';
import type { Compose } from './compose';
import { isPriceType } from './kinds';
import { LedgerItems } from './ledger-items';
import { REGIONS } from './post';

const VISIBILITIES = { public: '🌐 전체공개', private: '🔒 비공개(나만보기)' };

function Images({ compose }: { compose: Compose }) {
  const { images } = useObservable(compose.draft);
  const { source, form } = compose.board.kind;
  // Order matters in the gallery, where the first picture is the cover: there the number under a
  // later picture is a button that moves it to the front. Elsewhere the number is plain text.
  const isGallery = source === 'gallery';
  const title = isGallery ? '갤러리 업로드 사진 미리보기' : '첨부 사진 미리보기';
  return (
    <>
      <Toolbar>
        <FileButton size="sm" accept="image/*" multiple onFiles={compose.takeFiles}>
          📷 사진 첨부
        </FileButton>
        <SmallButton onClick={compose.paste}>📋 붙여넣기</SmallButton>
        {images.length > 0 && (
          <SmallButton
            id={`btn-clear-${form.prefix.replace('dph-', '')}-imgs`}
            variant="ghost"
            onClick={compose.clearImages}
          >
            전체 삭제
          </SmallButton>
        )}
      </Toolbar>
      {images.length > 0 && (
        <ul id={`${form.prefix}-img-preview-list`} class="dph-compose-images">
          {images.map((image, i) => (
            <li key={image}>
              <button onClick={() => openImageLightbox(images, title, i)}>
                <img src={image} alt={isGallery ? `갤러리 사진 ${i + 1}` : `첨부 ${i + 1}`} />
              </button>
              {isGallery && i > 0 ? (
                <button
                  title="클릭 시 대표 썸네일(1번)로 지정 (초경량 자동압축 완료)"
                  onClick={() => compose.promoteImage(i)}
                >
                  #{i + 1}
                </button>
              ) : (
                <span>{isGallery ? '★대표' : `#${i + 1}`}</span>
              )}
              <small>{estimateDataUrlKB(image)}KB</small>
              <button title="이 사진 제거" onClick={() => compose.removeImage(i)}>
                ✕
              </button>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

/**
 * The order in which the optional fields are drawn. A key without a label in the kind is skipped
 * and its draft value stays as it was. Region and text are absent because they have their own
 * markup below.
 */
const TEXTS = ['title', 'subRegion', 'spec', 'price', 'contact', 'url', 'nickname'] as const;

export function ComposeFields({ compose }: { compose: Compose }) {
  const { kind } = compose.board;
  const { form } = kind;
  const { draft } = compose;
  // Observed for the lounge's price field, which is dimmed while the chosen category isn't a price
  // type, yet can still be filled.
  const { category } = useObservable(draft);
  const { isOver, areaProps } = usePictureIntake(compose.takeFiles);
  // Takes the kind's own name for a field, else the key in lower case: the lounge's category gives
  // "dph-lounge-type", its title "dph-lounge-title". The title's id must keep this shape, because
  // toggle in compose.ts looks it up to focus it.
  const idOf = (key: keyof typeof form.ids) => `${form.prefix}-${form.ids[key] ?? key.toLowerCase()}`;
  // The hook above runs for each board, as hooks must; a board that takes no pictures just doesn't
  // get its drop handlers.
  const intake = form.mostImages ? areaProps : {};
  return (
    <div class={cx('dph-compose', isOver && 'drag-active')} {...intake}>
      <Segmented id={`${form.prefix}-vis`} {...draft.bind('visibility')} options={VISIBILITIES} />
      {kind.source === 'lounge' && <LedgerItems compose={compose} />}
      <FormGrid>
        <Field id={idOf('category')} label="분류">
          <Select {...draft.bind('category')} options={kind.categories} />
        </Field>
        <Field id={idOf('region')} label="지역">
          {form.region.isChosen ? (
            <Select {...draft.bind('region')} options={[...new Set([form.region.value, ...REGIONS])]} />
          ) : (
            <TextInput {...draft.bind('region')} />
          )}
        </Field>
        {TEXTS.map(
          (key) =>
            form.labels[key] && (
              <Field
                key={key}
                id={idOf(key)}
                label={form.labels[key]}
                class={cx(key === 'price' && kind.source === 'lounge' && !isPriceType(category) && 'dimmed')}
              >
                <TextInput {...draft.bind(key)} />
              </Field>
            ),
        )}
        <Field id={idOf('text')} label={form.labels.text!} span="full">
          <TextArea {...draft.bind('text')} rows={4} />
        </Field>
      </FormGrid>
      {form.mostImages > 0 && <Images compose={compose} />}
      <Toolbar>
        <Spacer />
        <Button onClick={() => void compose.toggle(false)}>닫기</Button>
        <Button id={`btn-submit-${kind.source}-post`} variant="primary" onClick={compose.submit}>
          {form.submit}
        </Button>
      </Toolbar>
    </div>
  );
}
