/** The embedded PostgreSQL: opened so that acknowledged data survives, asked only in a caller's name. */
import crypto from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { PGlite, type Transaction } from '@electric-sql/pglite';
import { pgcrypto } from '@electric-sql/pglite/contrib/pgcrypto';
import { NodeFS } from '@electric-sql/pglite/nodefs';
import { log } from './log.ts';

export interface Caller {
  role: 'anon' | 'authenticated' | 'service_role';
  claims: Record<string, unknown>;
}

export interface RowChange {
  table: string;
  operation: 'INSERT' | 'UPDATE';
  record: Record<string, unknown>;
}

export interface Table {
  /** Column name to type name. */
  columns: Map<string, string>;
  key: string[];
}

export interface Database {
  tables: Map<string, Table>;
  /** Function name to its arguments, name to type. */
  functions: Map<string, { args: Map<string, string>; returnsNothing: boolean }>;
  /** Runs in one transaction with the server's own rights. */
  asServer<T>(work: (tx: Transaction) => Promise<T>): Promise<T>;
  /** Runs in one transaction with the caller's rights. */
  asCaller<T>(caller: Caller, work: (tx: Transaction) => Promise<T>): Promise<T>;
  /** Set by the change feeds; called after the commit, in the order of the commits. */
  onChanges: (changes: RowChange[]) => void;
  close(): Promise<void>;
}

/** Written data is on the disk before a commit is acknowledged: offices lose their power. */
class DurableFiles extends NodeFS {
  override async init(...args: Parameters<NodeFS['init']>) {
    const started = await super.init(...args);
    started.emscriptenOpts.preRun?.push((module) => {
      const operations = module.NODEFS.stream_ops as { fsync?: (stream: { nfd?: number }) => number };
      operations.fsync = ({ nfd }) => {
        if (nfd !== undefined) fs.fsyncSync(nfd);
        return 0;
      };
    });
    return started;
  }
}

async function openFolder(folder: string): Promise<PGlite> {
  const open = (place: string) =>
    PGlite.create({
      fs: new DurableFiles(place),
      extensions: { pgcrypto },
      startParams: [...PGlite.defaultStartParams.filter((p) => p !== '-F'), '-c', 'wal_sync_method=fsync'],
    });
  if (!fs.existsSync(folder)) {
    // Made elsewhere first: a start that is cut short leaves no half a database.
    const unfinished = `${folder}.new`;
    fs.rmSync(unfinished, { recursive: true, force: true });
    await (await open(unfinished)).close();
    fs.renameSync(unfinished, folder);
  }
  return open(folder);
}

const sqlFile = (name: string) => fs.readFileSync(new URL(name, import.meta.url), 'utf8');

/** Every table of the publication records its inserts and updates; the schema publishes no deletes. */
const WATCH = `do $$
declare
  t regclass;
begin
  for t in
    select r.prrelid from pg_publication p join pg_publication_rel r on r.prpubid = p.oid
    where p.pubname = 'supabase_realtime'
  loop
    execute format('
      create or replace trigger note_inserts after insert on %1$s referencing new table as changed
        for each statement execute function realtime.note_changes();
      create or replace trigger note_updates after update on %1$s referencing new table as changed
        for each statement execute function realtime.note_changes();
      drop trigger if exists note_deletes on %1$s', t);
  end loop;
end $$`;

const SCHEMA = [sqlFile('platform.sql'), sqlFile('../schema.sql'), WATCH];

async function applySchema(db: PGlite): Promise<void> {
  for (const part of SCHEMA) await db.exec(part);
}

/** A `Blob` that holds its content would copy these 40 MB several times. */
class Image extends Blob {
  constructor(private readonly content: Buffer<ArrayBuffer>) {
    super();
  }
  override arrayBuffer = async () => this.content.buffer;
}

/**
 * Making a database takes seconds, so that tests start from a copy made once for each state of the schema. Returns its
 * file. The whole `npm test` has it made before its first clouds start, or each of them would make it.
 */
export default async function makeCopy(): Promise<string> {
  const { version } = JSON.parse(sqlFile('../../node_modules/@electric-sql/pglite/package.json'));
  const state = crypto.hash('sha1', [version, ...SCHEMA].join());
  const folder = fileURLToPath(new URL('../../node_modules/.cache/new-database', import.meta.url));
  const file = path.join(folder, `${state}.tar`);
  if (!fs.existsSync(file)) {
    const db = await PGlite.create({ extensions: { pgcrypto } });
    await applySchema(db);
    // The templates of further databases are most of the files, and nobody makes one. It ends with a checkpoint, so that
    // no start repeats the log.
    await db.exec('update pg_database set datistemplate = false');
    for (const template of ['template0', 'template1']) await db.exec(`drop database ${template}`);
    await db.exec('checkpoint');
    const image = Buffer.from(await (await db.dumpDataDir('none')).arrayBuffer());
    await db.close();
    fs.mkdirSync(folder, { recursive: true });
    fs.writeFileSync(`${file}.${process.pid}`, image);
    fs.renameSync(`${file}.${process.pid}`, file);
  }
  return file;
}

async function openCopy(): Promise<PGlite> {
  return PGlite.create({
    loadDataDir: new Image(fs.readFileSync(await makeCopy())),
    extensions: { pgcrypto },
    // Each start fills its buffers: the usual 128 MB take longer than all the rest.
    startParams: [...PGlite.defaultStartParams, '-c', 'shared_buffers=8MB'],
  });
}

/** From here to its end the transaction has the caller's rights; `settings` are read by the rules. */
export async function become(tx: Transaction, caller: Caller, settings = {}): Promise<void> {
  const all = { ...settings, 'request.jwt.claims': JSON.stringify(caller.claims), role: caller.role };
  await tx.query('select set_config(key, value, true) from json_each_text($1)', [all]);
}

export async function openDatabase(folder: string | undefined): Promise<Database> {
  const db = folder ? await openFolder(folder) : await openCopy();
  if (folder) await applySchema(db);
  const stopUpkeep = folder ? keepUp(db) : () => {};

  const database: Database = {
    ...(await readCatalogue(db)),
    onChanges: () => {},
    asServer: (work) => db.transaction(work),
    async asCaller(caller, work) {
      let changes: RowChange[] = [];
      const result = await db.transaction(async (tx) => {
        await become(tx, caller);
        const done = await work(tx);
        const { rows } = await tx.query<{ noted: string | null }>(
          `select set_config('role', 'none', true), current_setting('realtime.changes', true) as noted`,
        );
        const statements = (rows[0]!.noted ?? '').split('\n').filter(Boolean);
        changes = statements.flatMap((list) => JSON.parse(list) as RowChange[]);
        return done;
      });
      if (changes.length) database.onChanges(changes);
      return result;
    },
    async close() {
      stopUpkeep();
      await db.close();
    },
  };
  return database;
}

/** An embedded database has no background workers: dead rows and the log grow until they are asked for. */
function keepUp(db: PGlite): () => void {
  const every = (minutes: number, statement: string) =>
    setInterval(() => {
      db.exec(statement).catch((error) => log(statement, error));
    }, minutes * 60_000);
  const timers = [every(5, 'checkpoint'), every(120, 'vacuum (analyze)')];
  return () => timers.forEach(clearInterval);
}

async function readCatalogue(db: PGlite): Promise<Pick<Database, 'tables' | 'functions'>> {
  const columns = await db.query<{ relation: string; name: string; type: string; is_key: boolean }>(`
    select c.relname as relation, a.attname as name, t.typname as type,
      coalesce(a.attnum = any (i.indkey), false) as is_key
    from pg_class c
    join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
    join pg_type t on t.oid = a.atttypid
    left join pg_index i on i.indrelid = c.oid and i.indisprimary
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r'
    order by c.relname, a.attnum`);
  const tables = new Map<string, Table>();
  for (const { relation, name, type, is_key } of columns.rows) {
    const table: Table = tables.get(relation) ?? { columns: new Map(), key: [] };
    table.columns.set(name, type);
    if (is_key) table.key.push(name);
    tables.set(relation, table);
  }
  const functions = await db.query<{ name: string; args: [name: string, type: string][]; result: string }>(`
    select p.proname as name, p.prorettype::regtype::text as result,
      (select coalesce(json_agg(json_build_array(p.proargnames[n], p.proargtypes[n - 1]::regtype)), '[]')
       from generate_series(1, p.pronargs) n) as args
    from pg_proc p where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'`);
  return {
    tables,
    functions: new Map(
      functions.rows.map(({ name, args, result }) => [
        name,
        { args: new Map(args), returnsNothing: result === 'void' },
      ]),
    ),
  };
}
