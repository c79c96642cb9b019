/** What the running features have added to the frame. */
import type { Feature, HeaderChip, RegionName } from './feature';

let features: readonly Feature[] = [];

export function registerFeatures(list: readonly Feature[]) {
  features = list;
}

export const contributed = <T,>(pick: (feature: Feature) => T | readonly T[] | undefined) =>
  features.flatMap((feature) => pick(feature) ?? []) as T[];

export const inOrder = <T extends { order: number }>(parts: readonly T[]) =>
  [...parts].sort((a, b) => a.order - b.order);

export const Chips = ({ chips }: { chips: readonly HeaderChip[] }) => (
  <>
    {inOrder(chips).map(({ Chip }, i) => (
      <Chip key={i} />
    ))}
  </>
);

const partsOf = (name: RegionName) => contributed(({ regions }) => regions?.[name]);

export const isRegionFilled = (name: RegionName) => partsOf(name).length > 0;

export const Region = ({ name }: { name: RegionName }) => (
  <>
    {partsOf(name).map((Part, i) => (
      <Part key={i} />
    ))}
  </>
);
