/** The firm's own kinds of job: title tags, categories and counting pills. Its devices share them (`core/data/shared-lists.ts`). */
import type { WorkItem } from '../../main/config-types';
import { command } from '../core/command';
import {
  firmConfig,
  firmListsRestored,
  readFirmList,
  saveFirmConfig,
  writeFirmList,
} from '../core/device/firm-lists';
import { emitter } from '../core/emitter';
import { refuse } from '../core/refuse';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { DEFAULT_WORK_ITEMS, KINDS_IN_LINE } from './work-kinds';

export type { WorkItem };

const KEY = 'zodaz_work_items';
export const DEFAULT_ICON = '📌';

export const workItemsChanged = emitter();
firmListsRestored.on(() => workItemsChanged.emit());

const isWorkItemList = (list: unknown): list is WorkItem[] =>
  Array.isArray(list) && list.length > 0 && list.every((item) => typeof item?.name === 'string');

export const getWorkItems = command('getWorkItems', (): WorkItem[] => {
  const list = [readFirmList(KEY), firmConfig()?.workItems].find(isWorkItemList) ?? DEFAULT_WORK_ITEMS;
  return list.map((item) => ({ ...item, icon: item.icon || DEFAULT_ICON }));
});

interface KindInLine extends Pick<WorkItem, 'name' | 'color'> {
  /** Whether such a job is called so in the line. */
  words: Pick<RegExp, 'test'>;
}

/**
 * What the phone's line offers. A firm of another trade has its own kinds: 방문실측/견적 is told by the words of the built-in
 * 실측/견적, and 설계/자재선정 by its own.
 */
export function kindsInLine(): readonly KindInLine[] {
  const items = getWorkItems();
  if (KINDS_IN_LINE.every((kind) => items.some(({ name }) => name === kind.name))) return KINDS_IN_LINE;
  return items.map(({ name, color }) => {
    const own = { test: (line: string) => partsOf(name).some((part) => line.includes(part)) };
    return { name, color, words: KINDS_IN_LINE.find(({ words }) => words.test(name))?.words ?? own };
  });
}

const partsOf = (name: string) => name.split(/[/·\s]+/).filter((part) => part.length >= 2);

/**
 * The one kind that a job is of: its category, also where the title still has the tag of a former one. The form proposes the
 * first kind for each job, so the words of the title count before that one.
 */
export function kindOfWork({ title = '', category = '' }: CalendarEvent, items: readonly WorkItem[]) {
  const isNamedIn = (text: string) => (item: WorkItem) =>
    partsOf(item.name).some((part) => text.includes(part));
  const kind =
    items.slice(1).find(({ name }) => category === name) ??
    items.find(({ name }) => title.includes(`[${name}]`)) ??
    items.find(isNamedIn(title)) ??
    items.find(isNamedIn(category));
  return kind?.name;
}

/** False, with an error toast, when the device refused to keep the list. */
export const saveWorkItems = command('saveWorkItems', async (items: readonly WorkItem[]) => {
  if (!writeFirmList(KEY, items))
    return refuse(
      '저장 공간이 부족해 업무항목을 저장하지 못했습니다. 기기의 저장 공간을 확인해 주세요.',
      'error',
    );
  workItemsChanged.emit();
  await saveFirmConfig({ workItems: [...items] });
  return true;
});

export async function addWorkItem({ icon, name, color }: Omit<WorkItem, 'id'>): Promise<boolean> {
  const item = { id: `wi_${Date.now()}`, icon: icon.trim() || DEFAULT_ICON, name: name.trim(), color };
  if (!item.name) return refuse('새 업무항목 이름을 입력해 주세요.');
  if (!(await saveWorkItems([...getWorkItems(), item]))) return false;
  showToast(`✅ '${item.icon} ${item.name}' 업무항목이 추가되었습니다!`, 'success');
  return true;
}

export const updateWorkItemField = command(
  'updateWorkItemField',
  async (id: string, field: 'icon' | 'name' | 'color', value: string) => {
    const items = getWorkItems();
    const item = items.find((candidate) => candidate.id === id);
    if (!item) return;
    item[field] = value.trim() || item[field];
    if (await saveWorkItems(items)) showToast('🏷️ 업무항목이 수정되었습니다.');
  },
);

export const moveWorkItem = command('moveWorkItem', async (index: number, direction: -1 | 1) => {
  const items = getWorkItems();
  const [item, neighbour] = [items[index], items[index + direction]];
  if (!item || !neighbour) return;
  await saveWorkItems(items.with(index, neighbour).with(index + direction, item));
});

export const deleteWorkItem = command('deleteWorkItem', async (id: string) => {
  const items = getWorkItems();
  if (items.length <= 1) return showToast('최소 1개의 업무항목은 유지해야 합니다.', 'warn');
  if (await saveWorkItems(items.filter((item) => item.id !== id))) showToast('🗑️ 업무항목이 삭제되었습니다.');
});
