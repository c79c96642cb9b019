/** The learner in the quote centre: its figures, its folder and its progress. */
import './learn-bar.css';
import { useEffect, useRef } from 'preact/hooks';
import { hostBridge } from '../../core/host';
import { hasFinancePermission } from '../../core/user/rights';
import { formatAmount } from '../../core/values/money';
import { QUOTE_FILE_TYPES } from '../../core/values/quote-files';
import { STUDIO_MODAL } from '../../quotes/studio/draft';
import { LeftOutList } from '../../smartinput/lists/left-out-rows';
import {
  Badge,
  cx,
  Hint,
  isModalOpen,
  openModals,
  quietEmoji,
  runAction,
  SmallButton,
  Spacer,
  Toolbar,
  useFileDrop,
  useObservable,
} from '../../ui';
import { exportLearnedDbJson, importLearnedDbJson } from '../database/backup';
import { hasLearned, published } from '../database/published';
import { learnedDb, learnFolder } from '../database/store';
import { isFurtherQuote } from '../database/versions';
import { openLearningOcrModal } from '../scanner/state';
import { askAiQuote, focusHighlight, learnBar } from './bar-state';
import {
  chooseFiles,
  chooseWholeFolder,
  learnFromWebFileList,
  openFolder,
  pickFolder,
  scanNow,
  stop,
  toggleWatch,
  triggerImportLearnedDbJson,
} from './folder';
import { learnLines, linesLeftOut } from './left-out';
import { percentOf, progress, progressText } from './queue';
import { undecidedFiles } from './undecided';
import { WhosePrices } from './whose-prices';

/**
 * Shown only until something has been learned. The titles also serve as keys of the list, so they
 * must differ.
 */
const STEPS = [
  [
    '① 📁 견적·하청 폴더 1번 지정',
    '엑셀(.xlsx) · PDF · 스캔·사진 · 카톡(.txt) 견적서를 AI가 알아서 읽습니다',
  ],
  ['② 🤖 최근 1년 시세 자동 누적', '품목·규격·단가·하청원가를 중복 없이 자동 정리하고 새 파일도 실시간 감시'],
  [
    '③ ⚡ 3초 단가 추천 & AI 견적 작성',
    '품목 입력 시 추천단가 표시 + AI 비서가 과거 단가로 견적서를 대신 작성',
  ],
] as const;

/**
 * Decides between two forms of the bar: with a host that can choose folders, the path is
 * remembered, opened and watched; without one, the folder is chosen through a file input each
 * time.
 */
const hasFolders = () => Boolean(hostBridge()?.pickQuoteLearnFolder);
/**
 * Reduces the progress to the one value the buttons depend on, so they need not deal with file
 * counts or names.
 */
const isLearningRunning = ({ isRunning }: { isRunning: boolean }) => isRunning;

function Figures() {
  const { quotes, summary, cases } = useObservable(published);
  // Files that failed are not counted, nor are the entries that isFurtherQuote picks out. The
  // history itself is not observed here: the figure is counted anew when the component renders,
  // for instance after published changes.
  const files = [...learnedDb().history].filter(
    ([source, { status }]) => status !== 'error' && !isFurtherQuote(source),
  ).length;
  // The summary holds one key per category, so the number of keys is the number of kinds. Figures
  // of zero are left out, except for the quotes, which are shown even at 0.
  const categories = Object.keys(summary).length;
  return (
    <>
      <span>{quietEmoji(`📊 학습 견적 ${formatAmount(quotes.length)}건`)}</span>
      {categories > 0 && <span>{quietEmoji(`🏷️ 단가 품목 ${formatAmount(categories)}종`)}</span>}
      {cases.length > 0 && <span>{quietEmoji(`🔧 하청원가 ${formatAmount(cases.length)}건`)}</span>}
      {files > 0 && <span>{quietEmoji(`📁 자동학습 ${files}파일`)}</span>}
    </>
  );
}

/** The quote's own main button stays the only one as soon as the learner has begun. */
const FolderButton = () => {
  const { path } = useObservable(learnFolder);
  // Both must hold: nothing learned yet and no folder chosen. As soon as either changes, the
  // button falls back to the default look.
  const isFirstStep = !useObservable(published, hasLearned) && !path;
  const isRunning = useObservable(progress, isLearningRunning);
  return hasFolders() ? (
    <SmallButton variant={isFirstStep ? 'primary' : 'default'} onClick={pickFolder}>
      {path ? '📁 폴더 지정/변경' : '📁 견적·하청 학습폴더 지정'}
    </SmallButton>
  ) : (
    <SmallButton
      variant={isFirstStep ? 'primary' : 'default'}
      disabled={isRunning}
      onClick={chooseWholeFolder}
    >
      📂 폴더 통째로 학습
    </SmallButton>
  );
};

/**
 * In the browser the whole line is a button that opens the folder chooser. With a host it shows
 * the stored path, and a click opens that folder, or asks for one while none is set.
 */
function FolderPath() {
  const { path } = useObservable(learnFolder);
  if (!hasFolders())
    return (
      <button
        class="qhi-folder-path empty"
        title="클릭하여 견적·단가 폴더를 통째로 불러와 AI 학습"
        onClick={chooseWholeFolder}
      >
        웹 브라우저 모드 — 오른쪽 버튼으로 견적·단가 폴더를 선택하거나 파일을 끌어다 놓으세요
      </button>
    );
  return (
    <button
      class={cx('qhi-folder-path', !path && 'empty')}
      title={
        path ? `${path} (클릭하면 탐색기로 열기)` : '클릭하여 견적·하청가격 AI 자동학습 폴더를 지정하세요'
      }
      onClick={() => runAction(path ? openFolder : pickFolder)}
    >
      {path || '미지정 — 오른쪽 버튼으로 견적서·하청가격 폴더를 지정하세요'}
    </button>
  );
}

/**
 * Opening, watching and scanning appear only when the host has folders and a path is set, since
 * each of them needs one. Only the scan is disabled during a run; watching can still be switched
 * meanwhile.
 */
function FolderBox() {
  const { path, isWatched } = useObservable(learnFolder);
  const isRunning = useObservable(progress, isLearningRunning);
  return (
    <div class="qhi-folder">
      <b>{quietEmoji('📂 견적·하청가격 AI 자동학습 지정 폴더')}</b>
      <Toolbar>
        <FolderPath />
        <FolderButton />
        {hasFolders() && path && (
          <>
            <SmallButton title="지정된 학습 폴더를 윈도우 탐색기로 열기" onClick={openFolder}>
              📂 폴더 열기
            </SmallButton>
            <SmallButton active={isWatched} onClick={toggleWatch}>
              {isWatched ? '🟢 자동감시 ON' : '⚪ 자동감시 OFF'}
            </SmallButton>
            <SmallButton disabled={isRunning} onClick={scanNow}>
              🔄 지금 스캔
            </SmallButton>
          </>
        )}
      </Toolbar>
      <Toolbar>
        <Hint>
          {quietEmoji('💡 이 지정 폴더에 ')}
          <b>견적서 · 하청단가표 · 거래명세서(엑셀·PDF·사진·카톡txt)</b>를 넣어두기만 하면 AI가 자동으로
          단가와 하청원가를 누적 학습합니다. (파일을 이 카드에 끌어다 놓아도 바로 학습!)
        </Hint>
        <SmallButton
          title="종이 견적서·하청단가표·카톡 캡처(Ctrl+V)를 장부에 등록하지 않고 순수 AI 단가 학습 DB로만 OCR 스캔합니다"
          onClick={openLearningOcrModal}
        >
          📸 AI 학습용 OCR (사진·캡처·PDF)
        </SmallButton>
      </Toolbar>
    </div>
  );
}

/**
 * Only the file chooser is locked while files are being learned. Asking the assistant, backup and
 * restore stay available.
 */
function Actions() {
  const isRunning = useObservable(progress, isLearningRunning);
  return (
    <Toolbar>
      <SmallButton disabled={isRunning} onClick={chooseFiles}>
        📄 파일·사진 바로 학습
      </SmallButton>
      <SmallButton onClick={askAiQuote}>🤖 AI 견적 물어보기</SmallButton>
      <Spacer />
      <SmallButton
        title="AI가 학습한 견적·하청단가 DB를 내 PC에 .json 백업 파일로 저장합니다 (서버 용량 0)"
        onClick={exportLearnedDbJson}
      >
        💾 DB 백업
      </SmallButton>
      <SmallButton
        title="백업해 둔 AI 학습 DB(.json) 파일을 불러와 안전하게 병합·복원합니다"
        onClick={triggerImportLearnedDbJson}
      >
        📥 DB 복원
      </SmallButton>
    </Toolbar>
  );
}

/**
 * Stopping goes through stop in the folder module rather than straight to the queue, because it
 * must also drop an arrival that is waiting for its scan.
 */
function ProgressBox() {
  const now = useObservable(progress);
  if (!now.isRunning) return null;
  return (
    <div id="qhi-learn-prog" role="status">
      <span>{quietEmoji(progressText(now))}</span>
      <progress max={100} value={percentOf(now)} />
      <SmallButton onClick={stop}>⏹️ 중지</SmallButton>
    </div>
  );
}

function LinesLeftOut() {
  const lines = useObservable(linesLeftOut);
  const rows = lines.map((line) => {
    const { name, specs: spec, qty, unit_price: unitPrice } = line.item;
    // The list works with its own field names, so specs becomes spec and unit_price becomes
    // unitPrice. The original line travels along in each row, and onAdd hands exactly that back to
    // learnLines, so nothing has to be rebuilt from the displayed fields.
    return { name, spec, qty, unitPrice, note: line.fileName, line };
  });
  return (
    <LeftOutList
      rows={rows}
      from="배운 파일에서"
      onAdd={(added) => learnLines(added.map(({ line }) => line))}
      onClose={() => linesLeftOut.set([])}
    />
  );
}

/** The choosers that the bar's buttons open. */
function Choosers() {
  const folder = useRef<HTMLInputElement>(null);
  // The attribute turns the file input into a folder chooser. It is set on the element after
  // mounting, once, as the empty dependency list says.
  useEffect(() => void folder.current?.setAttribute('webkitdirectory', ''), []);
  // Single files and whole folders take the same path from here on; only the backup input has a
  // handler of its own.
  const take = ({ currentTarget }: { currentTarget: HTMLInputElement }) => handleFileInput(currentTarget);
  return (
    <>
      <input id="qhi-web-file-inp" type="file" multiple hidden accept={QUOTE_FILE_TYPES} onChange={take} />
      <input id="qhi-web-dir-inp" ref={folder} type="file" multiple hidden onChange={take} />
      <input
        id="qhi-learn-db-import-inp"
        type="file"
        hidden
        accept=".json,application/json"
        onChange={({ currentTarget }) => restoreFrom(currentTarget)}
      />
    </>
  );
}

function takeFiles(input: HTMLInputElement): File[] {
  // The list is copied into an array before the value is reset, because resetting the input also
  // empties its files.
  const files = [...(input.files ?? [])];
  // So that the same choice can be made again.
  input.value = '';
  return files;
}

/**
 * Also offered as a global command, so it takes the input element itself rather than an event. A
 * chooser closed without a choice leaves no files, and nothing is started.
 */
export function handleFileInput(input: HTMLInputElement): void {
  const files = takeFiles(input);
  if (files.length) void runAction(() => learnFromWebFileList(files));
}

function restoreFrom(input: HTMLInputElement): void {
  // Only the first file counts; the input does not allow several.
  const [backup] = takeFiles(input);
  if (backup) void runAction(() => importLearnedDbJson(backup));
}

export function LearnBar() {
  const isKnowing = useObservable(published, hasLearned);
  const { isOpen, isHighlighted } = useObservable(learnBar);
  const isRunning = useObservable(progress, isLearningRunning);
  // The drop handlers sit on the whole section, so a file may be let go anywhere on the open bar.
  // Dropped files go through the same function as chosen ones, with the same check of rights and
  // file kinds.
  const { isOver, dropProps } = useFileDrop((files) => runAction(() => learnFromWebFileList(files)));
  // Stands after the hooks, which must run in the same order on each render, whether or not the
  // user has the right.
  if (!hasFinancePermission()) return null;
  // The section stays in the page when folded and is merely hidden, so the choosers can still be
  // clicked by their ids and focusHighlight finds it to scroll to. While files are being learned
  // it shows even when closed, but then with the progress alone.
  return (
    <section
      id="qsm-learn-bar"
      class={cx('qhi-learn-bar', isOver && 'over', isHighlighted && 'highlight')}
      hidden={!isOpen && !isRunning}
      {...dropProps}
    >
      {isOpen && (
        <>
          <header>
            {isKnowing ? (
              <Badge tone="success">🟢 AI 견적학습 가동중</Badge>
            ) : (
              <Badge>✨ 핵심 AI 기능 · 우리 회사 단가 자동학습</Badge>
            )}
            <h3>
              {quietEmoji(
                isKnowing
                  ? '🧠 우리 회사 AI 단가 · 하청원가 학습 센터'
                  : '🧠 기존 견적서·하청가격 폴더만 1번 지정하세요 — AI가 단가를 자동 학습합니다!',
              )}
            </h3>
            {isKnowing && <Figures />}
          </header>
          <FolderBox />
          {!isKnowing && (
            <ol class="qhi-steps">
              {STEPS.map(([title, text]) => (
                <li key={title}>
                  <b>{quietEmoji(title)}</b>
                  {text}
                </li>
              ))}
            </ol>
          )}
          <Actions />
          <WhosePrices />
          <LinesLeftOut />
        </>
      )}
      <ProgressBox />
      <Choosers />
    </section>
  );
}

/** Opens the bar and folds it away again: it would push the quote's rows out of sight. */
export function LearnButton() {
  const { isOpen } = useObservable(learnBar);
  // The value is not used. The call makes the button render again when something is published, so
  // that the number of undecided files below is counted afresh.
  useObservable(published);
  if (!hasFinancePermission()) return null;
  const asked = undecidedFiles().length;
  // With 2 undecided files the label ends in "확인 2"; with none the number is left out. Closing
  // also clears the highlight, so that the bar does not open with it later.
  return (
    <SmallButton
      active={isOpen}
      onClick={isOpen ? () => learnBar.set({ isOpen: false, isHighlighted: false }) : focusHighlight}
    >
      {asked ? `🧠 AI 견적학습 · 확인 ${asked}` : '🧠 AI 견적학습'}
    </SmallButton>
  );
}

/** The progress for whoever has closed the quote centre. */
export function LearnStatus() {
  const now = useObservable(progress);
  // Observed only so that the check of the open modal below is made again whenever a modal opens
  // or closes.
  useObservable(openModals);
  // Shown only during a run, and not while the studio modal is open. The finance right is needed
  // here as well, since this layer is drawn apart from the bar and its check.
  if (!now.isRunning || isModalOpen(STUDIO_MODAL) || !hasFinancePermission()) return null;
  return (
    <div id="qhi-learn-float-status" role="status">
      {quietEmoji(progressText(now))}
    </div>
  );
}
