/** The way into the A4 viewer, and the way back out with what the user has edited there. */

import { command } from '../core/command';
import { today } from '../core/values/dates';
import { safeFileName } from '../core/values/file-names';
import { lastDocument, liveDocument, type ShownDocument, showDocument, shownDocument } from '../ui';
import { cleanCopy, serialize } from './isolated-frame';
import { firstCharacters, withoutExtension } from './names';

/** An empty title keeps the previous one. */
export const openInAppPrintableViewer = command(
  'openInAppPrintableViewer',
  (html: string, title: string = '', more: Omit<ShownDocument, 'html' | 'title'> = {}) =>
    showDocument({ html, title: title || lastDocument.get().title, ...more }),
);

/** The document as it stands in the viewer; while the viewer is empty, the one last recorded. */
export function currentDocument(): { html: string; title: string } {
  const live = liveDocument();
  const recorded = lastDocument.get();
  if (!live) return recorded;
  // Another document may have been shared, and so recorded, while this one stayed open.
  return {
    html: serialize(cleanCopy(live)),
    title: shownDocument.get()?.title || recorded.title || live.title,
  };
}

export const extractCurrentViewerCleanHtml = command('extractCurrentViewerCleanHtml', () => {
  const { html, title } = currentDocument();
  return {
    html,
    safeTitle: firstCharacters(withoutExtension(safeFileName(title || `견적서_${today()}`)), 64),
  };
});
