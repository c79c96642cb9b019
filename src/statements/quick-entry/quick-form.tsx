/*
 * Draws the form that books one statement quickly, and registers that form with the item lists
 * under the key psm_quick. Everything typed lives in the shared quickDraft: the fields bind to it,
 * a picked item writes its name and price into it, and submitting books from it. The VAT mode read
 * from that draft decides what the amount field means, so its label and the figure on the button
 * are worked out again on each draw. Focus is part of the flow: it starts at the first field in
 * need of text, Enter moves it on, and Enter in the amount submits.
 */
import { useLayoutEffect } from 'preact/hooks';
import { amountsOf, partyVatMode, type QuickEntry, vatModeOfEntry } from '../../books/documents/quick-entry';
import type { VatMode } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import {
  BASIS_OF,
  convertedPrice,
  declareItemForm,
  type ItemChoice,
} from '../../smartinput/lists/item-forms';
import { ItemInput } from '../../smartinput/lists/item-list';
import { ClientInput } from '../../smartinput/lists/party-list';
import { Button, DateInput, Field, MoneyInput, quietEmoji, Select, TextInput, useObservable } from '../../ui';
import { nounsOf } from '../nouns';
import { ItemButtons } from '../screen/banner';
import { ocrItem } from '../screen/menus';
import {
  isQuickFormShown,
  mayBeNameless,
  quickDraft,
  submitQuickPurchaseStatement,
  toggleQuickPurchaseStatementForm,
} from './form';

// Runs once when the module loads. The key has to equal the mode given to ItemInput below, since
// that string is the only link between the field and this declaration.
declareItemForm('psm_quick', {
  draft: quickDraft,
  // A function, so the party and the side are read when asked for, not frozen at load. A typed
  // party wins, and the ledger's selected vendor stands in only while the field is blank.
  context: () => ({
    party: quickDraft.get().party.trim() || ledgerView.get().psmSelectedVendor,
    basis: 'gross',
    isPurchase: !isSalesSideShown(),
  }),
});

function pickForQuickEntry(choice: ItemChoice): void {
  // Only the typed party counts here, without the selected vendor as a fallback, so a blank field
  // asks for the VAT mode of an empty name.
  const party = quickDraft.get().party.trim();
  // For a party whose VAT goes on top, the form's amount is the supply.
  const amount = convertedPrice(choice, BASIS_OF[partyVatMode(party)]);
  quickDraft.set({ items: choice.item.name });
  quickDraft.autofill('picked-item', { amount });
}

/**
 * One amount field serves three meanings: the untaxed total, the supply before tax, or the total
 * with tax inside. The Record type makes a new VAT mode fail to compile until it has a label.
 */
const AMOUNT_LABELS: Record<VatMode, string> = {
  none: '💰 총 합계금액(세금 0원)',
  exclusive: '💰 공급가액(+세액 10% 별도가산) *',
  inclusive: '💰 총 합계금액(VAT포함) *',
};

/** Enter leads through what each line needs, and books it in the last of these fields. */
const goTo = (id: string) => () => document.getElementById(id)?.focus();

/**
 * Looks at the party alone: blanks count as no name and lead to the party field, while any name
 * leads to the items, even if these are already filled.
 */
const focusFirstGap = () =>
  document.getElementById(quickDraft.get().party.trim() ? 'psm-q-items' : 'psm-q-vendor')?.focus();

function Form({ isSales }: { isSales: boolean }) {
  useObservable(quickDraft);
  const { paid, invoice } = nounsOf(isSales);
  const entry = quickDraft.get();
  const vatMode = vatModeOfEntry(entry, isSales);
  // Only the exclusive mode needs this, because there the typed amount is less than what is
  // billed. The other modes, and an amount of 0, leave the button without a figure.
  const billed =
    vatMode === 'exclusive' && entry.amount > 0 ? ` (${formatWon(amountsOf(entry, isSales).total)})` : '';
  // The empty dependency list makes this run once per mount, when the fields already exist in the
  // page and can be found by id.
  useLayoutEffect(focusFirstGap, []);

  /** The next line can be typed at once. */
  async function submit() {
    // The draft is read again after the wait, so the check sees what booking left in it. If party
    // and items are both still filled, focus stays where it is.
    await submitQuickPurchaseStatement();
    if (!quickDraft.get().party.trim() || !quickDraft.get().items) focusFirstGap();
  }

  // The submit button ignores a click whose detail is 2 or more, so a double click submits once.
  // Pressing it by keyboard gives a detail of 0 and passes.
  return (
    <section id="psm-quick-form-box">
      <header>
        <h3 id="psm-quick-form-title" class="truncate">
          {isSales
            ? quietEmoji('✍️ 출고·매출전표 3초 수기 등록 (고객사 납품·외상매출 즉시 기장)')
            : quietEmoji('✍️ 매입 거래명세표 3초 수기 등록 (매입처별 전표·품목·외상 즉시 기장)')}
        </h3>
        <ItemButtons
          variant="ghost"
          items={[ocrItem('📸 OCR 사진등록'), { label: '닫기 ✕', onClick: toggleQuickPurchaseStatementForm }]}
        />
      </header>
      <Field id="psm-q-date" label="📅 거래일자 *">
        <DateInput {...quickDraft.bind('date')} />
      </Field>
      <Field
        id="psm-q-vendor"
        label={
          <span id="lbl-psm-q-vendor">
            {quietEmoji(isSales ? '🏢 매출거래처명(고객사) *' : '🏢 매입거래처명 *')}
          </span>
        }
      >
        <ClientInput
          side={isSales ? 'sales' : 'purchase'}
          {...quickDraft.bind('party')}
          onEnter={goTo('psm-q-items')}
          placeholder={
            mayBeNameless(entry, isSales)
              ? '이름 없는 손님은 비워 두세요'
              : isSales
                ? '예: 하늘카페, 미소치과'
                : '예: 대성아크릴'
          }
        />
      </Field>
      <Field id="psm-q-items" label="📦 주요 품목/규격 내역 *">
        <ItemInput
          mode="psm_quick"
          onPick={pickForQuickEntry}
          {...quickDraft.bind('items')}
          onEnter={goTo('psm-q-total')}
          placeholder="여러 품목은 쉼표로 구분"
        />
      </Field>
      <Field id="psm-q-project" label="📌 연결 현장/적요 메모">
        <TextInput {...quickDraft.bind('memo')} onEnter={goTo('psm-q-total')} />
      </Field>
      <Field id="psm-q-total" label={<span id="lbl-psm-q-total">{AMOUNT_LABELS[vatMode]}</span>}>
        <MoneyInput {...quickDraft.bind('amount')} onEnter={submit} />
      </Field>
      <Field id="psm-q-pay-status" label="결제 상태">
        <Select<QuickEntry['payStatus']>
          {...quickDraft.bind('payStatus')}
          options={[
            {
              value: 'unpaid',
              id: 'opt-psm-q-unpaid',
              label: isSales ? '🚨 미수금(외상매출)' : '🚨 미지급(외상매입)',
            },
            {
              value: 'prepaid',
              id: 'opt-psm-q-prepaid',
              label: isSales ? '💰 선입(선금)' : '💸 선지급(선금)',
            },
            { value: 'paid', id: 'opt-psm-q-paid', label: `✅ ${paid}` },
            { value: 'cash', label: `💵 현금 ${paid}` },
          ]}
        />
      </Field>
      <Field id="psm-q-tax-status" label="세금계산서">
        <Select<QuickEntry['taxStatus']>
          {...quickDraft.bind('taxStatus')}
          options={[
            { value: 'unissued', id: 'opt-psm-q-tax-unissued', label: `⏳ 계산서미${invoice}` },
            { value: 'issued', id: 'opt-psm-q-tax-issued', label: `✅ 계산서${invoice}완료` },
            { value: 'card', label: '💳 카드전표' },
            { value: 'cash_receipt', label: '💵 현금영수증' },
          ]}
        />
      </Field>
      <Button id="btn-psm-q-submit" variant="primary" onClick={(click) => click.detail < 2 && submit()}>
        {`➕ 전표 즉시 등록${billed}`}
      </Button>
    </section>
  );
}

/**
 * Hiding unmounts the form, so each opening mounts it anew and sets the focus again. The typed
 * values sit outside the component, in quickDraft.
 */
export const QuickForm = ({ isSales }: { isSales: boolean }) =>
  useObservable(isQuickFormShown) ? <Form isSales={isSales} /> : null;
