/*
 * Turns a request to compare a learned network into a set of networks and an open comparison of
 * them. The engine first describes the alternatives; for each, a network already in the model is
 * reused or a subgraph is built, all without touching the model. Only when everything is ready,
 * and the source is still as it was, does a synchronous second part apply the subgraphs, create
 * the comparison, mark its networks and fold the edits into one undo step. Failures are thrown for
 * the caller to show.
 */
import type { Model, Network } from '../../../common/document/documentTypes';
import type {
  ConstructSubgraph,
  GlmSpec,
  LearningConstruct,
  LearningKind,
  LearningSpec,
} from '../../../common/document/learningTypes';
import {
  engineConstructKind,
  LEARNING_KINDS,
  learningKindInfo,
} from '../../../common/learning/learningKinds';
import type { Alternative } from '../../../common/routes/learningRouteTypes';
import { constructSpecHash } from '../../engine/constructs/constructSpecHash';
import { networksBuilt } from '../../engine/constructs/networksBuilt';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import { shareConstructDataTable } from '../../engine/constructs/sharedDataTables';
import { buildConstructSubgraph, describeAlternatives } from '../../engine/routes/constructRoutes';
import { isSpecFromTable } from '../../model/document/constructSpecs';
import { networkById } from '../../model/document/modelLookUps';
import { uniqueNetworkName } from '../../model/document/modelTemplate';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { generatingAnalysisId, isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { openOrCreateComparison } from '../../model/views/analysisOpeners';
import { blanksProblem } from './regressionInPlace';

/**
 * A getter, not a snapshot: each store() reads the state of that moment, which matters after an
 * await or an edit.
 */
const store = useModelStore.getState;

/** In what the networks of a comparison differ, or the ids of the engine's alternatives. */
export type Variation = Alternative['type'] | { ids: string[] };

const NOTHING_TO_COMPARE = 'This network has no alternatives to compare with yet.';

/**
 * Makes versions of a learned network that differ in one respect, and opens their comparison. All of it is one
 * step to undo, and nothing is left behind when some of it fails.
 */
export async function compareWithAlternatives(networkId: string, vary: Variation = 'pooling'): Promise<void> {
  await networksBuilt();
  const { model: asked } = store();
  const construct = constructOfNetwork(asked, networkId);
  if (!construct || !LEARNING_KINDS.includes(construct.kind)) return;
  // Without the rows of the linked file there is no data to build versions from.
  if (isSpecFromTable(construct))
    throw new Error(
      'This analysis reads a data set linked to a file that has not been read: locate the file (Data sets) first.',
    );
  const kind = engineConstructKind(construct.kind);
  const spec = specWithPredictionInputs(asked, construct);
  const wanted = typeof vary === 'string' ? [vary] : vary.ids;
  const { alternatives = [] } = await describeAlternatives(kind, spec, wanted);
  // The alternative marked as current is the source's own form, which joins the comparison as the
  // source network itself.
  const others = alternatives.filter(({ current }) => !current);
  if (!others.length) throw new Error(blanksProblem(spec as GlmSpec, wanted) ?? NOTHING_TO_COMPARE);

  const built: (string | BuiltAlternative)[] = [];
  for (const alternative of others) {
    // Reads the model afresh in each round, because it can change while an earlier build is
    // awaited.
    const present = networkThatIs(store().model, networkId, construct.kind, alternative.spec);
    built.push(
      present ?? {
        alternative,
        subgraph: await buildConstructSubgraph({ construct: kind, spec: alternative.spec }),
      },
    );
  }
  await calculationEnded();
  const { model } = store();
  const network = networkById(model, networkId);
  // Specs are compared by identity, so any replacement of the spec during the awaits stops the
  // comparison, even one with equal content. The built subgraphs belong to the old spec and would
  // not match the source any more.
  if (!network || constructOfNetwork(model, networkId)?.spec !== construct.spec)
    throw new Error('The network changed meanwhile, so nothing was compared.');
  openComparisonOf(network, construct, built);
}

interface BuiltAlternative {
  alternative: Alternative;
  subgraph: ConstructSubgraph;
}

/** `built` holds the ids of networks that are there, and what is still to be put into the model. */
function openComparisonOf(
  network: Network,
  construct: LearningConstruct,
  built: readonly (string | BuiltAlternative)[],
): void {
  // Taken before the first edit, as the point to which squashUndoSince folds the undo history.
  const { model: before, past } = store();
  const made: LearningConstruct[] = [];
  // Applies the versions one after the other and keeps their order. Each name is chosen against
  // the model that already holds the versions before it, so two of them cannot get the same name.
  const ids = built.map((each) => {
    if (typeof each === 'string') return each;
    const { alternative, subgraph } = each;
    const name = alternativeName(network, construct.kind, alternative);
    const id = store().applyConstruct(subgraph, construct.kind, alternative.spec, name, { owned: false });
    const added = store().model.constructs?.find((one) => one.id === id);
    if (added) made.push(added);
    return added?.network ?? '';
  });
  // The source comes first. The set drops repeats, as when two alternatives are matched by the
  // same existing network, and the filter drops the empty id of a version that was not found after
  // applying.
  const networkIds = [...new Set([network.id, ...ids.filter(Boolean)])];
  if (made.length)
    shareConstructDataTable(
      construct.id,
      made.map(({ id }) => id),
    );
  store().setActiveNetwork(network.id);
  const analysisId = openOrCreateComparison(networkIds);
  // Comes after the comparison exists, because the mark needs its id; until then the versions are
  // applied as not owned. Reused networks are not in `made` and keep the owner they have.
  store().markOwnedNetworks(
    made.map((each) => each.network!),
    { kind: 'modelComparison', analysisId, source: network.id },
  );
  // Must follow the last edit of the model, or marking the networks would remain a separate step
  // to undo.
  store().squashUndoSince(before, past);
  store().openAnalysis(analysisId);
}

/**
 * For "Pumps" and the label "Separate" this gives "Pumps – separate". Labels of type 'model' keep
 * their capitals, and a family version takes the default name of its family instead of the
 * source's name.
 */
function alternativeName({ name }: Network, kind: LearningKind, { type, label, spec }: Alternative): string {
  const { model } = store();
  if (type === 'family' && typeof spec.family === 'string')
    return uniqueNetworkName(model, learningKindInfo(kind, spec.family).defaultName);
  return uniqueNetworkName(model, `${name} – ${type === 'model' ? label : label.toLowerCase()}`);
}

/** A network that learns just this already: one of the user's own, or one made for a comparison with the source. */
function networkThatIs(
  model: Model,
  sourceId: string,
  kind: LearningKind,
  spec: LearningSpec,
): string | undefined {
  // Both sides go through the same hash, so specs match by content and need not be the same
  // object.
  const hash = constructSpecHash({ spec });
  return model.networks.find((network) => {
    const own = constructOfNetwork(model, network.id);
    return (
      own?.kind === kind &&
      (!isGeneratedNetwork(network) || isComparisonAlternativeOf(model, network, sourceId)) &&
      constructSpecHash(own) === hash
    );
  })?.id;
}

/**
 * A version is reused only for the source it was derived from and while its comparison is not
 * locked. When the owning analysis is gone, the answer is false and a new version is built.
 */
function isComparisonAlternativeOf(model: Model, network: Network, sourceId: string): boolean {
  const owner = model.analyses?.find(({ id }) => id === generatingAnalysisId(network));
  return owner?.kind === 'modelComparison' && !owner.locked && network.derivedFrom?.source === sourceId;
}
