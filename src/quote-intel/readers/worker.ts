/** Opens workbooks beside the page, which a large one would stop for seconds. */
import type * as Library from '@e965/xlsx';
import { readSheets, type Sheet } from './workbook';

export interface WorkbookJob {
  /** Of the spreadsheet library. */
  address: string;
  content: ArrayBuffer | string;
}
export type WorkbookReply = { sheets: Sheet[] } | { error: 'no library' | 'unreadable' };

const scope = self as unknown as { XLSX?: typeof Library; importScripts(address: string): void };

function open({ address, content }: WorkbookJob): WorkbookReply {
  try {
    if (!scope.XLSX) scope.importScripts(address);
  } catch {
    return { error: 'no library' };
  }
  try {
    return { sheets: readSheets(scope.XLSX!, content) };
  } catch {
    return { error: 'unreadable' };
  }
}

self.onmessage = ({ data }: MessageEvent<WorkbookJob>) => self.postMessage(open(data));
