/** Servers on this machine that the program trusts like any other, in this test alone. */
import dns from 'node:dns';
import tls from 'node:tls';
import { generate } from 'selfsigned';

/** Makes the PC trust a new certificate for the names, and leads these names to this machine. */
export async function trustedServer(...names: string[]) {
  const { private: key, cert } = await generate([{ name: 'commonName', value: names[0] }], {
    algorithm: 'sha256',
    extensions: [
      { name: 'basicConstraints', cA: true },
      { name: 'subjectAltName', altNames: names.map((value) => ({ type: 2, value })) },
    ],
  });
  Object.assign(tls, {
    getCACertificates: (source: string) => (source === 'system' ? [cert] : tls.rootCertificates),
  });
  const lookup = dns.lookup;
  Object.assign(dns, {
    lookup: (name: string, ...rest: unknown[]) =>
      Reflect.apply(lookup, dns, [names.includes(name) ? '127.0.0.1' : name, ...rest]),
  });
  return { key, cert };
}
