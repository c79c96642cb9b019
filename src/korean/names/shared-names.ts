/** Names that several parties have: 김민정 in two houses, a house for who live there, a chain for its branches. */
import { residentsBehind } from './parties';
import { residentOf } from './residents';

const IS_DOOR = /^(?:(?:\d+동 ?)?\d+호|\d+동)$/;
const DOOR_OR_BRANCH = /^(?:\d+(?:동|호)|\S+점$)/;

/** The known parties of which `said` is all that somebody may say. */
export function whoShare(said: string, names: readonly string[]): readonly string[] {
  if (!said) return [];
  if (IS_DOOR.test(said)) return residentsBehind(said, names);
  const people = names.filter((name) => residentOf(name)?.person === said);
  if (people[0]) return people;
  return names.filter(
    (name) => name.startsWith(`${said} `) && DOOR_OR_BRANCH.test(name.slice(said.length + 1)),
  );
}
