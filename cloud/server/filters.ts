/**
 * The filter texts of the client library, `status=eq.pending` or `or=(a.eq.1,b.is.null)`, as conditions.
 * Names are looked up in the table, values become parameters: no text of a request ever becomes SQL.
 */
import type { Table } from './database.ts';
import { checkJsonDepth, Refusal } from './http.ts';

export interface Target {
  name: string;
  table: Table;
}

const COMPARISONS: Record<string, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
};
const IS: Record<string, string> = {
  null: 'is null',
  not_null: 'is not null',
  true: 'is true',
  false: 'is false',
  unknown: 'is unknown',
};

/** The database recurses into brackets and patterns, and doesn't recover from a stack overflow. */
const MAX_NESTING = 20;
const MAX_PATTERN = 200;

const unreadable = (text: string) =>
  new Refusal(400, {
    code: 'PGRST100',
    message: `"failed to parse filter (${text})"`,
    details: null,
    hint: null,
  });

/** The column as it stands in SQL, with its type. */
export function column({ name, table }: Target, wanted: string): { sql: string; type: string } {
  const type = table.columns.get(wanted);
  if (type === undefined) {
    throw new Refusal(400, {
      code: '42703',
      message: `column ${name}.${wanted} does not exist`,
      details: null,
      hint: null,
    });
  }
  return { sql: `t.${identifier(wanted)}`, type };
}

/** Only for names that the catalogue knows. */
export const identifier = (name: string) => `"${name.replaceAll('"', '""')}"`;

/** Splits at the commas of the outermost level; quotes and inner brackets hold their commas together. */
function splitList(text: string): string[] {
  const parts: string[] = [];
  let depth = 0;
  let isQuoted = false;
  let start = 0;
  for (let i = 0; i < text.length; i++) {
    const sign = text[i];
    if (isQuoted && sign === '\\') i++;
    else if (sign === '"') isQuoted = !isQuoted;
    else if (isQuoted) continue;
    else if (sign === '(') depth++;
    else if (sign === ')') depth--;
    else if (sign === ',' && depth === 0) {
      parts.push(text.slice(start, i));
      start = i + 1;
    }
    if (depth > MAX_NESTING) throw unreadable('nested too deeply');
  }
  return [...parts, text.slice(start)];
}

const unquote = (text: string) => (/^".*"$/s.test(text) ? text.slice(1, -1).replace(/\\(.)/gs, '$1') : text);

const inBrackets = (text: string): string => {
  if (!text.startsWith('(') || !text.endsWith(')')) throw unreadable(text);
  return text.slice(1, -1);
};

/** One condition: `key` names a column, or is "and", "or", "not.and", "not.or". */
export function condition(target: Target, key: string, text: string, params: unknown[]): string {
  const logic = /^(not\.)?(and|or)$/.exec(key);
  if (!logic) return comparison(target, key, text, params, false);
  const parts = splitList(inBrackets(text)).map((part) => member(target, part, params));
  return `${logic[1] ? 'not ' : ''}(${parts.join(` ${logic[2]} `)})`;
}

function member(target: Target, part: string, params: unknown[]): string {
  const group = /^((?:not\.)?(?:and|or))(\(.*\))$/s.exec(part);
  if (group) return condition(target, group[1]!, group[2]!, params);
  const dot = part.indexOf('.');
  if (dot < 1) throw unreadable(part);
  return comparison(target, unquote(part.slice(0, dot)), part.slice(dot + 1), params, true);
}

function comparison(target: Target, key: string, text: string, params: unknown[], mayQuote: boolean): string {
  const { sql, type } = column(target, key);
  const [, not, operator, value] = /^(not\.)?(\w+)\.(.*)$/s.exec(text) ?? [];
  if (operator === undefined || value === undefined) throw unreadable(text);
  const negation = not ? 'not ' : '';
  if (operator === 'is') {
    if (!Object.hasOwn(IS, value)) throw unreadable(text);
    return `${negation}(${sql} ${IS[value]})`;
  }
  if (operator === 'in') {
    const list = inBrackets(value);
    const values = list ? splitList(list).map(unquote) : [];
    if (type.startsWith('json')) values.forEach(checkJsonDepth);
    params.push(values);
    return `${negation}(${sql} = any ($${params.length}::text[]::${identifier(type)}[]))`;
  }
  if (!Object.hasOwn(COMPARISONS, operator)) throw unreadable(text);
  const plain = mayQuote ? unquote(value) : value;
  const isPattern = operator.endsWith('like');
  if (isPattern && plain.length > MAX_PATTERN) throw unreadable('the pattern is too long');
  if (type.startsWith('json')) checkJsonDepth(plain);
  params.push(isPattern ? plain.replaceAll('*', '%') : plain);
  return `${negation}(${sql} ${COMPARISONS[operator]} $${params.length}::text${isPattern ? '' : `::${identifier(type)}`})`;
}
