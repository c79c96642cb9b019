/** Asks the host as the page does. */
import type { Page } from 'playwright-core';
import type { ArgumentOf, RequestMethod, ResultOf, SendMethod } from '../main/channels';

type Bridge = Record<string, (argument: unknown) => unknown>;

/**
 * The result type follows the method: a request yields its result, a send undefined. A method the
 * page's bridge lacks also gives undefined instead of throwing.
 */
export const askHost = <Method extends RequestMethod | SendMethod>(
  page: Page,
  method: Method,
  argument?: ArgumentOf<Method>,
) =>
  page.evaluate(
    ([name, value]) => (globalThis as unknown as { calendarApp: Bridge }).calendarApp[name]?.(value),
    [method, argument] as const,
  ) as Promise<Method extends RequestMethod ? ResultOf<Method> : undefined>;
