import { expect, test } from 'vitest';
import { type LearnedDb, mergeInto } from '../database/store';
import type { LearnFileTask } from './files';
import { processSingleFileTask } from './learn-file';

const emptyDb = (): LearnedDb => ({ history: new Map(), quotes: [], cases: [], workspace: 'x', unsaved: [] });
const chat = (relPath: string, sha256: string, price: string) =>
  ({
    name: 'chat.txt',
    relPath,
    sha256,
    size: 1,
    mtimeMs: 1,
    read: async () => ({
      ok: true,
      kind: 'txt',
      text: `--------------- 2026년 3월 1일 일요일 ---------------\n[누브라] [오전 10:00] 아크릴 5T 500x700 얼마인가요?\n[가나] [오전 10:01] 개당 ${price}원입니다`,
    }),
  }) as unknown as LearnFileTask;

test('a newer version of a file replaces what the older one taught, also where that is still stored', async () => {
  const db = emptyDb();
  await processSingleFileTask(chat('단가/chat.txt', 'old', '30,000'), db);
  await processSingleFileTask(chat('다른/chat.txt', 'other', '50,000'), db);
  const stored = { ...db, history: [...db.history], cases: [...db.cases] };
  await processSingleFileTask(chat('단가/chat.txt', 'new', '40,000'), db);
  mergeInto(db, stored);
  expect(db.cases.map(({ source_hash }) => source_hash)).toEqual(['other', 'new']);
});
