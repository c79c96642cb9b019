import { isSalesDirection } from '../../books/documents/directions';
import type { PartyDetails } from '../../books/party/client-record';
import { findClient, getPartyMasterConfig } from '../../books/party/master';
import { namesakeOf } from '../../books/party/namesakes';
import { followRenames } from '../../books/party/rename';
import { firmOf } from '../../books/party/vendors';
import { whoseName } from '../../books/party/whose';
import { tellOfOverwrittenCard } from '../../calendar/combined-changes';
import { command } from '../../core/command';
import { mayChangeClients } from '../../core/data/editing';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { ClientRecord, VatMode } from '../../core/types';
import { holds } from '../../core/user/desk';
import { requireFinance } from '../../core/user/rights';
import {
  askWhichWay,
  closeModal,
  confirmAction,
  createDraft,
  inBackground,
  isModalOpen,
  observable,
  showModal,
  singleFlight,
  withPresentAnswers,
} from '../../ui';
import { focusAfterRedraw } from '../../ui/dom/focus-after-redraw';
import { ledgerView, showParty } from '../view-state';
import { onErpVoucherPartyChanged, VOUCHER_MODAL, voucherDraft } from '../voucher/draft';
import {
  completePartyForm,
  differencesOfCards,
  formForParty,
  isNameOfOther,
  isRename,
  type PartyForm,
  saveParty,
  type TypedFields,
  withImpliedVatMode,
} from './party-form';

export const PARTY_MODAL = 'erp-party-modal';

/** Filled at every opening. */
export const partyDraft = createDraft({ formerName: '', name: '', bookName: '' } as PartyForm);
for (const field of ['formerName', 'name', 'bookName'] as const) followRenames(partyDraft, field);

const returnsToVoucher = observable(false);
/** The party's card as it was when the form was opened. */
const openedCard = observable<ClientRecord | undefined>(undefined);
holds([partyDraft.keep, returnsToVoucher.keep, openedCard.keep], {
  // What earlier versions have stored as `party` names the fields otherwise.
  storedAs: 'party-card',
});

const typedFields = (): TypedFields => new Set(Object.keys(partyDraft.typed()));

partyDraft.on(({ origin }) => {
  const form = partyDraft.get();
  const { vatCalc } = withImpliedVatMode(form, typedFields());
  if (origin === 'user' && vatCalc !== form.vatCalc) partyDraft.set({ vatCalc }, 'rule');
});

/** Edits the party of this name; without a name, a new one. */
export const openErpPartyModal = command(
  'openErpPartyModal',
  (name: string = '', returnToVoucher: boolean = false): void => {
    if (!requireFinance('거래처 장부 설정', () => openErpPartyModal(name, returnToVoucher))) return;
    returnsToVoucher.set(returnToVoucher);
    openedCard.set(findClient(name));
    const isSales = isSalesDirection(voucherDraft.get().direction);
    partyDraft.reset(formForParty(name, returnToVoucher ? (isSales ? 'sales' : 'purchase') : undefined));
    showModal(PARTY_MODAL);
  },
);

const SAVED_MODES: Record<VatMode, string> = {
  none: '🚫 세금 미적용 · 세액 0원',
  exclusive: '➕ 세액 별도 · +10% 별도가산',
  inclusive: '🧾 부가세 포함 · 10% 자동역산',
};

/**
 * The form, with what a colleague has changed meanwhile where nothing was typed here. A new entry under a known name
 * adds to that party's card: what was left empty wipes nothing.
 */
function mergedForm(): PartyForm {
  const form = partyDraft.get();
  const isNewEntry = !form.formerName;
  const party = form.formerName || form.name.trim();
  if (!getPartyMasterConfig(party).exists) return form;
  const typed = Object.entries(partyDraft.typed()).filter(([, text]) => text.trim() || !isNewEntry);
  return { ...formForParty(party), ...Object.fromEntries(typed) };
}

/** No click takes it back: afterwards nothing tells whose a document was. */
const MERGED =
  '일정·전표와 잔액이 한 거래처로 모입니다. 다시 나누려면 일정·전표의 거래처를 하나씩 바꿔야 합니다.';

/** The question before two parties become one: also which details of the former one are lost. */
export function textOfMerging(former: string, name: string, typed?: TypedFields): string {
  const differences = differencesOfCards(former, name, typed);
  const note = differences.length
    ? `\n\n서로 다른 정보는 [${name}]의 것이 남습니다.\n${differences.join('\n')}`
    : '';
  return `[${former}]을(를) [${name}]에 합칠까요?\n${MERGED}${note}`;
}

/** Whether a party may take the name of another one, and become one with it. */
export async function mayTakeName(former: string, name: string, typed?: TypedFields): Promise<boolean> {
  if (!isNameOfOther(former, name)) return true;
  const text = `[${name}]은(는) 이미 있는 거래처입니다. ${textOfMerging(former, name, typed)}`;
  return confirmAction({ text, confirmLabel: '거래처 합치기', cancelLabel: '취소' });
}

/** Whether what was typed for a new party may be added to the card of the known one that has this name. */
export async function isSamePerson(name: string, typed: Partial<PartyDetails>): Promise<boolean> {
  const namesake = namesakeOf(name, typed);
  if (!namesake) return true;
  const text = `[${namesake.name}]은(는) 이미 있는 거래처입니다 (${namesake.known}).\n다른 분이면 [${namesake.distinctName}]처럼 이름을 구분해 주세요. 같은 이름이면 장부와 미수금이 하나로 합쳐집니다.`;
  return confirmAction({ text, confirmLabel: '같은 거래처입니다', cancelLabel: '이름 구분하기' });
}

/** A second spelling of a party's name would split its balance, unless another party is meant. */
export const isSameFirmRenamed = async (former: string, name: string): Promise<boolean | undefined> => {
  const way = await askWhichWay({
    text: `거래처명을 [${former}]에서 [${name}](으)로 바꿀까요?\n기존 일정·전표도 새 이름으로 옮겨집니다.`,
    choices: { other: '새 거래처로 등록', same: '이름 변경' },
  });
  return way && way === 'same';
};

/** The known party whose name this may be with another legal form, or with other spaces. */
export function otherSpellingOf(typed: string): string | undefined {
  const { written, party, isKnown, choices } = whoseName(typed);
  if (isKnown) return party === written ? undefined : party;
  return choices.find(({ name, isNew }) => !isNew && firmOf(name) === firmOf(written))?.name;
}

/** The form with what was answered about it. Undefined when the user goes back to it. */
async function askBeforeSaving(): Promise<PartyForm | undefined> {
  const backToName = () => void focusAfterRedraw('#erp-p-name');
  const typed = partyDraft.get();
  const details = { phone: typed.mobile || typed.phone, bizNumber: typed.bizNumber };
  if (!typed.formerName && !(await isSamePerson(typed.name, details))) return backToName();
  const known = typed.formerName ? undefined : otherSpellingOf(typed.name);
  if (known) {
    const isSame = await isSameFirmRenamed(known, typed.name.trim());
    if (isSame === undefined) return backToName();
    if (isSame) partyDraft.set({ formerName: known });
  }
  const form = withImpliedVatMode(completePartyForm(mergedForm()), typedFields());
  if (!form.name) {
    showToast('🏢 거래처명(상호)을 입력해 주세요!', 'warn');
    return backToName();
  }
  return !isRename(form) || (await mayTakeName(form.formerName, form.name, typedFields()))
    ? form
    : backToName();
}

async function save(): Promise<void> {
  if (!isModalOpen(PARTY_MODAL) || !mayChangeClients()) return;
  const form = await withPresentAnswers(askBeforeSaving);
  if (!form) return;
  const { name, formerName, role } = form;
  const [before, present] = [openedCard.get(), findClient(formerName || name)];
  const { movedCount, outcomes } = saveParty(form, typedFields());
  closeModal(PARTY_MODAL);
  const view = ledgerView.get();
  if (returnsToVoucher.get() && isModalOpen(VOUCHER_MODAL)) {
    onErpVoucherPartyChanged(name);
    if (formerName && view.psmSelectedVendor === formerName) ledgerView.patch({ psmSelectedVendor: name });
  } else showParty(name, role === 'other' ? view.psmActiveLedgerMode : role);

  const message = isRename(form)
    ? `✏️ [${formerName}] → [${name}] 거래처명 수정 완료! (기존 전표 ${movedCount}건 자동 이전)`
    : `📒 [${name}] 장부 설정 저장 완료 (${SAVED_MODES[form.vatCalc]})`;
  inBackground(async () => {
    await toastWhenSaved(outcomes, message);
    if (!isRename(form)) tellOfOverwrittenCard(before, present);
  });
}

export const saveErpPartyModal = command('saveErpPartyModal', singleFlight(save));
