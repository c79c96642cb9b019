/** Learns prices from the workbooks of past statements, and opens a bill from one as a project. */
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

/** What the list doesn't have yet; a known name and specification keeps its prices. */
function unknownAmong<T extends { name: string; spec: string }>(
  list: readonly T[],
  found: readonly T[],
): T[] {
  const keyOf = ({ name, spec }: T) => `${name}|${spec ?? ''}`.toLowerCase();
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

/** Adds to the database what a file has to teach. Its bill comes as a project. */
export function learnFromWorkbook(db: BoqMasterDb, content: WorkbookContent, fileName: string) {
  const materials = unknownAmong(db.materials, content.materials);
  const unitCosts = unknownAmong(db.unitCosts, content.unitCosts);
  db.materials = [...db.materials, ...materials];
  db.unitCosts = [...db.unitCosts, ...unitCosts];
  db.sources ??= [];
  if (!db.sources.includes(fileName)) db.sources.push(fileName);

  const { sections, rates, title = fileName.replace(/\.xlsx$/i, ''), client = '' } = content;
  const project: BoqProject | undefined = sections.length
    ? { ...newProject(title), client, sections, ...(rates && { rates }) }
    : undefined;
  return { addedMat: materials.length, addedUc: unitCosts.length, project };
}
