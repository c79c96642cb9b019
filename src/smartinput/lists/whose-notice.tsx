import type { PartyChoice, Whose } from '../../books/party/whose';
import { Button, Notice } from '../../ui';

export const labelOfChoice = ({ name, isNew }: PartyChoice) =>
  isNew ? `🆕 ${name} (새 거래처)` : `🏢 ${name}`;

interface Props {
  id: string;
  whose: Whose;
  chosen: string;
  onChoose: (party: string) => void;
}

/** Asks with one tap whose a name is. Until then the form fills in nothing for it. */
export const WhoseNotice = ({ id, whose: { written, choices }, chosen, onChoose }: Props) => (
  <Notice id={id} tone={chosen ? 'info' : 'warn'} role="status">
    <span>[{written}], 어느 거래처인가요?</span>
    {choices.map((choice) => (
      <Button
        key={choice.name}
        size="sm"
        active={choice.name === chosen}
        onClick={() => onChoose(choice.name)}
      >
        {labelOfChoice(choice)}
      </Button>
    ))}
  </Notice>
);
