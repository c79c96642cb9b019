/*
 * Draws menus of actions, opened from a button or at the point of a right click. Both share one
 * list inside a popover, which handles focus and keys and reports a choice, while its owner closes
 * it and runs the action. The button stays busy until the chosen action ends and takes no second
 * one meanwhile. The context menu has no busy state and leaves its closing to the caller.
 */
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { Button, type ButtonProps, runAction, useAction } from './button';
import { cx } from './classes';
import { Popover } from './popover';
import { EmojiIcon, quietEmoji } from './quiet-emoji';

export interface MenuItem {
  id?: string;
  label: ComponentChildren;
  title?: string;
  danger?: boolean;
  disabled?: boolean;
  /** For a step that may be repeated. */
  keepsOpen?: boolean;
  onClick: () => unknown;
}

/** A text is a heading, `'-'` a separator; `false` leaves an item out. */
type MenuEntry = MenuItem | string | false | null | undefined;

interface ActionMenuProps extends Omit<ButtonProps, 'onClick' | 'children'> {
  label?: ComponentChildren;
  items: readonly MenuEntry[];
}

interface MenuProps {
  items: readonly MenuEntry[];
  onChoose: (item: MenuItem) => void;
  /**
   * Called for Escape and Tab, so that the owner can decide where the focus goes.
   */
  onLeave: () => void;
}

function Menu({ items, onChoose, onLeave }: MenuProps) {
  const ref = useRef<HTMLDivElement>(null);
  // The menu itself takes the focus, not its first item, so that arrow keys arrive here while no
  // item is chosen yet.
  useLayoutEffect(() => ref.current?.focus({ preventScroll: true }), []);

  function navigate(event: KeyboardEvent) {
    if (event.key === 'Escape' || event.key === 'Tab') {
      event.preventDefault();
      onLeave();
    } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      // Collected afresh at each key press, so disabled items, headings and separators are passed
      // over.
      const buttons = [...ref.current!.querySelectorAll<HTMLElement>('button:enabled')];
      const index = buttons.indexOf(ref.current!.ownerDocument.activeElement as HTMLElement);
      // The index is -1 while the menu itself has the focus, so Down gives 0, the first item. With
      // three items, Down on the last gives 3 % 3 = 0. Up from the first item or from none gives
      // -1, which at() counts from the end. Without an enabled item nothing is found and the focus
      // stays.
      buttons.at(event.key === 'ArrowDown' ? (index + 1) % buttons.length : Math.max(index, 0) - 1)?.focus();
    }
  }

  return (
    <div ref={ref} class="menu" role="menu" tabIndex={-1} onKeyDown={navigate}>
      {items.map((item, index) => {
        if (!item) return null;
        // Must come before the general test for a string, or the separator would become a heading.
        if (item === '-') return <hr key={index} />;
        if (typeof item === 'string') return <h4 key={index}>{item}</h4>;
        return (
          <button
            key={index}
            role="menuitem"
            id={item.id}
            title={item.title}
            class={cx(item.danger && 'tone-danger')}
            disabled={item.disabled}
            onClick={() => onChoose(item)}
          >
            {quietEmoji(item.label)}
          </button>
        );
      })}
    </div>
  );
}

/** The rarer actions of a screen or a row behind one button. It is busy while the chosen one runs. */
export function ActionMenu({ label, icon = '⋯', items, ...button }: ActionMenuProps) {
  // The pressed button while the menu is open, null while it is closed: one state for both
  // openness and position.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // Apart from the guard inside Button, whose press only sets the anchor: this one follows the
  // chosen action, and its busyProps also keep the menu from opening meanwhile.
  const { busyProps, start } = useAction();

  function leave() {
    // Before the menu is removed, or the focus would be lost along with the item that holds it.
    anchor?.focus();
    setAnchor(null);
  }

  function choose(item: MenuItem) {
    // Leaving focuses the button, so it comes before the action, which may move the focus
    // elsewhere.
    if (!item.keepsOpen) leave();
    start(item.onClick);
  }

  // Headings and separators alone make no menu, so not even the button is drawn. The hooks stand
  // above this return because they must run on every render.
  if (!items.some((item) => item && typeof item === 'object')) return null;
  return (
    <>
      <Button
        icon={label ? undefined : icon}
        title={label ? undefined : '더보기'}
        {...button}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        {...busyProps}
        onClick={(event) => setAnchor(anchor || busyProps ? null : event.currentTarget)}
      >
        {quietEmoji(label)} <EmojiIcon emoji="▾" />
      </Button>
      {anchor && (
        <Popover anchor={anchor} onClose={() => setAnchor(null)}>
          <Menu items={items} onChoose={choose} onLeave={leave} />
        </Popover>
      )}
    </>
  );
}

interface ContextMenuProps {
  id?: string;
  /** Where the pointer was, in the page's viewport. */
  at: { x: number; y: number };
  items: readonly MenuEntry[];
  onClose: () => void;
}

/** What a right click offers. Draw it while it is open. */
export function ContextMenu({ id, at, items, onClose }: ContextMenuProps) {
  // Set by the ref once the span is in the page, so the popover appears on the following render.
  // The span only marks the point.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const choose = (item: MenuItem) => {
    // The menu may be gone while the action runs, so the action goes through runAction, which
    // needs no component state.
    onClose();
    void runAction(item.onClick);
  };
  return (
    <span ref={setAnchor} style={{ position: 'fixed', left: `${at.x}px`, top: `${at.y}px` }}>
      {anchor && (
        <Popover id={id} anchor={anchor} onClose={onClose}>
          <Menu items={items} onChoose={choose} onLeave={onClose} />
        </Popover>
      )}
    </span>
  );
}
