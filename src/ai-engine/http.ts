/** `fetch` with a time-out that covers the body too: a model can send its headers and then hang. */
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

export const postJson = (
  address: string,
  headers: Record<string, string>,
  body: unknown,
  timeoutMs: number,
): Promise<Response> =>
  fetchWithTimeout(
    address,
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(body),
    },
    timeoutMs,
  );

export interface ApiError {
  code: string;
  type: string;
  message: string;
}

/** What a provider says about a refused request, without the key; empty texts when it says nothing readable. */
export async function apiErrorOf(answer: Response, key: string): Promise<ApiError> {
  const text = (value: unknown) => String(value ?? '').replaceAll(key, '••••');
  const body = await answer.json().catch(() => undefined);
  const error = Object(Object(body).error);
  return { code: text(error.code), type: text(error.type), message: text(error.message) };
}
