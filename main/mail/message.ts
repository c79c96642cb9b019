/** A mail as it goes over the wire: one HTML text, alone or followed by attached files. */
import { randomUUID } from 'node:crypto';
import type { MailAttachment } from '../channels';

export interface OutgoingMessage {
  from: string;
  fromName: string;
  recipients: string[];
  /** The part of the message's id that names who wrote it. */
  domain: string;
  subject: string;
  html: string;
  attachments: MailAttachment[];
}

const CRLF = '\r\n';
/** With this many bytes a header line with one encoded word stays below 76 characters. */
const WORD_BYTES = 39;

const base64 = (text: string) => Buffer.from(text).toString('base64');

/** Any text as it may stand in a header. A long one becomes several words, never cut inside a character. */
function encodeMimeWord(text: string): string {
  const words = [''];
  for (const character of text) {
    const longer = words.at(-1) + character;
    if (Buffer.byteLength(longer) > WORD_BYTES) words.push(character);
    else words[words.length - 1] = longer;
  }
  return words.map((word) => `=?UTF-8?B?${base64(word)}?=`).join(`${CRLF} `);
}

const percentEncode = (text: string) =>
  encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

/** Encoded anew, so that no line can be anything but Base64: a lone "." would end the message. */
const contentLines = (bytes: Buffer) => bytes.toString('base64').match(/.{1,76}/g) ?? [];

const htmlPart = (html: string) => [
  'Content-Type: text/html; charset=UTF-8',
  'Content-Transfer-Encoding: base64',
  '',
  ...contentLines(Buffer.from(html)),
];

function attachmentPart({ filename, contentBase64, contentType }: MailAttachment) {
  const name = filename.replace(/[\r\n"\\]/g, '_');
  const word = encodeMimeWord(name);
  return [
    `Content-Type: ${contentType || 'application/pdf'}; name="${word}"`,
    `Content-Disposition: attachment; filename="${word}"; filename*=UTF-8''${percentEncode(name)}`,
    'Content-Transfer-Encoding: base64',
    '',
    ...contentLines(Buffer.from(contentBase64, 'base64')),
  ];
}

/** The whole message with its closing "."; only the last line's end is missing. */
export function composeMessage(message: OutgoingMessage): string {
  const { from, fromName, recipients, domain, subject, html, attachments } = message;
  const headers = [
    `Date: ${new Date().toUTCString()}`,
    `From: ${encodeMimeWord(fromName || from)} <${from}>`,
    `To: ${recipients.map((address) => `<${address}>`).join(', ')}`,
    `Message-ID: <${randomUUID()}@${domain}>`,
    `Subject: ${encodeMimeWord(subject)}`,
    'MIME-Version: 1.0',
  ];
  if (!attachments.length) return [...headers, ...htmlPart(html), '.'].join(CRLF);

  const boundary = `----=_NextPart_${randomUUID().replaceAll('-', '')}`;
  const parts = [htmlPart(html), ...attachments.map(attachmentPart)];
  return [
    ...headers,
    `Content-Type: multipart/mixed; boundary="${boundary}"`,
    ...parts.flatMap((part) => ['', `--${boundary}`, ...part]),
    '',
    `--${boundary}--`,
    '.',
  ].join(CRLF);
}
