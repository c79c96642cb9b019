/** The share centre: whom to invite with which rights, as a QR code, a link or a messenger guide. */
import { useEffect, useMemo, useState } from 'preact/hooks';
import { settings } from '#settings';
import { isDesktop } from '../../core/host';
import { state } from '../../core/state';
import { cloud } from '../../core/sync';
import { canManageUsers } from '../../core/user/rights';
import { activeUsers, ROLES } from '../../core/user/roles';
import { openUserManualModal } from '../../manual/manual-modal';
import { administrators } from '../../people/pins';
import { openUserModal } from '../../people/user-modal';
import {
  Badge,
  Button,
  Card,
  Columns,
  Disclosure,
  Field,
  Hint,
  Icon,
  Loading,
  Notice,
  quietEmoji,
  Section,
  Segmented,
  Select,
  SmallButton,
  Stack,
  Toolbar,
  useObservable,
} from '../../ui';
import {
  connectUrlOn,
  copyMobileConnectUrl,
  copyWindowsInstallerKakaoGuide,
  copyWindowsInstallerUrl,
  copyWorkspaceShareGuide,
  linkBase,
  linkUserName,
  NO_INSTALLER,
  NO_LINK_BASE,
  OFFICIAL_MOBILE_WEB_URL,
  ORVIK_WIN_INSTALLER_URL,
  onWorkspaceQrStaffChange,
  openWindowsInstallerDownload,
  setWorkspaceQrRoleMode,
  shareChoice,
} from './commands';
import { heldInstallPrompt, INSTALL_PLACES, installStatus, triggerWorkspacePwaInstall } from './install';
import { QR_SIZE, qrDataUrl } from './qr';

/**
 * The value also makes the button's id, as in `btn-qr-role-admin`, by which the browser test finds
 * it.
 */
const roleOption = (value: string, name: string, detail: string) => ({
  value,
  id: `btn-qr-role-${value}`,
  label: (
    <>
      <b>{name}</b>
      <small>{detail}</small>
    </>
  ),
});

/**
 * The values are what `setWorkspaceQrRoleMode` compares: `admin` gives that role, and whatever
 * else it gets falls back to `staff`.
 */
const roleOptions = () => [
  roleOption('staff', '👷 직원 공유용 (보안 잠금)', '일정·시공·채팅만 공유 / 매출·견적 자동 숨김'),
  roleOption('admin', '👑 대표·관리자용 (전체 열람)', '매출·미수금·견적·거래명세서 전체 열람'),
];

/**
 * Offers each name once, because a link carries a name and no user id. Of two active users called
 * the same, the later one supplies the role and department, in the place of the first. Users
 * without a name are left out, since the empty value has a meaning of its own.
 */
function userOptions() {
  const byName = new Map(activeUsers().flatMap((user) => (user.name ? [[user.name, user] as const] : [])));
  // Of the role's table label, only the part before the first space goes in front of the name.
  const users = [...byName.values()].map(({ name, role, department }) => ({
    value: name,
    label: `${ROLES[role].table.split(' ')[0]} ${name}${department ? ` (${department})` : ''}`,
  }));
  // Matches the empty `pickedName`, for which `linkUserName` decides: no name for staff, and for
  // an admin link the logged-in user's name or a general title.
  return [{ value: '', label: '자동 (권한 기본값)' }, ...users];
}

/**
 * Reads the choice without subscribing to it. `ShareBox` subscribes and draws this step again with
 * itself, so used elsewhere it would need a subscription of its own.
 */
function RoleStep() {
  const { role, pickedName } = shareChoice.get();
  // The picked name outlives a change of role: whoever was picked for a staff link is also named
  // in the admin link, until another option is chosen.
  const picker = (
    <Field id="ws-qr-staff-select" label="👤 접속 이름:" inline>
      <Select value={pickedName} onChange={onWorkspaceQrStaffChange} options={userOptions()} />
    </Field>
  );
  return (
    <Section title="🔒 1단계: 접속 권한 선택 (견적서·거래명세서·매출 보안)" actions={picker}>
      <Segmented<string>
        class="ws-roles"
        variant="chips"
        value={role}
        onChange={setWorkspaceQrRoleMode}
        options={roleOptions()}
      />
      {role === 'staff' ? (
        <>
          <Hint id="ws-qr-role-desc">
            ✅ 현재 <b>[👷 직원 공유용 · {pickedName || '직원'}]</b> — 접속한 PC·휴대폰에서는 일정·현장·채팅만
            공유되며 <b>견적서·거래명세서·매출 금액은 자동 숨김 잠금</b>됩니다.
          </Hint>
          <Hint>
            일정의 제목·메모·체크리스트에 적은 금액도 ***원으로 보입니다. 채팅·쪽지·공용 포스트잇과 사진에
            적은 금액은 가려지지 않습니다.
          </Hint>
        </>
      ) : (
        <Hint id="ws-qr-role-desc">
          👑 현재 <b>[👑 대표·관리자용 · {linkUserName()}]</b> — 대표님·관리자 전용으로{' '}
          <b>견적서·거래명세서·매출/미수금 통합장부까지 모두 열람</b>됩니다.
        </Hint>
      )}
    </Section>
  );
}

/** What would make an invitation useless or unsafe. */
function Warnings() {
  // One administrator with a PIN is enough to silence this notice. It also appears when the list
  // of administrators is empty, and only to those who may manage users. The two cloud notices
  // above it exclude each other, since the second needs a connected cloud, while this one can join
  // either.
  const lacksPin = canManageUsers() && !administrators().some((admin) => admin.pin_code);
  return (
    <>
      {!cloud.raw && (
        <Notice id="ws-no-cloud-notice" tone="warn" class="notice-with-action">
          <p>
            <Icon emoji="☁️" /> 클라우드 주소가 설정되지 않아 초대받은 기기와 자료가 공유되지 않습니다.
            클라우드를 먼저 설정해 주세요.
          </p>
          <SmallButton onClick={() => openUserManualModal('m8')}>📘 설정 방법</SmallButton>
        </Notice>
      )}
      {cloud.raw && !settings.supabaseUrl && !OFFICIAL_MOBILE_WEB_URL && (
        <Notice tone="warn">
          ☁️ 클라우드 주소가 이 기기에만 설정되어 있습니다. 링크로 여는 휴대폰도 연결되려면 배포 설정에 같은
          주소를 넣어 주세요.
        </Notice>
      )}
      {lacksPin && (
        <Notice id="ws-no-pin-notice" tone="warn" class="notice-with-action">
          <p>
            <Icon emoji="🔑" /> 대표님 PIN 번호가 아직 없습니다. 링크를 받은 사람이 대표 권한으로 들어올 수
            있으니 초대하기 전에 먼저 정해 주세요.
          </p>
          <SmallButton onClick={() => openUserModal(state.currentUser?.id, 'pin')}>
            PIN 번호 정하기
          </SmallButton>
        </Notice>
      )}
    </>
  );
}

/**
 * The link already holds the role, name and passcode, so the image follows from it alone. The line
 * beneath reads the role and name from the state, which fits the image because both are drawn in
 * the same pass.
 */
function QrCard({ url }: { url: string }) {
  // The code is encoded again only when the link differs, not at each drawing of the box.
  const image = useMemo(() => qrDataUrl(url), [url]);
  // A firm without a name is shown by its code.
  const firm = state.workspaceName || state.workspaceId;
  return (
    <Card title="📱 스마트폰 1초 QR 연동" class="ws-qr-card">
      <img id="ws-qr-img" src={image} width={QR_SIZE} height={QR_SIZE} alt="자동연결 링크 QR 코드" />
      <p id="ws-qr-sub-hint">
        {shareChoice.get().role === 'staff'
          ? quietEmoji(
              `👷 [${firm}] 직원 공유모드 (${linkUserName() || '접속할 때 이름 입력'} · 매출/견적 숨김)`,
            )
          : quietEmoji(`👑 [${firm}] 대표·관리자 모드 (${linkUserName()} · 전체열람)`)}
      </p>
      <Hint id="ws-qr-mode-badge">카메라로 찍으면 회사 전용코드·권한이 1초 만에 자동 연동됩니다</Hint>
      <Disclosure title="📲 휴대폰 홈 화면에 앱 아이콘 추가:">
        <Hint>아이폰: 사파리 [공유] → [홈 화면에 추가]</Hint>
        <Hint>갤럭시: 메뉴 [⋮] → [앱 설치] 또는 [홈 화면에 추가]</Hint>
      </Disclosure>
    </Card>
  );
}

/**
 * The address is here only to be read. The copy buttons don't take it from here: their commands
 * find the base again and build the link from the state at the moment of the click.
 */
const LinkSection = ({ url }: { url: string }) => (
  <Section title="🔗 선택된 권한 · 회사 전용코드 자동연결 주소">
    <code id="ws-qr-url-text" class="ws-address">
      {url}
    </code>
    {isDesktop() && !OFFICIAL_MOBILE_WEB_URL && (
      <Hint>이 PC가 켜져 있을 때, 같은 와이파이에 연결된 기기에서 열립니다.</Hint>
    )}
    <Toolbar>
      <Button onClick={() => copyMobileConnectUrl()}>📋 공유 링크 복사</Button>
      <Button onClick={() => copyWorkspaceShareGuide()}>💬 카톡 안내문 복사</Button>
    </Toolbar>
  </Section>
);

function InstallSection() {
  // The browser may make its offer while the box is open, and pressing the button uses the offer
  // up. `installStatus` only reads the value, so without this subscription the badge and button
  // would keep their old text.
  useObservable(heldInstallPrompt);
  const { badge, button, tone } = installStatus();
  return (
    <Section
      title="💻 바탕화면 앱 설치"
      actions={
        <Badge id="ws-pwa-install-status" tone={tone}>
          {quietEmoji(badge)}
        </Badge>
      }
    >
      <Button id="btn-ws-pwa-install" onClick={() => triggerWorkspacePwaInstall()}>
        {button}
      </Button>
      <Disclosure title="📍 브라우저에서 직접 앱 설치 버튼 위치:">
        {INSTALL_PLACES.map((place) => (
          <Hint key={place}>{place}</Hint>
        ))}
      </Disclosure>
    </Section>
  );
}

/**
 * The buttons stay even where no installer address is set. Their commands then answer with the
 * same `NO_INSTALLER` text that the hint shows.
 */
const InstallerSection = () => (
  <Section title="🪟 Windows PC 설치파일 공유 (직원 컴퓨터 설치용)">
    <Hint id="ws-win-installer-url-text">{ORVIK_WIN_INSTALLER_URL || NO_INSTALLER}</Hint>
    <Toolbar>
      <SmallButton onClick={() => openWindowsInstallerDownload()}>⬇️ 다운로드</SmallButton>
      <SmallButton onClick={() => copyWindowsInstallerUrl()}>📋 설치파일 링크 복사</SmallButton>
      <SmallButton onClick={() => copyWindowsInstallerKakaoGuide()}>💬 PC설치 카톡안내 복사</SmallButton>
    </Toolbar>
  </Section>
);

/**
 * Finds the base address once and builds the link from it at each drawing, so a new role or name
 * shows at once in both the QR code and the address.
 */
export function ShareBox() {
  useObservable(shareChoice);
  // Has three states: undefined while the address is being looked for, empty when there is none,
  // and otherwise the address. The checks below therefore compare with `===` before they test for
  // a usable one.
  const [base, setBase] = useState<string>();
  // `void` makes the effect return undefined: a returned value would be taken for its clean-up
  // function. The empty list has it run once for each time the box is put on the page.
  useEffect(() => void linkBase().then(setBase), []);
  return (
    <Stack id="ws-qr-box" gap={4}>
      <Warnings />
      <RoleStep />
      {base === undefined && <Loading />}
      {base === '' && <Notice tone="danger">{NO_LINK_BASE}</Notice>}
      {base && (
        <Columns template="320px 1fr">
          <QrCard url={connectUrlOn(base)} />
          <Stack gap={4}>
            <LinkSection url={connectUrlOn(base)} />
            <InstallSection />
            <InstallerSection />
          </Stack>
        </Columns>
      )}
    </Stack>
  );
}
