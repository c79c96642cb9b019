/*
 * Puts the page together from its fixed parts and from what the features contribute, and renders
 * it into `app-root`. The features have to be registered before `drawFrame` runs, because the
 * phone header and the layers are collected at that moment and not again. Inside, the main
 * container applies the zoom and watches the left column, so that docked modals learn when its
 * edge moves.
 */
import { type ComponentChildren, render } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { contributed, Region } from '../contributions';
import { syncStudioSidebarModalOffset } from '../look/docking';
import { zoomFactor } from '../look/themes';
import { Sidebar } from './sidebar';
import { TabPanels, TabStrip } from './tabs';
import { TitleBar } from './title-bar';
import { useFrame } from './use-frame';

/**
 * The zoom lies on this element only; the title bar, the regions outside it and the layers are not
 * scaled by it.
 */
function MainContainer({ left, children }: { left: ComponentChildren; children: ComponentChildren }) {
  useFrame();
  const column = useRef<HTMLDivElement>(null);
  const zoom = zoomFactor();
  // Observing anew reports the size at once: a zoom moves the column's edge without resizing it.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => syncStudioSidebarModalOffset());
    observer.observe(column.current!);
    return () => observer.disconnect();
  }, [zoom]);
  return (
    <main class="main-container" style={{ zoom }}>
      <div class="left-column" ref={column}>
        {left}
      </div>
      <div class="main-area">{children}</div>
    </main>
  );
}

/** Draws the frame of the page, once. Each of its parts redraws by itself. */
export function drawFrame() {
  // Only the first phone header counts if several features bring one; with none, nothing is drawn.
  const [PhoneHeader] = contributed((feature) => feature.PhoneHeader);
  render(
    <>
      <TitleBar />
      {PhoneHeader && <PhoneHeader />}
      <Region name="below-title-bar" />
      <MainContainer
        left={
          <>
            <Sidebar />
            <Region name="left-column" />
          </>
        }
      >
        <TabStrip />
        <TabPanels />
      </MainContainer>
      {contributed(({ layers }) => layers).map((Layer, i) => (
        <Layer key={i} />
      ))}
    </>,
    document.getElementById('app-root')!,
  );
}
