import './event-modal.css';
import { useLayoutEffect, useMemo } from 'preact/hooks';
import { hasOwnMoneyForm } from '../../books/rules/classify';
import { canEditEvent } from '../../books/visibility';
import { userChanged } from '../../core/app-events';
import { hasFinancePermission } from '../../core/rights';
import { findRow } from '../../core/rows';
import type { CalendarEvent } from '../../core/types';
import { FinanceLockedBanner } from '../../people/finance-banner';
import { Region } from '../../shell/contributions';
import {
  ActionMenu,
  Button,
  closeModal,
  Modal,
  ModalContent,
  Notice,
  Spacer,
  useEmitter,
  useObservable,
} from '../../ui';
import { copyCustomerCareMsgForKakao, scheduleFollowUpByPeriod } from '../actions/follow-up';
import { FOLLOW_UP_PERIODS } from '../actions/follow-up-event';
import { copyEventForKakao, duplicateEvent } from '../actions/quick-actions';
import { QuotePanel } from '../quote-panel/quote-panel';
import { ChecklistSection } from './checklist';
import { ClientFields } from './client-fields';
import { EVENT_MODAL } from './draft';
import { listenForFiles } from './incoming-files';
import { LedgerPanel } from './ledger-panel';
import { MemoFields } from './memo-fields';
import { dayOfForm, mayLeaveForm, openedForm, sourceOfForm } from './open';
import { deleteEventFromModal, saveEventFromModal } from './save';
import { AlertFields, DateFields, PipelineFields, RecurrenceFields } from './schedule-fields';
import { TitleFields } from './title-fields';

const details = (
  <>
    <AlertFields />
    <PipelineFields />
    <Region name="event-details" />
  </>
);

/** What stands in place of the money panels, if they are not for this user or this event. */
function moneyNotice(event: CalendarEvent | undefined) {
  if (!hasFinancePermission()) return <FinanceLockedBanner />;
  if (!event || !hasOwnMoneyForm(event)) return undefined;
  return (
    <Notice>
      전표·고지서·보관 견적의 금액은 각 관리 화면에서 수정합니다. 여기서 저장해도 금액은 바뀌지 않습니다.
    </Notice>
  );
}

const leaving = (go: () => unknown) => async () => void ((await mayLeaveForm()) && (await go()));

/** `id` is that of a stored event that the user may change. */
const Footer = ({ id }: { id: string | undefined }) => (
  <>
    <div class="evt-more-actions">
      {id && (
        <>
          <Button id="btn-delete-event" variant="danger" onClick={() => deleteEventFromModal()}>
            🗑️ 삭제
          </Button>
          <Button id="btn-duplicate-event" onClick={leaving(() => duplicateEvent(id, dayOfForm()))}>
            📋 일정 복제
          </Button>
          <ActionMenu
            id="btn-follow-up-menu"
            label="🔁 후속예약"
            items={FOLLOW_UP_PERIODS.map(({ key, button, tooltip }) => ({
              id: key === '1y' ? 'btn-as-event' : undefined,
              label: button,
              title: tooltip,
              onClick: leaving(() => scheduleFollowUpByPeriod(key, id)),
            }))}
          />
          <Button id="btn-kakao-event" onClick={() => copyEventForKakao(id, null, dayOfForm())}>
            💬 일정안내 복사
          </Button>
        </>
      )}
      <Button
        id="btn-care-msg-event"
        title="보험·교육·영업·서비스 고객에게 보낼 정중한 방문/상담 감사 및 다음 일정 안내문 복사"
        onClick={() => copyCustomerCareMsgForKakao()}
      >
        💝 상담·방문 감사인사 복사
      </Button>
    </div>
    <Spacer />
    <Button onClick={() => closeModal(EVENT_MODAL)}>취소</Button>
    <Button id="btn-save-event" variant="primary" onClick={() => saveEventFromModal()}>
      💾 일정 저장
    </Button>
  </>
);

function EventEditor() {
  const opened = useObservable(openedForm);
  useEmitter(userChanged);
  useLayoutEffect(() => listenForFiles(document.getElementById(EVENT_MODAL)!), []);
  const event = useMemo(() => (opened.id ? findRow('cal_events', opened.id) : undefined), [opened]);
  const notice = moneyNotice(event ?? sourceOfForm());
  return (
    <ModalContent
      key={opened.id}
      title={event ? '일정 수정 및 상세' : '새 일정 등록'}
      footer={<Footer id={event && canEditEvent(event) ? event.id : undefined} />}
    >
      <input id="evt-id" type="hidden" value={opened.id} />
      <TitleFields />
      <div class="evt-columns">
        <div>
          <DateFields />
          <RecurrenceFields />
          <ClientFields />
          <ChecklistSection />
          <MemoFields />
          {!notice && details}
        </div>
        <div>
          {notice ?? <LedgerPanel />}
          {notice ? details : <QuotePanel />}
        </div>
      </div>
    </ModalContent>
  );
}

export const EventModal = () => (
  <Modal id={EVENT_MODAL} size="xl" class="event-form">
    <EventEditor />
  </Modal>
);
