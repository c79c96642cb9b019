import { command } from './command';
import { newEvent } from './data/new-event';
import { readLocal } from './device/local-storage';
import { state } from './state';
import type { CalendarEvent, Memo, Row, StoreLists } from './types';
import { now } from './values/dates';
import { uuid } from './values/ids';

/** What a new device calls its first user, who may never have typed a name. */
export const DEFAULT_USER_NAME = '관리자';

/** Whoever writes something else there has made a job of it. */
export const WELCOME = '[실측/견적] 누브라 AI 비서 시작하기 (날짜 더블클릭으로 실측·시안·시공 일정 등록)';

const WELCOME_DETAILS =
  '이 안내는 지우거나 첫 일정으로 고쳐 쓰셔도 됩니다.\n직원·휴대폰과 함께 쓰시려면 왼쪽 위 🏠 버튼을 눌러 주세요. 필요한 설정을 안내해 드립니다.';
const WELCOME_NOTE =
  '📌 환영합니다! 이곳에 빠른 메모나 화면 캡처(Ctrl+V) 이미지를 붙여넣으세요.\n직원·휴대폰과 함께 쓰시려면 왼쪽 위 🏠 버튼을 눌러 주세요.';

export const isGreeting = (row: Row): boolean => {
  const { title, description, content } = row as Partial<CalendarEvent & Memo>;
  return (title === WELCOME && description === WELCOME_DETAILS) || content === WELCOME_NOTE;
};

/** What a workspace that has nothing starts with: someone to log in as, and a first event to try out. */
export const getDefaultSeedData = command('getDefaultSeedData', (defaultUserName?: string): StoreLists => {
  const userName = (defaultUserName || readLocal('zodaz_user_name') || '').trim() || DEFAULT_USER_NAME;
  const adminId = uuid();
  const seed = { workspace_id: state.workspaceId, created_at: now(), _isSeed: true as const };
  const owner = { owner_id: adminId, owner_name: userName };
  return {
    users: [
      {
        ...seed,
        id: adminId,
        name: userName,
        email: '',
        // No PIN of its own: the installation's default for administrators counts.
        pin_code: '',
        role: 'admin',
        department: '기본',
        color: '#0ea5e9',
        morning_mail_enabled: true,
        morning_mail_time: '08:30',
        pre_alert_mail_enabled: true,
      },
    ],
    events: [
      newEvent({
        ...seed,
        ...owner,
        title: WELCOME,
        description: WELCOME_DETAILS,
        category: '실측/견적',
        color: '#0ea5e9',
        start_time: '09:30',
        end_time: '10:30',
        attendees: [adminId],
        email_alert_enabled: true,
      }),
    ],
    memos: [
      {
        ...seed,
        ...owner,
        id: uuid(),
        scope: 'work',
        title: '환영 메모',
        content: WELCOME_NOTE,
        color: '#fef08a',
        is_pinned: true,
        is_done: false,
        is_deleted: false,
      },
    ],
    clients: [],
    emailLogs: [],
    auditLogs: [
      {
        ...seed,
        id: uuid(),
        actor_id: adminId,
        actor_name: '시스템',
        action_type: 'CREATE',
        target_type: 'system',
        target_id: 'init',
        target_title: '누브라 AI 비서 새 회사 캘린더 생성 완료',
        before_data: null,
        after_data: { message: '초기 설정 완료' },
      },
    ],
  };
});
