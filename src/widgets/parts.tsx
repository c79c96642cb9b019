import type { ComponentChildren } from 'preact';
import { formatKRWShort, formatWon } from '../core/values/money';
import { isOnMenu, studioSidebarNav } from '../shell/navigation';
import { shownFigures } from './shown-figures';

/** Keeps a line's height while its figure is unknown. */
const BLANK = '\u00a0';

type TallyName = 'revenue' | 'receivables' | 'payables' | 'unpaidBills';

export function fullAmount(name: TallyName) {
  const figures = shownFigures();
  if (!figures) return BLANK;
  return figures.isFinancePermitted ? formatWon(figures[name].sum) : '🔒 잠금중';
}

export function shortAmount(name: TallyName) {
  const figures = shownFigures();
  if (!figures) return BLANK;
  return figures.isFinancePermitted ? formatKRWShort(figures[name].sum) || '0원' : '잠금';
}

export const countOf = (name: TallyName) => shownFigures()?.[name].count ?? 0;

/** Without the right there is nothing to count, which isn't the same as none. */
export const countText = (name: TallyName, say: (count: number) => string) =>
  shownFigures()?.isFinancePermitted === false ? '대표·관리자 전용' : say(countOf(name));

interface TileProps {
  /** The menu key that a click opens. */
  to: string;
  party?: string;
  class: string;
  title?: string;
  children: ComponentChildren;
}

/** A figure that leads to its screen, if the program has that screen. */
export const Tile = ({ to, party, title, ...rest }: TileProps) =>
  isOnMenu(to) ? (
    <button title={title} onClick={() => studioSidebarNav(to, party)} {...rest} />
  ) : (
    <div {...rest} />
  );

export const MenuLink = (props: TileProps) => (isOnMenu(props.to) ? <Tile {...props} /> : null);
