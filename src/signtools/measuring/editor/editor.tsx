/** The measuring editor. It fills a frame of its own, so that its keys and pastes reach nothing else. */
import './editor.css';
import { useLayoutEffect, useState } from 'preact/hooks';
import {
  ActionMenu,
  cx,
  FileButton,
  quietEmoji,
  runAction,
  SmallButton,
  useObservable,
  usePhoneLayout,
} from '../../../ui';
import { interaction } from '../model/interaction';
import { onFilePicked, saveCheckpoint } from '../model/photo';
import { rectifyPerspectiveToFront } from '../model/photo-edits';
import { positionText } from '../model/pointer';
import { onProjectFilePicked, saveProjectFile } from '../model/project-file';
import { cancelActiveDraft, finishPolygon, selectTool, startFreeRotate } from '../model/tools';
import { fitView, setZoomActual, stepZoom } from '../model/view';
import {
  hasPhoto,
  notice,
  redoAction,
  type Tool,
  undoAction,
  type Workspace,
  workspace,
} from '../model/workspace';
import { DIALOGS, type DialogName } from './dialogs';
import { Inspector } from './inspector';
import { listenToKeys } from './keys';
import { Stage } from './stage';

type OpenDialog = (name: DialogName) => void;

/**
 * With no photo there is nothing to export, and the window stays shut.
 */
const openExportModal = (open: OpenDialog) => void (hasPhoto() && open('export'));

/**
 * Takes the first file and ignores the rest; it counts on being called with at least one.
 */
const pickPhoto = ([file]: File[]) => onFilePicked(file!);

/** For a menu, which closes before the file is chosen. */
function chooseFile(accept: string, onFile: (file: File) => unknown, capture = ''): void {
  // The input never enters the document and is dropped after use. A cancelled choice fires no
  // change event, so onFile simply isn't called. The value 'environment' asks a phone for its rear
  // camera; desktop browsers generally ignore it and show the usual file chooser.
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, capture });
  // The file arrives long after the click on the menu item has ended, so the callback needs a
  // runAction of its own.
  input.addEventListener('change', () => void runAction(() => input.files?.[0] && onFile(input.files[0])));
  // Has to run within the user's click, as browsers refuse to open a file chooser without one.
  input.click();
}

function FileActions({ open }: { open: OpenDialog }) {
  // The stacks are reduced to a yes or no, since the buttons only need to know whether there is a
  // step to take.
  const canUndo = useObservable(workspace, ({ undoStack }) => undoStack.length > 0);
  const canRedo = useObservable(workspace, ({ redoStack }) => redoStack.length > 0);
  return (
    <div>
      <FileButton size="sm" accept="image/*" onFiles={pickPhoto}>
        ＋ 사진 불러오기
      </FileButton>
      <SmallButton title="Ctrl+Z" disabled={!canUndo} onClick={undoAction}>
        ↶<span class="mesuro-word"> 실행 취소</span>
      </SmallButton>
      <SmallButton title="Ctrl+Y" disabled={!canRedo} onClick={redoAction}>
        ↷<span class="mesuro-word"> 다시 실행</span>
      </SmallButton>
      <SmallButton onClick={() => openExportModal(open)}>📥 내보내기 ▾</SmallButton>
      <ActionMenu
        size="sm"
        label="작업"
        items={[
          { label: '📷 카메라', onClick: () => chooseFile('image/*', onFilePicked, 'environment') },
          { label: '🖼️ 샘플 테스트', onClick: () => open('sample') },
          '-',
          { label: '▣ 지점 저장', onClick: saveCheckpoint },
          { label: '💾 프로젝트 저장', onClick: saveProjectFile },
          { label: '📂 열기', onClick: () => chooseFile('.zrproj,.pvmweb,.json', onProjectFilePicked) },
          '-',
          { label: '초기화', onClick: () => open('reset') },
          { label: '❓ 안내', onClick: () => open('help') },
        ]}
      />
    </div>
  );
}

const PHOTO_TOOLS: readonly { tool: Tool; label: string; title?: string }[] = [
  { tool: 'pan', label: '✋ 이동', title: '스페이스바 또는 마우스 휠 드래그' },
  { tool: 'crop', label: '✂️ 자르기' },
  { tool: 'rotate', label: '↻ 자유회전' },
  { tool: 'level_h', label: '━ 수평맞춤', title: '사진 속 수평선을 따라 그으면 자동으로 수평 보정' },
  { tool: 'level_v', label: '┃ 수직맞춤', title: '사진 속 기둥/세로선을 따라 그으면 자동으로 수직 보정' },
];

const SHAPE_TOOLS: typeof PHOTO_TOOLS = [
  { tool: 'line', label: '╱ 선분' },
  { tool: 'rect', label: '▭ 사각형' },
  { tool: 'circle', label: '◯ 원' },
  { tool: 'poly', label: '⬠ 다각형' },
];

/**
 * Free rotation has to be started by its own function, not just selected. Buttons and phone menu
 * both go through here, so that neither misses it.
 */
const chooseTool = (tool: Tool) => (tool === 'rotate' ? startFreeRotate() : selectTool(tool));

/**
 * Some tools, such as 'ref' and 'four_click', have no button in either list; while one of them is
 * active, none is highlighted.
 */
const ToolButtons = ({ tools, active }: { tools: typeof PHOTO_TOOLS; active: Tool }) => (
  <>
    {tools.map(({ tool, label, title }) => (
      <SmallButton
        key={tool}
        variant="ghost"
        title={title}
        active={tool === active}
        onClick={() => chooseTool(tool)}
      >
        {quietEmoji(label)}
      </SmallButton>
    ))}
  </>
);

/**
 * Serves as a menu item on phones and as the properties of a button elsewhere, so its fields have
 * to suit both.
 */
const STRAIGHTEN = {
  label: '✨ 정면 이미지로 만들기',
  title: '4점 투시 영역 기준으로 벽면을 반듯한 정면 이미지로 펴줍니다',
  onClick: rectifyPerspectiveToFront,
};

function PhotoTools() {
  const active = useObservable(workspace, ({ tool }) => tool);
  // Straightening needs the plane that four corners define, so it is offered only for that kind of
  // calibration and not for the other ways of finding a scale.
  const canStraighten = useObservable(workspace, ({ cal }) => cal?.type === 'four');
  // The early return stands after the other hooks, so that they run in the same order in both
  // layouts.
  if (usePhoneLayout()) {
    const items = PHOTO_TOOLS.map(({ tool, label }) => ({ label, onClick: () => chooseTool(tool) }));
    return <ActionMenu size="sm" label="사진 편집" items={[...items, canStraighten && STRAIGHTEN]} />;
  }
  // The label becomes the content of the button, so it is taken out and only the rest is spread as
  // properties.
  const { label, ...button } = STRAIGHTEN;
  return (
    <div>
      <ToolButtons tools={PHOTO_TOOLS} active={active} />
      {canStraighten && <SmallButton {...button}>{quietEmoji(label)}</SmallButton>}
    </div>
  );
}

function ToolBar({ open }: { open: OpenDialog }) {
  const active = useObservable(workspace, ({ tool }) => tool);
  // Fewer than three corners enclose no area, so the button to finish appears with the third.
  const canFinish = useObservable(workspace, ({ tool, draftPts }) => tool === 'poly' && draftPts.length >= 3);
  return (
    <header class="mesuro-tools">
      <h1>
        MESURO <small>4점 원근·호모그래피 정밀 실측</small>
      </h1>
      <FileActions open={open} />
      <div>
        <ToolButtons tools={SHAPE_TOOLS} active={active} />
        {canFinish && (
          <SmallButton variant="primary" onClick={finishPolygon}>
            완료
          </SmallButton>
        )}
        <SmallButton icon="✕" title="그리기 취소 (ESC)" onClick={cancelActiveDraft} />
      </div>
      <PhotoTools />
    </header>
  );
}

/**
 * The two zoom buttons use factors that cancel out: from 100% one step in gives 122%, and one step
 * out leads back to 100%, unless a limit of the zoom intervenes.
 */
function ViewControls() {
  // Rounded to whole percent, so a zoom of 0.256 reads 26%. Without a photo the zoom says nothing
  // and a dash stands in.
  const zoom = useObservable(workspace, ({ img, zoom }) => (img ? `${Math.round(zoom * 100)}%` : '—'));
  return (
    <div class="mesuro-view">
      <SmallButton variant="ghost" onClick={fitView}>
        화면 맞춤
      </SmallButton>
      <SmallButton variant="ghost" onClick={setZoomActual}>
        100%
      </SmallButton>
      <SmallButton icon="−" title="축소" onClick={() => stepZoom(1 / 1.22)} />
      <output>{zoom}</output>
      <SmallButton icon="＋" title="확대" onClick={() => stepZoom(1.22)} />
    </div>
  );
}

/**
 * The order decides: an explicit status beats every hint, then comes the missing photo, then a
 * finished calibration. Only when all three fail does the hint depend on the method, and every
 * method other than 'four' shares one text.
 */
function statusText({ img, cal, mode, status }: Workspace): string {
  if (status) return status;
  if (!img) return '💡 사진을 불러오거나 Ctrl+V로 붙여넣으면 즉시 실측을 시작할 수 있습니다.';
  if (cal)
    return '✅ 기준 보정 완료 — [▭ 사각형]을 그린 뒤 네 모서리 꼭짓점(□)을 각각 드래그해 돌출·경사 모서리까지 정밀하게 맞추세요!';
  return mode === 'four'
    ? '🔲 4점 기준 모서리를 끌어 맞춘 뒤 우측에서 실제 가로·세로(mm)를 입력하고 적용하세요.'
    : '🎯 먼저 실제 길이를 알고 있는 기준 구간을 드래그해 스케일을 설정하세요.';
}

function StatusBar() {
  const status = useObservable(workspace, statusText);
  // The result is not used. positionText takes no arguments, so without this subscription the
  // position would stand still while the pointer moves.
  useObservable(interaction, ({ hoverImgPt }) => hoverImgPt);
  return (
    <footer class="mesuro-status">
      <span role="status">{status}</span>
      <span>{positionText()}</span>
    </footer>
  );
}

function Notice() {
  const shown = useObservable(notice);
  // Each new notice object clears the old timer and gets its full 2.4 seconds: one that comes 2
  // seconds after another stays until 4.4 seconds. Without the clean-up the first timer would take
  // it away after 0.4.
  useLayoutEffect(() => {
    if (!shown) return;
    const timer = setTimeout(() => notice.set(null), 2400);
    return () => clearTimeout(timer);
  }, [shown]);
  // The element stays in the page even when empty, because screen readers announce a change inside
  // a status region more reliably than a region that has just appeared.
  return (
    <div class={cx('mesuro-notice', !shown && 'hidden')} role="status">
      {shown?.text}
    </div>
  );
}

/** Anywhere in the editor: beside the stage, the browser would open the file in place of the editor. */
function takeDroppedPhoto(event: DragEvent): void {
  // Called before the file is looked at, so that a dropped document or text is held back too,
  // although nothing is done with it.
  event.preventDefault();
  // Only the first file counts. Dropped text or a link brings no file, and the optional chain
  // below then ends the matter.
  const [file] = event.dataTransfer?.files ?? [];
  if (file?.type.startsWith('image/')) void onFilePicked(file);
}

/**
 * The window of the frame is passed in, since the global one may belong to the page around it.
 */
export function Editor({ view }: { view: Window }) {
  const [dialog, setDialog] = useState<DialogName | null>(null);
  // What listenToKeys returns becomes the clean-up of the effect, which runs on unmounting or when
  // another window is passed.
  useLayoutEffect(() => listenToKeys(view), [view]);
  // Capitalised because JSX takes a lower-case name for an HTML tag. It is null while no window is
  // open.
  const Dialog = dialog && DIALOGS[dialog];
  // The browser fires drop only where dragover was cancelled, so takeDroppedPhoto depends on this
  // handler.
  return (
    <div class="mesuro" onDragOver={(event) => event.preventDefault()} onDrop={takeDroppedPhoto}>
      <ToolBar open={setDialog} />
      <main>
        <Stage onSamples={() => setDialog('sample')}>
          <ViewControls />
          <Notice />
        </Stage>
        <StatusBar />
      </main>
      <Inspector />
      {Dialog && <Dialog onClose={() => setDialog(null)} />}
    </div>
  );
}
