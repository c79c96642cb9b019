/** Sends the ticked parties their statements, one after the other. */
import { partyNameNow } from '../../books/party/rename';
import { firmAccount } from '../../books/profile';
import { hostBridge, isDesktop } from '../../core/host';
import { showToast } from '../../core/toast';
import { today } from '../../core/values/dates';
import { pause } from '../../core/values/pause';
import { mayUseMailAccount, requireMailAccount } from '../../mail/account';
import { answerOf } from '../../mail/claim';
import { sendOnce, sendUnclaimed, stateOfKey } from '../../mail/send-once';
import { askWhichWay, closeModal, confirmAction, showAlert } from '../../ui';
import {
  canSendPdfMail,
  isConfigured,
  persistBatchSmtpConfig,
  readSmtpForm,
  type SmtpAccountConfig,
} from '../mail/account';
import { acceptsTypos, hasAddress, malformedAddressIn } from '../mail/address';
import { docLabelOf, isPaymentRequest } from '../mail/documents';
import { figuresOf, periodOf } from '../mail/figures';
import { type StatementMailTemplate, saveBatchEmailTemplate } from '../mail/letter';
import { composeStatementMail, PAUSE_BETWEEN_MAILS_MS, sentAlready } from '../mail/statement-mail';
import { buildTestMailBody, loadBatchEmailTemplate } from '../mail/template';
import {
  BATCH_MODAL,
  type BatchSession,
  type BatchState,
  orderFor,
  type SendStatus,
  saveTypedEmail,
  tickedRecipients,
} from './session';

/**
 * Saves the account and marks the form as clean. A failure is reported here, so callers needn't do
 * it; saveAccount stops on false, while a test mail or a batch goes on with the account as typed.
 */
async function keepAccount(session: BatchSession, account: SmtpAccountConfig): Promise<boolean> {
  const typed = session.account.get();
  const isKept = await persistBatchSmtpConfig(account);
  // The form may have been edited while the save was awaited. Then get() returns something else,
  // and the draft stays dirty instead of passing newer text off as saved.
  if (isKept && session.account.get() === typed) session.account.reset(typed);
  if (!isKept)
    showToast('발신 메일 계정을 저장하지 못했습니다. 저장 공간과 폴더 권한을 확인해 주세요.', 'warn');
  return isKept;
}

export async function saveAccount(session: BatchSession): Promise<void> {
  if (!requireMailAccount(() => saveAccount(session))) return;
  const account = readSmtpForm(session.account.get());
  if (!isConfigured(account))
    return showToast('이메일 주소와 비밀번호(앱 비밀번호)를 모두 입력해 주세요.', 'warn');
  if (!(await keepAccount(session, account))) return;
  if (isDesktop()) showToast(`💾 발신 메일 계정(${account.user})이 저장되었습니다!`, 'success');
  else showToast('주소만 저장했습니다. 비밀번호는 메일을 보낼 PC 앱에서 저장해 주세요.', 'warn');
}

/**
 * Goes to the sender's own address and uses the values in the form, so it also works when they
 * couldn't be saved.
 */
export async function sendTestMail(session: BatchSession): Promise<void> {
  if (!requireMailAccount(() => sendTestMail(session))) return;
  // Undefined both in a browser and in a PC app whose bridge lacks this function, hence the advice
  // to update.
  const send = hostBridge()?.sendHtmlPdfEmail;
  if (!send) return showToast('테스트 발송은 PC 앱에서 실행해 주세요 (업데이트 후 재실행).', 'warn');
  const account = readSmtpForm(session.account.get());
  const { user, fromName } = account;
  if (!isConfigured(account)) return showToast('이메일 주소와 비밀번호를 먼저 입력해 주세요.', 'warn');
  await keepAccount(session, account);
  showToast(`⏳ [${user}]로 테스트 메일을 발송하고 있습니다...`, 'info');
  const subject = `[${fromName}] 네이버 SMTP 거래명세표 발송 연결 테스트 성공!`;
  const answer = await answerOf(() => send({ ...account, to: user, subject, html: buildTestMailBody(user) }));
  if (answer.ok) showToast(`✅ 테스트 메일 발송 성공! [${user}] 받은메일함을 확인해 보세요!`, 'success');
  else await showAlert(`❌ 메일 연결 테스트 실패\n\n${answer.error || '알 수 없는 오류'}`);
}

/**
 * Filters the ticks as they are now, not as they were when the batch began, so changes made during
 * a run are kept.
 */
function untick({ view }: BatchSession, parties: readonly string[]): void {
  view.patch({
    selectedVendors: new Set([...view.get().selectedVendors].filter((each) => !parties.includes(each))),
  });
}

type Recipient = ReturnType<typeof tickedRecipients>[number];

/** Who has ticked all of them believes that all of them get their statement. */
function noteOnUnreachable(ticked: readonly Recipient[]): string {
  // Without an unreachable party first is undefined and the note is empty. Three of them give the
  // first name and "외 2곳".
  const [first, ...others] = ticked.filter(({ email }) => !hasAddress(email));
  if (!first) return '';
  const rest = others.length ? ` 외 ${others.length}곳` : '';
  return `\n\n⚠️ 이메일이 없는 [${first.name}]${rest}에는 보내지 않습니다.`;
}

/** Whoever is asked for money must know where to send it. */
const noteOnAccount = ({ side }: BatchState) =>
  side === 'sales' && !firmAccount()
    ? '\n\n⚠️ 우리 회사 입금계좌가 비어 있어 메일에 계좌번호가 나가지 않습니다. [환경·메일 설정]에서 적을 수 있습니다.'
    : '';

/** After an interrupted batch or another PC's, nobody gets the same mail twice unless that is wanted. */
async function agreedRecipients(
  choice: BatchState,
  ticked: readonly Recipient[],
  template: StatementMailTemplate,
  sender: string,
): Promise<{ targets: Recipient[]; mayRepeat: boolean } | undefined> {
  const reachable = ticked.filter(({ email }) => hasAddress(email));
  // mayRepeat travels with the targets to sendToParty, where it turns off the check for mails
  // already sent and changes the key.
  const everybody = { targets: reachable, mayRepeat: true };
  const { length } = reachable;
  const what = `${periodOf(choice.ym).periodLabel} ${docLabelOf(choice.docType, choice.side)} PDF`;
  const text = `선택한 ${length}곳 거래처에 [${what}]를 메일(${sender})로 일괄 발송할까요?${noteOnUnreachable(ticked)}${noteOnAccount(choice)}`;
  const rest = reachable.filter(
    ({ name, email }) => !sentAlready(orderFor(choice, name), email, template).length,
  );
  const others = { targets: rest, mayRepeat: false };
  // Of 10 reachable parties, none served before means a plain confirmation, all 10 means asking
  // whether to send again, and 4 means a choice between all 10 and the other 6. The plain case
  // keeps mayRepeat false, so each party is still checked right before its mail.
  if (rest.length === length) return (await confirmAction({ text })) ? others : undefined;
  const again = `${length - rest.length}곳에는 똑같은 메일을 이미 보냈습니다.`;
  if (!rest.length) {
    const question = { text: `${text}\n\n⚠️ ${again}`, confirmLabel: '다시 보내기' };
    return (await confirmAction(question)) ? everybody : undefined;
  }
  const way = await askWhichWay({
    text: `${text}\n\n⚠️ 그중 ${again}`,
    choices: { all: `${length}곳 모두`, rest: `아직 안 보낸 ${rest.length}곳만` },
  });
  // A cancelled question gives no way, and that passes through as nothing to send.
  return way && (way === 'all' ? everybody : others);
}

/** Checks, asks and saves. Undefined when nothing is to be sent. */
async function prepareBatch(session: BatchSession) {
  // Returns undefined, so "return refuse(...)" shows the reason and ends the preparation with
  // nothing to send.
  const refuse = (message: string) => void showToast(message, 'warn');
  if (!canSendPdfMail()) {
    return refuse(
      isDesktop()
        ? '상단 [🔄 업데이트] 후 앱을 재실행하시면 바로 일괄 발송됩니다!'
        : '메일 일괄 발송은 PC 앱에서 지원됩니다.',
    );
  }
  const account = readSmtpForm(session.account.get());
  if (!isConfigured(account)) {
    session.view.patch({ isAccountShown: true });
    return refuse('상단에 네이버 이메일과 비밀번호(앱 비밀번호)를 먼저 입력해 주세요!');
  }
  // Read once and carried along in the batch: the questions, the orders and the report all go by
  // this choice.
  const choice = session.view.get();
  const ticked = tickedRecipients(choice);
  // One malformed address refuses the whole batch before anything is asked or saved. Parties
  // without an address are merely left out further down.
  const wrong = ticked.find(({ email }) => malformedAddressIn(email));
  if (wrong) return refuse(`[${wrong.name}] 이메일 주소를 확인해 주세요: ${malformedAddressIn(wrong.email)}`);
  const reachable = ticked.filter(({ email }) => hasAddress(email));
  if (!reachable.length) return refuse('이메일 주소가 입력된 거래처를 1곳 이상 선택해 주세요!');
  const addresses = reachable.map(({ email }) => email);
  if (!(await acceptsTypos(addresses, '발송'))) return undefined;
  // The user has just accepted suspected typos, so true lets those be saved as well. Parties
  // without unsaved text are skipped inside. This comes before the last question, so the addresses
  // are kept even if the batch is then declined.
  for (const { name } of reachable) saveTypedEmail(session, name, true);
  const typed = session.template.get();
  const stored = loadBatchEmailTemplate(choice.side);
  const template = { subject: typed.subject || stored.subject, body: typed.body || stored.body };
  const agreed = await agreedRecipients(choice, ticked, template, account.user);
  if (!agreed) return undefined;
  // Parties left out as already served lose their tick, so that what stays ticked after the run is
  // what still needs attention. includes compares objects, which works because both lists are
  // filtered from the same ticked array.
  const spared = reachable.filter((recipient) => !agreed.targets.includes(recipient));
  untick(
    session,
    spared.map(({ name }) => name),
  );
  // Where the account may not be used, saving is skipped without a question, and the batch still
  // goes out with the values in the form.
  if (mayUseMailAccount()) await keepAccount(session, account);
  saveBatchEmailTemplate(choice.side, typed);
  session.template.reset(session.template.get());
  return { account, choice, template, ...agreed };
}
type Batch = NonNullable<Awaited<ReturnType<typeof prepareBatch>>>;

const HELD = '다른 PC에서 보내는 중이거나 클라우드에 연결되어 있지 않습니다. 발송 내역을 확인해 주세요.';

/** Two PCs that go through the same list on the same day send each mail once between them. */
async function sendToParty(
  { account, choice, mayRepeat, template }: Batch,
  name: string,
  email: string,
): Promise<SendStatus> {
  const failed = (detail: string): SendStatus => ({ type: 'err', text: '❌ 실패', detail });
  const isKnown: SendStatus = { type: 'ok', text: '✅ 이미 발송됨' };
  try {
    const order = orderFor(choice, name);
    // A rule may have had its turn while the first mails went out.
    if (!mayRepeat && sentAlready(order, email, template).length) return isKnown;
    const mail = composeStatementMail(order, email, account, template);
    // The same paper on the same day gets the same key on each PC, which is how sendOnce can tell
    // that it is one mail. A wanted repeat takes the current time instead, or it would be held to
    // be the earlier mail.
    const key = `STMT_BATCH_${mayRepeat ? Date.now() : today()}_${mail.paperKey}`;
    const entry = mail.logEntry('statement_batch', key);
    let result = await sendOnce(entry, mail.deliver, { byHand: true });
    // A mail that is waiting while its key is still due gets a second attempt without a claim.
    // Waiting in another state falls through to the HELD message below.
    if (result.status === 'waiting' && stateOfKey(key) === 'due')
      result = await sendUnclaimed(entry, mail.deliver);
    if (result.status === 'sent')
      return { type: 'ok', text: `✅ 발송완료 (${result.answer.pdfSizeKB ?? 0}KB)` };
    // Counts as a success, so the party is unticked and not listed among the failures.
    if (result.status === 'already-sent') return isKnown;
    return failed(result.status === 'refused' ? result.error : HELD);
  } catch (error) {
    // An exception becomes this party's failed status; thrown further, it would end the loop in
    // sendBatch with isSending still set.
    console.error('[statement mail]', error);
    return failed('PDF 문서를 만들지 못했습니다.');
  }
}

/** A colleague may have collected the money since the list was ticked, or while the first mails went out. */
const hasPaidMeanwhile = (choice: BatchState, party: string) =>
  isPaymentRequest(choice.docType, choice.side) && figuresOf(orderFor(choice, party)).requested <= 0;

/** `stopped` says how far it had come when the user stopped it. */
function reportBatch({ choice }: Batch, sent: number, failures: readonly string[], stopped: string): void {
  // A stop outranks failures in the toast, but the list of failures is shown in either case. If
  // nothing was sent, failed or stopped, as when all have paid meanwhile, there is no message
  // here.
  if (stopped) showToast(stopped, 'warn');
  else if (failures.length)
    showToast(`발송 완료: 성공 ${sent}건 / 실패 ${failures.length}건 (실패한 곳만 체크 유지됨)`, 'warn');
  else if (sent)
    showToast(
      `🎉 총 ${sent}곳 거래처에 ${docLabelOf(choice.docType, choice.side)} PDF 메일 발송이 완료되었습니다!`,
      'success',
    );
  if (failures.length)
    void showAlert(
      `📧 일괄 발송 결과\n\n✅ 성공: ${sent}건\n❌ 실패: ${failures.length}건\n\n[실패 내역]\n${failures.join('\n')}`,
    );
}

export async function sendBatch(session: BatchSession): Promise<void> {
  const { view } = session;
  if (view.get().isSending) return;
  // Must come before the preparation: closing the modal during its questions sets the flag again,
  // and the loop then ends before the first mail. Cleared afterwards, that wish would be lost.
  view.patch({ cancelRequested: false });
  const batch = await prepareBatch(session);
  if (!batch) return;

  const { targets } = batch;
  const isStopped = () => view.get().cancelRequested;
  const setStatus = (party: string, status: SendStatus) =>
    view.patch({ vendorStatus: new Map(view.get().vendorStatus).set(party, status) });
  const failures: string[] = [];
  let sent = 0;
  view.patch({ isSending: true });
  for (const [index, { name: ticked, email }] of targets.entries()) {
    // The pause stands between mails, not before the first. The check after it catches a stop that
    // came during the pause.
    if (index > 0 && !isStopped()) await pause(PAUSE_BETWEEN_MAILS_MS);
    if (isStopped()) break;
    // A party may be renamed while earlier mails go out. Its tick has then moved to the new name,
    // so the status and the untick need that one too.
    const name = partyNameNow(ticked);
    // Neither a success nor a failure: of 5 targets with one paid meanwhile, the report says 4
    // sent and 0 failed.
    if (hasPaidMeanwhile(batch.choice, name)) {
      untick(session, [name]);
      showToast(`💵 [${name}] 그 사이 입금이 끝나 대금청구서를 보내지 않았습니다.`, 'warn');
      continue;
    }
    const text = `⏳ (${index + 1}/${targets.length}) [${name}] PDF 생성 및 메일 발송 중...`;
    // Counts the targets already dealt with: at the third of 8 the index is 2, which gives 25%.
    view.patch({ progress: { text, percent: Math.round((index / targets.length) * 100) } });
    setStatus(name, { type: 'wait', text: '⏳ 발송중...' });
    const status = await sendToParty(batch, name, email);
    setStatus(name, status);
    // Failed parties keep their tick, so pressing send again tries just those and any not reached.
    if (status.type === 'ok') {
      sent++;
      untick(session, [name]);
    } else failures.push(`• ${name} (${email}): ${status.detail}`);
  }
  const ending = isStopped() ? '⏹️ 발송 중지됨' : '✅ 일괄 발송 완료';
  const text = `${ending} — 성공 ${sent}건 / 실패 ${failures.length}건`;
  view.patch({ isSending: false, progress: { text, percent: 100 } });
  reportBatch(batch, sent, failures, isStopped() ? text : '');
}

/**
 * Just sets the flag; the mail under way is finished, and the loop looks at the flag before the
 * next one.
 */
export function stopBatch({ view }: BatchSession): void {
  view.patch({ cancelRequested: true });
  showToast('⏹️ 현재 건 완료 후 발송을 중지합니다...', 'warn');
}

/**
 * Asks only during a run. The stop itself comes from endBatchSession, which the modal calls when
 * it closes; if the user declines, the batch goes on.
 */
export async function closeBatchModal({ view }: BatchSession): Promise<void> {
  const text = '현재 메일을 발송 중입니다. 창을 닫고 중지할까요?';
  if (!view.get().isSending || (await confirmAction({ text }))) closeModal(BATCH_MODAL);
}
