/** The title without its leading tag, such as `[시공]`. */
export const stripTitleTag = (title: string) => title.replace(/^\s*\[[^\]]*\]\s*/, '').trim();

/** The title under another tag; tags never stack. */
export const withTitleTag = (tag: string, title: string) => `[${tag}] ${stripTitleTag(title)}`;
