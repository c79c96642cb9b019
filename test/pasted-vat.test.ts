/** A pasted table comes to the sum that it prints, whoever it turns out to be for, and whenever that is said. */
import { expect, test, vi } from 'vitest';
import { otherReadingOf } from '../src/books/documents/row-readings';
import { bindEventAutomatics } from '../src/calendar/automatics/event-form';
import { noteOnVatOfClient } from '../src/calendar/automatics/notices';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { onQuoteVatModeChange, tryParseExcelTextToQuoteItems } from '../src/calendar/quote-panel/quote-draft';
import type { VatMode } from '../src/core/types';
import { openErpVoucherModal } from '../src/ledger/voucher/commands';
import { onErpVoucherPartyChanged, recalcAllErpVoucherRows, voucherDraft } from '../src/ledger/voucher/draft';
import { pasteRows } from '../src/ledger/voucher/pasted-rows';
import { bindStudioAutomatics } from '../src/quotes/studio/automatics';
import { onQsmClientInput } from '../src/quotes/studio/client';
import { readStudio, studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { appendPastedCells, chooseStudioVatMode } from '../src/quotes/studio/rows';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, TODAY } from './fixtures';
import { openFirm } from './no-page';

const told = vi.hoisted((): string[] => []);
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: (text: string) => told.push(text),
}));

bindEventAutomatics();
bindStudioAutomatics();

const HEAD = '품명\t수량\t단가\t금액';
const TABLES = {
  'with VAT': `${HEAD}\n간판\t2\t451,000\t902,000\n시공\t1\t110,000\t110,000\n합계(VAT포함)\t\t\t1,012,000`,
  'without VAT': `${HEAD}\n간판\t2\t410,000\t820,000\n시공\t1\t100,000\t100,000\n부가세\t\t\t92,000\n합계\t\t\t1,012,000`,
  'with a discount on its sum': `${HEAD}\n간판\t2\t410,000\t820,000\n시공\t1\t122,000\t122,000\n부가세\t\t\t94,200\n총합계\t\t\t1,036,200\n단수정리\t\t\t-24,200`,
};
const TOTAL = 1_012_000;

const NUMBERED = '금강건설';
const PRIVATE = '박지영';
const clients = () =>
  openFirm([
    aClient({ client_name: NUMBERED, biz_number: '222-22-22222' }),
    aClient({ client_name: PRIVATE }),
  ]);

interface Form {
  open(): void;
  paste(table: string): void;
  /** Each way to say whom it is for. */
  name: Record<string, (client: string) => void>;
  choose(vatMode: VatMode): void;
  total(): number;
  /** What the screen says of it all the time. */
  note?(): string;
}

const FORMS: Record<string, Form> = {
  job: {
    open() {
      openEventModal('', TODAY);
      openModals.set(['event-modal']);
    },
    paste: (table) => void tryParseExcelTextToQuoteItems(table),
    name: {
      chosen(client) {
        eventDraft.set({ client });
        applyClientAutoFill(client);
      },
      'in the title': (client) => eventDraft.set({ title: `${client} 간판`.trim() }),
      'by number': (client) => eventDraft.set({ bizNumber: client === NUMBERED ? '222-22-22222' : '' }),
    },
    choose(vatMode) {
      eventDraft.set({ userManualVat: true });
      onQuoteVatModeChange(vatMode);
    },
    total: () => eventDraft.get().amount,
    note: () => noteOnVatOfClient(eventDraft.get()),
  },
  'quote centre': {
    open: () => void resetQsmStudio(),
    paste: (table) => void appendPastedCells(table),
    name: {
      chosen(client) {
        studioDraft.set({ client });
        onQsmClientInput(client);
      },
      'by number': (client) => studioDraft.set({ bizNumber: client === NUMBERED ? '222-22-22222' : '' }),
    },
    choose: chooseStudioVatMode,
    total: () => readStudio().priced.grandTotal,
  },
  voucher: {
    open() {
      openErpVoucherModal('', { direction: 'sales' });
      openModals.set(['erp-voucher-modal']);
    },
    paste: (table) =>
      pasteRows({
        clipboardData: { getData: () => table },
        preventDefault() {},
      } as unknown as ClipboardEvent),
    name: {
      chosen(client) {
        voucherDraft.set({ party: client });
        onErpVoucherPartyChanged(client);
      },
    },
    choose: recalcAllErpVoucherRows,
    total: () => voucherDraft.get().total,
  },
};

const CASES = Object.entries(FORMS).flatMap(([form, { name }]) =>
  Object.keys(TABLES).flatMap((table) => Object.keys(name).map((way) => [form, table, way] as const)),
);

test.each(CASES)('%s: a table %s, its client %s', (name, table, way) => {
  const form = FORMS[name]!;
  const wrong: string[] = [];
  for (const before of ['', NUMBERED, PRIVATE])
    for (const after of ['', NUMBERED, PRIVATE]) {
      clients();
      form.open();
      if (before) form.name[way]!(before);
      form.paste(TABLES[table as keyof typeof TABLES]);
      if (after !== before) form.name[way]!(after);
      const totals = [form.total()];
      for (const vatMode of ['inclusive', 'exclusive', 'inclusive'] as const) {
        form.choose(vatMode);
        totals.push(form.total());
      }
      if (totals.some((total) => total !== TOTAL))
        wrong.push(`${before || 'nobody'}, paste, ${after || 'nobody'}: ${totals.join(', ')}`);
    }
  expect(wrong).toEqual([]);
});

test.each(Object.entries(FORMS))(
  '%s: a sum that follows its client is told',
  (_, { open, paste, name, total, note }) => {
    for (const [table, before, now] of [
      // Without a word on the VAT, the price means what is usual for the client.
      [`${HEAD}\n간판\t2\t50,000\t100,000`, 100_000, 110_000],
      // 4,545 won and the VAT are no 5,000.
      [`${HEAD}\n명함\t10\t5,000\t50,000\n합계(VAT포함)\t\t\t50,000`, 50_000, 49_995],
    ] as const) {
      clients();
      open();
      paste(table);
      expect(total()).toBe(before);
      told.length = 0;
      name['chosen']!(NUMBERED);
      expect(total()).toBe(now);
      const change = `${before.toLocaleString()}원 → ${now.toLocaleString()}원`;
      expect([...told, note?.()].join()).toContain(change);
    }
  },
);

test('a row that can be read in two ways stays open in the voucher when its client is chosen', () => {
  clients();
  const { open, paste, name } = FORMS['voucher']!;
  open();
  paste('명함\t10\t50,000\n배너\t2\t30,000');
  expect(voucherDraft.get().items.filter(otherReadingOf)).toHaveLength(2);
  name['chosen']!(NUMBERED);
  expect(voucherDraft.get().items.filter(otherReadingOf)).toHaveLength(2);
});
