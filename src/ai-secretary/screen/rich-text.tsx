/*
 * Draws rich text: strings stay plain text, and spans become a `b` or `span` element with the
 * class of their tone.
 */
import { cx, toneClass } from '../../ui';
import type { RichText, Span } from '../types';

const spanOf = (part: string | Span, index: number) => {
  if (typeof part === 'string') return part;
  const Tag = part.bold ? 'b' : 'span';
  return (
    <Tag key={index} class={cx(toneClass(part.tone))}>
      {part.text}
    </Tag>
  );
};
export const Rich = ({ text }: { text: RichText }) => (
  <>{typeof text === 'string' ? text : text.map(spanOf)}</>
);
