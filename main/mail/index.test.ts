/*
 * Sends mails through the page's handlers to a mail server on this machine, using the account that
 * is saved in the configuration before the tests. The tests share that server and its growing list
 * of received mails, so they look at the last entry or compare lengths instead of expecting an
 * empty list. Spies are undone after each test, or a faked temporary folder or name lookup would
 * reach into the next one.
 */
import '../../test/own-device';

import dns from 'node:dns';
import os from 'node:os';
import { app } from 'electron';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startMailServer } from '../../test/mail-server';
import { readPdf } from '../../test/pdf';
import { trustedServer } from '../../test/trusted-server';
import { saveConfig } from '../config';
import { errorText } from '../handlers';
import { mailHandlers } from '.';

let server: Awaited<ReturnType<typeof startMailServer>>;

beforeAll(async () => {
  // The program goes on without a window, as it does in the tray.
  app.on('window-all-closed', () => {});
  // The password given here has to equal the saved `smtpPass`, and the certificate's name the
  // saved `smtpHost`, or no mail gets through.
  server = await startMailServer(await trustedServer('localhost'), 'secret');
  saveConfig({
    smtpHost: 'localhost',
    smtpPort: server.port,
    smtpUser: 'sign@firm.kr',
    smtpPass: 'secret',
    smtpFromName: '',
  });
});
afterEach(() => vi.restoreAllMocks());
afterAll(() => server.stop());

const pdfHtml = `<html><head><title>x</title></head><body>
  <p class="no-print" style="height: 300cm">인쇄 미리보기</p>
  <h1 class="sheet">거래명세표</h1>
</body></html>`;

test('a document goes out as PDF behind the other files, with the account of this PC', async () => {
  const result = await mailHandlers.sendHtmlPdfEmail({
    to: 'hong@client.kr',
    pdfHtml,
    pdfFileName: ' 대성: 3월/최종.PDF',
    landscape: true,
    attachments: [{ filename: '사진.png', contentBase64: 'iVBORw==', contentType: 'image/png' }],
  });
  const { mail, login } = server.received.at(-1)!;
  expect(login).toBe('sign@firm.kr');
  // Neither the request nor the configuration names a sender, so the handler's default name
  // appears. The PDF is added last, behind the photo.
  expect(mail).toMatchObject({
    from: { value: [{ name: '거래명세표 발송', address: 'sign@firm.kr' }] },
    subject: '거래명세표 전달드립니다.',
    html: '<p>첨부된 PDF 문서를 확인해 주세요.</p>',
    attachments: [{ filename: '사진.png' }, { filename: '대성_ 3월_최종.pdf' }],
  });
  const pdf = mail.attachments[1]!.content;
  const pages = readPdf(pdf);
  // The preview paragraph is 3 m tall and would bring text and pages of its own; a single page
  // with just the heading shows that it was left out of the print.
  expect(pages.map(({ text }) => text)).toEqual(['거래명세표']);
  expect(pages[0]!.width).toBeGreaterThan(pages[0]!.height);
  expect(result).toEqual({
    ok: true,
    pdfFileName: '대성_ 3월_최종.pdf',
    pdfSizeKB: Math.round(pdf.length / 1024),
    messageId: '250 queued as 4711',
  });
});

test('without a document the mail goes out alone', async () => {
  const result = await mailHandlers.sendHtmlPdfEmail({
    to: 'hong@client.kr',
    fromName: '한빛',
    html: '<b>월말</b>',
  });
  // The file name is reported even though nothing was attached; the size of 0 is what tells that
  // there was no PDF.
  expect(result).toMatchObject({ pdfSizeKB: 0, pdfFileName: '거래명세표.pdf' });
  expect(server.received.at(-1)!.mail).toMatchObject({ html: '<b>월말</b>', attachments: [] });
});

test('the saved password is sent to no other server than its own', async () => {
  // The configured host is `localhost`. Another spelling counts as another server, even if it
  // leads to the same machine, so the password stays empty.
  const sent = mailHandlers.sendEmail({ host: '127.0.0.1', to: 'a@b.kr', subject: '', html: '' });
  await expect(sent).rejects.toThrow('앱 비밀번호가 설정되지 않았습니다');
});

test('a document that cannot be printed keeps the mail back', async () => {
  const before = server.received.length;
  // Rendering now fails with ENOENT, which `errorText` puts into Korean and `pdfOf` prefixes.
  vi.spyOn(os, 'tmpdir').mockReturnValue('/no/such/folder');
  const sent = mailHandlers.sendHtmlPdfEmail({ to: 'hong@client.kr', pdfHtml });
  await expect(sent).rejects.toThrow('PDF 생성 실패: 파일이나 폴더를 찾을 수 없습니다.');
  expect(server.received).toHaveLength(before);
});

test('a provider that none of its addresses answers for is named in the error', async () => {
  const addresses = ['127.0.0.1', '127.0.0.2'].map((address) => ({ address, family: 4 }));
  vi.spyOn(dns, 'lookup').mockImplementation(((
    _name: string,
    _options: object,
    done: (...args: unknown[]) => void,
  ) => done(null, addresses)) as never);
  const sent = mailHandlers.sendEmail({ to: 'hong@client.kr', port: 1 });
  expect(errorText(await sent.catch((error) => error))).toBe(
    'connect ECONNREFUSED 127.0.0.1:1 → 인터넷 연결과 메일 서버(SMTP) 주소를 확인해 주세요.',
  );
});
