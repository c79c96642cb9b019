/** A bill typed in by hand. */

import {
  _getCachedGiroBills,
  type GiroBillDetails,
  getGiroBillDetails,
  newGiroBill,
  printedSum,
} from '../books/documents/giro-bill';
import { GIRO_CATEGORY_META, toGiroCategory } from '../books/documents/giro-categories';
import { toWon } from '../books/rules/amounts';
import { mayWriteInScope } from '../books/visibility';
import { command } from '../core/command';
import { addRow } from '../core/data/rows';
import { observable } from '../core/observable';
import { toastWhenSaved } from '../core/outcome';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { holds } from '../core/user/desk';
import { financeCommands } from '../core/user/rights';
import { today } from '../core/values/dates';
import { formatWon } from '../core/values/money';
import { compactName } from '../core/values/text';
import { confirmAction, holdsUnreadNumber, inBackground } from '../ui';
import { createDraft } from '../ui/forms/draft';
import { followIssuer } from './issuer-category';
import { GIRO_MODAL, giroView } from './listing';

export const giroCommand = financeCommands('상호별 지로·통행료·범칙금·세금·건강보험 통합 관리 센터 열람');

const BLANK = {
  issuer: '',
  category: 'other_giro',
  dueDate: '',
  amount: 0,
  /** A virtual account or an electronic payment number. */
  account: '',
  memo: '',
  payStatus: 'unpaid',
};

export const giroDraft = createDraft(BLANK);
followIssuer(giroDraft, 'issuer', 'category', 'memo');

/** Stays for the issuer's next bill: several paid ones are often entered one after the other. */
const LAST_BILL = 'last-bill';
giroDraft.on(({ keys, origin }) => {
  // Of another issuer's bill nobody has said that it is paid.
  if (keys.includes('issuer') && origin === 'user' && giroDraft.originOf('payStatus') === LAST_BILL)
    giroDraft.set({ payStatus: BLANK.payStatus }, 'initial');
});

export const isGiroFormShown = observable(false);

const isBillEmpty = () => {
  const { amount, account, memo } = giroDraft.get();
  return !amount && !account && !memo;
};
holds([giroDraft.keep, isGiroFormShown.keep], {
  storedAs: 'bill-line',
  name: '고지서 입력',
  isUnsaved: () => !isBillEmpty(),
  modalId: GIRO_MODAL,
});

/** A bill is still to be paid, whatever day was looked at last. */
const fillDueDate = () =>
  giroDraft.autofill('opening', { dueDate: [state.selectedDate, today()].sort().at(-1)! });

/** The bill that was entered at an earlier visit says neither when the next one is due nor that it is paid. */
export function startGiroVisit(): void {
  if (isBillEmpty()) giroDraft.set({ dueDate: '', payStatus: BLANK.payStatus }, 'opening');
  fillDueDate();
}

export const toggleQuickGiroBillForm = command('toggleQuickGiroBillForm', (): void => {
  if (isGiroFormShown.get()) {
    isGiroFormShown.set(false);
    return;
  }
  const { gbmSelectedIssuer: issuer, gbmSelectedCategory: category } = giroView.get();
  fillDueDate();
  if (issuer) giroDraft.set({ issuer });
  if (category !== 'all') giroDraft.set({ category }, 'opening');
  isGiroFormShown.set(true);
});

const PLATE = /\b\d{2,3} ?[가-힣] ?\d{4}\b/;

export function buildQuickBill(form: typeof BLANK): CalendarEvent {
  const [issuerName, account, memo] = [form.issuer.trim(), form.account.trim(), form.memo.trim()];
  const giroCategory = toGiroCategory(form.category);
  const dueDate = form.dueDate || today();
  const totalAmount = toWon(form.amount);
  const namesBank = /[가-힣]/.test(account);
  const { label } = GIRO_CATEGORY_META[giroCategory];
  return newGiroBill(
    {
      giroCategory,
      issuerName,
      issueDate: today(),
      dueDate,
      totalAmount,
      afterDueAmount: 0,
      electronicPayNo: namesBank ? '' : account,
      virtualAccount: namesBank ? account : '',
      vehicleNo: memo.match(PLATE)?.[0].replaceAll(' ', '') ?? '',
      projectMemo: memo,
      showOnCalendar: true,
    },
    form.payStatus === 'paid',
    `[지로·공과금 수기 등록] ${issuerName} (${label}) / 납기: ${dueDate} / 금액: ${formatWon(totalAmount)}`,
  );
}

interface Paper extends Pick<GiroBillDetails, 'dueDate' | 'totalAmount' | 'vehicleNo' | 'electronicPayNo'> {
  /** Left out where it was read from a picture: it is easily misread. */
  issuerName?: string;
}

/**
 * One paper that two people enter, or one person twice, would be paid twice. Another number on it makes it another one,
 * and each vehicle has its own tolls.
 */
export const findEntered = (bill: Paper): GiroBillDetails | undefined =>
  _getCachedGiroBills().find(
    (other) =>
      other.dueDate === bill.dueDate &&
      [other.totalAmount, printedSum(other)].includes(bill.totalAmount) &&
      (bill.issuerName ?? other.issuerName) === other.issuerName &&
      (['vehicleNo', 'electronicPayNo'] as const).every(
        (key) => !bill[key] || !other[key] || compactName(other[key]) === compactName(bill[key]),
      ),
  );

export const submitQuickGiroBill = giroCommand('submitQuickGiroBill', async () => {
  if (!mayWriteInScope('shared')) return;
  if (holdsUnreadNumber('#gbm-quick-form-box')) return;
  const form = giroDraft.get();
  const issuer = form.issuer.trim();
  if (!issuer)
    return showToast('🏛️ 청구기관(상호명, 예: 한국도로공사, 국민건강보험공단)을 입력해 주세요!', 'warn');
  if (!toWon(form.amount)) return showToast('💰 납부할 고지금액을 입력해 주세요!', 'warn');
  const bill = buildQuickBill(form);
  const paper = getGiroBillDetails(bill);
  const same = findEntered(paper);
  const isMeant =
    !same ||
    (await confirmAction({
      title: '이미 등록된 고지서입니다',
      text: `[${same.issuerName}] 납기 ${paper.dueDate} ${formatWon(paper.totalAmount)} 고지서가 이미 있습니다. 한 장 더 등록할까요?`,
      confirmLabel: '한 장 더 등록',
    }));
  if (!isMeant) return;
  const saved = addRow('cal_events', bill);
  // Emptied before the wait, so that a second press finds no bill to enter.
  giroDraft.set({ amount: 0, account: '', memo: '' });
  // It was chosen for this bill: the next issuer has its own.
  giroDraft.set({ category: form.category }, 'issuer');
  giroDraft.set({ payStatus: form.payStatus }, LAST_BILL);
  giroView.patch({ gbmSelectedIssuer: issuer });
  const paid = form.payStatus === 'paid' ? ' · 납부완료' : '';
  const text = `🏛️ [${issuer}] 지로 고지서(${formatWon(form.amount)}${paid})가 등록되었습니다!`;
  inBackground(() => toastWhenSaved(saved, text));
});
