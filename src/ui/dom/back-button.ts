/**
 * On a touch screen the browser's back button or gesture closes what was opened last; only when nothing is open
 * does it leave the page. Each open layer has an entry in the browser's history.
 */
import { useLayoutEffect } from 'preact/hooks';
import { command } from '../../core/command';
import { isTouchScreen } from '../../core/device/touch';
import { hasOwnWindow } from '../../core/host';
import { closePopover } from '../popover';
import { useLatest } from '../revision';

type Close = () => unknown;

interface Entry {
  openLayers?: number;
}

const layers: Close[] = [];
/** After a reload, the entries of the page before are still there. */
let entries = depthOf(globalThis.history?.state);
let isCatchingUp = false;
let timer: ReturnType<typeof setTimeout> | undefined;

function depthOf(state: unknown): number {
  return (state as Entry | null)?.openLayers ?? 0;
}

/** A reload in the moment in which a layer opens may lose the entry beneath it: a step back would leave the page. */
function staysHere(steps: number): boolean {
  if (!('navigation' in globalThis)) return true;
  const at = navigation.currentEntry?.index ?? 0;
  return navigation.entries()[at - steps]?.sameDocument === true;
}

function matchHistory() {
  if (isCatchingUp) return;
  while (entries < layers.length) history.pushState({ openLayers: ++entries } satisfies Entry, '');
  if (entries === layers.length) return;
  if (!staysHere(entries - layers.length)) {
    entries = layers.length;
    history.replaceState({ openLayers: entries } satisfies Entry, '');
    return;
  }
  isCatchingUp = true;
  history.go(layers.length - entries);
}

/** When one layer replaces another, the history stays as it is. */
function matchHistorySoon() {
  clearTimeout(timer);
  timer = setTimeout(matchHistory, 50);
}

function onPopState({ state }: PopStateEvent) {
  entries = depthOf(state);
  // The back button closes an open menu first, then the layer under it.
  if (!isCatchingUp && !closePopover()) for (const close of layers.slice(entries).reverse()) close();
  isCatchingUp = false;
  // A layer that asks before it closes stays open and gets its history entry back.
  matchHistorySoon();
}

const isUsed = !hasOwnWindow() && isTouchScreen();

if (isUsed) {
  window.addEventListener('popstate', onPopState);
  // `history.back()` would cancel a reload that has begun.
  window.addEventListener('beforeunload', () => clearTimeout(timer));
  if (entries) matchHistorySoon();
}

/** The back button calls `close` until the returned function is called. */
export const closeOnBack = command('closeOnBack', (close: Close) => {
  if (!isUsed) return () => {};
  const layer = () => close();
  layers.push(layer);
  matchHistorySoon();
  return () => {
    layers.splice(layers.indexOf(layer), 1);
    matchHistorySoon();
  };
});

/** For a component that is drawn, or has an `isOpen`, only while there is something to close. */
export function useBackButton(close: Close, isOpen = true): void {
  const latest = useLatest(close);
  useLayoutEffect(() => (isOpen ? closeOnBack(() => latest.current()) : undefined), [isOpen]);
}
