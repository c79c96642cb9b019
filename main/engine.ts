/** The handlers for stray errors, and the switches that Electron reads at its start. Import this file first. */
import { app } from 'electron';

process.on('uncaughtException', (error) => {
  console.error('[Main uncaughtException]', error?.stack ?? error);
});
process.on('unhandledRejection', (reason) => {
  console.error('[Main unhandledRejection]', reason);
});

// Windows refuses the sandboxed processes of a program that is started from a network drive.
app.commandLine.appendSwitch('no-sandbox');
app.commandLine.appendSwitch('disable-gpu-sandbox');
app.commandLine.appendSwitch('disable-features', 'RendererCodeIntegrity');
app.commandLine.appendSwitch('autoplay-policy', 'no-user-gesture-required');
// Reminders and the pop-outs depend on the calendar's page, also while it is hidden in the tray.
app.commandLine.appendSwitch('disable-background-timer-throttling');
