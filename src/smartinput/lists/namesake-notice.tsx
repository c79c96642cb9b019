import { namesakeOf } from '../../books/party/namesakes';
import { type Draft, Notice, SmallButton, useObservable } from '../../ui';

interface Fields {
  client: string;
  phone: string;
  bizNumber: string;
}

interface Props<T extends Fields> {
  draft: Draft<T>;
  /** Fills in what is known of the party that was chosen. */
  follow: (party: string) => void;
}

/** Says that the typed party may be another one than the known party of that name, and offers a name for it. */
export function NamesakeNotice<T extends Fields>({ draft, follow }: Props<T>) {
  const { client, phone, bizNumber } = useObservable(draft);
  // A stored job may have the number of its site.
  const fields = { phone, bizNumber } as Partial<T>;
  const isTyped = ([field]: [string, unknown]) => draft.originOf(field as keyof T) === 'user';
  const typed = Object.fromEntries(Object.entries(fields).filter(isTyped)) as Partial<T>;
  const namesake = namesakeOf(client, typed);
  if (!namesake) return null;
  const { name, known, distinctName } = namesake;
  function distinguish() {
    draft.set({ client: distinctName } as Partial<T>);
    follow(distinctName);
    // It was typed for this party, and belongs on its card.
    draft.set(typed);
  }
  return (
    <Notice tone="warn" role="status">
      '{name}'은(는) 이미 있는 거래처입니다 ({known}). 다른 분이면 이름을 구분해 주세요.{' '}
      <SmallButton onClick={distinguish}>이름 구분: {distinctName}</SmallButton>
    </Notice>
  );
}
