/** The pop-out without the desktop program: a browser's window that shows a copy of the drawer. */
import type { TargetedEvent } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { AiPopoutAction, AiPopoutPayload } from '../../../main/channels';
import { Button, Mirror, SmallButton, TextArea, useObservable } from '../../ui';
import { typedOrder } from './composer';

/**
 * Shows the drawer's chips and messages from finished markup and hands back what the user does
 * through two callbacks. Typed text and chip commands go to `run`, while other clicks and changed
 * fields go to `act`, identified by the `data-ais-mirror-id` found in the markup. The text being
 * typed isn't kept here but in `typedOrder`, which the composer uses as well.
 */
interface PopoutProps extends AiPopoutPayload {
  run: (text: string) => unknown;
  act: (action: AiPopoutAction) => void;
}

const closestTo = (event: Event, selector: string) =>
  (event.target as Element).closest<HTMLElement>(selector);

export function BrowserPopout({
  run,
  act,
  headerAvatarSrc,
  engineBadge,
  chipsHtml,
  messagesHtml,
}: PopoutProps) {
  const list = useRef<HTMLDivElement>(null);
  const text = useObservable(typedOrder);
  // The style sheet of a new window comes later than its content.
  useLayoutEffect(() => {
    // Watches the content rather than the scrolling box, as the box can keep its size while
    // messages grow inside it. The markup must therefore give an element at the first draw.
    const { firstElementChild } = list.current!;
    const observer = new ResizeObserver(() => list.current?.scrollTo({ top: list.current.scrollHeight }));
    observer.observe(firstElementChild!);
    return () => observer.disconnect();
  }, []);

  // Read from the page at the moment of the call, since the copied fields have no state here. Of
  // two fields with the same id, the later one wins.
  const values = () =>
    Object.fromEntries(
      [...list.current!.querySelectorAll<HTMLInputElement>(':is(input, select)[data-ais-mirror-id]')].map(
        (field) => [field.dataset['aisMirrorId']!, field.value],
      ),
    );
  function send() {
    if (!text.trim()) return;
    // Emptying the observable leaves `text` as it was for this render, so `run` still gets the
    // whole order.
    typedOrder.set('');
    run(text);
  }
  function click(event: TargetedEvent<HTMLDivElement, MouseEvent>) {
    // A click may land on something inside a button, so the search climbs to the button itself.
    // Clicks elsewhere find no id and do nothing.
    const actId = closestTo(event, 'button[data-ais-mirror-id]')?.dataset['aisMirrorId'];
    if (actId) act({ actId, selectVals: values() });
  }
  return (
    <div class="ais-popout">
      <header>
        <img id="wp-av" class="ais-hdr-avatar" src={headerAvatarSrc} alt="AI 비서" />
        <div class="ais-hdr-name">
          <h2>누브라 AI 명령 비서 (독립창)</h2>
          <span id="wp-bd" class="ais-engine-badge">
            {engineBadge}
          </span>
        </div>
        <SmallButton id="wp-dock" onClick={() => act({ special: 'dock' })}>
          ↩️ 달력으로
        </SmallButton>
      </header>
      <Mirror
        class="ais-chips"
        html={chipsHtml}
        onClick={(event) => {
          // A chip that carries a command runs as text, the same way as a typed order. One
          // without, such as the quote chip with `m_quote`, is passed on by its id. A click
          // between chips yields neither.
          const { cmd, aisMirrorId } = closestTo(event, '.ais-chip')?.dataset ?? {};
          if (cmd) run(cmd);
          else if (aisMirrorId) act({ actId: aisMirrorId });
        }}
      />
      <div id="wp-msgs" ref={list} class="ais-popout-list" onClick={click}>
        <Mirror
          class="ais-messages"
          html={messagesHtml}
          onChange={() => act({ selectOnly: true, selectVals: values() })}
        />
      </div>
      <div class="ais-composer">
        <TextArea
          id="wp-inp"
          class="one-line"
          rows={1}
          aria-label="명령"
          placeholder="명령이나 질문을 입력하세요"
          value={text}
          onChange={typedOrder.set}
          onEnter={send}
        />
        <Button id="wp-go" variant="primary" onClick={send}>
          실행
        </Button>
      </div>
    </div>
  );
}
