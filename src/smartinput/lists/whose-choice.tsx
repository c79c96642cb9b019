import type { Whose } from '../../books/party/whose';
import { Choices, Icon, SmallButton } from '../../ui';

interface Props {
  id: string;
  whose: Whose;
  /** Empty until the user has answered. */
  chosen: string;
  onChoose: (party: string) => void;
}

/** Asks with one tap whose a name is. Until then the form fills in nothing for it. */
export const WhoseChoice = ({ id, whose: { written, choices }, chosen, onChoose }: Props) => (
  <Choices
    id={id}
    question={
      <>
        <Icon emoji="🏢" /> [{written}], 어느 거래처인가요?
      </>
    }
  >
    {choices.map(({ name, isNew }) => (
      <SmallButton key={name} active={name === chosen} onClick={() => onChoose(name)}>
        {isNew ? `🆕 ${name} (새 거래처)` : `🏢 ${name}`}
      </SmallButton>
    ))}
  </Choices>
);
