/** The controls of the look, shared by the title bar's menu, the settings tab and the phone's sheet. */
import { state } from '../../core/state';
import { applyFontScale, fontScale, THEMES } from './themes';

/** Each card is a small picture of the window in its theme. */
export const ThemeCards = ({ choose }: { choose: (key: string) => void }) => (
  <div class="theme-cards">
    {[...THEMES]
      .sort((a, b) => a.order - b.order)
      .map(({ key, label, card, palette, studio }) => (
        <button
          key={key}
          class={key === state.theme ? 'theme-card active' : 'theme-card'}
          aria-pressed={key === state.theme}
          title={label}
          onClick={() => choose(key)}
        >
          <span class={`theme-preview layout-${studio ?? 'plain'} of-${key}`} data-theme={palette}>
            <i />
            <i />
            <i />
          </span>
          {card}
        </button>
      ))}
  </div>
);

/** Only the title bar's copy carries the ids. */
export function FontScaleControl({ withIds = false }) {
  const id = (name: string) => (withIds ? name : undefined);
  const step = (by: number) => () => applyFontScale(fontScale() + by);
  return (
    <div class="font-scale-control">
      <button id={id('btn-font-down')} class="btn" title="글자 작게" onClick={step(-5)}>
        가-
      </button>
      <output id={id('font-scale-label')}>{fontScale()}%</output>
      <button id={id('btn-font-up')} class="btn" title="글자 크게" onClick={step(5)}>
        가+
      </button>
    </div>
  );
}
