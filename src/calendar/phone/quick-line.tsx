import { isPhoneLayout } from '../../shell/layout';
import { redrawDayPanel } from '../slots';
import { IMPORTANT, QUICK_CATEGORIES, type QuickCategory, saveMobileQuickEvent } from './quick-add';

let category: QuickCategory = IMPORTANT;
/** The first circle is marked from the start. */
let marked = 0;

function chooseCategory(position: number) {
  marked = position;
  category = QUICK_CATEGORIES[position]!;
  redrawDayPanel();
}

async function saveQuickEvent() {
  const input = document.getElementById('m-quick-evt-input') as HTMLInputElement;
  const text = input.value;
  if (text.trim()) input.value = '';
  else input.focus();
  if (isPhoneLayout() && text.trim()) input.blur();
  if (!(await saveMobileQuickEvent(text, category)) && !input.value) input.value = text;
}

/** The line for a new job on the selected day. */
export const QuickLine = () => (
  <form
    class="quick-add"
    onSubmit={(event) => {
      event.preventDefault();
      void saveQuickEvent();
    }}
  >
    <div id="m-quick-cat-circles">
      {QUICK_CATEGORIES.map(({ name, color }, i) => (
        <button
          key={name}
          type="button"
          class={i === marked ? 'm-cat-circle active' : 'm-cat-circle'}
          style={`--event:${color}`}
          title={name}
          onClick={() => chooseCategory(i)}
        >
          {name}
        </button>
      ))}
    </div>
    <div class="m-row">
      <input
        id="m-quick-evt-input"
        type="text"
        enterkeyhint="done"
        autocomplete="off"
        placeholder="여기에 새 일정 빠른 입력 (예: 오후 2시 전면간판 실측, 시안 컨펌)..."
      />
      <button id="m-btn-quick-save" type="submit" class="btn btn-primary">
        저장
      </button>
    </div>
  </form>
);

/** The line may only now be on its way to the screen. */
export const focusQuickLine = () =>
  setTimeout(() => document.getElementById('m-quick-evt-input')?.focus(), 80);
