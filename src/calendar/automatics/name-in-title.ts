/** Whose the name in a title is, as long as the books can't tell: what the user has answered where he types it. */
import { onPartyRenamed } from '../../books/party/rename';
import { keepSpelling, type Whose } from '../../books/party/whose';
import { openClientIn } from '../../books/titles/smart-title';
import { observable } from '../../core/observable';
import { holds } from '../../core/user/desk';

export function nameAnswers() {
  /** By the name as it is written: another one in its place is another question. */
  const answers = observable<ReadonlyMap<string, string>>(new Map());
  holds([answers.keep]);
  onPartyRenamed((former, name) =>
    answers.set(
      new Map(Array.from(answers.get(), ([written, party]) => [written, party === former ? name : party])),
    ),
  );
  const openIn = (title: string) => (answers.get().size ? openClientIn(title) : undefined);
  const answerTo = (open: Whose | undefined) => (open && answers.get().get(open.written)) ?? '';
  return {
    answer: ({ written }: Whose, party: string) => answers.set(new Map(answers.get()).set(written, party)),
    answerTo,
    clientOf: (title: string): string => answerTo(openIn(title)),
    /** With the job's saving, the answer holds for the next ones too. */
    async keep(title: string, client: string): Promise<void> {
      const open = openIn(title);
      if (open && answerTo(open) === client) await keepSpelling(open, client);
    },
    clear: () => answers.set(new Map()),
  };
}
