/** The studio for the drafts that a customer approves. */
import { readable } from '../../books/readable';
import './window.css';
import { useMemo } from 'preact/hooks';
import { userChanged } from '../../core/app-events';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { shortDay } from '../../core/values/dates';
import { openQuoteSupplierModal } from '../../profile/supplier-form';
import { PartyInput } from '../../smartinput/lists/party-list';
import {
  ActionMenu,
  Badge,
  Button,
  Checkbox,
  Columns,
  cx,
  DateInput,
  Field,
  FileButton,
  FormGrid,
  Icon,
  Modal,
  ModalContent,
  MoneyInput,
  observable,
  quietEmoji,
  Section,
  Segmented,
  Select,
  SmallButton,
  Spacer,
  Stack,
  TextInput,
  Toolbar,
  useEmitter,
  useObservable,
  usePhoneLayout,
  usePictureIntake,
  useRows,
} from '../../ui';
import { useCardCanvas } from '../drawing/use-card';
import { JobPicker } from '../job-picker';
import { hasImages, imageCountLabel } from '../jobs';
import { clientOf } from '../measuring/event-photos';
import {
  clearAllDpsItems,
  type DraftFields,
  dpsState,
  moveDpsItem,
  PROOF_MODAL,
  removeDpsItem,
  renderDesignProofPreview,
  selectDpsLayout,
  selectDpsTheme,
  updateDpsItemField,
} from './board';
import {
  copyDesignProofCardToClipboard,
  downloadDesignProofCardPng,
  printDesignProofCardA4,
  saveDesignProofToSchedule,
  shareDesignProofCardKakaoPdf,
} from './outputs';
import { loadSampleDraftsIntoProofStudio } from './samples';
import type { ProofDraftItem } from './sheet';
import {
  closeDesignProofStudioModal,
  importFromMesuroToProofStudio,
  linkedJob,
  onDpsEventLinkChanged,
  onDpsFilesSelected,
  takePictures,
} from './studio';
import { DPS_LAYOUTS, DPS_THEMES } from './themes';

/**
 * The keys are the values that the board keeps in `fit`, and the texts are only what the select
 * shows. A text can be reworded freely, but a key has to stay in step with the code that reads
 * `fit`.
 */
const FITS = {
  contain_mat: '비율유지 · 고급 매트여백 (안잘림)',
  contain_white: '비율유지 · 순백 대지 (안잘림)',
  contain_dark: '비율유지 · 다크 아트보드 (야간시안)',
  cover: '프레임 꽉 채우기',
};

/**
 * Here the keys are Korean phrases themselves, and it is the key, without emoji or the remark in
 * brackets, that goes into the board's `stage`. Rewording a key therefore changes the stored
 * value, not just the menu.
 */
const STAGES = {
  '1차 시안 제안': '✨ 1차 시안 제안 (검토요청)',
  '수정 시안 확인': '🔄 수정 시안 확인',
  '최종 제작 확정본': '✅ 최종 제작 확정본 (발주용)',
  '현장 시공 시뮬레이션': '📐 현장 시공 시뮬레이션',
};

/**
 * Counted in UTF-16 units by slice, so a Hangul syllable counts as one and most emoji as two.
 */
const TITLE_LENGTH = 22;

/**
 * Used both for the job that is linked now and for each choice in the picker, so the two texts
 * agree. A job with images, a client 하늘카페 and the title 간판 reads as 🖼️, the day in brackets, then
 * "[하늘카페] 간판" and the photo count.
 */
function describe(event: CalendarEvent): string {
  const client = clientOf(event);
  const title = readable(event).title.slice(0, TITLE_LENGTH);
  const photos = imageCountLabel(event, (count) => ` (사진 ${count}장)`);
  const mark = hasImages(event) ? '🖼️' : '📌';
  // With an empty client name the && yields the empty string itself, so the square brackets vanish
  // as well. A missing start date goes to shortDay as an empty string.
  return `${mark} (${shortDay(event.start_date ?? '')}) ${client && `[${client}] `}${title}${photos}`;
}

/**
 * Holds no choice of its own: the board's linkedEventId is the only record of the link, and
 * picking a job goes through onDpsEventLinkChanged, after which the new label comes back from
 * linkedJob.
 */
function EventSelect() {
  // These two calls are here for the re-render alone, and their results are dropped. linkedJob is
  // a plain function that subscribes to nothing, so without them the label would stay old after
  // the job was edited or another one was linked.
  useRows('cal_events');
  useObservable(dpsState, (board) => board.linkedEventId);
  const linked = linkedJob();
  return (
    <JobPicker
      id="dps-event-link-select"
      label="달력 일정 연결"
      placeholder="📅 달력 일정 연결 / 일정 첨부시안 불러오기..."
      chosen={linked ? describe(linked) : ''}
      choicesOf={(event) => [{ value: event.id, label: describe(event) }]}
      onPick={onDpsEventLinkChanged}
    />
  );
}

function DropZone() {
  // Selects a boolean rather than the list, as the clear button depends only on whether there are
  // drafts, not on what they contain.
  const hasDrafts = useObservable(dpsState, ({ items }) => items.length > 0);
  // Pictures that arrive through the area itself go to takePictures, while those chosen with the
  // file button go to onDpsFilesSelected. areaProps has to be spread on the same element that
  // shows the `over` class.
  const { isOver, areaProps } = usePictureIntake(takePictures);
  return (
    <div id="dps-drop-zone" class={cx('section-card', isOver && 'over')} {...areaProps}>
      <h3>
        <Icon emoji="🖼️" /> 시안 이미지 넣기 (여러 장 선택 · 일러스트/포토샵 Ctrl+V 바로 붙여넣기!)
      </h3>
      <Toolbar>
        <FileButton size="sm" inputId="dps-file-input" accept="image/*" multiple onFiles={onDpsFilesSelected}>
          ➕ 시안 이미지 추가
        </FileButton>
        <SmallButton onClick={() => importFromMesuroToProofStudio()}>📐 실측 치수사진 가져오기</SmallButton>
        {hasDrafts && (
          <SmallButton variant="ghost" onClick={() => clearAllDpsItems()}>
            비우기
          </SmallButton>
        )}
      </Toolbar>
      <EventSelect />
    </div>
  );
}

/**
 * One row of the list. It keeps no state: every edit goes to the board by position, and the new
 * text comes back through `item`. `count` is needed only to disable the down arrow on the last
 * row, as `index` does for the up arrow on the first.
 */
function Draft({ item, index, count }: { item: ProofDraftItem; index: number; count: number }) {
  // Ties a text input to one field of this draft. `index` is the position at the time of
  // rendering, so the row must be rendered again after a move or a removal, or an edit would land
  // on a neighbour.
  const bind = (field: keyof DraftFields) => ({
    value: item[field],
    onChange: (text: string) => updateDpsItemField(index, field, text),
  });
  // The price input appears only with the finance permission. Prices are kept as text: the input
  // gets Number(item.price) or 0, and a 0 is written back as an empty string, so "no price" and
  // "zero" are the same thing here.
  return (
    <li class="proof-draft">
      <img src={item.dataUrl} alt="" />
      <span class="draft-name">
        <TextInput aria-label="시안 이름" placeholder="예: A안 · 전면간판" {...bind('label')} />
        <SmallButton icon="▲" title="위로" disabled={!index} onClick={() => moveDpsItem(index, -1)} />
        <SmallButton
          icon="▼"
          title="아래로"
          disabled={index === count - 1}
          onClick={() => moveDpsItem(index, 1)}
        />
        <SmallButton icon="✕" title="삭제" onClick={() => removeDpsItem(index)} />
      </span>
      <TextInput aria-label="규격" placeholder="규격 (예: 600*1800, 4200×950)" {...bind('spec')} />
      <TextInput aria-label="재질" placeholder="재질 (예: PET무광, 갈바+LED)" {...bind('material')} />
      <TextInput aria-label="수량" placeholder="1식" {...bind('qty')} />
      {hasFinancePermission() && (
        <MoneyInput
          aria-label="금액"
          placeholder="금액(선택 입력)"
          value={Number(item.price) || 0}
          onChange={(price) => updateDpsItemField(index, 'price', price ? String(price) : '')}
        />
      )}
    </li>
  );
}

/**
 * Rows are keyed by the draft's id and not by position, so that an input keeps its focus and
 * cursor with its own draft when the list is reordered, while `index` is handed down anew.
 */
function Drafts() {
  // Draft asks hasFinancePermission during rendering, which subscribes to nothing. Rendering this
  // parent again when the user changes makes the price inputs appear or disappear.
  useEmitter(userChanged);
  const items = useObservable(dpsState, (board) => board.items);
  // The list and the hint for an empty board carry the same element id. Only one of them exists at
  // a time, so the id stays unique and can be found in both states.
  return (
    <Section
      title={
        <>
          🗂️ 등록된 시안 컷별 규격 · 사양 (<span id="dps-item-count">{items.length}</span>컷)
        </>
      }
      actions={
        <SmallButton variant="ghost" onClick={() => openQuoteSupplierModal()}>
          🏢 내 상호·로고 설정
        </SmallButton>
      }
    >
      {items.length ? (
        <ul id="dps-items-list">
          {items.map((item, index) => (
            <Draft key={item.id} item={item} index={index} count={items.length} />
          ))}
        </ul>
      ) : (
        <div id="dps-items-list" class="hint">
          아직 등록된 시안 이미지가 없습니다.
          <br />
          상단 <b>[➕ 시안 이미지 추가]</b> 또는 <b>Ctrl+V 붙여넣기</b>, <b>[✨ 샘플 시안 체험]</b>을
          눌러보세요!
          <Button onClick={() => loadSampleDraftsIntoProofStudio()}>✨ 샘플 시안 체험</Button>
        </div>
      )}
    </Section>
  );
}

/**
 * Theme and layout are written at once through selectDpsTheme and selectDpsLayout, while fit and
 * stage are bound straight to the board. There is no apply button: Preview watches the same board
 * and draws again.
 */
function Looks() {
  const { themeId, layoutId } = useObservable(dpsState);
  // The swatch takes the theme's bg1 as its fill and its accent as its border, because several
  // sheets are white or nearly so and would look alike without the border.
  return (
    <>
      <Section title="🎨 고급 시안보드 테마 선택 (6종)">
        <Segmented
          id="dps-theme-grid"
          variant="cards"
          value={themeId}
          onChange={selectDpsTheme}
          options={DPS_THEMES.map(({ id, label, sub, bg1, accent }) => ({
            value: id,
            label: (
              <>
                <span class="swatch" style={{ background: bg1, borderColor: accent }} />
                {quietEmoji(label)}
              </>
            ),
            note: sub,
          }))}
        />
      </Section>
      <Section title="📐 시안 자동 배열 레이아웃 (6종)">
        <Segmented
          id="dps-layout-grid"
          variant="cards"
          value={layoutId}
          onChange={selectDpsLayout}
          options={DPS_LAYOUTS.map(({ id, label, desc }) => ({ value: id, label, note: desc }))}
        />
        <FormGrid>
          <Field id="dps-fit-mode" label="시안 이미지 비율 처리">
            <Select {...dpsState.bind('fit')} options={FITS} />
          </Field>
          <Field id="dps-stage-badge" label="시안 진행 단계 배지">
            <Select {...dpsState.bind('stage')} options={STAGES} />
          </Field>
        </FormGrid>
      </Section>
    </>
  );
}

/**
 * The fields are bound to the board directly and there is no submit step, so each change is at
 * once in the state that the preview and the outputs share.
 */
function Project() {
  // Needed for the price checkbox, which is shown by permission. Hiding it does not reset
  // showsPrices; the board keeps whatever value it had.
  useEmitter(userChanged);
  // The result is dropped on purpose: the fields read through dpsState.bind, and this subscription
  // is what renders them again when the board is changed from elsewhere, for example by linking a
  // job.
  useObservable(dpsState);
  return (
    <Section title="🏢 수신 고객사 · 프로젝트 정보">
      <FormGrid>
        <Field id="dps-client" label="고객사">
          <PartyInput side="any" {...dpsState.bind('client')} placeholder="고객사/상호 (예: 하늘카페)" />
        </Field>
        <Field id="dps-date" label="작성일">
          <DateInput {...dpsState.bind('date')} />
        </Field>
        <Field id="dps-title" label="보드 제목" span="full">
          <TextInput
            {...dpsState.bind('title')}
            placeholder="시안 보드 제목 (예: 전면 LED간판 및 현수막 디자인 시안)"
          />
        </Field>
        <Field id="dps-notice" label="안내 문구" span="full">
          <TextInput
            {...dpsState.bind('notice')}
            placeholder="안내 문구 (비워두면 표준 컨펌 안내문 자동 적용)"
          />
        </Field>
        <Checkbox id="dps-chk-dim" {...dpsState.bind('showsDimensions')}>
          📏 외곽 치수선 표시
        </Checkbox>
        <Checkbox id="dps-chk-spec" {...dpsState.bind('showsSpecs')}>
          📋 하단 사양표 표시
        </Checkbox>
        <Checkbox id="dps-chk-confirm" {...dpsState.bind('showsConfirmation')}>
          ✅ 오탈자 컨펌란 표시
        </Checkbox>
        {hasFinancePermission() && (
          <Checkbox id="dps-chk-price" {...dpsState.bind('showsPrices')}>
            💰 단가/금액 함께 표시
          </Checkbox>
        )}
      </FormGrid>
    </Section>
  );
}

/** `fit`, or a percentage of the picture's pixels. */
const zoom = observable('fit');
/**
 * Values are strings because a select deals in strings. Any value other than 'fit' must be
 * readable by Number, as Preview computes the canvas width from it. The zoom is held outside the
 * component, so it survives when the preview is unmounted.
 */
const ZOOMS = [
  { value: 'fit', label: '화면에 맞춤' },
  { value: '75', label: '75% 보기' },
  { value: '100', label: '100% 원본크기' },
];

/**
 * Drawing and display size are separate. renderDesignProofPreview draws at the card's full
 * resolution, and the zoom only sets a CSS width on the canvas, so changing it doesn't alter the
 * picture's pixels.
 */
function Preview() {
  const board = useObservable(dpsState);
  const mode = useObservable(zoom);
  // The firm's name, logo and number come from its profile, and prices follow the user's rights.
  const revision = useRows('cal_memos') + useEmitter(userChanged);
  // The copy exists for its new identity. When the profile or the user changes, `board` is still
  // the same object, and `revision` in the dependencies is what makes a fresh one for
  // useCardCanvas. The linter-like instinct to drop it as unused would leave an old logo or old
  // prices on the card.
  const shown = useMemo(() => ({ ...board }), [board, revision]);
  // `size` holds the pixels of the drawn card. While its width is 0 the badge shows a fixed text
  // instead of the measurements.
  const { ref, size } = useCardCanvas(shown, renderDesignProofPreview);
  // A card 1600 pixels wide at '75' gives 1600 * 75 / 100 = 1200px. For 'fit' the width stays
  // undefined and the stylesheet decides; otherwise maxWidth is set to 'none', since a limit there
  // would shrink the canvas again.
  const width = mode === 'fit' ? undefined : `${Math.round((size.width * Number(mode)) / 100)}px`;
  return (
    <Stack class="card-preview">
      <Toolbar>
        <h3>
          <Icon emoji="👁️" /> 실시간 고해상도 시안카드 미리보기
        </h3>
        <Badge id="dps-canvas-res-info">
          {size.width ? `${size.width} × ${size.height}px 고해상도` : '1600px HD'}
        </Badge>
        <Field id="dps-zoom-mode" label="표시 배율:" inline class="zoom">
          <Select value={mode} onChange={zoom.set} options={ZOOMS} />
        </Field>
      </Toolbar>
      <div id="dps-preview-scroll" class="card-stage">
        <canvas id="dps-preview-canvas" ref={ref} style={{ width, maxWidth: width ? 'none' : undefined }} />
      </div>
    </Stack>
  );
}

/**
 * The buttons pass no arguments, not even the card: each output function finds what it needs for
 * itself.
 */
function Outputs() {
  const isPhone = usePhoneLayout();
  // Defined once because it has two places: a button of its own on a wide screen, and the first
  // entry of the menu on a phone. In the menu `isPhone && pdf` leaves a false in the list on a
  // wide screen, which ActionMenu has to skip.
  const pdf = { label: '💬 카톡 PDF공유', onClick: () => shareDesignProofCardKakaoPdf() };
  return (
    <Toolbar>
      <Button onClick={() => copyDesignProofCardToClipboard()}>🖼️ 카톡 이미지복사 (Ctrl+V)</Button>
      {!isPhone && <Button onClick={pdf.onClick}>{pdf.label}</Button>}
      <ActionMenu
        label="저장 · 인쇄"
        items={[
          isPhone && pdf,
          { label: '📥 고화질 PNG 저장', onClick: () => downloadDesignProofCardPng() },
          { label: '🖨️ A4 제안서 PDF/인쇄', onClick: () => printDesignProofCardA4() },
        ]}
      />
      <Spacer />
      <Button variant="primary" onClick={() => saveDesignProofToSchedule()}>
        ✅ 일정에 시안저장·컨펌기록
      </Button>
    </Toolbar>
  );
}

/**
 * Form and preview are siblings that never pass each other anything; they meet only in dpsState.
 * The same holds for the outputs above them, so a section can be moved within the window without
 * rewiring.
 */
export const ProofWindow = () => (
  <Modal id={PROOF_MODAL} size="xl" width="min(97vw, 1720px)" class="modal-dense proofs" keepsDraft>
    <ModalContent
      title="🎨 시안 템플릿 · 최종 컨펌카드 스튜디오"
      subtitle="고급 테마 6종 × 자동배열 레이아웃 6종 · 오타/사이즈 분쟁방지 체크란"
      close={{ label: '달력으로 ✕', onClick: () => closeDesignProofStudioModal() }}
    >
      <Outputs />
      <Columns grow template="372px 1fr">
        <Stack class="proof-form">
          <DropZone />
          <Drafts />
          <Looks />
          <Project />
        </Stack>
        <Preview />
      </Columns>
    </ModalContent>
  </Modal>
);
