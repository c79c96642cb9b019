/*
 * Draws the pictures that a memo holds, one image element for each source, and passes clicks on to
 * the lightbox and the clipboard.
 */
import { getEventImages } from '../../core/device/images';
import type { Memo } from '../../core/types';
import { copyImageDataToClipboard } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';

interface PictureProps {
  source: string;
  /** What the viewer calls it. */
  title: string;
  class?: string;
  hint?: string;
}

/** A picture that a click shows large and a right click copies. */
export const Picture = ({
  source,
  title,
  class: name,
  hint = '클릭: 크게 보기 · 우클릭: 이미지 복사',
}: PictureProps) => (
  <img
    class={name}
    src={source}
    alt={title}
    title={hint}
    loading="lazy"
    draggable={false}
    onClick={(event) => {
      // Otherwise whatever encloses the picture would take the click as its own too.
      event.stopPropagation();
      openImageLightbox(source, title);
    }}
    onContextMenu={(event) => {
      // Keeps the browser's own menu from opening.
      event.preventDefault();
      void copyImageDataToClipboard(source, event);
    }}
  />
);

/**
 * The other props go to each picture alike, so those of one memo share a title.
 */
export const Pictures = ({ memo, ...props }: { memo: Memo } & Omit<PictureProps, 'source'>) => (
  <>
    {getEventImages(memo).map((source) => (
      <Picture key={source} source={source} {...props} />
    ))}
  </>
);
