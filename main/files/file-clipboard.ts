/** Files and pictures on the system's clipboard. */
import { execFile } from 'node:child_process';
import fs from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { ClipboardItem, clipboard, type NativeImage, nativeImage } from 'electron';
import type { ClipboardFileEntry } from '../channels';
import { errorText } from '../handlers';

/** A larger file comes with its path only: the page keeps the data inside its records. */
const DATA_LIMIT = 4.5 * 1024 * 1024;

/** The Windows clipboard format with the path of the copied file, as UTF-16 text. */
const COPIED_FILE = 'electron application/osclipboard;format="FileNameW"';

const MIME_TYPES: Record<string, string> = {
  '.pdf': 'application/pdf',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.xls': 'application/vnd.ms-excel',
  '.csv': 'text/csv',
  '.hwp': 'application/x-hwp',
  '.hwpx': 'application/x-hwpx',
  '.doc': 'application/msword',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.txt': 'text/plain',
  '.zip': 'application/zip',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

async function describeFile(file: string): Promise<ClipboardFileEntry> {
  const { size } = await fs.stat(file);
  const ext = path.extname(file).toLowerCase();
  const mime = MIME_TYPES[ext] ?? 'application/octet-stream';
  return {
    name: path.basename(file),
    ext,
    size,
    type: mime.startsWith('image/') ? 'image' : 'file',
    localPath: file,
    dataUrl: size <= DATA_LIMIT ? `data:${mime};base64,${await fs.readFile(file, 'base64')}` : '',
  };
}

async function readCopied(format: typeof COPIED_FILE | 'image/png' | 'text/html') {
  const [item] = (await clipboard.has(format)) ? await clipboard.read() : [];
  return item?.getType(format);
}

async function readCopiedFile(): Promise<ClipboardFileEntry[]> {
  const copied = await readCopied(COPIED_FILE);
  if (!copied) return [];
  const bytes = Buffer.from(await copied.arrayBuffer());
  // Behind the path's end the clipboard may hold what lay in that memory before.
  const file = bytes.toString('utf16le').split('\0', 1)[0]?.trim();
  if (!file || !(await fs.stat(file)).isFile()) return [];
  return [await describeFile(file)];
}

async function readCopiedImage(): Promise<string> {
  const copied = await readCopied('image/png');
  if (!copied) return '';
  const image = nativeImage.createFromBuffer(Buffer.from(await copied.arrayBuffer()));
  return image.isEmpty() ? '' : `data:image/jpeg;base64,${image.toJPEG(86).toString('base64')}`;
}

/** One part that can't be read leaves the others usable. */
async function orEmpty<Part>(part: Promise<Part>, empty: Part): Promise<Part> {
  try {
    return await part;
  } catch (error) {
    console.error('[clipboard-read-files]', errorText(error));
    return empty;
  }
}

const readCopiedHtml = async () => (await readCopied('text/html'))?.text() ?? '';

export async function readClipboard() {
  const [files, imageDataUrl, text, html] = await Promise.all([
    orEmpty(readCopiedFile(), []),
    orEmpty(readCopiedImage(), ''),
    orEmpty(clipboard.readText(), ''),
    orEmpty(readCopiedHtml(), ''),
  ]);
  return { files, imageDataUrl, text, html };
}

export function copyImage(image: NativeImage): Promise<void> {
  const png = new Blob([new Uint8Array(image.toPNG())], { type: 'image/png' });
  return clipboard.write([new ClipboardItem({ 'image/png': png })]);
}

/** Copy and link (5), which chat programs and the file manager take as an ordinary copied file. */
const CLIPBOARD_SCRIPT = `
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Windows.Forms
$files = New-Object System.Collections.Specialized.StringCollection
[void]$files.Add($env:CLIPBOARD_FILE)
$data = New-Object System.Windows.Forms.DataObject
$data.SetFileDropList($files)
$data.SetData('Preferred DropEffect', [System.IO.MemoryStream]::new([byte[]](5, 0, 0, 0)))
[System.Windows.Forms.Clipboard]::SetDataObject($data, $true, 12, 60)
if ([System.Windows.Forms.Clipboard]::GetFileDropList().Count -ge 1) { Write-Output 'CLIP_OK' }
`;

/** The path travels in the environment: whatever the file is called, the script stays the same. */
export function clipboardFileCommand(file: string, environment: NodeJS.ProcessEnv) {
  return {
    program: path.win32.join(
      environment.SystemRoot ?? 'C:\\Windows',
      'System32\\WindowsPowerShell\\v1.0\\powershell.exe',
    ),
    args: [
      '-NoProfile',
      '-NonInteractive',
      '-STA',
      '-EncodedCommand',
      Buffer.from(CLIPBOARD_SCRIPT, 'utf16le').toString('base64'),
    ],
    env: { ...environment, CLIPBOARD_FILE: file },
  };
}

/** Puts a file on the clipboard as the file manager would; true when it was read back from there. */
export async function copyFile(file: string): Promise<boolean> {
  if (process.platform !== 'win32') return false;
  const { program, args, env } = clipboardFileCommand(file, process.env);
  try {
    const { stdout } = await promisify(execFile)(program, args, { env, windowsHide: true, timeout: 10_000 });
    return stdout.includes('CLIP_OK');
  } catch (error) {
    console.error('[share-html-as-pdf-clipboard]', errorText(error));
    return false;
  }
}
