/** A question about one of several departments or branches, of whom only the common beginning was said. */

const MOST = 8;

/** Asks who is meant by a common beginning of several names. */
export function whichOf(said: string, parties: readonly string[]): string | undefined {
  const names = parties.filter((name) => name.startsWith(said));
  if (names.length < 2) return undefined;
  const list = names.slice(0, MOST).map((name) => `• ${name}`);
  const more = names.length > MOST ? [`… 외 ${names.length - MOST}곳`] : [];
  const question = `🏢 [${said}] 거래처가 ${names.length}곳입니다. 어느 곳인지 이름을 끝까지 말씀해 주세요.`;
  return [question, ...list, ...more].join('\n');
}
