/** The scope of a report, and the party or payment book that it is about. */
import { useRef } from 'preact/hooks';
import { matchesKoreanChosungSearch } from '../../core/hangul';
import { formatWon } from '../../core/money';
import { signedBalance } from '../../ledger/rules/chronology';
import { buildAllEnrichedPsmStatements, getPartyLedger, getPartyLedgers } from '../../ledger/rules/ledgers';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import { switchPsmLedgerMode } from '../../statements/manager';
import { ComboBox, type ComboHandle, ComboRow, Field, Select } from '../../ui';
import type { ReportScope } from '../context';
import { printForm } from '../options';
import { onErpPrintFilterChange } from './commands';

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

const SCOPE_OPTIONS = Object.entries(SCOPES).map(([value, { option }]) => ({
  value: value as ReportScope,
  label: option,
}));

const takesName = (scope: ReportScope) => scope === 'vendor' || scope === 'book';
const byName = new Intl.Collator('ko').compare;

/** The side on which a party's rows are: the shown one, if it has any there. */
const isOnSalesSide = (party: string) =>
  getPartyLedger(party, isSalesSideShown()).length > 0 === isSalesSideShown();

/** Only what has rows can be reported on. The parties of the shown side come first. */
function namesFor(scope: ReportScope): string[] {
  const isSales = isSalesSideShown();
  if (scope === 'book')
    return [...new Set(buildAllEnrichedPsmStatements(isSales).map((row) => row.ledgerBook))].sort(byName);
  return [...new Set([isSales, !isSales].flatMap((side) => [...getPartyLedgers(side).keys()].sort(byName)))];
}

function PartyRow({ party }: { party: string }) {
  const ledger = getPartyLedger(party, isOnSalesSide(party));
  return (
    <ComboRow
      title={party}
      note={`${ledger.length}건 · 최근 ${ledger.at(-1)?.date ?? '-'}`}
      aside={formatWon(signedBalance(ledger))}
    />
  );
}

function pickParty(party: string): void {
  const isSales = isOnSalesSide(party);
  if (isSales !== isSalesSideShown()) switchPsmLedgerMode(isSales ? 'sales' : 'purchase');
  printForm.set({ party, namedParty: party });
}

export function ScopeFields({ scope }: { scope: ReportScope }) {
  const combo = useRef<ComboHandle>(null);
  const isBook = scope === 'book';
  const { party = '', namedParty } = printForm.get();

  function changeScope(next: ReportScope) {
    // A party's name is no book's, and the other way round.
    printForm.set({ scope: next, ...((isBook || next === 'book') && { party: '', namedParty: '' }) });
    onErpPrintFilterChange();
    if (takesName(next)) setTimeout(() => combo.current?.open(), 90);
  }

  return (
    <>
      <Field id="erp-pr-scope" label="📌 출력 대상 범위">
        <Select options={SCOPE_OPTIONS} value={scope} onChange={changeScope} />
      </Field>
      <Field id="erp-pr-party" label={SCOPES[scope].label}>
        <ComboBox
          comboRef={combo}
          value={takesName(scope) ? party : ''}
          disabled={!takesName(scope)}
          placeholder={SCOPES[scope].placeholder(ledgerView.get().psmSelectedStatementIds.size)}
          chevron="erp-pr-party-toggle-btn"
          chevronTitle="등록된 장부 거래처 목록 열기"
          empty="일치하는 장부가 없습니다."
          items={(text, isTyping) =>
            namesFor(scope).filter((name) => !isTyping || matchesKoreanChosungSearch(name, text))
          }
          groupOf={(name) => (isBook ? undefined : isOnSalesSide(name) ? '매출처' : '매입처')}
          renderItem={(name) => (isBook ? name : <PartyRow party={name} />)}
          isSelected={(name) => name === party}
          onChange={(text) =>
            printForm.set({ party: text, namedParty: text.trim() === namedParty ? namedParty : '' })
          }
          onPick={(name) => (isBook ? printForm.set({ party: name }) : pickParty(name))}
        />
      </Field>
    </>
  );
}
