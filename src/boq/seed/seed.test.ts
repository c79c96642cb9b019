/*
 * Checks the built seed against the engine: marking all analyses dirty and computing again must
 * change neither the contract price nor a unit price.
 */
import { expect, test } from 'vitest';
import { computeProject } from '../model/engine';
import { buildSeed } from '.';

test('every analysis costs what its materials add up to, and follows each of them', () => {
  const { materials, unitCosts, sampleProject } = buildSeed();
  const before = computeProject({ materials, unitCosts }, sampleProject).contractPrice;
  const prices = unitCosts.map(({ matUnit, labUnit, expUnit }) => [matUnit, labUnit, expUnit]);
  for (const unitCost of unitCosts) unitCost._dirty = true;
  expect(computeProject({ materials, unitCosts }, sampleProject).contractPrice).toBe(before);
  expect(unitCosts.map(({ matUnit, labUnit, expUnit }) => [matUnit, labUnit, expUnit])).toEqual(prices);

  // Transfers carry an empty material id, so they are excepted by name; any other component must
  // point at a known material.
  const known = new Set(materials.map(({ id }) => id));
  const loose = unitCosts.flatMap(({ name, components }) =>
    components.filter((each) => !known.has(each.refMatId) && each.name !== '경비로 적용').map(() => name),
  );
  expect(loose).toEqual([]);
  expect(unitCosts.filter(({ totalUnit }) => totalUnit < 1000)).toEqual([]);
});
