/*
 * Draws the form for a new or edited rule and tells, while the user types, whether the party
 * matches the ledger. The fields have no state of their own: they read and write `ruleDraft`, and
 * `RuleForm` subscribes to it, which draws the parts below it again on a change. A party goes
 * through `chooseParty`, which settles its address and side as well. With a batch, the party
 * fields give way to a list of names and the same settings serve them all.
 */
import { findDirectoryEntry, getClientDirectoryMap } from '../../../books/party/directory';
import { whoseName } from '../../../books/party/whose';
import { derived } from '../../../core/data/derived';
import { thisMonth } from '../../../core/values/dates';
import { matchesKoreanChosungSearch } from '../../../core/values/hangul';
import { formatWon } from '../../../core/values/money';
import { clamp } from '../../../core/values/numbers';
import { compareNames } from '../../../core/values/text';
import { kindOnSide } from '../../../reports/documents/report';
import { nounsOf } from '../../../statements/nouns';
import {
  type Binding,
  Button,
  Card,
  Checkbox,
  ComboBox,
  ComboRow,
  DateInput,
  EmailInput,
  Field,
  FormGrid,
  Icon,
  Notice,
  Select,
  SmallButton,
  Spacer,
  Toolbar,
  useObservable,
  useRows,
} from '../../../ui';
import { storedEmailOf } from '../../mail/address';
import { tellPaper } from '../../mail/documents';
import { buildVendorStatementSnapshotForRule } from '../dispatch';
import type { RuleSettings } from '../rule';
import { computeStatementTargetPeriod } from '../timetable';
import { chooseParty, managerView, resetForm, ruleDraft, saveRuleForm } from './form';

const MAX_SUGGESTIONS = 4;

/**
 * `range(3)` is 0, 1, 2 and `range(28, 1)` is 1 to 28.
 */
const range = (count: number, from = 0) => Array.from({ length: count }, (_, index) => from + index);
const twoDigits = (value: number) => String(value).padStart(2, '0');

/**
 * In each entry the label comes first, then pairs of stored value and shown text. `satisfies`
 * checks the values against `RuleSettings`, so a misspelled one does not compile. The days end at
 * 28, the last that every month has; `last` covers the end of longer months.
 */
const CHOICES = {
  ledgerMode: [
    '📂 원장 구분',
    ['sales', '💰 매출거래처 (출고/매출)'],
    ['purchase', '📦 매입거래처 (매입명세표)'],
  ],
  docType: [
    '📎 첨부 PDF 문서',
    ['combined_ledger_statement', '📑 거래원장+합산명세표 합본'],
    ['consolidated_statement', '🧾 합산 거래명세표'],
    ['ledger_detail', '📄 기간별 거래원장 (상세)'],
    ['payment_request', '💳 대금청구서'],
  ],
  scheduleType: ['🔁 발송 주기', ['monthly', '매월 반복 예약'], ['once', '특정 날짜 1회 예약']],
  dayOfMonth: [
    '📅 매월 발송일',
    ['last', '매월 말일 (28/30/31일 자동)'],
    ...range(28, 1).map((day): [string, string] => [String(day), `매월 ${day}일`]),
  ],
  periodMode: [
    '📆 명세서 기준 월',
    ['current_month', '당월 (이번 달 내역 · 말일용)'],
    ['prev_month', '전월 (지난달 마감 · 월초용)'],
    ['all_unpaid', '🚨 전체 미수기간 (미수 전체 내역)'],
  ],
  sendMode: [
    '🚀 발송 방식',
    ['auto', '🤖 완전 자동 발송 (시간되면 즉시)'],
    ['confirm', '🔔 확인 팝업 후 1클릭 발송'],
  ],
  weekendRule: [
    '🗓️ 주말(토·일) 겹침',
    ['as_is', '지정일 그대로 (주말 포함)'],
    ['prev_weekday', '직전 평일(금) 앞당김'],
    ['next_weekday', '다음 평일(월) 발송'],
  ],
  missedPolicy: [
    '💻 PC 꺼짐으로 놓친 날',
    ['catchup_prompt', '다음 실행 시 확인 알림'],
    ['auto_catchup', '다음 실행 시 자동 보충 발송'],
    ['skip', '해당 회차 건너뛰기'],
  ],
} satisfies { [K in keyof RuleSettings]?: [label: string, ...options: [RuleSettings[K], string][]] };

/**
 * Called as a function, not used as a component, so it can be passed to `map`; that is what the
 * `key` is for. It reads the draft without subscribing and relies on `RuleForm` being drawn again.
 */
function choiceField(field: keyof typeof CHOICES) {
  const [label, ...options] = CHOICES[field];
  const draft = ruleDraft.get();
  // Which papers exist depends on the side. An option stays if `kindOnSide` maps it to itself, and
  // the select shows the mapped form of the draft's paper. The draft itself is not rewritten when
  // the side changes, just when the user picks.
  const onSide = (value: string) =>
    field === 'docType' ? kindOnSide(value, draft.ledgerMode === 'sales') : value;
  return (
    <Field key={field} id={`pas-${field}`} label={label}>
      <Select<string>
        value={onSide(draft[field])}
        options={options
          .filter(([value]) => onSide(value) === value)
          .map(([value, label]) => ({ value, label }))}
        onChange={(value) => ruleDraft.set({ [field]: value })}
      />
    </Field>
  );
}

/**
 * The values are 0 to 11, but hour 0 reads 12, as on a clock face: midnight in the morning half,
 * noon in the afternoon half.
 */
const HOURS = range(12).map((hour) => ({ value: hour, label: `${twoDigits(hour || 12)}시` }));
const MINUTES = range(60).map((minute) => ({ value: minute, label: `${twoDigits(minute)}분` }));

/** `HH:MM` on a twelve-hour clock. */
function TimePicker({ value, onChange }: Binding<string>) {
  // Text that is not a time gives 09:00. The first element, the whole match, is passed over.
  const [, hours = 9, minutes = 0] = /^(\d{1,2}):(\d{2})$/.exec(value.trim())?.map(Number) ?? [];
  // The pattern lets through numbers that no clock has: `25:70` becomes 23:59.
  const [hour, minute] = [clamp(hours, 0, 23), clamp(minutes, 0, 59)];
  // For `14:30` the hour select shows 2 and the button afternoon. The button gives (14 + 12) % 24
  // = 2, so `02:30`; picking 5 instead gives 5 + 12, so `17:30`.
  const isAfternoon = hour >= 12;
  const set = (hour: number, minute: number) => onChange(`${twoDigits(hour)}:${twoDigits(minute)}`);
  return (
    <div class="time-picker">
      <Button
        class={isAfternoon ? 'tone-warn' : 'tone-info'}
        title="클릭하면 오전 ↔ 오후가 바로 바뀝니다"
        onClick={() => set((hour + 12) % 24, minute)}
      >
        {isAfternoon ? '🌆 오후' : '🌅 오전'}
      </Button>
      <Select value={hour % 12} options={HOURS} onChange={(to) => set(to + (isAfternoon ? 12 : 0), minute)} />
      <Select
        id="pas-minute"
        aria-label="분"
        value={minute}
        options={MINUTES}
        onChange={(to) => set(hour, to)}
      />
    </div>
  );
}

/** The directory holds every name that a ledger row carries. */
const sortedParties = derived(['cal_clients', 'cal_events'], () =>
  [...getClientDirectoryMap().keys()].sort(compareNames),
);

/**
 * Works out the period and sums from the unsaved form, for the current month, so the line follows
 * each change of period, paper or side. The open amount is left out when it is not above zero.
 */
function LedgerMatch({ form }: { form: RuleSettings }) {
  const period = computeStatementTargetPeriod(form, thisMonth());
  const { count, total, unpaid } = buildVendorStatementSnapshotForRule(form, period);
  return (
    <p>
      <Icon emoji="✅" /> 원장 일치 [{form.vendorName}]: {period.periodLabel} {count}건 · {formatWon(total)}
      {unpaid > 0 && ` · 총${nounsOf(form.ledgerMode === 'sales').open} ${formatWon(unpaid)}`} →{' '}
      {tellPaper(form.docType, form.ledgerMode)}
    </p>
  );
}

function NoMatch({ party }: { party: string }) {
  // Names marked `isNew` are dropped, since suggesting them would not help to find a party in the
  // ledger.
  const possible = whoseName(party).choices.flatMap(({ name, isNew }) => (isNew ? [] : name));
  // The whole typed text must occur in the name, whatever the case; this is narrower than the
  // search of the combo box.
  const alike = [...getClientDirectoryMap().keys()].filter((name) =>
    name.toLowerCase().includes(party.toLowerCase()),
  );
  // The set removes names found both ways and keeps the first place of each, so the candidates of
  // `whoseName` come before the plain text matches when the list is cut to four.
  const similar = [...new Set([...possible, ...alike])].slice(0, MAX_SUGGESTIONS);
  return (
    <Toolbar>
      ⚠️ '{party}'은(는) 원장 거래처명과 정확히 일치하지 않아 0원으로 건너뛸 수 있습니다.
      {similar.length > 0 && ' 추천:'}
      {similar.map((name) => (
        <SmallButton key={name} onClick={() => chooseParty(name)}>
          📌 {name}
        </SmallButton>
      ))}
    </Toolbar>
  );
}

function LiveHint({ form }: { form: RuleSettings }) {
  // Stands before the early return, because hooks must run in the same order each time. It brings
  // the hint up to date when ledger or client rows change.
  useRows('cal_events', 'cal_clients');
  const party = form.vendorName.trim();
  // Nothing to check while the field is blank. A batch opened from the mail window gets no hint
  // either, as `vendorName` is empty then.
  if (!party) return null;
  const isKnown = Boolean(findDirectoryEntry(party));
  return (
    <Notice id="pas-live-hint" tone={isKnown ? 'success' : 'warn'}>
      {isKnown ? <LedgerMatch form={{ ...form, vendorName: party }} /> : <NoMatch party={party} />}
    </Notice>
  );
}

/**
 * Typing writes the bare text to the draft; `chooseParty` runs on a pick and again when the field
 * is left, so a name typed in full gets its address and side too. The list is filtered just while
 * the user types: opened with the chevron, it offers all parties, not merely the one already
 * chosen.
 */
const PartyFields = () => (
  <FormGrid columns={3}>
    <Field id="pas-vendor" label="🏢 거래처명 (검색·선택)" required>
      <ComboBox<string>
        {...ruleDraft.bind('vendorName')}
        chevron
        placeholder="거래처명 입력 또는 선택..."
        items={(text, isTyping) =>
          sortedParties().filter((name) => !isTyping || matchesKoreanChosungSearch(name, text))
        }
        renderItem={(name) => <ComboRow title={name} note={storedEmailOf(name)} />}
        onPick={chooseParty}
        onBlur={() => chooseParty(ruleDraft.get().vendorName)}
      />
    </Field>
    <Field id="pas-email" label="✉️ 수신 이메일 (쉼표로 복수 입력 가능)" required>
      <EmailInput {...ruleDraft.bind('email')} placeholder="abc@naver.com" />
    </Field>
    {choiceField('ledgerMode')}
  </FormGrid>
);

/**
 * Subscribes to the whole draft, not to single fields, because the fields built by `choiceField`
 * depend on this component being drawn again.
 */
export function RuleForm() {
  const form = useObservable(ruleDraft);
  const { batch, editing } = useObservable(managerView);
  const saveLabel = editing ? '💾 수정 내용 저장' : '💾 예약 규칙 저장';
  return (
    <Card
      id="pas-form"
      title={editing ? `✏️ 예약 규칙 수정 — ${editing.vendorName}` : '➕ 새 예약 규칙 등록'}
      actions={editing && <SmallButton onClick={resetForm}>↩️ 새 등록으로 초기화</SmallButton>}
    >
      {batch.length ? (
        <Notice>
          📌 일괄 발송 창에서 선택한 <b>{batch.length}곳</b> 거래처를 아래 설정으로 한 번에 예약 등록합니다:{' '}
          {batch.map(({ name }) => name).join(', ')}{' '}
          <SmallButton onClick={resetForm}>단일 거래처로 전환</SmallButton>
        </Notice>
      ) : (
        <PartyFields />
      )}
      <LiveHint form={form} />
      <FormGrid columns={4}>
        {choiceField('docType')}
        {choiceField('scheduleType')}
        {form.scheduleType === 'once' ? (
          <Field id="pas-onceDate" label="📅 예약 날짜">
            <DateInput {...ruleDraft.bind('onceDate')} />
          </Field>
        ) : (
          choiceField('dayOfMonth')
        )}
        <Field id="pas-hour" label="⏰ 발송 시각 (오전/오후 클릭 전환)">
          <TimePicker {...ruleDraft.bind('sendTime')} />
        </Field>
        {(['periodMode', 'sendMode', 'weekendRule', 'missedPolicy'] as const).map(choiceField)}
      </FormGrid>
      <Toolbar>
        <Checkbox {...ruleDraft.bind('skipIfZero')}>거래·미수 0원이면 자동 건너뛰기</Checkbox>
        <Checkbox {...ruleDraft.bind('includeCarryOnly')}>이월미수만 남아도 발송</Checkbox>
        <Checkbox {...ruleDraft.bind('unpaidOnly')}>미수금 항목만 추리기</Checkbox>
        <Spacer />
        <Button id="pas-save-btn" variant="primary" onClick={saveRuleForm}>
          {batch.length ? `💾 선택한 ${batch.length}곳 일괄 예약 저장` : saveLabel}
        </Button>
      </Toolbar>
    </Card>
  );
}
