/**
 * What the learner adds while it runs. A large database would take longer to write than a file to learn, so the
 * additions are appended here and put into its files before these are next read.
 */
import fs from 'node:fs';
import path from 'node:path';
import { parseJson } from '../../src/core/values/json';
import type { Outcome, QuoteLearnDb } from '../channels';
import { errorText } from '../handlers';

type Additions = Partial<QuoteLearnDb>;

export function appendTo(journal: string, additions: Additions): Outcome {
  try {
    fs.mkdirSync(path.dirname(journal), { recursive: true });
    // The line break comes first: a line that was cut short must not spoil the next one.
    fs.appendFileSync(journal, `\n${JSON.stringify(additions)}`, { flush: true });
    return { ok: true };
  } catch (error) {
    console.error('[QuoteLearn] write err:', (error as Error).message);
    return { ok: false, error: errorText(error) };
  }
}

function readLines(journal: string): Additions[] {
  if (!fs.existsSync(journal)) return [];
  const lines = fs.readFileSync(journal, 'utf8').split('\n');
  // The power may have gone off in the middle of one: its sources are learned again.
  return lines.flatMap((line) => parseJson<Additions>(line) ?? []);
}

/** The database with its additions; nothing when there are none. */
export function withAdditions(db: QuoteLearnDb, journal: string): QuoteLearnDb | undefined {
  const lines = readLines(journal);
  if (!lines.length) return undefined;
  const { history, quotesMaster, subcontract } = structuredClone(db);
  let { pricingSummary } = db;
  const records = Array.isArray(subcontract.all_records) ? subcontract.all_records : [];
  for (const line of lines) {
    // The history is written last, so what it has is in the other files too.
    const entries = Object.entries(line.history ?? {});
    const isMerged = ([key, entry]: (typeof entries)[number]) =>
      history[key] !== undefined && history[key]['parsedAt'] === entry['parsedAt'];
    if (entries.length && entries.every(isMerged)) continue;
    Object.assign(history, line.history);
    quotesMaster.push(...(line.quotesMaster ?? []));
    records.push(...(line.subcontract?.all_records ?? []));
    pricingSummary = line.pricingSummary ?? pricingSummary;
  }
  return {
    history,
    quotesMaster,
    pricingSummary,
    subcontract: { ...subcontract, total_quote_cases: records.length, all_records: records },
  };
}
