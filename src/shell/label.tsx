import { useMemo } from 'preact/hooks';
import { EmojiIcon } from '../ui';

/**
 * A text that begins with a pictogram, which gets a column of its own and is not read aloud. The frame, which redraws
 * often, has dozens of them.
 */
export const Label = ({ text }: { text: string }) =>
  useMemo(() => {
    const gap = text.indexOf(' ');
    return (
      <>
        <span class="label-icon" aria-hidden="true">
          <EmojiIcon emoji={text.slice(0, gap)} />
        </span>
        <span class="label-text">{text.slice(gap)}</span>
      </>
    );
  }, [text]);
