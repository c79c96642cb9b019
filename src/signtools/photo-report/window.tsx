/** The report's window: the job's facts on one side, its photos on the other. */
import { readable } from '../../books/readable';
import './window.css';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { PartyInput } from '../../smartinput/lists/party-list';
import {
  Badge,
  Button,
  Columns,
  cx,
  DateInput,
  Field,
  FileButton,
  FoldedOnPhone,
  FormGrid,
  Icon,
  Modal,
  ModalContent,
  Select,
  SmallButton,
  Spacer,
  Stack,
  TextArea,
  TextInput,
  Toolbar,
  useObservable,
  usePictureIntake,
  useRows,
} from '../../ui';
import { JobPicker } from '../job-picker';
import { imageCountLabel } from '../jobs';
import { openPhotoCardStudioModal } from '../photo-cards/studio';
import {
  autoLabelPhotoReportPairs,
  clearAllPhotoReportPhotos,
  closePhotoReportModal,
  handlePhotoReportFiles,
  movePhotoReportItem,
  onSelectPhotoReportEvent,
  removePhotoReportItem,
  resetPhotoReportForm,
  unreadPhotos,
  updatePhotoReportItemCaption,
  updatePhotoReportItemStage,
} from './commands';
import {
  DOCUMENT_TITLES,
  LAYOUTS,
  PHOTO_FITS,
  PHOTO_REPORT_MODAL,
  type PhotoReportItem,
  pageCount,
  reportDraft,
  STAGE_PRESETS,
} from './report';
import { generatePhotoReportPrintable } from './sheet';

/**
 * Builds the one-line text for a job, used both for the picker's choices and for the chosen value,
 * so the two match. A job without a start date keeps its empty brackets, "() ", and one whose
 * readable title is blank shows as "일정".
 */
function describe(event: CalendarEvent): string {
  const client = event.client_name ? `[${event.client_name}] ` : '';
  // The callback words the count. With three pictures it gives " [📷사진 3장]", leading space
  // included, so it can follow the title directly.
  const photos = imageCountLabel(event, (count) => ` [📷사진 ${count}장]`);
  return `(${event.start_date ?? ''}) ${client}${readable(event).title || '일정'}${photos}`;
}

function EventSelect() {
  // The result is not used. The call is here for its effect on rendering, since findRow below is a
  // plain lookup and not a hook.
  useRows('cal_events');
  // The draft holds just the job's id, so the row is looked up again on each render and the label
  // shows the row's current data. The selector narrows what is read to that id.
  const event = findRow(
    'cal_events',
    useObservable(reportDraft, (report) => report.eventId),
  );
  // An id that finds no row gives an empty `chosen`, so the placeholder can show. Picking goes
  // through the command, which gets the job and not its label.
  return (
    <JobPicker
      id="pr-event-select"
      placeholder="일정을 선택하면 거래처·건명·첨부사진 자동 입력"
      chosen={event ? describe(event) : ''}
      choicesOf={(each) => [{ value: each.id, label: describe(each) }]}
      onPick={onSelectPhotoReportEvent}
    />
  );
}

function JobFields() {
  // Read without a selector and without using the value, because the fields below take theirs
  // through reportDraft.bind. Without this line the component itself would have no subscription to
  // the draft.
  useObservable(reportDraft);
  return (
    <FoldedOnPhone title="🧾 공사 정보 · 문서 양식">
      <FormGrid class="report-fields">
        <Field id="pr-event-select" label="📅 일정에서 불러오기" span="full">
          <EventSelect />
        </Field>
        <Field id="pr-client" label="발주처 (수신)">
          <PartyInput side="any" {...reportDraft.bind('client')} placeholder="예: 하늘구청 시설관리과" />
        </Field>
        <Field id="pr-date" label="시공(준공)일자">
          <DateInput {...reportDraft.bind('date')} />
        </Field>
        <Field id="pr-project" label="공사명 (건명)" span="full">
          <TextInput {...reportDraft.bind('project')} placeholder="예: 본관 정면 채널간판 제작·설치" />
        </Field>
        <Field id="pr-location" label="시공 장소" span="full">
          <TextInput {...reportDraft.bind('location')} />
        </Field>
        <Field id="pr-note" label="특기사항 및 확인 소견" span="full">
          <TextArea rows={2} {...reportDraft.bind('note')} placeholder="마지막 장에 인쇄됩니다" />
        </Field>
        <Field id="pr-doc-title" label="문서 제목" span="full">
          <Select {...reportDraft.bind('docTitle')} options={DOCUMENT_TITLES} />
        </Field>
        <Field id="pr-layout-mode" label="사진 배치" span="full">
          <Select {...reportDraft.bind('layout')} options={LAYOUTS} />
        </Field>
        <Field id="pr-img-fit" label="사진 맞춤" span="full">
          <Select {...reportDraft.bind('fit')} options={PHOTO_FITS} />
        </Field>
      </FormGrid>
      <SmallButton variant="ghost" onClick={() => resetPhotoReportForm()}>
        ↺ 새로 비우기
      </SmallButton>
    </FoldedOnPhone>
  );
}

/**
 * Turns the stage's wording into a class name for the card. The order of the tests decides mixed
 * wordings: "철거 완료" matches both patterns and comes out as 'before', because 철거 is tested first.
 * Wording that matches neither pattern gives 'progress'.
 */
function kindOf(stage: string) {
  if (/전|철거/.test(stage)) return 'before';
  return /완료|마감/.test(stage) ? 'after' : 'progress';
}

/**
 * A photo is addressed by its position, which is what the commands for moving, removing, stage and
 * caption receive. The index must therefore be the photo's current place in the draft's list, not
 * a stable id. It starts at 0, while the number shown starts at 1.
 */
function PhotoCard({ photo, index, isLast }: { photo: PhotoReportItem; index: number; isLast: boolean }) {
  const { src, stage, caption } = photo;
  // The first card can't move forward and the last can't move back, so the buttons don't ask for a
  // position outside the list. The stage and caption inputs hold no state of their own: they show
  // the photo's values and hand changes to the commands.
  return (
    <li class={cx('report-photo', kindOf(stage))}>
      <div class="report-picture">
        <img src={src} alt={`${index + 1}번 사진`} decoding="async" draggable={false} />
        <span class="stage-pill">
          #{index + 1} {stage}
        </span>
        <div class="photo-actions">
          <button title="앞으로 이동" disabled={!index} onClick={() => movePhotoReportItem(index, -1)}>
            ◀
          </button>
          <button title="뒤로 이동" disabled={isLast} onClick={() => movePhotoReportItem(index, 1)}>
            ▶
          </button>
          <button title="사진 삭제" onClick={() => removePhotoReportItem(index)}>
            ✕
          </button>
        </div>
      </div>
      <Select
        aria-label="공정 구분"
        value={stage}
        onChange={(next) => updatePhotoReportItemStage(index, next)}
        options={STAGE_PRESETS}
      />
      <TextInput
        aria-label="사진 설명"
        placeholder="사진 설명 (예: 정면 채널간판 설치 완료)"
        value={caption}
        onChange={(text) => updatePhotoReportItemCaption(index, text)}
      />
    </li>
  );
}

function Photos() {
  // Selects the photo list alone, because the job's text fields don't matter here.
  const photos = useObservable(reportDraft, ({ prPhotos }) => prPhotos);
  // Photos still being read are counted apart from the draft. The count drives the progress line,
  // and while it is above zero the empty-state hint stays hidden, so a first upload doesn't look
  // like an empty report.
  const unread = useObservable(unreadPhotos);
  // Pictures that arrive through the drop area go to the same handler as those from the two file
  // buttons, so there is one way into the draft. areaProps must stay on the drop area's element
  // for this to work.
  const { isOver, areaProps } = usePictureIntake(handlePhotoReportFiles);
  // The hint button opens the file dialog by clicking the input with id "pr-file-input", so that
  // id has to match the first FileButton's inputId. Cards are keyed by position: after a move the
  // same cards stay and receive other photos.
  return (
    <Stack grow class="report-photos">
      <Toolbar>
        <FileButton inputId="pr-file-input" accept="image/*" multiple onFiles={handlePhotoReportFiles}>
          🖼️ 사진 여러 장 추가
        </FileButton>
        <FileButton
          inputId="pr-cam-input"
          accept="image/*"
          capture="environment"
          onFiles={handlePhotoReportFiles}
        >
          📷 현장 촬영
        </FileButton>
        {photos.length > 0 && (
          <>
            <Button onClick={() => autoLabelPhotoReportPairs()}>⚡ 전·후 자동짝맞춤</Button>
            <Spacer />
            <Button variant="ghost" onClick={() => clearAllPhotoReportPhotos()}>
              🗑️ 사진 전체비우기
            </Button>
          </>
        )}
      </Toolbar>
      <div id="pr-dropzone" class={cx('grow', isOver && 'over')} {...areaProps}>
        {unread > 0 && (
          <p class="reading" role="status">
            <span class="spinner" /> 사진 {unread}장을 읽고 있습니다...
          </p>
        )}
        {photos.length ? (
          <ul class="report-grid">
            {photos.map((photo, index) => (
              <PhotoCard key={index} photo={photo} index={index} isLast={index === photos.length - 1} />
            ))}
          </ul>
        ) : (
          !unread && (
            <button class="photo-hint" onClick={() => document.getElementById('pr-file-input')?.click()}>
              <span>
                <Icon emoji="📷" /> 이곳을 누르거나 사진을 드래그 / Ctrl+V로 붙여넣어 시공 전·후 사진을
                등록하세요!
              </span>
            </button>
          )
        )}
      </div>
    </Stack>
  );
}

function Footer() {
  // Needs both the photos and the layout, because the page estimate depends on the two together.
  // The estimate is left out for an empty list, which shows just "0장".
  const { prPhotos, layout } = useObservable(reportDraft);
  const { length } = prPhotos;
  // The commands are wrapped in arrow functions so that the click event isn't handed to them as an
  // argument.
  return (
    <>
      <Badge id="pr-photo-count-badge">
        등록된 사진: {length}장{length > 0 && ` (A4 약 ${pageCount(length, layout)}페이지 분량)`}
      </Badge>
      <Spacer />
      <Button onClick={() => closePhotoReportModal()}>닫기</Button>
      <Button onClick={() => openPhotoCardStudioModal()}>
        🎨 블로그·인스타 홍보카드 디자인 스튜디오 (6종 테마)
      </Button>
      <Button variant="primary" onClick={() => generatePhotoReportPrintable()}>
        🖨️ A4 사진대지 보고서 미리보기 · PDF 출력
      </Button>
    </>
  );
}

export const PhotoReportWindow = () => (
  <Modal id={PHOTO_REPORT_MODAL} size="xl" class="photo-report" keepsDraft>
    <ModalContent
      title="📸 관공서 · 프랜차이즈용 『시공 전·후 사진대지 보고서』 3초 생성기"
      footer={<Footer />}
    >
      <Columns grow template="340px 1fr">
        <Stack class="report-form">
          <JobFields />
        </Stack>
        <Photos />
      </Columns>
    </ModalContent>
  </Modal>
);
