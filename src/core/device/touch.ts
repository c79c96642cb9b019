/** Whether a finger is the pointer. Such a device has its keyboard on the screen, and no shortcuts. */
export const isTouchScreen = () => globalThis.matchMedia?.('(pointer: coarse)').matches ?? false;

/** A text without what it says about shortcuts, where there are none. Every button asks, and few name any. */
export const withoutShortcuts = (text: string) =>
  text.includes('Ctrl') && isTouchScreen()
    ? text
        .replace(/ ?\([^()]*Ctrl ?\+[^()]*\)| Ctrl\+V로/g, '')
        .replace(/Ctrl ?\+ ?V → 엔터로/g, '붙여넣어')
        .replace(/Ctrl ?\+ ?V(?:를|만)? ?(?:하세요|해주세요|누르세요|눌러 ?주세요)/g, '붙여넣으세요')
    : text;
