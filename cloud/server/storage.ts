/** Files: the content lies on disk, what it is and who may write it in the database. */
import crypto from 'node:crypto';
import fs from 'node:fs/promises';
import path from 'node:path';
import type { Database } from './database.ts';
import { decodePath, json, parseBody, Refusal, type Reply, type Request } from './http.ts';

/**
 * The HTTP status is only ever 404 or 400; the finer code travels as a string in the body. For
 * example, refuse(413, …) answers 400 with statusCode "413".
 */
const refuse = (statusCode: number, error: string, message: string) =>
  new Refusal(statusCode === 404 ? 404 : 400, { statusCode: String(statusCode), error, message });

/**
 * Null in either column means no limit of that kind.
 */
interface Bucket {
  file_size_limit: number | null;
  allowed_mime_types: string[] | null;
}

/**
 * Runs only with the x-upsert header. "excluded" is the row that the insert proposed, so the
 * existing row takes over its version and metadata.
 */
const REPLACE = `on conflict (bucket_id, name) do update
  set version = excluded.version, metadata = excluded.metadata, updated_at = now()`;

/**
 * The query in upload fetches only the version; metadata is filled in readPublic alone.
 */
interface Stored {
  version: string;
  metadata: { mimetype: string; cacheControl: string };
}

/**
 * Whatever was uploaded, it must not run as a page of this server: HTML is served as text, as on the hosted
 * service, and other documents (SVG, XML) are sandboxed. The browsers' PDF viewers don't work in a sandbox.
 */
const typeHeaders = (mimetype: string): Record<string, string> => ({
  'content-type': /html/i.test(mimetype) ? 'text/plain; charset=utf-8' : mimetype,
  ...(mimetype !== 'application/pdf' && { 'content-security-policy': 'sandbox' }),
});

/**
 * Returns one handler that picks upload, remove or readPublic by path and method. A row in
 * storage.objects names its file by version, and the order of file and row changes keeps the two
 * together: a file is written before its row, and deleted after the row has let go of it.
 */
export function storageService(db: Database, folder: string) {
  // Files are named by version, not by object name, so slashes in a name make no folders here. The
  // folder itself must exist already.
  const fileOf = (version: string) => path.join(folder, version);

  const upload = async (request: Request, bucket: string, name: string): Promise<Reply> => {
    // Comes first because size and type are checked on the file inside a form, not on the request
    // around it.
    const { content, mimetype, cacheControl } = await readUpload(request);
    const { rows } = await db.asServer((tx) =>
      tx.query<Bucket>('select file_size_limit, allowed_mime_types from storage.buckets where id = $1', [
        bucket,
      ]),
    );
    if (!rows[0]) throw refuse(404, 'Bucket not found', 'Bucket not found');
    // A file of exactly the limit passes: with 1000, 1000 bytes are accepted and 1001 refused.
    if (content.length > (rows[0].file_size_limit ?? Number.POSITIVE_INFINITY)) {
      throw refuse(413, 'Payload too large', 'The object exceeded the maximum allowed size');
    }
    // Without a list the result is undefined, not false, so every type passes; an empty list
    // refuses all.
    if (rows[0].allowed_mime_types?.includes(mimetype) === false) {
      throw refuse(415, 'invalid_mime_type', `mime type ${mimetype} is not supported`);
    }
    const mayReplace = request.headers['x-upsert'] === 'true';
    const version = crypto.randomUUID();
    // Flushed to disk before the row is written, so that no committed row names content that is
    // still on its way.
    await fs.writeFile(fileOf(version), content, { flush: true });
    try {
      const replaced = await db.asCaller(request.caller, async (tx) => {
        const place = [bucket, name];
        // Must run before the insert, which overwrites the old version when it replaces the row.
        const before = await tx.query<Stored>(
          'select version from storage.objects where bucket_id = $1 and name = $2',
          place,
        );
        await tx.query(
          `insert into storage.objects (bucket_id, name, version, metadata) values ($1, $2, $3, $4)
           ${mayReplace ? REPLACE : ''}`,
          [...place, version, { mimetype, cacheControl, size: content.length }],
        );
        return before.rows[0]?.version;
      });
      // The old file goes only after the row names the new one. A reader that still holds the old
      // version finds no file and asks again in readPublic.
      if (replaced) await fs.rm(fileOf(replaced), { force: true });
      return json(200, { Key: `${bucket}/${name}`, Id: version });
    } catch (error) {
      // When the insert fails, no row names the new file, and nothing else would remove it.
      await fs.rm(fileOf(version), { force: true });
      const { code } = error as { code?: string };
      // Postgres reports 42501 for missing privileges, row-level security included, and 23505 for
      // a broken unique constraint, which here means a taken name without x-upsert.
      if (code === '42501') throw refuse(403, 'Unauthorized', 'new row violates row-level security policy');
      if (code === '23505') throw refuse(409, 'Duplicate', 'The resource already exists');
      throw error;
    }
  };

  const remove = async (request: Request, bucket: string): Promise<Reply> => {
    const { prefixes } = (await parseBody(request)) as { prefixes?: unknown };
    // The entries are compared as whole names: "a/" doesn't delete "a/b".
    if (!Array.isArray(prefixes)) throw refuse(400, 'InvalidRequest', 'No list of names');
    const removed = await db.asCaller(request.caller, (tx) =>
      tx.query<{ name: string; version: string }>(
        'delete from storage.objects where bucket_id = $1 and name = any ($2::text[]) returning name, version',
        [bucket, prefixes.map(String)],
      ),
    );
    // Names that matched no row are simply absent from the reply, and their files stay.
    for (const { version } of removed.rows) await fs.rm(fileOf(version), { force: true });
    return json(
      200,
      removed.rows.map(({ name }) => ({ bucket_id: bucket, name })),
    );
  };

  const readPublic = async (bucket: string, name: string, isSecondTry = false): Promise<Reply> => {
    const { rows } = await db.asServer((tx) =>
      tx.query<Stored>(
        `select o.version, o.metadata from storage.objects o join storage.buckets b on b.id = o.bucket_id
         where b.public and b.id = $1 and o.name = $2`,
        [bucket, name],
      ),
    );
    // A private bucket, an unknown bucket and an unknown name all end here with the same answer.
    if (!rows[0]) throw refuse(404, 'not_found', 'Object not found');
    const { version, metadata } = rows[0];
    // With nosniff the browser keeps to the declared type, so HTML sent as text stays text.
    const headers = {
      ...typeHeaders(metadata.mimetype),
      'cache-control': metadata.cacheControl,
      'x-content-type-options': 'nosniff',
    };
    try {
      return { status: 200, body: await fs.readFile(fileOf(version)), headers };
    } catch (error) {
      // A new version came in between.
      if (isSecondTry) throw error;
      // Looks the version up anew, once only: a file that is really gone ends in an error instead
      // of a loop.
      return readPublic(bucket, name, true);
    }
  };

  return (request: Request): Promise<Reply> => {
    // Split before decoding, so an encoded slash doesn't shift the parts.
    // "object/public/pics/a/b.png" gives bucket "pics" and name "a/b.png".
    const [kind, ...rest] = request.path.split('/').map(decodePath);
    const isPublic = rest[0] === 'public';
    const [bucket = '', ...names] = isPublic ? rest.slice(1) : rest;
    const name = names.join('/');
    if (kind === 'object' && bucket && name) {
      if (isPublic && ['GET', 'HEAD'].includes(request.method)) return readPublic(bucket, name);
      // POST and PUT do the same; only the x-upsert header decides whether an object may be
      // replaced.
      if (!isPublic && ['POST', 'PUT'].includes(request.method)) return upload(request, bucket, name);
    }
    if (kind === 'object' && bucket && !name && !isPublic && request.method === 'DELETE') {
      return remove(request, bucket);
    }
    throw refuse(404, 'not_found', `No such file request: ${request.method} ${request.path}`);
  };
}

/** Bytes come as they are, a browser's file object comes as a form. */
async function readUpload(request: Request) {
  const body = await request.body();
  const type = request.headers['content-type'] ?? 'application/octet-stream';
  if (!type.startsWith('multipart/form-data')) {
    return { content: body, mimetype: type, cacheControl: request.headers['cache-control'] ?? 'no-cache' };
  }
  // Response does the parsing and needs the original content type, because the form's boundary
  // stands in it.
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } })
    .formData()
    .catch(() => {
      throw refuse(400, 'InvalidRequest', 'The form is malformed');
    });
  // Text fields are strings, so the first other value is the file; further files are ignored.
  const file = [...form.values()].find((value) => typeof value !== 'string');
  if (!file) throw refuse(400, 'InvalidRequest', 'No file in the form');
  return {
    content: Buffer.from(await file.arrayBuffer()),
    mimetype: file.type || 'application/octet-stream',
    cacheControl: `max-age=${Number(form.get('cacheControl') ?? 3600) || 0}`,
  };
}
