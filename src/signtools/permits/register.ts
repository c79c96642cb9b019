/** The installed signs whose display permit or free after-sales service runs out. */

import { nameOnPapers } from '../../books/party/namesakes';
import { followRenames, onPartyRenamed } from '../../books/party/rename';
import { getQuoteSupplierConfig } from '../../books/profile';
import { lastDayOfWork } from '../../books/recurrence';
import { addressOf, isPrivateCustomer } from '../../books/titles/new-client';
import { canViewEvent } from '../../books/visibility';
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { mayChangeRow } from '../../core/data/editing';
import { eventsWhere } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import { changeRows, commitRows, findRow, removeRows } from '../../core/data/rows';
import { readWorkRecord, saveWorkRecord } from '../../core/device/work-records';
import { state } from '../../core/state';
import { saveStoreLocally } from '../../core/store';
import { showToast } from '../../core/toast';
import type { CalendarEvent, Memo } from '../../core/types';
import { holds } from '../../core/user/desk';
import { finishBeforeLeaving } from '../../core/user/work-under-way';
import { newestFirst } from '../../core/values/best';
import { daysBetween, formatDateYMD, LAST_DAY, now, today } from '../../core/values/dates';
import { sharedId, uuid } from '../../core/values/ids';
import { parseJson } from '../../core/values/json';
import { copyWithFeedback } from '../../ui';
import { createDraft } from '../../ui/forms/draft';
import { workOf } from '../jobs';

/**
 * The values are stored with jobs and memos and compared by name further down: 'as_1y' means no
 * permit, 'safety_3y' selects the safety message. Renaming one would leave stored rows with a kind
 * that nothing here recognises.
 */
export const TRACKED_KINDS = [
  { value: 'permit_3y', label: '🏛️ 표시허가/신고 간판 (3년 연장만기 + 1년 A/S)' },
  { value: 'as_1y', label: '🛠️ 일반 시공 간판 (무상 A/S 1년 만기 자동추적)' },
  { value: 'safety_3y', label: '🔍 대형 간판 안전점검 (3년 주기 만기추적)' },
] as const;

/**
 * Typed signs and marked jobs are both brought into this shape, so that sorting, counting and
 * messages needn't know the source. Days are YYYY-MM-DD strings, and an empty one means that
 * nothing runs out.
 */
export interface PermitTrackerRecord {
  /**
   * The memo's id for a typed sign; for a job it is the event's id behind 'ev_', so it can't be
   * used to look up the event.
   */
  id: string;
  /** On a row that comes from a job. */
  eventId?: string;
  client: string;
  title: string;
  /**
   * For a job, its last day of work.
   */
  installDate: string;
  type: string;
  /** Empty for a sign without a permit. */
  permitExpiry: string;
  /**
   * Empty if the installation day couldn't be read as a date.
   */
  asExpiry: string;
  memo: string;
}

/** The same day in a later year; 29 February becomes 1 March. */
export function addYears(day: string, years: number): string {
  // A string of another form matches nothing, which leaves year undefined and gives an empty
  // result. Date carries a day that doesn't exist over into the next month, and that is how 29
  // February moves on.
  const [, year, month, date] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(day) ?? [];
  return year ? formatDateYMD(new Date(Number(year) + years, Number(month) - 1, Number(date))) : '';
}

/**
 * Any kind but 'as_1y' gets three years for its permit, a kind that isn't known included. The
 * warranty is one year in every case.
 */
const expiriesOf = (installDate: string, type: string) => ({
  permitExpiry: type === 'as_1y' ? '' : addYears(installDate, 3),
  asExpiry: addYears(installDate, 1),
});

// --- Signs that were typed in ---

/** Each is a row of the memo table. */
const SCOPE = 'permit_site';
/** Earlier versions kept them on the device. */
const FORMER_RECORD = 'tekvo_permit_as_tracker_v1';

/**
 * The id is left out because it belongs to the memo row and isn't written into the content.
 */
type TypedPermit = Omit<PermitTrackerRecord, 'id' | 'eventId'>;

/**
 * Returns a list so that flatMap drops a memo whose content gives no record. The expiries are
 * taken as they were stored: a change to expiriesOf reaches new entries and marked jobs, but not
 * signs typed in before.
 */
function readRow({ id, content }: Memo): PermitTrackerRecord[] {
  const permit = parseJson<TypedPermit>(content);
  return permit ? [{ ...permit, id }] : [];
}

const typedPermits = derived(['cal_memos'], () =>
  state.memos.flatMap((memo) => (memo.scope === SCOPE && !memo.is_deleted ? readRow(memo) : [])),
);

/**
 * The whole record travels as JSON in content; the title stays empty.
 */
const newRow = (id: string, permit: TypedPermit): Memo => ({
  id,
  scope: SCOPE,
  title: '',
  content: JSON.stringify(permit),
  created_at: now(),
});

/** Those of this device become the firm's as soon as somebody works here who may write for it. */
export const movePermitsToFirm = () =>
  finishBeforeLeaving(moveToFirm(state.workspaceId)).catch((error) => console.warn('[permits]', error));

/**
 * Written so that it can be repeated. The device's record is emptied last, after the rows are
 * committed and the store is saved, so a failure on the way leaves it in place for the next call.
 */
async function moveToFirm(workspaceId: string): Promise<void> {
  // Without the right to write memos nothing is read or cleared, and the record waits on the
  // device.
  if (!mayChangeRow('cal_memos', { id: '' })) return;
  const stored = await readWorkRecord(workspaceId, FORMER_RECORD);
  const permits = Array.isArray(stored) ? stored.filter((permit) => permit?.id) : [];
  if (!permits.length) return;
  // The new id is made from the workspace and the old id. A second run thus arrives at the same
  // ids, and the filter below leaves out what is already there instead of adding it twice.
  const rows = permits.map(({ id, ...permit }) => newRow(sharedId(`${workspaceId}::${id}`), permit));
  const missing = rows.filter((row) => !findRow('cal_memos', row.id));
  if ((await commitRows({ cal_memos: missing }, { append: true })) === 'failed') return;
  await saveStoreLocally(true);
  await saveWorkRecord(workspaceId, FORMER_RECORD, []);
}

export const followRenamedClients = () =>
  onPartyRenamed((former, name) => {
    // Only typed signs keep a copy of the client's name; rows from jobs read it from the event
    // each time. The memo is spread first so that its other columns survive, and the id is taken
    // out so that it doesn't end up in the content.
    const rows = typedPermits().flatMap(({ id, ...permit }) =>
      permit.client === former
        ? { ...findRow('cal_memos', id)!, content: JSON.stringify({ ...permit, client: name }) }
        : [],
    );
    void commitRows({ cal_memos: rows });
  });

/**
 * An empty installDate is allowed and means today when the sign is added.
 */
export const permitForm = createDraft({
  client: '',
  title: '',
  installDate: '',
  type: 'permit_3y' as (typeof TRACKED_KINDS)[number]['value'],
  memo: '',
});
followRenames(permitForm, 'client', 'title');

/**
 * Client and title decide alone. A date, a kind or a memo without them doesn't count as unsaved
 * work, which fits the way the form keeps its date and kind after an entry.
 */
export const isPermitFormEmpty = () => !permitForm.get().client && !permitForm.get().title;
holds([permitForm.keep], {
  storedAs: 'permit',
  name: '허가·A/S 만기 등록',
  isUnsaved: () => !isPermitFormEmpty(),
});

/**
 * The form is cleared only after the commit went through, so a failed save leaves what was typed.
 * Date and kind keep their values for the next sign.
 */
export const addSignPermitTrackerRecord = command('addSignPermitTrackerRecord', async (): Promise<void> => {
  const form = permitForm.get();
  // Trimmed before the check, so that blanks alone don't pass as a name.
  const [client, title] = [form.client.trim(), form.title.trim()];
  if (!client || !title) return showToast('거래처/점포명과 간판 종류·규격을 입력해 주세요!', 'warn');
  const installDate = form.installDate || today();
  const { type } = form;
  const memo = form.memo.trim();
  const permit = { client, title, installDate, type, ...expiriesOf(installDate, type), memo };
  if ((await commitRows({ cal_memos: [newRow(uuid(), permit)] })) === 'failed') return;
  permitForm.set({ client: '', title: '', memo: '' });
  showToast(`🏛️ [${client}] 허가·A/S 만기 관리 대장에 등록되었습니다!`, 'success');
});

/**
 * For typed signs only. A row that comes from a job goes through stopTracking, which needs the
 * event's id.
 */
export const deleteSignPermitRecord = command('deleteSignPermitRecord', (id: string) =>
  removeRows('cal_memos', [id]),
);

/** The sign is gone, or its renewed permit has a row of its own. The job stays as it is. */
export async function stopTracking(eventId: string): Promise<void> {
  const event = findRow('cal_events', eventId);
  if (!event) return;
  // The quote data is replaced as one value, so its other fields have to be copied along. An
  // undefined mark reads as '' in markOf, and the job drops out of the register.
  const quoteData = { ...getEventQuoteData(event), permitAsTrack: undefined };
  await changeRows('cal_events', eventId, { quote_data: quoteData }, { audit: event.title });
}

// --- The whole register ---

/** Looking for the word first spares parsing the quotes of all other jobs. */
const markOf = (event: CalendarEvent): string => {
  // The quote may be stored as text or as an object, whatever its type says. Only text can be
  // searched for the word; an object goes straight on to be read.
  const raw = event.quote_data as unknown;
  if (!raw || (typeof raw === 'string' && !raw.includes('permitAsTrack'))) return '';
  return String(getEventQuoteData(event).permitAsTrack ?? '');
};

const trackedJobs = eventsWhere((event) => !event.is_deleted && markOf(event) !== '');

/**
 * Worked out from the job at each collection and stored nowhere, so a moved job moves its expiries
 * too. Without a last day of work the years are counted from today.
 */
function rowOf(event: CalendarEvent): PermitTrackerRecord {
  // What takes weeks is handed over on its last day.
  const [installDate, type] = [lastDayOfWork(event) || today(), markOf(event)];
  return {
    id: `ev_${event.id}`,
    eventId: event.id,
    client: event.client_name || '미지정 고객',
    title: workOf(event),
    installDate,
    type,
    ...expiriesOf(installDate, type),
    memo: event.location ?? '',
  };
}

/**
 * The permit decides even when the warranty ends sooner: a new sign with a permit is placed by the
 * day three years on, not by the one next year. A row with neither date takes LAST_DAY.
 */
const firstExpiry = ({ permitExpiry, asExpiry }: PermitTrackerRecord) => permitExpiry || asExpiry || LAST_DAY;

/** What runs out first comes first. */
export function collectAllPermitAndAsRecords(): PermitTrackerRecord[] {
  // Spreading into a new list matters, because sort works in place and would otherwise reorder the
  // derived list of typed signs. The user's view is applied here, at each call, since it isn't a
  // property of the job.
  const rows = [...typedPermits(), ...trackedJobs().filter(canViewEvent).map(rowOf)];
  // The arguments are swapped to turn newest first into earliest first.
  return rows.sort((a, b) => newestFirst(firstExpiry(b), firstExpiry(a)));
}

/**
 * Today gives 0 and a past day a negative number. An empty day gives 9999, which is far beyond the
 * limit and so isn't due.
 */
export const daysUntil = (day: string) => (day ? daysBetween(today(), day) : 9999);
export const DUE_WITHIN = 60;

/**
 * Due includes permits that have already ended, as their negative days are below the limit too. A
 * warranty about to end doesn't add to it. One sign can count both as a permit and as under
 * warranty.
 */
export function countPermits(rows: readonly PermitTrackerRecord[]) {
  const permits = rows.filter(({ permitExpiry }) => permitExpiry);
  return {
    permits: permits.length,
    due: permits.filter(({ permitExpiry }) => daysUntil(permitExpiry) <= DUE_WITHIN).length,
    underWarranty: rows.filter(({ asExpiry }) => asExpiry && daysUntil(asExpiry) >= 0).length,
  };
}

// --- The message to the customer ---

const IS_LIT = /간판|사인|채널|돌출|현판|조명|네온|LED/i;

/**
 * On the day of expiry itself the permit isn't over yet, so the text still speaks of applying
 * beforehand. Both the opening and the duty follow the same test and can't contradict each other.
 */
function permitNotice(title: string, expiry: string): string[] {
  const isOver = daysUntil(expiry) < 0;
  const duty = isOver
    ? '아직 연장하지 않으셨다면 서둘러 신청하셔야 과태료(이행강제금) 불이익 없이 계속 사용하실 수 있으며,'
    : '만기 전 연장 신청을 진행하셔야 과태료(이행강제금) 불이익 없이 계속 사용하실 수 있으며,';
  return [
    `설치해 드렸던 [${title}]의 지자체 옥외광고물 표시허가(신고) 만기일(${expiry})이 ${isOver ? '지나 안내' : '다가와 사전 안내'} 연락드립니다.`,
    `${duty} 필요 시 연장 서류 대행 및 간판 안전점검/청소·리뉴얼도 함께 도와드리고 있습니다.`,
    '편하신 때 답장 주시면 안내드리겠습니다. 감사합니다!',
  ];
}

const safetyNotice = (title: string, due: string) => [
  `설치해 드렸던 [${title}]의 안전점검 시기(${due})가 ${daysUntil(due) < 0 ? '지나 안내' : '다가와 사전 안내'} 연락드립니다.`,
  '필요 시 간판 안전점검과 청소·리뉴얼을 함께 도와드리고 있습니다.',
  '편하신 때 답장 주시면 안내드리겠습니다. 감사합니다!',
];

/**
 * The last day of the warranty is still free. After it, both the date and the promise of free care
 * are left out and a visit is offered instead. The remark on lighting depends on words in the
 * title: '채널간판' gets it, '현수막 거치대' doesn't.
 */
function careNotice(title: string, asExpiry: string): string[] {
  const isFree = daysUntil(asExpiry) >= 0;
  const offer = `${isFree ? `무상 점검 만기일(${asExpiry}) 전 ` : ''}${IS_LIT.test(title) ? 'LED 점등 상태나 ' : ''}이상 유무 알려주시면 ${isFree ? '깔끔히 봐드리겠습니다' : '방문 점검을 안내해 드리겠습니다'}!`;
  return [`시공해 드린 [${title}] 사용에 불편하신 점은 없으신지 안부차 연락드렸습니다. ${offer}`];
}

/** What the customer has to know next: a permit that lasts for years isn't it. */
export const nextNotice = ({ type, permitExpiry, asExpiry }: PermitTrackerRecord) =>
  permitExpiry && daysUntil(permitExpiry) <= DUE_WITHIN
    ? { expiry: permitExpiry, isPermit: true, isSafetyCheck: type === 'safety_3y' }
    : { expiry: asExpiry, isPermit: false, isSafetyCheck: false };

/**
 * Firm and phone carry their own leading blank or line break, so a profile without them leaves no
 * gap: the greeting then ends in '대표님. 😊'.
 */
function customerMessage(client: string, text: readonly string[]): string {
  const { companyName, telFax } = getQuoteSupplierConfig();
  const firm = companyName.trim() && ` ${companyName.trim()}입니다`;
  const role = isPrivateCustomer(client) ? '고객님' : '대표님';
  const addressee = client === '미지정 고객' ? role : addressOf(nameOnPapers(client), ` ${role}`);
  const phone = telFax.trim() && `\n📞 문의: ${telFax.trim()}`;
  return `${[`안녕하세요, ${addressee}.${firm} 😊`, ...text].join('\n\n')}${phone}`;
}

export const copyPermitRenewalKakaoMsg = command(
  'copyPermitRenewalKakaoMsg',
  (client: string, title: string, expiry: string, isPermit: boolean, isSafetyCheck = false) => {
    const notice = isPermit ? permitNotice : careNotice;
    // The safety check is tested first and wins over isPermit, which nextNotice sets to true for
    // it as well.
    return copyWithFeedback(customerMessage(client, (isSafetyCheck ? safetyNotice : notice)(title, expiry)), {
      toast: '📋 고객 안내 카톡 문구가 클립보드에 복사되었습니다! 카톡에 Ctrl+V로 바로 보내세요.',
    });
  },
);
