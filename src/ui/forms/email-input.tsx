/*
 * Checks the address for a likely typo on each render and keeps no state of its own, so the
 * warning lasts only as long as `value` and `readOnly` call for it.
 */
import { showToast } from '../../core/toast';
import { detectEmailTypo, withoutTypo } from '../../core/values/emails';
import { SmallButton } from '../button';
import { quietEmoji } from '../quiet-emoji';
import { TextInput, type TextInputProps } from './inputs';

/** Every field for an address: below it stands what was probably meant. */
export function EmailInput(props: TextInputProps) {
  const { value, onChange, readOnly } = props;
  // A read-only field offers no correction; a null value is checked as empty text.
  const typo = readOnly ? undefined : detectEmailTypo(value ?? '');
  function fix() {
    onChange?.(withoutTypo(value ?? ''));
    // `typo` belongs to the render that drew the button, so it still holds the correction after
    // `onChange`.
    showToast(`✅ 이메일 오타를 ${typo?.fixed}로 수정했습니다!`, 'success');
  }
  return (
    <>
      <TextInput inputMode="email" {...props} />
      {typo && (
        <div class="email-typo" role="status">
          <span>
            {quietEmoji('🚨 오타 의심:')} {typo.bad} → <b>{typo.fixed}</b>
          </span>
          <SmallButton onClick={fix}>🔧 자동 수정</SmallButton>
        </div>
      )}
    </>
  );
}
