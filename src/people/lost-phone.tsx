/** How a lost phone is locked: for an administrator what to do, for everybody else who does it. */
import { callCommand } from '../core/command';
import { cloud } from '../core/sync';
import { canManageUsers } from '../core/user/rights';
import { Notice, SmallButton } from '../ui';
import { askForLogin } from './login-modal';
import { pinOwner } from './pins';

export function LostPhone() {
  if (!cloud.raw) return null;
  const isAdmin = canManageUsers();
  return (
    <Notice class="notice-with-action">
      <p>
        {isAdmin
          ? '휴대폰을 잃어버리면 그 휴대폰을 쓰던 분의 PIN 번호와 회사 비밀번호를 바꾸세요. 바로 잠깁니다.'
          : '휴대폰을 잃어버리면 대표/관리자에게 바로 알려 주세요. 대표/관리자만 잠글 수 있습니다. 본인 휴대폰에서 하거나, 이 기기에 로그인해서 하면 됩니다.'}
      </p>
      {isAdmin ? (
        <SmallButton onClick={() => callCommand('openWorkspaceModal')}>회사 비밀번호 바꾸기</SmallButton>
      ) : (
        <SmallButton onClick={() => askForLogin(pinOwner()?.id ?? '')}>대표/관리자 로그인</SmallButton>
      )}
    </Notice>
  );
}
