/*
 * Shows and edits the checklist of the event that is open in the form. The steps live in the
 * shared draft: each command reads them there, writes a new list back, and the section redraws
 * from what it observes. Nothing here saves the event itself. A step has no id and is known by its
 * place in the list alone.
 */
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { Button, Checkbox, cx, Hint, SmallButton, TextInput, useObservable, usePhoneLayout } from '../../ui';
import { SubtaskPresetBar } from '../quote-panel/preset-bars';
import { addSubtaskQuick, eventDraft } from './draft';
import { Fold } from './fold';

/**
 * Read at the moment of the command, not when the section was drawn, so that a change made in
 * between isn't overwritten.
 */
const steps = () => eventDraft.get().subtasks;

/**
 * The list and the ticked step are copied, never changed in place; the other steps are passed on
 * as they are.
 */
const toggleModalSubtask = command('toggleModalSubtask', (index: number) =>
  eventDraft.set({
    subtasks: steps().map((step, i) => (i === index ? { ...step, done: !step.done } : step)),
  }),
);

const removeModalSubtask = command('removeModalSubtask', (index: number) =>
  eventDraft.set({ subtasks: steps().filter((_, i) => i !== index) }),
);

const clearAllModalSubtasks = command('clearAllModalSubtasks', () => {
  // An empty list is left unwritten, so the draft isn't touched for nothing.
  if (!steps().length) return showToast('비울 체크리스트 항목이 없습니다.');
  eventDraft.set({ subtasks: [] });
  showToast('🗑️ 세부 체크리스트를 모두 비웠습니다.');
});

export function ChecklistSection() {
  const subtasks = useObservable(eventDraft, (form) => form.subtasks);
  const text = useObservable(eventDraft, (form) => form.newSubtask);
  const isStored = useObservable(eventDraft, (form) => form.id !== '');
  const isPhone = usePhoneLayout();

  // Enter and the button both come here. The text is handed over before the field is emptied.
  function handleAddSubtaskFromInput() {
    addSubtaskQuick(text);
    eventDraft.set({ newSubtask: '' });
  }

  // Drives the heading, the summary and the unfolding: of three steps with one done the heading
  // says 1/3, and the summary names the first that is open.
  const open = subtasks.filter((step) => !step.done);
  return (
    <Fold
      id="evt-checklist-fold"
      title={`☑️ 체크리스트${subtasks.length ? ` ${subtasks.length - open.length}/${subtasks.length}` : ''}`}
      summary={subtasks.length ? (open[0]?.text ?? '모두 완료') : '없음'}
      fields={['subtasks', 'newSubtask']}
      // Whoever opens a job on a phone ticks off its steps there.
      isDue={isPhone && isStored && open.length > 0}
    >
      <SubtaskPresetBar />
      <div id="evt-subtasks-list">
        {subtasks.map((step, index) => (
          <div key={index} class={cx('evt-step', step.done && 'done')}>
            <Checkbox value={step.done} onChange={() => toggleModalSubtask(index)}>
              {step.text}
            </Checkbox>
            <SmallButton variant="ghost" title="이 항목 삭제" onClick={() => removeModalSubtask(index)}>
              삭제
            </SmallButton>
          </div>
        ))}
        {!subtasks.length && (
          <Hint>등록된 세부 체크리스트가 없습니다. 위 빠른 버튼이나 입력창으로 추가하세요.</Hint>
        )}
      </div>
      <div class="field-control">
        <TextInput
          id="new-subtask-input"
          aria-label="세부 할 일"
          placeholder="세부 할 일 직접 입력 후 Enter (예: 구청 옥외광고물 허가 접수)"
          {...eventDraft.bind('newSubtask')}
          onEnter={handleAddSubtaskFromInput}
        />
        <Button id="btn-add-subtask" onClick={handleAddSubtaskFromInput}>
          + 단계 추가
        </Button>
        <Button variant="ghost" onClick={() => clearAllModalSubtasks()}>
          체크비우기
        </Button>
      </div>
    </Fold>
  );
}
