/** The device's own share dialog. A page that came over plain HTTP has none. */

export const isPhoneLike = () =>
  /Android|iPhone|iPad|iPod|Mobile/i.test(navigator.userAgent) || innerWidth <= 900;

export function canShareFile(file: File): boolean {
  if (!navigator.share) return false;
  try {
    return navigator.canShare?.({ files: [file] }) ?? true;
  } catch {
    // Some browsers throw in `canShare` although they can share.
    return true;
  }
}

/**
 * Browsers refuse to share when the conversion took so long that the tap no longer counts as a user
 * gesture.
 */
export async function shareFile(file: File, title: string, text?: string) {
  try {
    await navigator.share({ title, ...(text && { text }), files: [file] });
    return 'shared';
  } catch (error) {
    if ((error as Error | undefined)?.name === 'AbortError') return 'cancelled';
    console.warn('Sharing failed:', error);
    return 'failed';
  }
}
