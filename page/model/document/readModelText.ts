import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { migrateGeneratedNetworks, rescopeAnalysesToSources } from '../networks/generatedMigrations';
import { normalizeNetworkGroups, normalizeNodeGroups } from '../networks/groups';
import { renameCaseId } from '../networks/idRenames';
import { fillMissingNames } from '../networks/networkIdRepair';
import { deriveConstructSpecs } from './constructSpecs';
import { asModelDocument } from './documentShape';
import { legacyCanvasColours } from './legacyCanvasColours';
import { withModelId } from './modelTemplate';
import { pageTurn } from './pageTurns';
import { isPlaceholderName } from './placeholderNames';
import { expandPointPercentiles } from './pointPercentiles';
import { withRefreshedTables } from './refreshedTables';

/** Told of a document that looks like a model but cannot be read as one. */
export const PARTS_DO_NOT_FIT = 'Not a valid model: its parts do not fit together.';

/** The model in a file's text, in today's form. Throws a sentence for the user when there is none. */
export function parseModelText(text: string): Model {
  return deriveConstructSpecs(withAllPercentiles(modelInCurrentForm(documentIn(text))));
}

/** The same in steps between which the page goes on, for a text that may be long. */
export async function readModelText(text: string): Promise<Model> {
  await pageTurn();
  const document = documentIn(text);
  await pageTurn();
  const model = modelInCurrentForm(document);
  await pageTurn();
  const whole = deriveConstructSpecs(withAllPercentiles(model));
  await pageTurn();
  return whole;
}

function documentIn(text: string): unknown {
  const file = parsedJson(text);
  return (file as { model?: unknown } | null)?.model ?? file;
}

/** Brings a document of any age, or one that was converted from another format, to today's form. Changes it in place. */
export function modelInCurrentForm(document: unknown): Model {
  const read = document as { dataSets?: unknown } | null;
  if (read && typeof read === 'object' && !Array.isArray(read.dataSets)) read.dataSets = [];
  const model = asModelDocument(document);
  if (!model.dataSets.length) model.dataSets.push({ id: 'Case 1', observations: [], results: [] });
  const steps = [
    fillMissingNames,
    withCurrentCaseNames,
    withCleanGroups,
    withoutPlaceholderDescriptions,
    migrateGeneratedNetworks,
    rescopeAnalysesToSources,
    withCurrentAnalysisKinds,
    withRefreshedTables,
    numericObservationValues,
    inPlace(legacyCanvasColours),
    withModelId,
    withoutDerivedKinds,
  ];
  try {
    return steps.reduce((changed, step) => step(changed), model);
  } catch (cause) {
    throw new Error(PARTS_DO_NOT_FIT, { cause });
  }
}

/** Findings on interval nodes become numbers where their text is one, in place. */
export function numericObservationValues(model: Model): Model {
  const nodes = new Map(
    model.networks.map(({ id, nodes }) => [id, new Map(nodes.map((node) => [node.id, node]))]),
  );
  const nodeOf = (id: string, network?: string) =>
    network ? nodes.get(network)?.get(id) : [...nodes.values()].find((each) => each.has(id))?.get(id);
  for (const { observations = [] } of model.dataSets ?? [])
    for (const { constantName, node, network, entries = [] } of observations) {
      const type = !constantName && nodeOf(node, network)?.configuration.type;
      if (type !== 'ContinuousInterval' && type !== 'IntegerInterval') continue;
      for (const entry of entries) {
        const { value } = entry;
        if (typeof value === 'string' && value.trim() && Number.isFinite(Number(value)))
          entry.value = Number(value);
      }
    }
  return model;
}

function parsedJson(text: string): unknown {
  try {
    // Some editors put a byte order mark before the text.
    return JSON.parse(text.startsWith('\ufeff') ? text.slice(1) : text);
  } catch {
    throw new Error('File is not valid JSON (older zipped .cmpx is not supported yet).');
  }
}

const inPlace = (change: (model: Model) => unknown) => (model: Model) => {
  change(model);
  return model;
};

/** Cases were once called scenarios. */
function withCurrentCaseNames(model: Model): Model {
  const older = /^scenario\b/i;
  const olderIds = model.dataSets.map(({ id }) => id).filter((id) => older.test(id));
  const taken = new Set(model.dataSets.map(({ id }) => id).filter((id) => !older.test(id)));
  return olderIds.reduce((changed, from) => {
    const name = from.replace(older, 'Case');
    let to = name;
    for (let n = 2; taken.has(to); n++) to = `${name} ${n}`;
    taken.add(to);
    return renameCaseId(changed, from, to);
  }, model);
}

/** Causal effects analyses were once of the kind "causal". */
function withCurrentAnalysisKinds(model: Model): Model {
  for (const analysis of (model.analyses ?? []) as { kind: string }[])
    if (analysis.kind === 'causal') analysis.kind = 'causalEffects';
  return model;
}

function withCleanGroups(model: Model): Model {
  if (model.groups) model.groups = normalizeNetworkGroups(model);
  if (model.nodeGroups) model.nodeGroups = normalizeNodeGroups(model);
  return model;
}

function withoutPlaceholderDescriptions(model: Model): Model {
  const clean = (item: Network | Node) => {
    if ('description' in item && isPlaceholderName(item.description, item.name)) delete item.description;
  };
  for (const network of model.networks) {
    clean(network);
    network.nodes.forEach(clean);
  }
  return model;
}

/** Files name the kind of every network; in the page these follow from the network. */
function withoutDerivedKinds(model: Model): Model {
  for (const network of model.networks as (Omit<Network, 'kind'> & {
    kind?: string;
    learningType?: string;
  })[]) {
    delete network.learningType;
    if (!['dynamic', 'decision', 'causal'].includes(network.kind ?? '')) delete network.kind;
  }
  return model;
}

function withAllPercentiles(model: Model): Model {
  const expanded = (results: NodeResult[]) => results.map(expandPointPercentiles);
  for (const each of model.dataSets as Case[]) {
    each.results = expanded(each.results);
    for (const [mode, saved] of Object.entries(each.engineResults ?? {}))
      if (Array.isArray(saved)) each.engineResults![mode] = expanded(saved);
  }
  return model;
}
