/** Only what went wrong and where: a database error also carries the values of the request. */
export const log = (what: string, error: unknown) =>
  console.error(`${what}: ${error instanceof Error ? error.stack : error}`);
