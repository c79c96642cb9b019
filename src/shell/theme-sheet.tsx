/*
 * Offers the theme and the font size in a sheet for phones. `MobileThemeSheet` puts an empty
 * container into the page, and `drawSheet` renders the content into it, so the container must be
 * there before the sheet is opened. The content doesn't follow the state by itself: it is drawn on
 * opening and again after each choice made in it.
 */
import { render } from 'preact';
import { command } from '../core/command';
import { state } from '../core/state';
import { closeModal, openModal } from '../ui/modal';
import { chooseTheme, selectMobileFontScale, storedFontScale, themeOf } from './themes';

const SHEET = 'mobile-theme-sheet';

/** The themes by their keys, with names that are short enough for a phone. */
const CARDS = {
  midnight: '🌌 미드나잇',
  frost: '❄️ 화이트',
  studio_minimal: '☀️ 다이어리',
  emerald: '🌲 에메랄드',
  sunset: '🌇 로즈골드',
  ocean: '🌊 오션시안',
  crystal: '💎 크리스탈',
  studio_sidebar: '💼 비즈니스',
  studio_command: '📊 상황실',
};

/**
 * Each size lies within the 85 to 130 that `selectMobileFontScale` allows, so it is stored
 * unchanged. The active one is found by an exact match: a stored 105 marks none of them.
 */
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
  // The short wait lets the user see the new card marked before the sheet goes.
  setTimeout(closeMobileThemeSheet, 160);
});

/**
 * Unlike a choice of theme this leaves the sheet open, so that sizes can be compared.
 */
function selectFontSize(percent: number) {
  selectMobileFontScale(percent);
  drawSheet();
}

/**
 * Reads `state.theme` and the stored font size at each call. Rendering into the same element again
 * updates the buttons that are there instead of adding a second set.
 */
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
        {Object.entries(CARDS).map(([key, name]) => (
          <button
            key={key}
            type="button"
            class={key === state.theme ? 'theme-card active' : 'theme-card'}
            data-theme={themeOf(key).palette}
            onClick={() => selectMobileTheme(key)}
          >
            {name}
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
  // Drawn first, because the theme or the size may have been changed elsewhere since the sheet was
  // last open.
  drawSheet();
  openModal(SHEET);
});

const closeOnBackdrop = (event: MouseEvent) => {
  // A click on the card inside bubbles up to here with another target, so only one on the
  // container itself closes the sheet.
  if (event.target === event.currentTarget) closeMobileThemeSheet();
};

export const MobileThemeSheet = () => (
  <div id={SHEET} class="bottom-sheet hidden" onClick={closeOnBackdrop} />
);
