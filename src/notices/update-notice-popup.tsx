/*
 * Draws the notice held in the updateNotice observable and passes clicks on to the functions that
 * close or confirm it. Whether a notice is due is decided before it is set there, so nothing is
 * checked again here.
 */
import { Badge, Button, Modal, ModalContent, useObservable } from '../ui';
import {
  closeUpdateNotice,
  confirmUpdateNotice,
  UPDATE_NOTICE,
  type UpdateNoticeConfig,
  updateNotice,
} from './update-notice';

function Notice({ notice }: { notice: UpdateNoticeConfig }) {
  // The body is plain text with one item per line. Blank lines and outer spaces are dropped, so
  // "첫째\n\n 둘째 " becomes two items.
  const lines = notice.body
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  return (
    <ModalContent
      title={notice.title || '✨ 새로운 기능이 업데이트되었습니다!'}
      subtitle={
        <>
          <Badge tone="primary">🚀 누브라 AI 비서 {notice.version || '업데이트'}</Badge>{' '}
          {String(notice.updated_at ?? '').slice(0, 10)}
        </>
      }
      close={{ onClick: () => closeUpdateNotice(notice) }}
      footer={
        <>
          <Button onClick={() => closeUpdateNotice(notice)}>닫기</Button>
          <Button variant="primary" onClick={() => confirmUpdateNotice(notice)}>
            ✅ 확인했어요
          </Button>
        </>
      }
    >
      <ul class="update-notice-lines">
        {lines.map((line, i) => (
          <li key={i}>{line}</li>
        ))}
      </ul>
    </ModalContent>
  );
}

function ShownNotice() {
  const notice = useObservable(updateNotice);
  return notice ? <Notice notice={notice} /> : null;
}

export const UpdateNoticePopup = () => (
  <Modal id={UPDATE_NOTICE} width="470px" class="update-notice" closeOnBackdrop>
    <ShownNotice />
  </Modal>
);
