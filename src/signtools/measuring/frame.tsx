/** The editor's frame. The page's own script draws into it: the content policy allows no other. */
import { render } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { command } from '../../core/command';
import { frameChanged } from '../../shell/frame/use-frame';
import { isComposing, usePictureIntake } from '../../ui';
import { type MesuroBridge, type MesuroSummary, mesuroBridge } from './bridge';
import { Editor } from './editor/editor';
import { isForDialog } from './editor/keys';
import { pastePhoto } from './model/photo';
import { workChanged } from './model/workspace';

const FRAME_ID = 'mesuro-iframe';

/** Its address for style sheets is the page's. */
const MESURO_EMBED_HTML = `<!doctype html><html lang="ko"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=1, user-scalable=no">
<title>MESURO · 간판 사진 원근·비례 정밀 실측 스튜디오</title>
<link rel="stylesheet" href="styles.css"></head><body></body></html>`;

type FrameWindow = Window & { mesuroBridge?: MesuroBridge };

const frameWindow = () =>
  (document.getElementById(FRAME_ID) as HTMLIFrameElement | null)?.contentWindow as FrameWindow | undefined;

/** What the editor says to the page: a message that comes from its frame. */
export interface SyncMessage {
  type: 'MESURO_SYNC';
  summary: MesuroSummary;
}

/** The editor's code belongs to the page, so `postMessage` would name the page as the sender. */
function postSummary(source: Window): void {
  const data: SyncMessage = { type: 'MESURO_SYNC', summary: mesuroBridge.getSummary() };
  window.dispatchEvent(new MessageEvent('message', { data, source, origin: location.origin }));
}

export const isFromEditor = ({ source }: MessageEvent) => source !== null && source === frameWindow();

/** The frame looks like the page, also when the theme changes. */
function followTheme({ documentElement: root, head, body }: Document): () => void {
  // The page's fonts, whose rules stand in its HTML.
  head.append(document.head.querySelector('style')!.cloneNode(true));
  const copy = () => {
    root.dataset['theme'] = document.documentElement.dataset['theme'];
    root.style.fontSize = document.documentElement.style.fontSize;
    body.classList.toggle('is-desktop-pc', document.body.classList.contains('is-desktop-pc'));
  };
  copy();
  return frameChanged.on(copy);
}

/** Escape that ends nothing in the editor closes its window, which is the page's. */
function passEscapeOn(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event) || isForDialog(event)) return;
  const key = { key: 'Escape', bubbles: true, cancelable: true };
  document.getElementById(FRAME_ID)?.dispatchEvent(new KeyboardEvent('keydown', key));
}

function startEditor(frame: HTMLIFrameElement): () => void {
  const view = frame.contentWindow as FrameWindow;
  const { body } = view.document;
  const stopFollowing = followTheme(view.document);
  const stopPosting = workChanged.on(() => postSummary(view));
  render(<Editor view={view} />, body);
  view.addEventListener('keydown', passEscapeOn);
  view.mesuroBridge = mesuroBridge;
  // A photo may have been loaded while the frame was starting.
  postSummary(view);
  // Keys and pasted photos reach the editor at once, unless another window lies in front or somebody types above it.
  const focused = document.activeElement;
  if (frame.closest('.modal-box')?.contains(focused) && !focused?.matches(':read-write')) view.focus();
  return () => {
    stopFollowing();
    stopPosting();
    render(null, body);
  };
}

/** The work outlives the frame: it belongs to the page. */
export function EditorFrame() {
  const stop = useRef<() => void>(undefined);
  useLayoutEffect(() => () => stop.current?.(), []);
  // What is pasted while the focus is beside the frame.
  usePictureIntake(([picture]) => pastePhoto(picture!));
  return (
    <iframe
      id={FRAME_ID}
      class="grow"
      title="간판 사진 사이즈 실측 스튜디오"
      srcdoc={MESURO_EMBED_HTML}
      onLoad={({ currentTarget }) => {
        stop.current?.();
        stop.current = startEditor(currentTarget);
      }}
    />
  );
}

/** The editor belongs to the page, so it answers also while its window is closed. */
export const getMesuroBridge = command('getMesuroBridge', () => mesuroBridge);
