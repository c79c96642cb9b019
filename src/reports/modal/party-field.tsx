/** The scope of a report, and the party or payment book that it is about. */

import { useRef } from 'preact/hooks';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { callCommand } from '../../core/command';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import { BookInput, PartyInput } from '../../smartinput/lists/party-list';
import { type ComboHandle, Field, Select } from '../../ui';
import type { ReportScope } from '../context';
import { printForm } from '../options';
import { onErpPrintFilterChange } from './commands';

/**
 * The `Record` type makes a new `ReportScope` fail to compile until it has its texts here. The
 * order of the entries is the order in the select box.
 */
const SCOPES: Record<
  ReportScope,
  { option: string; label: string; placeholder: (ticked: number) => string }
> = {
  vendor: {
    option: '🏢 특정 거래처 장부 단독 출력',
    label: '🏢 대상 장부명 / 거래처명',
    placeholder: () => '클릭하여 등록된 거래처 선택 또는 검색...',
  },
  selected: {
    option: '☑️ 체크박스로 선택한 자료만 출력',
    label: '☑️ 선택된 체크 전표',
    // The placeholders are functions because of this one, whose count is known only when the field
    // is drawn.
    placeholder: (ticked) => `체크된 ${ticked}건 대상`,
  },
  book: {
    option: '💳 특정 결제장부(은행/현금/카드) 기준',
    label: '💳 대상 결제장부명',
    placeholder: () => '클릭하여 결제장부 선택 (기업은행/농협/현금...)',
  },
  all: {
    option: '📊 전체 거래처 통합 출력',
    label: '📊 전체 거래처 통합',
    placeholder: () => '전체 거래처 자동 포함',
  },
};

/**
 * `Object.entries` types its keys as plain strings, hence the cast.
 */
const SCOPE_OPTIONS = Object.entries(SCOPES).map(([value, { option }]) => ({
  value: value as ReportScope,
  label: option,
}));

const takesName = (scope: ReportScope) => scope === 'vendor' || scope === 'book';

/** A party that has rows only on the other side is reported on there. */
function pickParty(party: string): void {
  const isSales = isSalesSideShown();
  // A party with rows on both sides, or on neither, leaves the side as it is.
  if (!getPartyLedger(party, isSales).length && getPartyLedger(party, !isSales).length)
    callCommand('switchPsmLedgerMode', isSales ? 'purchase' : 'sales');
  printForm.set({ party, namedParty: party });
}

/**
 * Reads both stores without subscribing, so it relies on `PrintForm` above it to draw it again.
 */
export function ScopeFields({ scope }: { scope: ReportScope }) {
  const combo = useRef<ComboHandle>(null);
  const isBook = scope === 'book';
  const { party = '', namedParty } = printForm.get();

  function changeScope(next: ReportScope) {
    // A party's name is no book's, and the other way round.
    printForm.set({ scope: next, ...((isBook || next === 'book') && { party: '', namedParty: '' }) });
    // Must follow the `set` above, as it reads the new scope from the form.
    onErpPrintFilterChange();
    // The delay lets the new field be drawn first: until then the ref may still point to a
    // disabled input, or to the book list instead of the party list.
    if (takesName(next)) setTimeout(() => combo.current?.open(), 90);
  }

  const field = {
    comboRef: combo,
    value: takesName(scope) ? party : '',
    disabled: !takesName(scope),
    placeholder: SCOPES[scope].placeholder(ledgerView.get().psmSelectedStatementIds.size),
    chevron: 'erp-pr-party-toggle-btn',
    chevronTitle: '등록된 장부 거래처 목록 열기',
    // With `하늘카페` chosen, a trailing space keeps `namedParty`, while `하늘카` empties it. Typing the
    // last letter again doesn't restore it here; a pick does.
    onChange: (text: string) =>
      printForm.set({ party: text, namedParty: text.trim() === namedParty ? namedParty : '' }),
  };

  return (
    <>
      <Field id="erp-pr-scope" label="📌 출력 대상 범위">
        <Select options={SCOPE_OPTIONS} value={scope} onChange={changeScope} />
      </Field>
      <Field id="erp-pr-party" label={SCOPES[scope].label}>
        {isBook ? (
          <BookInput {...field} isSales={isSalesSideShown()} />
        ) : (
          <PartyInput {...field} side="any" offersAll onPick={pickParty} />
        )}
      </Field>
    </>
  );
}
