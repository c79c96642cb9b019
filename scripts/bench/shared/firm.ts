/** Firms of any size for the measurements: rows of 2 KB, a tenth as many parties, and every kind of document. */
import { state } from '../../../src/core/state';
import type { CalendarEvent } from '../../../src/core/types';
import { addDays, today } from '../../../src/core/values/dates';
import { aClient, anEvent } from '../../../test/fixtures';
import { aBill } from '../../../test/giro';
import { aDocument, booksOf } from '../../../test/ledger';

export const MANY = 20_000;
export const FEW = 200;
export const SIZES = [MANY, FEW] as const;
const ROW_BYTES = 2000;

const PRODUCTS = ['채널간판', '현수막', '배너', '유리시트', '아크릴 현판'];
const NOTE = '현장 실측 후 시안 확정, 전기 인입 위치와 사다리차 진입로 확인. ';
const STEP = {
  text: '알루미늄 프레임 용접과 도색, 전면 아크릴 재단, 모듈 배선과 점등 시험을 마친 뒤 포장',
  done: true,
};

/** The same event with as many notes and finished steps as make it the usual 2 KB. */
export function withFullWeight<E extends CalendarEvent>(event: E): E {
  const missing = (row: E) => ROW_BYTES - Buffer.byteLength(JSON.stringify(row));
  if (missing(event) <= 0) return event;
  const full = { ...event, description: `${event.description ?? ''}${NOTE.repeat(4)}` };
  const steps = Math.max(0, Math.round(missing(full) / Buffer.byteLength(JSON.stringify(STEP))));
  return {
    ...full,
    subtasks: [...(event.subtasks ?? []), ...Array.from({ length: steps }, () => ({ ...STEP }))],
  };
}

export const partyName = (n: number) => `한빛상사 ${n}`;

/** Each party has ten events. A small firm's lie in the weeks on screen, a large one's within three years. */
export function firmOf(size: number) {
  const days = size === FEW ? 42 : 1095;
  const parties = size / 10;
  const events: CalendarEvent[] = [];
  for (let party = 0; party < parties; party++) {
    const name = partyName(party);
    const numbers = Array.from({ length: 10 }, (_, n) => party + n * parties);
    const dayOf = (n: number) => addDays(today(), ((numbers[n]! * 7919) % days) - (days >> 1));
    const fields = (n: number) => ({ party: name, date: dayOf(n) });
    const job = (n: number, more: Partial<CalendarEvent> = {}) => {
      const item = `${PRODUCTS[n % PRODUCTS.length]} ${numbers[n]}`;
      return anEvent({
        title: `${name} ${item}`,
        client_name: name,
        start_date: dayOf(n),
        end_date: dayOf(n),
        amount: 330_000,
        payment_status: 'unpaid',
        quote_data: { items: [{ name: item, qty: 3, unitPrice: 110_000 }], files: [], memo: '' },
        ...more,
      });
    };
    events.push(
      job(0),
      job(1, { payment_status: 'paid', paid_amount: 330_000, is_done: true }),
      job(2, { amount: 0, payment_status: 'none', quote_data: null }),
      job(3, { payment_status: 'quote_draft', amount: 0 }),
      aBill({ dueDate: dayOf(4), issuerName: name }, party % 2 === 0),
      ...booksOf(
        aDocument('sales', 110_000, fields(5)),
        aDocument('sales', 220_000, fields(6)),
        aDocument('purchase', 55_000, fields(7)),
        aDocument('collection', 150_000, fields(8)),
        aDocument('sales', 88_000, fields(9)),
      ),
    );
  }
  state.events = [];
  return {
    // In no order, as after a sync.
    events: events.sort((a, b) => (a.id < b.id ? -1 : 1)),
    clients: Array.from({ length: parties }, (_, n) => aClient({ client_name: partyName(n) })),
  };
}
