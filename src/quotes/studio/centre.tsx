/** The quote and statement centre: the studio, the vault under it, and the documents of the calendar. */
import { callCommand } from '../../core/command';
import './studio.css';
import { useEffect } from 'preact/hooks';
import { MissingDetails } from '../../profile/missing';
import { openQuoteSupplierModal } from '../../profile/supplier-form';
import { Region } from '../../shell/contributions';
import {
  ActionMenu,
  closeModal,
  isPhoneLayout,
  Loading,
  Modal,
  ModalContent,
  SmallButton,
  Toolbar,
  useIsPainted,
} from '../../ui';
import { VAULT_PANEL, VAULT_SEARCH, VaultPanel } from '../vault/vault-panel';
import { DocumentList } from './document-list';
import { listView } from './documents';
import { STUDIO_MODAL, studioDraft } from './draft';
import { hasUnsavedText, studioLoaded } from './form-of';
import { Mode } from './mode';
import { beginDocument } from './open';
import { studioQuote } from './rows';
import { StudioBar } from './studio-bar';
import { Studio } from './studio-form';

/**
 * The client in the form goes before the one the list is filtered by. A name of blanks counts as
 * none, and with neither the other window is opened with an empty name.
 */
function leaveFor(open: (client: string) => unknown) {
  closeModal(STUDIO_MODAL);
  return open(studioDraft.get().client.trim() || listView.get().client);
}

/**
 * The modal's body is what scrolls, not the page. While the modal isn't drawn, nothing is found
 * and nothing happens.
 */
const scrollToStudio = () =>
  document.querySelector(`#${STUDIO_MODAL} .modal-body`)?.scrollTo({ top: 0, behavior: 'smooth' });

/** Under a long quote and its help, the vault would have to be searched for. */
function showVault() {
  document.getElementById(VAULT_PANEL)?.scrollIntoView();
  // Without preventScroll, the focus could move the view that was just set. On a phone it would
  // also bring up the keyboard over the vault.
  if (!isPhoneLayout()) document.getElementById(VAULT_SEARCH)?.focus({ preventScroll: true });
}

const HeaderActions = () => (
  <Toolbar>
    <Region name="quote-centre-header" />
    <SmallButton title="저장된 견적에서 찾아 불러오기" onClick={showVault}>
      📂 보관함
    </SmallButton>
    <SmallButton class="new-document" onClick={() => beginDocument(true)}>
      ✨ 새 견적·명세서 작성
    </SmallButton>
    <ActionMenu
      size="sm"
      items={[
        { label: '🏢 우리 회사(공급자)·로고·도장 설정', onClick: openQuoteSupplierModal },
        {
          label: '🏢 거래처원장',
          onClick: () => leaveFor((client) => callCommand('openClientHistoryModal', client)),
        },
        {
          label: '💰 매출·미수금 정산소',
          onClick: () => leaveFor((client) => callCommand('openSettlementModal', client)),
        },
      ]}
    />
  </Toolbar>
);

/** They lie below the fold and read every event, so the form is painted before they are drawn. */
function Lists() {
  // Until the first painting neither list is mounted, so none of their hooks or reading of events
  // delays the form.
  if (!useIsPainted()) return <Loading />;
  return (
    <>
      <VaultPanel />
      <DocumentList />
    </>
  );
}

function Centre() {
  // The subscription's return value serves as the effect's cleanup, so a closed centre stops
  // listening. The empty dependency list binds it once for each mounting.
  useEffect(() => studioLoaded.on(scrollToStudio), []);
  return (
    <ModalContent
      title="🧾 견적서·거래명세서 통합 발행 센터"
      actions={<HeaderActions />}
      subtitle={<Mode />}
      footer={<StudioBar />}
    >
      <MissingDetails />
      <Region name="quote-centre" />
      <Studio />
      <Region name="quote-help" editor={studioQuote} />
      <Lists />
    </ModalContent>
  );
}

/**
 * Passed as a function, so unsaved text is looked for at the moment of closing and not at the last
 * drawing. Typing alone need not draw this component again.
 */
export const QuoteCentreModal = () => (
  <Modal id={STUDIO_MODAL} size="xl" class="quote-centre" closesUnasked={() => !hasUnsavedText()}>
    <Centre />
  </Modal>
);
