/*
 * Pins down the import rules and the search for screens that read all events. Both functions judge
 * plain text, so the paths and snippets here need not exist as files.
 */
import { expect, test } from 'vitest';
import { readsAllEvents, refusalOf } from './layers.mjs';

// The third value is only a part of the expected message, enough to tell which rule refused.
test.each([
  ['core/rows.ts', 'books/party/master', 'core'],
  ['books/profile.ts', 'ui/draft', 'books'],
  ['ui/button.tsx', 'books/rules/amounts', 'ui'],
  ['shell/menu.ts', 'calendar/views', 'shell'],
  ['calendar/views.ts', 'ocr/studio/open', 'stands above'],
  ['calendar/views.ts', 'quotes/studio/open', 'stands above'],
  ['a-new-feature/screen.tsx', 'calendar/views', 'no place in the order'],
  ['quotes/studio/open.ts', 'giro', 'index'],
  ['quotes/studio/open.ts', 'giro/index', 'index'],
  ['boq/window.tsx', 'core/state', 'script of its own'],
  ['calendar/views.ts', 'boq/engine', 'script of its own'],
])('%s may not import %s', (from, to, reason) => expect(refusalOf(from, to)).toContain(reason));

// `ui` passes without a file name because the ban on a bare folder spares the lower layers, and
// `app.tsx` because it lies in no folder.
test.each([
  ['core/rows.ts', 'core/values/dates'],
  ['quotes/studio/open.ts', 'giro/centre'],
  ['calendar/screen.tsx', 'ui'],
  ['ai-secretary/actions.ts', 'ocr/studio/open'],
  ['app.tsx', 'ocr'],
  ['boq/window.tsx', 'ui/button'],
])('%s may import %s', (from, to) => expect(refusalOf(from, to)).toBeUndefined());

// The last case takes `events` from another object, though `state` follows later.
test.each([
  ['state.events.filter(isOpen)', true],
  ['const { clients, events } = state;', true],
  ["rowsOf('cal_events').length", true],
  ['const { events } = settlement; state.clients.map(nameOf)', false],
])('a screen with "%s" reads all events: %s', (text, reads) => expect(readsAllEvents(text)).toBe(reads));
