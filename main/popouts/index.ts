/** The parts of the calendar's page that can stand on the desktop by themselves. */
import { aiPopoutHandlers } from './ai';
import { chatPopoutHandlers } from './chat';

export const popoutHandlers = { ...aiPopoutHandlers, ...chatPopoutHandlers };

export function closePopouts(): void {
  aiPopoutHandlers.closeAiPopout();
  chatPopoutHandlers.closeChatPopout();
}
