/** A field that finds a job: today's first, any other by its words or its day. */
import { useState } from 'preact/hooks';
import type { CalendarEvent } from '../core/types';
import { ComboBox, ComboRow } from '../ui';
import { findJobs } from './jobs';

/** More are found by typing. */
const MOST_JOBS = 100;

export interface JobChoice {
  value: string;
  label: string;
}

interface JobPickerProps {
  id: string;
  label?: string;
  placeholder: string;
  /** What is chosen now; an empty text for nothing. */
  chosen: string;
  isOffered?: (event: CalendarEvent) => boolean;
  choicesOf: (event: CalendarEvent) => JobChoice[];
  /** An empty value ends the link to the job. */
  onPick: (value: string) => unknown;
}

export function JobPicker(props: JobPickerProps) {
  const { id, label, placeholder, chosen, isOffered, choicesOf, onPick } = props;
  const [typed, setTyped] = useState<string | null>(null);
  const pick = (value: string) => {
    setTyped(null);
    return onPick(value);
  };
  return (
    <ComboBox
      id={id}
      aria-label={label}
      placeholder={placeholder}
      value={typed ?? chosen}
      onChange={setTyped}
      // What is typed takes the place of the chosen job's name.
      onFocus={({ currentTarget }) => currentTarget.select()}
      onBlur={() => setTyped(null)}
      items={(text, isTyping) => findJobs(isTyping ? text : '', MOST_JOBS, isOffered).flatMap(choicesOf)}
      renderItem={({ label }) => <ComboRow title={label} />}
      onPick={({ value }) => pick(value)}
      header={(_, text) => (
        <>
          <span>오늘 일정부터 · 거래처, 건명, 날짜로 검색</span>
          {text && chosen && (
            <button class="combo-clear" tabIndex={-1} onClick={() => pick('')}>
              ✕ 연결 해제
            </button>
          )}
        </>
      )}
      empty="찾는 일정이 없습니다."
      autoHighlight
      chevron
    />
  );
}
