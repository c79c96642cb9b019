/** Whether a finger is the pointer. Such a device has its keyboard on the screen, and no shortcuts. */
export const isTouchScreen = () => globalThis.matchMedia?.('(pointer: coarse)').matches ?? false;

/** A text without what it says about shortcuts, where there are none. Every button asks, and few name any. */
export const withoutShortcuts = (text: string) =>
  text.includes('Ctrl') && isTouchScreen()
    ? text.replace(/ ?\([^()]*Ctrl ?\+[^()]*\)| Ctrl\+V로/g, '')
    : text;
