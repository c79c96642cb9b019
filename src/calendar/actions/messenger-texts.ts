/** Plain texts for pasting into the messenger. */

import { nameOnPapers } from '../../books/party/namesakes';
import { scheduleSender } from '../../books/profile';
import { copyable } from '../../books/readable';
import { isBookedOn } from '../../books/recurrence';
import { settledAs, tellClosings, withoutCopyMark } from '../../books/rules/ledger/details';
import { collectionOf, getEventLedgerNums, type PayState } from '../../books/rules/ledger/event-figures';
import { addressOf } from '../../books/titles/new-client';
import { workInTitle } from '../../books/titles/smart-title';
import { memoWithoutCosts } from '../../books/visibility';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { naverMapUrl } from '../maps';

/** `false` and `undefined` stand for a line that is left out; an empty text is an empty line. */
const lines = (...list: (string | false | undefined)[]) =>
  list.filter((line) => typeof line === 'string').join('\n');

const labelled = (label: string, value: string | null | undefined) =>
  value ? `${label}: ${value}` : undefined;

const stepList = (steps: CalendarEvent['subtasks']) =>
  steps?.map(({ text, done }) => `${done ? '✅' : '⬜'}${text}`).join(' / ');

const PAYMENT_STATES = new Map<PayState, string>([
  ['unpaid', '미수금'],
  ['billed', '청구완료'],
]);

/** What whoever reads it may still collect on site. */
function paymentOf(event: CalendarEvent): string {
  const { status, remaining: unpaid, closings } = getEventLedgerNums(event);
  const { received, rest } = collectionOf(event);
  if (status === 'paid' && rest === unpaid) return settledAs(closings, '수금완료');
  return status === 'partial' || rest !== unpaid
    ? [
        ...(received || !closings.length ? [`선금 ${formatWon(received)} 받음`] : []),
        ...tellClosings(closings),
        `잔금 ${formatWon(rest)}`,
      ].join(' · ')
    : (PAYMENT_STATES.get(status) ?? '확인');
}

/** Those who do the work need its address and instructions, and no prices: these texts leave the office. */
const forCrew = (event: CalendarEvent) => copyable(event, () => false);

/** `visit` is the event as it takes place on the day that the text is about. */
export function eventNoticeText(event: CalendarEvent, showMoney: boolean, visit = event): string {
  const { location } = event;
  const amount = event.amount ?? 0;
  const { start_date: start, end_date: end } = visit;
  const days = end && end !== start ? `${start} ~ ${end}` : start;
  const time = event.all_day ? '종일' : `${event.start_time || '09:00'}~${event.end_time || '10:00'}`;
  const { title, subtasks, description } = forCrew(event);
  const tag = `[${event.category || '업무'}]`;
  return lines(
    `📋 [${scheduleSender()} 일정 안내]`,
    `• 일정: ${title.startsWith(tag) ? '' : `${tag} `}${withoutCopyMark(title)}`,
    `• 일시: ${days} (${time})`,
    labelled('• 거래처', event.client_name),
    labelled('• 연락처', event.contact_phone),
    labelled('• 장소/주소', location),
    labelled('• 네이버지도', location && naverMapUrl(location)),
    showMoney &&
      amount > 0 &&
      isBookedOn(event, start) &&
      `• 금액: ${formatWon(amount)} (${paymentOf(event)})`,
    labelled('• 진행체크', stepList(subtasks)),
    labelled('• 상세메모', description),
  );
}

export interface CareFacts {
  title: string;
  client: string;
  sender: string;
  date: string;
  /** Empty for an all-day event. */
  time: string;
  place: string;
  /** 0 leaves the line out. */
  amount: number;
  /** What was typed for the customer; the job's own memo and its checklist are the firm's. */
  memo: string;
}

export function customerCareText(facts: CareFacts): string {
  const client = addressOf(nameOnPapers(facts.client.trim()) || '고객', '님');
  return lines(
    `💝 [${client}, 소중한 시간 내어주셔서 감사합니다]`,
    '',
    `안녕하세요, ${client}! ${facts.sender}입니다 😊`,
    '진행 및 안내드린 일정 내용을 정리하여 보내드립니다.',
    '',
    `📌 주요 내용: ${workInTitle(facts.title) || '상담/방문'}`,
    `📅 일 시: ${facts.date}${facts.time && ` (${facts.time})`}`,
    labelled('📍 장 소', facts.place.trim()),
    facts.amount > 0 && `💰 안내 금액: ${formatWon(facts.amount)}`,
    labelled('📝 전달 메모', memoWithoutCosts(facts.memo).trim()),
    '',
    '궁금하신 점이나 추가 요청사항이 있으시면 언제든 편하게 연락 주세요. 늘 건강하고 행복한 하루 보내시길 바랍니다! 감사합니다 🙏',
  );
}

function stopText(stop: CalendarEvent, index: number): string {
  const { client_name: client, contact_phone: phone, location } = stop;
  const { title, description } = forCrew(stop);
  return lines(
    '',
    `${index + 1}\uFE0F\u20E3 [${stop.all_day || !stop.start_time ? '종일' : stop.start_time}] ${title}`,
    Boolean(client || phone) && `   • 거래처/연락처: ${client || '-'} ${phone ? `(${phone})` : ''}`,
    labelled('   • 장소/주소', location),
    labelled('   • 지도', location && naverMapUrl(location)),
    labelled('   • 메모', description),
  );
}

export const routeText = (date: string, stops: readonly CalendarEvent[]) =>
  lines(`🚗 [${scheduleSender()} ${date} 방문·이동 동선 (${stops.length}코스)]`, ...stops.map(stopText));
