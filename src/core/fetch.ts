/** `fetch` with a time-out that covers the body too: a server can send its headers and then hang. */
export async function fetchWithTimeout(
  address: string,
  init: RequestInit = {},
  timeoutMs = 15_000,
): Promise<Response> {
  const stop = new AbortController();
  const timer = setTimeout(() => stop.abort(), timeoutMs);
  try {
    const answer = await fetch(address, { ...init, signal: stop.signal });
    const body = await answer.arrayBuffer();
    return new Response(body.byteLength ? body : null, answer);
  } finally {
    clearTimeout(timer);
  }
}
