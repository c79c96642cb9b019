/** Does what a button of a message says. */
import { copyWithFeedback } from '../ui/clipboard';
import { changeMessage, findMessage } from './conversation';
import type { ButtonAction, ButtonActions, Message, MessageButton } from './types';

type Handlers = {
  [Name in keyof ButtonActions]?: (args: ButtonActions[Name], message: Message) => unknown;
};

const handlers: Handlers = {
  copyText: ({ text, toast }) => copyWithFeedback(text, { toast }),
};

const run = ({ action, args }: ButtonAction, message: Message) =>
  (handlers[action] as ((args: unknown, message: Message) => unknown) | undefined)?.(args, message);

/** Also for a row that can be pressed. A press while an earlier one works is ignored, so nothing is booked twice. */
export async function pressButton(messageId: string, pressed: MessageButton | ButtonAction): Promise<void> {
  const message = findMessage(messageId);
  if (!message || message.busy || message.isRestored) return;
  if ('label' in pressed) changeMessage(messageId, () => ({ busy: pressed }));
  try {
    await run(pressed, message);
  } finally {
    changeMessage(messageId, () => ({ busy: undefined }));
  }
}
