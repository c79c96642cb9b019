/*
 * Lets the user choose, edit and copy a payment reminder for one client, and supplies the badge
 * that shows how long a client's money has been open. Opening checks the rights and the claim,
 * then puts the party and a generated text into a shared draft that the window shows and edits.
 * The draft remembers whether the text came from a tone or from the user. That origin decides
 * whether a refresh may replace the text and whether copying has to ask first.
 */
import { followRenames } from '../../books/party/rename';
import { isNoParty } from '../../books/party/vendors';
import { askedNow, askedOn } from '../../books/rules/claims/instalments';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { ledgerView } from '../../ledger/view-state';
import { openQuoteSupplierModal } from '../../profile/supplier-form';
import {
  Badge,
  Button,
  closeModal,
  confirmAction,
  copyWithFeedback,
  createDraft,
  Hint,
  Modal,
  ModalContent,
  type Option,
  quietEmoji,
  Segmented,
  Spacer,
  showModal,
  TextArea,
  useObservable,
} from '../../ui';
import {
  buildUnpaidKakaoMessage,
  LONG_OVERDUE_DAYS,
  longestOverdue,
  type ReminderTone,
} from './reminder-message';

export const REMINDER_MODAL = 'unpaid-kakao-modal';

const TONES: Option<ReminderTone>[] = [
  { value: 'polite', id: 'ukm-tone-polite', label: '😊 정중 표준 안내형' },
  { value: 'monthly', id: 'ukm-tone-monthly', label: '📅 월말/정기 마감 안내형' },
  { value: 'overdue', id: 'ukm-tone-overdue', label: '🙏 장기미수 완곡 확인요청형' },
];

/** `template`: the text before the user edited it. */
const draft = createDraft({ party: '', tone: 'polite' as ReminderTone, text: '', template: '' });
followRenames(draft, 'party');
holds([draft.keep], { storedAs: 'reminder-text' });

/**
 * Replaces the text, edited or not, by a new one for the party in the draft. The origin `tone`
 * marks it as generated until the user types, and `template` keeps a copy to compare with later.
 */
const switchUnpaidKakaoTone = command('switchUnpaidKakaoTone', (tone: ReminderTone) => {
  const text = buildUnpaidKakaoMessage(draft.get().party, tone);
  draft.set({ tone, text, template: text }, 'tone');
});

/** After the firm's account or the books have changed, unless the user has edited the text. */
export function refreshReminderText(): void {
  if (draft.originOf('text') === 'tone') switchUnpaidKakaoTone(draft.get().tone);
}

/** Nobody is reminded of what isn't to be paid yet. */
function isOwed(party: string): boolean {
  // Tells two refusals apart: a client with a claim of which nothing is due yet hears what is
  // still to come, and one without a claim that nothing is open. Both end in a toast and `false`,
  // so callers just stop.
  const claim = claimOn(party);
  if (askedOn(claim) > 0) return true;
  const text = claim.total
    ? `[${party}] 거래처에 아직 청구할 날이 아닙니다. ${askedNow(claim).slice(1).join(', ')}`
    : `[${party}] 거래처는 현재 미수금 내역이 없습니다!`;
  showToast(text, 'info');
  return false;
}

export const openUnpaidKakaoReminderModal = command(
  'openUnpaidKakaoReminderModal',
  (name: string = ''): unknown => {
    // Without a name, or with a blank one, the party selected in the ledger is meant.
    const party = name.trim() || ledgerView.get().psmSelectedVendor;
    // The callback carries the party found above, so it doesn't depend on what is selected by the
    // time it runs.
    if (!party || !requireFinance('미수금 정산안내', () => openUnpaidKakaoReminderModal(party))) return;
    if (isNoParty(party))
      return showToast('거래처가 지정되지 않은 내역입니다. 거래처를 먼저 입력해 주세요.', 'warn');
    if (!isOwed(party)) return undefined;
    // The party has to be in the draft before the tone is switched, because the text is built from
    // the draft's party.
    draft.set({ party });
    // 30 days open select the overdue tone, 29 the polite one. The monthly tone is left for the
    // user to choose.
    switchUnpaidKakaoTone(longestOverdue(party) >= LONG_OVERDUE_DAYS ? 'overdue' : 'polite');
    return showModal(REMINDER_MODAL);
  },
);

/** An edited text keeps the sums that it was written with, also when the client has paid some of them meanwhile. */
async function isUpToDate(): Promise<boolean> {
  const { party, tone, template } = draft.get();
  const present = buildUnpaidKakaoMessage(party, tone);
  // There is nothing to ask if the user hasn't touched the text, or if a fresh text equals the one
  // that the edit started from.
  if (draft.originOf('text') !== 'user' || present === template) return true;
  // The new template is stored before the question, so a user who cancels, corrects the sums and
  // copies again isn't asked a second time about the same change. The edited text itself is left
  // alone.
  draft.set({ template: present }, 'tone');
  return confirmAction({
    text: `그 사이 [${party}] 정산 내역이 바뀌었습니다. 지금 받을 돈은 ${formatWon(askedOn(claimOn(party)))}입니다.\n고치신 문구에 전의 금액이 남아 있으면 취소하고 고쳐 주세요.`,
    confirmLabel: '그대로 복사',
  });
}

/**
 * The claim is checked again here, since the client may have paid while the window was open.
 */
const copyUnpaidKakaoTextNow = command('copyUnpaidKakaoTextNow', async () => {
  const { party, text } = draft.get();
  if (!isOwed(party) || !(await isUpToDate())) return;
  const toast =
    '📋 정중한 미수금 정산안내 문구가 복사되었습니다! 카카오톡이나 문자에 Ctrl+V로 바로 붙여넣으세요.';
  // A blank text isn't copied, and the window stays open unless the copying succeeded, so an
  // edited text isn't lost from view.
  if (text.trim() && (await copyWithFeedback(text, { toast }))) closeModal(REMINDER_MODAL);
});

function Reminder() {
  const { party, tone } = useObservable(draft);
  return (
    <ModalContent
      title={<span id="ukm-title">{quietEmoji(`💬 [${party}] 미수금 정중 안내 카톡·문자 복사`)}</span>}
      footer={
        <>
          <Button onClick={() => openQuoteSupplierModal()}>🏦 우리 회사 입금계좌 설정</Button>
          <Spacer />
          <Button onClick={() => closeModal(REMINDER_MODAL)}>닫기</Button>
          <Button variant="primary" onClick={() => copyUnpaidKakaoTextNow()}>
            📋 문구 전체 복사 (카톡 Ctrl+V)
          </Button>
        </>
      }
    >
      <input id="ukm-vendor-name" type="hidden" value={party} />
      <Segmented variant="chips" options={TONES} value={tone} onChange={switchUnpaidKakaoTone} />
      <TextArea id="ukm-preview-text" aria-label="안내 문구" rows={16} {...draft.bind('text')} />
      <Hint>
        💡 위 문구는 자유롭게 수정 가능하며, 입금계좌는 [🏢 우리 회사·로고·도장 설정]의 계좌정보와 자동
        연동됩니다.
      </Hint>
    </ModalContent>
  );
}

export const ReminderModal = () => (
  <Modal id={REMINDER_MODAL} size="md">
    <Reminder />
  </Modal>
);

/** How long a client's oldest statement has been open, from a week on. */
export function OverdueBadge({ party }: { party: string }) {
  // Nothing is shown up to day 6, a warning from day 7 to 29, and the long overdue badge from day
  // 30.
  const days = longestOverdue(party);
  if (days >= LONG_OVERDUE_DAYS) return <Badge tone="danger">{`🚨 장기미수 D+${days}일`}</Badge>;
  return days >= 7 ? <Badge tone="warn">{`⏰ 경과 D+${days}일`}</Badge> : null;
}
