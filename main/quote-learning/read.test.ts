/*
 * Runs readQuoteFile on real files in a temporary folder and checks the reply for each kind of
 * file. The read helper writes a file into the learning folder and reads it back at once, so a row
 * of a table needs just a name, the content and the expected fields. The last test calls
 * readQuoteFile directly, because its paths lead out of that folder or to nothing.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { deflateSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readQuoteFile } from './read';

let home: string;
let folder: string;

beforeAll(() => {
  home = fs.mkdtempSync(path.join(os.tmpdir(), 'quotes-'));
  // The learning folder lies one level below home, so a test can put a file outside it that is
  // still removed at the end.
  folder = path.join(home, '견적서');
  fs.mkdirSync(folder);
});
afterAll(() => fs.rmSync(home, { recursive: true }));

function read(name: string, content: string | Buffer) {
  const file = path.join(folder, name);
  fs.writeFileSync(file, content);
  return readQuoteFile(folder, file);
}

/**
 * Read as UTF-8, these bytes give more than three replacement characters, which makes decodeKorean
 * turn to cp949.
 */
const KOREAN_WINDOWS = Buffer.from('b0a3c6c720b0dfc0fb208c63', 'hex');
/**
 * 0xff never occurs in UTF-8, so each one becomes one replacement character. Three of them are
 * still within the limit, and the text stays UTF-8.
 */
const BROKEN = Buffer.from([0xff]);

test.each([
  ['옛날.CSV', KOREAN_WINDOWS, { ext: '.csv', kind: 'csv', text: '간판 견적 똠' }],
  ['카톡.txt', '간판 2개', { kind: 'txt', text: '간판 2개' }],
  ['엑셀.csv', '\ufeff품명,단가', { text: '품명,단가' }],
  [
    '깨진.txt',
    Buffer.concat([Buffer.from('간판'), BROKEN, BROKEN, BROKEN]),
    { text: '간판\ufffd\ufffd\ufffd' },
  ],
  ['a.xls', 'sheet', { ext: '.xls', kind: 'excel', base64: btoa('sheet') }],
  ['a.JPEG', 'photo', { kind: 'image', mimeType: 'image/jpeg', base64: btoa('photo') }],
  ['a.webp', 'photo', { kind: 'image', mimeType: 'image/webp' }],
])('%s comes in the form that the learner needs', async (name, content, expected) => {
  expect(await read(name, content)).toMatchObject({ ok: true, ...expected });
});

/**
 * A string is deflated, while a Buffer goes in as it is, so a test can supply a stream that does
 * not inflate.
 */
const pdf = (...streams: (string | Buffer)[]) =>
  Buffer.concat([
    Buffer.from('%PDF-1.4\n'),
    ...streams.flatMap((stream) => [
      Buffer.from('<< /Filter /FlateDecode >>\nstream\r\n'),
      Buffer.isBuffer(stream) ? stream : deflateSync(stream),
      Buffer.from('\nendstream\n'),
    ]),
  ]);

test('the text of a PDF comes without its bytes', async () => {
  const photo = Buffer.from('a photo that does not inflate');
  // The doubled backslashes leave escapes for the PDF reader: the parentheses come out plain, \t
  // as a space, and the last \n leaves nothing behind.
  const page = 'BT /F1 9 Tf (한빛간판 견적서 \\(주\\)대성\\t귀하) Tj ET q BT (합계 1,250,000원\\n) Tj ET';
  expect(await read('a.pdf', pdf(photo, page))).toEqual({
    ok: true,
    ext: '.pdf',
    kind: 'pdf',
    mimeType: 'application/pdf',
    isScannedPdf: false,
    extractedText: '한빛간판 견적서 (주)대성 귀하 합계 1,250,000원',
    base64: '',
  });
});

test.each([
  ['too little text', pdf('BT (한빛간판 견적서 합계 12,000) Tj ET')],
  ['text in codes of its font', pdf(`BT <${'0041'.repeat(200)}> Tj ET`)],
  [
    'a text object without an end nearby',
    pdf(`BT ${' '.repeat(12_001)}(한빛간판 견적서 대성 귀하 1,250,000) Tj ET`),
  ],
  ['no stream', Buffer.from('%PDF-1.4')],
])('a PDF with %s is a scan and comes with its bytes', async (_what, bytes) => {
  expect(await read('scan.pdf', bytes)).toMatchObject({
    isScannedPdf: true,
    extractedText: '',
    base64: bytes.toString('base64'),
  });
});

test('nothing outside the learning folder can be read, by whatever path', async () => {
  // The name begins with that of the learning folder, so comparing the two paths as plain text
  // would take this file for one inside it.
  const secret = path.join(home, '견적서 비밀.txt');
  fs.writeFileSync(secret, 'secret');
  fs.symlinkSync(secret, path.join(folder, 'link.txt'));
  // Gives false when the read succeeds, so a file that slips through fails the comparison with the
  // message.
  const errorFor = async (file: string, from = folder) => {
    const reply = await readQuoteFile(from, file);
    return !reply.ok && reply.error;
  };
  const refused = '학습 폴더 밖에 있는 파일은 읽을 수 없습니다.';
  expect(await errorFor(secret)).toBe(refused);
  // Put together by hand, since path.join would resolve the two dots before readQuoteFile sees
  // them.
  expect(await errorFor(`${folder}/../견적서 비밀.txt`)).toBe(refused);
  expect(await errorFor(path.join(folder, 'link.txt'))).toBe(refused);
  // Without a learning folder nothing counts as inside, even a file that exists.
  expect(await errorFor(secret, '')).toBe(refused);
  expect(await errorFor(path.join(folder, '없는.txt'))).toBe('파일이 존재하지 않습니다.');
  expect(await errorFor('')).toBe('파일이 존재하지 않습니다.');
});
