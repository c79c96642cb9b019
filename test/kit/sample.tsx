/** The program with a few sample screens made of the kit's parts, for the kit's own tests and bench. */
import '../../src/app';
import { render } from 'preact';
import { useRef, useState } from 'preact/hooks';
import { command } from '../../src/core/command';
import { state } from '../../src/core/state';
import { formatAmount } from '../../src/core/values/money';
import {
  A4Sheet,
  ActionMenu,
  Badge,
  Button,
  Checkbox,
  type Column,
  ComboBox,
  ComboRow,
  copyWithFeedback,
  createDraft,
  createPopout,
  DataTable,
  DateInput,
  Disclosure,
  documentHtml,
  Field,
  FloatingButton,
  FloatingPanelWindow,
  FormGrid,
  floatingPanel,
  Kpi,
  KpiRow,
  loadLibrary,
  Mirror,
  Modal,
  ModalContent,
  ModalZoomSetting,
  MoneyInput,
  Notice,
  NumberInput,
  observable,
  PanelHeader,
  renderDocumentControls,
  Segmented,
  Select,
  Spacer,
  showDocument,
  showModal,
  type TableHandle,
  TextArea,
  TextInput,
  Toolbar,
  useObservable,
  useRows,
} from '../../src/ui';

/**
 * 2004 names: four short ones to search for and 2000 to make the list long. 하늘 is also the
 * beginning of 하늘카페, so one search finds two.
 */
const PARTIES = [
  '하늘',
  '하늘카페',
  '바다식당',
  '푸른호텔',
  ...Array.from({ length: 2000 }, (_, n) => `상가 ${n}호`),
];

/**
 * Lives outside the form, so the commands can read and set it from a test, and what was entered
 * doesn't depend on the form being drawn.
 */
const draft = createDraft({
  title: '',
  party: '',
  day: '2026-03-10',
  amount: 0,
  quantity: 0,
  kind: '시공',
  hasVat: false,
  memo: '',
});
/**
 * The resolver of each save that was started. The length counts the presses that got through, and
 * calling the last one ends that save.
 */
const saves: (() => void)[] = [];
let submits = 0;

// Tests call these commands by name from another process. The state therefore holds the number of
// saves and not the functions, which can't be passed across.
command('sampleState', () => ({ ...draft.get(), saves: saves.length, submits }));
command('sampleSet', draft.set);
// Does nothing if no save was started.
command('sampleFinishSave', () => saves.at(-1)?.());
// Answers with the type's name, as the library itself can't be handed to the test: 'function' once
// loaded, 'undefined' if loading failed.
command('sampleLoadLibrary', async () => typeof (await loadLibrary('html2pdf')));

/**
 * Redraws for two reasons: a change to the events, whose number is in the subtitle, and a change
 * to the draft, on which the fields, the copy button's label and the quantity's error depend.
 */
function Form() {
  useRows('cal_events');
  useObservable(draft);
  // Saving returns a promise that stays open until sampleFinishSave resolves it, which lets a test
  // press the button again during a save. The last menu item resets the whole draft.
  const footer = (
    <>
      <ActionMenu
        id="sample-menu"
        label="더보기"
        items={[
          '내보내기',
          { label: '📄 문서 보기', onClick: () => sampleDocument(false) },
          '-',
          { label: '비우기', danger: true, onClick: () => draft.reset() },
        ]}
      />
      <Spacer />
      <Button
        id="sample-copy"
        onClick={({ currentTarget: button }) => copyWithFeedback(draft.get().title, { button })}
      >
        복사 {draft.get().title}
      </Button>
      <Button
        id="sample-save"
        variant="primary"
        onClick={() => new Promise<void>((done) => saves.push(done))}
      >
        저장
      </Button>
    </>
  );
  // Before anything is typed the combo box offers every party, even if the field already holds a
  // name; while typing it offers those that contain the text. The amount may be negative and the
  // quantity may not, and a quantity of 0 shows the error. Enter in the title only raises the
  // counter that sampleState reports.
  return (
    <ModalContent title="🧾 새 전표" subtitle={`일정 ${state.events.length}건`} footer={footer}>
      <FormGrid>
        <Field id="sample-title" label="제목" required span="full">
          <TextInput {...draft.bind('title')} autofocus onEnter={() => submits++} />
        </Field>
        <Field id="sample-party" label="거래처">
          <ComboBox
            {...draft.bind('party')}
            chevron
            items={(text, isTyping) => PARTIES.filter((name) => !isTyping || name.includes(text))}
            groupOf={(name) => (name.startsWith('상가') ? '전체' : '최근')}
            header={(found) => `거래처 ${found.length}곳`}
            renderItem={(name) => (
              <ComboRow title={name} note="123-45-67890" aside={<Badge tone="danger">미수</Badge>} />
            )}
            onPick={(party) => draft.set({ party })}
          />
        </Field>
        <Field label="일자">
          <DateInput {...draft.bind('day')} />
        </Field>
        <Field id="sample-amount" label="금액" hint="3만 5천처럼 적어도 됩니다">
          <MoneyInput {...draft.bind('amount')} allowNegative />
        </Field>
        <Field id="sample-quantity" label="수량" error={!draft.get().quantity && '수량을 입력하세요.'}>
          <NumberInput {...draft.bind('quantity')} />
        </Field>
        <Field label="분류">
          <Select {...draft.bind('kind')} options={['실측', '시공']} />
        </Field>
        <Checkbox {...draft.bind('hasVat')}>부가세 별도</Checkbox>
      </FormGrid>
      <Notice>저장하면 모든 기기에 바로 보입니다.</Notice>
      <Disclosure title="상세 정보">
        <TextArea {...draft.bind('memo')} />
        <ModalZoomSetting />
      </Disclosure>
    </ModalContent>
  );
}

/**
 * One row of the sample ledger. The id is what the table selects, opens and scrolls by, so it must
 * be unique.
 */
interface Entry {
  id: string;
  party: string;
  /**
   * False for a row of one line. A text adds the second line and also makes the row count as
   * unpaid.
   */
  note: string | false;
  amount: number;
}

/**
 * Starts empty, so the ledger first shows its text for no entries until sampleEntries fills it.
 */
const entries = observable<Entry[]>([]);

/** Every third row has a second line, so that the heights differ. */
command('sampleEntries', (count: number) =>
  entries.set(
    Array.from({ length: count }, (_, n) => ({
      id: `row-${n}`,
      party: PARTIES[n % PARTIES.length]!,
      note: n % 3 === 0 && '채널간판 제작·시공 외 2건',
      amount: 11_000 * (1 + (n % 97)),
    })),
  ),
);

/**
 * Holds the selection and the row last opened, and shows both as figures above the table, where a
 * test can read them.
 */
function Ledger() {
  const rows = useObservable(entries);
  const [checked, setChecked] = useState<ReadonlySet<string>>(new Set());
  const [opened, setOpened] = useState('');
  const table = useRef<TableHandle>(null);
  // Sums all rows, also those the table hasn't drawn. Three entries give 11,000 + 22,000 + 33,000
  // = 66,000.
  const sum = formatAmount(rows.reduce((total, { amount }) => total + amount, 0));
  const columns: Column<Entry>[] = [
    { header: '일자', width: 104, card: 'plain', cell: () => '2026-03-10', total: `합계 ${rows.length}건` },
    {
      header: '거래처',
      card: 'title',
      // A false note draws nothing, so row-1 is lower than row-0. These uneven heights are what
      // the scrolling tests need.
      cell: ({ party, note }) => (
        <>
          {party}
          {note && <small>{note}</small>}
        </>
      ),
    },
    {
      header: '상태',
      width: 70,
      card: 'plain',
      // The note decides the badge: row-3 has one and is shown as unpaid, row-4 has none and is
      // shown as paid.
      cell: ({ note }) => <Badge tone={note ? 'danger' : 'success'}>{note ? '미수' : '완납'}</Badge>,
    },
    { header: '세액', width: 100, align: 'right', cell: ({ amount }) => formatAmount(amount / 11) },
    {
      header: '금액',
      width: 140,
      align: 'right',
      card: 'amount',
      cell: ({ amount }) => formatAmount(amount),
      total: sum,
    },
    { header: '', width: 80, align: 'right', card: 'actions', cell: () => <Button size="sm">수정</Button> },
  ];
  // What is typed into the search field is taken as a row's id and scrolled to at once. Row-4
  // carries the month's heading and is the one row that can't be selected, so selecting all of
  // 20,000 rows gives 19,999.
  return (
    <ModalContent title="📒 매출처 원장">
      <KpiRow>
        <Kpi label="매출 합계" value={`${sum}원`} tone="in" note="부가세 포함" />
        <Kpi id="sample-checked" label="선택" value={checked.size} />
        <Kpi id="sample-opened" label="연 전표" value={opened} tone="out" />
      </KpiRow>
      <Toolbar>
        <Segmented<string> value="전체" options={['전체', '미수', '완납']} />
        <TextInput
          id="sample-find"
          type="search"
          value=""
          placeholder="전표로 이동"
          onChange={(key) => table.current?.scrollToRow(key)}
        />
        <Spacer />
        <Button id="sample-bottom" onClick={() => table.current?.scrollToBottom()}>
          ⏬ 맨아래
        </Button>
      </Toolbar>
      <DataTable
        grow
        id="sample-table"
        rows={rows}
        columns={columns}
        empty="전표가 없습니다."
        tableRef={table}
        groupRow={({ id }) => id === 'row-4' && '2026년 3월'}
        selection={{
          keys: checked,
          onChange: setChecked,
          canSelect: ({ id }) => id !== 'row-4',
          allId: 'sample-all',
        }}
        onRowOpen={({ id }) => setOpened(id)}
      />
    </ModalContent>
  );
}

/**
 * Called both by the form's menu and, by its name, from tests. The title contains <b> as plain
 * text, to show that it is escaped on its way into the document's HTML.
 */
const sampleDocument = command('sampleDocument', (landscape: boolean) => {
  const sheet = (
    <A4Sheet>
      <h1 contentEditable>{'견적서 <b>'}</h1>
    </A4Sheet>
  );
  // Takes the viewer's document as a parameter because the sheet to colour is in there and not in
  // the page. The second button does act on the page and opens the form over the viewer.
  const controls = (doc: Document) => (
    <div class="viewer-topbar">
      <div class="viewer-topbar-title">📐 견적서 전체 보기</div>
      <div class="viewer-controls">
        <Button onClick={() => doc.querySelector('.a4-sheet')?.classList.add('theme-blue')}>파랑</Button>
        <Button variant="primary" onClick={() => showModal('sample-form')}>
          공급자 설정
        </Button>
      </div>
    </div>
  );
  showDocument({
    html: documentHtml(sheet, { title: '견적서', landscape }),
    title: '견적서_하늘카페',
    // The controls are drawn into the document after it has loaded, since its HTML holds just the
    // sheet.
    onLoad: (doc) => renderDocumentControls(doc, controls(doc)),
  });
});

/**
 * The tests compute with these sizes: a narrowing drag stops at 290, a double click leads to 520
 * by 680, and 80 px stay in view at the foot. The size names are the keys under which width and
 * height are stored.
 */
const chat = floatingPanel({
  id: 'sample-chat',
  boundsKey: 'zodaz_chat_panel_rect_v1',
  sizeNames: ['w', 'h'],
  size: { width: 348, height: 476 },
  least: { width: 290, height: 340 },
  most: { width: 900, height: 920 },
  enlarged: { width: 520, height: 680 },
  enlargesTo: 'corner',
  showsAtFoot: 80,
});
/**
 * The first message contains <b> to show that markup in a message stays text, in the panel and in
 * its window.
 */
const messages = observable(['안녕하세요 <b>']);
command('sampleSay', (text: string) => messages.set([...messages.get(), text]));

/**
 * Each text is also its paragraph's key, so messages must differ from one another.
 */
function Messages() {
  return (
    <div id="sample-messages" class="grow">
      {useObservable(messages).map((text) => (
        <p key={text}>{text}</p>
      ))}
    </div>
  );
}

/**
 * The content of the separate window. It knows the messages only as HTML, which it gets from the
 * payload below. Using chatWindow before its declaration works because the name is read when the
 * button is pressed.
 */
const ChatWindow = ({ html }: { html: string }) => (
  <>
    <Button onClick={() => chatWindow.dock()}>달력으로</Button>
    <Mirror class="messages" html={html} />
  </>
);

const chatWindow = createPopout({
  panel: chat,
  // Reads the messages from the panel's own elements, so these must stay in the page while the
  // panel is hidden. The HTML read here is already escaped.
  payload: () => ({ html: document.getElementById('sample-messages')!.innerHTML }),
  host: { open: () => undefined, sync: () => {}, close: () => {}, onClosed: () => {} },
  browser: { name: 'sample_chat', title: '채팅', width: 430, height: 650, Page: ChatWindow },
  texts: { opened: '독립 창으로 뺐습니다.', blocked: '팝업 차단을 해제하세요.' },
});

/**
 * The field takes the focus when the panel opens. It holds no text of its own; messages come in
 * through sampleSay.
 */
const Chat = () => (
  <FloatingPanelWindow panel={chat} label="채팅">
    <PanelHeader panel={chat}>
      <b>멤버 채팅</b>
      <Spacer />
      <Button onClick={chatWindow.open}>분리</Button>
    </PanelHeader>
    <Messages />
    <TextInput id="sample-say" aria-label="메시지" value="" onChange={() => {}} autofocus />
  </FloatingPanelWindow>
);

/**
 * Kept outside the component, because a state inside it would be lost with the failed drawing.
 */
let isBroken = true;

function Broken() {
  if (!isBroken) return <p>다시 그렸습니다</p>;
  // Cleared before the throw, so that the next attempt succeeds.
  isBroken = false;
  throw new Error('This screen fails at its first drawing');
}

// Everything is mounted at once in an element of its own, beside the program's page. The ledger
// closes without a question, whereas the form asks once something was typed.
render(
  <>
    <FloatingButton id="sample-fab" placeKey="zodaz_fab_pos_chat_v1" onClick={() => chat.open()}>
      채팅
    </FloatingButton>
    <Chat />
    <Modal id="sample-form">
      <Form />
    </Modal>
    <Modal id="sample-ledger" size="xl" closesUnasked>
      <Ledger />
    </Modal>
    <Modal id="sample-broken" title="고장">
      <Broken />
    </Modal>
  </>,
  document.body.appendChild(document.createElement('div')),
);
