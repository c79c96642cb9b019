/** The sizes of post-its. A width is this device's own; a height goes with the post-it. */
import { command } from '../../core/command';
import { readLocal, readLocalJson, removeLocal, writeLocal } from '../../core/device/local-storage';
import type { Memo } from '../../core/types';
import { clamp } from '../../core/values/numbers';
import { zoomFactor } from '../../shell/look/themes';
import { observable, trackPointer } from '../../ui';
import { changeMemos } from '../members/change-memos';
import { postits } from './postits';
import { openTab } from './state';

const WIDTHS = 'zodaz_postit_custom_widths_v1';
const WIDTHS_RESET = 'zodaz_postit_width_bugfix_v2';
const GAP = 8;
const LEAST = { width: 130, height: 76 };
const MOST_HEIGHT = 680;
/** Older versions stored heights down to this, and smaller ones by mistake. */
const LEAST_STORED_HEIGHT = 70;

type Width = '100%' | '50%' | number;

function storedWidths(): Readonly<Record<string, Width>> {
  // An early version stored the widths of cards that it had drawn too narrow.
  if (readLocal(WIDTHS_RESET) !== '1') removeLocal(WIDTHS);
  writeLocal(WIDTHS_RESET, '1');
  const stored = readLocalJson<unknown>(WIDTHS);
  return stored && typeof stored === 'object' ? (stored as Record<string, Width>) : {};
}

export const postitWidths = observable(storedWidths());

function keepWidth(id: string, width: Width): void {
  postitWidths.patch({ [id]: width });
  writeLocal(WIDTHS, JSON.stringify(postitWidths.get()));
}

/** A card that nobody has resized takes half of the board, or all of it when it is alone. */
export function widthOf({ id }: Memo, isAlone: boolean): string {
  const width = postitWidths.get()[id] ?? (isAlone ? '100%' : '50%');
  if (width === '100%') return '100%';
  return typeof width === 'number' && width >= LEAST.width ? `${width}px` : `calc(50% - ${GAP / 2}px)`;
}

export const heightOf = ({ custom_height }: Memo): string | undefined =>
  Number(custom_height) >= LEAST_STORED_HEIGHT ? `${Number(custom_height)}px` : undefined;

export const togglePostitFullWidth = command('togglePostitFullWidth', (id: string) => {
  const tab = openTab();
  const isAlone = (tab === 'work' || tab === 'personal') && postits()[tab].length === 1;
  const isFull = (postitWidths.get()[id] ?? (isAlone && '100%')) === '100%';
  keepWidth(id, isFull ? '50%' : '100%');
});

/** Follows one of a card's grips. The card changes at once, the rows when the grip is let go. */
export function resizePostit(press: PointerEvent, id: string, axes: 'x' | 'y' | 'xy'): void {
  if (press.button !== 0) return;
  press.stopPropagation();
  const card = (press.currentTarget as Element).closest<HTMLElement>('.postit')!;
  const zoom = zoomFactor();
  const [startWidth, startHeight] = [card.offsetWidth, card.offsetHeight];
  const room = Math.max(180, card.parentElement!.clientWidth - 4);
  let [width, height]: [Width | undefined, number | undefined] = [undefined, undefined];
  trackPointer(
    press,
    (dx, dy) => {
      if (axes.includes('x')) {
        const wanted = Math.round(clamp(startWidth + dx / zoom, LEAST.width, room));
        width = wanted >= room - 6 ? '100%' : wanted;
        card.style.width = typeof width === 'number' ? `${width}px` : width;
      }
      if (axes.includes('y')) {
        height = Math.round(clamp(startHeight + dy / zoom, LEAST.height, MOST_HEIGHT));
        card.style.height = `${height}px`;
      }
    },
    () => {
      if (width !== undefined) keepWidth(id, width);
      if (height !== undefined) void changeMemos(id, { custom_height: height });
    },
  );
}
