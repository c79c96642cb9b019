/** The desktop host's copy: a store file, and a journal that takes the changed rows. */
import { STORE_UNREADABLE } from '../../../main/channels';
import { hostBridge } from '../host';
import { state } from '../state';
import { showToast } from '../toast';
import { LIST_OF_TABLE, type StoreHead, type StoreSnapshot, SYNCED_TABLES } from '../types';
import { parseJson } from '../values/json';
import type { RowWrite } from './changes';
import { listsOf } from './merge';
import { confirmWrites, type Session } from './session';

export const hasHostFile = () => Boolean(hostBridge()?.saveLocalDb);

async function askHost(form: 'head' | 'text') {
  try {
    const answer = await hostBridge()?.loadLocalDb?.(form);
    if (answer === STORE_UNREADABLE) return answer;
    return typeof answer === 'string'
      ? parseJson<StoreSnapshot>(answer)
      : ((answer ?? undefined) as StoreSnapshot | undefined);
  } catch (error) {
    console.error('[store] host file', error);
    return STORE_UNREADABLE;
  }
}

/** Of whatever workspace this PC was in last. */
export const readHostHead = (): Promise<StoreHead | typeof STORE_UNREADABLE | undefined> => askHost('head');
export const readHostStore = () => askHost('text');

function journalEntry(head: StoreHead, previous: number, writes: readonly RowWrite[]): string {
  const rows = writes.map(({ table, id, content }) => {
    const name = JSON.stringify([LIST_OF_TABLE[table], id]);
    return content ? `${name.slice(0, -1)},${content.rank},${content.json}]` : name;
  });
  return `{"previous":${previous},"head":${JSON.stringify(head)},"rows":[${rows.join(',')}]}`;
}

function wholeStore({ tracker }: Session, head: StoreHead): string {
  const lists = listsOf(state);
  const ranks = SYNCED_TABLES.map((table) => {
    const name = LIST_OF_TABLE[table];
    return [name, lists[name].map(({ id }) => tracker.entries[table].get(id)?.rank)];
  });
  return JSON.stringify({ ...head, ...lists, ranks: Object.fromEntries(ranks) });
}

/** No text is longer than about 500 MB. */
const reasonOf = (error: unknown) =>
  error instanceof RangeError
    ? '사진과 파일이 너무 많아 한 파일에 담기지 않습니다. 지금은 프로그램 안에만 저장됩니다. 오래된 일정의 사진을 지우거나 클라우드를 연결해 주세요.'
    : String(error);

let lastProblem = '';

/**
 * Sends the staged rows before it returns, or the whole store when the host has nothing to add them to.
 * `outdated`: the host's copy isn't the expected one, and the next call sends the whole store.
 */
export async function saveToHost(
  session: Session,
  head: StoreHead,
): Promise<'saved' | 'failed' | 'outdated'> {
  const { saveLocalDb, appendLocalDb } = hostBridge() ?? {};
  if (!saveLocalDb) return 'failed';
  const { host } = session;
  const writes = [...host.backlog.values()];
  const previous = appendLocalDb && host.saveCount;
  const send = async () =>
    previous ? appendLocalDb(journalEntry(head, previous, writes)) : saveLocalDb(wholeStore(session, head));
  const request = send();
  // What is staged from now on builds on the whole store.
  if (!previous) host.saveCount = head.saveCount;
  const reply = await request.catch((error) => ({ ok: false as const, error: reasonOf(error) }));
  const isOutdated = reply.ok && 'isOutdated' in reply && reply.isOutdated === true;
  if (isOutdated || (!reply.ok && !previous)) session.host = { saveCount: undefined, backlog: new Map() };
  if (isOutdated) return 'outdated';
  const problem = reply.ok ? '' : reply.error || '알 수 없는 오류';
  if (problem && problem !== lastProblem)
    showToast(`이 PC의 저장 파일에 쓰지 못했습니다: ${problem}`, 'error');
  lastProblem = problem;
  if (problem) return 'failed';
  host.saveCount = head.saveCount;
  confirmWrites(host.backlog, writes);
  return 'saved';
}
