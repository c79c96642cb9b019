/** The settings card of the mail account. */

import { userChanged } from '../../core/app-events';
import { isDesktop } from '../../core/host';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import {
  DEFAULT_SMTP_PORT,
  getMailAccount,
  hasMailAccount,
  mailAccountChanged,
  mayUseMailAccount,
  passwordFor,
  REMINDER_SENDER,
  requireMailAccount,
  saveMailAccount,
} from '../../mail/account';
import { LockedMailAccount } from '../../mail/locked-account';
import { useUnsavedNotice } from '../../shell/unsaved-notice';
import {
  Button,
  Card,
  createDraft,
  Disclosure,
  EmailInput,
  Field,
  FormGrid,
  Hint,
  Notice,
  Spacer,
  TextInput,
  Toolbar,
  useEmitter,
} from '../../ui';
import { buildTestMailHtml } from '../mail-bodies';
import { enqueueAndDispatchEmail } from '../queue';

/**
 * The stored account in the shape the text fields need, so the port becomes a string. An empty
 * host or sender name takes its default here, which means that saving the form untouched stores
 * those defaults as well.
 */
function storedForm() {
  const account = getMailAccount();
  return {
    ...account,
    host: account.host || 'smtp.gmail.com',
    port: String(account.port),
    fromName: account.fromName || REMINDER_SENDER,
  };
}
type Form = ReturnType<typeof storedForm>;

/** Only what the user has typed; the statement mails edit the same account. */
const typed = createDraft<Partial<Form>>({});

/**
 * Hands the draft to the desk with a test for unsaved input, and empties it whenever the mail
 * account changes. AccountForm lays the draft over storedForm(), so after a reset it shows the
 * stored values again.
 */
export function keepTypedAccount(): void {
  holds([typed.keep], { name: '메일 계정 설정', isUnsaved: typed.isDirty });
  mailAccountChanged.on(() => typed.reset());
}

/**
 * Reports a failed save itself, so callers only have to stop on false. The word of success is left
 * to them, because a test mail goes on with messages of its own.
 */
async function store(form: Form): Promise<boolean> {
  // An empty field counts as 0 and other text as NaN; both fall back to the default port, while
  // "587" is saved as 587.
  const isSaved = await saveMailAccount({ ...form, port: Number(form.port) || DEFAULT_SMTP_PORT });
  if (!isSaved)
    showToast(
      'SMTP 설정을 저장하지 못했습니다. 저장 공간과 폴더 권한을 확인한 뒤 다시 시도해 주세요.',
      'error',
    );
  return isSaved;
}

async function save(form: Form) {
  // The callback keeps this same form, so a later run saves what stood in the fields when the
  // button was pressed.
  if (!requireMailAccount(() => save(form))) return;
  if (await store(form)) showToast('Gmail SMTP 설정이 저장되었습니다.', 'success');
}

/**
 * Saves before sending, because the queue is handed no credentials and the recipient is read back
 * from the stored account. A test therefore keeps the settings it tries, even if the sending then
 * fails.
 */
async function sendTestMail(form: Form) {
  if (!requireMailAccount(() => sendTestMail(form))) return;
  if (!(await store(form))) return;
  // Asked only after the save, so that it judges the values just entered and not the former ones.
  if (!hasMailAccount())
    return showToast('발신 Gmail 주소와 16자리 앱 비밀번호를 먼저 입력해 주세요.', 'warn');
  showToast('테스트 이메일을 발송 중입니다...', 'info');
  // The current millisecond in the key tells repeated tests apart. The mail goes to the sending
  // address itself, and only a failure gets a further toast.
  const { ok, error } = await enqueueAndDispatchEmail({
    dedupeKey: `TEST_${Date.now()}`,
    mailType: 'manual_test',
    user: {
      id: state.currentUser?.id,
      name: state.currentUser?.name || '관리자',
      email: getMailAccount().user,
    },
    subject: '[누브라 AI 비서 투명 달력] SMTP 이메일 연동 테스트 성공!',
    html: buildTestMailHtml(),
    forceDuplicate: true,
  });
  if (!ok) showToast(`발송 실패: ${error}`, 'error');
}

function AccountForm() {
  // A change of user redraws the form too, since mayUseMailAccount may then answer differently.
  useEmitter(typed, mailAccountChanged, userChanged);
  useUnsavedNotice(typed, '✉️ 메일 발송 계정');
  if (!mayUseMailAccount()) return <LockedMailAccount />;
  const { host } = typed.get();
  // Later layers win: stored values, then the password belonging to a typed host, then whatever
  // was typed. Typing only a new host thus swaps the password for passwordFor(host), and a
  // password typed by hand still overrides that one.
  const form: Form = {
    ...storedForm(),
    ...(host !== undefined && { pass: passwordFor(host) }),
    ...typed.get(),
  };
  const bind = (key: keyof Form) => ({
    value: form[key],
    // Puts just the edited field into the draft; fields nobody touched go on following the stored
    // account.
    onChange: (text: string) => typed.set({ [key]: text }),
  });
  return (
    <>
      <FormGrid>
        <Field id="cfg-smtp-host" label="SMTP 호스트">
          <TextInput {...bind('host')} />
        </Field>
        <Field id="cfg-smtp-port" label="SMTP 포트 (SSL: 465)">
          <TextInput {...bind('port')} inputMode="numeric" />
        </Field>
        <Field id="cfg-smtp-from" label="발신자 표시 이름" span="full">
          <TextInput {...bind('fromName')} />
        </Field>
        <Field id="cfg-smtp-user" label="발신 Gmail 주소">
          <EmailInput {...bind('user')} />
        </Field>
        <Field id="cfg-smtp-pass" label="구글 앱 비밀번호 (16자리)">
          <TextInput
            {...bind('pass')}
            type="password"
            autocomplete="new-password"
            placeholder="xxxx xxxx xxxx xxxx"
          />
        </Field>
      </FormGrid>
      <Disclosure title="💡 구글 앱 비밀번호 만드는 방법">
        <Hint>1. Google 계정의 [보안]에서 2단계 인증을 켭니다.</Hint>
        <Hint>2. 계정 검색창에서 [앱 비밀번호]를 찾아 아무 이름으로 하나 만듭니다.</Hint>
        <Hint>
          3. 화면에 나온 16자리를 위 칸에 붙여 넣습니다. 평소 로그인 비밀번호로는 발송되지 않습니다.
        </Hint>
      </Disclosure>
      <Toolbar>
        <Spacer />
        <Button id="btn-test-smtp" onClick={() => sendTestMail(form)}>
          🚀 내 이메일로 테스트 발송
        </Button>
        <Button id="btn-save-smtp" variant="primary" onClick={() => save(form)}>
          💾 SMTP 설정 저장
        </Button>
      </Toolbar>
    </>
  );
}

export const MailAccountCard = () => (
  <Card
    title="✉️ 메일 발송 계정 (SMTP)"
    hint="Gmail 계정과 16자리 구글 앱 비밀번호로 아침 브리핑과 일정 시작 전 알림 메일을 보냅니다."
  >
    {isDesktop() ? (
      <AccountForm />
    ) : (
      <Notice>
        메일 계정은 PC 앱에서 설정합니다. 이 기기에서 보낸 메일은 계정이 설정된 PC가 대신 발송합니다.
      </Notice>
    )}
  </Card>
);
