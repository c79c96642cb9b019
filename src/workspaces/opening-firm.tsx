/** Stands in front of the page while a firm is loaded, for a second or two. */
import { closeModal, Loading, Modal, ModalContent, showModal, useObservable } from '../ui';
import { openingFirm } from './join';

const ID = 'opening-firm-modal';

function OpeningFirm() {
  const name = useObservable(openingFirm);
  return (
    // It closes by itself: whoever closed it could type into a calendar that is about to be replaced.
    <ModalContent title="🏠 회사 캘린더 연결" close={{ onClick: () => {} }}>
      <Loading>'{name}' 회사 캘린더를 여는 중입니다…</Loading>
    </ModalContent>
  );
}

export const OpeningFirmModal = () => (
  <Modal id={ID} size="sm" class="opening-firm">
    <OpeningFirm />
  </Modal>
);

export const showOpeningFirm = () => openingFirm.on((name) => (name ? showModal(ID) : closeModal(ID)));
