/** The learn bar at the top of the quote centre, which its button opens. */

import { focusComposer, proposedOrder, typedOrder } from '../../ai-secretary/screen/composer';
import { showDrawer } from '../../ai-secretary/screen/window';
import { observable } from '../../core/observable';

export const learnBar = observable({ isOpen: false, isHighlighted: false });

let ending: ReturnType<typeof setTimeout> | undefined;

/** What the quote centre's button does. */
export function focusHighlight(): void {
  learnBar.set({ isOpen: true, isHighlighted: true });
  clearTimeout(ending);
  ending = setTimeout(() => learnBar.patch({ isHighlighted: false }), 2000);
  setTimeout(() =>
    document.getElementById('qsm-learn-bar')?.scrollIntoView({ behavior: 'smooth', block: 'start' }),
  );
}

export function askAiQuote(): void {
  showDrawer();
  if (!typedOrder.get())
    proposedOrder.set('예: LED 채널간판 3m 견적 얼마가 적당해? / 우리 회사 과거 단가 알려줘');
  setTimeout(focusComposer, 160);
}
