/**
 * How long a test waits for what has to come. No measure of speed: only a failing test waits it out.
 * `PATIENCE=5000 npm test -- WORD` shows a failure sooner while you write a test.
 */
export const PATIENCE = Number(process.env['PATIENCE']) || 60_000;
