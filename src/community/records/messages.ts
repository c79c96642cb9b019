/** What the user hears of a record: never that it was shared or hidden before the cloud has said so. */
import { showToast } from '../../core/toast';

export const NOT_STORED =
  '이 기기의 저장 공간이 부족해 저장하지 못했습니다. 필요 없는 항목을 지운 뒤 다시 시도해 주세요.';

export function saySharing(isShared: boolean, title: string, success: string): void {
  const waiting = `📥 [${title}] 이 기기에 저장했습니다. 아직 공유되지 않았고, 클라우드가 받는 대로 공유됩니다.`;
  showToast(isShared ? success : waiting, isShared ? 'success' : 'warn');
}

export function sayTakenBack(isGone: boolean, success: string, here: string): void {
  const waiting = `${here} 다른 회원에게는 아직 보입니다. 클라우드가 받는 대로 내려갑니다.`;
  showToast(isGone ? success : waiting, isGone ? 'info' : 'warn');
}
