/** Each run of the characters that Windows refuses in a file name becomes one underscore. */
export const safeFileName = (name: string) => name.replace(/[\\/:*?"<>|]+/g, '_');
