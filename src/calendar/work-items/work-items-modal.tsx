/*
 * The editor for work items: a row for adding one, and a list in which icon, name and colour are
 * changed in place. What is typed lives in two stores outside the components, one for the new item
 * and one for changes to existing ones, until it is added or the field is left. Stored items come
 * from getWorkItems, and workItemsChanged redraws the list after a change. The modal closes
 * unasked only while nothing is typed, and closing clears both stores.
 */
import { holds } from '../../core/user/desk';
import './work-items.css';
import {
  addWorkItem,
  DEFAULT_ICON,
  deleteWorkItem,
  getWorkItems,
  moveWorkItem,
  updateWorkItemField,
  type WorkItem,
  workItemsChanged,
} from '../../books/work-items';
import { command } from '../../core/command';
import { safeColor } from '../../core/values/colors';
import {
  Button,
  closeModal,
  createDraft,
  Hint,
  Modal,
  observable,
  SmallButton,
  Spacer,
  showModal,
  TextInput,
  type TextInputProps,
  useEmitter,
  useObservable,
} from '../../ui';
import { ListOwner } from '../quote-panel/list-owner';
import { IndustryPackButtons } from '../quote-panel/preset-bars';
import { resetWorkItems } from '../quote-panel/preset-editing';

const ID = 'work-items-modal';

export const openWorkItemsModal = command('openWorkItemsModal', () => showModal(ID));

interface ItemFieldProps extends Omit<TextInputProps, 'value'> {
  item: WorkItem;
  field: 'icon' | 'name' | 'color';
}

/**
 * The new item's fields. Only a name counts as something typed; another icon or colour alone does
 * not keep the modal from closing.
 */
const added = createDraft({ icon: DEFAULT_ICON, name: '', color: '#0ea5e9' });
/** What is being typed over an item's fields. */
const edits = observable<Readonly<Record<string, string | undefined>>>({});
// Hands both stores over together under one storage name, so the two kinds of unsaved input are
// held as one.
holds([added.keep, edits.keep], { storedAs: 'work-items' });

/**
 * An emptied field counts as typed too, so the test is for undefined and not for an empty text.
 */
const isSomethingTyped = () =>
  added.get().name.trim() !== '' || Object.values(edits.get()).some((text) => text !== undefined);

function forgetTyped(): void {
  added.reset();
  edits.set({});
}

/** Saved when it is left, not at every letter. */
function ItemField({ item, field, ...input }: ItemFieldProps) {
  // The colour is compared in the form in which it is shown, so leaving the field untouched saves
  // nothing.
  const stored = field === 'color' ? safeColor(item.color) : item[field];
  // The field is part of the key, as the three fields of one item are typed separately.
  const key = `${field} ${item.id}`;
  // Falls back to the stored value only when nothing was typed. An empty text is kept, so the
  // field can be cleared before a new name is written.
  const text = useObservable(edits, (typed) => typed[key]) ?? stored;

  function commit() {
    // The typed text is dropped first, so the field shows the stored value again. After a blank
    // entry that is all that happens: the old name returns.
    edits.patch({ [key]: undefined });
    // Blank or unchanged text is not written. What is saved is the text as typed, as the trimming
    // serves only the comparison.
    if (text.trim() && text.trim() !== stored) void updateWorkItemField(item.id, field, text);
  }

  return (
    <TextInput
      {...input}
      value={text}
      onChange={(typed) => edits.patch({ [key]: typed })}
      onBlur={commit}
      onEnter={commit}
    />
  );
}

function Editor() {
  useEmitter(workItemsChanged);
  // Called for its subscription alone: the inputs bound to the draft below are redrawn as it
  // changes.
  useObservable(added);

  async function handleAddNewWorkItem() {
    // The name is cleared only after the item was added, so a refused one can be corrected. Icon
    // and colour are not reset here.
    if (await addWorkItem(added.get())) added.set({ name: '' });
  }

  return (
    <>
      <Hint>
        달력 상단 통계 바, 일정 분류, 말머리 버튼에 표시될 업무항목을 자유롭게 추가하거나 이름을 바꾸세요.
      </Hint>
      <ListOwner name="zodaz_work_items" list={getWorkItems()} />
      <div class="work-item-row">
        <TextInput id="new-wi-icon" class="work-item-icon" aria-label="아이콘" {...added.bind('icon')} />
        <TextInput
          id="new-wi-name"
          class="work-item-name"
          placeholder="새 업무항목 이름 (예: 중요업무, 고객상담, 정산/마감)"
          onEnter={handleAddNewWorkItem}
          {...added.bind('name')}
        />
        <TextInput id="new-wi-color" type="color" aria-label="색상" {...added.bind('color')} />
        <Button id="btn-add-work-item" onClick={handleAddNewWorkItem}>
          + 항목 추가
        </Button>
      </div>
      <div id="work-items-list">
        {getWorkItems().map((item, index) => (
          <div key={item.id} class="work-item-row">
            <ItemField
              item={item}
              field="icon"
              class="work-item-icon"
              title="아이콘 수정"
              aria-label="아이콘 수정"
            />
            <ItemField
              item={item}
              field="name"
              class="work-item-name"
              title="항목 이름 수정"
              aria-label="항목 이름 수정"
            />
            <ItemField item={item} field="color" type="color" title="색상 변경" aria-label="색상 변경" />
            <div class="work-item-buttons">
              <SmallButton icon="▲" title="위로" onClick={() => void moveWorkItem(index, -1)} />
              <SmallButton icon="▼" title="아래로" onClick={() => void moveWorkItem(index, 1)} />
              <SmallButton icon="✕" title="삭제" onClick={() => deleteWorkItem(item.id)} />
            </div>
          </div>
        ))}
      </div>
    </>
  );
}

/**
 * closesUnasked is a function, so it judges what is typed at the moment of closing and not when
 * the modal was drawn.
 */
export const WorkItemsModal = () => (
  <Modal
    id={ID}
    class="work-items"
    width="680px"
    closesUnasked={() => !isSomethingTyped()}
    onClose={forgetTyped}
    title="🏷️ 업무항목 추가 · 이름/색상 변경 & 업종별 맞춤 메뉴"
    footer={
      <>
        <Button id="btn-reset-work-items" onClick={resetWorkItems}>
          ↺ 기본 항목으로 초기화
        </Button>
        <Spacer />
        <Button variant="primary" onClick={() => closeModal(ID)}>
          ✓ 완료 (자동저장됨)
        </Button>
      </>
    }
  >
    <Editor />
    <IndustryPackButtons />
  </Modal>
);
