/** The ways in which pictures get into a screen besides its file buttons: paste, drop and the clipboard. */
import { useContext, useLayoutEffect, useState } from 'preact/hooks';
import { loadImage } from '../../core/device/images';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import { compressImageToDataUrl, encodeSharp } from '../../core/values/compress';
import { useLatest } from '../hooks';
import { ModalId } from '../modal/modal-id';
import { openModals } from '../modal/modal-stack';
import { readClipboardImage } from './clipboard';

const isPicture = ({ type }: File) => type.startsWith('image/');
export const picturesIn = (transfer: DataTransfer | null): File[] =>
  [...(transfer?.files ?? [])].filter(isPicture);

async function readPicture(source: Blob | string, maxDim: number, quality?: number) {
  try {
    if (quality) return await encodeSharp(source, maxDim, quality);
    const picture = await compressImageToDataUrl(source, maxDim);
    // What can't be decoded comes back from the compression unchanged, and would show as a broken image.
    await loadImage(picture);
    return picture;
  } catch {
    return undefined;
  }
}

/**
 * The pictures as data URLs, small enough to store, in their order. What can't be read is left out, and the user
 * is told. Up to 650 pixels they get the size of a logo. With a `quality` they are JPEGs as large as that takes,
 * for pictures that are printed and not stored.
 */
export async function readPictures(
  sources: readonly (Blob | string)[],
  maxDim = 1200,
  quality?: number,
): Promise<string[]> {
  const pictures: string[] = [];
  // One after the other: a phone's memory doesn't hold ten decoded photos.
  for (const source of sources) pictures.push((await readPicture(source, maxDim, quality)) ?? '');
  const unread = pictures.filter((picture) => !picture).length;
  if (unread) {
    showToast(`사진 ${unread}장을 읽지 못했습니다. PNG나 JPG 파일인지 확인해 주세요.`, 'warn');
  }
  return pictures.filter(Boolean);
}

/** The picture on the clipboard, for a paste button. The host also knows pictures that were copied as files. */
export async function readClipboardPicture(): Promise<Blob | string | undefined> {
  const reply = await hostBridge()
    ?.readClipboardFiles?.()
    .catch(() => undefined);
  const copied = reply?.ok
    ? reply.imageDataUrl || reply.files.find(({ dataUrl }) => dataUrl.startsWith('data:image/'))?.dataUrl
    : undefined;
  return copied || readClipboardImage();
}

/** Text that is pasted into a field belongs there, even if a spreadsheet has added a picture of it. */
const isTextForField = ({ clipboardData, target }: ClipboardEvent) =>
  Boolean(clipboardData?.getData('text')) &&
  // Not the page's focused element: the field may be in a pop-out's document.
  Boolean((target as Element).closest?.('input, textarea, [contenteditable]'));

/** Handles every paste while the component's modal is in front. Returns false where there is no modal. */
export function usePasteInModal(onPaste: (event: ClipboardEvent) => void): boolean {
  const modal = useContext(ModalId);
  const latest = useLatest(onPaste);
  useLayoutEffect(() => {
    if (!modal) return undefined;
    const pasteIntoModal = (event: ClipboardEvent) => {
      const isInPanel = document.activeElement?.closest('.floating-panel');
      if (openModals.get().at(-1) === modal && !isInPanel) latest.current(event);
    };
    document.addEventListener('paste', pasteIntoModal);
    return () => document.removeEventListener('paste', pasteIntoModal);
  }, [modal]);
  return Boolean(modal);
}

/** Takes files that are dropped on the element with `dropProps`. Those that `filesIn` leaves out go further up. */
export function useFileDrop(
  take: (files: File[]) => unknown,
  filesIn: (transfer: DataTransfer | null) => File[] = (transfer) => [...(transfer?.files ?? [])],
) {
  const [isOver, setOver] = useState(false);
  return {
    /** Files are dragged over the element. */
    isOver,
    dropProps: {
      onDragOver(event: DragEvent) {
        if (!event.dataTransfer?.types.includes('Files')) return;
        event.preventDefault();
        setOver(true);
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!(currentTarget as Element).contains(relatedTarget as Node | null)) setOver(false);
      },
      onDrop(event: DragEvent) {
        setOver(false);
        const files = filesIn(event.dataTransfer);
        if (!files.length) return;
        event.preventDefault();
        event.stopPropagation();
        take(files);
      },
    },
  };
}

/** Where there is room for one. */
export function tellOfOthers(count: number): void {
  if (count > 1) showToast(`사진은 한 장만 첨부됩니다. 나머지 ${count - 1}장은 첨부하지 않았습니다.`, 'warn');
}
export function firstPicture(pictures: readonly File[]): File | undefined {
  tellOfOthers(pictures.length);
  return pictures[0];
}

/** Files without any picture among them are refused by whoever reads them as one. */
function picturesAmong(files: File[]): File[] {
  const pictures = files.filter(isPicture);
  const others = files.length - pictures.length;
  if (!pictures.length || !others) return files;
  showToast(`사진이 아닌 파일 ${others}개는 첨부하지 않았습니다.`, 'warn');
  return pictures;
}

/**
 * Takes pictures that are dropped on the element with `areaProps`, and those that are pasted: anywhere while
 * the component's modal is in front, or into that element where there is no modal.
 */
export function usePictureIntake(take: (pictures: File[], from: 'paste' | 'drop') => unknown) {
  const { isOver, dropProps } = useFileDrop((files) => take(picturesAmong(files), 'drop'));

  function onPaste(event: ClipboardEvent) {
    const files = [...(event.clipboardData?.files ?? [])];
    if (!files.length || event.defaultPrevented || isTextForField(event)) return;
    event.preventDefault();
    take(picturesAmong(files), 'paste');
  }

  const isInModal = usePasteInModal(onPaste);
  return { isOver, areaProps: { onPaste: isInModal ? undefined : onPaste, ...dropProps } };
}
