/** Opens workbooks beside the page, which a large one would stop for seconds. */
import type * as Library from '@e965/xlsx';
import { refuseLargePackage, TOO_LARGE } from '../../core/values/unzip';
import { isPackage, readWorkbook, type Workbook } from './workbook';

export interface WorkbookJob {
  /** Of the spreadsheet library. */
  address: string;
  /** A workbook in base64, or the text of a CSV file. */
  content: string;
  isText: boolean;
}
export type WorkbookReply = Workbook | { error: 'no library' | 'unreadable' | 'too large' };

const scope = self as unknown as { XLSX?: typeof Library; importScripts(address: string): void };

const bytesOf = (base64: string) => {
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
};

async function open({ address, content, isText }: WorkbookJob): Promise<WorkbookReply> {
  try {
    if (!scope.XLSX) scope.importScripts(address);
  } catch {
    return { error: 'no library' };
  }
  try {
    if (isText) return readWorkbook(scope.XLSX!, content);
    const { buffer } = bytesOf(content);
    if (isPackage(buffer)) await refuseLargePackage(buffer);
    return readWorkbook(scope.XLSX!, buffer);
  } catch (error) {
    return { error: (error as Error).message === TOO_LARGE ? 'too large' : 'unreadable' };
  }
}

self.onmessage = async ({ data }: MessageEvent<WorkbookJob>) => self.postMessage(await open(data));
