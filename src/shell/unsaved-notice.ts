import { useLayoutEffect } from 'preact/hooks';
import { showToast } from '../core/toast';
import type { Draft } from '../ui';

/** A settings card keeps what was typed. Whoever leaves the tab hears that it isn't saved: each card saves itself alone. */
export function useUnsavedNotice<T>(typed: Draft<T>, card: string): void {
  useLayoutEffect(
    () => () => {
      if (typed.isDirty())
        showToast(
          `${card}에 입력한 내용이 아직 저장되지 않았습니다. [환경·메일 설정]에서 저장해 주세요.`,
          'warn',
        );
    },
    [],
  );
}
