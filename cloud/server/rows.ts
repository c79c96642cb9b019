/** Rows and functions, as the client library asks for them. */
import type { Transaction } from '@electric-sql/pglite';
import type { Database } from './database.ts';
import { column, condition, identifier, type Target } from './filters.ts';
import { decodePath, json, parseBody, Refusal, type Reply, type Request } from './http.ts';

/** A read never brings more, as on the hosted service. */
const MAX_ROWS = 1000;
/**
 * Any other key in the query is taken for a condition on a column. A new parameter has to be added
 * here, or it would be read as a filter, and would also let a DELETE without a real condition pass
 * the check in answer().
 */
const NOT_FILTERS = new Set(['select', 'order', 'limit', 'offset', 'columns', 'on_conflict']);

type Fields = Record<string, unknown>;

const refuse = (status: number, code: string, message: string, details: string | null = null) =>
  new Refusal(status, { code, message, details, hint: null });

/**
 * Returns the handler for one request: a path with `rpc/` goes to callFunction(), any other must
 * name a known table and goes to answer(). The inner calls are awaited before they are returned,
 * because otherwise their failures would get past the catch and never reach asRefusal().
 */
export function rowsService(db: Database) {
  return async (request: Request): Promise<Reply> => {
    const name = decodePath(request.path);
    try {
      if (name.startsWith('rpc/')) return await callFunction(db, request, name.slice(4));
      const table = db.tables.get(name);
      if (!table)
        throw refuse(404, 'PGRST205', `Could not find the table 'public.${name}' in the schema cache`);
      // Read before asCaller(), so that no transaction waits for the rest of a body.
      const body = ['POST', 'PATCH'].includes(request.method) ? await parseBody(request) : undefined;
      return await db.asCaller(request.caller, (tx) => answer(tx, request, { name, table }, body));
    } catch (error) {
      throw asRefusal(error, request);
    }
  };
}

async function callFunction(db: Database, request: Request, name: string): Promise<Reply> {
  const given = Object.entries((await parseBody(request)) as Fields);
  const known = db.functions.get(name);
  // An unknown argument is answered like an unknown function. One that is missing is left to
  // PostgreSQL, which may have a default for it.
  if (!known || given.some(([key]) => !known.args.has(key))) {
    const args = given.map(([key]) => key).join(', ');
    throw refuse(404, 'PGRST202', `Could not find the function public.${name}(${args}) in the schema cache`);
  }
  // A text given for a JSON argument is a JSON string: parsing it would bypass the check of its depth.
  const params = given.map(([key, value]) =>
    value === null || (typeof value === 'string' && !known.args.get(key)!.startsWith('json'))
      ? value
      : JSON.stringify(value),
  );
  // Arguments are passed by name, so their order in the body doesn't matter. Each value travels as
  // text and is cast to the declared type by PostgreSQL. The type comes from the known function,
  // not from the request.
  const args = given.map(([key], i) => `${identifier(key)} => $${i + 1}::text::${known.args.get(key)}`);
  const call = `public.${identifier(name)}(${args.join(', ')})`;
  return db.asCaller(request.caller, async (tx) => {
    if (known.returnsNothing) {
      await tx.query(`select ${call}`, params);
      return { status: 204 };
    }
    // A function that returns null gives a null body here, which is sent as the JSON word `null`.
    const { rows } = await tx.query<{ body: string | null }>(`select to_json(${call})::text as body`, params);
    return { status: 200, body: rows[0]!.body ?? 'null' };
  });
}

async function answer(tx: Transaction, request: Request, target: Target, body: unknown): Promise<Reply> {
  const { method, query, headers } = request;
  const prefer = headers.prefer ?? '';
  const params: unknown[] = [];
  // Every call adds its values to `params`, so it may run once per statement. An insert doesn't
  // call it: PostgreSQL refuses parameters that no placeholder uses. A key may occur twice, as
  // with `gt` and `lte` on one column, and both conditions count.
  const where = (): string => {
    const filters = [...query].filter(([key]) => !NOT_FILTERS.has(key));
    return filters.map(([key, text]) => ` and ${condition(target, key, text, params)}`).join('');
  };
  // `where true` lets every filter begin with `and`, and keeps the statement valid when there is
  // none.
  const from = `from public.${identifier(target.name)} t where true`;

  if (method === 'GET' || method === 'HEAD') {
    // Built once and used for both the count and the page, which share the same `params`.
    const condition = where();
    const total = prefer.includes('count=')
      ? (await tx.query<{ n: number }>(`select count(*)::int as n ${from}${condition}`, params)).rows[0]!.n
      : null;
    const offset = wholeNumber(query.get('offset')) ?? 0;
    // An offset equal to the total is an empty page, not an error, so reading an empty table from
    // 0 works. Without a count the total is unknown and nothing is refused.
    if (total !== null && offset > total) {
      const details = `An offset of ${offset} was requested, but there are only ${total} rows.`;
      throw refuse(416, 'PGRST103', 'Requested range not satisfiable', details);
    }
    const limit = Math.min(wholeNumber(query.get('limit')) ?? MAX_ROWS, MAX_ROWS);
    const source = `select ${selection(target, query)} ${from}${condition}${ordering(target, query)}`;
    const page = await collect(tx, `${source} limit ${limit} offset ${offset}`, params);
    // With offset 2000 and 300 rows found this is `2000-2299`; an empty page has no last row and
    // gives `*`.
    const range = page.count ? `${offset}-${offset + page.count - 1}` : '*';
    const reply = oneOrMany(request, page);
    return {
      ...reply,
      headers: { ...reply.headers, 'content-range': `${range}/${total ?? '*'}` },
      body: method === 'HEAD' ? '' : reply.body,
    };
  }

  // Only builds the statement and checks the columns; nothing runs until the checks below have
  // passed.
  const change =
    method === 'POST'
      ? insertion(target, query, prefer, body, params)
      : method === 'PATCH'
        ? update(target, body, params, where)
        : method === 'DELETE'
          ? { sql: `delete ${from}${where()}`, status: 200 }
          : undefined;
  if (!change) throw refuse(405, 'PGRST117', `Unsupported HTTP method: ${method}`);
  // Parameters such as `select` don't count as a condition, so a change of the whole table can't
  // slip through with one of them.
  if (method !== 'POST' && ![...query.keys()].some((key) => !NOT_FILTERS.has(key))) {
    throw refuse(400, '21000', `${method === 'PATCH' ? 'UPDATE' : 'DELETE'} requires a WHERE clause`);
  }
  const wantsRows = prefer.includes('return=representation');
  // An empty statement means there is nothing to write: an empty list of rows, or a change without
  // fields.
  if (!change.sql) return wantsRows ? json(change.status, []) : { status: change.status };
  if (!wantsRows) {
    const { affectedRows = 0 } = await tx.query(change.sql, params);
    return {
      status: method === 'POST' ? 201 : 204,
      headers: { 'content-range': `*/${prefer.includes('count=') ? affectedRows : '*'}` },
    };
  }
  // The changed rows get the name `t`, the alias that selection() also uses for a read, so one way
  // of writing columns serves both.
  const changed = await collect(
    tx,
    `select ${selection(target, query)} from t`,
    params,
    `with t as (${change.sql} returning t.*)`,
  );
  const reply = oneOrMany(request, changed);
  const total = prefer.includes('count=') ? changed.count : '*';
  return { ...reply, status: change.status, headers: { 'content-range': `*/${total}` } };
}

interface Rows {
  body: string;
  count: number;
}

/** PostgreSQL writes the JSON itself: moments, days and amounts come out as the hosted service writes them. */
async function collect(tx: Transaction, select: string, params: unknown[], before = ''): Promise<Rows> {
  // `before` stands at the very front because PostgreSQL allows a WITH that changes data only at
  // the top level. json_agg() gives null for no rows, hence the fallback to an empty list.
  const { rows } = await tx.query<Rows>(
    `${before} select coalesce(json_agg(r), '[]')::text as body, count(*)::int as count from (${select}) r`,
    params,
  );
  return rows[0]!;
}

/**
 * The client library asks for this type when it wants a single row. None or several is then an
 * error, and for one row the brackets of the list are cut off: `[{"id":"a"}]` becomes
 * `{"id":"a"}`.
 */
function oneOrMany(request: Request, { body, count }: Rows): Reply {
  if (!request.headers.accept?.includes('vnd.pgrst.object')) return { status: 200, body };
  if (count !== 1) {
    const details = `The result contains ${count} rows`;
    throw refuse(406, 'PGRST116', 'Cannot coerce the result to a single JSON object', details);
  }
  return { status: 200, body: body.slice(1, -1) };
}

function selection(target: Target, query: URLSearchParams): string {
  const wanted = query.get('select') || '*';
  return wanted === '*'
    ? 't.*'
    : wanted
        .split(',')
        .map((name) => column(target, name).sql)
        .join(', ');
}

function ordering(target: Target, query: URLSearchParams): string {
  const terms = (query.get('order') ?? '').split(',').filter(Boolean);
  const parts = terms.map((term) => {
    // `amount.desc.nullslast` is split into `amount`, `.desc` and `.nullslast`. The name is
    // matched as briefly as possible, or it would swallow the endings; a bare `amount` sorts
    // upwards.
    const [, name = '', direction = '.asc', nulls = ''] =
      /^(.+?)(\.asc|\.desc)?(\.nullsfirst|\.nullslast)?$/.exec(term) ?? [];
    const place = { '.nullsfirst': ' nulls first', '.nullslast': ' nulls last' }[nulls] ?? '';
    return `${column(target, name).sql}${direction === '.desc' ? ' desc' : ''}${place}`;
  });
  return parts.length ? ` order by ${parts.join(', ')}` : '';
}

/**
 * The result is written into the SQL as it is, so only digits get through. Nine at most keep it
 * within a 32-bit integer; `-1` is refused with 400.
 */
const wholeNumber = (text: string | null): number | undefined => {
  if (text === null) return undefined;
  if (!/^\d{1,9}$/.test(text)) throw refuse(400, 'PGRST100', `"failed to parse (${text})"`);
  return Number(text);
};

/** The columns that a written row may have; a wrong one is refused by name, as on the hosted service. */
function writtenColumns({ name, table }: Target, names: Iterable<string>): string[] {
  // Rows of a list repeat their keys, and PostgreSQL refuses a column named twice in an insert.
  return [...new Set(names)].map((key) => {
    if (!table.columns.has(key)) {
      const message = `Could not find the '${key}' column of '${name}' in the schema cache`;
      throw refuse(400, 'PGRST204', message);
    }
    return identifier(key);
  });
}

function insertion(target: Target, query: URLSearchParams, prefer: string, body: unknown, params: unknown[]) {
  const rows = (Array.isArray(body) ? body : [body]) as Fields[];
  if (rows.length === 0) return { sql: '', status: 201 };
  // Must come before the keys are read, since Object.keys() throws on null.
  if (rows.some((row) => typeof row !== 'object' || row === null)) throw refuse(400, 'PGRST102', 'Not a row');
  // The columns of all rows together. A row that lacks one of them gets null there, not the
  // column's default, because json_populate_recordset() fills the gaps from a null row.
  const columns = writtenColumns(target, rows.flatMap(Object.keys));
  if (columns.length === 0) throw refuse(400, 'PGRST102', 'A row without columns');
  params.push(JSON.stringify(rows));
  const table = `public.${identifier(target.name)}`;
  const list = columns.join(', ');
  const sql = `insert into ${table} as t (${list}) select ${list} from json_populate_recordset(null::${table}, $${params.length}::text::json)`;
  const resolution = /resolution=(merge|ignore)-duplicates/.exec(prefer)?.[1];
  if (!resolution) return { sql, status: 201 };
  // Without `on_conflict` the table's own key decides which row is the same. A merge then
  // overwrites just the columns that were sent and leaves the others as they are.
  const key = writtenColumns(target, query.get('on_conflict')?.split(',') ?? target.table.key);
  const action =
    resolution === 'ignore'
      ? 'do nothing'
      : `do update set ${columns.map((name) => `${name} = excluded.${name}`).join(', ')}`;
  return { sql: `${sql} on conflict (${key.join(', ')}) ${action}`, status: 201 };
}

function update(target: Target, body: unknown, params: unknown[], where: () => string) {
  const columns = writtenColumns(target, Object.keys(body as Fields));
  if (columns.length === 0) return { sql: '', status: 200 };
  // The body takes its place in `params` before where() adds the values of the filters.
  // `$${params.length}` below is read in between, so calling where() earlier would point it at a
  // filter's value.
  params.push(JSON.stringify(body));
  const table = `public.${identifier(target.name)}`;
  const sets = columns.map((name) => `${name} = new.${name}`).join(', ');
  const source = `json_populate_record(null::${table}, $${params.length}::text::json) new`;
  return { sql: `update ${table} t set ${sets} from ${source} where true${where()}`, status: 200 };
}

/** PostgreSQL's own refusals keep their code; the status follows from it. */
const STATUS_OF_CODE: [RegExp, number][] = [
  [/^PT\d{3}$/, 0],
  [/^23(503|505)$/, 409],
  [/^42501$/, 403],
  [/^(42883|42P01)$/, 404],
  [/^(22|23|42|21|54|P0001)/, 400],
];

function asRefusal(error: unknown, request: Request): unknown {
  const { code, detail, hint, message } = error as Record<string, string | undefined>;
  // The first pattern that fits wins, so 42501 becomes 403 before the general `42` can make it
  // 400. An error without a code finds none and is passed on as it is.
  const known = STATUS_OF_CODE.find(([pattern]) => code && pattern.test(code));
  if (error instanceof Refusal || !known) return error;
  // A missing privilege means 401 for a caller who hasn't signed in, and 403 for one who has.
  const isUnknownCaller = code === '42501' && request.caller.role === 'anon';
  // The 0 listed for `PT` codes gives way to the number in the code itself: PT429 becomes 429.
  const status = isUnknownCaller ? 401 : known[1] || Number(code!.slice(2));
  return new Refusal(status, { code, message, details: detail ?? null, hint: hint ?? null });
}
