/** The smallest program with a window, for the tests of the stand-in. */
const path = require('node:path');
const { app, BrowserWindow, ipcMain, Menu, nativeImage, safeStorage, shell, Tray } = require('electron');

// The single instance lock belongs to the user data folder, so the folder must be set before the
// lock is asked for.
app.setPath('userData', app.commandLine.getSwitchValue('user-data-dir'));
if (app.requestSingleInstanceLock({ from: 'second' })) run();
else app.quit();

function run() {
  const heard = [];
  let isQuitting = false;

  ipcMain.on('note', (_event, note) => heard.push(note));
  ipcMain.handle('heard', () => heard);
  // The event goes out before the answer, so a page hears the count first: the values 'a' and 'b'
  // send 2 and give back 'a'.
  ipcMain.handle('echo', (event, ...values) => {
    event.sender.send('echoed', values.length);
    return values[0];
  });
  ipcMain.handle('fail', () => {
    throw new Error('안 됩니다');
  });
  ipcMain.handle('protect', (_event, text) => safeStorage.encryptString(text).toString('base64'));
  ipcMain.handle('reveal', (_event, text) => safeStorage.decryptString(Buffer.from(text, 'base64')));
  ipcMain.handle('print', (event) => event.sender.printToPDF({ pageSize: 'A4', printBackground: true }));

  app.on('second-instance', (_event, argv, _folder, data) => heard.push({ argv, data }));
  // Electron fires this before it closes the windows; without the flag, the close handler below
  // would keep the window and stop the quit.
  app.on('before-quit', () => {
    isQuitting = true;
  });
  app.whenReady().then(() => {
    const window = new BrowserWindow({
      width: 900,
      height: 700,
      webPreferences: { preload: path.join(__dirname, 'bridge.js') },
    });
    window.on('close', (event) => {
      if (isQuitting) return;
      event.preventDefault();
      window.hide();
    });
    // A reload asks for the page's own address and may go on; another address is stopped and noted
    // instead.
    window.webContents.on('will-navigate', (details) => {
      if (details.url === window.webContents.getURL()) return;
      details.preventDefault();
      heard.push(details.url);
    });
    // 'about:blank' gets a small window within the program; other addresses go to the person's
    // default browser.
    window.webContents.setWindowOpenHandler(({ url }) => {
      if (url === 'about:blank')
        return { action: 'allow', overrideBrowserWindowOptions: { width: 400, height: 300 } };
      shell.openExternal(url);
      return { action: 'deny' };
    });
    window.loadFile('src/index.html');

    const tray = new Tray(nativeImage.createEmpty());
    tray.setContextMenu(Menu.buildFromTemplate([{ label: '끝내기', click: () => app.quit() }]));
  });
}
