/*
 * Lets the user set up the mail account that a batch of messages is sent from, in a card that can
 * be folded. The form's values and the folded state live in the session that is passed in, not in
 * the components, so what was typed outlasts folding the card. Choosing a provider sets the port
 * and the host, and the host in turn brings its saved password unless the user has typed one.
 * Testing and saving are handed the whole session and read the form from there.
 */
import { userChanged } from '../../core/app-events';
import { isDesktop } from '../../core/host';
import { DEFAULT_SMTP_PORT, mayUseMailAccount, passwordFor } from '../../mail/account';
import { LockedMailAccount } from '../../mail/locked-account';
import {
  Button,
  Card,
  EmailInput,
  Field,
  FormGrid,
  Hint,
  Notice,
  type Option,
  Select,
  SmallButton,
  Spacer,
  TextInput,
  Toolbar,
  useEmitter,
  useObservable,
} from '../../ui';
import { type AccountForm, canSendPdfMail, KNOWN_PROVIDERS, SMTP_PRESETS } from '../mail/account';
import { AccountBadge } from '../mail/account-badge';
import { openPsmSmtpHelpModal } from '../mail/guide';
import { saveAccount, sendTestMail } from './send';
import type { BatchSession } from './session';

/**
 * The known providers show their server in the label. `custom` has no preset and therefore comes
 * last, added by hand.
 */
const PROVIDERS: Option<AccountForm['provider']>[] = [
  ...KNOWN_PROVIDERS.map((value) => ({
    value,
    label: `${SMTP_PRESETS[value].label} (${SMTP_PRESETS[value].host})`,
  })),
  { value: 'custom', label: '⚙️ 직접 입력' },
];

/**
 * Renders nothing where PDF mail can be sent. Otherwise the advice depends on the host: the
 * desktop app is told to update, a browser to use the installed app or to share the PDF instead.
 */
export const HostNotice = () =>
  canSendPdfMail() ? null : (
    <Notice tone="warn">
      {isDesktop()
        ? '🔄 PC 앱 업데이트 적용 필요: 상단 [🔄 업데이트]를 눌러 앱을 한 번 재실행하시면 PDF 메일 일괄 발송 엔진이 즉시 활성화됩니다!'
        : '💻 PC 앱 전용 기능: 네이버 SMTP 자동 일괄 발송은 PC 설치 버전(누브라 앱)에서 무료로 바로 발송됩니다. 모바일에서는 아래 각 거래처의 [👁️ 보기] → [💬 카톡 PDF공유]를 이용해 주세요!'}
    </Notice>
  );

function AccountPanel({ session }: { session: BatchSession }) {
  const draft = session.account;
  const { provider, host } = useObservable(draft);
  // Renders the panel again when the user changes, so that the right to use the account is checked
  // anew.
  useEmitter(userChanged);
  // Has to stay below the hooks, which must run in the same order on every render, whichever way
  // this check goes.
  if (!mayUseMailAccount()) return <LockedMailAccount />;
  // A password that the user typed survives a change of host. Any other is replaced by the one for
  // the new host and marked `saved`, so the next change may replace it again.
  const chooseHost = (host: string) => {
    draft.set({ host });
    if (draft.originOf('pass') !== 'user') draft.set({ pass: passwordFor(host) }, 'saved');
  };
  // Going to `custom` keeps host and port as a starting point for editing. A known provider sets
  // the default port, as text because the field holds text, and passes its host through
  // `chooseHost` so that the password follows.
  const chooseProvider = (provider: AccountForm['provider']) => {
    draft.set({ provider });
    if (provider === 'custom') return;
    draft.set({ port: String(DEFAULT_SMTP_PORT) });
    chooseHost(SMTP_PRESETS[provider].host);
  };
  // Host and port can be edited for a custom provider alone, as a preset fills them otherwise. The
  // host field calls `chooseHost` instead of being bound to the draft like its neighbours; bound
  // directly, it would change the host without looking for the password that belongs to it.
  return (
    <>
      <FormGrid columns={4} class="account-fields">
        <Field id="pbe-smtp-provider" label="메일 서비스">
          <Select value={provider} options={PROVIDERS} onChange={chooseProvider} />
        </Field>
        <Field id="pbe-smtp-from" label="보내는 회사명(표시이름)">
          <TextInput {...draft.bind('fromName')} placeholder="예: 테크보" />
        </Field>
        <Field id="pbe-smtp-user" label="네이버 이메일 주소">
          <EmailInput {...draft.bind('user')} placeholder="myid@naver.com" />
        </Field>
        <Field id="pbe-smtp-pass" label="비밀번호 (2단계 인증 시 앱 비밀번호)">
          <TextInput
            {...draft.bind('pass')}
            type="password"
            autocomplete="new-password"
            placeholder="네이버 비밀번호 또는 앱 비밀번호"
          />
        </Field>
        {provider === 'custom' && (
          <>
            <Field id="pbe-smtp-host" label="SMTP 서버" span={2}>
              <TextInput
                value={host}
                onChange={chooseHost}
                placeholder={`SMTP 서버 (예: ${SMTP_PRESETS.naver.host})`}
              />
            </Field>
            <Field id="pbe-smtp-port" label="포트 (SSL)">
              <TextInput {...draft.bind('port')} inputMode="numeric" placeholder="465" />
            </Field>
          </>
        )}
      </FormGrid>
      <Hint>
        네이버 메일 환경설정 → POP3/IMAP 설정 → IMAP/SMTP 설정에서 [사용함]을 켜 주세요. 2단계 인증 중이면
        애플리케이션 비밀번호를 발급받아 넣습니다.
      </Hint>
      <Toolbar>
        <Button variant="ghost" onClick={() => openPsmSmtpHelpModal(provider)}>
          📖 초보자 메일 설정 가이드 (단계별 따라하기)
        </Button>
        <Spacer />
        <Button onClick={() => sendTestMail(session)}>✉️ 내 메일로 테스트</Button>
        <Button onClick={() => saveAccount(session)}>💾 계정 저장</Button>
      </Toolbar>
    </>
  );
}

export function AccountCard({ session }: { session: BatchSession }) {
  // Picks the one flag out of the view that this card needs. While it is false the panel isn't
  // rendered at all, but the badge and the help button in the heading stay within reach.
  const isShown = useObservable(session.view, (view) => view.isAccountShown);
  return (
    <Card
      title={
        <>
          📮 발신 메일 계정 (네이버 기본){' '}
          <AccountBadge missing="⚠️ 최초 1회 네이버 비밀번호(앱 비밀번호) 입력 필요" />
        </>
      }
      actions={
        <>
          <SmallButton onClick={() => openPsmSmtpHelpModal(session.account.get().provider)}>
            📖 설정 도움말
          </SmallButton>
          <SmallButton
            aria-expanded={isShown}
            onClick={() => session.view.patch({ isAccountShown: !isShown })}
          >
            {isShown ? '⚙️ 계정 설정 접기 ▴' : '⚙️ 계정 설정 펼치기 ▾'}
          </SmallButton>
        </>
      }
    >
      {isShown && <AccountPanel session={session} />}
    </Card>
  );
}
