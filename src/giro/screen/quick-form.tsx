/*
 * Draws the card for entering a bill by hand. The fields are bound to giroDraft, so what is typed
 * lives outside the component, and submitting passes no values along. Enter in a text or amount
 * field and the button at the end lead to the same submit.
 */
import { useLayoutEffect } from 'preact/hooks';
import {
  GIRO_CATEGORIES,
  GIRO_CATEGORY_META,
  type GiroCategory,
} from '../../books/documents/giro-categories';
import {
  Button,
  Card,
  DateInput,
  Field,
  FormGrid,
  MoneyInput,
  Select,
  SmallButton,
  TextInput,
  useObservable,
} from '../../ui';
import { openOcrForGiroBill } from '../centre';
import { giroDraft, submitQuickGiroBill, toggleQuickGiroBillForm } from '../quick-entry';

/**
 * Replaces the usual label in this form only; a category not listed here keeps the one from
 * GIRO_CATEGORY_META.
 */
const SHORTER_LABELS: Partial<Record<GiroCategory, string>> = {
  tax_national_local: '🏛️ 국세·지방세',
  other_giro: '📄 기타 지로',
};

const CATEGORIES = GIRO_CATEGORIES.map((value) => ({
  value,
  label: SHORTER_LABELS[value] ?? GIRO_CATEGORY_META[value].label,
}));

const PAY_STATES = { unpaid: '🚨 미납', paid: '✅ 납부완료' };

/**
 * Drops whatever arguments onEnter passes. The button calls it only if click.detail is below 2, so
 * the second click of a double click doesn't register the bill twice; pressing it by keyboard
 * gives 0 and goes through.
 */
const submit = () => submitQuickGiroBill();

export function QuickForm() {
  const { issuer } = useObservable(giroDraft);
  // A draft that already names an issuer starts at the amount, an empty one at the issuer. The
  // empty dependency list matters: with `issuer` in it, the first letter typed would move the
  // focus away. The ids must match those of the fields below.
  useLayoutEffect(() => document.getElementById(issuer ? 'gbm-q-amount' : 'gbm-q-issuer')?.focus(), []);
  return (
    <Card
      id="gbm-quick-form-box"
      title="✍️ 지로 · 통행료 · 범칙금 · 세금 · 건강보험 3초 수기 등록"
      actions={
        <>
          <SmallButton onClick={() => openOcrForGiroBill()}>
            📸 고지서 사진 찍어 자동판독(OCR)으로 전환
          </SmallButton>
          <SmallButton variant="ghost" onClick={() => toggleQuickGiroBillForm()}>
            닫기 ✕
          </SmallButton>
        </>
      }
    >
      <FormGrid columns={4}>
        <Field id="gbm-q-issuer" label="🏛️ 청구기관(상호)" required>
          <TextInput
            {...giroDraft.bind('issuer')}
            placeholder="예: 한국도로공사, 한국전력공사"
            onEnter={submit}
          />
        </Field>
        <Field id="gbm-q-category" label="🗂️ 지로 분류" required>
          <Select {...giroDraft.bind('category')} options={CATEGORIES} />
        </Field>
        <Field id="gbm-q-due-date" label="⏰ 납부기한" required>
          <DateInput {...giroDraft.bind('dueDate')} />
        </Field>
        <Field id="gbm-q-amount" label="💰 납부금액(원)" required>
          <MoneyInput {...giroDraft.bind('amount')} placeholder="0" onEnter={submit} />
        </Field>
        <Field id="gbm-q-account" label="🏦 가상계좌 / 전자납부번호">
          <TextInput
            {...giroDraft.bind('account')}
            placeholder="농협 351-... 또는 납부번호"
            onEnter={submit}
          />
        </Field>
        <Field id="gbm-q-memo" label="🚛 차량번호 / 고지내용">
          <TextInput {...giroDraft.bind('memo')} placeholder="예: 12가3456 미납 통행료" onEnter={submit} />
        </Field>
        <Field id="gbm-q-pay-status" label="💳 납부상태">
          <Select {...giroDraft.bind('payStatus')} options={PAY_STATES} />
        </Field>
        <Button variant="primary" onClick={(click) => click.detail < 2 && submit()}>
          ➕ 지로 즉시 등록
        </Button>
      </FormGrid>
    </Card>
  );
}
