/*
 * Builds the save and cancel buttons of the event form and the actions beside them. The actions
 * come from three list builders, which the footer joins into one menu on a phone and spreads over
 * two menus and separate buttons elsewhere, so an entry added to a list turns up in both layouts.
 * The follow-up and duplicate actions first ask mayLeaveForm, since they go on from the open form
 * to another event.
 */
import { callCommand } from '../../core/command';
import { ActionMenu, Button, closeModal, Spacer } from '../../ui';
import { copyCustomerCareMsgForKakao, scheduleFollowUpByPeriod } from '../actions/follow-up';
import { FOLLOW_UP_PERIODS } from '../actions/follow-up-event';
import { copyFormForKakao, duplicateEvent } from '../actions/quick-actions';
import {
  copyQuoteForKakao,
  openQuotePrintPreview,
  openTransactionStatementPreview,
} from '../quote-panel/outputs';
import { EVENT_MODAL } from './draft';
import { mayLeaveForm, openedDay } from './open';
import { deleteEventFromModal, saveEventFromModal } from './save';

/**
 * A falsy answer from mayLeaveForm ends the click with the form untouched. The action is awaited
 * too, so its failure rejects the handler's promise, while void drops its result.
 */
const leaving = (go: () => unknown) => async () => void ((await mayLeaveForm()) && (await go()));

/** `id` is that of a stored event that the user may change. */
const outputs = (id: string | undefined, hasMoney: boolean) => [
  ...(hasMoney
    ? [
        '인쇄',
        {
          label: '🖨️ 견적서 양식/인쇄',
          title: '선택한 디자인 테마(7종)와 로고·도장이 적용된 표준 견적서 양식 미리보기 및 인쇄/PDF 저장',
          // The arrow keeps a click's arguments out of the preview's own parameters, the first of
          // which takes a kind such as 'quote'.
          onClick: () => openQuotePrintPreview(),
        },
        {
          label: '🧾 거래명세서 양식/인쇄',
          title: '거래처 사업자정보와 공급자 도장이 적용된 거래명세서 양식 미리보기 및 인쇄/PDF 저장',
          onClick: () => openTransactionStatementPreview(),
        },
        { label: '🖼️ 사진대지', onClick: () => callCommand('openPhotoReportFromCurrentEvent') },
        '견적 보내기',
        {
          label: '💬 견적 카톡복사',
          title: '카카오톡/문자 공유용 견적 안내문 복사',
          onClick: copyQuoteForKakao,
        },
        {
          label: '💬 견적 카톡PDF',
          title: '현재 견적서를 PDF로 생성하여 카카오톡으로 바로 공유합니다',
          onClick: () => openQuotePrintPreview('quote', 'kakao_pdf'),
        },
        {
          label: '🖼️ 견적 이미지복사',
          title: '현재 견적서를 고화질 이미지로 복사해 카톡방에 Ctrl+V 바로 붙여넣기',
          onClick: () => openQuotePrintPreview('quote', 'image'),
        },
        '안내문 복사',
        {
          label: '📋 세금계산서 발행정보 복사',
          // The command is addressed by its name, so renaming it where it is registered means
          // changing it here as well.
          onClick: () => callCommand('copyCurrentEventTaxInvoiceInfo'),
        },
      ]
    : []),
  id !== undefined && {
    id: 'btn-kakao-event',
    label: '💬 직원용 일정안내 복사',
    title: '현장에 갈 직원에게 보낼 안내문 복사 (회사 메모와 진행체크 포함)',
    onClick: copyFormForKakao,
  },
  {
    id: 'btn-care-msg-event',
    label: '💝 상담·방문 감사인사 복사',
    title: '보험·교육·영업·서비스 고객에게 보낼 정중한 방문/상담 감사 및 다음 일정 안내문 복사',
    // This entry depends on neither id nor hasMoney, so the output menu isn't empty even for a new
    // event opened without the finance right.
    onClick: () => copyCustomerCareMsgForKakao(),
  },
];

/**
 * Only the '1y' entry carries an element id; the others get undefined.
 */
const followUps = (id: string) =>
  FOLLOW_UP_PERIODS.map(({ key, button, tooltip }) => ({
    id: key === '1y' ? 'btn-as-event' : undefined,
    label: button,
    title: tooltip,
    onClick: leaving(() => scheduleFollowUpByPeriod(key, id)),
  }));

/**
 * Labels serve as keys of the separate buttons and must stay distinct. The opened day is read
 * after the user has agreed to leave, not when the list is built. Deleting bypasses that question
 * and is handed no id.
 */
const ownActions = (id: string) => [
  {
    id: 'btn-duplicate-event',
    label: '📋 일정 복제',
    onClick: leaving(() => duplicateEvent(id, openedDay.get())),
  },
  { id: 'btn-delete-event', label: '🗑️ 삭제', danger: true, onClick: () => deleteEventFromModal() },
];

interface FooterProps {
  /**
   * Undefined for a new event and for one the user may not edit; saving stays on offer either way.
   */
  id: string | undefined;
  /**
   * When false, the print and quote entries drop out together with their headings.
   */
  hasMoney: boolean;
  isPhone: boolean;
}

/** The main action comes first, so that Tab leads from the last field to it; the style sheet puts it at the right. */
export const Footer = ({ id, hasMoney, isPhone }: FooterProps) => (
  <>
    <Button id="btn-save-event" variant="primary" onClick={() => saveEventFromModal()}>
      💾 일정 저장
    </Button>
    <Button onClick={() => closeModal(EVENT_MODAL)}>취소</Button>
    <Spacer />
    {isPhone ? (
      <ActionMenu
        id="btn-more-event"
        variant="default"
        items={[
          ...outputs(id, hasMoney),
          ...(id ? ['후속예약', ...followUps(id), '-', ...ownActions(id)] : []),
        ]}
      />
    ) : (
      <>
        <ActionMenu id="btn-output-menu" label="🖨️ 인쇄 · 복사" items={outputs(id, hasMoney)} />
        {id && <ActionMenu id="btn-follow-up-menu" label="🔁 후속예약" items={followUps(id)} />}
        {(id ? ownActions(id) : []).map(({ label, danger, ...button }) => (
          <Button key={label} variant={danger ? 'danger' : 'default'} {...button}>
            {label}
          </Button>
        ))}
      </>
    )}
  </>
);
