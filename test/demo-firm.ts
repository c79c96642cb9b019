/**
 * A sign shop in the middle of a busy December, for pictures and for looking at a screen with real data:
 * `openPage(demoFirm())`. All names, numbers and addresses are made up.
 */

import type { CalendarEvent, ClientRecord, Memo, QuoteItem, WorkspaceUser } from '../src/core/types';
import { isValidKoreanBizNoChecksum } from '../src/korean/codes';

/** Wednesday morning. */
export const DEMO_NOW = '2026-12-16T09:10:00+09:00';
/**
 * Lies before the earliest job, which is counted as day -18, 12 November, so no record is younger
 * than the work it belongs to.
 */
const CREATED = '2026-11-02T00:00:00.000Z';

/**
 * Gives a fixed id in the form of a version 4 UUID: idOf(3, 12) is
 * 00000003-0000-4000-8000-000000000012. The kind keeps the lists apart (1 users, 2 clients, 3
 * events, 4 the profile, 5 memos) and must stay a single digit, or the first group grows longer
 * than eight characters.
 */
const idOf = (kind: number, n: number) => `0000000${kind}-0000-4000-8000-${String(n).padStart(12, '0')}`;
/** Days are counted from 1 December: 0 is the last of November, 32 the first of January. */
const december = (day: number) => new Date(Date.UTC(2026, 11, day)).toISOString().slice(0, 10);

/** No real one begins with 000. */
const bizNumber = (serial: number) =>
  Array.from({ length: 10 }, (_, last) => `000-81-${serial}${last}`).find(isValidKoreanBizNoChecksum)!;

/**
 * The order counts: written, postit and said name a user by the index here, and complete makes the
 * first one the owner of the events. The "as const" keeps each role a literal; widened to string
 * it would no longer fit a narrower role type.
 */
const USERS: WorkspaceUser[] = (
  [
    ['김도현', 'admin', '대표', '#2563eb'],
    ['박서연', 'manager', '디자인', '#8b5cf6'],
    ['이준호', 'staff', '시공', '#10b981'],
  ] as const
).map(([name, role, department, color], i) => ({
  id: idOf(1, i),
  name,
  role,
  department,
  color,
  email: `member${i + 1}@example.com`,
  is_active: true,
}));

/**
 * The name is the key by which job finds the place and phone of a client, so a name changed here
 * must be changed in EVENTS too. Phone and business numbers are derived from the index: the third
 * client gets 1201 + 2 × 37 = 1275. With twelve clients the serials run from 2041 to 2712 and keep
 * the four digits that bizNumber needs.
 */
const CLIENTS: ClientRecord[] = [
  ['하늘카페', '정하늘', '서울 마포구 월드컵로 112', 'vip'],
  ['금강건설', '최민수 과장', '경기 고양시 덕양구 향동로 45', 'vip'],
  ['미소치과', '한지은 실장', '서울 은평구 통일로 684', 'normal'],
  ['라임아울렛', '오세훈 팀장', '경기 파주시 회동길 390', 'vip'],
  ['행복약국', '윤미경', '서울 서대문구 연희로 81', 'normal'],
  ['한솔문구', '강태식', '서울 마포구 망원로 57', 'normal'],
  ['청담네일', '서유진', '서울 강남구 도산대로 420', 'normal'],
  ['법무법인 정도', '임재원 사무장', '서울 서초구 법원로 15', 'normal'],
  ['동네서점', '문소리', '서울 마포구 성미산로 29', 'normal'],
  ['대한아크릴', '배영호', '서울 중구 을지로 157', 'partner'],
  ['빛나엘이디', '조성민', '경기 부천시 석천로 345', 'partner'],
  ['우진철강', '신우진', '경기 김포시 대곶로 210', 'partner'],
].map(([client_name, manager_name, location, grade], i) => ({
  id: idOf(2, i),
  client_name,
  manager_name,
  location,
  grade,
  contact_phone: `010-0000-${1201 + i * 37}`,
  biz_number: bizNumber(2041 + i * 61),
  email: `client${i + 1}@example.com`,
  created_at: CREATED,
  updated_at: CREATED,
}));

/**
 * The firm's own details travel as a memo among the others: the fields are packed as JSON into
 * content, and the scope tells it from chat and notes. It has a kind of its own in idOf, because
 * MEMOS numbers its entries from 0 as well.
 */
const PROFILE: Memo = {
  id: idOf(4, 0),
  scope: 'supplier_cfg',
  content: JSON.stringify({
    companyName: '누브라광고',
    ceoName: '김도현',
    authorName: '김도현',
    bizNo: bizNumber(1024),
    address: '서울 마포구 성산로 100',
    telFax: '02-000-1200',
    email: 'office@example.com',
    bankAccount: '기업은행 000-000000-01-012 누브라광고',
  }),
  created_at: CREATED,
  updated_at: CREATED,
};

/** The day of December and the time at which somebody wrote something. */
const written = (by: number, day: number, time: string, memo: Partial<Memo> & Pick<Memo, 'scope'>): Memo => {
  // The offset is written out, so the result doesn't depend on the time zone of the machine: day
  // 16 at 08:52 becomes 2026-12-15T23:52:00.000Z. A day of one digit is padded, as the ISO form
  // demands.
  const at = new Date(`2026-12-${String(day).padStart(2, '0')}T${time}:00+09:00`).toISOString();
  // The index must be one of USERS, 0 to 2; any other throws here, when undefined is taken apart.
  const { id, name } = USERS[by]!;
  // The id stays empty until MEMOS numbers the finished list. The memo is spread last, so a caller
  // can override owner and times too.
  return { id: '', owner_id: id, owner_name: name, created_at: at, updated_at: at, ...memo };
};

/**
 * Every note is written at 09:00. MEMOS is sorted by hand, so a note belongs below the chat
 * messages of its day that came later, such as the one at 09:05.
 */
const postit = (by: number, day: number, content: string, color: string, more: Partial<Memo> = {}) =>
  written(by, day, '09:00', { scope: 'work', title: '업무포스트잇', content, color, ...more });

/**
 * A chat message keeps its text in content, while the title carries the room, the addressee and
 * the readers as JSON. All users are entered as readers, the writer included.
 */
const said = (by: number, day: number, time: string, content: string, more: Partial<Memo> = {}) => {
  const readBy = USERS.map(({ name }) => name);
  const title = JSON.stringify({
    toId: 'ALL',
    toName: '전체 멤버',
    readBy,
    room: 'ALL',
    devId: `demo-pc-${by}`,
  });
  return written(by, day, time, { scope: 'chat', title, content, ...more });
};

/** The newest first. */
const MEMOS = [
  said(2, 16, '08:52', '스카이차 도착했습니다. 점등 시험 끝나면 사진 올릴게요'),
  said(0, 15, '17:50', '내일 라임아울렛은 8시 반까지 후문 하역장 집결입니다', { is_pinned: true }),
  said(1, 15, '09:31', '하늘카페 메뉴보드 글자 키워서 다시 보냈어요'),
  said(2, 15, '09:05', '[STICKER:f_move]'),
  postit(0, 15, '라임아울렛 후문 하역장으로 진입 (경비실 연락 완료)', '#fef08a', { is_pinned: true }),
  postit(2, 14, '갈바 1.2T 재고 3장. 우진철강에 전화', '#bbf7d0'),
  postit(1, 14, '행복약국 시안 2차 확인', '#bae6fd', { is_done: true }),
].map((memo, i) => ({ ...memo, id: idOf(5, i) }));

/**
 * job spreads the chosen entry into the event and also puts its category in brackets before the
 * title, so both change together.
 */
const KINDS = {
  measure: { category: '실측/견적', color: '#0ea5e9' },
  design: { category: '디자인/시안', color: '#8b5cf6' },
  make: { category: '출력/제작', color: '#f59e0b' },
  install: { category: '시공/설치', color: '#10b981' },
  repair: { category: 'A/S·점검', color: '#ef4444' },
  collect: { category: '수금/완료', color: '#3b82f6' },
};

/**
 * What an entry must say for itself; complete fills in the rest.
 */
type Draft = Partial<CalendarEvent> & Pick<CalendarEvent, 'title' | 'start_date'>;

/**
 * Builds a client's job from its kind, the client's record and the given extras. An empty time
 * means a job for the whole day.
 */
function job(
  day: number,
  time: string,
  kind: keyof typeof KINDS,
  client: string,
  work: string,
  more: Partial<CalendarEvent> = {},
): Draft {
  // A name that isn't in CLIENTS raises no error: place and phone are then undefined.
  const record = CLIENTS.find(({ client_name }) => client_name === client);
  // Later spreads win, so `more` can correct anything derived here: the design of day 10 is set
  // back to not done, though days before 14 count as done. An empty time spreads nothing and
  // leaves the all-day defaults of complete. Otherwise the job lasts two hours, 16:30 to 18:30; a
  // start at 22:00 or later would run past 23:59.
  return {
    ...KINDS[kind],
    title: `[${KINDS[kind].category}] ${client} ${work}`,
    start_date: december(day),
    client_name: client,
    location: record?.location,
    contact_phone: record?.contact_phone,
    is_done: day < 14,
    ...(time && {
      all_day: false,
      start_time: time,
      end_time: `${String(Number(time.slice(0, 2)) + 2).padStart(2, '0')}${time.slice(2)}`,
    }),
    ...more,
  };
}

/**
 * The order of the fields is the order in which priced takes them apart.
 */
type Line = [name: string, spec: string, qty: number, unitPrice: number];

/** Prices are without VAT. */
function priced(lines: Line[]) {
  const items: QuoteItem[] = lines.map(([name, spec, qty, unitPrice]) => ({ name, spec, qty, unitPrice }));
  // The job at the outlet on day 16: 7 × 380,000 + 1,250,000 + 550,000 = 4,460,000, with 446,000
  // VAT 4,906,000 in total.
  const supplyAmount = lines.reduce((sum, [, , qty, unitPrice]) => sum + qty * unitPrice, 0);
  // Nothing is rounded, so prices must be chosen to give a supply amount that divides by ten.
  const vatAmount = supplyAmount / 10;
  const totalAmount = supplyAmount + vatAmount;
  return { items, files: [], memo: '', vatMode: 'exclusive' as const, supplyAmount, vatAmount, totalAmount };
}

/**
 * The paid sum counts against the total with VAT: 1,000,000 paid on lines of 1,650,000 and 350,000
 * leaves 1,200,000 of 2,200,000 open. A sum of 0 is unpaid and any other number partial, even one
 * equal to the total; a job paid in full must say 'all'.
 */
function sold(paid: number | 'all', ...lines: Line[]): Partial<CalendarEvent> {
  // The total moves out of the quote into the event's amount; the other figures stay in
  // quote_data.
  const { totalAmount, ...quote_data } = priced(lines);
  return {
    amount: totalAmount,
    paid_amount: paid === 'all' ? totalAmount : paid,
    payment_status: paid === 'all' ? 'paid' : paid ? 'partial' : 'unpaid',
    payment_method: '계좌이체',
    tax_invoice_status: paid === 'all' ? 'issued' : 'unissued',
    vat_included: true,
    quote_data,
  };
}

/**
 * A purchase from a supplier. Its total goes to expense_amount, while amount keeps the 0 of
 * complete, and the status is 'expense' whether paid or not; vendorPayStatus tells the difference.
 * At least one line is needed, since the first gives the title.
 */
function bought(day: number, vendor: string, isPaid: boolean, ...lines: Line[]): Draft {
  const quote = priced(lines);
  // Either the whole total or nothing. The same sum is written to the event and twice to the
  // quote, and the three must agree.
  const paidAmount = isPaid ? quote.totalAmount : 0;
  return {
    title: `[매입] ${vendor} ${lines[0]![0]}`,
    start_date: december(day),
    client_name: vendor,
    category: '기타',
    color: '#64748b',
    is_done: true,
    expense_amount: quote.totalAmount,
    paid_amount: paidAmount,
    payment_status: 'expense',
    vat_included: true,
    quote_data: {
      ...quote,
      isPurchaseStatement: true,
      voucherType: 'purchase',
      taxMode: 'vat_exclusive',
      ledgerBook: '외상매입',
      vendorPayStatus: isPaid ? 'paid' : 'unpaid',
      manualDirectPaid: isPaid,
      paidAmount,
      fifoPaidAmount: paidAmount,
      showOnCalendar: false,
    },
  };
}

/**
 * A bill that comes with one sum, without lines or a VAT split. It is issued two weeks before it
 * is due: the one of day 10 on day -4, 26 November.
 */
function bill(day: number, issuer: string, giroCategory: string, label: string, total: number): Draft {
  // The same border as for jobs: of the bills below, day 10 is paid, days 21 and 31 are open and
  // show the countdown.
  const isPaid = day < 14;
  return {
    title: `[지로·${label}] ${issuer}`,
    start_date: december(day),
    client_name: issuer,
    category: '기타',
    color: isPaid ? '#10b981' : '#8b5cf6',
    is_done: isPaid,
    show_dday: !isPaid,
    payment_status: 'giro',
    paid_amount: isPaid ? total : 0,
    quote_data: {
      items: [],
      files: [],
      memo: '',
      isGiroBill: true,
      giroCategory,
      issuerName: issuer,
      issueDate: december(day - 14),
      dueDate: december(day),
      totalAmount: total,
      vendorPayStatus: isPaid ? 'paid' : 'unpaid',
    },
  };
}

/**
 * The position gives each event its id, so an entry put in between shifts the ids of all that
 * follow. The weekly meeting starts on 7 December, a Monday, to agree with its recurrence day 1.
 */
const EVENTS: Draft[] = [
  job(-18, '10:00', 'install', '금강건설', '현장 가림막', sold(0, ['가림막 실사', '30m', 1, 1_800_000])),
  job(-11, '14:00', 'install', '하늘카페', '어닝 교체', sold('all', ['접이식 어닝', '4m', 1, 950_000])),
  job(-4, '', 'make', '한솔문구', '시트 출력', sold('all', ['유리 시트', '1200×900', 4, 35_000])),
  job(1, '10:00', 'measure', '미소치과', '돌출간판 실측'),
  job(2, '', 'design', '하늘카페', '메뉴보드 시안'),
  job(2, '14:00', 'make', '금강건설', '현수막', sold('all', ['현수막', '5000×900', 6, 45_000])),
  job(3, '09:30', 'install', '청담네일', '네온사인', sold('all', ['LED 네온', '900×400', 1, 680_000])),
  job(4, '', 'collect', '하늘카페', '잔금 확인'),
  job(7, '11:00', 'measure', '법무법인 정도', '현판 실측'),
  job(8, '', 'make', '라임아울렛', '채널문자 제작', { end_date: december(10) }),
  job(9, '15:00', 'repair', '행복약국', '간판 불 꺼짐', sold(0, ['SMPS 교체', '300W', 2, 60_000])),
  job(10, '', 'design', '동네서점', '로고 시안 2차', { is_done: false }),
  job(
    11,
    '08:00',
    'install',
    '미소치과',
    '돌출간판',
    sold(1_000_000, ['LED 돌출간판', '800×2400', 1, 1_650_000], ['스카이차', '반일', 1, 350_000]),
  ),
  job(14, '13:00', 'measure', '한솔문구', '전면간판 실측', { is_done: true }),
  job(15, '', 'make', '하늘카페', '메뉴보드', sold(0, ['아크릴 메뉴보드', '600×900', 3, 120_000])),
  job(16, '10:00', 'install', '라임아울렛', '정문 채널문자', {
    ...sold(
      2_000_000,
      ['LED 채널문자', '600각', 7, 380_000],
      ['갈바 프레임', '9000×1200', 1, 1_250_000],
      ['스카이차', '1일', 1, 550_000],
    ),
    is_starred: true,
    description: '개점 전에 끝내야 함. 후문 하역장으로 진입.',
    subtasks: [
      { text: '스카이차 도착 확인', done: true },
      { text: '타공 · 앵커 고정', done: true },
      { text: '전원 연결 · 점등 시험', done: false },
      { text: '현장 사진 촬영', done: false },
    ],
  }),
  job(16, '14:00', 'measure', '동네서점', '입간판 실측'),
  job(16, '16:30', 'design', '법무법인 정도', '현판 시안 컨펌'),
  job(17, '', 'make', '금강건설', '분양 현수막', sold(0, ['현수막', '7000×900', 12, 55_000])),
  job(18, '09:00', 'install', '법무법인 정도', '현판', sold(0, ['황동 현판', '600×400', 1, 780_000])),
  job(18, '15:00', 'repair', '청담네일', '네온 점검'),
  job(21, '', 'design', '한솔문구', '전면간판 시안'),
  job(22, '10:00', 'install', '행복약국', '썬팅', sold(0, ['안개 시트', '㎡', 14, 28_000])),
  job(23, '', 'collect', '금강건설', '11월분 수금'),
  job(23, '14:00', 'measure', '하늘카페', '2호점 실측'),
  job(28, '', 'make', '한솔문구', '플렉스 간판 제작', { end_date: december(29) }),
  job(30, '09:00', 'install', '한솔문구', '전면간판', sold(0, ['플렉스 간판', '6000×1100', 1, 1_400_000])),
  {
    title: '주간 작업 회의',
    start_date: december(7),
    all_day: false,
    start_time: '08:30',
    end_time: '09:00',
    category: '기타',
    color: '#64748b',
    recurrence_type: 'weekly',
    recurrence_days: [1],
  },
  { title: '종무식', start_date: december(31), category: '기타', color: '#ec4899', scope: 'personal' },
  bought(-12, '대한아크릴', true, ['아크릴 5T', '4×8', 6, 82_000]),
  bought(3, '대한아크릴', false, ['아크릴 3T', '4×8', 10, 54_000], ['포맥스 5T', '4×8', 8, 21_000]),
  bought(5, '빛나엘이디', false, ['LED 3구 모듈', '백색', 1200, 450], ['SMPS', '300W', 6, 32_000]),
  bought(7, '우진철강', true, ['갈바 1.2T', '4×8', 9, 46_000]),
  bill(10, '국민건강보험공단', 'health_insurance', '4대보험', 1_284_600),
  bill(21, '한국전력공사', 'utility_power_gas', '전기·가스', 386_420),
  bill(31, '마포구청', 'tax_national_local', '세금', 143_000),
];

/**
 * Used directly as the callback of map, which supplies the index for the id. The draft is spread
 * last and wins over each default; an event without an end_date of its own ends on the day it
 * starts.
 */
const complete = (draft: Draft, i: number): CalendarEvent => ({
  id: idOf(3, i),
  description: '',
  scope: 'shared',
  end_date: draft.start_date,
  start_time: '09:00',
  end_time: '10:00',
  all_day: true,
  owner_id: USERS[0]!.id,
  owner_name: USERS[0]!.name,
  attendees: [],
  recurrence_type: 'none',
  recurrence_interval: 1,
  recurrence_days: [],
  excluded_dates: [],
  alert_minutes_before: [30],
  amount: 0,
  payment_status: 'none',
  is_done: false,
  is_deleted: false,
  created_at: CREATED,
  updated_at: CREATED,
  ...draft,
});

/**
 * Each call returns a deep copy. The lists are constants of the module, so without the copy a
 * change made by one page would show up in the next.
 */
export const demoFirm = () =>
  structuredClone({
    now: DEMO_NOW,
    workspaceName: '누브라광고',
    users: USERS,
    clients: CLIENTS,
    memos: [...MEMOS, PROFILE],
    events: EVENTS.map(complete),
  });
