/*
 * Weighs the open bill's current result against a second computation of the same bill at present
 * prices, and shows the gap in a notice. Nothing is drawn unless `isAtSavedPrices` holds for the
 * bill. The button goes through the studio's change functions, so the records are saved and
 * `studio.computed` is renewed before the toast quotes the new sum.
 */
import { computeProject } from '../model/engine';
import { won } from '../model/numbers';
import {
  atPresentPrices,
  countChanged,
  isAtSavedPrices,
  rowsWithPriceOnly,
  takePresentPrices,
} from '../model/saved-prices';
import { toast } from '../page';
import { Button } from './fields';
import { changeMasterDb, changeProject, studio } from './studio';

function adoptPresentPrices() {
  changeMasterDb((db) => takePresentPrices(db, studio.activeProject));
  // `changeMasterDb` stores the master database alone, so this empty change is what saves the
  // project that was handed to `takePresentPrices`.
  changeProject(() => {});
  toast(`🔄 현재 단가로 다시 계산했습니다. (순공사비 ${won(studio.computed.contractPrice)})`, 'success');
}

/** Says what a reopened bill would cost today, and offers it. */
export function SavedPrices() {
  const { masterDb, activeProject, computed } = studio;
  if (!isAtSavedPrices(activeProject)) return null;
  const present = atPresentPrices(activeProject);
  const { contractPrice } = computeProject(masterDb, present);
  const changed = countChanged(activeProject, present);
  const withPriceOnly = rowsWithPriceOnly(activeProject).length;
  // Positive when present prices cost more: 1,200,000 against 1,000,000 gives 200,000, shown with
  // a plus.
  const difference = contractPrice - computed.contractPrice;
  return (
    <p class="nb-notice nb-saved-prices" role="status">
      <span>
        {activeProject.savedAt ? '저장 당시' : '엑셀에 적힌'} 단가로 열었습니다.{' '}
        {changed ? (
          <>
            지금은 단가가 다른 품목이 {changed}건 있어, 현재 단가로는 순공사비가 <b>{won(contractPrice)}</b> (
            {difference < 0 ? '−' : '+'}
            {won(Math.abs(difference))})입니다.
          </>
        ) : (
          '지금 단가로도 금액은 같습니다.'
        )}
        {withPriceOnly > 0 &&
          ` 이전 버전에서 저장한 내역서라 ${withPriceOnly}건은 당시의 일위대가가 남아 있지 않아, 엑셀에 단가만 들어갑니다.`}
      </span>
      <Button onClick={adoptPresentPrices}>🔄 현재 단가로 바꾸기</Button>
    </p>
  );
}
