/** One line below the quote studio's rows, from which a model drafts the whole quote. */
import './quote-bar.css';
import { useEffect, useState } from 'preact/hooks';
import { Button, Icon, TextInput, useObservable } from '../../ui';
import { aiBar, undoInlineAiQuoteDraft } from '../quotes/studio';
import { Rich } from '../screen/rich-text';
import { quoteOrder, runInlineAiQuoteDraft } from './run';

/**
 * Draws the order line, its buttons and the status. What it shows lives in `aiBar` and
 * `quoteOrder`, outside the component; just the running flag is its own.
 */
export function QuoteBar() {
  const { bringBack, status } = useObservable(aiBar);
  // The value is not used here; the subscription redraws the input when its text changes.
  useObservable(quoteOrder);
  const [isRunning, setRunning] = useState(false);
  // Takes no argument, so an event passed by a handler cannot end up as `order`. The flag is
  // cleared on failure too, or the button would stay disabled.
  const run = () => {
    setRunning(true);
    return runInlineAiQuoteDraft().finally(() => setRunning(false));
  };
  // The rows above it are to be checked.
  useEffect(() => {
    if (!bringBack) return undefined;
    const rows = document.querySelector('.studio-items');
    // The delay gives the new rows time to be drawn. An undo or unmount within it cancels the
    // scroll.
    const timer = setTimeout(() => rows?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }), 100);
    return () => clearTimeout(timer);
  }, [bringBack]);
  return (
    <section class="qsm-ai-bar">
      <div class="qsm-ai-line">
        <label
          for="qsm-ai-draft-input"
          title="기존 견적·거래이력·학습단가·영구기억을 바탕으로 품목과 단가를 대신 써드립니다"
        >
          <Icon emoji="✨" /> AI 견적서 자동작성
        </label>
        <TextInput
          id="qsm-ai-draft-input"
          placeholder="예: OO카페 전면 LED 채널간판 4m + 돌출간판 + 스카이차 시공 견적서 써줘"
          {...quoteOrder.bind('text')}
          onEnter={run}
        />
        <Button id="btn-qsm-ai-draft-run" disabled={isRunning} onClick={run}>
          {isRunning ? '⏳ 작성중...' : '✍️ AI 자동작성'}
        </Button>
        {bringBack && (
          <Button id="btn-qsm-ai-draft-undo" variant="ghost" onClick={() => undoInlineAiQuoteDraft()}>
            ↩️ 되돌리기
          </Button>
        )}
      </div>
      {status && (
        <p id="qsm-ai-draft-status" role="status">
          <Rich text={status} />
        </p>
      )}
    </section>
  );
}
