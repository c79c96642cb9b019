import { Badge, type MenuItem, SmallButton } from '../../ui';
import { toggleQsmStudioBody } from './open';
import { useField } from './use-field';

/** Which document a save would change. */
export function Mode() {
  const { mode, text, tone } = useField('badge').value;
  return (
    <Badge id="qsm-studio-mode-badge" data-mode={mode} tone={tone} title={text}>
      {text}
    </Badge>
  );
}

const TOGGLE_ID = 'btn-toggle-qsm-studio';

/** In the bar's menu while the studio is open, and in its place while it is folded away. */
export const foldItem: MenuItem = {
  id: TOGGLE_ID,
  label: '🔼 스튜디오 접기',
  onClick: () => toggleQsmStudioBody(false),
};

export const UnfoldButton = () => (
  <SmallButton id={TOGGLE_ID} onClick={() => toggleQsmStudioBody(true)}>
    🔽 스튜디오 펼치기
  </SmallButton>
);
