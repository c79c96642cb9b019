/*
 * Shows the active members in a table with their role, finance right and mail settings, and offers
 * the actions that fit each row. The screen edits nothing itself: its buttons pass the member's id
 * to commands or open the account dialog. It is redrawn when a user row changes and when
 * userChanged fires, and rights are worked out anew on each drawing.
 */
import { userChanged } from '../core/app-events';
import { callCommand } from '../core/command';
import { state } from '../core/state';
import type { Role, WorkspaceUser } from '../core/types';
import { canManageUsers, hasOfficeRights } from '../core/user/rights';
import { activeUsers, departmentOf, ROLES } from '../core/user/roles';
import { safeColor } from '../core/values/colors';
import type { Tab } from '../shell/feature';
import {
  Badge,
  Button,
  Icon,
  quietEmoji,
  SmallButton,
  Spacer,
  Toolbar,
  useEmitter,
  useRows,
  withoutEmoji,
} from '../ui';
import { canDeleteUsers, editRefusal, toggleUserFinancePermissionQuick } from './accounts';
import { openLoginModal } from './login-modal';
import { LostPhone } from './lost-phone';
import { deleteUserAccountQuick, openUserModal } from './user-modal';

/**
 * Pairs in the order in which they are listed above the table. The Role type ensures that each key
 * can be looked up in ROLES.
 */
const SUMMARIES: [Role, string][] = [
  ['admin', '모든 공용·개인 일정 관리, 직원 권한 설정, 백업 복원 가능'],
  ['manager', '일정과 견적서, 거래명세서, 매출 장부 관리 (직원 권한·백업은 관리자만)'],
  ['staff', '공용 일정 등록/수정 및 본인 개인 일정 관리, 본인 알림 시간 설정'],
  ['viewer', '공용 일정 열람 및 본인 개인 일정만 등록 가능 (공용 일정 수정/삭제 제한)'],
];

/**
 * The order is shared with the cells of UserRow, which also takes its data-labels from here by
 * index: 3 for the email, 4 for the morning mail, 5 for the alert. Whoever moves or inserts a
 * title must adapt the cells and these numbers.
 */
const COLUMNS = [
  '직원명',
  '부서',
  '권한 등급',
  '수신 이메일 주소',
  '🌅 아침 브리핑 시간',
  '⏰ 일정 시작전 메일알림',
  '관리',
];

/** One's own account says by itself what it still needs. */
const isOpenToMe = (user: WorkspaceUser) => user.id === state.currentUser?.id || !editRefusal(user);

/**
 * Each button has its own condition. The finance switch is left out for an administrator and for a
 * viewer without the right, so a viewer can lose it here but not gain it; a staff member gets the
 * switch either way. It also needs the right to manage users. The morning mail button is shown on
 * every row.
 */
function Actions({ user, seesFinance }: { user: WorkspaceUser; seesFinance: boolean }) {
  const { id, role } = user;
  return (
    <div class="user-actions">
      {isOpenToMe(user) && <SmallButton onClick={() => openUserModal(id)}>✏️ 이름·권한 설정</SmallButton>}
      {role !== 'admin' && (role !== 'viewer' || seesFinance) && canManageUsers() && (
        <SmallButton onClick={() => toggleUserFinancePermissionQuick(id)}>
          {seesFinance ? '🔒 매출권한 해제' : '💰 매출권한 부여'}
        </SmallButton>
      )}
      <SmallButton variant="ghost" onClick={() => callCommand('sendMorningBriefingForUser', id, true)}>
        📨 아침메일 발송
      </SmallButton>
      {canDeleteUsers() && (
        <SmallButton variant="ghost" class="tone-danger" onClick={() => deleteUserAccountQuick(id)}>
          🗑️ 삭제
        </SmallButton>
      )}
    </div>
  );
}

function UserRow({ user }: { user: WorkspaceUser }) {
  // Asks about the member in this row, not about who is logged in. Actions gets the same value, so
  // the badge and the switch can't disagree.
  const seesFinance = hasOfficeRights(user);
  // Missing values have a meaning here: without a time 08:30 is shown, and both mails count as on
  // unless their setting is exactly false. A role that ROLES doesn't know appears as its raw text.
  // Without an email, the cell is a button only where the account may be opened.
  return (
    <tr>
      <td class="user-name">
        <i class="dot" style={{ background: safeColor(user.color) }} /> <b>{user.name}</b>{' '}
        {user.id === state.currentUser?.id && <Badge tone="primary">나</Badge>}
      </td>
      <td>{departmentOf(user)}</td>
      <td class="user-role">
        <div>{quietEmoji(ROLES[user.role]?.table ?? user.role)}</div>
        <Badge tone={seesFinance && 'success'}>
          {seesFinance ? '💰 견적·명세서·매출 열람가능' : '🔒 매출·견적 숨김 (일정만 공유)'}
        </Badge>
      </td>
      <td data-label={COLUMNS[3]}>
        {user.email ||
          (isOpenToMe(user) ? (
            <button class="tone-muted" onClick={() => openUserModal(user.id)}>
              미등록 (클릭하여 입력)
            </button>
          ) : (
            <span class="tone-muted">미등록</span>
          ))}
      </td>
      <td data-label={withoutEmoji(COLUMNS[4]!)}>
        <b>{user.morning_mail_time || '08:30'}</b>{' '}
        <small class="tone-muted">({user.morning_mail_enabled === false ? 'OFF' : '자동발송 ON'})</small>
      </td>
      <td data-label={withoutEmoji(COLUMNS[5]!)}>
        {quietEmoji(user.pre_alert_mail_enabled === false ? '⏸️ 미수신' : '✅ 수신')}
      </td>
      <td>
        <Actions user={user} seesFinance={seesFinance} />
      </td>
    </tr>
  );
}

function UsersScreen() {
  useRows('cal_users');
  // The rows alone are not enough: the badge on one's own row and the offered buttons depend on
  // who is logged in, which can change without any row changing.
  useEmitter(userChanged);
  return (
    <div class="users-screen">
      <Toolbar>
        <h1>
          <Icon emoji="👥" /> 직원 계정 · 권한 · 개별 발송 시간 설정
        </h1>
        <Spacer />
        <Button id="btn-open-login-modal" onClick={() => openLoginModal()}>
          🔑 현재 로그인 사용자 변경
        </Button>
        {canManageUsers() && (
          <Button id="btn-add-user" variant="primary" onClick={() => openUserModal()}>
            + 새 직원 등록
          </Button>
        )}
      </Toolbar>
      <LostPhone />
      <ul class="role-summary">
        {SUMMARIES.map(([role, text]) => (
          <li key={role}>
            <b>{quietEmoji(ROLES[role].login)}</b> {text}
          </li>
        ))}
      </ul>
      <div class="users-table">
        <table class="table">
          <thead>
            <tr>
              {COLUMNS.map((title) => (
                <th key={title}>{quietEmoji(title)}</th>
              ))}
            </tr>
          </thead>
          <tbody id="users-tbody">
            {activeUsers().map((user) => (
              <UserRow key={user.id} user={user} />
            ))}
          </tbody>
        </table>
      </div>
    </div>
  );
}

/**
 * Hands over the component itself, so its subscriptions begin only once the screen is drawn.
 */
export const usersTab: Tab = { key: 'users', label: '👥 직원·권한·발송시간', Screen: UsersScreen };
