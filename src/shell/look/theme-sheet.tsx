/*
 * A bottom sheet in which a phone's user picks a theme and a letter size. Whether it is open is
 * kept in the module, not in the component, so commands can change it from outside; `frameChanged`
 * then has the sheet drawn again.
 */
import { command } from '../../core/command';
import { Icon, Segmented, useClosing } from '../../ui';
import { frameChanged, useFrame } from '../frame/use-frame';
import { ThemeCards } from './look-controls';
import { chooseTheme, fontScale, selectMobileFontScale } from './themes';

/**
 * Each value lies within the 85 to 130 that `selectMobileFontScale` allows; one beyond would be
 * clamped and match no option afterwards.
 */
const FONT_SIZES = [
  { label: '작게', value: 90 },
  { label: '보통', value: 100 },
  { label: '크게', value: 112 },
  { label: '아주 크게', value: 122 },
];

let isOpen = false;

function setOpen(open: boolean) {
  isOpen = open;
  frameChanged.emit();
}

export const openMobileThemeSheet = command('openMobileThemeSheet', () => setOpen(true));
const closeMobileThemeSheet = command('closeMobileThemeSheet', () => setOpen(false));

const selectMobileTheme = command('selectMobileTheme', (key: string) => {
  chooseTheme(key);
  // The short wait leaves the sheet up while the chosen card is shown as active.
  setTimeout(closeMobileThemeSheet, 160);
});

/**
 * Clicks inside the card bubble up here too, but their target isn't the backdrop itself.
 */
const closeOnBackdrop = (event: MouseEvent) => {
  if (event.target === event.currentTarget) closeMobileThemeSheet();
};

const Sheet = () => (
  <section class="sheet-card" role="dialog" aria-labelledby="mobile-theme-title">
    <header>
      <div>
        <h2 id="mobile-theme-title">
          <Icon emoji="🎨" /> 달력 테마 · 글자 크기
        </h2>
        <p class="hint">모바일 화면에 바로 적용되며 내 기기에 저장됩니다</p>
      </div>
      <button class="icon-btn" aria-label="닫기" onClick={() => closeMobileThemeSheet()}>
        ✕
      </button>
    </header>
    <ThemeCards choose={selectMobileTheme} />
    <h3>글자 크기</h3>
    <Segmented options={FONT_SIZES} value={fontScale()} onChange={selectMobileFontScale} />
  </section>
);

export function MobileThemeSheet() {
  useFrame();
  useClosing(closeMobileThemeSheet, isOpen);
  return (
    <div
      id="mobile-theme-sheet"
      class={isOpen ? 'bottom-sheet' : 'bottom-sheet hidden'}
      onClick={closeOnBackdrop}
    >
      {isOpen && <Sheet />}
    </div>
  );
}
