/** Draws the conversation: one bubble per message, and in it one component per kind of block. */
import './messages.css';
import { createContext, type TargetedEvent } from 'preact';
import { useContext, useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { Contacts } from '../../calendar/contacts';
import { formatAmount } from '../../core/values/money';
import {
  cx,
  DateInput,
  Field,
  Icon,
  isPhoneLayout,
  quietEmoji,
  runAction,
  Select,
  TextInput,
  toneClass,
  useObservable,
  withoutShortcuts,
} from '../../ui';
import { BRAND_NAME } from '../brand';
import { editField, pressButton } from '../button-actions';
import { conversation } from '../conversation';
import { OF_EARLIER_TALK } from '../parts';
import type { Block, ButtonAction, Card, CardField, CardRow, Message, MessageButton } from '../types';
import { AI_SEC_AVATARS } from './character';
import { leaveOnPhone } from './panel';
import { Rich } from './rich-text';
import { StoredMarkup } from './stored-markup';

/**
 * Picks from the union the block with this kind. Its fields thus become the props of a component,
 * and BlockView can spread a block into it once the switch has settled the kind.
 */
type BlockOf<Kind extends Block['kind']> = Extract<Block, { kind: Kind }>;

/** The message in which a control stands. */
const Owner = createContext<Message>(undefined!);

// ---- controls

let lastNumber = 0;
/**
 * Keyed by the object itself: a button keeps its number for as long as the same object is drawn,
 * and a replaced one gets a new number. Being weak, the map doesn't keep the controls of a cleared
 * conversation in memory.
 */
const numbers = new WeakMap<object, number>();

/**
 * By this name a pop-out reports what was done to the copy of a control. It belongs to one button or field of one message,
 * and is never given twice: a press in a pop-out that still shows an older state hits nothing else.
 */
function mirrorId(message: Message, control: object): string | undefined {
  // Controls of a restored message do nothing, so they get no name that a pop-out could report.
  if (message.isRestored) return undefined;
  // The counter runs across messages: if message 7 draws two buttons first and message 8 then
  // draws one, they are m_7_1, m_7_2 and m_8_3. It never goes back, which is what keeps a name
  // from being given twice.
  if (!numbers.has(control)) numbers.set(control, ++lastNumber);
  return `m_${message.id}_${numbers.get(control)}`;
}

function press(message: Message, action: MessageButton | ButtonAction) {
  // On a phone the drawer would lie over the calendar that is about to show the date, so it leaves
  // first.
  if (action.action === 'showDate') leaveOnPhone();
  // Hands over the id and not the message, because the message drawn here may have been replaced
  // by the time the action runs.
  return runAction(() => pressButton(message.id, action));
}

/**
 * The looks of a button and the names of its styles mostly agree; confirm is the exception, drawn
 * green.
 */
const LOOKS = { confirm: 'green', kakao: 'kakao', ghost: 'ghost', danger: 'danger' } as const;

function ActionButton({ button }: { button: MessageButton }) {
  const message = useContext(Owner);
  const { label, look, busyLabel } = button;
  // Compares the objects themselves, so of two buttons with the same label only the pressed one is
  // busy. A copy of the button in message.busy would match none.
  const isBusy = message.busy === button;
  // A restored button is really disabled. While an action runs, all buttons of the message are
  // only marked with aria-disabled, so the pressed one keeps the focus. aria-busy is left to
  // buttons without a busyLabel, as a changed label tells the same. Undefined, unlike false,
  // leaves the attribute out.
  return (
    <button
      class={cx('btn btn-sm ais-act-btn', look && LOOKS[look])}
      disabled={message.isRestored}
      aria-disabled={message.busy ? true : undefined}
      aria-busy={(isBusy && !busyLabel) || undefined}
      data-ais-mirror-id={mirrorId(message, button)}
      onClick={() => press(message, button)}
    >
      <span>{isBusy ? (busyLabel ?? label) : label}</span>
    </button>
  );
}

const Buttons = ({ buttons }: { buttons: readonly MessageButton[] }) => (
  <>
    {buttons.map((button, index) => (
      <ActionButton key={index} button={button} />
    ))}
  </>
);

function FieldInput({ field }: { field: CardField }) {
  const message = useContext(Owner);
  const { name, type, label, options = [] } = field;
  // What was entered comes first, then the first option of a selection. With ?? a text that the
  // user has emptied counts as entered and stays empty.
  const value = message.values[name] ?? options[0]?.value ?? '';
  // Once the message is closed or restored, typing would change nothing, so the field becomes a
  // line of text. For a selection that line shows the option's label and not its stored value.
  if (message.isRestored || message.isClosed) {
    const shown = options.find((option) => option.value === value)?.label ?? value;
    return (
      <p>
        {quietEmoji(label)}: <b>{shown}</b>
      </p>
    );
  }
  // The field keeps no state of its own: a change goes to the conversation by message id and field
  // name, and comes back as the value of the next draw.
  const props = {
    'data-ais-mirror-id': mirrorId(message, field),
    value,
    onChange: (value: string) => editField(message.id, name, value),
  };
  // Text and time share one input that differs only in its type; selection and date have controls
  // of their own.
  return (
    <Field label={label} inline class={`ais-field-${type}`}>
      {type === 'select' && <Select class="ais-kakao-select" options={options} {...props} />}
      {type === 'date' && <DateInput {...props} />}
      {(type === 'text' || type === 'time') && <TextInput type={type} {...props} />}
    </Field>
  );
}

// ---- blocks

function Row({ row }: { row: CardRow }) {
  const message = useContext(Owner);
  // The row's press is renamed because the function press of this file is needed below.
  const { text, note, aside, chip, buttons, press: action, tooltip, isHeading, isDimmed } = row;
  // A heading uses nothing but its text; buttons, note and chip of such a row are ignored.
  if (isHeading) {
    return (
      <h4 class="ais-ev-day-hdr">
        <Rich text={text} />
      </h4>
    );
  }
  // Three cases follow: a row with a live action becomes a button, one whose action was restored
  // is plain content, and one that never had an action is plain as well.
  const isOpener = action && !message.isRestored;
  // The aside is left out only in the second case, where there was an action that can't be used
  // any more.
  const content = (
    <>
      {chip && <span class="badge">{chip}</span>}
      <span class="ais-row-text">
        <Rich text={text} />
        {note && (
          <small>
            <Rich text={note} />
          </small>
        )}
      </span>
      {aside && (isOpener || !action) && (
        <span class="ais-row-aside">
          <Rich text={aside} />
        </span>
      )}
    </>
  );
  // The row's own buttons stand beside the large button and not in it, since HTML doesn't allow
  // one button inside another. data-evid is set only when the action's arguments carry an id.
  return (
    <div class={cx('ais-row', isDimmed && 'dimmed')} title={message.isRestored ? undefined : tooltip}>
      {isOpener ? (
        <button
          class="ais-ev-item"
          data-evid={'id' in action.args ? action.args.id : undefined}
          data-ais-mirror-id={mirrorId(message, action)}
          onClick={() => press(message, action)}
        >
          {content}
        </button>
      ) : (
        content
      )}
      {buttons && buttons.length > 0 && (
        <span class="ais-row-buttons">
          <Buttons buttons={buttons} />
        </span>
      )}
    </div>
  );
}

const Rows = ({ rows }: { rows: readonly CardRow[] }) => (
  <>
    {rows.map((row, index) => (
      <Row key={index} row={row} />
    ))}
  </>
);

/**
 * Used alone and inside the briefing grid, which passes its own class. The pills are keyed by
 * their text, so the texts on one card have to differ.
 */
const CardBox = ({ card, class: name }: { card: Card; class?: string }) => (
  <div class={cx('ais-card', card.isList && 'ais-list', card.tone && `tone-${card.tone}`, name)}>
    {(card.pills || card.aside) && (
      <div class="ais-pills">
        {card.pills?.map(({ text, tone }) => (
          <span key={text} class={cx('badge', toneClass(tone))}>
            {text}
          </span>
        ))}
        {card.aside && (
          <span class="ais-row-aside">
            <Rich text={card.aside} />
          </span>
        )}
      </div>
    )}
    {card.title && (
      <p class="ais-card-title">
        <Rich text={card.title} />
      </p>
    )}
    <Rows rows={card.rows} />
  </div>
);

/**
 * A field's name is both its key here and its place in message.values. Two fields of the same name
 * in one message would share their value.
 */
const Fields = ({ title, fields, rows = [] }: BlockOf<'fields'>) => (
  <div class="ais-card">
    {title && (
      <p class="ais-card-title">
        <Rich text={title} />
      </p>
    )}
    <div class="ais-inline-edit-grid">
      {fields.map((field) => (
        <FieldInput key={field.name} field={field} />
      ))}
    </div>
    <Rows rows={rows} />
  </div>
);

/**
 * Calculates nothing: sums and total arrive ready in the block, so the card can't come to another
 * result than whoever worked them out. Rows are keyed by position because an item may occur twice.
 */
const QuoteItems = ({ items, total }: BlockOf<'quoteItems'>) => (
  <div class="ais-card">
    <table class="ais-quote-items">
      <thead>
        <tr>
          <th>품목</th>
          <th>수량</th>
          <th>단가</th>
          <th>금액</th>
        </tr>
      </thead>
      <tbody>
        {items.map(({ name, spec, note, qty, unitPrice, sum }, index) => (
          <tr key={index}>
            <td>
              <b>{name}</b> {spec}
              {note && <small>{note}</small>}
            </td>
            <td>{formatAmount(qty)}</td>
            <td>{formatAmount(unitPrice)}</td>
            <td>{formatAmount(sum)}</td>
          </tr>
        ))}
      </tbody>
    </table>
    <p class="ais-quote-total">
      <Rich text={total} />
    </p>
  </div>
);

/**
 * The block brings finished figures: 12.34 seconds are shown as 12.3초, and percent becomes the
 * width as it is, so it has to lie between 0 and 100.
 */
const Progress = ({ title, seconds, percent, note }: BlockOf<'progress'>) => (
  <div class="ais-progress-card" role="status">
    <div class="ais-progress-hdr">
      <b class="ais-prog-title">{title}</b>
      <span class="ais-progress-timer">{seconds.toFixed(1)}초</span>
    </div>
    <div class="ais-progress-track">
      <div class="ais-progress-fill" style={{ width: `${percent}%` }} />
    </div>
    <p class="ais-prog-sub">{note}</p>
  </div>
);

/**
 * A restored message shows a short text in place of the picture and doesn't touch dataUrl.
 */
function Picture({ dataUrl }: BlockOf<'picture'>) {
  const { isRestored } = useContext(Owner);
  return isRestored ? (
    <div>
      <Icon emoji="📷" /> [첨부 이미지]
    </div>
  ) : (
    <img class="ais-user-img-thumb" src={dataUrl} alt="첨부 이미지" />
  );
}

function BlockView({ block }: { block: Block }) {
  // The kind decides on the component. A new kind of block needs a case here, or it is drawn as
  // nothing.
  switch (block.kind) {
    case 'text':
      return (
        <p>
          <Rich text={block.text} />
        </p>
      );
    case 'card':
      return <CardBox card={block} />;
    case 'grid':
      return (
        <div class="ais-briefing-grid">
          {block.cards.map((card, index) => (
            <CardBox key={index} card={card} class="ais-briefing-sec" />
          ))}
        </div>
      );
    case 'fields':
      return <Fields {...block} />;
    case 'quoteItems':
      return <QuoteItems {...block} />;
    case 'contacts':
      // Calling and navigating are of use on a phone; elsewhere the block takes no room. The
      // layout is asked at the moment of drawing.
      return isPhoneLayout() ? <Contacts phone={block.phone} place={block.place} /> : null;
    case 'copy':
      return <div class="ais-copy-box">{block.text}</div>;
    case 'buttons':
      return (
        <div class="ais-actions">
          <Buttons buttons={block.buttons} />
        </div>
      );
    case 'status':
      return (
        <div class="ais-actions ais-status">
          <span>
            <Rich text={block.text} />
          </span>
          {block.buttons && <Buttons buttons={block.buttons} />}
        </div>
      );
    case 'picture':
      return <Picture {...block} />;
    case 'progress':
      return <Progress {...block} />;
    case 'stored':
      // Only conversations from storage bring markup; the other kinds carry data and are built
      // from components.
      return <StoredMarkup html={block.html} />;
  }
}

/** What stands in the bubble of a message. */
export const MessageContent = ({ message }: { message: Message }) => (
  <Owner.Provider value={message}>
    {message.blocks.map((block, index) => (
      <BlockView key={index} block={block} />
    ))}
    {message.wasOpen && <p>{OF_EARLIER_TALK}</p>}
  </Owner.Provider>
);

// ---- the list

/** The memo keeps the rest of a long conversation out of every redraw. */
const MessageView = ({ message }: { message: Message }) =>
  useMemo(() => {
    // Depends on the message object alone: a changed message has to arrive as a new object, and
    // one that was altered in place would go on showing its old state.
    const bubble = (
      <div class={`ais-msg ${message.role}`}>
        <MessageContent message={message} />
      </div>
    );
    // Only the assistant's messages get a face, in the mood that the message carries and not in
    // the present one of the header.
    if (message.role === 'user') return bubble;
    return (
      <div class="ais-bot-row">
        <img class="ais-bot-avatar" src={AI_SEC_AVATARS[message.mood]} alt="AI 비서" />
        {bubble}
      </div>
    );
  }, [message]);

/**
 * Always the first element of the list and no message itself, so it is neither stored nor cleared,
 * and the list is never without a child.
 */
const Greeting = () => (
  <div class="ais-welcome-hero">
    <img class="ais-welcome-hero-img" src={AI_SEC_AVATARS.hero} alt="AI 비서" />
    <div>
      <p>
        안녕하세요! <b>{BRAND_NAME}</b>입니다 😊
      </p>
      <p>
        위 빠른 버튼을 누르거나, 말·글·<b>{withoutShortcuts('사진 붙여넣기(Ctrl+V)')}</b>로 시켜 보세요!
      </p>
    </div>
  </div>
);

export function MessageList() {
  const messages = useObservable(conversation, ({ messages }) => messages);
  const list = useRef<HTMLDivElement>(null);
  // Scrolling depends on the id of the last message. A field edited in it or a progress that ticks
  // on keeps the id and leaves the reader where they are.
  const last = messages.at(-1)?.id;
  // A ref and not a state, because scrolling shouldn't cause a redraw. It begins as true, so a
  // list that was never scrolled counts as read to its end.
  const isAtEnd = useRef(true);
  const follow = ({ currentTarget }: TargetedEvent<HTMLDivElement>) => {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget;
    // Less than 20 px from the bottom still counts as the end: with 1000 px of content in a list
    // of 400 px, a scrollTop of 585 leaves 15 and is followed, one of 570 leaves 30 and isn't.
    isAtEnd.current = scrollHeight - scrollTop - clientHeight < 20;
  };
  // An attached picture or the unfolded chips take height: who reads the end goes on seeing it.
  useLayoutEffect(() => {
    // Watches the size of the list's own box and not its content, so it reacts when something
    // above or below takes room. Somebody who has scrolled up is left alone.
    const observer = new ResizeObserver(([entry]) => {
      if (isAtEnd.current) entry!.target.scrollTop = entry!.target.scrollHeight;
    });
    observer.observe(list.current!);
    // Without this the observer would go on after the drawer was closed.
    return () => observer.disconnect();
  }, []);
  useLayoutEffect(() => {
    // An answer that is longer than the list is read from its beginning.
    const { scrollHeight, lastElementChild } = list.current!;
    // The greeting guarantees a last element. 8 px are left above the bubble: one that begins at
    // 640 is scrolled to 632.
    const top = (lastElementChild as HTMLElement).offsetTop - 8;
    // For a short answer the browser stops at the end of the content, so it is seen whole. With a
    // single message the list stays at the top and the greeting remains in view.
    list.current!.scrollTop = messages.length > 1 ? Math.min(top, scrollHeight) : 0;
  }, [last]);
  return (
    <div ref={list} id="ais-messages" class="ais-messages" role="log" aria-label="대화" onScroll={follow}>
      <Greeting />
      {messages.some(({ isRestored }) => isRestored) && (
        <p class="ais-restored">
          <Icon emoji="💾" /> 이전 대화 맥락이 자동 복원되었습니다 (새 대화: 상단 🧹 지우기)
        </p>
      )}
      {messages.map((message) => (
        <MessageView key={message.id} message={message} />
      ))}
    </div>
  );
}
