import tls from 'node:tls';

/** Newer runtimes can read the certificate store of the PC. */
const runtime = tls as { getCACertificates?: (source: 'default' | 'system') => string[] };

let roots: tls.SecureContext | undefined;

/**
 * Who may vouch for a server: the runtime's own list and whom this PC trusts besides, since virus scanners
 * and company networks put their own certificate in between. Reading them takes a moment, so it's done once.
 */
export function trustedRoots(): tls.SecureContext {
  const read = runtime.getCACertificates;
  roots ??= tls.createSecureContext(read && { ca: [...read('default'), ...read('system')] });
  return roots;
}
