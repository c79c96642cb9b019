/** A key that an input method is using to build a syllable. Safari reports the last one only by its code. */
export const isComposing = (event: KeyboardEvent) => event.isComposing || event.keyCode === 229;

/** Enter as a command, not as the end of a syllable. */
export const isEnter = (event: KeyboardEvent) => event.key === 'Enter' && !isComposing(event);
