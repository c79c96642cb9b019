/** `calendarApp` in the browser that shows the calendar of a PC without a screen. */
import { LEFT, OFFERED, RESTARTED, TAKEN, TURN } from './offered';

const RETRY_MS = 1000;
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

/** Waits for a PC that can't be reached now. Once another browser has the calendar, there is no answer. */
async function ask(method: string, argument?: unknown): Promise<unknown> {
  const body = JSON.stringify({ argument });
  for (;;) {
    try {
      const response = await fetch(`/host/${method}${run}`, { method: 'POST', body, keepalive: isLeaving });
      if (response.status === RESTARTED) location.reload();
      if ([TAKEN, RESTARTED].includes(response.status)) return new Promise(() => {});
      if (response.ok) return (await response.json()).result;
    } catch {
      // Asked again below.
    }
    if (!isLeaving && !isTaken) block('프로그램과 연결이 끊겼습니다. 다시 연결되면 이어서 쓸 수 있습니다.');
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
}

interface Row {
  id: string;
  updated_at?: string;
}
/** What the page offers to other scripts. */
interface OurPage {
  state: { workspaceId: string } & Record<string, Row[]>;
  batchUpsertToCloud(table: string, rows: readonly Row[]): Promise<unknown>;
  saveChangesNow(): Promise<void>;
}
const page = globalThis as unknown as OurPage;

/** Adds the rows of another browser's journal entry that nobody has changed since. */
function takeIn(entry: string): void {
  const { head, rows } = JSON.parse(entry) as {
    head: { workspaceId: string };
    rows: [list: string, id: string, rank?: number, row?: Row][];
  };
  if (head.workspaceId !== page.state.workspaceId) return;
  for (const [list, id, , row] of rows) {
    const known = page.state[list]?.find((each) => each.id === id);
    const table = `cal_${list.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)}`;
    if (row && !(known && (known.updated_at ?? '') >= (row.updated_at ?? '')))
      void page.batchUpsertToCloud(table, [row]);
  }
}

async function followTurn(): Promise<void> {
  for (;;) {
    const response = await fetch(`/host/${TURN}${run}`, { method: 'POST' }).catch(() => undefined);
    if (response?.status === TAKEN) break;
    if (response?.ok) {
      for (const entry of await response.json()) takeIn(entry);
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
