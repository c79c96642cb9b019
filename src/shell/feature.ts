import type { ComponentType } from 'preact';
import type { Tab } from './tabs';
import type { TitleBarButton } from './title-bar';

export interface Shortcut {
  /** Modifiers in the order Ctrl, Alt, Shift, then `KeyboardEvent.code`: `Alt+KeyN`, `Ctrl+Shift+KeyL`. */
  keys: string;
  run: () => unknown;
}

export interface SettingsCard {
  /** Cards stand in ascending order. */
  order: number;
  Card: ComponentType;
}

export type StartStep = () => unknown;

/** What a feature adds to the program. `app.tsx` lists the features; each phase runs in that order. */
export interface Feature {
  name: string;
  tabs?: readonly Tab[];
  /** Modals, sheets and whatever else lies above the page. */
  layers?: readonly ComponentType[];
  /** What the sidebar's items open, by menu key. The shell has their labels and order. */
  menu?: Readonly<Record<string, () => unknown>>;
  settings?: readonly SettingsCard[];
  shortcuts?: readonly Shortcut[];
  titleBarButtons?: readonly TitleBarButton[];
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
