import { fetchWithTimeout } from '../core/fetch';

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
