/** The fields for a party and for a payment book. */
import './lists.css';
import type { ComponentProps } from 'preact';
import { useRef } from 'preact/hooks';
import type { LedgerSide } from '../../books/rules/types';
import { hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { withoutSpaces } from '../../core/values/text';
import { Badge, ComboBox, ComboRow, type Tone } from '../../ui';
import { type BookComboItem, collectErpBookItems } from '../history/books';
import {
  buildClientSmartCandidates,
  type ClientSmartCandidate,
  collectErpPartyItems,
  matchKoreanSmart,
  type PartyComboItem,
} from '../history/parties';
import { isAskedFor } from './item-forms';

/**
 * What a form hands through to its ComboBox. Each input spreads these into the box first, so the
 * list, rows and handlers it sets itself afterwards win over a prop of the same name.
 */
interface FieldProps
  extends Pick<
    ComponentProps<typeof ComboBox>,
    'placeholder' | 'comboRef' | 'chevron' | 'chevronTitle' | 'disabled' | 'onEnter'
  > {
  value: string;
  onChange: (value: string) => void;
}

const LIST_ID = 'erp-smart-combo-popup';

const NOTHING_FOUND = (
  <>
    <span>등록된 거래처가 없습니다.</span>
    <small>이름을 직접 입력하실 수 있습니다.</small>
  </>
);

/**
 * The clear button goes through `onChange` alone and tells neither `onPick` nor `onCommit`. With
 * tabIndex -1 it stays out of the Tab order, so Tab leads from the field to the next one.
 */
const Header = ({
  text,
  field,
  hint = '초성·이름 검색 가능',
}: {
  text: string;
  field: FieldProps;
  hint?: string;
}) => (
  <>
    <span class="truncate">{text}</span>
    {field.value ? (
      <button class="combo-clear" tabIndex={-1} onClick={() => field.onChange('')}>
        ✕ 비우기
      </button>
    ) : (
      <kbd>{hint}</kbd>
    )}
  </>
);

const Title = ({ text, isSelected }: { text: string; isSelected: boolean }) => (
  <>
    {text} {isSelected && <Badge tone="success">✔ 선택됨</Badge>}
  </>
);

/**
 * The first case that holds wins: sales before purchases, and what is open before what is settled.
 * A party with 3 sales, 50,000 of them unpaid, and an unpaid purchase as well shows its 3 sales
 * and the 50,000, and nothing of the purchase. The role counts when there are no sales, purchases
 * or events.
 */
function standingOf({ sales, purchase, eventCount, role }: PartyComboItem): [Tone, string] {
  if (sales.unpaid) return ['danger', `매출 ${sales.count}건 · 미수 ${formatWon(sales.unpaid)}`];
  if (sales.planned) return ['info', `매출 ${sales.count}건 · 예정 ${formatWon(sales.planned)}`];
  if (sales.count) return ['success', `매출 ${sales.count}건 (완납)`];
  if (purchase.unpaid) return ['warn', `매입 ${purchase.count}건 · 미지급 ${formatWon(purchase.unpaid)}`];
  if (purchase.count) return ['info', `매입 ${purchase.count}건`];
  if (eventCount > 0) return ['info', `일정 ${eventCount}건`];
  return ['muted', role === 'purchase' ? '등록매입처' : '등록매출처'];
}

/**
 * Without the finance right `aside` is false and no badge is drawn, since the standing carries
 * sums. A missing code, number or manager is dropped from the note together with its separator.
 */
function PartyRow({ party, value }: { party: PartyComboItem; value: string }) {
  const [tone, standing] = standingOf(party);
  return (
    <ComboRow
      title={<Title text={`🏢 ${party.name}`} isSelected={party.name === value.trim()} />}
      note={[party.code && `#${party.code}`, party.bizNumber, party.manager].filter(Boolean).join(' · ')}
      aside={hasFinancePermission() && <Badge tone={tone}>{standing}</Badge>}
    />
  );
}

const directoryHeading = (count: number) => `📒 등록된 매출·매입 거래처 목록 (${count}곳)`;

/**
 * Recognised by identity in the header's count and by its lack of `sales` in `renderItem`. Its
 * empty name does the rest: picking it empties the filter, and it counts as selected while the
 * field is empty.
 */
const ALL_PARTIES = { name: '' } as const;

interface Committing {
  /** Another name was picked, or the field was left with one: follow the party here, not while its name is typed. */
  onCommit?: (name: string) => void;
}

/**
 * In the ledger's forms the last entry's party is still there, or the one whose ledger is open. The next name is typed over
 * it, not behind it. A job's client may well be completed.
 */
function useCommit(
  { value, onChange }: { value: string; onChange: (name: string) => void },
  onCommit: Committing['onCommit'],
  isTypedOver: boolean,
) {
  // The name that was last reported. It is kept in a ref because a change of it needs no redraw.
  const committed = useRef(value);
  // Runs both on a pick and on leaving the field. The second run finds the name already in
  // `committed` and stays silent, so one choice is reported once.
  function commit(typed: string) {
    const before = committed.current;
    // Whoever looks at the keys types the name once more, behind the one that the title has filled in.
    const isTwice = before !== '' && withoutSpaces(typed) === withoutSpaces(before + before);
    // With 하늘카페 before and 하늘카페하늘카페 typed, the name falls back to 하늘카페. It then equals `before`,
    // so the field is corrected and `onCommit` isn't called.
    const name = isTwice ? before : typed;
    if (isTwice) onChange(name);
    if (name !== before) onCommit?.(name);
    committed.current = name;
  }
  return {
    commit,
    // The form may have set another name since the last visit. Starting from the present value
    // keeps a mere visit to the field from being reported as a change.
    onFocus: ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
      committed.current = value;
      if (isTypedOver) currentTarget.select();
    },
    // Reads the text from the input itself, not from the `value` of the last render.
    onBlur: ({ currentTarget }: { currentTarget: HTMLInputElement }) => commit(currentTarget.value),
  };
}

interface PartyInputProps extends FieldProps, Committing {
  /** Whose parties come first. */
  side: LedgerSide | 'any';
  /** For a filter: the first entry empties it. */
  offersAll?: boolean;
  /**
   * Called for a row of the list, not for a name that was merely typed, and before `onCommit`. The
   * entry for all parties gives an empty string.
   */
  onPick?: (name: string) => void;
}

/** Every party, for the ledger's forms. Enter keeps what was typed until an arrow key has chosen a row. */
export function PartyInput({ side, offersAll, onPick, onCommit, ...field }: PartyInputProps) {
  const { value, onChange } = field;
  const { commit, ...leaving } = useCommit(field, onCommit, true);
  return (
    <ComboBox<PartyComboItem | typeof ALL_PARTIES>
      chevron
      {...field}
      listId={LIST_ID}
      empty={NOTHING_FOUND}
      items={(text, isTyping) => {
        // A list that is opened without typing shows the whole directory, although the field may
        // hold a name that would narrow it to one row.
        const query = isTyping ? text.trim() : '';
        const found = matchKoreanSmart(collectErpPartyItems(side), query);
        return offersAll && !query ? [ALL_PARTIES, ...found] : found;
      }}
      header={(found) => (
        <Header text={directoryHeading(found.length - Number(found[0] === ALL_PARTIES))} field={field} />
      )}
      renderItem={(party) =>
        'sales' in party ? (
          <PartyRow party={party} value={value} />
        ) : (
          <ComboRow
            title="📊 전체 거래처 통합 보기 (특정 선택 해제)"
            note="특정 업체 필터를 비우고 전체 거래내역을 집계합니다"
            aside={value ? <Badge>전체보기</Badge> : <Badge tone="success">✔ 현재 선택</Badge>}
          />
        )
      }
      isSelected={({ name }) => name === value.trim()}
      onPick={(party) => {
        // The field gets its name first, then the listeners hear of it. `commit` also records the
        // name, so that the blur that follows has nothing new to report.
        onChange(party.name);
        onPick?.(party.name);
        commit(party.name);
      }}
      {...leaving}
    />
  );
}

type ClientEntry = ClientSmartCandidate | PartyComboItem;

/**
 * TypeScript infers a type predicate from this `in` test, and `renderItem` relies on it to give
 * each row component its own kind of entry.
 */
const isRanked = (entry: ClientEntry) => 'isClientCandidate' in entry;

function RankedClientRow({
  client: { name, count, recentItems, unpaidAmt, totalAmt },
  isPurchase,
}: {
  client: ClientSmartCandidate;
  isPurchase: boolean;
}) {
  const total = totalAmt > 0 ? `누적 ${formatWon(totalAmt)}` : '등록거래처';
  // An open sum takes the place of the turnover. With nothing open and a turnover of 0, the badge
  // says that the client is registered.
  const money =
    unpaidAmt > 0 ? (
      <Badge tone="danger">{`${isPurchase ? '미지급' : '미수'} ${formatWon(unpaidAmt)}`}</Badge>
    ) : (
      <Badge>{total}</Badge>
    );
  // Titles carry prices too.
  const recent = hasFinancePermission() && recentItems.length ? ` · 최근: ${recentItems.join(', ')}` : '';
  return (
    <ComboRow
      title={`🏢 ${name}`}
      note={`거래 ${count}건${recent}`}
      aside={hasFinancePermission() && money}
    />
  );
}

interface ClientInputProps extends FieldProps, Committing {
  side?: LedgerSide | 'any';
}

/** One list: the best matches, and under them the rest of the directory, which also knows codes and numbers. */
export function ClientInput({ side = 'any', onCommit, ...field }: ClientInputProps) {
  // With a side given, the field belongs to a ledger form and its text is selected on focus. With
  // 'any' the cursor stays where the user puts it, to complete the name.
  const { commit, ...leaving } = useCommit(field, onCommit, side !== 'any');
  // How many entries of the last result come from the directory. `findClients` writes it and the
  // headings read it, so the search has to run before they are drawn.
  const listed = useRef(0);
  function findClients(text: string, isTyping: boolean): ClientEntry[] {
    const ranked = buildClientSmartCandidates(text, side);
    // A client that is among the best matches is left out of the directory below, so its name
    // isn't offered twice.
    const names = new Set(ranked.map(({ name }) => name));
    const rest = matchKoreanSmart(collectErpPartyItems(side), isTyping ? text : '').filter(
      ({ name }) => !names.has(name),
    );
    listed.current = rest.length;
    return [...ranked, ...rest];
  }
  return (
    <ComboBox<ClientEntry>
      chevron
      {...field}
      listId="quote-item-ac-popover"
      autoHighlight={({ name }, typed) => isAskedFor(name, typed)}
      items={findClients}
      header={(found, text) => {
        // With 3 matches and 40 directory entries, `found` has 43 and `listed` 40: this heading
        // says 3, the group heading 40.
        const count = found.length - listed.current;
        const heading = text.trim()
          ? `🏢 '${text.trim()}' 초성·패턴 매칭 거래처 (${count}곳)`
          : `🏢 최근 거래처 빠른 선택 (${count}곳)`;
        return <Header text={heading} field={field} hint="↑↓ · Enter 선택" />;
      }}
      groupOf={(entry) => (isRanked(entry) ? undefined : directoryHeading(listed.current))}
      renderItem={(entry) =>
        isRanked(entry) ? (
          <RankedClientRow client={entry} isPurchase={side === 'purchase'} />
        ) : (
          <PartyRow party={entry} value={field.value} />
        )
      }
      isSelected={({ name }) => name === field.value.trim()}
      onPick={({ name }) => {
        field.onChange(name);
        commit(name);
      }}
      {...leaving}
    />
  );
}

/**
 * Keyed by the payment method as the form writes it. Any other method, or none, gets the general
 * heading.
 */
const BOOK_HEADINGS: Record<string, string> = {
  은행: '🏦 은행(계좌이체) 결제장부 선택',
  카드: '💳 카드·간편결제 장부 선택',
};

function BookRow({ book, value }: { book: BookComboItem; value: string }) {
  // The kind is shown for a book without entries; otherwise the badge gives their number and
  // total. The icon is shown either way.
  const [icon, kind] = book.isBank
    ? ['🏦', '은행계좌']
    : book.isCard
      ? ['💳', '카드/페이']
      : ['📁', '기본장부'];
  return (
    <ComboRow
      title={<Title text={`${icon} ${book.name}`} isSelected={book.name === value.trim()} />}
      aside={
        <Badge tone={book.count ? 'info' : 'muted'}>
          {book.count ? `${book.count}건 · ${formatWon(book.total)}` : kind}
        </Badge>
      }
    />
  );
}

interface BookInputProps extends FieldProps {
  payMethod?: string;
  /** The side whose turnover is shown. */
  isSales: boolean;
}

/**
 * A book has no commit step: the form hears of it through `onChange`, whether it is typed or
 * picked.
 */
export function BookInput({ payMethod = '', isSales, ...field }: BookInputProps) {
  const heading = BOOK_HEADINGS[payMethod] ?? '📒 결제장부 · 전 은행/카드 선택';
  return (
    <ComboBox<BookComboItem>
      chevron
      {...field}
      listId={LIST_ID}
      empty={NOTHING_FOUND}
      items={(text, isTyping) =>
        matchKoreanSmart(collectErpBookItems(payMethod, isSales), isTyping ? text : '')
      }
      header={(found) => <Header text={`${heading} (${found.length}개)`} field={field} />}
      renderItem={(book) => <BookRow book={book} value={field.value} />}
      isSelected={({ name }) => name === field.value.trim()}
      onPick={({ name }) => field.onChange(name)}
    />
  );
}
