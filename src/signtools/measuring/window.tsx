/** The measuring workspace: the editor with the way in from a job's photos and the ways out. */
import './window.css';
import { useEffect, useMemo, useState } from 'preact/hooks';
import {
  ActionMenu,
  Button,
  Modal,
  ModalContent,
  quietEmoji,
  useObservable,
  usePhoneLayout,
  useRows,
} from '../../ui';
import { FIRST_HINT, type MesuroSummary } from './bridge';
import { describeJob, eventPhotoChoices, type PhotoChoice, photoValue } from './event-photos';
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
import { openMaterialCalculator, openPhotoReport, openProofStudioWith } from './outside-slots';

const TONES = { warn: 'tone-warn', ok: 'tone-success', info: 'tone-muted' };

function Advisor() {
  const [{ advisorBadge, advisorTone }, show] = useState<MesuroSummary>(() => getMesuroBridge().getSummary());
  useEffect(() => {
    const listen = (event: MessageEvent<SyncMessage | undefined>) => {
      if (event.data?.type === 'MESURO_SYNC' && event.data.summary && isFromEditor(event))
        show(event.data.summary);
    };
    window.addEventListener('message', listen);
    return () => window.removeEventListener('message', listen);
  }, []);
  const text = advisorBadge || FIRST_HINT;
  return (
    <span id="zrw-live-advisor" class={TONES[advisorTone]} title={text} role="status">
      {text}
    </span>
  );
}

const Group = ({ label, choices }: { label: string; choices: readonly PhotoChoice[] }) =>
  choices.length > 0 ? (
    <optgroup label={label}>
      {choices.map(({ value, text }) => (
        <option key={value} value={value}>
          {text}
        </option>
      ))}
    </optgroup>
  ) : null;

function EventPhotoPicker() {
  const revision = useRows('cal_events');
  const { photos, without } = useMemo(() => eventPhotoChoices(), [revision]);
  const { eventId, picked } = useObservable(link);
  const listed = [picked, photoValue(eventId, 'none')].find((wanted) =>
    [...photos, ...without].some(({ value }) => value === wanted),
  );
  // An older job is offered too while it is linked: a save goes there.
  const older = listed ? undefined : linkedEvent();
  return (
    <select
      id="zrw-event-photo-select"
      aria-label="일정 현장사진"
      value={listed ?? (older ? picked : '')}
      onChange={(event) => void onMesuroEventPhotoSelected(event.currentTarget.value)}
    >
      <option value="">📂 달력 일정 현장사진 불러오기 / 연결...</option>
      {older && <option value={picked}>📌 {describeJob(older)}</option>}
      <Group label="📷 현장 사진이 첨부된 일정 (클릭 시 캔버스에 즉시 로드)" choices={photos} />
      <Group label="📌 사진 없는 최근 일정 (실측 결과 저장용 연결)" choices={without} />
    </select>
  );
}

function HandOvers() {
  const isPhone = usePhoneLayout();
  const own = [
    { label: '📋 치수사진 복사(Ctrl+V)', onClick: () => copyMesuroAnnotatedToClipboard() },
    { label: '📅 일정에 실측저장', onClick: () => saveMesuroToCalendarEvent() },
  ];
  const others = [
    openMaterialCalculator.isFilled && {
      label: '🧮 자재·원가계산',
      onClick: () => openMaterialCalcFromMeasure(),
    },
    openProofStudioWith.isFilled && { label: '🎨 시안카드로', onClick: () => sendMesuroToProofStudio() },
    openPhotoReport.isFilled && { label: '📸 사진대지로', onClick: () => sendMesuroToPhotoReport() },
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
      <Button variant="primary" onClick={() => sendMesuroToQuoteStudio()}>
        🧾 실측치수 → 견적작성
      </Button>
    </>
  );
}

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
