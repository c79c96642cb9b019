import { useEffect, useRef } from 'preact/hooks';
import { onPartyRenamed, renamedTitle } from '../../books/party/rename';
import { offeredClients } from '../../books/titles/title-client';
import { formatWon } from '../../core/values/money';
import { Button, cx, isPhoneLayout, observable, TextInput, useObservable } from '../../ui';
import {
  categoryOf,
  describeQuickEvent,
  offeredPrice,
  QUICK_CATEGORIES,
  type QuickCategory,
  saveMobileQuickEvent,
} from './quick-add';
import { bookCollection, describeCollection, offeredCollection } from './quick-collection';
import { bookExpense, describeExpense, offeredExpense } from './quick-expense';

const INPUT = 'm-quick-evt-input';

/** Outlives the sheet: half a title is still there after a look at the month. A chosen category is for one job. */
export const quickLine = observable<{ text: string; category?: QuickCategory | undefined }>({ text: '' });
onPartyRenamed((former, name) => quickLine.patch({ text: renamedTitle(quickLine.get().text, former, name) }));

let isSaving = false;

async function save() {
  const { text, category } = quickLine.get();
  // A double tap: the first one has taken the text.
  if (isSaving && !text.trim()) return;
  isSaving = true;
  const input = document.getElementById(INPUT)!;
  // Emptied before the wait, so that a second tap adds nothing.
  quickLine.set({ text: '' });
  if (text.trim() && isPhoneLayout()) input.blur();
  else input.focus();
  const isSaved = await saveMobileQuickEvent(text, category).finally(() => {
    isSaving = false;
  });
  if (!isSaved && !quickLine.get().text) quickLine.set({ text, category });
}

/** The line for a new job on the selected day. */
export function QuickLine() {
  const { text, category } = useObservable(quickLine);
  const read = describeQuickEvent(text, category);
  const offer = offeredPrice(text, category);
  const collection = offeredCollection(text, category);
  const expense = offeredExpense(text, category);
  const marked = categoryOf(text, category);
  const categories = useRef<HTMLDivElement>(null);
  // The row is wider than a phone, and the mark says how the job will be saved.
  useEffect(() => {
    categories.current?.querySelector('.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [marked]);
  return (
    <div class="quick-add">
      <div id="m-quick-cat-circles" ref={categories}>
        {QUICK_CATEGORIES.map((each) => (
          <button
            key={each.name}
            type="button"
            class={cx('m-cat-circle', each === marked && 'active')}
            style={{ '--event': each.color }}
            aria-pressed={each === marked}
            onClick={() => quickLine.patch({ category: each })}
          >
            {each.name}
          </button>
        ))}
      </div>
      {read && (
        <p id="m-quick-read" aria-live="polite">
          {read}
        </p>
      )}
      {offeredClients(text).map(({ name, text }) => (
        <Button key={name} class="m-quick-client" size="sm" onClick={() => quickLine.patch({ text })}>
          🏢 거래처: {name}
        </Button>
      ))}
      {offer && (
        <Button id="m-quick-price" size="sm" onClick={() => quickLine.patch({ text: offer.title })}>
          💰 {formatWon(offer.value)} 미수로 잡기
        </Button>
      )}
      {collection && (
        <Button
          id="m-quick-collect"
          size="sm"
          onClick={() => bookCollection(collection, text) && quickLine.set({ text: '' })}
        >
          💵 {describeCollection(collection)}
        </Button>
      )}
      {expense && (
        <Button
          id="m-quick-spend"
          size="sm"
          onClick={() => bookExpense(expense) && quickLine.set({ text: '' })}
        >
          💸 {describeExpense(expense)}
        </Button>
      )}
      <div class="m-row">
        <TextInput
          id={INPUT}
          aria-label="새 일정 제목"
          enterkeyhint="done"
          placeholder="여기에 새 일정 빠른 입력 (예: 오후 2시 전면간판 실측, 시안 컨펌)..."
          value={text}
          onChange={(text) => quickLine.patch({ text })}
          onEnter={save}
        />
        <Button id="m-btn-quick-save" variant="primary" onClick={() => void save()}>
          저장
        </Button>
      </div>
    </div>
  );
}

/** The line may not be drawn yet. */
export const focusQuickLine = () => setTimeout(() => document.getElementById(INPUT)?.focus(), 80);
