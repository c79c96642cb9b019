/*
 * Renders the calendar event form in its modal. The editor takes the opened form, looks up the
 * stored row behind it, and works out from that row, the finance right and the screen which
 * sections to show; the sections share eventDraft instead of being handed values. Several sections
 * have two possible places, depending on whether a stored event is open on a phone, and paired
 * conditions keep each of them from appearing twice.
 */
import './event-modal.css';
import { useLayoutEffect, useMemo } from 'preact/hooks';
import {
  hasOwnMoneyForm,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
} from '../../books/rules/classify';
import { canEditEvent } from '../../books/visibility';
import { userChanged } from '../../core/app-events';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { FinanceLockedBanner } from '../../people/finance-banner';
import { Region } from '../../shell/contributions';
import { NamesakeNotice } from '../../smartinput/lists/namesake-notice';
import { Modal, ModalContent, Notice, useEmitter, useObservable, usePhoneLayout } from '../../ui';
import { Contacts } from '../contacts';
import { Attachments, QuotePanel } from '../quote-panel/quote-panel';
import { ChecklistSection } from './checklist';
import { ClientDetails, ClientFields } from './client-fields';
import { EVENT_MODAL, eventDraft } from './draft';
import { Folds } from './fold';
import { Footer } from './footer';
import { listenForFiles } from './incoming-files';
import { LedgerPanel, ReceiptFields } from './ledger-panel';
import { MemoFields } from './memo-fields';
import { applyClientAutoFill, openedForm, sourceOfForm } from './open';
import { AlertFields, DateFields, PipelineFields, RecurrenceFields } from './schedule-fields';
import { KindBar, KindFold, Tags, TitleField } from './title-fields';

/**
 * The last text takes whatever is neither a bill nor a saved quote, so the caller must pass only
 * events for which hasOwnMoneyForm holds; an ordinary job would be described as a sales slip.
 */
const OwnMoneyNotice = ({ event }: { event: CalendarEvent }) => (
  <Notice>
    {isGiroBillEvent(event)
      ? '고지서 금액은 여기서 고칠 수 없습니다. 잘못 적었으면 [지로 · 공과금]에서 그 고지서를 삭제하고 다시 등록해 주세요.'
      : isSavedQuoteVaultEvent(event)
        ? '보관 견적의 금액은 [견적서 · 명세서]에서 불러와 고칩니다. 여기서 저장해도 금액은 바뀌지 않습니다.'
        : `전표의 금액은 ${isPurchaseStatementEvent(event) ? '매입' : '매출'} 원장에서 이 전표의 ✏️를 눌러 고칩니다. 여기서 저장해도 금액은 바뀌지 않습니다.`}
  </Notice>
);

/**
 * Subscribes to the draft in a component of its own, so typing a phone number refreshes these
 * contacts without EventEditor itself having to follow every change of the draft.
 */
function SiteContacts() {
  const { phone, location } = useObservable(eventDraft);
  return <Contacts phone={phone.trim()} place={location.trim()} />;
}

function EventEditor() {
  const opened = useObservable(openedForm);
  // hasFinancePermission below is a plain call that triggers no render; this subscription is what
  // makes the money sections and the banner follow a change of user.
  useEmitter(userChanged);
  // The element comes from the Modal around this component, so EventEditor has to stay inside it.
  // The returned function removes the listeners on unmount.
  useLayoutEffect(() => listenForFiles(document.getElementById(EVENT_MODAL)!), []);
  // Looked up again only when another form is opened, so a row replaced meanwhile doesn't
  // rearrange the sections under the user's hands.
  const event = useMemo(() => (opened.id ? findRow('cal_events', opened.id) : undefined), [opened]);
  const source = event ?? sourceOfForm();
  const isLocked = !hasFinancePermission();
  const hasOwnForm = source !== undefined && hasOwnMoneyForm(source);
  // A locked user gets the banner alone, even for a giro bill; with the right, such a bill gets
  // the notice, and other events the ledger, quote and receipt fields.
  const hasMoney = !isLocked && !hasOwnForm;
  const isPhone = usePhoneLayout();
  // Whoever opens a job on a phone is on the way to it: the call, the way, the notes, photos, drawings and steps
  // come first.
  const isOnSite = isPhone && event !== undefined;
  // Counts the stored steps, not those in the draft: a first step typed on site doesn't make the
  // checklist jump to the other column.
  const hasSteps = isOnSite && Boolean(event.subtasks?.length);
  return (
    <ModalContent
      key={opened.id}
      title={event ? '일정 수정 및 상세' : '새 일정 등록'}
      footer={
        <Footer
          id={event && canEditEvent(event) ? event.id : undefined}
          hasMoney={hasMoney}
          isPhone={isPhone}
        />
      }
    >
      <input id="evt-id" type="hidden" value={opened.id} />
      <div class="evt-head">
        {!isPhone && <KindBar />}
        {isPhone && !event && <Tags />}
        <TitleField />
      </div>
      <div class="evt-columns">
        <div>
          {isOnSite && <SiteContacts />}
          {isOnSite && <MemoFields />}
          {isOnSite && hasMoney && <Attachments />}
          {hasSteps && (
            <Folds>
              <ChecklistSection />
            </Folds>
          )}
          <DateFields />
          <RecurrenceFields />
          <ClientFields />
          <NamesakeNotice draft={eventDraft} follow={applyClientAutoFill} />
          {!isOnSite && <MemoFields />}
        </div>
        <div>
          {hasMoney && <LedgerPanel />}
          {!isLocked && hasOwnForm && <OwnMoneyNotice event={source} />}
          <Folds>
            {hasMoney && <QuotePanel hasFiles={!isOnSite} />}
            {hasMoney && <ReceiptFields />}
            {!hasSteps && <ChecklistSection />}
            <AlertFields />
            <PipelineFields />
            <Region name="event-details" />
            <ClientDetails />
            {isPhone && <KindFold hasTags={isOnSite} />}
          </Folds>
          {isLocked && <FinanceLockedBanner />}
        </div>
      </div>
    </ModalContent>
  );
}

/**
 * isDirty is passed uncalled, so that the modal can ask about the draft as it is at that moment.
 */
export const EventModal = () => (
  <Modal id={EVENT_MODAL} size="xl" class="event-form" savesByKey hasChanges={eventDraft.isDirty}>
    <EventEditor />
  </Modal>
);
