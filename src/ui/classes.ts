/** Joins class names, leaving out the absent ones: `cx('row', isActive && 'active')`. */
export const cx = (...names: (string | false | null | undefined | 0)[]) =>
  names.filter(Boolean).join(' ') || undefined;

/** A colour by its meaning; `in` and `out` are money received and money paid. */
export type Tone = 'muted' | 'primary' | 'info' | 'success' | 'warn' | 'danger' | 'in' | 'out';

export const toneClass = (tone: Tone | false | undefined) => tone && `tone-${tone}`;
