/** The same words are the same money wherever they are typed: as a title, on the phone's line, or to the assistant. */
import { beforeEach, expect, test } from 'vitest';
import { readWithoutModel } from '../src/ai-secretary/language/last-resort';
import { parseLocalKoreanCommand } from '../src/ai-secretary/language/rules';
import { readTold } from '../src/ai-secretary/language/told-clauses';
import { surroundingsNow } from '../src/ai-secretary/surroundings';
import { receivedOf } from '../src/books/titles/smart-title';
import { openMoney } from '../src/calendar/automatics/open-money';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { openMoneyIn, quickEvent } from '../src/calendar/phone/quick-add';
import { state } from '../src/core/state';
import { USERS } from './fixtures';
import { openJob } from './job-form';

/**
 * What the three ways are compared by. For 'open' the number is how many choices are offered, not
 * a sum. The assistant may also put the name of another action in the first place.
 */
type Reading = [kind: string, sum: number, party: string];

beforeEach(() => {
  state.currentUser = USERS.admin;
});

/**
 * No amount means open, and that includes the NaN that Number makes of a missing one. Otherwise
 * 2,500,000 with 500,000 paid is 'part', with nothing paid 'billed', and with the whole sum or
 * more 'paid'. The choices count only where there is no amount.
 */
const readingOf = (amount = 0, paid = 0, party = '', options: readonly { kind: string }[] = []): Reading =>
  amount ? [paid >= amount ? 'paid' : paid ? 'part' : 'billed', amount, party] : ['open', options.length, ''];

function inForm(title: string): Reading {
  // The draft is shared by all tests, so a form is opened anew before each title is set.
  openJob();
  eventDraft.set({ title });
  const { amount, paidAmount, client } = eventDraft.get();
  return readingOf(amount, paidAmount, client, openMoney(eventDraft.get()));
}

function onPhone(line: string): Reading {
  const { amount, paid_amount, client_name } = quickEvent(line);
  return readingOf(Number(amount), Number(paid_amount), client_name ?? '', openMoneyIn(line));
}

function toAssistant(said: string): Reading {
  const around = surroundingsNow();
  // The second reader is asked only when the rules find nothing.
  const found = parseLocalKoreanCommand(said, around) ?? readWithoutModel(readTold(said, around));
  if (found?.action === 'create_event') {
    const { amount = 0, paymentStatus, receipt, vendorName } = found.params;
    // A deal marked paid counts as received in full. Otherwise what came is worked out from the
    // receipt and the amount, so a deposit can show as 'part'.
    return readingOf(amount, paymentStatus === 'paid' ? amount : receivedOf(receipt, amount), vendorName);
  }
  // Any other action is reported by its own name, which the test of the cancelled deal relies on.
  // Nothing found at all is open with no choices.
  if (found?.action !== 'create_ledger_entry') return found ? [found.action, 0, ''] : readingOf();
  const { ledgerEntry, options } = found.params;
  const { amount, paymentStatus, vendorName } = ledgerEntry as {
    amount: number;
    paymentStatus: string;
    vendorName: string;
  };
  // Once choices are offered the money is undecided, so the entry's own sum is passed over and the
  // reading is open, as it is on the phone and in the form.
  return options
    ? readingOf(0, 0, '', options)
    : readingOf(amount, paymentStatus === 'paid' ? amount : 0, vendorName);
}

test.each([
  '하늘카페 현수막 2장 6만원',
  '하늘카페 간판 150만원 완납',
  '하늘카페 메뉴판 5만원 현금 받음',
  '하늘카페 간판 250만원 계약금 50만원 입금',
  '하늘카페 간판 100만원 부가세별도',
  '하늘카페 도배 10만원 장판 16만원 외상',
  '하늘카페 철거 인건비 36만원',
  '하늘카페 철거 노임 36만원',
  '용달비 4만원 하늘카페',
  '하늘카페 현장 합판 30장 90만원',
  '옥상방수 이정호 170만',
  '신월동 변기막힘 9만',
  '한진기계 창고바닥 에폭시 1천7백만원',
  '카페무늬 입체글씨 H250 5자 18만5천원',
  '고소작업차 예약 40만원',
  '현수막 35000',
  '하늘카페 간판 62',
  '아크릴 4개 @ 15,000',
  '하늘카페 간판 150만원 선금 50% 수령함',
])('"%s" is the same money in the form, on the phone and for the assistant', (words) => {
  // The form's reading is the yardstick for the other two. Kind, sum and party must all agree, and
  // for open money the number of choices as well.
  const form = inForm(words);
  expect(onPhone(words), 'on the phone').toEqual(form);
  expect(toAssistant(words), 'for the assistant').toEqual(form);
});

test('what was called off with its price is asked about, and the assistant tells how to take it back', () => {
  const words = '어닝 200만원 계약 해지';
  // Only the kind is compared, since here the assistant answers with an explanation where the
  // others leave the money open.
  expect(inForm(words)[0]).toBe('open');
  expect(onPhone(words)[0]).toBe('open');
  expect(toAssistant(words)[0]).toBe('explain_ledger');
});

/** Whom the money's card, field or first choice names. */
const named = (party: string | null | undefined, options: readonly { party: string }[] = []) =>
  party || (options.find((option) => option.party)?.party ?? '');

const WAYS: Record<string, (said: string) => string> = {
  form: (title) => {
    openJob();
    eventDraft.set({ title });
    // While the money is still open the client field may be empty, so the first choice that names
    // a party stands in for it.
    return named(eventDraft.get().client, openMoney(eventDraft.get()));
  },
  phone: (line) => named(quickEvent(line).client_name, openMoneyIn(line)),
  assistant: (said) => {
    const around = surroundingsNow();
    const found = parseLocalKoreanCommand(said, around) ?? readWithoutModel(readTold(said, around));
    if (found?.action === 'create_event') return found.params.vendorName ?? '';
    // An answer that is neither a job nor a ledger entry names nobody.
    if (found?.action !== 'create_ledger_entry') return '';
    return named(found.params.ledgerEntry['vendorName'] as string, found.params.options);
  },
};

/** With a particle that fits its last sound. */
const NEW_NAMES: readonly [name: string, ...particles: string[]][] = [
  ['오복정육점', '이', '은', '이랑', '네'],
  ['윤슬카페', '가', '는', '랑', '네'],
  ['새솔치과', '가', '에서'],
  ['가온초등학교', '는', '에서'],
  ['박서진', '은', '한테'],
  ['행운빌라 302호', '가', '랑', '네'],
  ['우림전기', '가', '는', '네'],
  ['누리인쇄', '가', '한테'],
  ['온새미로', '가', '는', '네'],
  ['은하수산', '이', '은', '네'],
];
/**
 * The name is followed by a price, a finished job, work done or a deposit, and stands either first
 * or after a word of time, so that word must not become part of it.
 */
const TOLD: readonly ((who: string) => string)[] = [
  (who) => `${who} 입간판 13만원`,
  (who) => `어제 ${who} 유리 선팅 끝났고 65만원 청구하면 돼`,
  (who) => `오전에 ${who} 거울 달아줬어 38만원`,
  (who) => `${who} 계약금 100만원 입금`,
];
test.each(NEW_NAMES)(
  '%s is called so wherever a new name is typed, with %s or another particle',
  (...parts) => {
    const [name, ...particles] = parts;
    // The empty particle tries the bare name too. 오복정육점 with its four particles thus makes five
    // forms, in four sentences and by three ways: 60 readings.
    for (const particle of ['', ...particles])
      for (const tell of TOLD)
        for (const [way, read] of Object.entries(WAYS)) {
          const said = tell(name + particle);
          // Both sides carry the way and the sentence, so a failure deep in these loops shows
          // which reading went wrong.
          expect(`${way}: ${said}: ${read(said)}`).toBe(`${way}: ${said}: ${name}`);
        }
  },
);

test.each([
  '어제 시청 주차 9천원',
  '오늘 알바 일당 13만원 줬어',
  '28일 트럭 펑크 때운 거 3만원',
  '타일은 60만원',
])('nobody is called by a word of "%s"', (said) => {
  // Looks the answer up in a list, so it must be one of these two strings as a whole: no name, or
  // the label for a purchase whose supplier is unspecified.
  for (const read of Object.values(WAYS)) expect(['', '미지정 매입처']).toContain(read(said));
});
