/** Two devices that were offline may have entered one client in two spellings: its debts then stand in two places. */
import { getClientDirectoryMap } from '../../books/party/directory';
import { partyNameNow } from '../../books/party/rename';
import { firmOf } from '../../books/party/vendors';
import { mayChangeClients } from '../../core/data/editing';
import { toastWhenSaved } from '../../core/outcome';
import { requireFinance } from '../../core/user/rights';
import { mayBeOneFirm } from '../../korean/names/parties';
import { textOfMerging } from '../../ledger/party/editor-commands';
import { completePartyForm, formForParty, saveParty } from '../../ledger/party/party-form';
import { confirmPresent, Notice, SmallButton } from '../../ui';
import { openClientHistoryModal } from './view';

/**
 * Merging is a rename: the party `former` is saved under the name of the other one. The
 * confirmation comes first, and the history then opens on the name that remains.
 */
async function merge(former: string, name: string): Promise<void> {
  if (!mayChangeClients() || !requireFinance('거래처 합치기', () => merge(former, name))) return;
  // Functions, not values: either party may be renamed while the question is open, so question and
  // save each ask for the present name.
  const [from, into] = [() => partyNameNow(former), () => partyNameNow(name)];
  const text = () => (from() === into() ? '' : textOfMerging(from(), into()));
  if (!(await confirmPresent(text, { confirmLabel: '거래처 합치기' }))) return;
  // Built after the answer and fixed from here on, so the save, the opened history and the message
  // speak of the same two names.
  const form = { ...formForParty(from()), formerName: from(), name: into() };
  const { outcomes } = saveParty(completePartyForm(form));
  openClientHistoryModal(form.name);
  await toastWhenSaved(outcomes, `🏢 [${form.formerName}]을(를) [${form.name}]에 합쳤습니다.`);
}

/**
 * The first name is the one that stays. With A, B and C there are two notices: B into A, and C
 * into A.
 */
const Offer = ({ names: [name = '', ...others] }: { names: readonly string[] }) => (
  <>
    {others.map((other) => (
      <Notice key={other} tone="warn" role="status">
        '{other}'와(과) '{name}'이(가) 따로 등록되어 있습니다. 같은 곳이면 장부를 하나로 모으세요.{' '}
        <SmallButton onClick={() => merge(other, name)}>'{name}'(으)로 합치기</SmallButton>
      </Notice>
    ))}
  </>
);

export function OtherSpellings({ name }: { name: string }) {
  // Without the first test the client could be offered a merge with itself. The client on display
  // comes first below and so is the one that stays.
  const others = [...getClientDirectoryMap().keys()].filter(
    (each) => each !== name && mayBeOneFirm(each, name),
  );
  return <Offer names={[name, ...others]} />;
}

/** The first client that is there twice. */
export function FirstDouble() {
  // Holds the latest name seen for each firmOf key, so one pass is enough and only names with an
  // equal key are compared. Of a pair, the one earlier in the directory stays.
  const known = new Map<string, string>();
  for (const name of getClientDirectoryMap().keys()) {
    const firm = firmOf(name);
    const other = known.get(firm);
    if (other && mayBeOneFirm(other, name)) return <Offer names={[other, name]} />;
    known.set(firm, name);
  }
  return null;
}
