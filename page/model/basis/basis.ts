import type { Case, EngineName, Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { modelDefaultEngine, resolvedNetworkEngine } from '../../../common/document/engineChoice';
import {
  DYNAMIC_NAME_PATTERN,
  dynamicLinkNames,
  isValueLink,
} from '../../../common/document/linkedValueNames';
import { particleCountOf, particleSeedOption } from '../../../common/document/particleSettings';
import { calculationGroups } from './calculationGroups';
import { caseDigest } from './caseDigest';
import { type Digest, digestOf, digestText, joinedDigest, sumOf } from './digests';
import { networkDigest } from './networkDigest';

/*
 * A basis is a short text that stands for all that a network's figures in a case are calculated from, such as
 * "11ay5vmq11e4aeq 1000 7": the form with a digest, the number of particles, the seed. Figures that were not sampled
 * keep the first word alone, as the others do not change them.
 */

/** Network id → basis. */
export type Bases = Readonly<Record<string, string>>;

/** Changes when a digest covers other things than before: the figures of older files then count as outdated. */
const FORM = '1';
const USUAL_SEED = 7;

/** The bases of all networks in a case, as the model is now. */
export function basesIn(model: Model, each: Case): Bases {
  const frame = frameOf(model);
  const { observations = NO_SETTINGS, interventions = NO_SETTINGS } = each;
  const keys = [observations, interventions].map((list) => (list.length ? list : NO_SETTINGS));
  const ofFindings = frame.known.get(keys[0]) ?? new WeakMap<object, Bases>();
  frame.known.set(keys[0], ofFindings);
  let bases = ofFindings.get(keys[1]);
  if (!bases) ofFindings.set(keys[1], (bases = basesOf(frame, each)));
  return bases;
}

export function basisOf(model: Model, caseId: string, networkId: string): string | undefined {
  const each = model.dataSets.find(({ id }) => id === caseId);
  return each && basesIn(model, each)[networkId];
}

/** What the user is told when an answer of the engine comes too late. */
export const MODEL_CHANGED_MEANWHILE = 'The model changed meanwhile, so nothing was applied.';

/** Whether what was calculated from one model are figures of the other; by default of every network and case. */
export function hasSameBasis(
  calculated: Model,
  model: Model,
  { networkIds, caseIds }: { networkIds?: readonly string[]; caseIds?: readonly string[] } = {},
): boolean {
  if (calculated === model) return true;
  return (
    calculated.id === model.id &&
    (caseIds ?? calculated.dataSets.map(({ id }) => id)).every((caseId) =>
      (networkIds ?? calculated.networks.map(({ id }) => id)).every((id) => {
        const basis = basisOf(calculated, caseId, id);
        return !!basis && basis === basisOf(model, caseId, id);
      }),
    )
  );
}

const onOtherEngine = new WeakMap<Model, Model>();

/** The model as it is when this engine calculates the networks that name none. */
export function asCalculatedBy(model: Model, engine: EngineName): Model {
  if (modelDefaultEngine(model) === engine) return model;
  let other = onOtherEngine.get(model);
  if (!other) onOtherEngine.set(model, (other = { ...model, settings: { ...model.settings, engine } }));
  return other;
}

/** Figures with the kept basis are those that the other one stands for. */
export function fitsBasis(kept: string | undefined, now: string | undefined): boolean {
  return !!kept && !!now && (kept === now || now.startsWith(`${kept} `));
}

export function exactPartOf(basis: string): string {
  return basis.split(' ', 1)[0];
}

export function isSampledBasis(basis: string | undefined): boolean {
  return !!basis?.includes(' ');
}

const NO_SETTINGS: never[] = [];

/** What the bases of all cases have in common. */
interface Frame {
  digest: Digest;
  groups: Group[];
  sampling: string;
  /** By the case's lists of findings and interventions. */
  known: WeakMap<object, WeakMap<object, Bases>>;
}

interface Group {
  /** In an order that rests on their content, so that ids do not count. */
  networks: { network: Network; digest: Digest }[];
  /** Links between its own networks. */
  inner: Digest;
  /** Links from networks of other groups. */
  outer: { link: Digest; source: string }[];
}

const frames = new WeakMap<Model, Frame>();
/** The newest first: an edit compares the new model with the one before it, of which the store has made another record. */
let recent: Frame[] = [];
const MOST_RECENT = 4;

function frameOf(model: Model): Frame {
  const known = frames.get(model);
  if (known) return known;
  const found = newFrame(model);
  // Most edits change no figure, and then all that was found stays true.
  const frame =
    recent.find(
      ({ digest, sampling }) => sampling === found.sampling && String(digest) === String(found.digest),
    ) ?? found;
  recent = [frame, ...recent.filter((each) => each !== frame)].slice(0, MOST_RECENT);
  frames.set(model, frame);
  return frame;
}

function newFrame(model: Model): Frame {
  const byDefault = modelDefaultEngine(model) === 'particle';
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const engines = new Map(
    model.networks.map((network) => [network.id, resolvedNetworkEngine(model, network, byDefault)]),
  );
  const onParticles = new Set([...engines.keys()].filter((id) => engines.get(id) === 'particle'));
  const groups = calculationGroups(model, onParticles).map(({ networkIds, links }): Group => {
    const own = networkIds.map((id) => {
      const network = networks.get(id)!;
      return { network, digest: networkDigest(model, network, engines.get(id)!) };
    });
    if (own.length > 1) own.sort((a, b) => a.digest[0] - b.digest[0] || a.digest[1] - b.digest[1]);
    const placeOf = new Map(own.map(({ network }, place) => [network.id, place]));
    const inner: Digest[] = [];
    const outer: Group['outer'] = [];
    for (const link of links) {
      const target = placeOf.get(link.targetNetwork)!;
      const source = placeOf.get(link.sourceNetwork);
      const digest = linkDigest(model, link, networks, `${source ?? ''} ${target}`);
      if (source === undefined) outer.push({ link: digest, source: link.sourceNetwork });
      else inner.push(digest);
    }
    return { networks: own, inner: sumOf(inner), outer };
  });
  const digest = joinedDigest(
    ...groups.map(({ networks: own, inner, outer }) =>
      joinedDigest(
        inner,
        ...own.map((each) => joinedDigest(digestOf(each.network.id), each.digest)),
        ...outer.map(({ link, source }) => joinedDigest(link, digestOf(source))),
      ),
    ),
  );
  const { particle } = model.settings ?? {};
  const { seed = USUAL_SEED } = particleSeedOption(particle);
  return { digest, groups, sampling: ` ${particleCountOf(particle)} ${seed}`, known: new WeakMap() };
}

function basesOf({ groups, sampling }: Frame, each: Case): Bases {
  const found = new Map<string, Digest>();
  const bases: Record<string, string> = Object.create(null);
  for (const { networks, inner, outer } of groups) {
    const digest = joinedDigest(
      inner,
      ...networks.map((own) => joinedDigest(own.digest, caseDigest(each, own.network))),
      sumOf(outer.map(({ link, source }) => joinedDigest(link, found.get(source)!))),
    );
    networks.forEach(({ network: { id } }, place) => {
      const own: Digest = place ? joinedDigest(digest, [place, 0]) : digest;
      found.set(id, own);
      bases[id] = FORM + digestText(own) + sampling;
    });
  }
  return bases;
}

/** What the link passes, and how; `places` are those of its ends in their group. */
function linkDigest(
  model: Model,
  link: NetworkLink,
  networks: ReadonlyMap<string, Network>,
  places: string,
): Digest {
  const { sourceNode, targetNode, type = 'Marginals', step, percentile, passState } = link;
  const passed =
    type === 'State'
      ? passState
      : type === 'LowerPercentile'
        ? (percentile ?? 25)
        : type === 'UpperPercentile' && (percentile ?? 75);
  const names = isValueLink(link) ? namesReadOf(model, link, networks) : [];
  return digestOf(JSON.stringify([places, sourceNode, targetNode, type, step, passed, names]));
}

/** The names by which the target's expressions read the value; it takes the place of the table when there are none. */
function namesReadOf(model: Model, link: NetworkLink, networks: ReadonlyMap<string, Network>): string[] {
  const target = networks.get(link.targetNetwork)!.nodes.find(({ id }) => id === link.targetNode);
  const read = target?.configuration.table?.expressions?.join(' ').match(DYNAMIC_NAME_PATTERN);
  return read ? dynamicLinkNames(model, link).filter((name) => read.includes(name)) : [];
}
