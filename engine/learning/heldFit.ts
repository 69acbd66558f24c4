import type { GroupTask, SolverContext } from '../document/groupAnswer';

/** Milliseconds from which on a fit is held for the other cases and the next calculation. */
const LONG_FIT = 30;
/** Of one network: a run to precision makes fits of several sizes, and the next case asks for the same ones again. */
const MOST_HELD = 20;

interface Basis {
  network: unknown;
  /** Data and model, as a short text. */
  of: string;
  /** What else the fit rests on. */
  known: string;
}

/** The fit of another case, or of the calculation before, where it learned from the same. */
export async function heldFit<Fit>(
  { group: { model }, address, count }: GroupTask,
  { network, of, known }: Basis,
  { held }: Pick<SolverContext, 'held'>,
  make: () => Fit | undefined | Promise<Fit | undefined>,
): Promise<Fit | undefined> {
  if (!held) return make();
  const { seed, count: most } = model.settings.particle;
  const own = `fit ${JSON.stringify(network)} `;
  const current = `${own}${of} ${seed} ${most} ${address.place} `;
  const key = `${current}${count} ${known}`;
  const found = await held.get<Fit>(model.id, key);
  if (found) return found;
  const started = performance.now();
  const fit = await make();
  if (fit && performance.now() - started > LONG_FIT) {
    const others = (await held.keys(model.id)).filter((each) => each.startsWith(own) && each !== key);
    const usable = others.filter((each) => each.startsWith(current));
    const gone = new Set(usable.slice(0, Math.max(0, usable.length + 1 - MOST_HELD)));
    for (const each of others)
      if (gone.has(each) || !each.startsWith(current)) await held.remove(model.id, each);
    await held.put(model.id, key, fit, { spare: true });
  }
  return fit;
}
