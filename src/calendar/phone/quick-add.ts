import { callSupplied, command } from '../../core/command';
import { now, today } from '../../core/dates';
import { isValidUuidStr, uuid } from '../../core/ids';
import { state } from '../../core/state';
import { saveStoreLocally } from '../../core/store';
import { recordAudit, upsertEventToCloud } from '../../core/sync';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';

export interface QuickCategory {
  name: string;
  color: string;
}

export const QUICK_CATEGORIES: readonly QuickCategory[] = [
  { name: '실측/견적', color: '#0ea5e9' },
  { name: '디자인/시안', color: '#8b5cf6' },
  { name: '출력/제작', color: '#f59e0b' },
  { name: '시공/설치', color: '#10b981' },
  { name: 'A/S·점검', color: '#ef4444' },
  { name: '수금/완료', color: '#3b82f6' },
];

/** What a job gets whose category nobody chose. */
export const IMPORTANT: QuickCategory = { name: '중요업무', color: '#0ea5e9' };

export function quickEvent(title: string, category: QuickCategory): CalendarEvent {
  const user = state.currentUser;
  const ownerId = user && isValidUuidStr(user.id) ? user.id : null;
  const day = state.selectedDate || today();
  const moment = now();
  return {
    id: uuid(),
    title,
    description: '',
    scope: 'shared',
    category: category.name,
    color: category.color,
    start_date: day,
    end_date: day,
    start_time: '09:00',
    end_time: '10:00',
    all_day: true,
    owner_id: ownerId,
    owner_name: user?.name ?? '관리자',
    attendees: ownerId ? [ownerId] : [],
    recurrence_type: 'none',
    recurrence_interval: 1,
    recurrence_days: [],
    recurrence_until: null,
    excluded_dates: [],
    alert_minutes_before: [30],
    email_alert_enabled: false,
    pc_alert_enabled: true,
    is_done: false,
    is_starred: false,
    show_dday: false,
    is_deleted: false,
    created_at: moment,
    updated_at: moment,
  };
}

/** Adds a job to the selected day from one line of text. False when it was refused. */
export const saveMobileQuickEvent = command(
  'saveMobileQuickEvent',
  async (text: string, category: QuickCategory = IMPORTANT): Promise<boolean> => {
    const title = text.trim();
    if (!title) {
      showToast('일정 제목을 입력해 주세요.', 'warn');
      return false;
    }
    if (state.currentUser?.role === 'viewer') {
      showToast(
        '뷰어(Viewer) 권한은 공용 일정을 등록하거나 수정할 수 없습니다. 개인 일정으로 등록해 주세요.',
        'error',
      );
      return false;
    }
    const event = quickEvent(title, category);
    state.events.unshift(event);
    void saveStoreLocally();
    callSupplied('renderAll');
    const sending = upsertEventToCloud(event);
    void recordAudit('CREATE', 'event', event.id, title, null, event);
    const stored = await sending;
    try {
      if (!stored) await saveStoreLocally(true);
    } catch {
      // The store has said what is wrong. The job stays on the screen and goes with the next save.
      return true;
    }
    showToast(
      stored
        ? `✓ '${title}' 일정이 등록·동기화되었습니다!`
        : `✓ '${title}' 일정이 등록되었습니다 (온라인 복구 시 자동 동기화).`,
      'success',
    );
    return true;
  },
);
