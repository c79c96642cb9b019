import { render } from 'preact';
import { command } from '../core/command';
import { state } from '../core/state';
import { closeModal, openModal } from './modal';
import { chooseTheme, selectMobileFontScale, storedFontScale, THEMES } from './themes';

const SHEET = 'mobile-theme-sheet';

const FONT_SIZES = [
  { label: '작게', percent: 90 },
  { label: '보통', percent: 100 },
  { label: '크게', percent: 112 },
  { label: '아주 크게', percent: 122 },
];

export const closeMobileThemeSheet = command('closeMobileThemeSheet', () => closeModal(SHEET));

export const selectMobileTheme = command('selectMobileTheme', (key: string) => {
  chooseTheme(key);
  drawSheet();
  setTimeout(closeMobileThemeSheet, 160);
});

function selectFontSize(percent: number) {
  selectMobileFontScale(percent);
  drawSheet();
}

function drawSheet() {
  render(
    <section class="sheet-card">
      <header>
        <div>
          <h2>🎨 달력 테마 · 글자 크기</h2>
          <p>모바일 화면에 바로 적용되며 내 기기에 저장됩니다</p>
        </div>
        <button type="button" class="modal-close" title="닫기" onClick={() => closeMobileThemeSheet()}>
          ✕
        </button>
      </header>
      <div class="theme-cards">
        {THEMES.map(({ key, card, palette }) => (
          <button
            key={key}
            type="button"
            class={key === state.theme ? 'theme-card active' : 'theme-card'}
            data-theme={palette}
            onClick={() => selectMobileTheme(key)}
          >
            {card}
          </button>
        ))}
      </div>
      <h3>글자 크기</h3>
      <div class="segmented">
        {FONT_SIZES.map(({ label, percent }) => (
          <button
            key={percent}
            type="button"
            class={percent === storedFontScale() ? 'active' : undefined}
            onClick={() => selectFontSize(percent)}
          >
            {label}
          </button>
        ))}
      </div>
    </section>,
    document.getElementById(SHEET)!,
  );
}

export const openMobileThemeSheet = command('openMobileThemeSheet', () => {
  drawSheet();
  openModal(SHEET);
});

const closeOnBackdrop = (event: MouseEvent) => {
  if (event.target === event.currentTarget) closeMobileThemeSheet();
};

export const MobileThemeSheet = () => (
  <div id={SHEET} class="bottom-sheet hidden" onClick={closeOnBackdrop} />
);
