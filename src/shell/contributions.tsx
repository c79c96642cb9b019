/** What the running features have added to the frame. */
import type { ComponentType } from 'preact';
import { ErrorBoundary } from '../ui';
import type { Feature, HeaderChip, RegionName, Regions } from './feature';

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

const partsOf = <Name extends RegionName>(name: Name) =>
  contributed<ComponentType<Regions[Name]>>(({ regions }) => regions?.[name]);

export const isRegionFilled = (name: RegionName) => partsOf(name).length > 0;

/** Draws what the features have listed for this place. The other props go to their components. */
export const Region = <Name extends RegionName>({ name, ...props }: { name: Name } & Regions[Name]) => (
  <>
    {partsOf(name).map((Part, i) => (
      <ErrorBoundary key={i}>
        <Part {...(props as unknown as Regions[Name])} />
      </ErrorBoundary>
    ))}
  </>
);
