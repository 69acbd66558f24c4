import type { LearningConstruct } from '../../../common/document/learningTypes';

/** What groups have in common, draw by draw. */
export interface Population {
  average: Float64Array;
  /** The standard deviation between groups. */
  spread: Float64Array;
  /** How many observations the population is worth to a new group. */
  strength?: Float64Array;
}

type Row = (first: number, second: number) => [average: number, spread: number, strength?: number];

const share = (mean: number, strength: number): ReturnType<Row> => [
  mean,
  Math.sqrt((mean * (1 - mean)) / (strength + 1)),
  strength,
];

/** How the two learned figures of a population are read, by their nodes. */
const FORMS: Partial<Record<LearningConstruct['kind'], Record<string, Row>>> = {
  betaBinomial: {
    'alpha beta': (a, b) => share(a / (a + b), a + b),
    'mu kappa': share,
    'mu s': (mean, spread) => share(mean, 1 / spread ** 2 - 1),
  },
  eventRate: {
    'mu kappa': (mean, strength) => [mean, mean / Math.sqrt(strength), strength],
    'mu cv': (mean, cv) => [mean, mean * cv, 1 / cv ** 2],
  },
  normal: { 'mu tau': (mean, spread) => [mean, spread] },
  distributionFit: { 'pop_mean pop_sd': (mean, spread) => [mean, spread] },
};

/** The nodes of a learned population, and how to read their draws. */
export function populationForm(
  { kind }: LearningConstruct,
  has: (node: string) => boolean,
): { nodes: string[]; read(columns: Float64Array[]): Population } | undefined {
  const found = Object.entries(FORMS[kind] ?? {}).find(([nodes]) => nodes.split(' ').every(has));
  if (!found) return undefined;
  const [nodes, row] = found;
  return {
    nodes: nodes.split(' '),
    read([first, second]) {
      const rows = Array.from(first, (value, i) => row(value, second[i]));
      const column = (k: number) => Float64Array.from(rows, (each) => each[k] ?? Number.NaN);
      return {
        average: column(0),
        spread: column(1),
        ...(rows[0]?.[2] !== undefined && { strength: column(2) }),
      };
    },
  };
}
