import type { ComponentType } from 'preact';

export interface Tab {
  /** One of the keys of `menu.ts`, or a new one, which gets an entry of its own. */
  key: string;
  label: string;
  /** Mounted while its tab is in front. */
  Screen: ComponentType;
  /** A count on its button in the tab strip. */
  Counter?: ComponentType;
  adminOnly?: boolean;
}

interface Shortcut {
  /** Modifiers in the order Ctrl, Alt, Shift, then `KeyboardEvent.code`: `Alt+KeyN`, `Ctrl+Shift+KeyL`. */
  keys: string;
  /** The name under which the host's system-wide shortcut arrives, such as `new-event`. */
  action?: string;
  /** Leaves the keys to a text field that has the focus. */
  notWhileTyping?: boolean;
  /** While this is false, the keys are left alone. */
  when?: () => boolean;
  run: () => unknown;
}

export interface SettingsCard {
  /** Cards stand in ascending order. */
  order: number;
  /** Draws one `Card` of the kit. */
  Card: ComponentType;
}

/** A fact that is always in sight, such as who is logged in. */
export interface HeaderChip {
  order: number;
  Chip: ComponentType;
}

export interface TitleBarButton {
  id: string;
  /** An emoji, a space and the name. */
  text: () => string;
  title: string;
  press: () => unknown;
  /** Makes it a switch. */
  active?: () => boolean;
  /** A switch that opens something else: the menu closes behind it. */
  leadsAway?: boolean;
  /** False where it could do nothing. */
  exists?: () => boolean;
  /** Stands in the bar as long as there is room. The others are always in the bar's menu. */
  inBar?: boolean;
}

/**
 * The places where a feature shows something inside a screen that isn't its own, with the props that its
 * component gets there. These belong to the main window; a form adds its places beside its own code, with
 * `declare module '../shell/feature'`.
 */
export interface Regions {
  'below-title-bar': object;
  'left-column': object;
  'sidebar-banner': object;
  'above-calendar': object;
  'above-day': object;
  'postit-board': object;
  'below-day': object;
}

export type RegionName = keyof Regions;

export type StartStep = () => unknown;

/** What a feature adds to the program. `app.tsx` lists the features; each phase runs in that order. */
export interface Feature {
  name: string;
  tabs?: readonly Tab[];
  /** Modals, sheets and whatever else lies above the page. */
  layers?: readonly ComponentType[];
  /** Modals that close with the right to see money. */
  moneyModals?: readonly string[];
  /**
   * What the sidebar, the tab strip, the widgets and the phone's tool row open, by the keys of `menu.ts`.
   * Some callers name a party.
   */
  menu?: Readonly<Record<string, (party?: string) => unknown>>;
  /** Live texts beside menu entries, by menu key. */
  menuPills?: Readonly<Record<string, () => string>>;
  settings?: readonly SettingsCard[];
  shortcuts?: readonly Shortcut[];
  titleBarChips?: readonly HeaderChip[];
  titleBarButtons?: readonly TitleBarButton[];
  phoneChips?: readonly HeaderChip[];
  regions?: { readonly [Name in RegionName]?: ComponentType<Regions[Name]> };
  PhoneHeader?: ComponentType;
  /** Before anything is drawn: fills slots, adds listeners, wraps commands (a later feature runs outermost). */
  wrap?: () => void;
  /** The host's configuration is read; the rows are not loaded yet. */
  prepare?: readonly StartStep[];
  /** The device's rows are loaded and drawn. Must not wait for the network. */
  start?: readonly StartStep[];
  /** Before the first connection, which waits for these steps. */
  beforeConnect?: readonly StartStep[];
  /** The first attempt to reach the cloud has ended, in whatever way. */
  afterConnect?: readonly StartStep[];
}
