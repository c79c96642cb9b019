import { withJobMoney } from '../../books/jobs';
import { isNewParty } from '../../books/party/clients';
import { addressOfSite, knownDetails } from '../../books/party/known-details';
import { forCardOf } from '../../books/party/party-details';
import type { Whose } from '../../books/party/whose';
import { getLedgerData, isOffer, withLedgerData } from '../../books/rules/classify';
import { noteOnRepeatedBill } from '../../books/rules/repeats';
import { saveWithSettlement } from '../../books/rules/settlement/booking';
import { statusOfPayment } from '../../books/rules/settlement/payment';
import { takeAppointment } from '../../books/titles/appointment';
import type { MoneyOption } from '../../books/titles/money';
import { moneyBeside, moneyOptions, priceIn, readMoney } from '../../books/titles/money';
import { remindsOfMoney } from '../../books/titles/money-to-come';
import { guessNewClient } from '../../books/titles/new-client';
import { paysPlannedJob } from '../../books/titles/open-job';
import { withProofOfTitle } from '../../books/titles/payment-method';
import { applyAutoSalesLedgerAndStrictUnpaid } from '../../books/titles/sale-of-title';
import {
  depositsIn,
  openClientIn,
  parseScheduleSmartTitle,
  receivedFor,
} from '../../books/titles/smart-title';
import { clientsIn, visitedClientIn } from '../../books/titles/title-client';
import { mayWriteInScope } from '../../books/visibility';
import { kindsInLine, type WorkItem } from '../../books/work-items';
import { command } from '../../core/command';
import { newEvent } from '../../core/data/new-event';
import { commitRows } from '../../core/data/rows';
import { refuse } from '../../core/refuse';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { needsYear, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { phoneIn } from '../../korean/codes';
import { findDays } from '../../korean/days';
import { daysOfMoney } from '../../korean/looking';
import { addressIn } from '../../korean/names/addresses';
import { readText } from '../../korean/read';
import { isTooLong } from '../../korean/read-once';
import { asTyped } from '../../korean/spacing';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { showCustomInputModal } from '../../ui';
import { questionOnJob } from '../actions/billing-question';
import { noteOnFormerMonth } from '../actions/month-question';
import { askWhose } from '../actions/party-question';
import { nameAnswers } from '../automatics/name-in-title';
import { noteOnUnbooked } from '../automatics/notices';
import { dependsOnName, fieldsOf, isWorkPaidAhead, voucherOf } from '../automatics/open-money';
import { formOf } from '../event-modal/form';
import { openEventModal } from '../event-modal/open';
import { recordOf } from '../event-modal/record';
import { bookVoucher, describePayment } from './quick-collection';
import { bookExpense, describeExpense } from './quick-expense';

export type QuickCategory = Pick<WorkItem, 'name' | 'color'>;

/** The category that the line shows, and so the one that it saves. */
export function categoryOf(line: string, chosen?: QuickCategory): QuickCategory {
  const kinds = kindsInLine();
  return chosen ?? kinds.find(({ words }) => words.test(line)) ?? kinds[0]!;
}

/** What is collected was sold before: the reader takes no price under that category. */
const tagOf = ({ name }: QuickCategory) => `[${name}] `;

const contactIn = (line: string) => ({ phone: phoneIn(line), location: addressIn(line)?.value ?? '' });

/**
 * The client's phone number and address, unless the line has its own, or the job is at a branch. Call it once the client is
 * settled. The number beside a purchase may be that of the customer for whom it was made.
 */
function withContact(event: CalendarEvent, line: string): CalendarEvent {
  const client = event.client_name ?? '';
  const { phone, location } = contactIn(line);
  return {
    ...event,
    location: location || addressOfSite(client, line),
    contact_phone: (event.payment_status !== 'expense' && phone) || knownDetails(client).phone,
  };
}

/** The address stands in a field of its own, unless nothing else was typed. */
function withoutAddress(line: string): string {
  const address = addressIn(line);
  return (address && collapseSpaces(wordsLeft(line, [address]))) || line;
}

/** "토 하늘카페 철거": right before a known client a letter is a weekday, but "금 스카시 간판" is golden. */
const withWholeWeekday = (line: string) =>
  /^[일월화수목금토] /.test(line) && clientsIn(line)[0]?.start === 2
    ? `${line[0]}요일${line.slice(1)}`
    : line;

const appointmentOf = (line: string) => takeAppointment(withWholeWeekday(withoutAddress(line)));
const ROUGH_DAY = '정확한 날짜를 확인해 주세요';

/** Whose the name in the line is. */
export const answersInLine = nameAnswers();

/** The job that the line's words mean: its client, its day and time, and its rows when they name a price. */
export function quickEvent(line: string, chosen?: QuickCategory): CalendarEvent {
  const category = categoryOf(line, chosen);
  const { name, color } = category;
  const selected = state.selectedDate || today();
  if (isTooLong(line))
    return newEvent({ title: line, category: name, color, start_date: selected, end_date: selected });
  const { title, day, time } = appointmentOf(line);
  const start = day?.from ?? selected;
  const client = answersInLine.clientOf(tagOf(category) + title);
  const event = newEvent({
    title,
    client_name: client,
    category: name,
    color,
    start_date: start,
    end_date: day?.to ?? start,
    ...(time && { all_day: false, start_time: time.from, end_time: time.to }),
  });
  // The price of a past job isn't shown here, so it isn't booked either.
  const read = priceIn(tagOf(category) + title, client);
  // "박사장 30만" is no job of that price unless it has a day or a time.
  const isOpen = (read.hasPrice && read.isNameAlone && !day && !time) || remindsOfMoney(line);
  const parse = isOpen ? ({ hasPrice: false } as const) : read;
  const isPrepaid = parse.hasPrice && hasFinancePermission() && paysPlannedJob(parse);
  const named = isPrepaid
    ? withLedgerData({ ...event, client_name: parse.vendorName }, { isFollowOn: true })
    : event;
  const sale = parse.hasPrice ? applyAutoSalesLedgerAndStrictUnpaid(named) : event;
  const received = parse.hasPrice ? receivedFor(parse, sale.amount ?? 0, start) : 0;
  const job = received
    ? withJobMoney(sale, { status: statusOfPayment(received, sale.amount!), received })
    : sale;
  // Also of an employee's job, for whom no price is booked.
  return withContact(
    { ...withProofOfTitle(job), client_name: job.client_name || visitedClientIn(title) },
    line,
  );
}

/** Whose it is may change with the rest of the line. */
export const isSameMoney = (one: MoneyOption, other: MoneyOption) =>
  one.kind === other.kind &&
  one.sum === other.sum &&
  one.received === other.received &&
  one.bill?.id === other.bill?.id &&
  (!one.isAnybodys || one.party === other.party) &&
  one.cost === other.cost;

const costBeside = ({ title, client_name, amount }: CalendarEvent) =>
  moneyBeside({
    ...{ title, client: client_name ?? '', amount: Number(amount) },
    ...{ paidAmount: 0, expenseAmount: 0 },
  }).filter(({ kind }) => kind === 'spent');

/** What the line's money may be, as long as it names no price that is certain. */
export function openMoneyIn(line: string, chosen?: QuickCategory): readonly MoneyOption[] {
  const job = quickEvent(line, chosen);
  // Without its day, "태산크레인 40만 낼모레 송금" would tell of money that has moved.
  if (!line.trim() || isTooLong(line) || !hasFinancePermission() || remindsOfMoney(line)) return [];
  // "간판 145만원, 원가 60만원": the price is certain, and the cost would be lost.
  if (job.amount) return costBeside(job);
  const title = tagOf(categoryOf(line, chosen)) + job.title;
  const client = answersInLine.clientOf(title);
  const { price, options = [] } = readMoney(title, client);
  return price?.isNameAlone ? moneyOptions(title, client) : options;
}

/** "월욜 수리한거 20만 입금됨" and "어제 배너 9만원 오늘 받음" have come today. */
function dayOfPayment(line: string, { start_date: date }: CalendarEvent): string {
  const days = findDays(line, { today: today() });
  const paidOn = daysOfMoney(line, days).findLast(({ from, to }) => from === to && to <= today());
  return days[0] ? (paidOn?.to ?? today()) : date;
}

/** The job with the money that the user has chosen for it, as the job form would store it. */
function quickJob(line: string, chosen?: QuickCategory, money?: MoneyOption): CalendarEvent {
  const event = quickEvent(line, chosen);
  const form = formOf(event);
  const fields = money && fieldsOf(money, form);
  if (!fields) return event;
  const job = applyAutoSalesLedgerAndStrictUnpaid(recordOf({ ...form, ...fields }, undefined, true));
  return withContact(fields.paymentStatus === 'offer' ? withJobMoney(job, { status: 'offer' }) : job, line);
}

/** What was read from the line besides its title, and what its money was said to be; empty when nothing was. */
export function describeQuickEvent(title: string, chosen?: QuickCategory, money?: MoneyOption): string {
  if (!title.trim()) return '';
  const job = quickJob(title, chosen, money);
  const dayOf = (date = '') =>
    `${needsYear(date) ? `${date.slice(0, 4)}/` : ''}${Number(date.slice(5, 7))}/${Number(date.slice(8))}`;
  const paidOn = dayOfPayment(title, job);
  if (money && (money.isRest || voucherOf(money, paidOn))) return `💵 ${describePayment(money, paidOn)}`;
  if (job.payment_status === 'expense') return `⏰ ${dayOf(job.start_date)} · 💸 ${describeExpense(job)}`;
  const { start_date, end_date, all_day, start_time, client_name, amount, expense_amount: cost } = job;
  const day = [start_date, ...(end_date === start_date ? [] : [end_date])].map(dayOf).join('~');
  const isRough = appointmentOf(title).day?.isRough;
  const when = [day, !all_day && start_time, isRough && `(${ROUGH_DAY})`].filter(Boolean).join(' ');
  const client = client_name
    ? `🏢 ${client_name}${isNewParty(client_name) ? ' (새 거래처)' : ''}`
    : amount
      ? openNameIn(title, chosen)
        ? '🏢 거래처를 골라 주세요'
        : '🏢 거래처 없음'
      : '';
  const { agreed } = depositsIn(title);
  const [isPaid, received] = [job.payment_status === 'paid', job.paid_amount ?? 0];
  const parse = parseScheduleSmartTitle(tagOf(categoryOf(title, chosen)) + title);
  const note =
    (received && `받은 돈 ${formatWon(received)}`) ||
    (agreed && `선금 ${formatWon(agreed)}은 받은 돈에 넣지 않음`) ||
    (parse.hasPrice && parse.isPayment && '들어왔는지 분명하지 않아 받은 돈에 넣지 않음');
  const paid = isOffer(job) ? '견적' : isPaid ? '받음' : note ? `미수 (${note})` : '미수';
  // "배너 5만원" for a client who is invoiced: the sum isn't the one that was typed.
  const onTop = job.vat_included ? ' (부가세 더함)' : '';
  const price = amount && `💰 ${isPaid ? '새 매출 ' : ''}${formatWon(amount)}${onTop} ${paid}`;
  const invoice = job.tax_invoice_status === 'issued' && '🧾 세금계산서 발행완료';
  const site = addressIn(title);
  const spent = cost && `💸 이 일에 쓴 돈 ${formatWon(Number(cost))}`;
  return [`⏰ ${when}`, client, site && `📍 ${site.value}`, price, spent, invoice]
    .filter(Boolean)
    .join(' · ');
}

/** Whoever noted money on the road must not take the note for an entry in the books. */
export function noteOnUnbookedMoney({ title, amount, expense_amount: cost }: CalendarEvent): string {
  if (amount || cost) return '';
  const note = noteOnUnbooked(title, openMoneyIn(title).length > 0);
  return note ? ` ${note}` : '';
}

/** The name in the line of which nobody has said whose it is. */
export function openNameIn(line: string, chosen?: QuickCategory): Whose | undefined {
  const { title } = quickEvent(line, chosen);
  return openClientIn(tagOf(categoryOf(line, chosen)) + title);
}

/** Nobody owes what is for an open name. The question, if there is one, is answered by false when the user goes back. */
export function questionOnName(
  line: string,
  chosen: QuickCategory | undefined,
  money: MoneyOption | null | undefined,
): (() => Promise<boolean>) | undefined {
  const { amount, client_name } = quickEvent(line, chosen);
  // 우리안과 잔금 150만 입금: what it is may depend on whose it is.
  const hasMoney = amount || money || (money === undefined && dependsOnName(openMoneyIn(line, chosen)));
  const open = hasMoney && !client_name ? openNameIn(line, chosen) : undefined;
  if (!open) return undefined;
  return async () => {
    const party = await askWhose(open);
    if (party) answersInLine.answer(open, party);
    return Boolean(party);
  };
}

/** The next line that calls the client so asks no more. */
async function keepAnswers(title: string, chosen: QuickCategory | undefined, client: string): Promise<void> {
  await answersInLine.keep(tagOf(categoryOf(title, chosen)) + title, client);
  answersInLine.clear();
}

/** What somebody owes, or has paid ahead, is nobody's without a name. Nothing when the user goes back to the line. */
async function withPayer(money: MoneyOption, line: string, client: string): Promise<MoneyOption | undefined> {
  const isSomebodys = money.kind === 'billed' || money.isAhead;
  if (!isSomebodys || money.party || client) return money;
  const guess = guessNewClient(wordsLeft(line, readText(line)));
  const text = '누구와 주고받을 돈인지 이름을 적어 주세요. 그래야 거래처 장부에 남습니다.';
  const party = await showCustomInputModal('🏢 어느 거래처인가요?', text, guess);
  return party?.trim() ? { ...money, party: party.trim() } : undefined;
}

/** With its title and its rows as they were typed: spaces were only put in to understand them. */
function inTypedWords(job: CalendarEvent, typed: string): CalendarEvent {
  const { items } = getLedgerData(job);
  const named = { ...job, title: asTyped(job.title, typed) };
  return items[0]
    ? withLedgerData(named, { items: items.map((item) => ({ ...item, name: asTyped(item.name, typed) })) })
    : named;
}

/**
 * Adds a job from one line of text, to the selected day unless it names another. False when it was refused. `money` is
 * what the user has chosen for a sum that may be several things; null for a sum that isn't to be written down. `typed` is the
 * line before spaces were put into it.
 */
export const saveMobileQuickEvent = command(
  'saveMobileQuickEvent',
  async (
    text: string,
    chosen?: QuickCategory,
    money?: MoneyOption | null,
    typed = text,
  ): Promise<boolean> => {
    const title = text.trim();
    if (!title) return refuse('일정 제목을 입력해 주세요.');
    if (!mayWriteInScope('shared')) return false;
    const askName = questionOnName(title, chosen, money);
    if (askName && !(await askName())) return false;
    // With whom the line names, its money may concern him.
    const meant = money && (openMoneyIn(title, chosen).find((each) => isSameMoney(each, money)) ?? money);
    const named = meant && (await withPayer(meant, title, quickEvent(title, chosen).client_name ?? ''));
    if (meant && !named) return false;
    const job = quickJob(title, chosen, named ?? undefined);
    const voucher = named && voucherOf(named, dayOfPayment(title, job));
    if (voucher && !(await bookVoucher(voucher, title, asTyped(title, typed)))) return false;
    if (voucher) await keepAnswers(title, chosen, voucher.party);
    if (voucher && !isWorkPaidAhead(job.title, job.end_date ?? '')) return true;
    const event = voucher ? withLedgerData(job, { isMoneyElsewhere: true }) : job;
    const stored = inTypedWords(event, typed);
    if (event.payment_status === 'expense') return bookExpense(stored);
    const ask = questionOnJob(event);
    if (ask && !(await ask())) return false;
    const outcome = await commitRows(
      {
        cal_events: saveWithSettlement(stored),
        cal_clients: forCardOf(event.client_name ?? '', { isSales: true, title, details: contactIn(title) })
          .cards,
      },
      { audit: stored.title },
    );
    // The store has said what is wrong. The job stays on the screen and goes with the next save.
    if (outcome === 'failed') return true;
    await keepAnswers(event.title, chosen, event.client_name ?? '');
    const repeated = ask ? '' : noteOnRepeatedBill(event);
    const unbooked = money === null ? '' : noteOnUnbookedMoney(event);
    const note = noteOnFormerMonth(event) + repeated + unbooked;
    showToast(
      outcome === 'synced'
        ? `✓ '${stored.title}' 일정이 등록·동기화되었습니다!${note}`
        : `✓ '${stored.title}' 일정이 등록되었습니다 (온라인 복구 시 자동 동기화).${note}`,
      'success',
      // The job's form has a button for each way to book it.
      unbooked && hasFinancePermission()
        ? { label: '일정 열기', run: () => openEventModal(event.id) }
        : undefined,
    );
    return true;
  },
);
