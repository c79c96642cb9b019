/** When the event takes place, how it repeats and whom it alerts. */

import { useState } from 'preact/hooks';
import { spansOf } from '../../books/recurrence';
import { FOLLOW_UPS } from '../../books/work-kinds';
import { state } from '../../core/state';
import { activeUsers } from '../../core/user/roles';
import { safeColor } from '../../core/values/colors';
import { WEEKDAYS } from '../../core/values/dates';
import {
  Button,
  Checkbox,
  cx,
  DateInput,
  Field,
  Hint,
  NumberInput,
  quietEmoji,
  Select,
  TextInput,
  useObservable,
  useRows,
} from '../../ui';
import { eventDraft } from './draft';
import { Fold } from './fold';
import { ALERT_MINUTES } from './form';
import { openedDay } from './open';
import { pipelineChoices } from './pipeline';

/**
 * The keys are the values that the draft holds in recurrence, and RecurrenceFields compares them
 * with 'none', 'weekly', 'monthly' and 'yearly'. A key renamed here must be renamed in those
 * conditions too.
 */
const RECURRENCES = {
  none: '반복 안 함 (단일 일정)',
  daily: '매일 반복',
  weekly: '매주 반복 (요일 지정)',
  monthly: '매월 반복 (같은 날짜)',
  yearly: '매년 반복 (기념일/연례)',
};

/**
 * Keyed by minutes before the start, so 1440 is 24 × 60. The checkboxes and the fold's summary
 * both look up their text here, so a value added to ALERT_MINUTES needs its label as well.
 */
const ALERT_LABELS = { 10: '10분 전', 30: '30분 전', 60: '1시간 전', 1440: '하루 전' };

/**
 * Gives a new list and leaves the old one as it was. A new entry goes to the end, so the order is
 * that of the clicks: [1, 3] with 3 becomes [1], and [1] with 0 becomes [1, 0]. Entries are
 * compared by identity, which suits the ids, day numbers and minutes used here.
 */
const toggled = <T,>(list: readonly T[], entry: T) =>
  list.includes(entry) ? list.filter((other) => other !== entry) : [...list, entry];

/**
 * The inputs write straight to the shared draft through bind. "All day" only adds a class to the
 * wrapper: the time fields stay in place and keep their bindings. The recurrence chosen here
 * decides what RecurrenceFields shows, since both observe the same draft.
 */
export function DateFields() {
  const form = useObservable(eventDraft);
  return (
    <div class={cx('evt-dates', form.allDay && 'all-day')}>
      <Field id="evt-start-date" label="시작일" required>
        <DateInput {...eventDraft.bind('startDate')} />
      </Field>
      <Field id="evt-start-time" label="시작 시간" class="evt-time">
        <TextInput type="time" {...eventDraft.bind('startTime')} />
      </Field>
      <Field id="evt-end-date" label="종료일" required>
        <DateInput {...eventDraft.bind('endDate')} />
      </Field>
      <Field id="evt-end-time" label="종료 시간" class="evt-time">
        <TextInput type="time" {...eventDraft.bind('endTime')} />
      </Field>
      <Checkbox id="evt-all-day" {...eventDraft.bind('allDay')}>
        종일 일정
      </Checkbox>
      <Field id="evt-recurrence" label="🔁 반복 일정 설정">
        <Select options={RECURRENCES} {...eventDraft.bind('recurrence')} />
      </Field>
    </div>
  );
}

/**
 * The days on which the event doesn't take place: single ones of a series, and the weeks for which other work was put off.
 * The day that it was opened from is proposed.
 */
function ExcludedDates({ dates, isRepeated }: { dates: readonly string[]; isRepeated: boolean }) {
  // The proposed day is read once, when this part appears; after that the field keeps what the
  // user picks. The selected calendar day stands in only if no opened day is known.
  const [date, setDate] = useState(openedDay.get() ?? state.selectedDate);
  // Dates are written year first with padded numbers, so sorting them as text puts them in order
  // of time. The button is disabled for an empty date and for one already listed, which keeps
  // duplicates out.
  const exclude = () => eventDraft.set({ excludedDates: [...dates, date].sort() });
  // In a series each excluded day has its own chip; otherwise spansOf groups the days into runs,
  // and one click takes back all the days of a run. The Set drops the repeated end of a one-day
  // run, so that it reads as one date and not as "date ~ date".
  return (
    <>
      <Field id="evt-exclude-date" label="반복에서 뺄 날짜 (휴무·취소)">
        <DateInput value={date} onChange={setDate} />
        <Button id="btn-exclude-date" disabled={!date || dates.includes(date)} onClick={exclude}>
          이 날 제외
        </Button>
      </Field>
      {dates.length > 0 && (
        <div id="evt-excluded-dates" class="choice-chips span-full">
          {(isRepeated ? dates.map((day) => [day]) : spansOf(dates)).map((run) => (
            <button
              key={run[0]}
              title="제외 취소"
              onClick={() => eventDraft.set({ excludedDates: dates.filter((day) => !run.includes(day)) })}
            >
              {[...new Set([run[0], run.at(-1)])].join(' ~ ')} 제외 ✕
            </button>
          ))}
        </div>
      )}
    </>
  );
}

/** On which days a repeating event takes place. */
export function RecurrenceFields() {
  const form = useObservable(eventDraft);
  const isRepeated = form.recurrence !== 'none';
  // Excluded dates can outlast the repetition or exist without one. The part stays visible while
  // there are some, so that they can still be seen and taken back.
  if (!isRepeated && !form.excludedDates.length) return null;
  // slice(8) takes the day out of the start date: "31" gives 31 and shows the monthly hint, while
  // an empty date gives 0 and shows none. The hint about the whole series needs an id, so a new
  // event doesn't get it.
  return (
    <div class="evt-recurrence">
      {form.recurrence === 'weekly' && (
        <div id="weekly-days-wrap" class="evt-checks span-full">
          <span class="evt-label">반복 요일:</span>
          {WEEKDAYS.map((name, day) => (
            <Checkbox
              key={name}
              name="rec-day"
              data-value={day}
              value={form.recurrenceDays.includes(day)}
              onChange={() => eventDraft.set({ recurrenceDays: toggled(form.recurrenceDays, day) })}
            >
              {name}
            </Checkbox>
          ))}
        </div>
      )}
      {form.recurrence === 'monthly' && Number(form.startDate.slice(8)) > 28 && (
        <Hint class="span-full">{form.startDate.slice(8)}일이 없는 달에는 이 일정이 나타나지 않습니다.</Hint>
      )}
      {form.recurrence === 'yearly' && form.startDate.endsWith('-02-29') && (
        <Hint class="span-full">
          2월 29일이 없는 해에는 이 일정이 나타나지 않습니다. 해마다 하는 일이면 시작일을 2월 28일로 적어
          주세요.
        </Hint>
      )}
      {isRepeated && (
        <Field id="evt-recurrence-until" label="반복 종료일 (선택)">
          <DateInput {...eventDraft.bind('recurrenceUntil')} />
        </Field>
      )}
      <ExcludedDates dates={form.excludedDates} isRepeated={isRepeated} />
      {form.id && isRepeated && (
        <Hint class="span-full">
          저장하면 반복 일정 전체가 바뀝니다. 하루만 바꾸려면 그날을 제외하거나 달력에서 끌어 옮겨 주세요.
        </Hint>
      )}
    </div>
  );
}

/**
 * Takes the place of the alert times while the event lasts all day. The minutes chosen before stay
 * in the draft and are back once "all day" is switched off.
 */
const NO_ALERT =
  '⏰ 종일 일정은 시작 시각이 없어 시작 전 알림이 없습니다. 알림을 받으려면 [종일 일정]을 끄고 시간을 정해 주세요.';

export function AlertFields() {
  const form = useObservable(eventDraft);
  // Called for its subscription alone: activeUsers() is read anew on each render, and a change of
  // the user rows has to cause one.
  useRows('cal_users');
  // Only active users are counted and named. The id of anyone else stays in the draft but has no
  // button below.
  const attendees = activeUsers().filter(({ id }) => form.attendees.includes(id));
  // Filtering ALERT_MINUTES, and not the draft's list, keeps a fixed order whatever was clicked
  // first. An all-day event counts none, even with two times still chosen in the draft.
  const alerts = ALERT_MINUTES.filter((minutes) => !form.allDay && form.alertMinutes.includes(minutes));
  return (
    <Fold
      id="evt-alert-fold"
      title={`⏰ 알림 ${alerts.length ? `${alerts.length}개` : '없음'} · 참석 ${attendees.length}명`}
      summary={[...alerts.map((minutes) => ALERT_LABELS[minutes]), ...attendees.map(({ name }) => name)].join(
        ' · ',
      )}
      fields={['attendees', 'alertMinutes', 'emailAlert', 'pcAlert']}
    >
      <fieldset>
        <legend class="evt-label">{quietEmoji('👥 참석자 / 알림 대상 직원 선택')}</legend>
        <div id="evt-attendees-list" class="choice-chips">
          {activeUsers().map(({ id, name, color }) => (
            <button
              key={id}
              class={cx(form.attendees.includes(id) && 'active')}
              aria-pressed={form.attendees.includes(id)}
              data-user-id={id}
              onClick={() => eventDraft.set({ attendees: toggled(form.attendees, id) })}
            >
              <span class="dot" style={{ background: safeColor(color) }} />
              {name}
            </button>
          ))}
        </div>
      </fieldset>
      {form.allDay ? <Hint>{NO_ALERT}</Hint> : <AlertTimes />}
    </Fold>
  );
}

/**
 * Rendered only for events with a start time. Several times can be chosen, while the two channels
 * are separate switches that don't depend on them.
 */
function AlertTimes() {
  const form = useObservable(eventDraft);
  return (
    <>
      <fieldset>
        <legend class="evt-label">{quietEmoji('⏰ 일정 시작 전 개별 알림 시간 (다중 선택 가능)')}</legend>
        <div class="evt-checks">
          {ALERT_MINUTES.map((minutes) => (
            <Checkbox
              key={minutes}
              name="evt-alert-min"
              data-value={minutes}
              value={form.alertMinutes.includes(minutes)}
              onChange={() => eventDraft.set({ alertMinutes: toggled(form.alertMinutes, minutes) })}
            >
              {ALERT_LABELS[minutes]}
            </Checkbox>
          ))}
        </div>
      </fieldset>
      <div class="evt-checks">
        <span class="evt-label">수신 채널</span>
        <Checkbox id="evt-email-alert" {...eventDraft.bind('emailAlert')}>
          이메일 발송
        </Checkbox>
        <Checkbox id="evt-pc-alert" {...eventDraft.bind('pcAlert')}>
          PC 팝업 알림
        </Checkbox>
      </div>
    </>
  );
}

/**
 * The switch belongs to the event draft, but the stages and their days live in pipelineChoices.
 * Switching it off hides the options without resetting them, and changeOf then makes no further
 * stages.
 */
export function PipelineFields() {
  const isOn = useObservable(eventDraft, (form) => form.createsPipeline);
  const choices = useObservable(pipelineChoices);
  // Each follow-up needs an entry under its key in pipelineChoices; without one this lookup would
  // throw.
  const stages = FOLLOW_UPS.filter(({ key }) => choices[key].isOn);
  // Each change spreads the stage's former choice first, because the patch replaces the whole
  // entry: without that, a new number of days would lose isOn. Days are rounded and then capped at
  // 60, so 6.5 becomes 7 and 75 becomes 60.
  return (
    <Fold
      id="evt-pipeline-fold"
      title="🔁 후속 공정"
      summary={isOn ? stages.map(({ name }) => name).join(' · ') : '없음'}
      fields={['createsPipeline']}
    >
      <Checkbox id="evt-batch-pipeline" {...eventDraft.bind('createsPipeline')}>
        <strong>{quietEmoji('⚡ 연속 공정 1클릭 일괄 생성')}</strong> (이 일정의 거래처·주소·폴더로 후속 공정
        자동 깔기)
      </Checkbox>
      {isOn && (
        <div id="batch-pipeline-options">
          {FOLLOW_UPS.map(({ key, icon, name }) => (
            <div key={key}>
              <Checkbox
                id={`pipe-chk-${key}`}
                value={choices[key].isOn}
                onChange={(isOn) => pipelineChoices.patch({ [key]: { ...choices[key], isOn } })}
              >
                {icon} {name}: 시작일 +
              </Checkbox>
              <NumberInput
                id={`pipe-days-${key}`}
                aria-label={`${name} 일수`}
                keepEmpty
                value={choices[key].days}
                onChange={(days) =>
                  pipelineChoices.patch({
                    [key]: { ...choices[key], days: Math.min(60, Math.round(Number(days))) },
                  })
                }
              />
              일 뒤
            </div>
          ))}
        </div>
      )}
    </Fold>
  );
}
