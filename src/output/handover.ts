/** A finished file that waits for the user: in the desktop's drag card, or in the phone's share sheet. */

import { useLayoutEffect } from 'preact/hooks';
import { command } from '../core/command';
import { holds } from '../core/user/desk';
import { observable } from '../ui';

export interface DragCard {
  filePath: string;
  fileName: string;
  coverMsg: string;
  htmlStr: string;
  isLandscape: boolean;
}

export const dragCard = observable<DragCard | null>(null);

interface DragCardRequest {
  filePath?: string;
  fileName?: string;
  coverMsg?: string;
  html?: string;
  landscape?: boolean;
}

export const showKakaoPdfDragCard = command('showKakaoPdfDragCard', (request: DragCardRequest = {}) => {
  const { filePath, fileName = '문서.pdf', coverMsg = '', html = '', landscape = false } = request;
  if (!filePath) return;
  dragCard.set({ filePath, fileName, coverMsg, htmlStr: html, isLandscape: landscape });
  Object.assign(globalThis, { _lastKakaoPdfCardData: dragCard.get() });
});

export interface ShareSheetRequest {
  blob?: Blob;
  file?: File;
  fileName?: string;
  kind?: 'pdf' | 'image';
  coverMsg?: string;
  /** The document that the file was made from. */
  html?: string;
  landscape?: boolean;
}

export const shareSheet = observable<ShareSheetRequest | null>(null);
holds([dragCard.keep, shareSheet.keep]);

export const showMobileKakaoShareSheet = command(
  'showMobileKakaoShareSheet',
  (request: ShareSheetRequest = {}) => shareSheet.set({ ...request }),
);

export const closeMobileKakaoShareSheet = command('closeMobileKakaoShareSheet', () => shareSheet.set(null));

/** Tells the style sheet what the toasts must make room for. */
export const useRoomBeside = (part: 'card' | 'sheet') =>
  useLayoutEffect(() => {
    const { dataset } = document.body;
    dataset['handover'] = part;
    return () => {
      delete dataset['handover'];
    };
  }, []);
