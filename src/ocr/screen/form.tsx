/** The right side: the document as a form. */
import { useMemo } from 'preact/hooks';
import { sumToPay } from '../../books/documents/giro-bill';
import { sumOf } from '../../books/rules/amounts';
import { formatWon } from '../../core/values/money';
import { LeftOutList } from '../../smartinput/lists/left-out-rows';
import { PartyInput } from '../../smartinput/lists/party-list';
import { WhoseChoice } from '../../smartinput/lists/whose-choice';
import {
  BizNumberInput,
  Card,
  Checkbox,
  cx,
  DateInput,
  EmailInput,
  Field,
  FormGrid,
  Hint,
  Icon,
  MoneyInput,
  Notice,
  NumberInput,
  quietEmoji,
  Section,
  Segmented,
  Select,
  SmallButton,
  TextInput,
  Toolbar,
  useObservable,
} from '../../ui';
import { paymentOn } from '../reading/amounts';
import type { DocMode } from '../reading/document';
import { linesLeftOut } from '../reading/items';
import { isNear } from '../reading/sums';
import { carriedBillOf } from '../studio/carried-bill';
import {
  addOcrExtractedItemRow,
  applyOcrDetectedChip,
  applyQuickGiroIssuerPreset,
  chooseParty,
  isNewNameRead,
  onOcrSupplyOrVatInput,
  onOcrVendorInput,
  openParty,
  removeOcrExtractedItemRow,
  setOcrDocMode,
  supplierNote,
  swapOcrDetectedCounterparty,
  updateOcrExtractedItem,
} from '../studio/fill';
import { lineSum, sumsInDoubt } from '../studio/form';
import { isBookedAtOnce, isSideOpen, ocrDraft, servesOpenEvent, studio } from '../studio/state';
import { GIRO_CHOICES, GIRO_PRESETS, MODES, TEXTS } from './texts';

const ModeBar = ({ mode }: { mode: DocMode }) => (
  <Segmented id="ocr-doc-mode-bar" variant="cards" value={mode} onChange={setOcrDocMode} options={MODES} />
);

function Chips() {
  const chips = useObservable(studio, ({ chips }) => chips);
  if (!chips.length) return null;
  return (
    <div id="ocr-detected-chips-bar">
      <span class="hint" title="※ 인식된 단어 칩을 터치하면 칸에 1초 입력됩니다">
        <Icon emoji="🎯" /> 사진에서 감지된 상호·품목·금액 (터치하여 즉시 적용):
      </span>
      <div id="ocr-detected-chips-list">
        {chips.map((chip, at) => (
          <SmallButton key={at} active={chip.isMatch} onClick={() => applyOcrDetectedChip(chip)}>
            {quietEmoji(chip.label)}
          </SmallButton>
        ))}
      </div>
    </div>
  );
}

/**
 * The badge names the supplier as registered, while `name` is what the form holds now;
 * supplierNote gets the latter. A count of 0 is left out.
 */
function SupplierBadge({ name }: { name: string }) {
  const supplier = useObservable(studio, ({ supplier }) => supplier);
  if (!supplier) return null;
  const count = supplier.statementCount ? ` · 기존 명세표 ${supplier.statementCount}건` : '';
  return (
    <Hint id="ocr-matched-vendor-badge" class="span-full">
      📦 <b>등록된 기존 매입처 자동 인식됨</b> ({supplier.name}
      {count}
      {supplierNote(name)}) — 자동으로 <b>[매입전표]</b>로 분류됩니다
    </Hint>
  );
}

/**
 * The status role lets a screen reader announce a note that appears later. `children` is a single
 * string, so a text with values in it has to be passed as one template.
 */
const Doubt = ({ id, children }: { id: string; children: string }) => (
  <Notice id={id} class="span-full" tone="warn" role="status">
    {children}
  </Notice>
);

/** What the user has typed or chosen is his answer to the question. */
function PartyNote() {
  // The draft is read without a subscription of its own here; the new render comes from Party,
  // which subscribes to it.
  const { doubts, profiles } = useObservable(studio);
  const name = ocrDraft.get().vendorName.trim();
  // An open question goes before everything else, even a name that the user typed.
  const open = openParty();
  if (open)
    return (
      <div class="span-full">
        <WhoseChoice id="ocr-party-note" {...open} onChoose={(party) => chooseParty(open.whose, party)} />
      </div>
    );
  // From here on the notes are about what was read, so they stop once the name is the user's own.
  if (!doubts || doubts.isBankPage || ocrDraft.originOf('vendorName') === 'user') return null;
  if (!name) return <Doubt id="ocr-party-note">문서에서 거래처를 찾지 못했습니다. 상호를 적어 주세요.</Doubt>;
  // A name that isn't in doubt can still be new to the books, which gets the milder request to
  // compare the letters.
  if (!doubts.isPartyInDoubt)
    return isNewNameRead() ? (
      <Doubt id="ocr-party-note">{`[${name}]은(는) 처음 보는 거래처입니다. 사진의 상호와 글자까지 같은지 확인해 주세요.`}</Doubt>
    ) : null;
  // With [A] in the form and A and B found on the paper, the note adds only [B].
  const others = profiles.flatMap(({ vendorName }) => (vendorName === name ? [] : `[${vendorName}]`));
  const also = others.length ? ` 문서에 ${others.join(', ')}도 적혀 있습니다.` : '';
  return <Doubt id="ocr-party-note">{`거래처가 [${name}]인지 확실하지 않습니다.${also}`}</Doubt>;
}

/** The form begins with today, and a paper that is booked on a wrong day is in a wrong month. */
function DateNote({ mode }: { mode: DocMode }) {
  // A giro is judged by its payment deadline and any other paper by its date, so the note follows
  // the field that matters for the mode.
  const { doubts, image } = useObservable(studio);
  const isGiro = mode === 'giro';
  const field = isGiro ? 'dueDate' : 'date';
  // The note needs a picture that was read and a day that wasn't found in it. Bank pages and price
  // lists are left out, and a day set by the user ends it.
  if (
    !image ||
    !doubts ||
    doubts.isBankPage ||
    doubts.isPriceList ||
    doubts[field] ||
    ocrDraft.originOf(field) === 'user'
  )
    return null;
  return (
    <Doubt id="ocr-date-note">
      {`사진에서 ${isGiro ? '납부기한을' : '날짜를'} 읽지 못해 오늘로 적었습니다. 문서의 날짜로 고쳐 주세요.`}
    </Doubt>
  );
}

/** How the document came to its side, or the question which one it is on. */
function SideNote({ mode }: { mode: DocMode }) {
  // An undecided side replaces the usual hint. Otherwise the text depends on whether the document
  // or something else set the mode.
  const { modeBy } = useObservable(studio);
  const isDetected = modeBy === 'document' || modeBy === 'plain document';
  if (isSideOpen())
    return (
      <Doubt id="ocr-side-note">
        산 것인지 판 것인지 문서만으로는 확실하지 않습니다. 위에서 매입처나 매출처를 눌러 주세요.
      </Doubt>
    );
  return (
    <div id="ocr-doc-mode-hint" class={cx('hint', isDetected && 'tone-success')}>
      {TEXTS[mode][isDetected ? 'detected' : 'chosen']}
    </div>
  );
}

/**
 * The swap button needs at least two names on the paper and is not offered for giro. Typing goes
 * to the draft through `bind`, while onOcrVendorInput runs when the name is committed. For a giro
 * the name list is that of the purchase side.
 */
function Party({ mode }: { mode: DocMode }) {
  const { vendorName } = useObservable(ocrDraft);
  const profiles = useObservable(studio, ({ profiles }) => profiles);
  const texts = TEXTS[mode];
  return (
    <>
      <Field
        id="ocr-vendor-name"
        class="ocr-party"
        span={2}
        label={texts.vendor}
        required
        aside={
          mode !== 'giro' &&
          profiles.length > 1 && (
            <button id="btn-ocr-swap-party" class="text-button" onClick={() => swapOcrDetectedCounterparty()}>
              <Icon emoji="🔄" /> 상대 상호 전환
            </button>
          )
        }
      >
        <PartyInput
          side={mode === 'sales' ? 'sales' : 'purchase'}
          placeholder={texts.vendorExample}
          {...ocrDraft.bind('vendorName')}
          onCommit={(name) => onOcrVendorInput(name, true)}
        />
      </Field>
      <Field id="ocr-date" class="ocr-date" label={texts.date}>
        <DateInput {...ocrDraft.bind('date')} />
      </Field>
      <PartyNote />
      <DateNote mode={mode} />
      {mode === 'purchase' && <SupplierBadge name={vendorName} />}
    </>
  );
}

/**
 * Giro shows it among the details and the other modes in the main grid. It must never be in both,
 * or its id would stand twice on the page.
 */
const BizNumber = () => (
  <Field id="ocr-biz-no" class="ocr-settled" label="🔢 사업자등록번호">
    <BizNumberInput placeholder="000-00-00000" {...ocrDraft.bind('bizNo')} />
  </Field>
);

/** Whether the firm still owes it, and what proves it. */
const Settled = ({ texts, hasEvidence }: { texts: (typeof TEXTS)[DocMode]; hasEvidence: boolean }) => (
  <>
    <Field id="ocr-pay-status" class="ocr-settled" label={texts.payment}>
      <Select {...ocrDraft.bind('payStatus')} options={texts.payStatus} />
    </Field>
    {hasEvidence && (
      <Field id="ocr-tax-status" class="ocr-settled" label="🧾 세금계산서 증빙">
        <Select {...ocrDraft.bind('taxStatus')} options={texts.taxStatus} />
      </Field>
    )}
  </>
);

/**
 * Takes the place of the item rows in giro mode. A preset hands over issuer and category together.
 */
const Giro = () => (
  <Card
    id="ocr-giro-fields-box"
    title="🏛️ 지로 · 고지서 세부 분류 & 납부기한 · 가상계좌"
    hint="매입자료와 100% 분리 관리"
  >
    <Toolbar>
      {GIRO_PRESETS.map(({ label, issuer, category }) => (
        <SmallButton key={label} onClick={() => applyQuickGiroIssuerPreset(issuer, category)}>
          {quietEmoji(label)}
        </SmallButton>
      ))}
    </Toolbar>
    <FormGrid columns={3}>
      <Field id="ocr-giro-pay-no" label="🔢 전자납부번호 / 지로번호">
        <TextInput {...ocrDraft.bind('payNo')} placeholder="예: 0123-4567-8901-234" />
      </Field>
      <Field id="ocr-giro-virtual-acc" label="🏦 가상계좌번호 (1클릭 복사용)">
        <TextInput {...ocrDraft.bind('virtualAccount')} placeholder="예: 농협 000-0000-0000-00" />
      </Field>
      <Field id="ocr-giro-vehicle-no" label="🚛 차량번호 (통행료/과태료)">
        <TextInput {...ocrDraft.bind('vehicleNo')} placeholder="예: 12가3456" />
      </Field>
    </FormGrid>
    <Checkbox id="ocr-chk-giro-cal" {...ocrDraft.bind('showsDueDate')}>
      📅 납부기한일에 달력에도 마감 알림 표시 (체크 해제 시 달력에는 숨기고 [🏛️ 지로·공과금 센터]에만 보관)
    </Checkbox>
  </Card>
);

/** What books need no more of than the paper says. */
function Details({ mode }: { mode: DocMode }) {
  const texts = TEXTS[mode];
  // A giro has the business number here in place of the representative, phone and trade fields.
  return (
    <FormGrid columns={3}>
      {mode === 'giro' ? (
        <BizNumber />
      ) : (
        <>
          <Field id="ocr-ceo-name" label="👤 대표자/담당">
            <TextInput {...ocrDraft.bind('ceoName')} placeholder="대표자명" />
          </Field>
          <Field id="ocr-phone" label="📞 연락처/전화">
            <TextInput type="tel" {...ocrDraft.bind('phone')} placeholder="02-000-0000" />
          </Field>
          <Field id="ocr-biz-type" label={texts.bizType}>
            <TextInput {...ocrDraft.bind('bizType')} placeholder="자재/아크릴/LED/외주" />
          </Field>
        </>
      )}
      <Field id="ocr-bank-account" label={texts.bankAccount}>
        <TextInput {...ocrDraft.bind('bankAccount')} placeholder="예: 기업 123-456-789" />
      </Field>
      <Field id="ocr-project-memo" label="📌 현장/건명/적요 메모">
        <TextInput {...ocrDraft.bind('memo')} placeholder="예: 강남점 간판 / 적요" />
      </Field>
      <Field id="ocr-address" label="📍 사업장 / 납품 현장 주소 (선택)">
        <TextInput {...ocrDraft.bind('address')} />
      </Field>
      <Field id="ocr-email" label="✉️ 세금계산서 / 거래처 이메일 (선택)">
        <EmailInput type="email" {...ocrDraft.bind('email')} />
      </Field>
    </FormGrid>
  );
}

/**
 * Lines of the document that no row was made of. What is added leaves the list. Where the rows come to the printed sum,
 * none is missing: the rest is what a shop prints below its receipt.
 */
function LinesLeftOut() {
  const { rawText, items, supply, total } = useObservable(ocrDraft);
  const { hidesLeftOut, doubts } = useObservable(studio);
  // The list is worked out again only when the text or the array of rows is replaced. A row
  // changed inside the same array would leave it stale.
  const rows = useMemo(() => linesLeftOut(rawText, items), [rawText, items]);
  // A total that was itself added up from the rows proves nothing: compared with their sum it
  // would match and hide lines that are really missing.
  const isPrinted = ocrDraft.originOf('total') === 'document' && !doubts?.isSumAssumed;
  const sum = sumOf(items, lineSum);
  // Rows may be priced without VAT or with it, so either printed sum will do: rows of 100,000
  // agree with a supply of 100,000 though the total says 110,000. Closing the list is remembered
  // in `studio`, not in this component.
  if (hidesLeftOut || (isPrinted && [supply, total].some((printed) => isNear(printed, sum)))) return null;
  return (
    <LeftOutList
      rows={rows}
      from="문서에서"
      onAdd={addOcrExtractedItemRow}
      onClose={() => studio.patch({ hidesLeftOut: true })}
    />
  );
}

/**
 * Rows are edited and removed by their position, which is also their key. The add button calls its
 * handler through an arrow, because that handler takes a row as its argument and would otherwise
 * be given the click event. The column heads are hidden from screen readers, as each input carries
 * its own label.
 */
const Items = ({ title }: { title: string }) => (
  <Section
    id="ocr-purchase-items-box"
    title={title}
    actions={<SmallButton onClick={() => addOcrExtractedItemRow()}>+ 품목 줄 추가</SmallButton>}
  >
    <div id="ocr-items-list">
      <div class="ocr-item-head" aria-hidden="true">
        <span>품목명</span>
        <span>규격</span>
        <span>수량</span>
        <span>단가(원)</span>
      </div>
      {ocrDraft.get().items.map((item, at) => (
        <div key={at} class="ocr-item">
          <TextInput
            aria-label="품목명"
            placeholder="품목명 (예: 아크릴 3T, LED모듈)"
            value={item.name}
            onChange={(name) => updateOcrExtractedItem(at, { name })}
          />
          <TextInput
            aria-label="규격"
            placeholder="규격"
            value={item.spec}
            onChange={(spec) => updateOcrExtractedItem(at, { spec })}
          />
          <NumberInput
            aria-label="수량"
            keepEmpty
            value={item.qty}
            onChange={(qty) => updateOcrExtractedItem(at, { qty })}
          />
          <MoneyInput
            aria-label="단가"
            placeholder="단가"
            value={item.unitPrice}
            onChange={(unitPrice) => updateOcrExtractedItem(at, { unitPrice })}
          />
          <SmallButton
            variant="ghost"
            title="품목 삭제"
            aria-label="품목 삭제"
            onClick={() => removeOcrExtractedItemRow(at)}
          >
            ✕
          </SmallButton>
        </div>
      ))}
    </div>
    <LinesLeftOut />
  </Section>
);

function QuoteNote({ mode }: { mode: DocMode }) {
  const { doubts, source } = useObservable(studio);
  // The warning is about a debt that arises on registering, so it stays away where the form isn't
  // booked at once.
  if (!doubts?.isQuote || mode === 'giro' || !isBookedAtOnce({ source })) return null;
  return (
    <Doubt id="ocr-quote-note">
      {`${mode === 'sales' ? '견적서' : '견적서나 발주서'}입니다. 등록하면 ${mode === 'sales' ? '받을 돈' : '줄 돈'}이 생기니, 거래가 정해진 뒤에 등록해 주세요.`}
    </Doubt>
  );
}

/**
 * Each key is the name of a flag in `doubts`. The order counts: doubtOfSums takes the first one
 * that is set, so a paper with two flags gets the upper text.
 */
const NO_DEAL = {
  isBankPage:
    '통장 거래내역이나 카드 이용대금 명세서는 전표가 아닙니다. 받은 돈은 원장의 [수금 등록], 준 돈은 [지급 등록]으로, 카드로 산 것은 빠진 것만 하나씩 적어 주세요.',
  isTransfer:
    '돈을 보내거나 받은 내역입니다. 등록할 때 이미 적은 거래의 돈인지 물어보고, 그렇다면 새 거래가 아니라 수금이나 지급으로 적습니다.',
  isAccount:
    '거래처 원장이나 잔액 안내는 이미 적은 거래를 모은 문서라 금액을 비웠습니다. 장부의 잔액과 맞춰 보시고, 빠진 거래만 등록해 주세요.',
  isPriceList: '가격표는 거래가 아니라서 금액을 비웠습니다. 산 것이 있으면 품목에 더하고 수량을 적어 주세요.',
} as const;

/** Its paper asks again for what an earlier one has asked for. */
function noteOnCarried(): string | undefined {
  // With a new bill of 150,000 and 50,000 carried over from a registered one, the note says that
  // 100,000 is registered now.
  const form = ocrDraft.get();
  const earlier = carriedBillOf(form);
  if (!earlier) return undefined;
  const carried = sumToPay(earlier);
  return `지난 미납 ${formatWon(carried)}은 이미 등록한 고지서에 있어, 이 고지서는 나머지 ${formatWon(form.total - carried)}으로 등록합니다. 납부완료로 바꾸면 둘 다 바뀝니다.`;
}

/**
 * Gives one note at most, the first that applies: papers that are no ordinary deal, then a carried
 * bill, then sums that disagree, then a total or VAT that the paper lacks.
 */
function doubtOfSums(
  mode: DocMode,
  { otherTotal, doubts }: ReturnType<typeof studio.get>,
): string | undefined {
  // An amount that the user has typed is his answer to the question.
  const isOpen = (key: 'total' | 'vat') => ocrDraft.originOf(key) !== 'user';
  const { supply, vat, total, vatModeHint } = ocrDraft.get();
  // A typed total silences this whole block, and the checks below still run.
  if (doubts && isOpen('total')) {
    // When no flag is set the search gives nothing, and the empty array keeps the destructuring
    // from failing.
    const [, text] = Object.entries(NO_DEAL).find(([kind]) => doubts[kind as keyof typeof NO_DEAL]) ?? [];
    if (text) return text;
    // A cancelled payment whose sum isn't negative falls through to the return check and the later
    // ones.
    if (doubts.isCancelled && total < 0)
      return '취소된 카드 결제라 금액을 음수로 넣었습니다. 등록하면 장부에 있는 그 매입이 취소된 만큼 줄어듭니다.';
    // The sign decides the text: below zero the return is ready to be registered, otherwise the
    // user is told how to enter it.
    if (doubts.isReturn)
      return total < 0
        ? '반품한 물건의 문서라 금액을 음수로 넣었습니다. 등록하면 원래 거래는 그대로 두고 문서의 날짜에 반품으로 적습니다.'
        : '반품이나 취소만 적힌 문서입니다. 반품이면 거래처의 새 전표에 금액을 음수(-)로 적어 주세요.';
  }
  // This one holds for a typed total too, since the rest is figured from whatever the form holds
  // now.
  const carried = mode === 'giro' && noteOnCarried();
  if (carried) return carried;
  // Once the user has typed the total, 0 is passed for the other total found on the paper, so that
  // it no longer speaks against him.
  const doubt = doubts && sumsInDoubt(ocrDraft.get(), mode, isOpen('total') ? otherTotal : 0);
  // The last two notes are about amounts that were read or assumed, so typing either VAT or total
  // ends them.
  if (doubt || !isOpen('vat') || !isOpen('total')) return doubt;
  if (doubts?.isSumAssumed)
    return `문서에 합계가 없어 품목을 더했습니다${vat ? '(부가세 포함)' : ''}. 맞는지 확인해 주세요.`;
  // A paper with VAT on top, a supply of 200,000, no VAT and a total of 200,000 gets this note:
  // its total equals the net sum.
  return vatModeHint === 'exclusive' && !vat && total && supply === total
    ? '부가세 별도인 문서인데 부가세를 읽지 못했습니다. 부가세를 적으면 합계에 더해집니다.'
    : undefined;
}

function SumsNote({ mode }: { mode: DocMode }) {
  // Subscribes to `studio` alone; changed amounts arrive with the render of the whole form.
  const doubt = doubtOfSums(mode, useObservable(studio));
  return doubt ? <Doubt id="ocr-sums-note">{doubt}</Doubt> : null;
}

/** A row is owed or paid as a whole: a part that the paper says was paid is entered by itself. */
function PaymentNote({ mode }: { mode: DocMode }) {
  // If the paper says that 300,000 of 1,000,000 was paid, the note names the 300,000 and the total
  // stays whole. It is shown only while the form says unpaid, as the payment would otherwise be
  // covered by that status.
  const { rawText, payStatus, total } = ocrDraft.get();
  const paid = paymentOn(rawText);
  if (mode === 'giro' || payStatus !== 'unpaid' || !paid || !total) return null;
  const form = mode === 'sales' ? '수금 등록' : '지급 등록';
  return (
    <Doubt id="ocr-payment-note">
      {`문서에 입금 ${formatWon(paid)}이 적혀 있지만 장부에는 넣지 않습니다. 아직 적지 않은 돈이면 원장의 [${form}]으로 적어 주세요.`}
    </Doubt>
  );
}

/**
 * Returns and cancelled card payments are entered below zero, which a giro doesn't allow. Both
 * sets of amounts use this field, and only one set is rendered at a time.
 */
const Total = ({ mode }: { mode: DocMode }) => (
  <Field id="ocr-total-amount" class="ocr-total" label={TEXTS[mode].total} required>
    <MoneyInput allowNegative={mode !== 'giro'} {...ocrDraft.bind('total')} />
  </Field>
);

/**
 * Supply and VAT pass through onOcrSupplyOrVatInput, one changed part at a time, because the other
 * amounts depend on them. Bound straight to the draft they would skip that step. The total is
 * bound directly.
 */
const Amounts = ({ mode }: { mode: DocMode }) => (
  <>
    <Field id="ocr-supply-amount" label="공급가액 (원)">
      <MoneyInput value={ocrDraft.get().supply} onChange={(supply) => onOcrSupplyOrVatInput({ supply })} />
    </Field>
    <Field id="ocr-vat-amount" label="부가세 VAT (원)">
      <MoneyInput value={ocrDraft.get().vat} onChange={(vat) => onOcrSupplyOrVatInput({ vat })} />
    </Field>
    <Total mode={mode} />
  </>
);

/**
 * The deadline here is the field that DateNote watches in giro mode. Supply and VAT aren't asked
 * for.
 */
const DueAmounts = () => (
  <>
    <Total mode="giro" />
    <Field id="ocr-giro-due-date" label="⏰ 납부기한 (마감일)">
      <DateInput {...ocrDraft.bind('dueDate')} />
    </Field>
    <Field id="ocr-giro-category" label="🗂️ 지로 카테고리 분류" required>
      <Select {...ocrDraft.bind('giroCategory')} options={GIRO_CHOICES} />
    </Field>
    <Field id="ocr-giro-after-amount" label="⚠️ 납기후 금액 (선택)">
      <MoneyInput {...ocrDraft.bind('afterDueAmount')} placeholder="가산금 포함액" />
    </Field>
  </>
);

function Choices({ mode }: { mode: DocMode }) {
  // Saving the party isn't offered for a giro. Showing the sale in the calendar is offered only
  // for sales, and not while the form serves an open event.
  return (
    <div class="ocr-choices">
      {mode !== 'giro' && (
        <Checkbox id="ocr-chk-save-client" {...ocrDraft.bind('savesClient')}>
          {TEXTS[mode].saveClient}
        </Checkbox>
      )}
      {mode === 'sales' && !servesOpenEvent(studio.get()) && (
        <Checkbox id="ocr-chk-sales-cal" {...ocrDraft.bind('showsSale')}>
          📅 거래일 달력 칸에도 [출고/매출] 일정 표시 (체크 해제 시 달력은 비워두고 [💰 매출처·전표 원장]에만
          따로 저장)
        </Checkbox>
      )}
      <Checkbox id="ocr-chk-attach-photo" {...ocrDraft.bind('attachesPhoto')}>
        🗜️ 촬영한 사진을 초경량 스마트 압축(약 70~110KB · 서버용량 90%↓ 절약)하여 전표 보관함에 첨부
      </Checkbox>
    </div>
  );
}

export function DocumentForm() {
  const mode = useObservable(studio, ({ mode }) => mode);
  // The value is dropped, but the subscription is needed: Items, Amounts and PaymentNote read the
  // draft with `get()` and have no subscription of their own. Without this line they would go on
  // showing old values after a change.
  useObservable(ocrDraft);
  const texts = TEXTS[mode];
  // Giro swaps whole blocks below: its own amounts for supply and VAT, and its own card for the
  // item rows. The choice of evidence is left out.
  const isGiro = mode === 'giro';
  return (
    <div id="ocr-right-card-wrap" data-mode={mode}>
      <h3 id="ocr-right-panel-title">{quietEmoji(texts.panelTitle)}</h3>
      <ModeBar mode={mode} />
      <SideNote mode={mode} />
      {/* In sight without scrolling: who, when, how much, and whether it is still owed. */}
      <FormGrid columns={3} class="ocr-main">
        <Party mode={mode} />
        {isGiro ? <DueAmounts /> : <Amounts mode={mode} />}
        <QuoteNote mode={mode} />
        <SumsNote mode={mode} />
        <PaymentNote mode={mode} />
        <Settled texts={texts} hasEvidence={!isGiro} />
        {!isGiro && <BizNumber />}
      </FormGrid>
      {isGiro ? <Giro /> : <Items title={texts.items} />}
      <Chips />
      <Details mode={mode} />
      <Choices mode={mode} />
      <Hint id="ocr-footer-dest-hint">
        💡 매입명세표는 [📦 매입처 원장], 출고·매출전표는 [💰 매출처 원장], 지로는 [🏛️ 지로 센터]로 100% 분리
        저장됩니다.
      </Hint>
    </div>
  );
}
