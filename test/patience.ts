/** How long a test waits for what has to come. No measure of speed: only a failing test waits it out. */
export const PATIENCE = 60_000;
