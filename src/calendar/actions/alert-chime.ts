/*
 * Rings the bell only while `windowState.sound` is on, and makes the command known to the
 * `NamedCommands` type.
 */
import { command } from '../../core/command';
import { windowState } from '../../shell/frame/window-controls';
import { playSoftSecretaryBell } from './bell';

export const playAlertChime = command('playAlertChime', () => {
  if (windowState.sound) playSoftSecretaryBell();
});

declare module '../../core/command' {
  interface NamedCommands {
    playAlertChime: typeof playAlertChime;
  }
}
