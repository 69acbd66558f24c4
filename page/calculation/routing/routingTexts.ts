/*
 * Puts routing results into English for alerts, headlines, lists, tips and chip notes. Headline
 * and decision lines need the boxes that routingMapLayout made from the same record, and take
 * their captions from there. Longer texts are assembled from optional parts, each bringing its own
 * punctuation, so an absent part leaves no gap. Missing values turn into a dash or a general word,
 * or are left out.
 */
import type { Case } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  LearnedNode,
  RoutingDeviation,
  RoutingNode,
  RoutingRecord,
  RoutingVerifier,
} from '../../../common/document/resultTypes';
import { counted } from '../../../common/text/countTexts';
import { speedText } from '../offers/exactRouteSpeeds';
import { kindTexts } from './computationKinds';
import {
  type RoutingBox,
  type RoutingChip,
  type RoutingMapLayout,
  routingBoxCaption,
} from './routingMapLayout';
import { sampledNetworkText } from './routingRecords';

/** What the engine's check expected and found; null when it says neither. */
export function verifierText(verifier: RoutingVerifier | null | undefined): string | null {
  if (!verifier?.expected && !verifier?.actual) return null;
  // Rewords the engine's phrase wherever it occurs and leaves other text alone: "sampled: no law
  // claims 3 nodes" becomes "sampled by design: 3 nodes no law calls exact".
  const expected = verifier.expected?.replace(
    /sampled: no law claims (\d+) nodes?/g,
    (_, count) => `sampled by design: ${counted(Number(count), 'node')} no law calls exact`,
  );
  return `Verifier: expected ${expected || '—'}; actual ${verifier.actual || '—'}`;
}

interface VerifierAlert {
  /** "cost": exact routes were only too dear. */
  level: 'failure' | 'cost';
  details: RoutingDeviation[];
}

/** What went otherwise than the engine's check expected; null when nothing did. */
export function verifierAlert(dataSet: Case | undefined, networkId: string): VerifierAlert | null {
  const deviations = entryOf(dataSet?.diagnostics, networkId)?.routing?.verifier?.deviations ?? [];
  // Failures outrank cost: if there is one, cost deviations are left out altogether. Kinds in
  // neither list raise no alert.
  const failures = deviations.filter(({ kind }) => ['failure', 'silent', 'refused'].includes(kind));
  if (failures.length) return { level: 'failure', details: failures };
  const costs = deviations.filter(({ kind }) => kind === 'cost');
  return costs.length ? { level: 'cost', details: costs } : null;
}

const VERDICTS: Record<string, string> = {
  failure: 'did not deliver',
  silent: 'left no verdict in the ledger (neither taken nor refused)',
  cost: 'declined on cost',
};
const MOST_NAMES = 6;

export function routeVerdictText({ kind, law, lawId, route, why, nodes = [] }: RoutingDeviation): string {
  const more = nodes.length > MOST_NAMES ? ` and ${nodes.length - MOST_NAMES} more` : '';
  const names = nodes.length ? ` Nodes: ${nodes.slice(0, MOST_NAMES).join(', ')}${more}.` : '';
  const claim = law ?? lawId;
  // A refusal concerns all routes of a law, so it is worded around the law and names no single
  // route.
  if (kind === 'refused')
    return `Law ${claim ?? '?'} says exact; every route refused: ${why ?? '—'}.${names}`;
  const by = claim ? ` (law ${claim})` : '';
  // An unknown kind is shown as its own word. The names bring their own final full stop, so the
  // one before them is added only when there are names.
  return `${route ?? 'A route'} ${VERDICTS[kind] ?? kind}${by}: ${why ?? '—'}${names && `.${names}`}`;
}

/** How the network was solved, in a sentence. */
export function routingHeadline(
  {
    mode,
    route,
    nodes,
    exactAfterSampler,
  }: Pick<RoutingRecord, 'mode' | 'route' | 'exactAfterSampler'> & {
    /**
     * Optional here, so a caller without node entries can still get a headline.
     */
    nodes?: Record<string, RoutingNode>;
  },
  { boxes }: Pick<RoutingMapLayout, 'boxes'>,
): string {
  if (mode === 'whole') return `Solved exactly as one network by ${route || 'a route'}: nothing sampled.`;
  if (mode === 'tree') return 'Solved exactly on the junction tree: nothing sampled.';
  // Any other mode, or none, is described as a sampled network.
  if (mode !== 'islands') return sampledNetworkText(nodes, exactAfterSampler);
  const of = (kind: RoutingBox['kind']) => boxes.filter((box) => box.kind === kind);
  // The layout joins all readers into one box, so the first holds every one of them. Islands and
  // sampled components are counted as boxes, readers as nodes.
  const readers = of('readers')[0]?.nodeIds.length ?? 0;
  return `${counted(of('island').length, 'exact island')}, ${counted(of('sampled').length, 'sampled component')}, ${counted(readers, 'reader')} given them.`;
}

export function routingBoxText(box: RoutingBox): string {
  const count = box.nodeIds.length;
  return routingBoxCaption(box) + (count ? ` — ${counted(count, 'node')}` : '');
}

/** The order of the decisions: what each box is, then what the engine decided, each text once. */
export function routingDecisionLines({ boxes }: Pick<RoutingMapLayout, 'boxes'>, record: RoutingRecord) {
  // The Set keeps the first occurrence of a decision and its place; absent decisions give no
  // lines. Only decisions are reduced this way: two boxes with equal captions and sizes yield two
  // lines.
  return [...boxes.map(routingBoxText), ...new Set(record.decisions)];
}

type NameOf = (nodeId: string) => string;
type Parameters = NonNullable<LearnedNode['parameters']>;

/**
 * Up to this many parameters are listed one by one; from the ninth on they are counted by method,
 * with four names as examples.
 */
const SHOWN_PARAMETERS = 8;

export function learnedParametersText(parameters: Parameters, nameOf: NameOf): string {
  // A parameter without a node falls back on its own name, which also passes through nameOf.
  const name = ({ node, name: own = '' }: Parameters[number]) => nameOf(node ?? own);
  if (parameters.length <= SHOWN_PARAMETERS)
    return parameters.map((each) => name(each) + (each.how ? ` (${each.how})` : '')).join(', ');
  const groups = new Map<string, number>();
  for (const { how = 'learned' } of parameters) groups.set(how, (groups.get(how) ?? 0) + 1);
  const list = [...groups].map(([how, count]) => `${count} by ${how}`).join(', ');
  return `${parameters.length} parameters (${list}), among them ${parameters.slice(0, 4).map(name).join(', ')}`;
}

/** A function call whose first argument is a text is the engine's own name for the model. */
const RAW_MODEL = /^[a-z]+\("/i;

/** What follows the node's name in the line that tells how its data were fitted. */
export function learnedNodeText(learned: LearnedNode, nameOf: NameOf): string {
  // Particles and ess belong together: the effective number is told only when a particle count is
  // present.
  const { construct, model, rows, method, exact, parameters = [], particles, ess } = learned;
  // A fixed locale, so 1200 reads "1,200" whatever the user's settings.
  const count = (value: number) => value.toLocaleString('en-GB');
  const effective = ess === undefined ? '' : `, ${count(Math.round(ess))} effective`;
  // The lone full stop ends the opening part, and everything after it starts a new sentence. Rows
  // and particles are tested against undefined so that a count of 0 is still shown.
  return [
    construct && ` · ${construct}`,
    model && !RAW_MODEL.test(model) && `: ${model}`,
    rows !== undefined && `, ${count(rows)} rows`,
    '.',
    (method || exact) && `${method ? ` ${capitalised(method)}` : ''}${exact ? ` (${exact})` : ''}.`,
    parameters.length > 0 && ` Learned: ${learnedParametersText(parameters, nameOf)}.`,
    particles !== undefined && ` ${count(particles)} particles${effective}.`,
  ]
    .filter(Boolean)
    .join('');
}

function capitalised(text: string) {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** How the node was calculated, for its tip. */
export function routingChipText(chip: RoutingChip, networkNameOf: NameOf): string {
  // An observed node is described as observed whatever its kind says.
  const { name, observed, kind, by, lawNote, speed, as, feed } = chip;
  return [
    `${name}: ${kindTexts(observed ? 'observed' : kind).long}`,
    by && ` (${by})`,
    lawNote && `. Note: ${lawNote}`,
    speed && `. ${capitalised(speedText(speed))}`,
    as && `. Ran as ${as} in the joined calculation (the join renamed it)`,
    feed && feedText(feed, networkNameOf),
  ]
    .filter(Boolean)
    .join('');
}

/**
 * Here nameOf receives a network's id, not a node's; the source node appears under its id.
 */
function feedText({ oneWay, sourceNet, sourceNode, law }: NonNullable<RoutingChip['feed']>, nameOf: NameOf) {
  const how = oneWay ? 'Fed One-way from' : 'Fed by a link from';
  const carried = law ? `carrying an exact ${law} law` : 'no exact law';
  return `. ${how} ${nameOf(sourceNet) || '?'}.${sourceNode}, ${carried}`;
}

/** The line under a node's name on the map. */
export function routingChipNote({ observed, feed, speed, kind }: RoutingChip): string {
  // The order is a priority: observation hides a feed, and a feed hides the speed note. The kind
  // is named only when none of them applies.
  if (observed) return 'observed';
  if (feed) return feed.oneWay ? 'One-way in' : 'linked in';
  return speed ? 'sampled for speed' : kindTexts(kind).short;
}
