/** Puts `calendarApp` on the program's own pages: one method for each line of the channel table. */
import { contextBridge, ipcRenderer, webUtils } from 'electron';
import { channels, type Outcome } from './channels';

type Method = (argument?: unknown) => unknown;

function methodFor({ kind, channel }: { kind: 'request' | 'send' | 'event'; channel: string }): Method {
  if (kind === 'request') return (argument) => ipcRenderer.invoke(channel, argument);
  if (kind === 'send') return (argument) => ipcRenderer.send(channel, argument);
  return (callback) => {
    // The page's callback gets the payload alone, without Electron's event object.
    ipcRenderer.on(channel, (_event, payload) => (callback as Method)(payload));
  };
}

const methods = Object.fromEntries(
  Object.entries(channels).map(([method, entry]) => [method, methodFor(entry)]),
);

// Replaces the method made from the table, so it has to follow it. Leading spaces and capitals in
// the scheme pass; null becomes empty text and is refused without asking the host.
methods['openExternalUrl'] = async (argument): Promise<Outcome> => {
  const address = String(argument ?? '').trim();
  if (!/^https?:\/\//i.test(address)) return { ok: false, error: 'Invalid URL' };
  return ipcRenderer.invoke(channels.openExternalUrl.channel, address);
};

methods['getPathForFile'] = (file) => webUtils.getPathForFile(file as File);

// Comes last, since the page gets a copy and later additions wouldn't reach it.
contextBridge.exposeInMainWorld('calendarApp', methods);
