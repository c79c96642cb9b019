/*
 * Lets the user change who they are in the chat, and warns when another device is online under the
 * same name. The menu lists the active members, and a choice goes through the login before the
 * name is stored on this device. The warning leads to that same menu by way of the `members` sheet
 * in `chat`, or is dismissed for the present name.
 */
import { presenceChanged, userChanged } from '../../../core/app-events';
import { command } from '../../../core/command';
import { findRow } from '../../../core/data/rows';
import { writeLocal } from '../../../core/device/local-storage';
import { state } from '../../../core/state';
import { showToast } from '../../../core/toast';
import { activeUsers } from '../../../core/user/roles';
import { logIn } from '../../../people/login';
import { hasLoginPin } from '../../../people/pins';
import {
  cx,
  Icon,
  observable,
  quietEmoji,
  SmallButton,
  showCustomInputModal,
  useEmitter,
  useObservable,
  usePressOutside,
  useRows,
} from '../../../ui';
import { getMyMemberIdentity } from '../../members/identity';
import { hasDuplicateSameNameOnlinePeer } from '../../members/presence';
import { addMember } from '../actions';
import { chat, toggleSheet } from '../state';

/** By the rules of a login: another member's PIN is asked for, and the rights follow the member. */
const quickSwitchChatMemberProfile = command('quickSwitchChatMemberProfile', async (id: string) => {
  chat.patch({ sheet: undefined });
  const user = findRow('cal_users', id);
  if (!user) return;
  if (user.id !== state.currentUser?.id) {
    const question = `${user.name}님의 PIN 번호를 입력해 주세요.`;
    // A member without a PIN is not asked, and an empty string goes to `logIn` instead. It is kept
    // apart from null, which ends the switch.
    const pin = hasLoginPin(user)
      ? await showCustomInputModal('🔑 채팅 이름 전환', question, '', { masked: true })
      : '';
    // Looked up again because the question may have stood open for a while: the row can have
    // changed or gone since `user` was read.
    const chosen = findRow('cal_users', id);
    // The test for null has to come first, as `pin.trim()` would throw on it. When the login is
    // refused the function ends here, so the stored name and the message below stay in step with
    // the user who is really logged in.
    if (pin === null || !chosen || !logIn(chosen, pin.trim())) return;
  }
  // Also reached by choosing the member who is already logged in. That skips the PIN and the login
  // and just stores the name again.
  writeLocal('zodaz_member_name', user.name);
  showToast(`👤 이 PC의 프로필이 [${user.name}]님으로 설정되었습니다!`, 'success');
});

export function MemberMenu() {
  useRows('cal_users');
  useEmitter(userChanged);
  // The button counts as part of the menu because it toggles the sheet itself. If its press closed
  // the menu first, the click that follows would open it again.
  usePressOutside(
    (pressed) => pressed.closest('#office-chat-me-menu, #office-chat-me-btn'),
    () => chat.patch({ sheet: undefined }),
  );
  // The entry in use is marked by comparing names, whereas the switch goes by the row's id.
  const { name: own } = getMyMemberIdentity();
  return (
    <div id="office-chat-me-menu" class="chat-sheet">
      <h3>이 PC의 사용자(채팅 발신자) 선택</h3>
      <ul>
        {activeUsers()
          .filter(({ name }) => name)
          .map(({ id, name, role, department }) => (
            <li key={id}>
              <button class={cx(name === own && 'active')} onClick={() => quickSwitchChatMemberProfile(id)}>
                <span>
                  {quietEmoji(role === 'admin' ? '👑' : '👤')} {name}{' '}
                  {department && <small>({department})</small>}
                </span>
                <small>{name === own ? '✓ 사용중' : '선택'}</small>
              </button>
            </li>
          ))}
        <li>
          <button
            onClick={() => {
              // This press lies inside the menu, so the rule for presses outside doesn't close it.
              chat.patch({ sheet: undefined });
              addMember();
            }}
          >
            <span>＋ 새 멤버(직원/대표) 추가</span>
            <small>↗</small>
          </button>
        </li>
      </ul>
    </div>
  );
}

const DISMISSED = 'qv_dup_profile_banner_dismissed';
/** For the name that it was dismissed for, as long as the window is open. */
const dismissedName = observable(globalThis.sessionStorage?.getItem(DISMISSED) ?? '');

/** Two devices with one name may be one person's, or a mistake. */
export function DuplicateNameBanner() {
  useEmitter(presenceChanged, userChanged);
  const dismissed = useObservable(dismissedName);
  const { name } = getMyMemberIdentity();
  // One name is remembered at a time. With "A" dismissed, a change to "B" can show the banner
  // again; dismissing "B" replaces "A", so going back to "A" can show it once more. The hooks
  // stand above this return because they have to run on every drawing.
  if (!hasDuplicateSameNameOnlinePeer() || dismissed === name) return null;
  return (
    <div id="office-chat-dup-name-banner">
      <p>
        <Icon emoji="💡" /> 다른 기기(웹·모바일 또는 다른 PC)도 '<b>{name}</b>' 이름으로 접속 중입니다.
      </p>
      <SmallButton onClick={() => toggleSheet('members')}>👤 내 이름 변경 ▾</SmallButton>
      <SmallButton
        variant="ghost"
        title="내 PC와 웹/폰을 동시에 켜둔 경우 이 안내를 숨깁니다"
        onClick={() => {
          // The observable hides the banner at once. The session storage is read only when the
          // module loads, and carries the choice over a reload.
          dismissedName.set(name);
          globalThis.sessionStorage?.setItem(DISMISSED, name);
        }}
      >
        ✕ 내 기기임
      </SmallButton>
    </div>
  );
}
