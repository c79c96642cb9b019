/** Says for whom a list of buttons or kinds of work is, and changes that. */
import {
  firmLists,
  followFirmList,
  isOwnList,
  keepOwnList,
  listOwnerChanged,
  makeFirmList,
} from '../../core/data/shared-lists';
import type { FirmListName } from '../../core/device/stored';
import { hasProvenFinance } from '../../core/sync/transfer/owner';
import { Hint, SmallButton, Toolbar, useEmitter, useRows } from '../../ui';
import { mayReplace, ownOf } from './preset-editing';

type Entry = string | { label?: string; name: string };
/**
 * A label is optional: without one, an entry goes by its name.
 */
const labelOf = (entry: Entry) => (typeof entry === 'string' ? entry : (entry.label ?? entry.name));

export function ListOwner({ name, list }: { name: FirmListName; list: readonly Entry[] }) {
  // The lists below are read by plain calls, so these two subscriptions are what draws the
  // component again after a change.
  useRows('cal_memos');
  useEmitter(listOwnerChanged);
  // Undefined as long as the firm has no list of this name; the button that goes back to the
  // firm's list is then left out.
  const ofFirm = firmLists()[name] as readonly Entry[] | undefined;

  // Own lists are done with here, so what follows speaks of the firm's list.
  if (isOwnList(name))
    return (
      <Toolbar>
        <Hint>이 기기에서만 쓰는 목록입니다.</Hint>
        {ofFirm && (
          <SmallButton
            onClick={async () => (await mayReplace(ownOf(list, ofFirm, labelOf))) && followFirmList(name)}
          >
            회사 목록 쓰기
          </SmallButton>
        )}
        {hasProvenFinance() && (
          <SmallButton onClick={() => makeFirmList(name, list)}>이 목록을 회사 목록으로</SmallButton>
        )}
      </Toolbar>
    );
  // Without proven finance there is no button, just the hint that a change stays on this device.
  if (!hasProvenFinance()) return <Hint>회사 목록입니다. 여기서 바꾸면 이 기기에서만 바뀝니다.</Hint>;
  return (
    <Toolbar>
      <Hint>회사의 모든 기기가 함께 쓰는 목록입니다.</Hint>
      <SmallButton onClick={() => keepOwnList(name)}>이 기기만 따로 쓰기</SmallButton>
    </Toolbar>
  );
}
