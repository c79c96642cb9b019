/*
 * Draws a one-line form that books a sale or an expense without opening the calendar. Its fields
 * are bound to the shared entryDraft, so the form keeps no values of its own and redraws when the
 * draft changes. Committing a client runs followUsualVat; Enter in the title or a money field, or
 * the button, runs addQuickLedgerEntry, which gets no arguments and relies on the draft.
 */
import { captureDocument } from '../../books/capture';
import { PartyInput } from '../../smartinput/lists/party-list';
import {
  Button,
  DateInput,
  Field,
  FoldedOnPhone,
  Icon,
  MoneyInput,
  Select,
  SmallButton,
  TextInput,
  useObservable,
} from '../../ui';
import { addQuickLedgerEntry, entryDraft, followUsualVat } from './quick-entry';

/**
 * The keys are what the draft stores as its kind; only the labels are free to change.
 */
const KINDS = {
  unpaid: '💰 매출(미수)',
  partial: '🌓 매출(선금)',
  paid: '✅ 매출(완납)',
  expense: '💸 지출/원가',
};

const VAT_MODES = { inclusive: '부가세포함', exclusive: '부가세별도(+10%)', none: '부가세미적용' };

const PROOFS = {
  none: '증빙없음',
  unissued: '계산서미발행',
  issued: '계산서발행',
  card: '카드결제',
  cash_receipt: '현금영수증',
};

/**
 * Drops whatever the caller passes, so no event or value reaches addQuickLedgerEntry.
 */
const book = () => addQuickLedgerEntry();

/** The last line's client stays for the next one: typing another name must replace it, not continue it. */
function selectLastClient({ target }: { target: EventTarget | null }): void {
  const { title, amount, received } = entryDraft.get();
  // An amount of 0 counts as empty. Once a title or sum is entered, focusing the client leaves the
  // text unselected, so a correction does not wipe it.
  if (target instanceof HTMLInputElement && !title && !amount && !received) target.select();
}

/**
 * The button ignores clicks with a detail of 2 or more, so a double-click books once; keyboard
 * activation has detail 0 and passes. Focus does not bubble, hence the capture handler around
 * PartyInput.
 */
export function EntryBar() {
  useObservable(entryDraft);
  return (
    <FoldedOnPhone title="⚡ 장부 1줄 빠른 기장">
      <section class="settle-entry">
        <header>
          <h3>
            <Icon emoji="⚡" /> 장부 1줄 빠른 기장{' '}
            <small>(일정 창을 열지 않고 매출·매입·지출·미수금을 즉시 등록합니다)</small>
          </h3>
          <SmallButton onClick={() => captureDocument({ source: 'settlement' })}>
            📸 거래명세서·영수증 사진 찍어 매입 자동기장 (OCR)
          </SmallButton>
        </header>
        <DateInput id="ql-date" aria-label="일자" {...entryDraft.bind('date')} />
        <Select id="ql-type" aria-label="구분" {...entryDraft.bind('kind')} options={KINDS} />
        <div class="settle-entry-client" onFocusCapture={selectLastClient}>
          <Field id="ql-client" label="거래처">
            <PartyInput
              side="any"
              placeholder="🏢 거래처명"
              {...entryDraft.bind('client')}
              onCommit={followUsualVat}
            />
          </Field>
        </div>
        <TextInput
          id="ql-title"
          aria-label="적요/항목명"
          placeholder="적요/항목명"
          {...entryDraft.bind('title')}
          onEnter={book}
        />
        <MoneyInput
          id="ql-amount"
          aria-label="총금액"
          placeholder="총금액(원)"
          {...entryDraft.bind('amount')}
          onEnter={book}
        />
        <MoneyInput
          id="ql-paid"
          aria-label="받은돈"
          placeholder="받은돈(선금)"
          {...entryDraft.bind('received')}
          onEnter={book}
        />
        <Select id="ql-vat" aria-label="부가세" {...entryDraft.bind('vatMode')} options={VAT_MODES} />
        <Select id="ql-tax" aria-label="증빙" {...entryDraft.bind('proof')} options={PROOFS} />
        <Button variant="primary" onClick={(click) => click.detail < 2 && book()}>
          + 장부 등록
        </Button>
      </section>
    </FoldedOnPhone>
  );
}
