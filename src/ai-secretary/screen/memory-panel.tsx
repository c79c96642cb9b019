/** What the assistant remembers for the firm: to read, correct, add and delete. */
import { userChanged } from '../../core/app-events';
import { holds } from '../../core/user/desk';
import {
  aiSecretaryMemory,
  mayChangeFact,
  memoryChanged,
  NO_PRICE_RIGHT,
  readersOf,
  type SavedMemory,
} from '../memory/memory';
import './memory-panel.css';
import { showToast } from '../../core/toast';
import { formatDateYMD } from '../../core/values/dates';
import {
  Badge,
  Button,
  EmptyState,
  focusOnce,
  Hint,
  Icon,
  observable,
  Segmented,
  Select,
  SmallButton,
  Spacer,
  TextInput,
  useDraft,
  useEmitter,
  useObservable,
  useRows,
} from '../../ui';
import {
  type AiMemoryItem,
  DEFAULT_CATEGORY,
  MAX_MEMORIES,
  MEMORY_CATEGORIES,
  PRICES,
} from '../memory/store';

/** Outlives the panel: who comes back to it goes on where they were. */
const view = observable({ isOpen: false, category: 'all', query: '', editedId: '' });
holds([view.keep]);

/**
 * Passes on only whether the panel is open, so the drawer needn't know of the search or the row
 * being edited.
 */
export const useMemoryPanel = () => useObservable(view, ({ isOpen }) => isOpen);
export const showMemoryPanel = (isOpen: boolean) => view.patch({ isOpen });
/**
 * Reads the state with get() and not with a hook, so it can be called from a click handler.
 */
export const toggleMemoryPanel = () => showMemoryPanel(!view.get().isOpen);

export function MemoryCount() {
  // The memories are no observable value, so the count is asked for anew at each draw. These two
  // signals and the rows of cal_memos cause the draws; without userChanged the count of the
  // previous user would stay.
  useEmitter(memoryChanged, userChanged);
  useRows('cal_memos');
  const count = aiSecretaryMemory.getAll().length;
  // With no memories the expression is false, which draws nothing, and the span stays empty. With
  // one it reads ' (1)', including the space that sets it off from the button's label.
  return <span id="ais-mem-cnt">{count > 0 && ` (${count})`}</span>;
}

/** What was saved, or why it wasn't: this user may not save it. */
function tellSaved(saved: SavedMemory | null, text: string): boolean {
  // Null is how the memory refuses. A success also names who will be able to read the fact,
  // because that isn't the same for each author.
  if (saved) showToast(`${text} ${readersOf(saved)}.`, 'success');
  else showToast(NO_PRICE_RIGHT, 'error');
  // Tells the caller whether it may drop what was typed.
  return saved !== null;
}

function AddMemory() {
  // Begins with the price category, so a price can be saved without touching the selection.
  const draft = useDraft(() => ({ category: PRICES, fact: '' }));
  // Subscribes the component to its own draft; otherwise typing would change the draft but not the
  // fields.
  useObservable(draft);
  function add() {
    // Blank text is ignored without a message. The draft is read at the moment of saving, so Enter
    // and the button take the same text.
    if (!draft.get().fact.trim()) return;
    const saved = aiSecretaryMemory.addOrUpdate(draft.get());
    // The text is cleared only after a success. When the save is refused, it stays in the field
    // and needn't be typed again.
    if (tellSaved(saved, '🧠 영구 기억이 저장되었습니다!')) draft.set({ fact: '' });
  }
  return (
    <div class="ais-mem-add">
      <Select
        id="ais-mem-cat-sel"
        aria-label="분류"
        options={MEMORY_CATEGORIES}
        {...draft.bind('category')}
      />
      <TextInput
        id="ais-mem-add-inp"
        aria-label="기억할 내용"
        placeholder="예: 500x700 아크릴 현판 하청은 4만원 기준"
        {...draft.bind('fact')}
        onEnter={add}
      />
      <Button id="ais-mem-add-btn" variant="primary" onClick={add}>
        저장
      </Button>
    </div>
  );
}

/**
 * The id is split off because it isn't edited: it only tells the memory which fact to correct.
 */
function EditedMemory({ item: { id, ...item } }: { item: AiMemoryItem }) {
  // A copy of the item. The row that others see stays as it is until save, and leaving simply
  // drops the copy.
  const draft = useDraft(() => ({ category: item.category, fact: item.fact }));
  useObservable(draft);
  // Being edited is a state of the panel and not of the row, so leaving means clearing editedId;
  // the list then draws the plain row again.
  const leave = () => view.patch({ editedId: '' });
  function save() {
    if (!draft.get().fact.trim()) return;
    // A refusal leaves the row in editing with its text, as in AddMemory.
    if (tellSaved(aiSecretaryMemory.correct(id, draft.get()), '✅ 영구 기억이 수정되었습니다!')) leave();
  }
  return (
    <li class="ais-mem-row edited">
      <Select aria-label="분류" options={MEMORY_CATEGORIES} {...draft.bind('category')} />
      <TextInput aria-label="기억할 내용" {...draft.bind('fact')} onEnter={save} inputRef={focusOnce} />
      <SmallButton variant="primary" onClick={save}>
        ✅ 저장
      </SmallButton>
      <SmallButton onClick={leave}>취소</SmallButton>
    </li>
  );
}

function MemoryRow({ item }: { item: AiMemoryItem }) {
  // The author can be missing; the line below the fact then names 관리자 instead.
  const { id, category, fact, updatedAt, author } = item;
  function remove() {
    // The message appears only if something was really removed; otherwise the row stays without a
    // word.
    if (aiSecretaryMemory.remove(id)) showToast('🗑️ 영구 기억이 삭제되었습니다.', 'info');
  }
  return (
    <li class="ais-mem-row">
      <div>
        <p>
          <Badge>{category}</Badge> {fact}
        </p>
        <small>
          {formatDateYMD(updatedAt)} · {author || '관리자'} · {readersOf(item)}
        </small>
      </div>
      {mayChangeFact(item) && (
        <>
          <SmallButton icon="✏️" title="인라인 수정" onClick={() => view.patch({ editedId: id })} />
          <SmallButton icon="🗑️" title="삭제" onClick={remove} />
        </>
      )}
    </li>
  );
}

function Memories() {
  useEmitter(memoryChanged, userChanged);
  useRows('cal_memos');
  // Only one id fits in editedId, so no more than one row is edited: starting on a second one
  // turns the first back into a plain row without saving it.
  const { category, query, editedId } = useObservable(view);
  // Both the number in the heading and those on the tabs are taken from the whole list, so they
  // don't change while somebody searches.
  const all = aiSecretaryMemory.getAll();
  const wanted = query.trim().toLowerCase();
  // Category and search have to match together. The search looks at category, fact and author in
  // one lowercased string, so '5만원' finds '현판 하청은 5만원', and a name finds what that person has
  // taught. A query of blanks is trimmed away and hides nothing.
  const shown = all.filter(
    (item) =>
      (category === 'all' || item.category === category) &&
      `${item.category} ${item.fact} ${item.author}`.toLowerCase().includes(wanted),
  );
  // A category without memories shows its bare name: 3 gives '전체 (3)', 0 gives '전체'.
  const tab = (value: string, name: string, count: number) => ({
    value,
    label: <span data-mcat={value}>{count ? `${name} (${count})` : name}</span>,
  });
  const tabs = [
    tab('all', '전체', all.length),
    ...MEMORY_CATEGORIES.map((name) =>
      tab(name, name, all.filter((item) => (item.category || DEFAULT_CATEGORY) === name).length),
    ),
  ];
  return (
    <>
      <header>
        <h3>
          <Icon emoji="🧠" /> AI 영구 학습 기억{' '}
          <span id="ais-mem-panel-cnt">
            ({all.length}/{MAX_MEMORIES}건)
          </span>
        </h3>
        <Spacer />
        <SmallButton id="ais-mem-close-btn" onClick={() => showMemoryPanel(false)}>
          닫기
        </SmallButton>
      </header>
      <Hint>
        대화 중 틀린 답변을 바로잡아 주시면 자동 저장되어, 앱을 껐다 켜도 최우선으로 적용됩니다. ☁️ 모든 PC·웹
        자동 동기화. 대표/관리자가 알려 준 것은 대표/관리자만 봅니다.
      </Hint>
      <AddMemory />
      <TextInput
        id="ais-mem-search-inp"
        type="search"
        aria-label="기억 검색"
        placeholder="🔍 저장된 기억 검색 (단가, 품목, 거래처명)..."
        value={query}
        onChange={(text) => view.patch({ query: text })}
      />
      <Segmented
        id="ais-mem-tabs"
        variant="chips"
        aria-label="분류"
        options={tabs}
        value={category}
        onChange={(value) => view.patch({ category: value })}
      />
      <ul id="ais-mem-panel-list" class="ais-mem-panel-list">
        {shown.map((item) =>
          item.id === editedId ? (
            <EditedMemory key={item.id} item={item} />
          ) : (
            <MemoryRow key={item.id} item={item} />
          ),
        )}
      </ul>
      {shown.length === 0 && (
        <EmptyState icon="🧠">
          {all.length
            ? '검색/필터 조건에 맞는 기억이 없습니다.'
            : '아직 저장된 기억이 없습니다. 위 입력창에 직접 추가하거나 대화 중 오류를 교정해 주세요!'}
        </EmptyState>
      )}
    </>
  );
}

export function MemoryPanel() {
  // While the panel is closed, Memories isn't mounted and listens to nothing. Filter and search
  // survive that because they live in view and not in the component.
  return useMemoryPanel() ? (
    <section id="ais-memory-panel" class="ais-memory-panel open">
      <Memories />
    </section>
  ) : null;
}
