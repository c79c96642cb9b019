/** In the event's form: whether the sign that is installed there goes into the register. */
import { eventDraft } from '../../calendar/event-modal/draft';
import { Fold } from '../../calendar/event-modal/fold';
import { Field, Select, useObservable } from '../../ui';
import { openSignCalcPermitModal } from '../calculators/calculator';
import { TRACKED_KINDS } from './register';

/**
 * The empty value comes first and stands for an event without a mark. The other values are the
 * kinds that the register compares with when it works out expiries.
 */
const OPTIONS = [{ value: '', label: '관리 안함 (일반 일정/현수막 등)' }, ...TRACKED_KINDS];

export function PermitSelect() {
  const { id, permitAsTrack } = useObservable(eventDraft);
  // An empty or unknown mark matches no kind, so tracked is undefined and the fold's summary falls
  // back to '관리 안함' while the stored value stays as it is.
  const tracked = TRACKED_KINDS.find(({ value }) => value === permitAsTrack);
  return (
    <Fold
      id="evt-permit-fold"
      title="🏛️ 허가 · A/S 만기"
      summary={tracked?.label ?? '관리 안함'}
      fields={['permitAsTrack']}
    >
      <Field
        id="evt-permit-as-track"
        label="🏛️ 시공 후 옥외광고물 허가연장(3년) · 무상 A/S(1년) 자동 만기관리"
        aside={
          <button class="text-button" onClick={() => openSignCalcPermitModal('permit', undefined, id)}>
            만기 대장 보기
          </button>
        }
      >
        <Select {...eventDraft.bind('permitAsTrack')} options={OPTIONS} />
      </Field>
    </Fold>
  );
}
