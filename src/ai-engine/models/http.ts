import { fetchWithTimeout } from '../../core/fetch';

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

/** A second model that lets the user wait in vain shows that it is the service or the line, and not the model. */
export function newPatience() {
  let lateModels = 0;
  return {
    spend(error: unknown): undefined {
      if ((error as Error)?.name === 'AbortError') lateModels++;
    },
    isSpent: () => lateModels >= 2,
  };
}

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
