/**
 * Which day a text means, and what becomes of its money there: the law as a small model that knows nothing of the code, against the
 * phone's line, the assistant and the job form.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { pressButton } from '../src/ai-secretary/button-actions';
import { buttonsOn, clearConversation, conversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import { takeAppointment } from '../src/books/titles/appointment';
import { openMoney, takeMoney } from '../src/calendar/automatics/open-money';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { scheduleOf } from '../src/calendar/event-modal/form';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { state } from '../src/core/state';
import { addDays, monthOf, parseDay, WEEKDAYS } from '../src/core/values/dates';
import { saveErpVoucher } from '../src/ledger/voucher/commands';
import { isModalOpen } from '../src/ui';
import { aClient } from './fixtures';
import { openJob } from './job-form';
import { openFirm } from './no-page';

// There is no disk in this process.
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

beforeAll(() => {
  const nothing = () => null;
  vi.stubGlobal('localStorage', { getItem: nothing, setItem: nothing, removeItem: nothing });
});
afterAll(() => void vi.useRealTimers());

type Kind = 'done' | 'regular' | 'to come' | 'goods';
/** `paid`: money that has gone or come; `owed`: a price or a bill; `none`: nothing is booked. */
type Money = 'paid' | 'owed' | 'none';

const TEXTS: Record<Kind, string[]> = {
  done: [
    '주차 2만원',
    '점심 3만원',
    '주유비 7만원',
    '자재비 45만원',
    '용달 8만원',
    '하늘카페 30만원 입금됐어',
    '하늘카페 30만원 받음',
  ],
  regular: [
    '급여 900만원',
    '상여금 200만원',
    '퇴직금 500만원',
    '월세 80만원',
    '임대료 66만원',
    '카드값 150만원',
    '보험료 30만원',
    '할부 40만원',
    '대출이자 20만원',
    '부가세 85만원',
    '공과금 9만원',
  ],
  'to come': [
    '하늘카페 간판 시공 30만원',
    '하늘카페 현수막 5만원 설치해야 돼',
    '하늘카페 실측',
    '하늘카페 썬팅 55만원 선금 15만원 받음',
  ],
  goods: ['하나약국 시트 9만원', '하늘카페 현수막 5만원'],
};

const TODAYS = ['2026-12-03', '2026-12-16', '2026-12-30', '2027-04-01'];
const SHIFTS = [-9, -2, 0, 2, 9];

/** Ways to name a day, and which other days may be called so. */
const NAMES: Record<
  string,
  { say: (day: string) => string; isSame: (one: string, other: string) => boolean }
> = {
  number: {
    say: (day) => `${Number(day.slice(8))}일`,
    isSame: (one, other) => one.slice(8) === other.slice(8),
  },
  weekday: {
    say: (day) => `${WEEKDAYS[parseDay(day).getDay()]}요일`,
    isSame: (one, other) => parseDay(one).getDay() === parseDay(other).getDay(),
  },
  date: {
    say: (day) => `${Number(day.slice(5, 7))}/${Number(day.slice(8))}`,
    isSame: (one, other) => one.slice(5) === other.slice(5),
  },
};

function dayMeant(kind: Kind, today: string, isCalledSo: (day: string) => boolean): string {
  const days = Array.from({ length: 125 }, (_, at) => addDays(today, at - 62)).filter(isCalledSo);
  const behind = days.findLast((day) => day <= today);
  const ahead = days.find((day) => day >= today);
  if (!behind || !ahead) return (behind ?? ahead)!;
  if (kind === 'done') return behind;
  if (kind === 'to come') return ahead;
  const ofMonth = days.filter((day) => monthOf(day) === monthOf(today));
  if (kind === 'regular' && ofMonth.length === 1) return ofMonth[0]!;
  const away = (day: string) => Math.abs(+parseDay(day) - +parseDay(today));
  return away(behind) < away(ahead) ? behind : ahead;
}

const WAYS: Record<string, (words: string) => Promise<unknown>> = {
  'phone’s line': (line) => saveMobileQuickEvent(line, undefined, openMoneyIn(line)[0]),
  async assistant(said) {
    await handleUserCommand(said);
    const card = conversation.get().messages.at(-1)!;
    const [first] = buttonsOn(card);
    if (first) await pressButton(card.id, first);
  },
  async 'job form'(title) {
    openJob('', state.selectedDate);
    eventDraft.set({ title });
    const read = takeAppointment(title);
    if (read.day) eventDraft.set({ ...scheduleOf(read, eventDraft.get()), title: read.title });
    const [money] = openMoney(eventDraft.get());
    if (money) takeMoney(money);
    await (isModalOpen('erp-voucher-modal') ? saveErpVoucher() : saveEventFromModal());
  },
};

async function bookedOn(today: string, way: (words: string) => Promise<unknown>, words: string) {
  openFirm([aClient({ client_name: '하늘카페' })], `${today}T09:00:00+09:00`);
  clearConversation();
  state.selectedDate = today;
  await way(words);
  return state.events.map((event) => {
    const sum = Number(event.amount) || Number(event.expense_amount);
    const money: Money = Number(event.paid_amount) ? 'paid' : sum ? 'owed' : 'none';
    return `${event.start_date} ${event.payment_status === 'expense' ? 'spent ' : ''}${money}`;
  });
}

function truthOf(kind: Kind, words: string, day: string, today: string, way: string): string {
  const isOfFirm = !/하늘카페|하나약국/.test(words);
  if (kind === 'done') return `${day} ${isOfFirm ? 'spent ' : ''}paid`;
  if (kind !== 'regular')
    return `${day} ${words.includes('선금') ? 'paid' : /\d만/.test(words) ? 'owed' : 'none'}`;
  if (day <= today) return `${day} spent paid`;
  // The assistant and the phone's line remind of it. In the job form the user has chosen that it is a bill.
  return way === 'job form' ? `${day} spent owed` : `${day} none`;
}

test.each(Object.keys(TEXTS) as Kind[])('%s: on the day that is meant, whoever reads it', async (kind) => {
  const wrong: string[] = [];
  let turn = 0;
  for (const today of TODAYS)
    for (const shift of SHIFTS)
      for (const [name, { say, isSame }] of Object.entries(NAMES)) {
        const said = addDays(today, shift);
        // What was done on a date to come, and what is still to be done on one that is over, is a slip.
        if (name === 'date' && ((kind === 'done' && shift > 0) || (kind === 'to come' && shift < 0)))
          continue;
        const day = dayMeant(kind, today, (other) => isSame(other, said));
        // Each text meets each way in turn, and both meet the days.
        const [texts, ways] = [TEXTS[kind], Object.keys(WAYS)];
        const words = texts[turn % texts.length]!;
        const way = ways[Math.floor(turn++ / texts.length) % ways.length]!;
        const [, client = '', rest = words] = (turn % 2 && /^(하늘카페 )(.*)$/.exec(words)) || [];
        const line = `${client}${say(said)} ${rest}`;
        const truth = truthOf(kind, words, day, today, way);
        const booked = await bookedOn(today, WAYS[way]!, line);
        if (booked.join() !== truth) wrong.push(`${today} ${way}: ${line}: ${booked}, and not ${truth}`);
      }
  expect(wrong).toEqual([]);
});

const TODAY = '2027-09-02';
/** Each with what belongs to it: a day that only says why is none of the job's. */
const REASONS = ['내일은 비 온다니까', '오늘 자재가 안 와서', '일요일에 오픈이라', '15일에 허가가 끝나니까'];
const JOBS = ['하늘카페 시공', '하늘카페 간판 달아야 돼', '하늘카페 실측'];
const HIRED = ['크레인', '스카이차', '지게차 임대', '발전기', '인부 2명', '박씨'];
const PRICES = ['75만원', '임대 75만원'];

const composed = [
  ...REASONS.flatMap((why) =>
    JOBS.map(
      (job, at) =>
        [
          `${why} ${['모레', '10일에', '월요일'][at]} ${job}`,
          ['2027-09-04', '2027-09-10', '2027-09-06'][at]!,
        ] as const,
    ),
  ),
  ...HIRED.flatMap((hired) => PRICES.map((price, at) => [`${hired} ${at + 3}일 ${price}`, TODAY] as const)),
  ['윤대리 13일 연차 신청했어', '2027-09-13'] as const,
  ['월요일 2시 최부장 수금', '2027-09-06'] as const,
  ...['간판 신청 마감 17일', '간판 신청 17일 마감', '간판 신청 17일까지'].map(
    (text) => [text, '2027-09-17'] as const,
  ),
];
test.each(Object.keys(WAYS))('%s: the job is on its own day, and a length is none', async (way) => {
  const wrong: string[] = [];
  for (const [text, day] of composed) {
    const [booked = 'nothing'] = await bookedOn(TODAY, WAYS[way]!, text);
    if (!booked.startsWith(day)) wrong.push(`${text}: ${booked}, and not ${day}`);
  }
  expect(wrong).toEqual([]);
});
