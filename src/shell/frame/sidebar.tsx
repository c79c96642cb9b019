/*
 * Draws the left column of the frame: the menu in its sections, a footer with a few tools, and the
 * border that sets the column's width. Menu order and width live in local storage alone. Each
 * change writes there and then emits `frameChanged`, whereupon `Sidebar` redraws and `Menu` reads
 * the order back, so a write must come before its emit. Component state holds just the drag in
 * progress. `Menu` and `Footer` subscribe to nothing themselves and are redrawn along with
 * `Sidebar`.
 */
import { useState } from 'preact/hooks';
import { command } from '../../core/command';
import { readLocalJson, readLocalNumber, removeLocal, writeLocal } from '../../core/device/local-storage';
import { getCurrentUser } from '../../core/state';
import { connectionStatus } from '../../core/sync/transfer/status';
import { showToast } from '../../core/toast';
import { clamp } from '../../core/values/numbers';
import { cx, Icon } from '../../ui';
import { Region } from '../contributions';
import { Label } from '../label';
import { currentTheme, hasSidebar, zoomFactor } from '../look/themes';
import {
  isEntryLocked,
  MENU_ENTRIES,
  MENU_SECTIONS,
  type MenuPlace,
  menuOrderOf,
  withEntryMoved,
} from '../menu';
import { isOnMenu, menuActionOf, menuInFront, menuPillOf, studioSidebarNav } from '../navigation';
import { type Drag, type Point, Splitter } from './splitter';
import { frameChanged, useFrame } from './use-frame';

const ORDER = 'zodaz_studio_sb_menu_order_v1';
const WIDTH = 'zodaz_studio_sb_width_v1';
/** Releasing the mouse at the end of a drag must not open an entry. */
const CLICK_GUARD_MS = 280;

const storedOrder = () => menuOrderOf(readLocalJson(ORDER));

/**
 * Starts from the stored order and not from the sections that `Menu` draws, because those have
 * lost the keys that are not on the menu at present. The redraw happens even if the write fails;
 * the menu then shows the old order again and the success message stays away.
 */
function moveEntry(key: string, place: MenuPlace) {
  const [sec0, sec1] = withEntryMoved(storedOrder(), key, place);
  const isStored = writeLocal(ORDER, JSON.stringify({ sec0, sec1 }));
  frameChanged.emit();
  if (isStored) showToast('↕️ 메뉴 순서가 저장되었습니다.', 'success');
}

/**
 * A redraw is enough to apply an order, since `Menu` reads storage each time it is drawn.
 */
const applyAndBindStudioSidebarMenuOrder = command('applyAndBindStudioSidebarMenuOrder', () =>
  frameChanged.emit(),
);

const resetStudioSidebarMenuOrder = command('resetStudioSidebarMenuOrder', () => {
  removeLocal(ORDER);
  applyAndBindStudioSidebarMenuOrder();
  showToast('↺ 사이드바 메뉴 순서를 기본값으로 초기화했습니다.');
});

/**
 * Time of the last drop, for the click guard. It starts at minus infinity so that the difference
 * to now is infinite and clicks pass before anything has been dropped. Nothing drawn depends on
 * it, so it needs no component state.
 */
let droppedAt = Number.NEGATIVE_INFINITY;

/**
 * Finds the entry under the pointer and tells which half was hit. With a top of 100 and a height
 * of 40, a pointer at 119 means before the entry and one at 120 means after it. Over the bare
 * list, the place names the section alone.
 */
function placeUnder(event: DragEvent, section: number): MenuPlace {
  const entry = (event.target as Element).closest<HTMLElement>('.studio-sb-btn');
  if (!entry) return { section };
  const { top, height } = entry.getBoundingClientRect();
  return { section, beside: entry.dataset.sbMenu, after: event.clientY >= top + height / 2 };
}

function Menu() {
  const [dragged, setDragged] = useState<string>();
  const [target, setTarget] = useState<MenuPlace>();
  // Only for drawing and for the keyboard: what `isOnMenu` refuses is hidden here but keeps its
  // position in storage.
  const sections = storedOrder().map((keys) => keys.filter(isOnMenu));
  const inFront = menuInFront();

  function endDrag() {
    setDragged(undefined);
    setTarget(undefined);
  }

  function onDragOver(event: DragEvent, section: number) {
    // With no entry of this menu in the air, the event is left alone, so the list does not offer
    // itself as a target for files or text dragged in. `preventDefault` is what permits a drop.
    if (!dragged) return;
    event.preventDefault();
    const place = placeUnder(event, section);
    // An entry held over itself gets no marker, as dropping it there changes nothing.
    setTarget(place.beside === dragged ? undefined : place);
  }

  function onDrop(event: DragEvent, section: number) {
    event.preventDefault();
    const place = placeUnder(event, section);
    // Clearing the state does not touch `dragged` in this call: it is the constant of the current
    // render, so the test and the move below still see the key.
    endDrag();
    if (!dragged || place.beside === dragged) return;
    droppedAt = Date.now();
    moveEntry(dragged, place);
  }

  /** Alt+↑ and Alt+↓ move an entry within its section. */
  function onKeyDown(event: KeyboardEvent, key: string, section: number) {
    // Without Alt this is false, for other keys undefined; both end at the return below.
    const step = event.altKey && { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const keys = sections[section]!;
    // Neighbours are taken from the visible keys, so one press jumps over hidden entries. In a, b,
    // c, moving b down gives c with `after` true, moving it up gives a with `after` false. At
    // either end the index falls outside the array and nothing happens.
    const beside = step && keys[keys.indexOf(key) + step];
    if (!beside) return;
    const button = event.currentTarget as HTMLElement;
    moveEntry(key, { section, beside, after: step > 0 });
    // A node that is moved loses the focus.
    requestAnimationFrame(() => button.focus());
  }

  const entry = (key: string, section: number) => {
    // `menuPillOf` is asked only when the entry defines no pill of its own. The key has to exist
    // in `MENU_ENTRIES`.
    const { label, pill = menuPillOf(key) } = MENU_ENTRIES.get(key)!;
    const isLocked = isEntryLocked(key);
    const classes = cx(
      'studio-sb-btn',
      key === inFront && 'active',
      isLocked && 'entry-locked',
      key === dragged && 'sb-dragging',
      key === target?.beside && (target.after ? 'sb-drag-over-bottom' : 'sb-drag-over-top'),
    );
    return (
      <button
        key={key}
        class={classes}
        data-sb-menu={key}
        aria-current={key === inFront ? 'page' : undefined}
        title={`${label.slice(label.indexOf(' ') + 1)}${isLocked ? ' (대표·관리자 전용)' : ''}`}
        draggable
        onClick={() => Date.now() - droppedAt >= CLICK_GUARD_MS && studioSidebarNav(key)}
        onKeyDown={(event) => onKeyDown(event, key, section)}
        onDragStart={({ dataTransfer }) => {
          dataTransfer!.effectAllowed = 'move';
          // Some browsers start no drag without data. The drop handler takes the key from
          // `dragged`, not from here.
          dataTransfer!.setData('text/plain', key);
          setDragged(key);
        }}
        onDragEnd={endDrag}
      >
        <span class="sb-grip" title="드래그하여 메뉴 순서 변경" aria-hidden="true">
          ⋮⋮
        </span>
        <Label text={label} />
        {(isLocked || pill) && <span class="sb-pill">{isLocked ? <Icon emoji="🔒" /> : pill}</span>}
      </button>
    );
  };

  return (
    <nav aria-label="메뉴">
      {MENU_SECTIONS.map(({ title }, section) => (
        <section key={title}>
          <header class="studio-sb-sec">
            <h2>{title}</h2>
            {section === 0 && (
              <button
                title="사이드바 메뉴 순서를 기본값으로 되돌립니다"
                onClick={() => resetStudioSidebarMenuOrder()}
              >
                ↺ 순서초기화
              </button>
            )}
          </header>
          <div
            class="studio-sb-list"
            onDragOver={(event) => onDragOver(event, section)}
            onDragLeave={() => setTarget(undefined)}
            onDrop={(event) => onDrop(event, section)}
          >
            {sections[section]!.map((key) => entry(key, section))}
          </div>
        </section>
      ))}
    </nav>
  );
}

function Footer() {
  const { isOnline, connection } = connectionStatus();
  // Gives undefined for an entry that is not on the menu, and the footer then leaves out that
  // tool.
  const toMenu = (key: string) => (isOnMenu(key) ? () => studioSidebarNav(key) : undefined);
  const tools = [
    ['📊 엑셀', menuActionOf('export_csv')],
    ['🖨️ 인쇄', () => window.print()],
    ['📘 설명서', toMenu('manual')],
    ['🗑️ 휴지통', toMenu('trash')],
  ] as const;
  return (
    <footer class="studio-sb-footer">
      <p>
        <strong>
          <Icon emoji="👑" /> {getCurrentUser()?.name ?? '관리자'}
        </strong>
        <span class={isOnline ? 'online' : undefined}>
          ● {isOnline ? '동기화됨' : connection === 'online' ? '전송 대기' : '로컬모드'}
        </span>
      </p>
      {tools.map(
        ([text, press]) =>
          press && (
            <button
              key={text}
              aria-label={text.slice(text.indexOf(' ') + 1)}
              title={text.slice(text.indexOf(' ') + 1)}
              onClick={() => press()}
            >
              <Label text={text} />
            </button>
          ),
      )}
    </footer>
  );
}

/**
 * A stored width outside 175 to 380 is discarded, not clamped: 400 gives 222, as does a missing
 * value. `resize` must keep to the same bounds, or its result would be ignored here.
 */
function sidebarWidth() {
  const stored = readLocalNumber(WIDTH) ?? 0;
  return stored >= 175 && stored <= 380 ? stored : 222;
}

/**
 * Relies on the splitter directly following the sidebar in the markup. The left edge is measured
 * once, at the start; the pointer's distance from it is divided by the zoom, so 330 pixels at a
 * zoom of 1.1 are stored as 300. Each move is stored at once, so the drag needs no `end`.
 */
function resize(_from: Point, handle: HTMLElement): Drag {
  const { left } = handle.previousElementSibling!.getBoundingClientRect();
  return {
    move({ x }) {
      writeLocal(WIDTH, String(clamp(Math.round((x - left) / zoomFactor()), 175, 380)));
      frameChanged.emit();
    },
  };
}

function resetWidth() {
  removeLocal(WIDTH);
  frameChanged.emit();
  showToast('↺ 좌측 메뉴 사이드바 너비를 기본값으로 초기화했습니다.');
}

/**
 * Created once, so that Preact meets the same element at each redraw and skips it.
 */
const banner = <Region name="sidebar-banner" />;

export function Sidebar() {
  // Must stay above the early return: hooks have to run in every render, and the subscription is
  // what brings the sidebar back when a theme with one is chosen.
  useFrame();
  if (!hasSidebar()) return null;
  const width = sidebarWidth();
  return (
    <>
      <aside id="studio-left-sidebar" style={{ '--studio-sb-width': `${width}px` }}>
        <div class="studio-sb-brand">
          <span class="brand-mark" aria-hidden="true">
            31
          </span>
          <strong>누브라 AI 비서</strong>
          <small>{currentTheme().studio === 'minimal' ? '모던 다이어리 화이트' : '비즈니스 사이드바'}</small>
        </div>
        <Menu />
        <div id="studio-sb-ad-slot">{banner}</div>
        <Footer />
      </aside>
      <Splitter
        id="studio-sb-resizer"
        title="좌우로 드래그하여 메뉴 너비 조절 (더블클릭: 기본값)"
        axis="x"
        value={width}
        begin={resize}
        reset={resetWidth}
      />
    </>
  );
}
