/** The one viewer of all printable documents: a window floating over the page, a full screen on a phone. */
import { holds } from '../../core/user/desk';
import './viewer.css';
import { type ComponentChildren, render } from 'preact';
import { useLayoutEffect } from 'preact/hooks';
import { command } from '../../core/command';
import { observable, pageValues } from '../../core/observable';
import { slot } from '../../core/slot';
import { clamp } from '../../core/values/numbers';
import { SmallButton } from '../button';
import { isComposing } from '../forms/keys';
import { useObservable, windowResized } from '../hooks';
import { Modal, ModalHeader } from '../modal/modal';
import { closeModal, showModal, VIEWER_ID } from '../modal/modal-stack';
import { growHostWindow } from '../modal/modal-window';
import { installMobileAccidentalTapShield, onDoubleTap } from '../modal/tap-shield';
import { Icon } from '../quiet-emoji';
import controlsCss from './controls.css?inline';
import { fitDocument, type ZoomMode } from './fit';

/** What the viewer's buttons call. A button is there once its feature has filled the slot. */
export const viewerActions = {
  sharePdf: slot<() => unknown>('shareCurrentInAppViewerPdf'),
  shareImage: slot<() => unknown>('shareCurrentInAppViewerImage'),
  downloadPdf: slot<() => unknown>('downloadCurrentInAppViewerPdf'),
  editSupplier: slot<() => unknown>('openQuoteSupplierModal'),
};

export interface ShownDocument {
  html: string;
  /** The file name for saving and sharing, without an extension. */
  title?: string;
  /** The document has no script; this is where the page takes hold of it. May return a clean-up. */
  onLoad?: (doc: Document) => (() => void) | void;
  /** Asked before the document leaves the viewer as it stands there: on paper, as a file or as a picture. */
  mayGoOut?: (doc: Document) => Promise<boolean>;
  /** Its controls stand in a `viewer-sidebar`, whose actions replace the header's in a wide viewer. */
  hasSidebar?: boolean;
  /** It is closed when the finance right ends or another workspace is entered. */
  showsMoney?: boolean;
  /** Opens the print dialog as soon as it has loaded. */
  print?: boolean;
}

/** What the viewer shows now. */
export const shownDocument = observable<ShownDocument | null>(null);
/** The document last built for the viewer or for sharing, as it was built. It outlives the viewer. */
export const lastDocument = observable({ html: '', title: '' });
holds([lastDocument.keep]);

pageValues(lastDocument, { _currentInAppViewerHtml: 'html', _currentInAppViewerTitle: 'title' });

const zoom = observable({ scale: 1, widthScale: 0.48 });
let loaded: { frame: HTMLIFrameElement; cleanUp?: (() => void) | void } | undefined;
let isPrintWaiting = false;
/** The frame's key: showing the same text again must still drop the user's edits and run `onLoad`. */
let showings = 0;

/** The shown document with the user's edits and switches; undefined until it has loaded. */
export const liveDocument = () => loaded?.frame.contentDocument ?? undefined;

const applyInAppA4ViewerZoom = command('applyInAppA4ViewerZoom', (mode: ZoomMode = 'auto') => {
  const fit = loaded && fitDocument(loaded.frame, mode);
  if (fit) zoom.set(fit);
});

const stepInAppA4ViewerZoom = command('stepInAppA4ViewerZoom', (step: number) =>
  applyInAppA4ViewerZoom(clamp(Math.round((zoom.get().scale + step) * 100) / 100, 0.26, 1.3)),
);

function toggleCloseUp() {
  const { scale, widthScale } = zoom.get();
  applyInAppA4ViewerZoom(
    scale < widthScale + 0.12 ? Math.min(1, Math.round(widthScale * 175) / 100) : 'fit-width',
  );
}

const focusDocument = () => loaded?.frame.contentWindow?.focus();

/** Every way out of the viewer asks this first. */
export async function mayShownDocumentGoOut(): Promise<boolean> {
  const doc = liveDocument();
  return !doc || ((await shownDocument.get()?.mayGoOut?.(doc)) ?? true);
}

export async function printShownDocument(): Promise<void> {
  isPrintWaiting = !loaded && shownDocument.get() !== null;
  if (!(await mayShownDocumentGoOut())) return;
  focusDocument();
  loaded?.frame.contentWindow?.print();
}

export const closeInAppPrintableViewer = command('closeInAppPrintableViewer', () => closeModal(VIEWER_ID));

function replaceDocument(next: ShownDocument | null) {
  loaded?.cleanUp?.();
  loaded = undefined;
  isPrintWaiting = Boolean(next?.print);
  showings++;
  shownDocument.set(next);
}

function takeLoadedDocument(frame: HTMLIFrameElement) {
  const doc = frame.contentDocument;
  if (doc?.URL !== 'about:srcdoc') return;
  loaded = { frame };
  loaded.cleanUp = shownDocument.get()?.onLoad?.(doc);
  installMobileAccidentalTapShield(doc, frame.contentWindow);
  onDoubleTap(
    doc.body,
    'button, select, input, textarea, a, .viewer-topbar, .tax-quick-bar, .print-bar',
    toggleCloseUp,
  );
  // A document has no script of its own, but may have a button that prints it.
  doc.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-print]')) void printShownDocument();
  });
  doc.addEventListener('keydown', (event) => {
    if (event.key === 'Escape' && !isComposing(event)) closeInAppPrintableViewer();
  });
  applyInAppA4ViewerZoom();
  // Not from a dialog or a modal that was opened over the viewer in the meantime.
  if (frame.parentElement?.contains(document.activeElement) || document.activeElement === document.body)
    focusDocument();
  if (isPrintWaiting) void printShownDocument();
}

const BAR_COLOURS = '--bg-solid --border-glass --border-strong --text-main --text-sub --primary --on-primary';

/** The sheet is white paper in every theme; the bars beside it belong to the window. */
function takeTheme(bars: HTMLElement): void {
  const page = getComputedStyle(document.documentElement);
  for (const name of BAR_COLOURS.split(' ')) bars.style.setProperty(name, page.getPropertyValue(name));
  bars.style.colorScheme = page.colorScheme;
}

/** Draws a document's tool bars above its sheets, as live components. Return its result from `onLoad`. */
export function renderDocumentControls(doc: Document, bars: ComponentChildren): () => void {
  const container = doc.createElement('div');
  container.className = 'document-controls no-print';
  takeTheme(container);
  doc.body.prepend(container);
  render(
    <>
      <style>{controlsCss}</style>
      {bars}
    </>,
    container,
  );
  return () => render(null, container);
}

const VIEWPORT =
  '<meta name="viewport" content="width=device-width, initial-scale=1.0, minimum-scale=0.35, maximum-scale=3.0, user-scalable=yes">';

/** Links to web fonts go: the page's content policy, which the frame inherits, would refuse them. */
function forFrame(html: string): string {
  const local = html.replace(/<link\b[^>]*\bhref=["']?https?:[^>]*>/gi, '');
  return /<meta[^>]+name=["']?viewport/i.test(local) ? local : local.replace('<head>', `<head>${VIEWPORT}`);
}

/** A real change of the window's width fits anew; a scroll bar that comes or goes doesn't. */
function refitOnResize() {
  let width = innerWidth;
  let timer: ReturnType<typeof setTimeout>;
  const unfollow = windowResized.on(() => {
    if (Math.abs(innerWidth - width) < 24) return;
    width = innerWidth;
    clearTimeout(timer);
    timer = setTimeout(() => applyInAppA4ViewerZoom(), 220);
  });
  return () => {
    clearTimeout(timer);
    unfollow();
  };
}

const ZoomButton = ({ mode, ...props }: { mode: ZoomMode; title: string; children: string }) => (
  <SmallButton variant="ghost" onClick={() => applyInAppA4ViewerZoom(mode)} {...props} />
);

const Actions = ({ hasSidebar }: { hasSidebar?: boolean }) => (
  <div class={hasSidebar ? 'viewer-actions has-sidebar' : 'viewer-actions'}>
    <div class="viewer-zoom">
      <ZoomButton mode="fit" title="A4 1장 전체를 화면에 딱 맞게 축소">
        🔍 한눈에
      </ZoomButton>
      <ZoomButton mode="fit-width" title="가로 폭에 딱 맞게 확대">
        ↔ 폭맞춤
      </ZoomButton>
      <SmallButton icon="−" title="축소" onClick={() => stepInAppA4ViewerZoom(-0.1)} />
      <span id="inapp-a4-zoom-label">{Math.round(useObservable(zoom).scale * 100)}%</span>
      <SmallButton icon="+" title="확대" onClick={() => stepInAppA4ViewerZoom(0.1)} />
      <ZoomButton mode={1} title="원본 100% 크기">
        원본
      </ZoomButton>
    </div>
    <SmallButton
      title="PC 카톡방에 Ctrl+V로 PDF 파일 즉시 전송 / 모바일 카톡 PDF 바로 공유"
      onClick={() => viewerActions.sharePdf()}
    >
      💬 카톡 PDF공유
    </SmallButton>
    <SmallButton
      title="고화질 이미지로 카톡 바로 공유 / PC 클립보드 복사(Ctrl+V)"
      onClick={() => viewerActions.shareImage()}
    >
      🖼️ 이미지
    </SmallButton>
    <SmallButton class="viewer-download" onClick={() => viewerActions.downloadPdf()}>
      📥 PDF
    </SmallButton>
    <SmallButton variant="primary" onClick={printShownDocument}>
      🖨️ 인쇄
    </SmallButton>
    <SmallButton onClick={() => viewerActions.editSupplier()}>🏢 공급자</SmallButton>
  </div>
);

function Viewer() {
  const shown = useObservable(shownDocument);
  useLayoutEffect(refitOnResize, []);
  return (
    <>
      <ModalHeader>
        <div class="modal-heading">
          <h2 id={`${VIEWER_ID}-title`}>
            <Icon emoji="📄" /> A4 견적서 · 거래명세서 미리보기
          </h2>
          <p>(화면 더블탭 확대/축소 · 상단바 드래그 창 이동)</p>
        </div>
        <Actions hasSidebar={shown?.hasSidebar} />
        <SmallButton variant="ghost" class="viewer-close" onClick={() => closeInAppPrintableViewer()}>
          ✕ 닫기
        </SmallButton>
      </ModalHeader>
      <iframe
        key={showings}
        id="inapp-a4-viewer-iframe"
        title="문서 미리보기"
        srcdoc={shown ? forFrame(shown.html) : undefined}
        onLoad={(event) => takeLoadedDocument(event.currentTarget)}
      />
    </>
  );
}

function openViewer() {
  if (!document.getElementById(VIEWER_ID)) {
    render(
      <Modal id={VIEWER_ID} class="a4-viewer" closesUnasked onClose={() => replaceDocument(null)}>
        <Viewer />
      </Modal>,
      document.body.appendChild(document.createElement('div')),
    );
  }
  showModal(VIEWER_ID);
  growHostWindow(1020, 860);
}

/** Opens the viewer with this document, in place of the one that it shows. */
export function showDocument(shown: ShownDocument) {
  if (shown.title !== undefined) lastDocument.set({ html: shown.html, title: shown.title });
  openViewer();
  replaceDocument({ ...shown });
}

/** The viewer in the shape of a print window, for a script that writes its page as into a pop-up. */
command('openInAppPrintWindow', () => {
  let html = '';
  openViewer();
  return {
    document: {
      open() {
        html = '';
      },
      write(chunk?: string) {
        html += chunk ?? '';
      },
      close() {
        // Its own title names the file that it is saved as, not that of the document shown before.
        const { title } = new DOMParser().parseFromString(html, 'text/html');
        replaceDocument({ html, title, showsMoney: true });
      },
    },
    focus: focusDocument,
    print: printShownDocument,
    close: () => closeInAppPrintableViewer(),
  };
});
