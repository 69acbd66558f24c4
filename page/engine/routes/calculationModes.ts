import type { CalculationMode, Model } from '../../../common/document/documentTypes';

/** The key of the mode in the model's particle settings, and of the engine's ability to take it. */
export const CALCULATION_MODE_KEY = 'calculationMode';

export interface CalculationModeChoice {
  value: CalculationMode;
  label: string;
  hint: string;
}

/** How freely the particle engine takes exact routes. */
export const CALCULATION_MODES: readonly CalculationModeChoice[] = [
  {
    value: 'sampled',
    label: 'Sampling only',
    hint: 'Every node is sampled from particles; no exact routes are taken, so every figure carries a sampling error.',
  },
  {
    value: 'auto',
    label: 'Automatic',
    hint: 'The engine takes an exact route wherever it judges it worth the time, and samples the rest.',
  },
  {
    value: 'exact',
    label: 'Exact wherever possible',
    hint: 'Every exact route taken whatever it costs; only lack of memory can refuse one, and it says so.',
  },
];

export function modelCalculationMode(model: Pick<Model, 'settings'>): CalculationMode {
  const mode = model.settings?.particle?.[CALCULATION_MODE_KEY];
  return mode === 'sampled' || mode === 'exact' ? mode : 'auto';
}

export function calculationModeWords(mode: string | undefined): string {
  if (mode === 'sampled') return 'sampling only';
  return mode === 'exact' ? 'exact wherever possible' : 'automatic';
}

/** To be put after other text; empty when the engine did not say. */
export function calculationModeSentence({ calculationMode }: { calculationMode?: unknown }): string {
  const mode = CALCULATION_MODES.find(({ value }) => value === calculationMode)?.value;
  return mode ? ` Calculation mode: ${calculationModeWords(mode)}.` : '';
}
