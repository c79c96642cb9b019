import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import jpeg from 'jpeg-js';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { askHost } from './bridge';
import { type Program, startProgram } from './program';

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'files-'));
/**
 * Writes over a file of the same name, so tests that share the folder need names of their own.
 */
const inFolder = (name: string, content: string | Buffer = '내용') => {
  const file = path.join(folder, name);
  fs.writeFileSync(file, content);
  return file;
};
const dataUrl = (type: string, content: string | Buffer) =>
  `data:${type};base64,${Buffer.from(content).toString('base64')}`;
const size = { width: 40, height: 30 };
const png = PNG.sync.write(new PNG({ ...size }));
/**
 * Four bytes for each pixel, 40 × 30 × 4 = 4800. JPEG loses detail, so after a conversion the
 * tests compare only width and height.
 */
const photo = jpeg.encode({ ...size, data: Buffer.alloc(40 * 30 * 4, 200) }, 50).data;

let program: Program;
beforeAll(async () => {
  program = await startProgram();
});
afterAll(async () => {
  // If the start failed there is no program to stop, but the folder must still go.
  await program?.stop();
  fs.rmSync(folder, { recursive: true, force: true });
});
/**
 * The record also holds files shown in their folder; these are left out.
 */
const opened = async () => {
  const { shell } = await program.standin.records();
  return shell.filter(({ call }) => call === 'openPath').map(({ target }) => target);
};

it('opens work folders, and never a file that could run', async () => {
  const runnable = inFolder('시안.exe');
  const answers: unknown[] = [];
  // In turn: a quoted path with spaces around it, an empty one, a file that exists, and a folder
  // that doesn't. The last two get the same error.
  for (const argument of [` "${folder}" `, '', runnable, path.join(folder, '없음')]) {
    answers.push(await askHost(program.page, 'openWorkFolder', argument));
  }
  const notFound = { ok: false, error: '폴더를 찾을 수 없습니다. 폴더 경로인지 확인해 주세요.' };
  expect(answers).toEqual([
    { ok: true },
    { ok: false, error: '폴더 경로가 비어 있습니다.' },
    notFound,
    notFound,
  ]);
  expect(await opened()).toEqual([folder]);
});

it('opens an attached file where it lies, or else its copy', async () => {
  const data = dataUrl('text/plain', '도면');
  const local = inFolder('도면.txt');
  // The slash and the colon of the attachment's name each become an underscore, so the name can't
  // lead into another folder.
  const copy = path.join(program.dataDir, 'attached_files', '현장_도면 2_3.txt');
  const open = (localPath: string, content?: string) =>
    askHost(program.page, 'openAttachedFile', { name: '현장/도면 2:3.txt', localPath, dataUrl: content });

  expect(await open(`'${local}'`, data)).toEqual({ ok: true, filePath: local });
  // This path doesn't exist here, so the data is written to a copy and that is opened.
  expect(await open('D:\\다른 PC\\도면.txt', data)).toEqual({ ok: true, filePath: copy });
  expect(fs.readFileSync(copy, 'utf8')).toBe('도면');
  expect((await opened()).slice(-2)).toEqual([local, copy]);

  // Once the user has changed the copy, it no longer matches the data and must not be overwritten.
  // The data goes to " (2)" instead, and the next call finds that one and makes no third.
  fs.writeFileSync(copy, '도면, 고친 것');
  const second = copy.replace('.txt', ' (2).txt');
  for (const _time of ['first', 'again']) {
    expect(await open('', data)).toEqual({ ok: true, filePath: second });
  }
  expect(fs.readFileSync(copy, 'utf8')).toBe('도면, 고친 것');
  expect(await open('', '')).toEqual({
    ok: false,
    error: '열 수 있는 파일 데이터 또는 로컬 경로가 없습니다.',
  });
  expect(await open('', 'https://example.com/도면.txt')).toEqual({
    ok: false,
    error: '유효하지 않은 파일 데이터 형식입니다.',
  });
});

it('shows what could run in its folder, and asks before it looks on another computer', async () => {
  const data = dataUrl('application/pdf', 'MZ');
  // Three disguises: a second extension behind .pdf, capitals with a trailing dot and space, and a
  // harmless name whose path is a shortcut. The declared type, PDF, must not decide.
  const programs = [
    { name: '견적서.pdf.exe', dataUrl: data },
    { name: '견적서.PS1. ', dataUrl: data },
    { name: '견적서.pdf', localPath: inFolder('견적서.lnk') },
  ];
  const before = await opened();
  for (const file of programs) {
    const answer = await askHost(program.page, 'openAttachedFile', file);
    expect(answer).toMatchObject({ ok: true, isRevealed: true });
    expect((await program.standin.records()).shell.at(-1)).toMatchObject({
      call: 'showItemInFolder',
      target: answer.ok && answer.filePath,
    });
  }
  // Response 1 declines. The data is at hand, yet after a refusal the call ends as canceled and
  // opens no copy of it.
  await program.standin.answerDialog({ response: 1 });
  const remote = { name: '견적서.pdf', localPath: '\\\\server\\share\\견적서.pdf', dataUrl: data };
  expect(await askHost(program.page, 'openAttachedFile', remote)).toEqual({ ok: false, canceled: true });
  const openWorkFolder = () => askHost(program.page, 'openWorkFolder', '\\\\server\\시안');
  await program.standin.answerDialog({ response: 1 });
  expect(await openWorkFolder()).toEqual({ ok: false, canceled: true });
  expect(await opened()).toEqual(before);
  // The same computer is asked about once.
  await program.standin.answerDialog({ response: 0 });
  // Only one answer was laid out for these two calls. Both get as far as looking for the folder,
  // which isn't there.
  for (const _time of ['first', 'again'])
    expect(await openWorkFolder()).toMatchObject({ error: expect.stringContaining('찾을 수 없습니다') });
});

it('saves attached files from their data or their place on this PC', async () => {
  const target = path.join(folder, '저장.txt');
  const cases = [
    [{ name: 'a/b.txt', dataUrl: dataUrl('text/plain', '데이터'), localPath: '' }, '데이터'],
    [{ name: 'a/b.txt', localPath: inFolder('원본.txt', '원본') }, '원본'],
  ] as const;
  // Both cases save to the same target, so the second also shows that an existing file is
  // replaced.
  for (const [file, content] of cases) {
    await program.standin.answerDialog({ filePath: target });
    expect(await askHost(program.page, 'saveAttachedFile', file)).toEqual({ ok: true, filePath: target });
    expect(fs.readFileSync(target, 'utf8')).toBe(content);
  }
  // The name offered in the dialog is cleaned as well: a/b.txt becomes a_b.txt.
  expect((await program.standin.records()).dialogs.at(-1)?.options['defaultPath']).toBe('a_b.txt');
  await program.standin.answerDialog({ filePath: target });
  expect(await askHost(program.page, 'saveAttachedFile', { name: 'a.txt', localPath: 'D:\\없음' })).toEqual({
    ok: false,
    error: '저장할 파일 데이터를 찾을 수 없습니다.',
  });
  // This call needs two answers: a place to save to, and a no to looking on the other computer.
  for (const answer of [{ filePath: target }, { response: 1 }]) await program.standin.answerDialog(answer);
  const remote = { name: 'a.txt', localPath: '\\\\server\\share\\a.txt' };
  expect(await askHost(program.page, 'saveAttachedFile', remote)).toEqual({ ok: false, canceled: true });
});

it('saves a picture in the format that its new name asks for', async () => {
  // Gives back the bytes written, or the error text when nothing was saved.
  const save = async (name: string, picture: string) => {
    const filePath = path.join(folder, name);
    await program.standin.answerDialog({ filePath });
    const outcome = await askHost(program.page, 'saveImageFile', { dataUrl: picture });
    return outcome.ok ? fs.readFileSync(filePath) : outcome.error;
  };
  // When format and name agree, the bytes are written untouched; encoding them again would change
  // them.
  expect(await save('a.jpg', dataUrl('image/jpeg', photo))).toEqual(photo);
  // The ending counts in capitals too. The PNG reader throws on JPEG bytes, so reading the result
  // proves it was converted, not just renamed.
  expect(PNG.sync.read((await save('b.PNG', dataUrl('image/jpeg', photo))) as Buffer)).toMatchObject(size);
  expect(jpeg.decode((await save('c.jpg', dataUrl('image/png', png))) as Buffer)).toMatchObject(size);
  expect(await save('d.png', dataUrl('image/webp', 'RIFF'))).toBe('유효하지 않은 이미지 형식입니다.');
  expect(fs.existsSync(path.join(folder, 'd.png'))).toBe(false);
});

it('reads what was copied elsewhere: one file, a picture, a text', async () => {
  // 4.5 × 1024 × 1024 bytes. A file of just this size comes with its data; one byte more, and only
  // its path and details come.
  const limit = 4_718_592;
  // Windows hands over a copied file as its path in UTF-16 with a closing zero character; base64
  // carries these bytes as text.
  const copiedFile = (file: string) => ({
    'electron application/osclipboard;format="FileNameW"': Buffer.from(`${file}\0`, 'utf16le').toString(
      'base64',
    ),
  });
  const read = async (copied: Record<string, string>) => {
    await program.standin.copyElsewhere(copied);
    const outcome = await askHost(program.page, 'readClipboardFiles');
    return outcome.ok ? outcome : expect.fail(outcome.error);
  };
  const small = inFolder('도면.PDF', Buffer.alloc(limit));
  const { files } = await read(copiedFile(small));
  expect(files).toEqual([
    {
      name: '도면.PDF',
      ext: '.pdf',
      size: limit,
      type: 'file',
      localPath: small,
      dataUrl: dataUrl('application/pdf', Buffer.alloc(limit)),
    },
  ]);
  const large = inFolder('현장.jpg', Buffer.alloc(limit + 1));
  expect((await read(copiedFile(large))).files).toMatchObject([
    { size: limit + 1, type: 'image', dataUrl: '' },
  ]);
  expect((await read(copiedFile(folder))).files).toEqual([]);

  // With a picture and a text copied together, both come back, the PNG turned into a JPEG.
  const screenshot = await read({ 'image/png': png.toString('base64'), 'text/plain': '메모' });
  expect(screenshot).toMatchObject({ files: [], text: '메모' });
  const [head, picture = ''] = screenshot.imageDataUrl.split(',');
  expect(head).toBe('data:image/jpeg;base64');
  expect(jpeg.decode(Buffer.from(picture, 'base64'))).toMatchObject(size);
});

it('copies a picture, and refuses what is none', async () => {
  expect(await askHost(program.page, 'copyImageClipboard', dataUrl('image/jpeg', photo))).toEqual({
    ok: true,
  });
  const { clipboard } = await program.standin.records();
  // The JPEG has to reach the clipboard as a PNG. If none is there, the empty buffer makes the
  // reader throw.
  expect(PNG.sync.read(Buffer.from(clipboard['image/png'] ?? '', 'base64'))).toMatchObject(size);
  // The label says PNG but the bytes are no picture, so the label alone isn't enough.
  expect(await askHost(program.page, 'copyImageClipboard', dataUrl('image/png', 'no'))).toEqual({
    ok: false,
    error: '유효하지 않은 이미지 형식입니다.',
  });
});

it('picks a work folder and shows a file in its place', async () => {
  await program.standin.answerDialog({ filePaths: [folder] });
  expect(await askHost(program.page, 'pickWorkFolder')).toEqual({ ok: true, folderPath: folder });
  // An answer without paths stands for a dialog closed with nothing picked.
  await program.standin.answerDialog({});
  expect(await askHost(program.page, 'pickWorkFolder')).toEqual({ ok: false, canceled: true });

  const file = inFolder('보기.txt');
  expect(await askHost(program.page, 'revealFileInFolder', ` ${file}`)).toEqual({ ok: true });
  expect((await program.standin.records()).shell.at(-1)).toEqual({ call: 'showItemInFolder', target: file });
  expect(await askHost(program.page, 'revealFileInFolder', `${file}.bak`)).toEqual({
    ok: false,
    error: '파일을 찾을 수 없습니다.',
  });
});
