/** Names that several parties have: 김민정 in two houses, a house for who live there, a chain for its branches. */
import { doorsIn, residentsBehind } from './parties';
import { residentOf } from './residents';

const IS_DOOR = /^(?:(?:\d+동 ?)?\d+호|\d+동)$/;
const DOOR_OR_BRANCH = /^(?:\d+(?:동|호)|\S+점$)/;

type Resident = ReturnType<typeof residentOf>;
/** 헬리오시티 803호 김철수 may be 헬리오 803호 김철수. */
const mayBeOne = (a: Resident, b: Resident) =>
  a?.person === b?.person && doorsIn(a?.home ?? '').join() === doorsIn(b?.home ?? '').join();

/** The known parties of which `said` is all that somebody may say. */
export function whoShare(said: string, names: readonly string[]): readonly string[] {
  if (!said) return [];
  if (IS_DOOR.test(said)) return residentsBehind(said, names);
  const resident = residentOf(said);
  if (resident) return names.filter((name) => mayBeOne(resident, residentOf(name)));
  const people = names.filter((name) => residentOf(name)?.person === said);
  if (people[0]) return people;
  return names.filter(
    (name) => name.startsWith(`${said} `) && DOOR_OR_BRANCH.test(name.slice(said.length + 1)),
  );
}
