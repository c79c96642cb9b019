/** The rules manager's state, and what its form saves. */

import { followRenames, whenRenamed } from '../../../books/party/rename';
import { resolveParty } from '../../../books/party/vendors';
import { command } from '../../../core/command';
import { requireProvenFinance } from '../../../core/sync/transfer/owner';
import { showToast } from '../../../core/toast';
import { holds } from '../../../core/user/desk';
import { requireFinance } from '../../../core/user/rights';
import { today } from '../../../core/values/dates';
import { withoutTypo } from '../../../core/values/emails';
import { refreshEmailLogsFromCloud } from '../../../reminders/listing';
import { createDraft, observable, showModal } from '../../../ui';
import {
  acceptsTypos,
  hasAddress,
  malformedAddressIn,
  saveVendorEmailToCrm,
  storedEmailOf,
} from '../../mail/address';
import { recipientFor, recipientOf, sideFor } from '../recipient';
import {
  CARD,
  DEFAULT_SETTINGS,
  edited,
  isSameMailing,
  newRule,
  type RuleSettings,
  rescheduled,
  type StatementScheduleRule,
} from '../rule';
import { changeRule, loadPsmAutoSchedules, refreshRules, savePsmAutoSchedules } from '../store';
import { isDay } from '../timetable';

export const SCHEDULE_MODAL = 'psm-auto-schedule-modal';

interface Recipient {
  name: string;
  email?: string;
}

interface ManagerOptions
  extends Partial<Pick<RuleSettings, 'ledgerMode' | 'docType' | 'unpaidOnly' | 'includeCarryOnly'>> {
  prefillVendors?: readonly Recipient[];
  initialTab?: 'history';
}

/**
 * One draft for the whole form: this module's functions and the rule form's fields both write to
 * it. Each write may carry an origin, and the code below asks for it to tell a user's own choice
 * from a value that was filled in.
 */
export const ruleDraft = createDraft(DEFAULT_SETTINGS);
followRenames(ruleDraft, 'vendorName');
/** Whose address the form holds. */
const addressee = observable('');
// It has to keep step with the draft's `vendorName`. `chooseParty` compares the two names, and
// with a stale one here the renamed party would look like another and lose its address.
whenRenamed(addressee.get, addressee.set);

/**
 * `editing` and `batch` exclude each other: what fills one empties the other, and `resetForm`
 * empties both.
 */
export const managerView = observable({
  tab: 'rules' as 'rules' | 'history',
  editing: undefined as StatementScheduleRule | undefined,
  /** Two or more parties that get the same rule; else none. */
  batch: [] as readonly Recipient[],
});
const LAST_EARLY_DAY = 15;

/** Sent early in the month, a statement is for the month that is over: the rest of its own would be on none. */
ruleDraft.on(({ keys, origin }) => {
  // Day 10 gives `prev_month`, day 20 `current_month`. `last` becomes NaN, which is not <= 15, and
  // so gives `current_month` too.
  const { dayOfMonth, periodMode } = ruleDraft.get();
  // A rule being edited keeps its period, and so does a form whose period the user picked. The
  // origin `day` below is not `user`, so the next change of day may move the period again.
  const isOpen = !managerView.get().editing && ruleDraft.originOf('periodMode') !== 'user';
  if (origin !== 'user' || !keys.includes('dayOfMonth') || !isOpen) return;
  const next = Number(dayOfMonth) <= LAST_EARLY_DAY ? 'prev_month' : 'current_month';
  if (next !== periodMode) ruleDraft.set({ periodMode: next }, 'day');
});

holds([ruleDraft.keep, managerView.keep, addressee.keep], { storedAs: 'mail-rule' });

/**
 * The mail log is fetched when the history is opened; the rules tab does without it.
 */
export function switchPasTab(tab: 'rules' | 'history'): void {
  managerView.patch({ tab });
  if (tab === 'history') void refreshEmailLogsFromCloud(true);
}

export const openPsmAutoScheduleModal = command('openPsmAutoScheduleModal', (options?: ManagerOptions) => {
  // The finance check gets a callback that opens the modal again with the same options, so the
  // prefilled parties are not lost on the way.
  if (!requireFinance('', () => openPsmAutoScheduleModal(options)) || !requireProvenFinance()) return;
  const parties = (options?.prefillVendors ?? []).filter((party) => party?.name?.trim());
  // One party goes into the form's own fields, two or more become the batch, and none leaves both
  // empty.
  const single = parties.length === 1 ? parties[0] : undefined;
  // Set before the reset, which reads the name back for `vendorName` and for the side.
  addressee.set(single?.name ?? '');
  ruleDraft.reset({
    ...DEFAULT_SETTINGS,
    vendorName: addressee.get(),
    email: single?.email ?? '',
    onceDate: today(),
    ledgerMode: options?.ledgerMode ?? sideFor(addressee.get()),
    docType: options?.docType ?? DEFAULT_SETTINGS.docType,
    unpaidOnly: options?.unpaidOnly === true,
    includeCarryOnly: options?.includeCarryOnly !== false,
  });
  // An earlier edit ends here. Were `editing` left in place, saving would change that rule instead
  // of adding one.
  managerView.patch({ editing: undefined, batch: single ? [] : parties });
  switchPasTab(options?.initialTab ?? 'rules');
  showModal(SCHEDULE_MODAL);
  // Not awaited: the modal is already open while the rules are being refreshed.
  void refreshRules();
});

/** A saved rule leaves the form without a party. */
export const isRuleBegun = () => Boolean(ruleDraft.get().vendorName.trim() || managerView.get().batch.length);

/** The other settings stay, so that the next rule starts from them. */
export function resetForm(): void {
  managerView.patch({ editing: undefined, batch: [] });
  addressee.set('');
  // The side keeps its value but is written again with the origin `party`, so that `chooseParty`
  // may replace it by the next party's side, even if the user had picked it.
  const { ledgerMode } = ruleDraft.get();
  ruleDraft.set({ vendorName: '', email: '' });
  // Chosen for the party that leaves.
  ruleDraft.set({ ledgerMode }, 'party');
}

/**
 * Copies just the keys of `DEFAULT_SETTINGS`, so the rule's id, revision and last result stay out
 * of the draft. The address is looked up, since `recipient` may be the `CARD` marker. Saving an
 * edited rule also settles its side, hence `isSideMeant`.
 */
export function editRule(rule: StatementScheduleRule): void {
  const settings = Object.keys(DEFAULT_SETTINGS).map((key) => [key, rule[key as keyof RuleSettings]]);
  ruleDraft.reset({
    ...Object.fromEntries(settings),
    email: recipientOf(rule),
    onceDate: rule.onceDate || today(),
    isSideMeant: true,
  });
  // Lets `chooseParty` notice when the user moves the rule to another party.
  addressee.set(rule.vendorName);
  managerView.patch({ editing: rule, batch: [] });
}

/** An address that was found or typed for one party is no other's, nor is its side. */
export function chooseParty(typed: string): void {
  const { name } = resolveParty(typed);
  // With no earlier addressee nobody is "other": an address typed before the party was chosen
  // stays. If the form was for A and B is chosen, A's address is dropped and B's stored one is
  // filled in.
  const isOther = name && addressee.get() && name !== addressee.get();
  const email = isOther ? '' : ruleDraft.get().email.trim();
  if (name && name !== addressee.get() && ruleDraft.originOf('ledgerMode') !== 'user')
    ruleDraft.set({ ledgerMode: sideFor(name) }, 'party');
  // An empty name leaves the addressee as it was, so a party that is cleared and then chosen again
  // keeps its address.
  if (name) addressee.set(name);
  ruleDraft.set({ vendorName: name, email: email || storedEmailOf(name) });
}

/** A party that has such a rule gets it updated. */
async function saveForSeveral(form: RuleSettings, parties: readonly Recipient[]): Promise<void> {
  // An address shown in the batch window comes before the stored one. Parties with neither drop
  // out here and are counted as skipped below.
  const wanted = parties
    .map(({ name, email: shown }) => {
      const vendorName = name.trim();
      const email = shown?.trim() || storedEmailOf(vendorName);
      return { ...form, vendorName, email, recipient: recipientFor(vendorName, email) };
    })
    .filter(({ email }) => hasAddress(email));
  const addresses = wanted.map(({ email }) => email);
  // If the user declines, nothing is saved and the batch stays in the form.
  if (!(await acceptsTypos(addresses, '저장'))) return;
  // Read after the question, so that a rule changed while it was open is not overwritten with its
  // former state.
  const rules = loadPsmAutoSchedules();
  for (const settings of wanted) {
    // No match gives -1, and `rules[-1]` is undefined, which leads to a new rule at the top of the
    // list.
    const index = rules.findIndex((rule) => isSameMailing(rule, settings));
    const stored = rules[index];
    if (!stored) {
      rules.unshift(newRule(settings));
      continue;
    }
    // An address equal to the card's says nothing new, so the stored rule keeps its recipient; a
    // different one replaces it. A paused rule is switched on again.
    const recipient = settings.recipient === CARD ? stored.recipient : settings.recipient;
    rules[index] = { ...rescheduled(stored, settings), recipient, enabled: true };
  }
  savePsmAutoSchedules(rules);
  resetForm();
  // With 5 parties of which 2 have no address, 3 are saved and the toast reports 2 left out.
  const skipped = parties.length - wanted.length;
  showToast(
    `🗓️ 총 ${wanted.length}곳 거래처 예약 발송 규칙이 저장되었습니다!${skipped ? ` (이메일 미입력 ${skipped}곳 제외)` : ''}`,
    wanted.length ? 'success' : 'warn',
  );
}

export async function saveRuleForm(): Promise<void> {
  const form = ruleDraft.get();
  const { batch, editing } = managerView.get();
  // The date checks come before the batch branch, as they hold for one party and for several.
  // `isDay` goes first, because the next check compares dates as text.
  if (form.scheduleType === 'once' && !isDay(form.onceDate))
    return showToast('📅 1회 예약 날짜를 선택해 주세요.', 'warn');
  if (form.scheduleType === 'once' && form.onceDate < today())
    return showToast('📅 지난 날짜에는 예약할 수 없습니다. 오늘이나 이후 날짜를 선택해 주세요.', 'warn');
  // A batch brings its own names and addresses, so the checks of the two form fields do not apply
  // to it.
  if (batch.length) return saveForSeveral(form, batch);

  const [vendorName, email] = [form.vendorName.trim(), form.email.trim()];
  if (!vendorName) return showToast('🏢 거래처명을 입력하거나 선택해 주세요.', 'warn');
  if (!hasAddress(email)) {
    const bad = malformedAddressIn(email);
    return showToast(
      `✉️ 올바른 수신 이메일 주소를 입력해 주세요.${bad ? ` (확인 필요: ${bad})` : ''}`,
      'warn',
    );
  }
  if (!(await acceptsTypos([email], '저장'))) return document.getElementById('pas-email')?.focus();
  // Read before the card is written: for a `CARD` rule the lookup could afterwards return the new
  // address, and `edited` would not see the former one.
  const formerEmail = editing && recipientOf(editing);
  const cardsEmail = storedEmailOf(vendorName);
  // True when the form holds the card's address with its typo put right. The card is then
  // corrected, instead of the rule getting an address of its own.
  const isCorrected = email !== cardsEmail && email === withoutTypo(cardsEmail);
  // Where the card has none, it gets this one.
  const isForCard = !cardsEmail || isCorrected;
  // `recipientFor` cannot decide the first case: it would compare with the card as it was before
  // the write below and take the address for a separate one.
  const recipient = isForCard ? CARD : recipientFor(vendorName, email);
  const settings = { ...form, vendorName, email, recipient };
  if (isForCard) void saveVendorEmailToCrm(vendorName, email, form.ledgerMode);
  // A rule that was deleted while it was being edited becomes a new one.
  const isUpdated =
    editing &&
    changeRule(editing.id, (rule) => edited({ ...rule, email: formerEmail ?? rule.email }, settings));
  // Reached for a new rule, and when `changeRule` finds nothing to change.
  if (!isUpdated) savePsmAutoSchedules([newRule(settings), ...loadPsmAutoSchedules()]);
  resetForm();
  // Said when the party's card has an address and this rule goes to a different one, so that the
  // user does not expect the card to have changed.
  const note =
    cardsEmail && recipient !== CARD
      ? ` 이 예약만 ${email}(으)로 보내고, 거래처 주소 ${cardsEmail}은 그대로입니다.`
      : '';
  showToast(`🗓️ [${vendorName}] 거래명세서 예약 발송 규칙이 저장되었습니다!${note}`, 'success');
}
