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

const HELD = '파일이 다른 프로그램에서 열려 있거나 사용 권한이 없습니다. 확인한 뒤 다시 시도해 주세요.';
const NO_ARGUMENT = '요청에 필요한 내용이 빠져 있습니다. 화면을 다시 연 뒤 시도해 주세요.';
const FILE_PROBLEMS: Record<string, string> = {
  ENOSPC: '디스크에 빈 공간이 없습니다. 공간을 비운 뒤 다시 시도해 주세요.',
  ENOENT: '파일이나 폴더를 찾을 수 없습니다.',
  EACCES: HELD,
  EBUSY: HELD,
  EPERM: HELD,
  EROFS: HELD,
};

/** For the user: in Korean where the system only has a code for it. */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  // A server with several addresses fails once for each of them.
  if (error instanceof AggregateError) return errorText(error.errors[0]);
  return FILE_PROBLEMS[(error as NodeJS.ErrnoException).code ?? ''] ?? error.message;
}

/** No handler lets an error escape to the page: it answers a failure, or its channel's neutral value. */
export async function answerRequest(
  handlers: Handlers,
  method: RequestMethod,
  argument: unknown,
  sender: BrowserWindow | null = null,
): Promise<unknown> {
  const { channel, fallback } = channels[method];
  const handle = handlers[method] as (argument: unknown, sender: BrowserWindow | null) => unknown;
  try {
    return await handle(argument, sender);
  } catch (error) {
    console.error(`[${channel}]`, errorText(error));
    return (
      fallback ?? {
        ok: false,
        error: error instanceof TypeError && argument == null ? NO_ARGUMENT : errorText(error),
      }
    );
  }
}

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
    ipcMain.handle(entry.channel, (event, argument) =>
      answerRequest(handlers, method as RequestMethod, argument, BrowserWindow.fromWebContents(event.sender)),
    );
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
