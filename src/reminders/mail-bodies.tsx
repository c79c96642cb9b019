/** The bodies of the reminder mails. Mail readers drop style sheets, so every style is inline. */
import type { ComponentChildren } from 'preact';
import { renderToString } from 'preact-render-to-string';
import { readable } from '../books/readable';
import type { CalendarEvent, WorkspaceUser } from '../core/types';
import { hasOfficeRights } from '../core/user/rights';
import { departmentOf } from '../core/user/roles';
import { formatDateTimeKR, now } from '../core/values/dates';
import { type DueAlert, leadTime, morningTimeOf, timeRangeOf } from './rules';

const LINE = '1px solid #e2e8f0';
const GREY = '#64748b';
/**
 * Cells spread this first and then add their own styles, so a colour or weight set after it wins.
 */
const CELL = { padding: '10px', borderBottom: LINE, textAlign: 'left', verticalAlign: 'top' };

/**
 * The width is in pixels and the band is the background of the head. Without a subheading or
 * footer their elements are left out altogether.
 */
interface MailLayoutProps {
  width: number;
  band: string;
  heading: string;
  subheading?: string;
  footer?: string;
  children: ComponentChildren;
}

/**
 * The frame that the briefing and the alert share; the test mail does without it.
 */
const MailLayout = ({ width, band, heading, subheading, footer, children }: MailLayoutProps) => (
  <div
    style={{
      maxWidth: `${width}px`,
      margin: '0 auto',
      border: LINE,
      borderRadius: '12px',
      overflow: 'hidden',
      background: '#ffffff',
      color: '#1e293b',
      fontFamily: "'Malgun Gothic', sans-serif",
      fontSize: '14px',
      lineHeight: '1.6',
      wordBreak: 'keep-all',
    }}
  >
    <div style={{ padding: '20px 24px', background: band, color: '#ffffff' }}>
      <h2 style={{ margin: '0', fontSize: '18px' }}>{heading}</h2>
      {subheading && <p style={{ margin: '4px 0 0', color: '#bfdbfe', fontSize: '13px' }}>{subheading}</p>}
    </div>
    <div style={{ padding: '8px 24px 24px' }}>{children}</div>
    {footer && (
      <div
        style={{
          padding: '12px 24px',
          background: '#f8fafc',
          color: GREY,
          fontSize: '12px',
          textAlign: 'center',
        }}
      >
        {footer}
      </div>
    )}
  </div>
);

/**
 * Any scope other than shared is labelled as personal in both mails.
 */
const isShared = (event: CalendarEvent) => event.scope === 'shared';
const categoryOf = (event: CalendarEvent) => event.category || '업무';

/** Whoever sends it, a mail is read by its recipient. */
export const mailedTo = (user: WorkspaceUser, event: CalendarEvent) =>
  readable(event, () => hasOfficeRights(user));

/**
 * The order must match the cells in BriefingRow, and the length sets the colSpan of the row for an
 * empty day. A new column needs a heading here and a cell there.
 */
const BRIEFING_COLUMNS = ['구분', '시간', '일정 제목', '상세 내용'];

/**
 * Expects an event that has already been through mailedTo, because it prints title and description
 * as they come. The pre-line style keeps the line breaks of a description that runs over several
 * lines.
 */
const BriefingRow = ({ event }: { event: CalendarEvent }) => (
  <tr>
    <td style={{ ...CELL, color: isShared(event) ? '#2563eb' : '#7c3aed', fontWeight: 'bold' }}>
      {isShared(event) ? '[공용]' : '[개인]'} {categoryOf(event)}
    </td>
    <td style={CELL}>{timeRangeOf(event)}</td>
    <td style={CELL}>
      <b>{event.title}</b>
    </td>
    <td style={{ ...CELL, color: GREY, whiteSpace: 'pre-line' }}>{event.description || '-'}</td>
  </tr>
);

/**
 * The caller chooses and orders the events; nothing is filtered here. Each one passes through
 * mailedTo, so a row holds the words this user may read. An empty list still gives a table, with
 * one row saying that nothing is planned. Rendering escapes the text, so a tag typed into a title
 * arrives as plain characters.
 */
export const buildMorningBriefingHtml = (
  user: WorkspaceUser,
  day: string,
  events: readonly CalendarEvent[],
) =>
  renderToString(
    <MailLayout
      width={640}
      band="#1e3a8a"
      heading={`📅 [누브라 AI 비서] ${day} 오늘의 일정 브리핑`}
      subheading={`${user.name} (${departmentOf(user)}) 님의 설정 시각(${morningTimeOf(user)}) 맞춤 발송 메일입니다.`}
      footer="본 메일은 누브라 AI 비서 바탕화면 투명 달력 시스템에서 중복 방지 검증 후 발송되었습니다."
    >
      <p>
        안녕하세요, <b>{user.name}</b>님! 오늘({day})의 공용 일정 및 개인 일정을 안내해 드립니다.
      </p>
      <table style={{ width: '100%', borderCollapse: 'collapse', fontSize: '13px' }}>
        <thead>
          <tr style={{ background: '#f1f5f9' }}>
            {BRIEFING_COLUMNS.map((title) => (
              <th key={title} style={{ ...CELL, whiteSpace: 'nowrap' }}>
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {events.map((event) => (
            <BriefingRow key={event.id} event={mailedTo(user, event)} />
          ))}
          {events.length === 0 && (
            <tr>
              <td
                colSpan={BRIEFING_COLUMNS.length}
                style={{ padding: '24px', color: GREY, textAlign: 'center' }}
              >
                오늘 예정된 일정이 없습니다. 편안한 하루 보내세요!
              </td>
            </tr>
          )}
        </tbody>
      </table>
    </MailLayout>,
  );

export function buildPreAlertHtml(user: WorkspaceUser, alert: DueAlert) {
  const { event, day } = alert;
  // Only title and description come from the recipient's copy; scope, category and times are read
  // from the event itself. Use these two below, never event.title, or the mail shows words its
  // reader may not see.
  const { title, description } = mailedTo(user, event);
  // Pairs of label and value. The label is also the key of its list item, so no two may be the
  // same.
  const facts = [
    ['일정명:', title],
    ['구분:', `${isShared(event) ? '직원 공용 일정' : '개인 일정'} (${categoryOf(event)})`],
    ['일시:', `${day} (${timeRangeOf(event)})`],
    ['상세메모:', description || '없음'],
  ];
  // For an event on 2026-03-11 from 08:30 to 10:00, told a day ahead, the sentence says 하루 뒤 and
  // the list says 2026-03-11 (08:30 ~ 10:00).
  return renderToString(
    <MailLayout width={560} band="#2563eb" heading={`⏰ [일정 시작 ${leadTime(alert)} 전 알림] ${title}`}>
      <p>
        <b>{user.name}</b>님, 예정된 일정이 <b>{leadTime(alert)} 뒤</b>에 시작됩니다.
      </p>
      <ul style={{ margin: '0', padding: '16px 16px 16px 36px', borderRadius: '8px', background: '#f8fafc' }}>
        {facts.map(([label, value]) => (
          <li key={label} style={{ whiteSpace: 'pre-line' }}>
            <b>{label}</b> {value}
          </li>
        ))}
      </ul>
    </MailLayout>,
  );
}

/**
 * The time shown is that of building the body, not of its arrival.
 */
export const buildTestMailHtml = () =>
  renderToString(
    <>
      <h3>✅ 누브라 AI 비서 달력 이메일 발송 설정이 정상 작동합니다.</h3>
      <p>발송 시각: {formatDateTimeKR(now())}</p>
    </>,
  );
