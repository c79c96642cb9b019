/*
 * Puts the rules manager together as one modal with two tabs: the form with the list of rules, and
 * the log of statement mails. The tab lives in `managerView`, so code outside the modal can choose
 * it before the modal is shown. The mails are read here once and serve both the count on the tab
 * and the history.
 */
import { getMailLog, isStatementMail, MAILS } from '../../../mail/log';
import {
  Badge,
  closeModal,
  Icon,
  Modal,
  ModalContent,
  Segmented,
  SmallButton,
  Spacer,
  Toolbar,
  useObservable,
  useRows,
} from '../../../ui';
import { openPsmBatchEmailModal } from '../../batch/session';
import { canSendPdfMail } from '../../mail/account';
import { AccountBadge } from '../../mail/account-badge';
import { CheckNowButton } from '../banner';
import { isRuleBegun, managerView, SCHEDULE_MODAL, switchPasTab } from './form';
import { History } from './history';
import { RuleForm } from './rule-form';
import { RuleList } from './rule-list';

/**
 * This modal is closed first, so the batch mail window does not open on top of it.
 */
function openAccount(): void {
  closeModal(SCHEDULE_MODAL);
  openPsmBatchEmailModal();
}

const AccountState = () => (
  <Toolbar>
    <b>
      <Icon emoji="📮" /> 발신 SMTP 상태
    </b>
    <AccountBadge missing="⚠️ 발신 네이버/구글 계정을 먼저 설정해 주세요" />
    {canSendPdfMail() ? (
      <Badge tone="success">💻 PC 앱 자동 발송 준비됨</Badge>
    ) : (
      <Badge tone="warn">💻 예약 저장은 웹에서도 가능 · 실제 발송은 PC 앱 실행 시 자동 처리</Badge>
    )}
    <Spacer />
    <SmallButton onClick={openAccount}>⚙️ 발신 계정 설정 열기</SmallButton>
  </Toolbar>
);

function RulesManager() {
  // `getMailLog` is a plain read; this subscription is what draws the count and history anew when
  // the log changes.
  useRows(MAILS);
  const tab = useObservable(managerView, (view) => view.tab);
  const mails = getMailLog().filter(isStatementMail);
  return (
    <ModalContent
      title="🗓️ 거래처 거래명세서 지정일 예약 · 자동 발송 센터"
      subtitle="완전자동 / 확인후 발송 · 중복차단"
      actions={<CheckNowButton />}
    >
      <Segmented
        variant="tabs"
        value={tab}
        onChange={switchPasTab}
        options={{ rules: '🗓️ 예약 규칙 관리', history: `📊 거래명세표 발송 내역 (${mails.length}건)` }}
      />
      {tab === 'history' ? (
        <History mails={mails} />
      ) : (
        <>
          <AccountState />
          <RuleForm />
          <RuleList />
        </>
      )}
    </ModalContent>
  );
}

/**
 * Closes without a question while the form has neither a party nor a batch. Changed settings alone
 * do not count as begun.
 */
export const RulesManagerModal = () => (
  <Modal
    id={SCHEDULE_MODAL}
    size="xl"
    width="1080px"
    class="taxmail"
    closeOnBackdrop
    closesUnasked={() => !isRuleBegun()}
  >
    <RulesManager />
  </Modal>
);
