/** Chromium's switches for tests. */
import os from 'node:os';

const ownAddresses = Object.values(os.networkInterfaces()).flatMap((list = []) =>
  list.flatMap(({ family, address }) => (family === 'IPv4' ? [address] : [])),
);
/** Nothing but this machine can be reached: the forecast, for one, has a real address. */
export const LOCAL_ONLY = `--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE ${['localhost', ...ownAddresses].join(', EXCLUDE ')}`;
/** What is measured or photographed runs as at the user's. */
export const isTestRun = process.env['VITEST'] !== undefined;
/**
 * For pages that live for seconds: fewer processes and threads, memory cleaned up in one go, and no slow compiler. The
 * quick one takes only what runs thousands of times, such as the hash of a PIN, which else takes half a second. The
 * driver has a stack trace taken of each request, for which the browser would else parse the whole script once more.
 */
export const LESS_OVERHEAD = isTestRun
  ? [
      '--enable-features=NetworkServiceInProcess2',
      '--num-raster-threads=1',
      `--js-flags=${[
        ...['--max-lazy', '--no-opt', '--invocation-count-for-maglev=2000', '--single-threaded'],
        ...['--no-incremental-marking', '--no-enable-lazy-source-positions'],
      ]}`,
    ]
  : [];
/** Features to turn off: they compile a script while it arrives, although the page before has left it compiled. */
export const READING_AHEAD = isTestRun ? 'ScriptStreaming,BackgroundResourceFetch' : '';
