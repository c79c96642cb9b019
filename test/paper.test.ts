import fs from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import type { HtmlDocRequest, Outcome } from '../main/channels';
import { askHost } from './bridge';
import { PATIENCE } from './patience';
import { readPdf } from './pdf';
import { type Program, startProgram } from './program';

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'paper-'));
const temporary = path.join(home, 'tmp');
const documents = path.join(home, 'Documents');
const shared = path.join(documents, '누브라AI비서_PDF공유');
fs.mkdirSync(temporary);
let program: Program;

beforeAll(async () => {
  // Both variables point into the throwaway folder, so what the program writes lands where the
  // tests can list it.
  program = await startProgram({ env: { HOME: home, TMPDIR: temporary } });
});
afterAll(async () => {
  // The program is still undefined here if its start failed; the folder is removed even then.
  await program?.stop();
  fs.rmSync(home, { recursive: true, force: true });
});
/** Whatever a request came to, its window and its file are gone when it has answered. */
afterEach(async () => {
  const { windows } = await program.standin.records();
  expect(windows.map(({ url }) => url.split('/').at(-1))).toEqual(['index.html']);
  expect(fs.readdirSync(temporary).filter((name) => name.startsWith('erp_'))).toEqual([]);
});

/**
 * The bar marked no-print is there to be missed: its word must not turn up in the text of any PDF.
 */
const sheet = (text: string, style = '') => `<!DOCTYPE html><html lang="ko">
  <head><title>견적서</title><style>@media print { .no-print { display: none } } ${style}</style></head>
  <body><div class="no-print">닫기</div><div class="quote-sheet">${text}</div></body></html>`;
const saved = <Extra>(outcome: Outcome<Extra>) => {
  if (!outcome.ok) throw new Error(outcome.error);
  return outcome;
};

it('saves a document as a PDF with real text, on the paper that the document names', async () => {
  const target = path.join(documents, '선택한 이름.pdf');
  fs.mkdirSync(documents);
  // The script would replace the price if it ran, so finding the original sum in the PDF shows
  // that it didn't.
  const html = sheet(
    '<b id="a">간판 제작 1,200,000원</b><script>a.textContent = "바뀐 금액"</script>',
    '@page { size: A4 landscape }',
  );
  // Only the second round, which leaves the option out, may open the file. That is why two saves
  // end in a single openPath below.
  for (const openAfterSave of [false, undefined]) {
    await program.standin.answerDialog({ filePath: target });
    const outcome = await askHost(program.page, 'saveHtmlAsPdf', {
      html,
      fileName: '견적/:서.PDF',
      openAfterSave,
    });
    expect(outcome).toEqual({ ok: true, filePath: target });
  }
  // A4 landscape is 297 × 210 mm, which at 72 points to 25.4 mm rounds to 842 × 595.
  expect(readPdf(fs.readFileSync(target))).toEqual([
    { width: 842, height: 595, text: '간판 제작 1,200,000원' },
  ]);
  const { dialogs, shell } = await program.standin.records();
  // The slash and the colon side by side become one underscore, and the extension is put in lower
  // case.
  expect(dialogs.at(-1)?.options['defaultPath']).toBe(path.join(documents, '견적_서.pdf'));
  expect(shell.filter(({ call }) => call === 'openPath').map((each) => each.target)).toEqual([target]);
});

it('writes nothing when the save dialog is closed or the document is empty', async () => {
  const before = (await program.standin.records()).dialogs.length;
  // White space alone counts as an empty document.
  const blank = { html: ' \n ' };
  const answers = await Promise.all([
    askHost(program.page, 'saveHtmlAsPdf', blank),
    askHost(program.page, 'shareHtmlAsPdfClipboard', blank),
    askHost(program.page, 'copyHtmlAsImageClipboard', blank),
  ]);
  expect(answers).toEqual(
    ['출력할', '변환할', '캡처할'].map((what) => ({ ok: false, error: `${what} HTML 내용이 없습니다.` })),
  );
  expect((await program.standin.records()).dialogs).toHaveLength(before);

  // An answer without a path stands for a dialog that was closed.
  await program.standin.answerDialog({});
  const closed = await askHost(program.page, 'saveHtmlAsPdf', { html: sheet('견적') });
  expect(closed).toEqual({ ok: false, canceled: true });
});

it('keeps ten documents apart that are shared at once', async () => {
  const numbers = Array.from({ length: 10 }, (_, n) => n + 1);
  const outcomes = await Promise.all(
    numbers.map((n) =>
      askHost(program.page, 'shareHtmlAsPdfClipboard', {
        html: sheet(`${n}번 거래처`),
        fileName: `명세 ${n}`,
        landscape: n % 2 === 0,
      }),
    ),
  );
  // Outcomes keep the order of the requests, so a mixed-up file shows as a wrong number or wrong
  // paper: 1 is upright, 2 is landscape.
  expect(outcomes.map((outcome) => readPdf(fs.readFileSync(saved(outcome).filePath)))).toEqual(
    numbers.map((n) => [
      { ...(n % 2 ? { width: 596, height: 843 } : { width: 843, height: 596 }), text: `${n}번 거래처` },
    ]),
  );
});

it('shares under a shortened name, and beside a PDF that is open elsewhere', async () => {
  const request = { html: sheet('거래명세표'), fileName: ` ${'가'.repeat(100)}.pdf` };
  const first = saved(await askHost(program.page, 'shareHtmlAsPdfClipboard', request));
  expect(first).toMatchObject({ fileName: `${'가'.repeat(72)}.pdf`, clipboardCopied: false });

  // A folder in its place can't be written, just like a file that another program holds.
  fs.rmSync(first.filePath);
  fs.mkdirSync(first.filePath);
  const second = saved(await askHost(program.page, 'shareHtmlAsPdfClipboard', request));
  // The second name adds the time of day in six digits, such as _235959.
  expect(second.fileName).toMatch(/^가{72}_([01]\d|2[0-3])[0-5]\d[0-5]\d\.pdf$/);
  expect(readPdf(fs.readFileSync(second.filePath))[0]?.text).toBe('거래명세표');
  expect(fs.readdirSync(shared).filter((name) => name.endsWith('.tmp'))).toEqual([]);
});

it('copies a picture of the sheet at its natural size, without the bars around it', async () => {
  // With its scale applied, the sheet would measure only 270 × 1500. The picture has to be 916
  // wide, and its height stops at 4200 although the content is 5000 high.
  const tall = sheet(
    '<div style="height: 5000px; background: #f00"></div>',
    '.quote-sheet { width: 900px; transform: scale(0.3) } .no-print { background: #00f; height: 50px }',
  );
  const cases: [HtmlDocRequest, { width: number; height: number }][] = [
    [{ html: sheet('좁은 문서') }, { width: 840, height: 1180 }],
    [
      { html: sheet('넓은 문서'), landscape: true },
      { width: 1140, height: 1180 },
    ],
    [{ html: tall }, { width: 916, height: 4200 }],
  ];
  for (const [request, size] of cases) {
    const outcome = await askHost(program.page, 'copyHtmlAsImageClipboard', request);
    expect(outcome).toEqual({ ok: true, ...size });
  }
  // The clipboard holds the last copy, so the tall sheet must stay the last case.
  const { clipboard } = await program.standin.records();
  const picture = PNG.sync.read(Buffer.from(clipboard['image/png'] ?? '', 'base64'));
  // Four bytes make a pixel, so this is the offset of the one at 20, 20. The blue bar, 50 high,
  // would cover that spot if it were still there.
  const corner = (20 * picture.width + 20) * 4;
  expect([...picture.data.subarray(corner, corner + 3)]).toEqual([255, 0, 0]);
});

it('answers when a document brings its page down', async () => {
  // A picture that never comes keeps the document open until then.
  const silent = net.createServer();
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const picture = `<img src="http://127.0.0.1:${(silent.address() as net.AddressInfo).port}/a.png">`;
  // Not awaited yet: the answer can come only after the crash below.
  const request = askHost(program.page, 'copyHtmlAsImageClipboard', { html: sheet(picture) });
  const drawing = await vi.waitUntil(async () => {
    const { windows } = await program.standin.records();
    return windows.find(({ url }) => url.includes('erp_capimg_'));
  }, PATIENCE);
  await program.standin.crashPage(drawing.id);
  expect(await request).toMatchObject({ ok: false, error: expect.stringContaining('crashed') });
  silent.close();
});

it('drags a file out with the icon, and nothing when it is gone', async () => {
  const file = path.join(home, '견적서.pdf');
  fs.writeFileSync(file, '%PDF');
  // The missing file goes first, so the single drag recorded below also shows that it started
  // none. The spaces around the second path must be trimmed.
  await askHost(program.page, 'startFileDrag', path.join(home, '없음.pdf'));
  await askHost(program.page, 'startFileDrag', ` ${file} `);
  await expect.poll(async () => (await program.standin.records()).drags).toEqual([{ file }]);
  const icon = fs.readFileSync(path.join(temporary, 'cal_pdf_drag_icon.png'));
  // A PNG holds its width at byte 16 and its height at byte 20, after the signature and the header
  // chunk's length and type.
  expect([icon.readUInt32BE(16), icon.readUInt32BE(20)]).toEqual([32, 32]);
});
