/**
 * Gives the page a `host` object whose functions pass plain values and hide the IPC event.
 */
const { contextBridge, ipcRenderer } = require('electron');

contextBridge.exposeInMainWorld('host', {
  note: (value) => ipcRenderer.send('note', value),
  ask: (channel, ...values) => ipcRenderer.invoke(channel, ...values),
  onEcho: (listener) => ipcRenderer.on('echoed', (_event, count) => listener(count)),
});
