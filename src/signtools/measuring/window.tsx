/** The measuring workspace: the editor with the way in from a job's photos and the ways out. */
import './window.css';
import { useEffect, useState } from 'preact/hooks';
import { userChanged } from '../../core/app-events';
import { hasFinancePermission } from '../../core/user/rights';
import {
  ActionMenu,
  Button,
  Modal,
  ModalContent,
  quietEmoji,
  useEmitter,
  useObservable,
  usePhoneLayout,
  useRows,
} from '../../ui';
import { JobPicker } from '../job-picker';
import { FIRST_HINT, type MesuroSummary } from './bridge';
import { describeJob, isMeasured, photoChoicesOf } from './event-photos';
import { EditorFrame, getMesuroBridge, isFromEditor, type SyncMessage } from './frame';
import {
  copyMesuroAnnotatedToClipboard,
  openMaterialCalcFromMeasure,
  saveMesuroToCalendarEvent,
  sendMesuroToPhotoReport,
  sendMesuroToProofStudio,
  sendMesuroToQuoteStudio,
} from './hand-overs';
import {
  closeMesuroWorkspaceModal,
  link,
  linkedEvent,
  MEASURING_MODAL,
  onMesuroEventPhotoSelected,
  returnToForm,
} from './link';

/**
 * The class for each tone that a summary can carry.
 */
const TONES = { warn: 'tone-warn', ok: 'tone-success', info: 'tone-muted' };

/**
 * Starts with the summary that the bridge gives at the first render. After that, each sync message
 * from the editor replaces it as a whole.
 */
function Advisor() {
  const [{ advisorBadge, advisorTone }, show] = useState<MesuroSummary>(() => getMesuroBridge().getSummary());
  useEffect(() => {
    const listen = (event: MessageEvent<SyncMessage | undefined>) => {
      // Any window can post a message here, so the type alone is not enough: the sender has to be
      // the editor too.
      if (event.data?.type === 'MESURO_SYNC' && event.data.summary && isFromEditor(event))
        show(event.data.summary);
    };
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, []);
  // An empty hint falls back to the first one, so the line never stands blank.
  const text = advisorBadge || FIRST_HINT;
  return (
    <span id="zrw-live-advisor" class={TONES[advisorTone]} title={text} role="status">
      {text}
    </span>
  );
}

/**
 * Draws itself again when event rows or the link change, and looks up the linked event anew each
 * time, so a renamed job shows its new name.
 */
function EventPhotoPicker() {
  useRows('cal_events');
  const { picked } = useObservable(link);
  const event = linkedEvent();
  const choices = event ? photoChoicesOf(event) : [];
  // The photo that was picked gives the label. If it is not among the choices, the job itself
  // does, and without a job the empty text leaves room for the placeholder.
  const chosen =
    choices.find(({ value }) => value === picked)?.label ?? (event ? `📌 ${describeJob(event)}` : '');
  return (
    <JobPicker
      id="zrw-event-photo-select"
      label="일정 현장사진"
      placeholder="📂 달력 일정 현장사진 불러오기 / 연결..."
      chosen={chosen}
      isOffered={isMeasured}
      choicesOf={photoChoicesOf}
      onPick={onMesuroEventPhotoSelected}
    />
  );
}

function HandOvers() {
  const isPhone = usePhoneLayout();
  // The permission is read by a plain call, so only a new render on a change of user brings the
  // buttons up to date.
  useEmitter(userChanged);
  const copy = { label: '📋 치수사진 복사(Ctrl+V)', onClick: () => copyMesuroAnnotatedToClipboard() };
  const save = { label: '📅 일정에 실측저장', onClick: () => saveMesuroToCalendarEvent() };
  const quote = { label: '🧾 실측치수 → 견적작성', onClick: () => sendMesuroToQuoteStudio() };
  // Whoever measures for others writes no quote: the sizes go to the job.
  const mayQuote = hasFinancePermission();
  // Saving is offered exactly once: beside the quote button for those who may quote, and as the
  // main button for the others. On a phone the menu thus holds five entries or four.
  const own = mayQuote ? [copy, save] : [copy];
  const main = mayQuote ? quote : save;
  const others = [
    { label: '🧮 자재·원가계산', onClick: () => openMaterialCalcFromMeasure() },
    { label: '🎨 시안카드로', onClick: () => sendMesuroToProofStudio() },
    { label: '📸 사진대지로', onClick: () => sendMesuroToPhotoReport() },
  ];
  return (
    <>
      {!isPhone &&
        own.map(({ label, onClick }) => (
          <Button key={label} onClick={onClick}>
            {quietEmoji(label)}
          </Button>
        ))}
      <ActionMenu label="보내기" items={isPhone ? [...own, ...others] : others} />
      <Button variant="primary" onClick={main.onClick}>
        {main.label}
      </Button>
    </>
  );
}

/**
 * The close button goes through closeMesuroWorkspaceModal, while returnToForm is tied to the
 * closing of the modal itself.
 */
export const MeasuringWindow = () => (
  <Modal
    id={MEASURING_MODAL}
    size="xl"
    width="min(97vw, 1720px)"
    class="modal-dense measuring"
    onClose={returnToForm}
  >
    <ModalContent
      title="📐 MESURO · 간판 사진 실측기"
      subtitle={<Advisor />}
      close={{ label: '달력으로 ✕', onClick: closeMesuroWorkspaceModal }}
    >
      <div class="measuring-bar">
        <EventPhotoPicker />
        <HandOvers />
      </div>
      <EditorFrame />
    </ModalContent>
  </Modal>
);
