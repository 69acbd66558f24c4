/*
 * Checks the wording of links between networks, and the step and name helpers behind it, against
 * one small model. Its “shop” network is dynamic with months as steps and holds one node; its
 * “year” network has twelve nodes and no steps. The links run from “sales” to a node of “year”, so
 * the tests vary the target, the step and the type alone.
 */
import { expect, test } from 'vitest';
import type { Case, Model, NetworkLink } from '../../../common/document/documentTypes';
import { commonNameStem, namesSummary, stepRangeText } from '../../model/links/stepLinkBundles';
import { timeWithUnit } from '../../model/links/stepLinks';
import { crossLinksOfNode, incomingLinkText, linkRoutingNote, linkStepText } from './linkWords';

/**
 * Spreading `false` adds nothing, so a link without a step has no `step` key at all instead of one
 * set to undefined.
 */
const link = (targetNode: string, step?: number): NetworkLink => ({
  sourceNetwork: 'shop',
  sourceNode: 'sales',
  targetNetwork: 'year',
  targetNode,
  type: 'MarginalForward',
  ...(step !== undefined && { step }),
});

function model(links: NetworkLink[]): Model {
  const node = (id: string, name: string) => ({ id, name, configuration: { type: 'Boolean' } }) as const;
  const units = Array.from({ length: 12 }, (_, i) => node(`u${i + 1}`, `Units ${i + 1}`));
  return {
    networks: [
      {
        id: 'shop',
        name: 'Shop',
        kind: 'dynamic',
        dbn: { timeColumn: 'Month' },
        nodes: [node('sales', 'Sales')],
        links: [],
      },
      { id: 'year', name: 'Year', nodes: units, links: [] },
    ],
    links,
    dataSets: [],
  };
}

test('the links of all steps are one item', () => {
  // The steps go in backwards, from 12 to 1, so the expected first node “u1” shows that the row
  // follows step order and not list order. The link without a step keeps a row of its own.
  const steps = Array.from({ length: 12 }, (_, i) => link(`u${12 - i}`, 12 - i));
  const items = crossLinksOfNode(model([link('u1'), ...steps]), 'shop', 'sales');
  expect(items.map(({ nodeName, nodeId }) => [nodeName, nodeId])).toEqual([
    ['Units 1', 'u1'],
    ['Units, months 1-12', 'u1'],
  ]);
});

test('says how an input is fed, and when', () => {
  const whole = model([link('u1')]);
  expect(incomingLinkText(whole, true, 'year', 'u1')).toBe(
    'the full distribution one-way (correlation preserved) of “Sales” in “Shop”',
  );
  expect(linkStepText(whole, link('u1'))).toBe('at the last month');
  expect(linkStepText(whole, link('u1', 3))).toBe('at month +3 (forecast)');
  // A time that already carries its unit must not get it twice.
  expect(['3', 'Month 3'].map((time) => timeWithUnit('Month', time))).toEqual(['Month 3', 'Month 3']);
  expect(incomingLinkText(model([link('u1', 3)]), true, 'year', 'u1')).toBe(
    'its distribution one-way at each step, from Shop: Sales, step 3',
  );
  expect(incomingLinkText(model([{ ...link('u1', 3), type: 'Mean' }]), true, 'year', 'u1')).toBe(
    'the mean at each step, from Shop: Sales, step 3',
  );
});

test('sums up steps and names', () => {
  // Steps may come unsorted and repeated: 3, 1, 2, 2, 7 gives one run and one single step.
  expect(stepRangeText([3, 1, 2, 2, 7], 'month')).toBe('months 1-3, 7');
  expect(stepRangeText([5], 'month')).toBe('month 5');
  expect(commonNameStem(['Sales 2019', 'Sales 2020'])).toBe('Sales');
  expect(commonNameStem(['Units_y1', 'Units_y2'])).toBe('Units');
  expect(commonNameStem(['Country1', 'Country2'])).toBe('Country');
  expect(namesSummary(['Alpha', 'Beta', 'Gamma', 'Delta', 'Eta'])).toBe('Alpha … Eta');
});

test('tells why a combined link was not combined', () => {
  // The second entry names pairs by position: “u1” stands at index 1 and matches the “sales” at
  // index 1. No entry mentions “u3”, so that link has no note.
  const ends = { sourceNetwork: 'shop', targetNetwork: 'year' };
  const links = [
    { ...link('u1'), combined: false, reason: 'too large' },
    {
      ...ends,
      sourceNodes: ['sales', 'sales'],
      targetNodes: ['u2', 'u1'],
      jointNotCarried: 'Only one by one.',
    },
  ];
  // Holds just the branch of a case that linkRoutingNote reads, hence the cast.
  const each = { diagnostics: { year: { routing: { links } } } } as unknown as Case;
  expect(linkRoutingNote(each, link('u1'))).toBe(
    'Combined link not combined here: too large. Only one by one.',
  );
  expect(linkRoutingNote(each, link('u3'))).toBeUndefined();
});
