/**
 * Sentences about money that the firm pays, owes or gets, put together from parts whose meaning is known. They know nothing of
 * how the program reads them.
 */
import { randomOf } from './random';

/** Customers with a job each, and how people call them for short. */
export const SITES = {
  '푸르지오 204동 1103호': '푸르지오 1103호',
  '푸르지오 201동 1204호': '푸르지오 1204호',
  하늘카페: '하늘카페',
  '연수동 래미안 103동 1204호': '래미안 1204호',
} as const;
/**
 * next() matches payees against these names, and only a match can lead to a sentence about an old
 * debt.
 */
export const DEALERS = ['대림도기', '세광LED'] as const;
export const WORKERS = ['김반장'] as const;
/** They have had a sign made, and sell to the firm for the first time. */
export const CLIENTS_WHO_SELL = ['한일전기', '우진타일'] as const;
/**
 * Payee expected when the sentence names nobody; PAYEES pairs it with an empty said part.
 */
export const NOBODY = '미지정 매입처';

/** In units of 10,000 won. `site` is the customer for whose job it was. */
export interface Payout {
  said: string;
  payee: string;
  /**
   * Cost of what this sentence tells of; 0 when it only settles an older debt.
   */
  billed: number;
  paid: number;
  /**
   * A full key of SITES, even where the sentence uses the short name, or '' when no site is told.
   */
  site: string;
}

type Who = 'worker' | 'firm' | 'hirer' | 'shop' | 'client' | 'nobody';
/**
 * What the sentence says and the payee expected from it may differ: "목수 이씨" is expected as "이씨".
 */
type Payee = readonly [said: string, name: string];

/**
 * A name listed twice is drawn twice as often, so the repeats are weights and not slips.
 */
const PAYEES: Record<Who, readonly Payee[]> = {
  worker: [
    ...['목수 이씨', '타일공 최씨', '도배 박사장', '미장 정반장', '전기 한기사', '철거 오씨'].map(
      (said) => [said, said.split(' ')[1]!] as const,
    ),
    ...['최군', '박씨', '윤기사', '오반장', '김반장', '김반장'].map((name) => [name, name] as const),
  ],
  firm: ['동해방수', '한일금속', '태성산업', '우진테크', '미래설비', '대진유리', '성우창호'].map((name) => [
    name,
    name,
  ]),
  hirer: ['한양크레인', '대성스카이', '동부지게차'].map((name) => [name, name]),
  shop: [
    '신영LED',
    '대림도기',
    '세광LED',
    '대림도기',
    '세광LED',
    '삼화대리점',
    '한솔목재',
    '을지로조명',
    '동방상사',
    '경동철물',
  ].map((name) => [name, name]),
  client: CLIENTS_WHO_SELL.map((name) => [name, name]),
  nobody: [['', NOBODY]],
};

const WORKS = [
  '베란다 방수',
  '철구조물',
  '욕실 설비',
  '유리',
  '창호 시공',
  '옥상 방수',
  '난간 제작',
  '배관 공사',
  '간판 프레임',
];
const GOODS = [
  '시트지 두 롤',
  '합판 10장',
  '타일 20박스',
  '페인트 3통',
  '석고보드 30장',
  '안정기 5개',
  '실리콘 한 박스',
  '각재 두 단',
  '양변기 2개',
];
const MACHINES = [
  '사다리차',
  '스카이 반나절',
  '크레인',
  '지게차 하루',
  '1톤 용달',
  '포크레인',
  '폐기물 한 차',
];
const OWN = ['주유', '점심', '기름값', '직원들 저녁', '주차비', '간식'];

/**
 * Endings are parted by "|", which one() splits on. Each of them stands for payment in full.
 */
const PAID_TO_PERSON =
  '보냄|보냈어|보내줌|보내줬어|줌|줬음|줬어|줬습니다|챙겨줌|챙겨줬어|송금|송금함|송금했어요|이체함|이체해줬어|입금해줌|입금해줬음|지급|지급함|지급했습니다|현금으로 줌|계좌로 쏴줌|현금 줬어|드림|오늘 보냄';
const PAID_TO_FIRM =
  '보냄|보냈어|보내줌|송금|송금함|송금했어요|이체|이체함|이체해줬어|입금해줌|입금해줬음|지급함|결제함|결제했어|카드결제|카드로 긁음|카드로 긁었어|카드로 결제했음|오늘 보냄';
const SPENT =
  '카드|카드로 긁었어|카드로 긁음|결제함|카드결제|현금으로 냄|법카로 긁음|썼음|카드로 결제했어요|현금 지출';
const BOUGHT = '카드로 샀어|카드로 구입|현금으로 샀음|현금 주고 샀어';
/** Owed as long as nobody says that it is paid */
const BOUGHT_ON_CREDIT =
  '매입|매입함|구입|구입했어|샀어|샀음|외상 매입|외상으로 매입함|외상으로 샀어|외상 구입';
/**
 * With any of these endings state() reports 0 as paid.
 */
const OWED =
  '외상|외상으로 함|아직 안 줌|아직 못 줬어|아직 못 보냄|말일 지급|말일에 줄 예정|내일 줄 예정|다음주에 주기로 함|다음달에 보내주기로 했어|달아놨어|미지급|나중에 주기로 함|외상으로 달아놨음|아직 지급 전|다음주 송금 예정';

/**
 * Takes units of 10,000 won with at most one decimal: 7.5 becomes "7만 5천원" and 13 becomes "13만원".
 */
export const won = (sum: number) => {
  // Rounding is needed because the remainder isn't exact in floating point: 3.2 % 1 is slightly
  // more than 0.2.
  const [tens, ones] = [Math.floor(sum), Math.round((sum % 1) * 10)];
  return ones ? `${tens}만 ${ones}천원` : `${tens}만원`;
};

/**
 * Returns a function that makes one payout per call. For each, what() sets the cost and its words,
 * state() adds how much is paid, and next() joins them with payee and site.
 */
export function payoutsOf(seed: number) {
  // All draws share this one sequence, so adding, dropping or reordering a call of below() changes
  // the sentences that follow for the same seed.
  const below = randomOf(seed);
  // The list must not be empty, since the "!" hides an undefined result.
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;
  const one = (list: string) => pick(list.split('|'));

  // The choices are functions so that only the picked one runs and makes its draws. `verbs`
  // replaces the endings state() would otherwise choose from.
  function what(who: Who): { said: string; sum: number; isWork: boolean; verbs?: string } {
    const said = (words: string, sum: number, isWork = false) => ({
      said: `${words} ${won(sum)}`.trim(),
      sum,
      isWork,
    });
    if (who === 'worker') {
      // 2 to 5 days at 15 to 29 each. With 3 and 20 the sentence reads "3일 일당 20만원씩 60만원", and sum
      // is 60, not the daily rate.
      const [days, rate] = [2 + below(4), 15 + below(15)];
      return pick([
        () => said(pick(['노임', '일당', '품값', '인건비']), rate),
        () => said('', 20 + below(60)),
        () => said(pick(['이틀', '사흘']), 40 + below(40)),
        () => said(`${days}일 일당 ${won(rate)}씩`, rate * days),
        () => said(`${days}일치`, rate * days),
      ])();
    }
    if (who === 'firm') {
      const sum = 10 * (8 + below(60));
      return pick([
        () => said(pick(WORKS), sum, true),
        () => said(`${pick(WORKS)} ${pick(['외주', '하청', '외주비'])}`, sum, true),
        () => said(pick(MACHINES), 10 + below(40)),
      ])();
    }
    if (who === 'hirer') return said(pick(['', '반나절', '하루', '25톤']), 10 + below(40));
    if (who === 'shop' || who === 'client') return said(pick(GOODS), pick([13, 28, 7.5, 64, 31.5, 110]));
    return pick([
      () => said(pick(GOODS), pick([13, 28, 7.5, 64])),
      () => ({ ...said(pick(GOODS), pick([13, 28, 7.5, 64])), verbs: '샀어|샀음|구입|구입했어' }),
      () => said(pick(MACHINES), 10 + below(40)),
      () => ({ ...said(pick(MACHINES), 10 + below(40)), verbs: '불렀어|불렀음|불러서 씀' }),
      () => said(pick(OWN), pick([3.2, 8, 5, 1.4])),
      () => {
        // The total counts here too: 3 men at 15 each give a sum of 45.
        const [men, rate] = [2 + below(3), 12 + below(10)];
        return said(`${pick(['인부', '목수', '알바'])} ${men}명 ${won(rate)}씩`, rate * men);
      },
    ])();
  }

  /** How much of it is paid, as it is told behind the sum. */
  function state(who: Who, { sum, isWork, verbs: own }: ReturnType<typeof what>) {
    const verbs = own ?? (who === 'worker' ? PAID_TO_PERSON : who === 'nobody' ? SPENT : PAID_TO_FIRM);
    // About a third, rounded to a multiple of 5 but at least 1: 90 gives 30, 64 gives 20.
    const part = Math.max(1, Math.round(sum / 3 / 5) * 5);
    const kind = below(10);
    // Clients, and one shop sentence in four, are told as a purchase. The ending alone decides
    // whether it is paid in full or not at all.
    if (who === 'client' || (who === 'shop' && !below(4)))
      return kind < 4
        ? { said: ` ${one(BOUGHT)}`, paid: sum }
        : { said: ` ${one(BOUGHT_ON_CREDIT)}`, paid: 0 };
    // The sentence states the amount after 3.3% is withheld, in single won: 30 is told as
    // 290,100원. paid stays at the full 30, so the worker is owed nothing more.
    if (who === 'worker' && !below(8))
      return {
        said: ` 3.3% 떼고 ${Math.round(sum * 9670).toLocaleString()}원 ${one('이체|송금함|보냄')}`,
        paid: sum,
      };
    if (who === 'nobody' || kind < 5) return { said: ` ${one(verbs)}`, paid: sum };
    // Kinds 5 to 7 owe everything, 8 and 9 pay a part. A part as large as the sum would be no part
    // payment, so that is told as owed too.
    if (kind < 8 || part >= sum) return { said: ` ${one(OWED)}`, paid: 0 };
    // Only even sums are halved, which keeps paid a whole number: 40 gives 20.
    if (sum % 2 === 0 && !below(3))
      return {
        said: ` ${one('절반|반만|50%|절반만')} ${one('지급|보냄|송금함|먼저 줌|이체')}`,
        paid: sum / 2,
      };
    const some = won(part);
    // Some phrases start without a space because their particle must attach to the sum before it.
    // Those about a contract or an advance on it only suit work.
    const said = pick([
      ` 중 ${some} 보냄`,
      `인데 ${some} 먼저 보냄`,
      `인데 ${some} 선지급했음`,
      ` 중에 ${some}만 보냈어`,
      ` 중 ${some} 지급했어`,
      ` 중 ${some} 주고 나머지는 말일`,
      ...(isWork
        ? [`에 맡기고 선금 ${some} 보냄`, ` 계약금 ${some} 이체`, `에 맡겼고 계약금 ${some} 송금함`]
        : []),
    ]);
    return { said, paid: part };
  }

  // Where a sentence could be read in two ways it is dropped, and next() calls itself to draw
  // another from the same sequence.
  function next(): Payout {
    const who = pick<Who>(['worker', 'worker', 'firm', 'hirer', 'shop', 'shop', 'client', 'nobody']);
    const [typed, payee] = pick(PAYEES[who]);
    const known = [...DEALERS, ...WORKERS].some((name) => name === payee);
    // A client who sells always comes with a site, the others in about half of the sentences.
    const site = who === 'client' || below(2) ? pick(Object.keys(SITES) as (keyof typeof SITES)[]) : '';
    // An old debt of somebody whom the books know
    if (known && !below(8)) {
      // billed is 0 below because nothing new was bought: the payment only lowers what was owed
      // before.
      const sum = who === 'worker' ? 40 : 10 * (1 + below(4));
      const debt =
        who === 'worker' ? pick(['밀린 노임', '밀린 일당']) : pick(['외상값', '밀린 외상값', '외상대금']);
      const verb = one('송금|보냄|송금함|이체했어|보내줌|입금해줌');
      return { said: `${payee} ${debt} ${won(sum)} ${verb}`, payee, billed: 0, paid: sum, site: '' };
    }
    const cost = what(who);
    // "김반장 30만원 줌" may as well pay what he is owed.
    if (known && who === 'worker' && /^\d/.test(cost.said) && !site) return next();
    const { said, paid } = state(who, cost);
    // "한테", "에게" and "에" only fit verbs of handing over, not "카드로 긁음". A new ending of that sort
    // has to match here to get a particle.
    const isGiven = /줌|줬|보[냄냈내]|송금|이체|입금|지급함|드림/.test(said);
    const to = typed && isGiven && !below(3) ? (who === 'worker' ? pick(['한테', '에게']) : '에') : '';
    // One shop sentence in four without a particle puts the name before the sum: "합판 10장 28만원"
    // becomes "합판 10장 한솔목재 28만원". The lookahead takes "7만 5천원" as one sum despite its space.
    const told =
      who === 'shop' && !to && !below(4)
        ? cost.said.replace(/ (?=\S+만(?:원| \d천원)$)/, ` ${typed} `) + said
        : `${typed}${to} ${cost.said}${said}`.trim();
    // Half the time the full name, otherwise the short one, with or without its space: "푸르지오
    // 1103호" or "푸르지오1103호".
    const called = site && pick([site, site, SITES[site], SITES[site].replace(/ (?=\d+호)/, '')]);
    // Whose the "푸르지오 1103호 현장" is, the assistant may ask first where nobody else is named.
    const at = site && (typed || called === site) ? pick(['', '', ' 현장', ' 현장에', '현장']) : '';
    const whole = !site
      ? told
      : below(2)
        ? `${called}${at.replace(/에$/, '')} ${told}`
        : `${told} ${called}${at.replace(/에$/, '')}`;
    // The customer may have paid for "안정기 5개" himself.
    if (who === 'nobody' && site && /안정기|시트지/.test(whole)) return next();
    // "태성산업 유리 90만원 송금함" may have been paid by them.
    if (
      who === 'firm' &&
      !site &&
      !to &&
      !/해줌|해줬|보내줌|사다리|크레인|외주|하청|맡|줄 예정|주기로|안 줌|선지급/.test(whole)
    )
      return next();
    return { said: whole, payee, billed: cost.sum, paid, site };
  }
  return next;
}

/** Money that came in: whoever is named before it has paid, and the firm has spent nothing. */
export function incomesOf(seed: number) {
  const below = randomOf(seed);
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;
  const verbs =
    '입금해주심|사장님이 보내주심|고객이 카드로 긁음|입금됨|들어옴|받음|손님이 카드로 긁고 감|이체해주심|보내주셨어|송금해주셨어요|카드로 결제하심|사모님이 현금으로 주심|입금해줬어요 고객이|통장에 들어왔어|사장님이 계좌이체 해주심'.split(
      '|',
    );
  return () => {
    const party = pick(['하늘카페', '푸르지오 204동 1103호', '미래안과', '별빛식당', '하늘카페']);
    const work = pick([
      '',
      '간판',
      '현수막 2장',
      '욕실 수리',
      '시트지',
      '계약금',
      '잔금',
      '썬팅',
      '타일 보수',
    ]);
    // "에서" is added only when no work is named, so that it stands right before the sum.
    const by = work || !below(2) ? '' : pick(['에서', '에서']);
    const sum = pick([30, 55, 120, 8.5]);
    // An empty work leaves two spaces in a row, which the replace turns into one.
    return { said: `${party}${by} ${work} ${won(sum)} ${pick(verbs)}`.replace(/ +/g, ' '), party, sum };
  };
}
