/** Learns prices from the workbooks of past statements, and opens a bill from one as a project. */

import { rowsOf, usedPrices } from '../model/saved-prices';
import { newProject } from '../model/storage';
import type { BoqMasterDb, BoqProject } from '../model/types';
import type { WorkbookContent } from './content';
import type { ImportJob, ImportReply } from './import-worker';
import workerScript from './import-worker.ts?inline';
import { MOST_ROWS } from './package-reader';

/** Rejects with a text for the user. */
export async function readWorkbook(
  file: File,
  withBill: boolean,
  report: (rows: number) => void,
): Promise<WorkbookContent> {
  const address = URL.createObjectURL(new Blob([workerScript], { type: 'text/javascript' }));
  const worker = new Worker(address);
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<ImportReply>) => {
        if ('rows' in data) report(data.rows);
        else if ('content' in data) resolve(data.content);
        else reject(new Error(data.error));
      };
      // It ran out of memory, say.
      worker.onerror = () => reject(new Error('파일이 너무 커서 읽지 못했습니다.'));
      worker.postMessage({ file, withBill } satisfies ImportJob);
    });
  } finally {
    worker.terminate();
    URL.revokeObjectURL(address);
  }
}

const keyOf = ({ name, spec }: { name: string; spec: string }) => `${name}|${spec ?? ''}`.toLowerCase();

/** What the list doesn't have yet; a known name and specification keeps its prices. */
function unknownAmong<T extends { name: string; spec: string }>(
  list: readonly T[],
  found: readonly T[],
): T[] {
  const known = new Set(list.map(keyOf));
  const added = found.filter((entry) => {
    if (!entry.name || known.has(keyOf(entry))) return false;
    known.add(keyOf(entry));
    return true;
  });
  if (list.length + added.length > MOST_ROWS)
    throw new Error(`단가 DB에는 ${MOST_ROWS.toLocaleString()}건까지 담을 수 있습니다.`);
  return added;
}

type Named = { id: string; name: string; spec: string };

/** The firm's own id for each record of a file that it knows by name and specification. */
function knownIds(list: readonly Named[], found: readonly Named[]): Map<string, string> {
  const known = new Map(list.map((record) => [keyOf(record), record.id]));
  const ids = new Map<string, string>();
  for (const record of found) {
    const id = known.get(keyOf(record));
    if (id) ids.set(record.id, id);
    // A second record of that name has another price.
    known.delete(keyOf(record));
  }
  return ids;
}

function withKnownIds(db: BoqMasterDb, content: WorkbookContent): WorkbookContent {
  const ids = new Map([
    ...knownIds(db.materials, content.materials),
    ...knownIds(db.unitCosts, content.unitCosts),
  ]);
  const own = (id: string) => ids.get(id) ?? id;
  const linked = <T extends { refMatId: string; refUcId: string }>(row: T): T => ({
    ...row,
    refMatId: own(row.refMatId),
    refUcId: own(row.refUcId),
  });
  return {
    ...content,
    materials: content.materials.map((material) => ({ ...material, id: own(material.id) })),
    unitCosts: content.unitCosts.map((unitCost) => ({
      ...unitCost,
      id: own(unitCost.id),
      components: unitCost.components.map(linked),
    })),
    sections: content.sections.map((section) => ({ ...section, items: section.items.map(linked) })),
  };
}

/** Adds to the database what a file has to teach. Its bill comes as a project. */
export function learnFromWorkbook(db: BoqMasterDb, found: WorkbookContent, fileName: string) {
  const content = withKnownIds(db, found);
  const materials = unknownAmong(db.materials, content.materials);
  const unitCosts = unknownAmong(db.unitCosts, content.unitCosts);
  db.materials = [...db.materials, ...materials];
  db.unitCosts = [...db.unitCosts, ...unitCosts];
  db.sources ??= [];
  if (!db.sources.includes(fileName)) db.sources.push(fileName);

  const { sections, rates, title = fileName.replace(/\.xlsx$/i, ''), client = '' } = content;
  const items = rowsOf({ sections });
  const isLinked = items.some(({ refMatId, refUcId }) => refMatId || refUcId);
  const project: BoqProject | undefined = sections.length
    ? {
        ...newProject(title),
        client,
        sections,
        ...(rates && { rates }),
        // What the file asked for holds, and where it came from.
        ...(isLinked && { prices: usedPrices(content, items) }),
      }
    : undefined;
  return { addedMat: materials.length, addedUc: unitCosts.length, project };
}
