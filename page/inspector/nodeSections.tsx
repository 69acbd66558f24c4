/*
 * Describes the sections a node can have: one row each with its label, its icon and a test that
 * decides from a few facts whether the section applies. The icon and label look-ups at the end are
 * derived from these rows, so a change to a row reaches them too and nothing has to be kept in
 * step by hand.
 */
import {
  BracesVariableRegular,
  ColorRegular,
  DataAreaRegular,
  DataBarHorizontalRegular,
  EyeRegular,
  type FluentIcon,
  PlugConnectedRegular,
  TableCalculatorRegular,
  TableRegular,
  TagRegular,
  TextBulletListLtrRegular,
} from '@fluentui/react-icons';
import type { FloatingSectionKind } from '../model/store/storeModelHelpers';

/** What decides which sections a node has. */
interface NodeFacts {
  simulated?: boolean;
  continuous?: boolean;
  marginals?: unknown;
  rawMarginals?: unknown;
}

interface NodeSection {
  key: FloatingSectionKind;
  label: string;
  icon: FluentIcon;
  applies(facts: NodeFacts): boolean;
}

const always = () => true;
/**
 * An empty array is truthy, so arrays need the length test: [] holds nothing, [0] holds something.
 * Other values count by their truthiness.
 */
const holdsAny = (list: unknown) => (Array.isArray(list) ? list.length > 0 : !!list);

export const NODE_SECTIONS: NodeSection[] = [
  { key: 'node', label: 'Node details', icon: TagRegular, applies: always },
  { key: 'evidence', label: 'Observation', icon: EyeRegular, applies: always },
  {
    key: 'states',
    label: 'States',
    icon: TextBulletListLtrRegular,
    applies: ({ simulated }) => !simulated,
  },
  { key: 'npt', label: 'Probability table', icon: TableRegular, applies: always },
  { key: 'io', label: 'Connections', icon: PlugConnectedRegular, applies: always },
  { key: 'constants', label: 'Constants', icon: BracesVariableRegular, applies: always },
  { key: 'chart', label: 'Chart', icon: DataAreaRegular, applies: always },
  {
    key: 'statistics',
    label: 'Statistics',
    icon: TableCalculatorRegular,
    applies: ({ continuous }) => !!continuous,
  },
  {
    key: 'marginals',
    label: 'Marginals',
    icon: DataBarHorizontalRegular,
    applies: ({ marginals, rawMarginals }) => holdsAny(marginals) || holdsAny(rawMarginals),
  },
  { key: 'appearance', label: 'Appearance', icon: ColorRegular, applies: always },
];

/**
 * The cast is not checked at run time: a kind without a row would read as undefined, and of two
 * rows with one key the later would win.
 */
const byKey = <Value,>(pick: (section: NodeSection) => Value) =>
  Object.fromEntries(NODE_SECTIONS.map((section) => [section.key, pick(section)])) as Record<
    FloatingSectionKind,
    Value
  >;

export const NODE_SECTION_ICONS = byKey(({ icon }) => icon);
export const NODE_SECTION_LABELS = byKey(({ label }) => label);
