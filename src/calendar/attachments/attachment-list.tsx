/*
 * Shows the attachments of a quote, for a stored event as well as for the one in the form.
 * Pictures go to a strip of thumbnails and the rest to cards, and both pass their clicks to the
 * shared attachment commands. Files are known by their index in the full list throughout, so the
 * strip's own positions are translated before a command or a callback gets them.
 */
import './attachment-list.css';
import { isImageAttachment } from '../../books/attachment';
import type { QuoteAttachment } from '../../core/types';
import { formatAmount } from '../../core/values/money';
import { getFileIconBadge } from '../../images/file-badge';
import { ImageStrip } from '../../images/image-strip';
import { Icon, SmallButton } from '../../ui';
import { copyQuoteAttachmentAt, openQuoteAttachmentAt, saveQuoteAttachmentAt } from './actions';

interface Props {
  /**
   * Pictures and other files mixed; the order matters, as the callbacks and commands refer to it
   * by index.
   */
  files: readonly QuoteAttachment[];
  /** The stored event that they belong to; none for the event that is being edited. */
  eventId?: string;
  /**
   * The index counts in files, not among the thumbnails. Without this callback there is no remove
   * button.
   */
  onRemove?(index: number): void;
  onScan?(index: number): void;
}

function FileCard({ files, eventId, onRemove, index }: Props & { index: number }) {
  const { name, ext, size } = files[index]!;
  // A file without a name gets its badge by its extension.
  const badge = getFileIconBadge(name || ext);
  const shownName = name || '견적서_파일';
  // The click goes along so that the command can keep it from the element around the card.
  const open = (click: Event) => openQuoteAttachmentAt(index, eventId, click);
  // The size is in bytes and shown as at least 1KB, so 300 bytes don't read as 0KB. An unknown
  // size leaves only the label.
  return (
    <div class="file-card" style={{ '--badge': badge.color }}>
      <span class="file-icon" style={{ background: badge.bg }}>
        {badge.icon}
      </span>
      <button
        class="file-name"
        title={eventId ? '클릭하여 파일 바로 열기' : `클릭하여 파일 열기: ${shownName}`}
        onClick={open}
      >
        <b class="truncate">{shownName}</b>
        <span class="hint">
          {size ? `${badge.label} · ${formatAmount(Math.max(1, size / 1024))}KB` : badge.label}
        </span>
      </button>
      <SmallButton onClick={open}>📂 열기</SmallButton>
      <SmallButton onClick={(click) => saveQuoteAttachmentAt(index, eventId, click)}>💾 저장</SmallButton>
      {onRemove && <SmallButton icon="✕" title="첨부 삭제" onClick={() => onRemove(index)} />}
    </div>
  );
}

/** A quote's pictures as thumbnails, and its other files as cards. */
export function AttachmentList(props: Props) {
  const { files, eventId, onRemove, onScan } = props;
  // Maps a thumbnail's position to its file: for a PDF followed by two pictures this is [1, 2], so
  // the first thumbnail opens file 1.
  const pictures = files.flatMap((file, index) => (isImageAttachment(file) ? [index] : []));
  return (
    <div class="attachment-list">
      <ImageStrip
        images={pictures.map((index) => files[index]!.dataUrl!)}
        title={
          eventId ? '클릭: 견적 이미지 크게 보기 / 우클릭: 이미지 복사' : '클릭하여 견적 이미지 크게 보기'
        }
        onOpen={(at) => openQuoteAttachmentAt(pictures[at]!, eventId)}
        onCopy={(at) => copyQuoteAttachmentAt(pictures[at]!, eventId)}
        onSave={(at) => saveQuoteAttachmentAt(pictures[at]!, eventId)}
        onRemove={onRemove && ((at) => onRemove(pictures[at]!))}
        actions={(at) =>
          onScan && (
            <button tabIndex={-1} title="이 이미지 OCR 자동인식" onClick={() => onScan(pictures[at]!)}>
              <Icon emoji="🤖" />
            </button>
          )
        }
      />
      {files.map(
        (file, index) => !isImageAttachment(file) && <FileCard key={file.id} {...props} index={index} />,
      )}
    </div>
  );
}
