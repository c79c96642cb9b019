/**
 * Prints what the open pages show when a test fails: a fault that comes one run in fifty can't be seen again.
 * Vitest runs this file before each test file.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach } from 'vitest';
import { openPages } from './open-pages';

function describe() {
  const dialogs = document.querySelectorAll<HTMLElement>('[role="dialog"]');
  // biome-ignore lint/performance/useDomNodeTextContent: without what is hidden
  const text = (dialogs[dialogs.length - 1] ?? document.body).innerText;
  return {
    events: (window as unknown as { state?: { events: unknown[] } }).state?.events.length,
    toasts: (window as unknown as { shownToasts?: string[] }).shownToasts?.slice(-5),
    shown: text.replace(/\s+/g, ' ').slice(0, 2000),
  };
}

afterEach(async ({ task }) => {
  if (task.result?.state !== 'fail') return;
  for (const page of openPages) {
    const late = pause(10_000, 'no answer', { ref: false });
    const found = await Promise.race([page.evaluate(describe), late]).catch(String);
    console.log(`${page.url()} when the test failed:`, found);
  }
});
