import { withJobMoney } from '../../books/jobs';
import { recordsForNewParty } from '../../books/party/clients';
import { isSupplier } from '../../books/party/directory';
import { addressOfSite, knownDetails } from '../../books/party/known-details';
import { saveWithSettlement } from '../../books/rules/booking';
import { getLedgerData, withLedgerData } from '../../books/rules/classify';
import { statusOfPayment } from '../../books/rules/payment';
import { noteOnRepeatedBill } from '../../books/rules/repeats';
import { namesDownPayment, namesStage } from '../../books/rules/stages';
import { takeAppointment } from '../../books/titles/appointment';
import { paysPlannedJob } from '../../books/titles/open-job';
import { namesCost } from '../../books/titles/own-costs';
import { withProofOfTitle } from '../../books/titles/payment-method';
import { paymentNotesIn } from '../../books/titles/payment-note';
import { isBill } from '../../books/titles/priced-parts';
import { lacksReceivedSum, openClaimOf, tellsOfCollection } from '../../books/titles/settled-debt';
import {
  depositsIn,
  type PriceOffer,
  parseScheduleSmartTitle,
  priceToConfirm,
  receivedFor,
} from '../../books/titles/smart-title';
import { spendingIn } from '../../books/titles/spending';
import { clientsIn, visitedClientIn } from '../../books/titles/title-client';
import { mayWriteInScope } from '../../books/visibility';
import { command } from '../../core/command';
import { newEvent } from '../../core/new-event';
import { hasFinancePermission } from '../../core/rights';
import { commitRows } from '../../core/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { needsYear, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { addressIn } from '../../korean/addresses';
import { DEPOSIT, hasSum } from '../../korean/amounts';
import { phoneIn } from '../../korean/codes';
import { readText } from '../../korean/read';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { findVerbs } from '../../korean/verbs';
import { questionOnJob } from '../actions/billing-question';
import { applyAutoSalesLedgerAndStrictUnpaid } from '../automatics/auto-sale';
import { billToLower, mayNameMoney, TELL_OFFICE } from '../automatics/unbooked-price';

export interface QuickCategory {
  name: string;
  color: string;
  /** What such a job is called, as long as nobody has chosen its category. */
  words: RegExp;
}

const MEASURING: QuickCategory = { name: '실측/견적', color: '#0ea5e9', words: /실측|견적/ };
export const QUICK_CATEGORIES: readonly QuickCategory[] = [
  MEASURING,
  { name: '디자인/시안', color: '#8b5cf6', words: /디자인|시안/ },
  { name: '출력/제작', color: '#f59e0b', words: /출력|제작/ },
  { name: '시공/설치', color: '#10b981', words: /시공|설치|철거/ },
  { name: 'A/S·점검', color: '#ef4444', words: /A\/?S|점검|수리/i },
  { name: '수금/완료', color: '#3b82f6', words: /(?<![착선])수금/ },
];

/** The category that the line shows, and so the one that it saves. */
export const categoryOf = (line: string, chosen?: QuickCategory): QuickCategory =>
  chosen ?? QUICK_CATEGORIES.find(({ words }) => words.test(line)) ?? MEASURING;

/** What is collected was sold before: the reader takes no price under that category. */
const tagOf = ({ name }: QuickCategory) => `[${name}] `;

/** The client's phone number and address, unless the line has its own, or the job is at a branch. */
function withContact(event: CalendarEvent, line: string): CalendarEvent {
  const client = event.client_name ?? '';
  const known = knownDetails(client);
  return {
    ...event,
    location: addressIn(line)?.value ?? addressOfSite(client, line),
    contact_phone: phoneIn(line) || known.phone,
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

/** The job that the line's words mean: its client, its day and time, and its rows when they name a price. */
export function quickEvent(line: string, chosen?: QuickCategory): CalendarEvent {
  const category = categoryOf(line, chosen);
  const { name, color } = category;
  const { title, day, time } = takeAppointment(withWholeWeekday(withoutAddress(line)));
  const start = day?.from ?? (state.selectedDate || today());
  const event = newEvent({
    title,
    category: name,
    color,
    start_date: start,
    end_date: day?.to ?? start,
    ...(time && { all_day: false, start_time: time.from, end_time: time.to }),
  });
  // The price of a past job isn't shown here, so it isn't booked either.
  const parse = parseScheduleSmartTitle(tagOf(category) + title);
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

function priceIn(title: string, chosen?: QuickCategory): PriceOffer | undefined {
  const tag = tagOf(categoryOf(title, chosen));
  const offer = hasFinancePermission() ? priceToConfirm(tag + title) : undefined;
  return offer && { ...offer, title: offer.title.slice(tag.length) };
}

/** A figure that may be the price. It counts once the user says so. */
export function offeredPrice(title: string, chosen?: QuickCategory): PriceOffer | undefined {
  const offer = priceIn(title, chosen);
  return offer && !billToLower(offer) ? offer : undefined;
}

/** "하늘카페 5만원 받음", though nothing is owed: with the work it would be a sale that was paid at once. */
const namesNoWork = (line: string, client: string) =>
  client !== '' &&
  !isSupplier(client) &&
  !tellsOfCollection(line, client) &&
  !namesStage(line) &&
  !namesDownPayment(line) &&
  paymentNotesIn(line, readText(line).spans).some(({ says }) => says === 'come');

const RECEIVED_WITHOUT_UNIT = new RegExp(
  String.raw`(?<![가-힣])(?:${DEPOSIT}|선입금|중도금|잔금)[은을]?\s?(?!(?:19|20)\d\d)[1-9]\d{0,3}(?=\s|받|입금|$)|(?<=[가-힣]\s)[1-9]\d{1,2}(?=\s?입금)`,
);

/** "하늘카페 계약금 100 받음", "하늘카페 300 입금": as people write it among themselves, the sum has neither 만 nor 원. */
export const withReceivedUnit = (line: string) =>
  hasSum(line) ? line : line.replace(RECEIVED_WITHOUT_UNIT, '$&만');

/** What was read from the line besides its title; empty when nothing was. */
export function describeQuickEvent(title: string, chosen?: QuickCategory): string {
  if (!title.trim()) return '';
  const job = quickEvent(title, chosen);
  const { start_date, end_date, all_day, start_time, client_name, amount } = job;
  const isElsewhere = start_date !== (state.selectedDate || today()) || end_date !== start_date;
  const dayOf = (date = '') =>
    `${needsYear(date) ? `${date.slice(0, 4)}/` : ''}${Number(date.slice(5, 7))}/${Number(date.slice(8))}`;
  const day = [start_date, ...(end_date === start_date ? [] : [end_date])].map(dayOf).join('~');
  const when = [isElsewhere && day, !all_day && start_time].filter(Boolean).join(' ');
  const isNew = client_name && recordsForNewParty(client_name, true).length > 0;
  const client = client_name
    ? `🏢 ${client_name}${isNew ? ' (새 거래처)' : ''}`
    : amount
      ? '🏢 거래처 없음'
      : '';
  const { agreed } = depositsIn(title);
  const [isPaid, received] = [job.payment_status === 'paid', job.paid_amount ?? 0];
  const parse = parseScheduleSmartTitle(tagOf(categoryOf(title, chosen)) + title);
  const note =
    (received && `받은 돈 ${formatWon(received)}`) ||
    (agreed && `선금 ${formatWon(agreed)}은 받은 돈에 넣지 않음`) ||
    (parse.hasPrice && parse.isPayment && '들어왔는지 분명하지 않아 받은 돈에 넣지 않음');
  const paid = isPaid ? '받음' : note ? `미수 (${note})` : '미수';
  const offer = priceIn(title, chosen);
  const bill = offer && billToLower(offer);
  const unbooked = getLedgerData(job).isFollowOn
    ? '💰 이미 있는 미수: 입금은 그 일정에서 처리'
    : bill
      ? `💰 ${bill}: 깎은 금액은 그 일정에서 수정`
      : `💰 금액은 장부에 넣지 않음${namesNoWork(title, client_name ?? '') ? ' (무슨 일의 돈인지 함께 적어 주세요)' : ''}`;
  // "배너 5만원" for a client who is invoiced: the sum isn't the one that was typed.
  const onTop = job.vat_included ? ' (부가세 더함)' : '';
  const told = withReceivedUnit(title);
  const owed = lacksReceivedSum(told, client_name ?? '') && openClaimOf(client_name!);
  const money = amount
    ? `💰 ${isPaid ? '새 매출 ' : ''}${formatWon(amount)}${onTop} ${paid}`
    : hasSum(told)
      ? unbooked
      : owed
        ? `💰 ${owed} 그대로 (받은 돈은 금액도 함께 적어 주세요)`
        : !offer && mayNameMoney(title) && unbooked;
  const invoice = job.tax_invoice_status === 'issued' && '🧾 세금계산서 발행완료';
  const site = addressIn(title);
  return [when && `⏰ ${when}`, client, site && `📍 ${site.value}`, money, invoice]
    .filter(Boolean)
    .join(' · ');
}

/** "하늘카페 폐기물 35만원 지출" */
const tellsOfCost = (title: string) =>
  namesCost(title) ||
  findVerbs(title).some(
    ({ verb, mood, isNegated }) =>
      (verb === 'pay' || verb === 'buy') && (mood === 'done' || mood === 'noun') && !isNegated,
  );

/**
 * "하늘카페 5만원 현금 받음" and "대성목재 합판 45만원 외상" are no entries in the books, and whoever noted them on the road must
 * not take them for some.
 */
export function noteOnUnbookedMoney({ title: typed, client_name: client, amount }: CalendarEvent): string {
  if (amount) return '';
  const title = withReceivedUnit(typed);
  if (lacksReceivedSum(title, client ?? ''))
    return ' 금액이 없어 받은 돈은 아직 장부에 없습니다. 받은 금액도 함께 적어 주세요.';
  if (!hasSum(title)) return '';
  if (!hasFinancePermission()) return ` ${TELL_OFFICE}`;
  if (client ? isSupplier(client) || tellsOfCost(title) : isBill(title) || spendingIn(title, ''))
    return ' 쓴 돈은 아직 장부에 없습니다. 같은 말을 [AI 비서]에 하시면 장부에 적어 드립니다.';
  if (client && tellsOfCollection(title, client))
    return ' 받은 돈은 아직 장부에 없습니다. [거래처/동선]에서 거래처를 골라 [수금 등록]을 눌러 주세요.';
  return paymentNotesIn(title, readText(title).spans).some(({ says }) => says === 'come')
    ? ' 받은 돈은 아직 장부에 없습니다. 무슨 일의 돈인지 알 수 없어, 일정을 열어 청구액과 받은 금액을 적어 주세요.'
    : '';
}

/** Adds a job from one line of text, to the selected day unless it names another. False when it was refused. */
export const saveMobileQuickEvent = command(
  'saveMobileQuickEvent',
  async (text: string, chosen?: QuickCategory): Promise<boolean> => {
    const title = text.trim();
    if (!title) {
      showToast('일정 제목을 입력해 주세요.', 'warn');
      return false;
    }
    if (!mayWriteInScope('shared')) return false;
    const event = quickEvent(title, chosen);
    const ask = questionOnJob(event);
    if (ask && !(await ask())) return false;
    const outcome = await commitRows(
      {
        cal_events: saveWithSettlement(event),
        cal_clients: recordsForNewParty(event.client_name ?? '', true, { phone: event.contact_phone ?? '' }),
      },
      { audit: event.title },
    );
    // The store has said what is wrong. The job stays on the screen and goes with the next save.
    if (outcome === 'failed') return true;
    const note = (ask ? '' : noteOnRepeatedBill(event)) + noteOnUnbookedMoney(event);
    showToast(
      outcome === 'synced'
        ? `✓ '${event.title}' 일정이 등록·동기화되었습니다!${note}`
        : `✓ '${event.title}' 일정이 등록되었습니다 (온라인 복구 시 자동 동기화).${note}`,
      'success',
    );
    return true;
  },
);
