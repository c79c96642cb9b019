/** The editor of a client's record. */

import { type ClientProfile, partyDetails, readClient } from '../../books/party/client-record';
import { clientRecordsNamed, saveClient } from '../../books/party/clients';
import { eventsCorrectedBy } from '../../books/party/corrected';
import { deleteClientCards } from '../../books/party/deleted-cards';
import { findDirectoryEntry } from '../../books/party/directory';
import { findClient } from '../../books/party/master';
import { withoutMemoTags } from '../../books/party/memo-tags';
import { followRenames, whenRenamed } from '../../books/party/rename';
import { resolveParty } from '../../books/party/vendors';
import { editedText, readableText } from '../../books/readable';
import { canEditEvent } from '../../books/visibility';
import { tellOfOverwrittenCard } from '../../calendar/combined-changes';
import { command } from '../../core/command';
import { mayChangeClients } from '../../core/data/editing';
import { commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import type { ClientRecord } from '../../core/types';
import { holds } from '../../core/user/desk';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import {
  isSameFirmRenamed,
  isSamePerson,
  mayTakeName,
  otherSpellingOf,
} from '../../ledger/party/editor-commands';
import { completePartyForm, formForParty, saveParty } from '../../ledger/party/party-form';
import {
  confirmAction,
  confirmPresent,
  createDraft,
  observable,
  type Tone,
  withPresentAnswers,
} from '../../ui';
import { eventsOfClient } from '../combined-document';
import { historyView, openClientHistoryModal, showClient } from './view';

export const GRADES: { value: string; label: string; icon: string; badge: string; tone?: Tone }[] = [
  { value: 'vip', label: '⭐ VIP / 핵심단골', icon: '⭐', badge: '⭐ VIP 단골', tone: 'warn' },
  { value: 'normal', label: '🏢 일반 거래처', icon: '🏢', badge: '🏢 일반거래처' },
  { value: 'partner', label: '🤝 외주 / 협력·매입처', icon: '🤝', badge: '🤝 외주·협력사', tone: 'info' },
  { value: 'caution', label: '⚠️ 미수금 관리주의', icon: '⚠️', badge: '⚠️ 미수주의', tone: 'danger' },
];

export const gradeOf = (grade: string) => GRADES.find(({ value }) => value === grade);

export const profileDraft = createDraft(readClient());
followRenames(profileDraft, 'name');

function profileOf(name: string): ClientProfile {
  const entry = findDirectoryEntry(name.trim());
  if (!entry) return readClient();
  return {
    ...partyDetails(entry),
    name: entry.name,
    grade: entry.grade,
    // The ledger's settings stand in the memo as tags. They are not edited here, and a save keeps them.
    memo: readableText(withoutMemoTags(entry.memo)),
    workFolder: entry.workFolder,
  };
}

/** The client whose record is being edited. */
const edited = observable('');
/** Its card as it was then. */
const openedCard = observable<ClientRecord | undefined>(undefined);
holds([profileDraft.keep, edited.keep, openedCard.keep], { storedAs: 'client-profile' });
whenRenamed(edited.get, edited.set);

export const toggleClientProfileEditor = command(
  'toggleClientProfileEditor',
  (isEditing: boolean, name: string = historyView.get().client): void => {
    if (isEditing) {
      profileDraft.reset(profileOf(name));
      edited.set(profileDraft.get().name);
      openedCard.set(findClient(edited.get()));
    }
    historyView.patch({ isEditing });
  },
);

/** An open card belongs to the client before, so it closes. Only the user gives up what was typed in it. */
export async function chooseClient(client: string): Promise<void> {
  const text =
    '작성 중인 거래처 정보가 있습니다. 저장하지 않은 내용은 사라집니다.\n먼저 저장하려면 [취소]를 눌러 주세요.';
  const hasTyped = historyView.get().isEditing && profileDraft.isDirty();
  if (hasTyped && !(await confirmAction({ text, confirmLabel: '저장 없이 계속' }))) return;
  historyView.patch({ isEditing: false });
  showClient(client);
}

/** For the next new client, or for one that is known only by its jobs; a card that exists has its own button. */
export function registerClient(): void {
  const { client } = historyView.get();
  toggleClientProfileEditor(true, findDirectoryEntry(client)?.hasProfile ? '' : client);
}

/**
 * Copies of the client's events that lack a contact detail which the profile has, or still name what it said before.
 * A site's own number, address and folder stay.
 */
function eventsCompletedBy(profile: ClientProfile) {
  const { name, phone, location, workFolder } = profile;
  const corrected = new Map(eventsCorrectedBy(profile).map((event) => [event.id, event]));
  const details = { contact_phone: phone.trim(), location: location.trim(), work_folder: workFolder.trim() };
  const columns = (Object.keys(details) as (keyof typeof details)[]).filter((column) => details[column]);
  return eventsOfClient(name.trim()).flatMap((stored) => {
    if (!canEditEvent(stored)) return [];
    const event = corrected.get(stored.id) ?? stored;
    const changes = columns.filter((column) => !event[column]).map((column) => [column, details[column]]);
    return changes.length || event !== stored ? [{ ...event, ...Object.fromEntries(changes) }] : [];
  });
}

const rename = (former: string, name: string) =>
  Promise.all(saveParty(completePartyForm({ ...formForParty(former), name })).outcomes);

interface Owner {
  name: string;
  /** The card under this name is another client's than the edited one. */
  isOther?: boolean;
  /** Under a new name alone, the record would leave the client's jobs and balance behind. */
  renamed?: readonly [former: string, name: string];
}

/** As the ledger's card calls them. */
const LEDGER_NAMES: Record<string, string | undefined> = {
  bizNumber: 'bizNo',
  phone: 'phone1',
  location: 'address',
};
const typedFields = () => new Set(Object.keys(profileDraft.typed()).map((key) => LEDGER_NAMES[key] ?? key));

/** Whose card the form is under its name. Undefined when it may not be saved. */
async function askWhose(): Promise<Owner | undefined> {
  const name = profileDraft.get().name.trim();
  if (!edited.get() && !(await isSamePerson(name, profileDraft.get())))
    return void document.getElementById('cli-edit-name')?.focus();
  const known = resolveParty(name);
  const former = known.exists ? known.name : edited.get() || (otherSpellingOf(name) ?? '');
  if (edited.get() && former !== edited.get()) {
    // The name is another client's: that one's card takes nothing from this one unless they become one.
    if (!requireFinance('거래처 합치기') || !(await mayTakeName(edited.get(), former, typedFields())))
      return undefined;
    return { name, renamed: [edited.get(), former] };
  }
  if (!former || former === name) return { name };
  // Only who may move its jobs and balance renames a client. For a new one there is a button of its own.
  if (edited.get() && !requireFinance('거래처명 변경')) return undefined;
  const isSame = hasFinancePermission() && (await isSameFirmRenamed(former, name));
  if (isSame === undefined) return undefined;
  return isSame ? { name, renamed: [former, name] } : { name, isOther: true };
}

/**
 * The form, with what a colleague has changed in the record meanwhile where nothing was typed here. Another client
 * gets only what was typed: the rest is the edited one's.
 */
function mergedProfile(isOther: boolean): ClientProfile {
  const form = profileDraft.get();
  const stored = readClient(findClient(form.name));
  const keys = Object.keys(form) as (keyof ClientProfile)[];
  const theirs = keys.filter((key) => profileDraft.originOf(key) !== 'user' && (isOther || stored[key]));
  const memo = editedText(withoutMemoTags(stored.memo), form.memo);
  return { ...form, memo, ...Object.fromEntries(theirs.map((key) => [key, stored[key]])) };
}

const newClientId = () => `cli_${Date.now()}_${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`;

export const saveClientProfileFromEditor = command('saveClientProfileFromEditor', async (): Promise<void> => {
  if (!mayChangeClients()) return;
  if (!profileDraft.get().name.trim()) return showToast('🏢 거래처/고객명을 입력해 주세요.', 'warn');
  const owner = await withPresentAnswers(askWhose);
  if (!owner) return;
  const { name, isOther = false, renamed } = owner;
  if (renamed) await rename(...renamed);
  const profile = mergedProfile(isOther);
  const [before, present] = [openedCard.get(), isOther ? undefined : findClient(name)];
  const events = eventsCompletedBy(profile);
  const saves = [saveClient(profile, newClientId()), commitRows({ cal_events: events })];
  openClientHistoryModal(name);
  await toastWhenSaved(saves, `🏢 [${name}] 거래처 사업자정보·담당자·이메일이 저장되었습니다!`);
  tellOfOverwrittenCard(before, present);
});

/** The client's events stay, and keep its name in the directory. */
export const deleteClientProfile = command('deleteClientProfile', async (): Promise<void> => {
  if (!mayChangeClients()) return;
  const text = () => {
    const { name } = profileDraft.get();
    return clientRecordsNamed(name.trim()).length
      ? `[${name.trim()}] 프로필 카드를 삭제할까요?\n사업자번호·연락처·메모가 지워지고, 일정과 장부는 그대로 남습니다.\n30일 안에는 [휴지통]에서 되살릴 수 있습니다.`
      : '';
  };
  if (!(await confirmPresent(text, { confirmLabel: '삭제', danger: true }))) return;
  const name = profileDraft.get().name.trim();
  const removed = deleteClientCards(clientRecordsNamed(name));
  openClientHistoryModal();
  await toastWhenSaved(removed, `🗑️ [${name}] 거래처 프로필 카드가 삭제되었습니다.`, 'info');
});
