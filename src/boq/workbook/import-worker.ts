/** Reads a workbook beside the page, which a large one would stop for seconds. */
import { readContent, type WorkbookContent } from './content';

export interface ImportJob {
  file: File;
  withBill: boolean;
}
export type ImportReply = { rows: number } | { content: WorkbookContent } | { error: string };

const reply = (message: ImportReply) => self.postMessage(message);

self.onmessage = ({ data: { file, withBill } }: MessageEvent<ImportJob>) =>
  readContent(file, withBill, (rows) => reply({ rows })).then(
    (content) => reply({ content }),
    (error) => reply({ error: error instanceof Error ? error.message : String(error) }),
  );
