/** What the form says and offers beneath its title. */

import { useMemo } from 'preact/hooks';
import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { type Appointment, takeAppointment } from '../../books/titles/appointment';
import { proofNamed } from '../../books/titles/payment-method';
import { billsToLower, lossIn, nameOfBill, returnIn } from '../../books/titles/settled-debt';
import { LEADING_TAGS, openClientIn } from '../../books/titles/smart-title';
import { paidFor } from '../../books/titles/spending';
import { knownClientIn, offeredClients } from '../../books/titles/title-client';
import { callCommand, command } from '../../core/command';
import { hasFinancePermission } from '../../core/user/rights';
import { spokenDay, weekdayOf } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { WhoseChoice } from '../../smartinput/lists/whose-choice';
import { Choices, Icon, Notice, SmallButton, useObservable } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import { SCHEDULE, scheduleOf, taken } from '../event-modal/form';
import { applyClientAutoFill, openedForm } from '../event-modal/open';
import { describePayment } from '../phone/quick-collection';
import { chooseVatMode } from '../quote-panel/quote-draft';
import { answersInForm, otherClientInTitle } from './client-in-title';
import { takePastPrice } from './event-form';
import { choices, FILLED, PICKED } from './given';
import { MoneyChoice } from './money-choice';
import { howToBook, lessOwed, noteOnCalledOff, vatOfFormerClient } from './notices';
import { dependsOnName, leaveToVoucher, openMoney, paymentOfForm, takeMoney, voucherOf } from './open-money';
import { recognized } from './title-reading';
import './title-banner.css';

/**
 * Takes the mode to end up with and doesn't flip the present one by itself, so a caller must work
 * out the target mode first.
 */
const toggleSmartParsedVatQuick = command('toggleSmartParsedVatQuick', chooseVatMode);

/** One tap for each sum in the title that isn't in the form. */
export function OpenMoney() {
  const form = useObservable(eventDraft);
  const { id, title, client, amount, paidAmount, expenseAmount, vatMode, paymentStatus } = form;
  // The title is searched for sums again only when one of the fields listed here changes. A field
  // that openMoney newly comes to read must join the list, or the offers go stale.
  const options = useMemo(
    () => openMoney(form),
    [
      ...[id, title, client, amount, paidAmount, expenseAmount, vatMode, paymentStatus],
      ...[form.extraQuoteData, form.isMoneyElsewhere],
    ],
  );
  // While the title leaves open whose job it is and the offers depend on that, the question about
  // the client comes first. A client or an amount in the form ends the wait.
  const isNameOpen = !client && !amount && dependsOnName(options) && openClientIn(title);
  // What saving would book without a question is shown as already chosen, with words for what will
  // happen. It is undefined for a stored job, or once something beyond what and when was typed.
  const payment = paymentOfForm(form);
  return options[0] && !isNameOpen ? (
    <MoneyChoice
      id="evt-title-unpriced"
      options={options}
      onChoose={takeMoney}
      chosen={payment}
      whenSaved={payment && describePayment(payment, form.startDate)}
    />
  ) : null;
}

/**
 * Tells the user that saving leads on to another job, whose title waits in nextTitle.
 */
export function NextMatter() {
  const { nextTitle } = useObservable(eventDraft);
  return nextTitle ? (
    <Notice id="evt-title-next">
      👥 저장하면 다음 일정으로 이어집니다: <b>{nextTitle}</b>
    </Notice>
  ) : null;
}

/**
 * Shows one warning at a time: a total that differs by the VAT habit of the client goes before the
 * note on a job that was called off.
 */
export function StoredPriceNotice() {
  const form = useObservable(eventDraft);
  const vat = vatOfFormerClient(form);
  if (vat)
    return (
      <Notice id="evt-vat-of-former-client" tone="warn">
        <span>
          [{vat.party}]에 하던 대로 부가세를 셈하면 {formatWon(vat.total)}인데, 청구액은{' '}
          {formatWon(form.amount)}입니다.
        </span>
        <SmallButton onClick={() => toggleSmartParsedVatQuick(vat.vatMode)}>
          {formatWon(vat.total)}으로 변경
        </SmallButton>
      </Notice>
    );
  // Clearing sets the amount to 0 as if typed, and priceOf keeps such a zero until the title or
  // the quote comes to another price.
  const calledOff = noteOnCalledOff(form);
  return calledOff ? (
    <Notice tone="warn">
      <span>{calledOff}</span>
      <SmallButton onClick={() => eventDraft.set({ amount: 0 })}>청구액 지우기</SmallButton>
    </Notice>
  ) : null;
}

/** Says what the title was read as, and offers the other VAT mode. */
export function SmartTitleBanner() {
  const { title } = useObservable(recognized);
  const { id, vatMode, amount } = useObservable(eventDraft);
  if (!title) return null;
  const sum = title.rawSupplySum;
  const isVatOnTop = vatMode === 'exclusive';
  // The title's sum is the base and the form's mode decides what is added: at 10% VAT, 1,000,000
  // stays so when inclusive and becomes 1,100,000 when exclusive.
  const total = getQuoteVatBreakdown(sum, vatMode).grandTotal;
  // A quantity of one is left unsaid: two 시트 and one 배너 read "시트×2 + 배너".
  const items = title.items.map(({ name, qty }) => (qty > 1 ? `${name}×${qty}` : name)).join(' + ');
  // Without this right the banner still names client and items, but it shows no sums and no VAT
  // button.
  const mayBook = hasFinancePermission();
  // An amount of 0 doesn't count as overruled; the title's total is shown in its place. With
  // another amount in the form, the VAT button goes away, because its figures are reckoned from
  // the title's sum.
  const isOverruled = amount > 0 && amount !== total;
  // An employee's job: its price has been read just now.
  const isUnbooked = id && !openedForm.get().amount;
  const [known, linked] = title.isExistingVendor
    ? ['🏢 기존 매출처', '자동연동']
    : ['🆕 신규 매출처', '자동생성'];
  // Without a name neither pair of words applies, whatever isExistingVendor says.
  const vendor = title.vendorName ? `${known} [${title.vendorName}] ${linked}` : '🏢 거래처 미지정';
  const basis = isVatOnTop ? `공급가 ${formatAmount(sum)}+VAT` : '부가세포함/정액';
  return (
    <Notice id="evt-smart-korean-parse-banner" tone="success" aria-live="polite">
      <span>
        <Icon emoji="✨" /> 자동인식: {vendor} · 📦 품목 <b>[{items}]</b> ·{' '}
        {mayBook ? (
          <>
            💰 청구액 <b>{formatWon(amount || total)}</b> (
            {isOverruled ? `제목의 금액은 ${formatWon(total)}` : basis})
            {isUnbooked && ' · ⚠️ 아직 장부에 없습니다. 저장하면 청구됩니다.'}
          </>
        ) : (
          '금액은 관리자가 일정을 열어 어떤 돈인지 확인하면 장부에 적힙니다.'
        )}
      </span>
      {mayBook && !isOverruled && (
        <SmallButton onClick={() => toggleSmartParsedVatQuick(isVatOnTop ? 'inclusive' : 'exclusive')}>
          {isVatOnTop
            ? `정액 ${formatWon(sum)}(부가세포함) 전환`
            : `+VAT별도(${formatWon(getQuoteVatBreakdown(sum, 'exclusive').grandTotal)}) 전환`}
        </SmallButton>
      )}
    </Notice>
  );
}

/** "래미안 추가공사" would open a second account beside that of 래미안 101동 1203호. */
export function KnownClientOffer() {
  const { id, title, client, paymentStatus } = useObservable(eventDraft);
  const picked = useObservable(choices, (made) => made.picked);
  const open = useMemo(() => openClientIn(title), [title]);
  const offered = offeredClients(title);
  const isSpent = paymentStatus === 'expense';
  // The press that books a cost takes the seller from the title.
  const isOfTitle = isSpent && client === paidFor(title, '');
  const isStored = id && openedForm.get().client;
  // A stored job that had a client is left alone, and so is a client the user has set, except for
  // a cost whose client is just the seller read from the title.
  if (isStored || (eventDraft.originOf('client') === 'user' && !isOfTitle)) return null;
  // Answers both kinds of offer. An open name is remembered with its answer first; then the title
  // is set, then the client with the details that belong to it.
  function choose(name: string, text = title) {
    if (open) answersInForm.answer(open, name);
    eventDraft.set({ title: text });
    // When a job's offer rewrites the title, the new title is all that is set here. A cost goes on
    // and gets its client directly.
    if (!isSpent && text !== title) return;
    // For a cost the choice counts as the user's own, so the title's seller no longer stands in
    // for it. For a job it is marked as picked, which keeps the question open to another answer.
    eventDraft.set({ client: name }, isSpent ? 'user' : PICKED);
    applyClientAutoFill(name);
  }
  // A name that may belong to several clients is asked about before known clients are offered. A
  // seller merely read from the title isn't shown as chosen.
  if (open)
    return (
      <WhoseChoice
        id="evt-title-known-client"
        whose={open}
        chosen={isOfTitle ? '' : client}
        onChoose={(party) => choose(party)}
      />
    );
  // An earlier pick is offered again when the form has lost its client but the title still
  // contains the name. The title then stays as it is.
  const isPicked = !offered[0] && picked && !client && title.includes(picked.name);
  const offers = isPicked ? [{ name: picked.client, text: title }] : offered;
  // One offered name that is already the client settles the matter, so the others aren't shown
  // either.
  if (!offers[0] || offers.some(({ name }) => name === client)) return null;
  return (
    <Choices id="evt-title-known-client" question="이미 있는 거래처의 일이면 눌러 주세요.">
      {offers.map(({ name, text }) => (
        <SmallButton key={name} onClick={() => choose(name, text)}>
          🏢 {name}
        </SmallButton>
      ))}
    </Choices>
  );
}

export function OtherClientNotice() {
  const form = useObservable(eventDraft);
  const { id, title, client, otherClient } = form;
  // otherClient is among the dependencies because confirming the present client empties it, and
  // the comparison has to run again then. The confirming button appears only if the differing name
  // is the one in that field; otherwise emptying it would answer nothing.
  const other = useMemo(() => otherClientInTitle(form), [id, title, client, otherClient]);
  if (!other) return null;
  function change() {
    eventDraft.set({ client: other });
    applyClientAutoFill(other);
  }
  return (
    <Notice id="evt-title-client-differs" tone="warn">
      <span>
        제목은 [{other}], 거래처는 [{client}]입니다.
      </span>
      <SmallButton onClick={change}>거래처를 [{other}](으)로 변경</SmallButton>
      {other === otherClient && (
        <SmallButton onClick={() => eventDraft.set({ otherClient: '' })}>[{client}] 맞음</SmallButton>
      )}
    </Notice>
  );
}

export function PastPriceHint() {
  const { past } = useObservable(recognized);
  const isPriced = useObservable(eventDraft, ({ amount }) => amount > 0);
  if (!past || isPriced) return null;
  // Empty parts are dropped first, so that no separator is left standing alone.
  const job = [past.clientName, past.itemName].filter(Boolean).join(' · ');
  return (
    <Notice id="evt-auto-price-hint">
      <span>
        ⚡ 과거 동일 내역 [{job}] {formatWon(past.totalAmount)}
      </span>
      <SmallButton onClick={takePastPrice}>이 금액으로 청구</SmallButton>
    </Notice>
  );
}

/** One tap for the paper that the title names, once it is issued. */
export function ProofHint() {
  const { title, amount, paymentStatus, taxInvoiceStatus } = useObservable(eventDraft);
  const proof = proofNamed(title);
  // Offered for a priced job that isn't an expense and whose paper hasn't been issued by its
  // status.
  const isOpen =
    proof && amount > 0 && paymentStatus !== 'expense' && ['none', 'unissued'].includes(taxInvoiceStatus);
  // Any status the user has set ends the offer, even "none". The button's own change counts as
  // such, so the notice goes away with the press.
  const isChosen = eventDraft.originOf('taxInvoiceStatus') === 'user';
  if (!isOpen || isChosen || !hasFinancePermission()) return null;
  // proof is also written into the form as the status, so what proofNamed returns has to be a
  // valid one. Everything but "issued" is worded as a cash receipt.
  const name = proof === 'issued' ? '세금계산서를' : '현금영수증을';
  return (
    <Notice id="evt-title-proof">
      <span>
        <Icon emoji="🧾" /> {name} 이미 발행하셨으면 눌러 주세요.
      </span>
      <SmallButton onClick={() => eventDraft.set({ taxInvoiceStatus: proof })}>발행함</SmallButton>
    </Notice>
  );
}

const MOST_BILLS = 3;
/**
 * Taken from what lessOwed returns, so a new kind arrives here by itself. The voucher table below
 * is partial, and the compiler won't ask for an entry there.
 */
type LessOwedKind = NonNullable<ReturnType<typeof lessOwed>>;

interface ToldLess {
  title: string;
  party: string;
  startDate: string;
}
/** The bills that may become smaller, or the voucher for what was sent back, given back or lost. */
function waysToOweLess(less: LessOwedKind, { title, party, startDate }: ToldLess) {
  // The first sum in the title counts; without one, the label and the voucher start from 0.
  const sum = findAmounts(title)[0]?.value ?? 0;
  const voucher = (kind: 'received' | 'repaid') => ({
    ...voucherOf({ kind, party, sum }, startDate),
    said: title,
  });
  // Later spreads win: what is read as a return or a loss replaces the same fields of the plain
  // voucher. A return carries a negative sum, hence the minus in its labels.
  const [lost, returned] = [lossIn(title, party), { ...voucher('received'), ...returnIn(title, party) }];
  const vouchers: Partial<Record<LessOwedKind, { name: string; fields: object }>> = {
    'sent-back': { name: `반품 ${formatWon(-returned.sum)}`, fields: returned },
    returned: { name: `환불 ${formatWon(-returned.sum)}`, fields: returned },
    lost: { name: `${formatWon(lost.sum)} 대손`, fields: { ...voucher('received'), ...lost } },
    credit: { name: `${formatWon(sum)} 지급`, fields: { ...voucher('repaid'), isRefund: true } },
  };
  // Kinds without an entry, such as "changed" or "allowed", have no voucher of their own and lead
  // to bills alone.
  const own = vouchers[less];
  // What is given back may be the money for an order that was called off.
  if (own && less !== 'returned') return [{ id: '', ...own }];
  const claim = claimOn(party, less !== 'allowed');
  const open = [...claim.open, ...claim.later].map(({ row }) => row);
  // The check for a name matters: every title includes the empty string, so a nameless item would
  // make its bill match.
  const ofThisWork = open.filter(({ items }) => items.some((item) => item.name && title.includes(item.name)));
  // If no open bill shares an item with the title, all open ones stay in question.
  const changed = ofThisWork[0] ? ofThisWork : open;
  const bills = ['changed', 'called-off'].includes(less) ? changed : billsToLower(title, party, sum);
  // The last three bills are kept, and later claims stand behind the open ones: of five, the first
  // two drop out. An empty id stands for a new voucher, while a bill is opened by its own id and
  // needs no fields.
  return [
    ...(own ? [{ id: '', ...own }] : []),
    ...bills.slice(-MOST_BILLS).map((row) => ({ id: row.id, name: nameOfBill(row, party), fields: {} })),
  ];
}

/** "해동상회 5만원 깎아줌": no sum of a job, so the user is led to the bill that becomes smaller, or to the voucher. */
export function WaysToOweLess({
  id,
  told,
  less,
  whenSaved,
  onDone,
}: {
  id: string;
  told: ToldLess;
  less: LessOwedKind;
  whenSaved: () => void;
  onDone?: () => void;
}) {
  const ways = waysToOweLess(less, told);
  // With onDone the question is shown even if no way was found, since "already booked" is still an
  // answer. Without it, an empty list shows nothing.
  return ways[0] || onDone ? (
    <Choices id={id} question={howToBook(less, told.party).join('이면 ')}>
      {ways.map(({ id, name, fields }) => (
        <SmallButton
          key={id}
          onClick={() => callCommand('openErpVoucherModal', id, { ...fields, whenSaved })}
        >
          {name}
        </SmallButton>
      ))}
      {onDone && (
        <SmallButton variant="ghost" onClick={onDone}>
          이미 반영함
        </SmallButton>
      )}
    </Choices>
  ) : null;
}

export function LessOwed() {
  const { id, title, client, amount, isMoneyElsewhere, startDate } = useObservable(eventDraft);
  const party = client || knownClientIn(title);
  // An amount in the form makes this a priced job, and money marked as booked elsewhere is
  // settled; in both cases the title isn't read for it.
  const less = !amount && !isMoneyElsewhere && hasFinancePermission() && lessOwed(title, party);
  // A stored job isn't led to the bills for an order that was changed or called off; the other
  // kinds are still offered.
  if (!less || (id && ['called-off', 'changed'].includes(less))) return null;
  return (
    <WaysToOweLess
      id="evt-title-less-owed"
      told={{ title, party, startDate }}
      less={less}
      whenSaved={leaveToVoucher}
      onDone={() => takeMoney(undefined)}
    />
  );
}

/**
 * The set merges equal days, so a job on one day names it once and one from the 17th to the 19th
 * gets both, joined by "~". Of the hours, the start alone is told.
 */
function inWords({ day, time }: Appointment): string {
  const wordsOf = (date: string) => `${spokenDay(date)}(${weekdayOf(date)})`;
  const days = day && [...new Set([day.from, day.to])].map(wordsOf).join('~');
  return [days, time?.from].filter(Boolean).join(' ');
}

/**
 * Says on which day a new job's title has put it, and offers the day and time that the form hasn't taken from there, as long as
 * nobody has chosen any.
 */
export function AppointmentHint() {
  const form = useObservable(eventDraft);
  const { id, title } = form;
  // The tag is cut off before reading and put back whenever a button rewrites the title, so the
  // category it names isn't lost.
  const tag = LEADING_TAGS.exec(title)?.[0] ?? '';
  const read = takeAppointment(title.slice(tag.length));
  // What the title leaves unsaid is filled from the form, so isSame compares just what the title
  // would change.
  const when = scheduleOf(read, form);
  const isChosen = SCHEDULE.some((key) => eventDraft.originOf(key) === 'user');
  const isSame = SCHEDULE.every((key) => when[key] === form[key]);
  const isTaken = eventDraft.originOf('startDate') === FILLED;
  // A schedule that agrees with the title is worth a word only if the program put it there; if it
  // was so from the start, there is nothing to take back.
  if (id || isChosen || (isSame && !isTaken) || title === openedForm.get().title) return null;
  const { startDate, endDate } = openedForm.get();
  return (
    <Notice id="evt-title-when">
      <span>
        <Icon emoji="⏰" /> {isSame ? '제목대로 잡은 일시' : '제목에 적은 일시'}: {inWords(read)}
      </span>
      {isSame ? (
        <SmallButton onClick={() => eventDraft.set(taken({ startDate, endDate }))}>오늘로 두기</SmallButton>
      ) : (
        <SmallButton onClick={() => eventDraft.set({ ...taken(when), title: tag + read.title })}>
          이 일시로 잡기
        </SmallButton>
      )}
      {read.otherwise && (
        <SmallButton onClick={() => eventDraft.set({ title: tag + read.otherwise!.title })}>
          {spokenDay(read.otherwise.day)}이면
        </SmallButton>
      )}
    </Notice>
  );
}
