import { playSoftSecretaryBell } from '../../core/bell';
import { command } from '../../core/command';
import { windowState } from '../../shell/window-controls';

export const playAlertChime = command('playAlertChime', () => {
  if (windowState.sound) playSoftSecretaryBell();
});
