/*
 * Redraws a component when memo rows of its scopes or the members change. Both exported hooks
 * share one subscription and differ only in their list of scopes.
 */
import { useLayoutEffect } from 'preact/hooks';
import { PUT_AWAY } from '../../calendar/trash/put-away';
import { rowsChanged, workspaceChanged } from '../../core/app-events';
import { findRow } from '../../core/data/rows';
import { useEmitter, useRevision } from '../../ui';
import { deliveryChanged } from './delivery';

type Scope = 'work' | 'personal' | 'dm' | 'chat' | typeof PUT_AWAY;

/**
 * Kept outside the hook so that the array stays the same between renders and the effect doesn't
 * subscribe anew each time.
 */
const POSTITS: readonly Scope[] = ['work', 'personal', 'dm', PUT_AWAY];
const CHAT: readonly Scope[] = ['chat'];

function useScopes(scopes: readonly Scope[]): void {
  const [, redraw] = useRevision();
  useEmitter(workspaceChanged, deliveryChanged);
  useLayoutEffect(
    () =>
      rowsChanged.on(({ table, ids }) => {
        if (table === 'cal_users') redraw();
        if (table !== 'cal_memos') return;
        const isOurs = (id: string) => {
          const memo = findRow('cal_memos', id);
          // A row that can't be found has no scope to check, so it counts as ours.
          return !memo || scopes.includes(memo.scope as Scope);
        };
        if (!ids || ids.some(isOurs)) redraw();
      }),
    [scopes],
  );
}

/** Redraws when post-its, notes or members change, but not with every chat message. */
export const usePostits = () => useScopes(POSTITS);
/** Redraws when chat messages or members change. */
export const useChatMessages = () => useScopes(CHAT);
