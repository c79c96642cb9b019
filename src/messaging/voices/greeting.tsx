/** The voice that greets the user when the assistant opens. */
import { drawer } from '../../ai-secretary/screen/panel';
import { SmallButton } from '../../ui';
import { playAiSecretaryGreetingVoice, stopActiveAiGreetingVoice, toggleAiGreetingVoice } from './play';
import { useVoice } from './voice-list';

/**
 * Clicking passes true, so switching the greeting on also plays it at once as a sample. The label
 * needs no state of its own: useVoice redraws the button after the switch.
 */
export function GreetingButton() {
  const { isGreetingOn, isBoss } = useVoice();
  return (
    <SmallButton
      id="ais-greet-btn"
      variant="ghost"
      class={isGreetingOn ? undefined : 'voice-off'}
      title={
        isGreetingOn
          ? `AI 비서 인사 음성 켜짐 (${isBoss ? '대표님용' : '직원용'} · 클릭 시 끄기)`
          : 'AI 비서 인사 음성 꺼짐 (클릭 시 켜기)'
      }
      onClick={() => toggleAiGreetingVoice(true)}
    >
      {isGreetingOn ? '🔊 인사' : '🔇 인사끔'}
    </SmallButton>
  );
}

/**
 * Each call adds a further listener with its own isShown, so call it once.
 */
export function greetWithAssistant(): void {
  let isShown = false;
  drawer.on(({ view }) => {
    // Acts on a change between closed and open alone. Going from one open view to another leaves
    // isShown true and plays nothing again.
    if (isShown === (view !== 'closed')) return;
    isShown = !isShown;
    if (isShown) playAiSecretaryGreetingVoice();
    else stopActiveAiGreetingVoice();
  });
}
