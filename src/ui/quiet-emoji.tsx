import type { ComponentChildren } from 'preact';

/** One emoji, however many code points it has, that stands as a word of its own. */
const LEADING_EMOJI =
  /^\p{Extended_Pictographic}(?:\uFE0F|\p{Emoji_Modifier}|\u200D\p{Extended_Pictographic})*(?=\s|$)/u;
/** Their colour says something: a state, a theme, a warning. */
const MEANS_ITS_COLOUR = /^(?:[🔴🟠🟡🟢🔵🟣🟤⚫⚪🟥🟧🟨🟩🟦🟪🟫⬛⬜🚨⭐]|\u26A0)/u;

/**
 * The children of a button, label or heading, with the emoji at their beginning drawn small and grey: colour is
 * for the firm's jobs, for what is owed, and for a screen's main action.
 */
export function quietEmoji(children: ComponentChildren): ComponentChildren {
  const [first, ...rest] = Array.isArray(children) ? (children as ComponentChildren[]) : [children];
  const emoji = typeof first === 'string' ? LEADING_EMOJI.exec(first)?.[0] : undefined;
  if (!emoji || MEANS_ITS_COLOUR.test(emoji)) return children;
  const isAlone = first === emoji && rest.length === 0;
  return [
    <span class={isAlone ? 'emoji emoji-alone' : 'emoji'}>{emoji}</span>,
    (first as string).slice(emoji.length),
    ...rest,
  ];
}
