/** The page's side of the worker, which starts with the first workbook. */
import { TOO_LARGE } from '../../core/values/unzip';
import { libraryUrl } from '../../ui/libraries';
import type { Workbook } from './workbook';
import type { WorkbookJob, WorkbookReply } from './worker';

const PROBLEMS = {
  'no library': '엑셀을 읽는 구성 파일이 없습니다. 프로그램을 다시 설치해 주세요.',
  unreadable: '엑셀 파일을 열지 못했습니다. 암호가 걸렸거나 손상된 파일인지 확인해 주세요.',
  'too large': TOO_LARGE,
};

let worker: Worker | undefined;
let last: Promise<unknown> = Promise.resolve();

async function ask(job: WorkbookJob): Promise<Workbook> {
  // The page doesn't prepare its script at each start.
  const { default: WorkbookWorker } = await import('./worker?worker&inline');
  const asked: Worker = worker ?? new WorkbookWorker();
  worker = asked;
  return new Promise((resolve, reject) => {
    asked.onmessage = ({ data }: MessageEvent<WorkbookReply>) =>
      'sheets' in data ? resolve(data) : reject(new Error(PROBLEMS[data.error]));
    // It ran out of memory, say: the next workbook gets another one.
    asked.onerror = () => {
      asked.terminate();
      worker = undefined;
      reject(new Error(PROBLEMS.unreadable));
    };
    asked.postMessage(job);
  });
}

/** A workbook in base64 or the text of a CSV file, one after the other. Rejects with a text for the user. */
export function openWorkbook(content: string, isText: boolean): Promise<Workbook> {
  const workbook = last.then(() => ask({ address: libraryUrl('XLSX', 'script'), content, isText }));
  last = workbook.catch(() => {});
  return workbook;
}
