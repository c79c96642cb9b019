import { mayWriteInScope } from '../../books/visibility';
import { command } from '../../core/command';
import { newEvent } from '../../core/new-event';
import { addRow } from '../../core/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';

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

export const quickEvent = (title: string, { name, color }: QuickCategory): CalendarEvent =>
  newEvent({ title, category: name, color, start_date: state.selectedDate || today() });

/** Adds a job to the selected day from one line of text. False when it was refused. */
export const saveMobileQuickEvent = command(
  'saveMobileQuickEvent',
  async (text: string, category: QuickCategory = IMPORTANT): Promise<boolean> => {
    const title = text.trim();
    if (!title) {
      showToast('일정 제목을 입력해 주세요.', 'warn');
      return false;
    }
    if (!mayWriteInScope('shared')) return false;
    const outcome = await addRow('cal_events', quickEvent(title, category), { audit: title });
    // The store has said what is wrong. The job stays on the screen and goes with the next save.
    if (outcome === 'failed') return true;
    showToast(
      outcome === 'synced'
        ? `✓ '${title}' 일정이 등록·동기화되었습니다!`
        : `✓ '${title}' 일정이 등록되었습니다 (온라인 복구 시 자동 동기화).`,
      'success',
    );
    return true;
  },
);
