import { Icon, Notice, SmallButton } from '../ui';
import { requireMailAccount } from './account';

/** Stands in the place of the account's form for whoever may not use it. */
export const LockedMailAccount = () => (
  <Notice class="notice-with-action">
    <p>
      <Icon emoji="🔒" /> 이 PC의 메일 계정은 대표/관리자만 보고 바꿀 수 있습니다. 메일은 그대로 발송됩니다.
    </p>
    <SmallButton onClick={() => requireMailAccount()}>관리자 PIN 번호 입력</SmallButton>
  </Notice>
);
