import { EmojiIcon, quietEmoji } from '../quiet-emoji';
import './combo-box.css';
import { type ComponentChildren, Fragment, type Ref, type TargetedKeyboardEvent } from 'preact';
import { useId, useImperativeHandle, useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks';
import { runAction } from '../button';
import { cx } from '../classes';
import { isOnControl } from '../dom/is-on-control';
import { Popover } from '../popover';
import { TextInput, type TextInputProps } from './inputs';
import { isComposing } from './keys';

export interface ComboHandle {
  /** Focuses the field and opens its list. */
  open(): void;
  close(): void;
}

interface ComboList<T> {
  /** Called only while the list is open. `isTyping` is false when it was opened by a focus, a click or a key. */
  items: (text: string, isTyping: boolean) => readonly T[];
  /** A click on a button inside a row doesn't choose the row; such a button may call `close`. */
  renderItem: (item: T, close: () => void) => ComponentChildren;
  onPick: (item: T) => unknown;
  /** A heading stands wherever this changes from one item to the next. */
  groupOf?: (item: T) => string | undefined;
  header?: (items: readonly T[], text: string) => ComponentChildren;
  /** Shown when nothing matches. Without it, the list hides then. */
  empty?: ComponentChildren;
  isSelected?: (item: T) => boolean;
  /** Highlights the first item, so that Enter takes it. Otherwise Enter keeps what was typed. */
  autoHighlight?: boolean | ((first: T, typed: string) => boolean);
  /** A ▾ at the field's right end; a text is that button's id. */
  chevron?: boolean | string;
  chevronTitle?: string;
  listId?: string;
}

interface ComboBoxProps<T> extends ComboList<T>, Omit<TextInputProps, 'type' | 'list'> {
  comboRef?: Ref<ComboHandle>;
}

/** Rows are added in batches as the list is scrolled, so a keystroke costs the same for any number of items. */
const BATCH = 16;

interface ListProps<T> extends Pick<ComboList<T>, 'groupOf' | 'isSelected'> {
  id: string;
  found: readonly T[];
  active: number;
  draw: (item: T) => ComponentChildren;
  pick: (item: T) => void;
}

function List<T>({ id, found, active, draw, pick, groupOf, isSelected }: ListProps<T>) {
  const ref = useRef<HTMLDivElement>(null);
  const [limit, setLimit] = useState(BATCH);
  const count = Math.max(limit, active + BATCH / 2);
  useLayoutEffect(() => {
    ref.current?.querySelector('[role="option"].active')?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  return (
    <div
      ref={ref}
      id={id}
      class="combo-options"
      role="listbox"
      tabIndex={-1}
      onScroll={({ currentTarget: list }) => {
        if (list.scrollHeight - list.scrollTop < 2 * list.clientHeight) setLimit(count + BATCH);
      }}
    >
      {found.slice(0, count).map((item, index) => {
        const group = groupOf?.(item);
        return (
          <Fragment key={index}>
            {group && (index === 0 || group !== groupOf?.(found[index - 1]!)) && (
              <h4 role="presentation">{group}</h4>
            )}
            <div
              id={`${id}-${index}`}
              role="option"
              tabIndex={-1}
              class={cx('combo-option', index === active && 'active')}
              aria-selected={isSelected?.(item) ?? false}
              onClick={(event) => void (isOnControl(event, 'button') || pick(item))}
            >
              {draw(item)}
            </div>
          </Fragment>
        );
      })}
    </div>
  );
}

/** A text field with suggestions. What is typed is the value; the list only offers. */
export function ComboBox<T>(props: ComboBoxProps<T>) {
  const { items, renderItem, onPick, groupOf, header, empty, isSelected, autoHighlight, ...others } = props;
  const {
    chevron,
    chevronTitle,
    listId,
    comboRef,
    inputRef,
    onChange,
    onFocus,
    onBlur,
    onKeyDown,
    ...field
  } = others;
  const wrapper = useRef<HTMLDivElement>(null);
  const input = useRef<HTMLInputElement>(null);
  const isRefocusing = useRef(false);
  const optionsId = useId();
  const [list, setList] = useState<{ isTyping: boolean; active?: number } | null>(null);
  const text = field.value ?? '';
  const found = useMemo(() => (list ? items(text, list.isTyping) : []), [items, text, list?.isTyping]);
  const isShown = list !== null && (found.length > 0 || empty !== undefined);
  const takesFirst = (first: T) =>
    typeof autoHighlight === 'function' ? autoHighlight(first, text) : autoHighlight;
  // Enter in a filled field that was only passed through keeps its text.
  const isSearching = list?.isTyping || !text;
  const wanted = list?.active ?? (isSearching && found.length > 0 && takesFirst(found[0]!) ? 0 : -1);
  const active = wanted < found.length ? wanted : -1;

  const close = () => setList(null);
  function show(isTyping: boolean) {
    const { disabled, readOnly } = input.current!;
    if (!disabled && !readOnly) setList({ isTyping });
  }
  function open() {
    input.current?.focus();
    show(false);
  }
  useImperativeHandle(comboRef ?? null, () => ({ open, close }));
  useImperativeHandle(inputRef ?? null, () => input.current!, []);

  function pick(item: T) {
    close();
    void runAction(() => onPick(item));
  }

  /** The field keeps the focus, but an unfinished syllable is ended: it would overwrite the choice. */
  function onListPress(event: MouseEvent) {
    event.preventDefault();
    if (!input.current?.dataset.composing) return;
    isRefocusing.current = true;
    input.current.blur();
    input.current.focus();
    isRefocusing.current = false;
  }

  function navigate(event: TargetedKeyboardEvent<HTMLInputElement>) {
    const { key } = event;
    if (isComposing(event)) return;
    if (!isShown && key === 'ArrowDown') show(false);
    else if (isShown && key === 'Escape') close();
    else if (isShown && key === 'Enter' && active >= 0) pick(found[active]!);
    else if (list && found.length > 0 && (key === 'ArrowDown' || key === 'ArrowUp')) {
      const next = key === 'ArrowDown' ? active + 1 : Math.max(active, 0) - 1 + found.length;
      setList({ ...list, active: next % found.length });
    } else {
      if (key === 'Enter') close();
      onKeyDown?.(event);
      return;
    }
    event.preventDefault();
  }

  return (
    <div ref={wrapper} class={cx('combo', chevron && 'erp-smart-combo-wrap')}>
      <TextInput
        {...field}
        inputRef={input}
        role="combobox"
        aria-expanded={isShown}
        aria-controls={isShown ? optionsId : undefined}
        aria-activedescendant={active >= 0 ? `${optionsId}-${active}` : undefined}
        onChange={(typed) => {
          onChange?.(typed);
          // The end of a syllable repeats the text, and must not move the highlight.
          if (typed !== text) show(true);
        }}
        onClick={() => void (list || show(false))}
        onFocus={(event) => {
          if (isRefocusing.current) return;
          if (!event.currentTarget.closest('[data-opening]')) show(false);
          onFocus?.(event);
        }}
        onBlur={(event) => {
          if (isRefocusing.current) return;
          close();
          onBlur?.(event);
        }}
        onKeyDown={navigate}
      />
      {chevron && (
        <button
          id={chevron === true ? undefined : chevron}
          class="erp-combo-chevron-btn"
          title={chevronTitle ?? '클릭하여 등록 목록 열기'}
          tabIndex={-1}
          disabled={field.disabled}
          onMouseDown={(event) => event.preventDefault()}
          onClick={isShown ? close : open}
        >
          <EmojiIcon emoji="▾" />
        </button>
      )}
      {isShown && (
        <Popover
          anchor={wrapper.current!}
          onClose={close}
          id={listId}
          class="combo-list"
          onMouseDown={onListPress}
        >
          {header && <header>{quietEmoji(header(found, text))}</header>}
          {found.length === 0 && <div class="empty-state">{empty}</div>}
          <List
            key={text}
            id={optionsId}
            draw={(item) => renderItem(item, close)}
            {...{ found, active, pick, groupOf, isSelected }}
          />
        </Popover>
      )}
    </div>
  );
}

interface ComboRowProps {
  title: ComponentChildren;
  note?: ComponentChildren;
  /** At the right: a price, a badge. */
  aside?: ComponentChildren;
}

/** The usual content of a row. */
export const ComboRow = ({ title, note, aside }: ComboRowProps) => (
  <div class="combo-row">
    <div>
      <strong>{quietEmoji(title)}</strong>
      {note && <small>{note}</small>}
    </div>
    {aside && <span>{aside}</span>}
  </div>
);
