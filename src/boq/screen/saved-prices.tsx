import { computeProject } from '../model/engine';
import { won } from '../model/numbers';
import { atPresentPrices, rowsAtSavedPrices, takePresentPrices } from '../model/saved-prices';
import { toast } from '../page';
import { Button } from './fields';
import { changeProject, studio } from './studio';

function adoptPresentPrices() {
  changeProject(takePresentPrices);
  toast(`🔄 현재 단가로 다시 계산했습니다. (순공사비 ${won(studio.computed.contractPrice)})`, 'success');
}

/** Says what a reopened bill would cost today, and offers it. */
export function SavedPrices() {
  const { masterDb, activeProject, computed } = studio;
  const { length } = rowsAtSavedPrices(activeProject);
  if (!length) return null;
  const { contractPrice } = computeProject(masterDb, atPresentPrices(activeProject));
  const difference = contractPrice - computed.contractPrice;
  return (
    <p class="nb-notice nb-saved-prices" role="status">
      <span>
        저장 당시 단가로 열었습니다. 그 뒤 단가가 바뀐 품목이 {length}건 있어, 현재 단가로는 순공사비가{' '}
        <b>{won(contractPrice)}</b> ({difference < 0 ? '−' : '+'}
        {won(Math.abs(difference))})입니다.
      </span>
      <Button onClick={adoptPresentPrices}>🔄 현재 단가로 바꾸기</Button>
    </p>
  );
}
