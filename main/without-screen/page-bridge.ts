/** `calendarApp` in the browser that shows the calendar of a PC without a screen. */
import { LIST_OF_TABLE } from '../../src/core/types';
import { LATE, type LateRows, LEFT, OFFERED, RESTARTED, TAKEN, TURN, type Turn } from './offered';

const RETRY_MS = 1000;
const pause = (ms = RETRY_MS) => new Promise((resolve) => setTimeout(resolve, ms));
/** The run of the program from which this page came. */
const { search: run } = new URL((document.currentScript as HTMLScriptElement).src);
let notice: HTMLDialogElement | undefined;

/** What is typed while the PC can't take it would be missing there: the page waits. */
function block(text: string, ...buttons: HTMLElement[]): void {
  notice?.remove();
  notice = document.createElement('dialog');
  notice.style.cssText =
    'padding: var(--space-5); border: 0; border-radius: var(--radius-lg); color: var(--text-main); background: var(--bg-solid); box-shadow: var(--shadow-2); text-align: center';
  notice.addEventListener('cancel', (event) => event.preventDefault());
  notice.append(text, ...buttons);
  document.body.append(notice);
  notice.showModal();
}

function unblock(): void {
  notice?.remove();
  notice = undefined;
}

/** By another browser. */
let isTaken = false;
let isLeaving = false;
addEventListener('pagehide', () => {
  isLeaving = true;
});
addEventListener('pageshow', () => {
  isLeaving = false;
});

type Row = LateRows['rows'][number][1];
/** What the page offers to other scripts. */
interface OurPage {
  state: { workspaceId: string } & Record<string, Row[]>;
  batchUpsertToCloud(table: string, rows: readonly Row[]): Promise<unknown>;
  saveChangesNow(): Promise<void>;
}
const page = globalThis as unknown as OurPage;

const SAVES = ['saveLocalDb', 'appendLocalDb'];
/** Since then the PC may have missed what was typed here. */
let savedAt = Date.now();

/** Whoever has the calendar now takes these rows in. */
async function sendLate(): Promise<void> {
  const { state } = page;
  const startedAt = Date.now();
  const rows = Object.entries(LIST_OF_TABLE).flatMap(([table, list]) =>
    (state?.[list] ?? [])
      .filter(({ updated_at }) => updated_at && Date.parse(updated_at) >= savedAt)
      .map((row): LateRows['rows'][number] => [table, row]),
  );
  if (rows.length) {
    const late: LateRows = { id: `${startedAt}${Math.random()}`, workspaceId: state.workspaceId, rows };
    const response = await fetch(`/host/${LATE}`, { method: 'POST', body: JSON.stringify(late) });
    if (!response.ok) throw new Error(`${LATE}: ${response.status}`);
  }
  savedAt = startedAt;
}

/** Waits for a PC that can't be reached now. Once another browser has the calendar, there is no answer. */
async function ask(method: string, argument?: unknown): Promise<unknown> {
  const body = JSON.stringify({ argument });
  const askedAt = Date.now();
  for (;;) {
    try {
      const response = await fetch(`/host/${method}${run}`, { method: 'POST', body, keepalive: isLeaving });
      if ([TAKEN, RESTARTED].includes(response.status)) {
        await sendLate();
        if (response.status === RESTARTED) location.reload();
        return new Promise(() => {});
      }
      if (response.ok) {
        if (SAVES.includes(method)) savedAt = askedAt;
        return (await response.json()).result;
      }
    } catch {
      // Asked again below.
    }
    if (!isLeaving && !isTaken) block('프로그램과 연결이 끊겼습니다. 다시 연결되면 이어서 쓸 수 있습니다.');
    await pause();
  }
}

/** Adds the rows of another browser that nobody has changed since. Answers what the PC has saved of them. */
async function takeIn(late: readonly LateRows[]): Promise<string[]> {
  const own = late.filter(({ workspaceId }) => workspaceId === page.state.workspaceId);
  for (const [table, row] of own.flatMap(({ rows }) => rows)) {
    const known = page.state[LIST_OF_TABLE[table as keyof typeof LIST_OF_TABLE]]?.find(
      ({ id }) => id === row.id,
    );
    if (!(known && (known.updated_at ?? '') >= (row.updated_at ?? '')))
      void page.batchUpsertToCloud(table, [row]);
  }
  try {
    await page.saveChangesNow();
    return own.map(({ id }) => id);
  } catch {
    // The page has said that the disk is full.
    await pause();
    return [];
  }
}

const isStarting = () => document.querySelector('#app-root[aria-busy]');

async function followTurn(): Promise<void> {
  while (isStarting()) await pause(100);
  let saved: string[] = [];
  for (;;) {
    const turn: Turn = { workspaceId: page.state.workspaceId, saved };
    const response = await fetch(`/host/${TURN}${run}`, {
      method: 'POST',
      body: JSON.stringify(turn),
    }).catch(() => undefined);
    if (response?.status === TAKEN) break;
    if (response?.ok) {
      saved = await takeIn(await response.json());
      continue;
    }
    // `getConfig` shows that the connection is lost, and comes back with it.
    await ask('getConfig');
    unblock();
  }
  isTaken = true;
  const button = document.createElement('button');
  button.textContent = '여기서 계속 쓰기';
  button.className = 'btn btn-primary';
  button.style.cssText = 'margin: var(--space-4) auto 0';
  button.onclick = () => location.reload();
  block('이 달력을 다른 브라우저에서 열었습니다.', button);
  await page.saveChangesNow().catch((error) => console.error('[store]', error));
  await fetch(`/host/${LEFT}${run}`, { method: 'POST' }).catch(() => undefined);
}

const methods = OFFERED.map((method) => [method, (argument?: unknown) => ask(method, argument)]);
Object.assign(globalThis, { calendarApp: Object.fromEntries(methods) });
addEventListener('load', () => void followTurn());
// It would show the page without this script while the program doesn't run.
void navigator.serviceWorker
  ?.getRegistrations()
  .then((all) => all.forEach((registration) => void registration.unregister()));
