/*
 * Shows the editor's modal windows: going back to an earlier state, picking a sample photo,
 * exporting and help. They share one shell around the browser's own dialog element, and those that
 * offer something to do list it as large buttons. The editor picks a window by name from the table
 * at the end and mounts it, which opens it; calling onClose is how a window asks to be unmounted
 * again. No window keeps state of its own: choices act directly on the workspace or on the export
 * functions.
 */
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { Button, cx, useBackButton, useObservable } from '../../../ui';
import { copyAnnotatedToClipboard, downloadCsvFile, downloadImageFile } from '../drawing/export';
import { clearWorkspaceCompletely, restoreCheckpoint, restoreInitialPhoto } from '../model/photo';
import { ASK_FOR_REFERENCE, lacksReference, notify, workspace } from '../model/workspace';
import { loadSampleKind, SAMPLES } from './samples';

export type DialogName = 'reset' | 'sample' | 'export' | 'help';

interface DialogProps {
  /**
   * Has to unmount the dialog: the buttons here only call this and never close the native element
   * themselves.
   */
  onClose: () => void;
}

function Dialog({
  title,
  closeLabel = '닫기',
  onClose,
  children,
}: DialogProps & { title: string; closeLabel?: string; children: ComponentChildren }) {
  const ref = useRef<HTMLDialogElement>(null);
  // Only showModal brings the backdrop, the Escape key and the lock on the page behind; the open
  // attribute would not. It needs the element in place, hence the effect, and the empty list keeps
  // it to one call per mount.
  useLayoutEffect(() => ref.current!.showModal(), []);
  useBackButton(onClose);
  return (
    <dialog
      ref={ref}
      class="mesuro-dialog"
      aria-label={title}
      onClose={onClose}
      // The card fills the dialog, so whatever hits the dialog itself is beside it.
      onClick={(event) => void (event.target === event.currentTarget && onClose())}
    >
      <div>
        <h2>{title}</h2>
        {children}
        <footer>
          <Button onClick={onClose}>{closeLabel}</Button>
        </footer>
      </div>
    </dialog>
  );
}

interface ChoiceProps {
  title: string;
  text?: string;
  picture?: string;
  /**
   * May return a promise, as the sample and export choices do; it is handed to Button as it is.
   */
  onClick: () => unknown;
}

const Choice = ({ title, text, picture, onClick }: ChoiceProps) => (
  <Button class={cx('mesuro-choice', picture && 'with-picture')} onClick={onClick}>
    {picture && <img src={picture} alt="" />}
    <strong>{title}</strong>
    {text && <small>{text}</small>}
  </Button>
);

function ResetDialog({ onClose }: DialogProps) {
  // Checkpoints are numbered before the list is reversed, so the last stored one stands on top
  // while i still is its place in the workspace. With three of them the buttons restore 2, 1 and 0
  // from top to bottom; reversing first would restore the wrong ones.
  const { checkpoints } = useObservable(workspace);
  // Wraps an action so that the window is told to close before the workspace changes under it.
  const close = (action: () => void) => () => {
    onClose();
    action();
  };
  return (
    <Dialog title="↶ 초기화 및 저장 지점 복원" onClose={onClose}>
      <Choice
        title="01 · 초기 사진 상태로 복원"
        text="회전·자르기·측정 내역을 지우고 처음 불러온 원본 사진으로 되돌립니다."
        onClick={close(restoreInitialPhoto)}
      />
      <Choice
        title="02 · 전체 작업 비우기"
        text="현재 사진과 모든 측정 내역을 초기화합니다."
        onClick={close(clearWorkspaceCompletely)}
      />
      {checkpoints.length === 0 ? (
        <p class="hint">
          저장된 작업 지점이 없습니다. 상단 [▣ 지점 저장]을 누르면 현재 상태를 보존할 수 있습니다.
        </p>
      ) : (
        <>
          <h3>▣ 저장 지점 복원</h3>
          {checkpoints
            .map(({ id, time, thumb, snap }, i) => (
              <Choice
                key={id}
                picture={thumb}
                title={`저장 지점 #${id} (${time})`}
                text={`측정 ${snap.shapes.length}개`}
                onClick={close(() => restoreCheckpoint(i))}
              />
            ))
            .toReversed()}
        </>
      )}
    </Dialog>
  );
}

const SampleDialog = ({ onClose }: DialogProps) => (
  <Dialog title="🖼️ 실측 연습용 샘플 사진 선택" onClose={onClose}>
    <div class="mesuro-samples">
      {SAMPLES.map(({ kind, picture, title, text }) => (
        <Choice
          key={kind}
          picture={picture()}
          title={title}
          text={text}
          onClick={() => {
            // Closing comes first, so that the window doesn't stay open while the sample loads.
            // The promise is still returned, for the button to see.
            onClose();
            return loadSampleKind(kind);
          }}
        />
      ))}
    </div>
  </Dialog>
);

/**
 * The title doubles as the key of the button and has to be unique. isBare marks an export that
 * makes sense without a reference, because it carries no sizes.
 */
const EXPORTS = [
  { title: '📋 치수 표시 이미지 클립보드 복사 (카톡·일러스트 Ctrl+V)', run: copyAnnotatedToClipboard },
  { title: '🖼️ 치수 표시 고화질 이미지 저장 (.png)', run: () => downloadImageFile('png') },
  { title: '🖼️ 치수 표시 이미지 저장 (.jpg)', run: () => downloadImageFile('jpg') },
  {
    title: '📷 치수선 없는 원본/정면보정 사진 저장 (.png)',
    run: () => downloadImageFile('png', false),
    isBare: true,
  },
  { title: '📊 측정 치수·면적 내역서 엑셀 저장 (.csv)', run: downloadCsvFile },
];

const ExportDialog = ({ onClose }: DialogProps) => (
  <Dialog title="📥 실측 결과물 내보내기" onClose={onClose}>
    {EXPORTS.map(({ title, run, isBare }) => (
      <Choice
        key={title}
        title={title}
        onClick={async () => {
          // Without a scale the sizes would mean nothing, so the user is asked for a reference and
          // the window closes without exporting, which leaves the stage free to set one.
          if (lacksReference() && !isBare) notify(ASK_FOR_REFERENCE);
          else await run();
          // Reached only after the export has finished. If it fails, the window stays open and
          // another format can be tried.
          onClose();
        }}
      />
    ))}
  </Dialog>
);

const HELP = [
  [
    '1. 4점 기준점 측정 (원근·삐딱한 사진 추천)',
    '빨간 네 모서리를 출입문처럼 크기를 아는 사각형에 맞추고 실제 가로·세로를 입력하세요. 이후 그리는 사각형은 벽면 각도를 따라가며, 네 꼭짓점을 하나씩 끌어 돌출되거나 기울어진 간판에도 맞출 수 있습니다.',
  ],
  [
    '2. 2점 기준선 / 정면 비례 측정',
    '정면에서 찍은 사진이면 길이를 아는 구간의 양 끝을 드래그하고 실제 길이를 입력하세요.',
  ],
  [
    '3. 원근 비례 측정',
    '실제 길이가 같은 가까운 기준선과 먼 기준선을 차례로 긋고, 두 선을 가로지르는 기준선 하나를 더 그으세요.',
  ],
  [
    '4. 수평·수직 자동 맞춤 & 정면 이미지 펴기',
    '사진 속 수평선이나 기둥을 따라 그으면 사진이 바로 섭니다. 4점 기준을 적용한 뒤에는 벽면을 정면에서 본 모습으로 펼 수 있습니다.',
  ],
];

const HelpDialog = ({ onClose }: DialogProps) => (
  <Dialog title="📐 MESURO 정밀 실측 사용 안내" closeLabel="확인" onClose={onClose}>
    {HELP.map(([title, text]) => (
      <p key={title}>
        <strong>{title}</strong>
        <br />
        {text}
      </p>
    ))}
  </Dialog>
);

/**
 * The editor looks up its components here by DialogName, so a name added to that type needs an
 * entry too, or the lookup no longer compiles.
 */
export const DIALOGS = { reset: ResetDialog, sample: SampleDialog, export: ExportDialog, help: HelpDialog };
