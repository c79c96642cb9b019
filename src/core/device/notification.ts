/** A notification of the browser, where the user has allowed them. */
export function notifyInBrowser(title: string, body: string, onClick?: () => void): void {
  try {
    if (Notification.permission !== 'granted') return;
    const notification = new Notification(title, { body });
    if (onClick) notification.addEventListener('click', onClick);
  } catch {
    // Phones have no notifications outside a service worker.
  }
}
