import { counted } from '../../../common/text/countTexts';
import type { NodeDefinitionSummary } from '../../inspector/table/nodeDefinition';

export function asymmetricWords({ fragments, rules }: { fragments: number; rules: number }): string {
  return `${counted(fragments, 'fragment')}, ${counted(rules, 'rule')}`;
}

/** "P(Fault | Survey)". */
export function probabilityOf(name: string, given: string[] = []): string {
  return given.length ? `P(${name} | ${given.join(', ')})` : `P(${name})`;
}

/** What a forecast node shows in place of a table of its own. */
export interface ForecastSource {
  of: string;
  step: number;
}

export function forecastDefinition({ of, step }: ForecastSource): NodeDefinitionSummary {
  return { kind: 'expression', sim: false, lines: [`${of} at forecast step ${step}`], states: [] };
}
