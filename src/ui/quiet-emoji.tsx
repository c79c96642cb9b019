import { type ComponentChildren, Fragment, isValidElement } from 'preact';
import { withoutShortcuts } from '../core/device/touch';
import { cx } from './classes';
import icons from './icons.json';

/** One emoji, however many code points it has, or another sign that has an icon. */
const LEADING_EMOJI =
  /^[✕▲▼⤢⤡☆☐↺↻⇄]|^\p{Extended_Pictographic}(?:\uFE0F|\p{Emoji_Modifier}|\u200D\p{Extended_Pictographic})*/u;
const SECOND_EMOJI = /^ (\p{Extended_Pictographic}\uFE0F?)(?= )/u;
/** Signs that are an icon only when they stand alone. */
const ARROW = /^[◀▶▲▼]/u;
/** Emoji whose colour has a meaning keep it. */
const MEANS_ITS_COLOUR = /^[🔴🟠🟡🟢🔵🟣🟤⚫⚪🟥🟧🟨🟩🟦🟪🟫⬛⬜⭐]/u;
const ICONS: Record<string, string | undefined> = icons;
const plainOf = (emoji: string) => emoji.replace('\uFE0F', '');
const WARNINGS: Record<string, string | undefined> = { '🚨': 'tone-danger', '⚠': 'tone-warn' };

/** Not `hidden`, which would take it from the label's name. */
const UNSEEN = { display: 'inline-block', width: '1px', height: '1px', fontSize: 0, lineHeight: 0 };

/**
 * An emoji as a line icon in the colour of the text, or in grey when there is no icon for it. It also stays a
 * text, for whoever copies or reads the label.
 */
export function EmojiIcon({ emoji }: { emoji: string }) {
  const plain = plainOf(emoji);
  const path = ICONS[plain];
  if (!path) return <span class="grey-emoji">{emoji}</span>;
  return (
    <>
      {/* Its look is in its attributes, because some windows that show it have a style sheet of their own. */}
      <svg
        aria-hidden="true"
        class={WARNINGS[plain]}
        viewBox="0 0 24 24"
        width="1.2em"
        height="1.2em"
        fill="none"
        stroke="currentColor"
        stroke-width="2"
        stroke-linecap="round"
        stroke-linejoin="round"
        style={{ verticalAlign: '-0.22em' }}
      >
        <path d={path} />
      </svg>
      <span style={UNSEEN}>{emoji}</span>
    </>
  );
}

/** For a text in the middle of markup; `quietEmoji` does the same for a whole label. */
export const Icon = ({ emoji }: { emoji: string }) => (
  <span class="emoji">
    <EmojiIcon emoji={emoji} />
  </span>
);

/** For labels that can't hold an icon. */
export const withoutEmoji = (label: string) => label.replace(LEADING_EMOJI, '').trimStart();

/**
 * The children of a button, label or heading, with the emoji at their beginning drawn as an icon: colour is for
 * the firm's jobs, for what is owed, and for a screen's main action.
 */
export function quietEmoji(label: ComponentChildren): ComponentChildren {
  if (isValidElement(label) && label.type === Fragment)
    return quietEmoji((label.props as { children?: ComponentChildren }).children);
  const shown = (child: ComponentChildren) => (typeof child === 'string' ? withoutShortcuts(child) : child);
  const children = Array.isArray(label) ? (label as ComponentChildren[]).map(shown) : shown(label);
  const [first, ...rest] = Array.isArray(children) ? (children as ComponentChildren[]) : [children];
  const emoji = typeof first === 'string' ? LEADING_EMOJI.exec(first)?.[0] : undefined;
  if (!emoji || MEANS_ITS_COLOUR.test(emoji)) return children;
  const text = (first as string).slice(emoji.length);
  const isClose = /^\S/.test(text);
  const isAlone = !text && rest.length === 0;
  if (isClose ? !ICONS[plainOf(emoji)] : text && ARROW.test(emoji)) return children;
  // One icon is enough.
  const second = SECOND_EMOJI.exec(text)?.[1];
  const isHidden = second && !MEANS_ITS_COLOUR.test(second);
  return [
    <span class={cx('emoji', isAlone && 'emoji-alone', isClose && 'emoji-close')}>
      <EmojiIcon emoji={emoji} />
    </span>,
    isHidden && <span style={UNSEEN}>{` ${second}`}</span>,
    isHidden ? text.slice(second.length + 1) : text,
    ...rest,
  ];
}
