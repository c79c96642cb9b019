import { financePrompt } from '../core/user/rights';
import { Button, Icon, Notice } from '../ui';

/** Stands in the event modal in place of the quote and ledger panels. */
export const FinanceLockedBanner = () => (
  <Notice id="finance-locked-banner" class="notice-with-action">
    <p>
      <Icon emoji="🔒" /> <b>견적 산출 · 거래명세서 · 매출/미수금 장부</b>는 대표·관리자 및 권한 부여 직원만
      볼 수 있습니다. 그 밖의 직원은 일정, 현장 주소, 연락처, 시안·현장 사진, 체크리스트만 보고 고칠 수 있으며
      기존 견적·매출 자료는 그대로 보존됩니다.
    </p>
    <Button onClick={() => financePrompt('일정 내 견적·매출·거래명세서 열람')}>
      🔑 대표/관리자 권한 해제
    </Button>
  </Notice>
);
