/** Work folders, attached files and the clipboard, for a page that can't reach the disk itself. */
import fs from 'node:fs/promises';
import path from 'node:path';
import { dialog, type MessageBoxOptions, nativeImage, shell } from 'electron';
import type { Failure, OpenedFile } from '../channels';
import type { Handlers } from '../handlers';
import { host } from '../host';
import { DATA_DIR } from '../store/data-folder';
import { copyImage, readClipboard } from './file-clipboard';
import { safeFileName, unquotedPath } from './file-names';
import { askForFolder, askWhereToSave, writeUserFile } from './user-file';

const ATTACHED_DIR = path.join(DATA_DIR, 'attached_files');

const failure = (error: string): Failure => ({ ok: false, error });
const CANCELED: Failure = { ok: false, canceled: true };

/** The bytes of a Base64 data URL; nothing for any other text. */
function bytesOf(dataUrl = ''): Buffer | undefined {
  const head = /^data:[^;,]*;base64,/i.exec(dataUrl)?.[0];
  return head === undefined ? undefined : Buffer.from(dataUrl.slice(head.length), 'base64');
}

const exists = (file: string) =>
  fs.access(file).then(
    () => true,
    () => false,
  );

const holds = async (file: string, bytes: Buffer) => {
  try {
    return (await fs.stat(file)).size === bytes.length && (await fs.readFile(file)).equals(bytes);
  } catch {
    // The program that has it open lets nobody else read it.
    return false;
  }
};

/** What Windows runs, installs or mounts when it is opened, rather than showing it. */
const PROGRAM_TYPES = new Set(
  `exe com scr pif bat cmd cpl msc msi msp msix msixbundle appx appxbundle appinstaller application appref-ms
  gadget js jse vb vbe vbs ws wsc wsf wsh sct hta ps1 psm1 psd1 ps1xml psc1 py pyw jar jnlp lnk url scf inf reg
  chm hlp xll library-ms search-ms searchconnector-ms settingcontent-ms theme themepack diagcab website
  iso img vhd vhdx`.split(/\s+/),
);

/** Windows drops dots and spaces at the end of a name: "a.exe. " is a program too. */
const isProgram = (file: string) =>
  PROGRAM_TYPES.has(/\.([^.\\/]*)$/.exec(file.replace(/[. ]+$/, ''))?.[1]?.toLowerCase() ?? '');

const isNetworkPath = (file: string) => /^[\\/]{2}/.test(file);

type Opened = '파일' | '폴더';

async function isNetworkPathConfirmed(file: string, kind: Opened): Promise<boolean> {
  const question: MessageBoxOptions = {
    type: 'warning',
    title: kind === '폴더' ? '작업 폴더 열기' : '첨부파일 열기',
    message: `이 PC가 아니라 네트워크의 다른 컴퓨터에 있는 ${kind}입니다.`,
    detail: `${file}\n\n누가 보낸 ${kind}인지 확인한 뒤에 여세요.`,
    buttons: ['열기', '취소'],
    defaultId: 1,
    cancelId: 1,
  };
  const { response } = host.mainWindow
    ? await dialog.showMessageBox(host.mainWindow, question)
    : await dialog.showMessageBox(question);
  return response === 0;
}

/**
 * Puts an attachment where its program can open it. One that somebody has worked on since, or another one of
 * the same name, stays as it is.
 */
async function keepCopy(name: string, bytes: Buffer): Promise<string> {
  const { name: stem, ext } = path.parse(name);
  let file = path.join(ATTACHED_DIR, name);
  for (let n = 2; await exists(file); n++) {
    if (await holds(file, bytes)) return file;
    file = path.join(ATTACHED_DIR, `${stem} (${n})${ext}`);
  }
  writeUserFile(file, bytes);
  return file;
}

/** The picture in the format that the chosen name asks for; a photo keeps its own bytes. */
function encodeImage(dataUrl: string, file: string): Buffer {
  const image = () => nativeImage.createFromDataURL(dataUrl);
  if (/\.png$/i.test(file)) return image().toPNG();
  const isPhoto = /^data:image\/(?!png)/i.test(dataUrl);
  return (isPhoto && bytesOf(dataUrl)) || image().toJPEG(92);
}

/** Asked before the first look at a path from a colleague's row: looking already logs on to that computer. */
const declinesNetworkPath = async (file: string) =>
  isNetworkPath(file) && !(await isNetworkPathConfirmed(file, '파일'));

/** Firms keep their jobs' folders on one or two other computers: each is asked about once, until the next start. */
const knownComputers = new Set<string>();
const computerOf = (folder: string) => folder.split(/[\\/]+/, 2)[1]!.toLowerCase();

async function declinesNetworkFolder(folder: string): Promise<boolean> {
  if (!isNetworkPath(folder) || knownComputers.has(computerOf(folder))) return false;
  const isConfirmed = await isNetworkPathConfirmed(folder, '폴더');
  if (isConfirmed) knownComputers.add(computerOf(folder));
  return !isConfirmed;
}

/** Names and paths come from other members' rows, so a file that could run is only shown in its folder. */
async function openOrReveal(filePath: string): Promise<OpenedFile> {
  if (isProgram(filePath)) {
    shell.showItemInFolder(filePath);
    return { ok: true, filePath, isRevealed: true };
  }
  const problem = await shell.openPath(filePath);
  return problem ? failure(problem) : { ok: true, filePath };
}

export const fileHandlers = {
  async pickWorkFolder() {
    const folderPath = await askForFolder('작업 폴더 선택 (시안/도면/시공자료 폴더)');
    if (!folderPath) return CANCELED;
    if (isNetworkPath(folderPath)) knownComputers.add(computerOf(folderPath));
    return { ok: true, folderPath };
  },

  async openWorkFolder(argument) {
    const folder = unquotedPath(argument);
    if (!folder) return failure('폴더 경로가 비어 있습니다.');
    if (await declinesNetworkFolder(folder)) return CANCELED;
    // The path may come from another member: opening a file could run it.
    const isFolder = await fs.stat(folder).then(
      (found) => found.isDirectory(),
      () => false,
    );
    if (!isFolder) return failure('폴더를 찾을 수 없습니다. 폴더 경로인지 확인해 주세요.');
    const problem = await shell.openPath(folder);
    return problem ? failure(problem) : { ok: true };
  },

  async copyImageClipboard(dataUrl) {
    if (!dataUrl) return failure('이미지 데이터가 없습니다.');
    const image = nativeImage.createFromDataURL(dataUrl);
    if (image.isEmpty()) return failure('유효하지 않은 이미지 형식입니다.');
    await copyImage(image);
    return { ok: true };
  },

  async saveImageFile({ dataUrl, defaultName }) {
    if (!dataUrl) return failure('이미지 데이터가 없습니다.');
    const types = [
      { name: 'JPEG 이미지 (*.jpg)', extensions: ['jpg', 'jpeg'] },
      { name: 'PNG 이미지 (*.png)', extensions: ['png'] },
    ];
    const filePath = await askWhereToSave({
      title: '이미지 파일 저장',
      defaultPath: safeFileName(defaultName || `누브라AI비서_이미지_${Date.now()}.jpg`),
      // The dialog offers the first one, and may add its ending to the name.
      filters: /\.png$/i.test(defaultName ?? '') ? types.toReversed() : types,
    });
    if (!filePath) return CANCELED;
    const image = encodeImage(dataUrl, filePath);
    if (!image.length) return failure('유효하지 않은 이미지 형식입니다.');
    writeUserFile(filePath, image);
    return { ok: true, filePath };
  },

  async readClipboardFiles() {
    return { ok: true, ...(await readClipboard()) };
  },

  async openAttachedFile({ name, dataUrl, localPath }) {
    const local = unquotedPath(localPath);
    if (await declinesNetworkPath(local)) return CANCELED;
    if (local && (await exists(local))) {
      const opened = await openOrReveal(local);
      if (opened.ok || !dataUrl) return opened;
    }
    if (!dataUrl) return failure('열 수 있는 파일 데이터 또는 로컬 경로가 없습니다.');
    const bytes = bytesOf(dataUrl);
    if (!bytes) return failure('유효하지 않은 파일 데이터 형식입니다.');
    return openOrReveal(await keepCopy(safeFileName(name || `첨부파일_${Date.now()}`), bytes));
  },

  async saveAttachedFile({ name, dataUrl, localPath }) {
    const filePath = await askWhereToSave({
      title: '첨부파일 다른 이름으로 저장',
      defaultPath: safeFileName(name || `견적서_첨부파일_${Date.now()}`),
    });
    if (!filePath) return CANCELED;
    const bytes = bytesOf(dataUrl);
    const local = unquotedPath(localPath);
    if (bytes) writeUserFile(filePath, bytes);
    else if (await declinesNetworkPath(local)) return CANCELED;
    else if (local && (await exists(local))) await fs.copyFile(local, filePath);
    else return failure('저장할 파일 데이터를 찾을 수 없습니다.');
    return { ok: true, filePath };
  },

  async revealFileInFolder(argument) {
    const file = argument.trim();
    if (!file || !(await exists(file))) return failure('파일을 찾을 수 없습니다.');
    shell.showItemInFolder(file);
    return { ok: true };
  },
} satisfies Partial<Handlers>;
