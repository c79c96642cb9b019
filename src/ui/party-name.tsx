import { residentOf } from '../korean/names/residents';

/**
 * A party's name for a narrow place. Cut at its end, "래미안 101동 1203호 김민정" would read like her neighbours' names, so
 * the house gives way instead.
 */
export function PartyName({ name }: { name: string }) {
  const resident = residentOf(name);
  if (!resident) return <>{name}</>;
  return (
    <span class="resident">
      <span class="truncate">{resident.home}</span>
      <span> {resident.person}</span>
    </span>
  );
}
