/*
 * Describes a possibly unfinished spec by asking the rules of its kind for checks, priors and
 * alternatives. Those three run through `attempt`, which turns a Refusal into a warning so that
 * the rest of the description still comes; other errors pass through.
 */
import { createHash } from 'node:crypto';
import type { ConstructDescription, DescribeRequest } from '../../common/routes/learningRouteTypes';
import { Refusal } from '../work/refusal';
import { hasFittedForm } from './exportFitted';
import { kindRules, specOf } from './kinds/kindTable';

/** What a spec means, what is odd about it, and what it could be instead. It may be blank. */
export async function describeConstruct({
  construct,
  spec,
  alternativeSpecs,
}: DescribeRequest): Promise<ConstructDescription> {
  const rules = await kindRules(construct);
  const own = specOf(spec);
  const diagnostics: ConstructDescription['diagnostics'] = [];
  /** Nothing while a figure is missing; the reason is told once. */
  const attempt = <T>(make: () => T): T | undefined => {
    try {
      return make();
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // Several steps can refuse for the same missing figure, hence the comparison by text.
      if (!diagnostics.some(({ text }) => text === error.message))
        diagnostics.push({ level: 'warning', text: error.message });
      return undefined;
    }
  };
  const blank = !Object.keys(own).length;
  const texts = blank ? [] : (attempt(() => rules.checks(own)) ?? []);
  diagnostics.push(...texts.map((text) => ({ level: 'warning' as const, text })));
  const priors = blank ? undefined : attempt(() => rules.priors(own));
  // A list picks alternatives by id or type, any other truthy value leaves `asked` undefined and
  // means all, and a falsy one means none.
  const asked = Array.isArray(alternativeSpecs) ? alternativeSpecs : alternativeSpecs ? undefined : [];
  const all = asked?.length === 0 ? [] : (attempt(() => rules.alternatives?.(own)) ?? []);
  const alternatives = all.filter(({ id, type }) => !asked || asked.includes(id) || asked.includes(type));
  // `describe` and `data` run outside `attempt`, even for a blank spec, so a Refusal from them
  // ends the whole request. The signature changes with the JSON of the data, key order included.
  return {
    diagnostics,
    ...(priors && { priors }),
    ...rules.describe?.(own),
    fittedForm: await hasFittedForm(String(construct)),
    dataSignature: createHash('sha256')
      .update(JSON.stringify(rules.data(own) ?? null))
      .digest('hex')
      .slice(0, 32),
    ...(alternativeSpecs && { alternatives }),
  };
}
