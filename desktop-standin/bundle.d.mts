/**
 * Types the bundled script's path and the function that writes it.
 */
export const STANDIN: string;
export default function bundleStandin(): Promise<void>;
