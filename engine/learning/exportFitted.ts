import type { LearningKind } from '../../common/document/learningTypes';
import { learningKindTitle, learningPreset } from '../../common/learning/learningKinds';
import type { ExportRequest, FittedForm } from '../../common/routes/learningRouteTypes';
import { Refusal } from '../work/refusal';
import type { FittedLaw } from './kinds/kindRules';
import { kindRules, specOf } from './kinds/kindTable';
import { lawLikelihood } from './maximumLikelihood';
import { type BuiltNetwork, type NetworkWriter, networkWriter } from './networkWriter';
import { exportRegression } from './regression/exportRegression';

export type FittedNetwork = BuiltNetwork & FittedForm;

/** What was learned as ordinary nodes with the estimates written in, which learn no more. */
export async function exportFitted({ construct, spec, options = {} }: ExportRequest): Promise<FittedNetwork> {
  const rules = await kindRules(construct);
  const own = specOf(spec);
  const kind = construct === 'dirichletMultinomial' ? 'multinomial' : construct!;
  const label = `Fitted: ${learningKindTitle(kind, learningPreset({ kind, spec: own }))}`;
  if (construct === 'glm') return exportRegression(own, options, label);
  if (rules.writeFitted) {
    const network = networkWriter();
    const { method, failures, ...fit } = rules.writeFitted(own, network);
    return {
      ...network.finish(label),
      fit: { ...fit, method: sentence(method), failures: failures.map(sentence) },
    };
  }
  if (!rules.fittedLaws || !rules.classical)
    throw new Refusal(
      'This engine cannot write this kind of model as ordinary nodes yet. A learning copy keeps it as it is.',
    );
  const { terms, method, failures } = rules.classical(own);
  const estimates = new Map(terms.map(({ id, estimate }) => [id, estimate]));
  const network = networkWriter();
  const laws = rules.fittedLaws(own, (id) => {
    const found = estimates.get(id);
    if (found === undefined || !Number.isFinite(found))
      throw new Refusal('The data give no estimate for every part of this model.');
    return Number(found.toPrecision(8));
  });
  for (const law of laws) {
    refuseImpossible(law);
    writeLaw(network, law);
  }
  const { rows, table, systems } = own;
  const data = (rows ?? table ?? systems) as unknown[] | undefined;
  return {
    ...network.finish(label),
    fit: { n: data?.length ?? 0, method: sentence(method), failures: failures.map(sentence) },
  };
}

/** Without a failure the likeliest rate is 0, and with equal values their spread: no node can have such a law. */
function refuseImpossible({ inputs, laws }: FittedLaw) {
  if (inputs?.length || laws.every((law) => lawLikelihood(law, {}, { values: [] }) === 0)) return;
  throw new Refusal(
    'The likeliest rate or spread is 0, which no node can have. A learning copy keeps what was learned.',
  );
}

/** Kinds whose fitted form can be written. */
export async function hasFittedForm(construct: LearningKind | string): Promise<boolean> {
  if (construct === 'glm') return true;
  const { fittedLaws, writeFitted } = await kindRules(construct);
  return !!(fittedLaws || writeFitted);
}

/** A law for each group, chosen by a labelled node where there are several. */
function writeLaw(
  network: NetworkWriter,
  { id, name, type, inputs = [], groups, chances, laws, shares: states }: FittedLaw,
) {
  for (const input of inputs)
    network.numeric(
      { id: network.id(input.id), name: input.name },
      `Arithmetic(${input.value})`,
      { role: 'input' },
      input.type,
    );
  const text = { id: network.id(id), name };
  if (states) {
    network.labelled(text, Object.keys(states), Object.values(states), { role: 'prediction' });
    return;
  }
  if (laws.length === 1) {
    network.numeric(text, laws[0], { role: 'prediction' }, type);
    return;
  }
  const shares = chances ?? groups.map(() => 1 / groups.length);
  const group = network.labelled({ id: network.id('group'), name: 'Group' }, groups, shares, {
    role: 'input',
  });
  network.partitioned(text, [group], laws, { role: 'prediction' }, type);
}

function sentence(text: string) {
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}`;
}
