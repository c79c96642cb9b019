import { command } from '../core/command';

/** The old way, for phones that open the page over plain HTTP: they have no asynchronous clipboard. */
function copyFromField(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position:fixed;top:0;left:-9999px';
  document.body.append(field);
  field.focus();
  field.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
  }
}

/** True when the text reached the clipboard; callers say so, or say that it didn't. */
export const copyTextSafe = command('copyTextSafe', async (value: unknown): Promise<boolean> => {
  const text = String(value || '');
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyFromField(text);
  }
});
