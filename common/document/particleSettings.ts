import type { ParticleSettings } from './documentTypes';

type Settings = ParticleSettings | null | undefined;

/** A run to precision aims at ±10 % unless told otherwise. */
export const DEFAULT_REFINE_TARGET = 0.1;
const DEFAULT_REFINE_MAX = 16_000;
export const DEFAULT_PARTICLE_COUNT = 1000;

export function particleCountOf(settings: Settings): number {
  return Math.max(1, Math.round(settings?.count ?? DEFAULT_PARTICLE_COUNT));
}

export function particleSeedOption(settings: Settings): { seed?: number } {
  return Number.isFinite(settings?.seed) ? { seed: settings!.seed } : {};
}

/** The relative precision that a run to precision aims at; 0 runs to the maximum. */
export function refineTargetOf(settings: Settings): number {
  const target = settings?.refineTarget ?? DEFAULT_REFINE_TARGET;
  return target >= 0 ? target : DEFAULT_REFINE_TARGET;
}

/** The most particles that a run to precision may reach. */
export function refineMaxOf(settings: Settings): number {
  const max = settings?.refineMax ?? 0;
  return max > 0 ? max : DEFAULT_REFINE_MAX;
}
