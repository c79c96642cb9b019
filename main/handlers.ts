/** Puts the services' handlers behind the channels of the bridge. */
import { BrowserWindow, ipcMain } from 'electron';
import {
  type ArgumentOf,
  channels,
  type EventMethod,
  type RequestMethod,
  type ResultOf,
  type SendMethod,
} from './channels';

export type Handlers = {
  [M in RequestMethod]: (
    argument: ArgumentOf<M>,
    sender: BrowserWindow | null,
  ) => ResultOf<M> | Promise<ResultOf<M>>;
} & {
  [M in SendMethod]: (argument: ArgumentOf<M>, sender: BrowserWindow | null) => void;
};

export const errorText = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** No handler lets an error escape to the page: it answers a failure, or its channel's neutral value. */
export function registerHandlers(handlers: Handlers): void {
  for (const [method, entry] of Object.entries(channels)) {
    if (entry.kind === 'event') continue;
    const handle = handlers[method as RequestMethod] as (argument: unknown, sender: unknown) => unknown;
    if (entry.kind === 'send') {
      ipcMain.on(entry.channel, (event, argument) => {
        try {
          handle(argument, BrowserWindow.fromWebContents(event.sender));
        } catch (error) {
          console.error(`[${entry.channel}]`, errorText(error));
        }
      });
      continue;
    }
    ipcMain.handle(entry.channel, async (event, argument) => {
      try {
        return await handle(argument, BrowserWindow.fromWebContents(event.sender));
      } catch (error) {
        console.error(`[${entry.channel}]`, errorText(error));
        return 'fallback' in entry && entry.fallback !== undefined
          ? entry.fallback
          : { ok: false, error: errorText(error) };
      }
    });
  }
}

/** Sends a host event to a window's page; a window that is gone hears nothing. */
export function emit<M extends EventMethod>(
  window: BrowserWindow | null | undefined,
  method: M,
  ...payload: ArgumentOf<M> extends void ? [] : [ArgumentOf<M>]
): void {
  if (window && !window.isDestroyed()) window.webContents.send(channels[method].channel, ...payload);
}
