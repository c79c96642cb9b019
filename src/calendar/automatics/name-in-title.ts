/** Whose the name in a title is, as long as the books can't tell: what the user has answered where he types it. */
import { keepSpelling, type Whose } from '../../books/party/whose';
import { openClientIn } from '../../books/titles/smart-title';

export function nameAnswers() {
  /** By the name as it is written: another one in its place is another question. */
  const answers = new Map<string, string>();
  const openIn = (title: string) => (answers.size ? openClientIn(title) : undefined);
  return {
    answer: ({ written }: Whose, party: string) => void answers.set(written, party),
    answerTo: ({ written }: Whose): string => answers.get(written) ?? '',
    clientOf: (title: string): string => answers.get(openIn(title)?.written ?? '') ?? '',
    /** Once the job is saved, the answer holds for the next ones too. */
    async keep(title: string, client: string): Promise<void> {
      const open = openIn(title);
      if (open && answers.get(open.written) === client) await keepSpelling(open, client);
    },
    clear: () => answers.clear(),
  };
}
