/** Covers the page while the program replaces itself. It has no controls: it goes with the old page. */
import { render } from 'preact';
import { Icon } from '../ui';

/**
 * The texts are drawn as they come, so version brings its own "v"; percent becomes a CSS width and
 * belongs between 0 and 100.
 */
interface UpdateProgress {
  version: string;
  notes: string;
  percent: number;
  status: string;
}

const OVERLAY = 'ota-update-overlay';

/**
 * Kept between draws, so a caller passes only what changes: { percent: 72, status } moves the bar
 * and leaves version and notes standing.
 */
let progress: UpdateProgress = {
  version: 'v1.1.0',
  notes: '최신 기능 및 안정성 개선 업데이트',
  percent: 15,
  status: '서버에서 최신 업데이트 패키지를 불러오는 중...',
};

/**
 * Stays empty here, since drawUpdateOverlay fills it as a render root of its own. The class prop
 * is constant, so a redraw of the parent doesn't undo what classList has changed.
 */
export const UpdateOverlay = () => <div id={OVERLAY} class="hidden" />;
const overlay = () => document.getElementById(OVERLAY)!;

/**
 * Needs UpdateOverlay to be mounted and leaves visibility alone: a quiet update draws into the
 * hidden container.
 */
export function drawUpdateOverlay(change: Partial<UpdateProgress> = {}): void {
  progress = { ...progress, ...change };
  const { version, notes, percent, status } = progress;
  render(
    <section role="alertdialog" aria-modal="true" aria-labelledby="ota-update-title">
      <div class="ota-update-icon">
        <Icon emoji="🚀" />
      </div>
      <h2 id="ota-update-title">새로운 업데이트를 자동으로 적용하고 있습니다</h2>
      <p>설치 파일을 다시 내려받으실 필요 없이 최신 기능이 1초 만에 자동 설치됩니다.</p>
      <div class="ota-update-release">
        <strong>
          <Icon emoji="✨" /> 업데이트 버전: <span id="ota-update-version">{version}</span>
        </strong>
        <p id="ota-update-notes">{notes}</p>
      </div>
      <div class="ota-update-track">
        <div id="ota-update-bar" style={{ width: `${percent}%` }} />
      </div>
      <p id="ota-update-status" role="status">
        {status}
      </p>
    </section>,
    overlay(),
  );
}

/**
 * Draws before it uncovers, so the previous progress doesn't flash up.
 */
export function showUpdateOverlay(start: UpdateProgress): void {
  drawUpdateOverlay(start);
  overlay().classList.remove('hidden');
}

export const hideUpdateOverlay = () => overlay().classList.add('hidden');
