import './image-strip.css';
import type { ComponentChildren } from 'preact';
import { moveByArrow } from '../ui';

interface ImageStripProps {
  images: readonly string[];
  onOpen(index: number): void;
  /** Runs for the copy button and for a right click on the thumbnail. */
  onCopy(index: number): void;
  onSave?(index: number): void;
  onRemove?(index: number): void;
  /** Further buttons of a thumbnail, before copy and save. They take `tabIndex={-1}`. */
  actions?(index: number): ComponentChildren;
  /** The thumbnails' tooltip. */
  title?: string;
  copyTitle?: string;
}

/**
 * A wrapping row of thumbnails. Its clicks don't reach the card or row that it lies in. For Tab it is one stop, from which
 * the arrow keys lead to each picture and its buttons.
 */
export function ImageStrip(props: ImageStripProps) {
  const { images, onOpen, onCopy, onSave, onRemove, actions } = props;
  const { title = '클릭: 크게 보기 / 우클릭: 이미지 복사', copyTitle = '이미지 복사' } = props;
  if (!images.length) return null;
  return (
    <ul class="image-strip" onClick={(click) => click.stopPropagation()} onKeyDown={moveByArrow}>
      {images.map((source, index) => (
        <li
          key={index}
          onContextMenu={(click) => {
            click.preventDefault();
            click.stopPropagation();
            onCopy(index);
          }}
        >
          <button
            class="image-strip-open"
            tabIndex={index ? -1 : 0}
            title={title}
            onClick={() => onOpen(index)}
          >
            <img src={source} alt={`첨부 ${index + 1}`} loading="lazy" decoding="async" draggable={false} />
          </button>
          {onRemove && (
            <button class="image-strip-remove" tabIndex={-1} title="삭제" onClick={() => onRemove(index)}>
              ✕
            </button>
          )}
          <div class="image-strip-actions">
            {actions?.(index)}
            <button tabIndex={-1} title={copyTitle} onClick={() => onCopy(index)}>
              복사
            </button>
            {onSave && (
              <button tabIndex={-1} title="파일 저장" onClick={() => onSave(index)}>
                저장
              </button>
            )}
          </div>
        </li>
      ))}
    </ul>
  );
}
