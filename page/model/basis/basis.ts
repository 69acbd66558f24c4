import type { Case, EngineName, Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { modelDefaultEngine, resolvedNetworkEngine } from '../../../common/document/engineChoice';
import {
  DYNAMIC_NAME_PATTERN,
  dynamicLinkNames,
  isValueLink,
} from '../../../common/document/linkedValueNames';
import { particleCountOf, particleSeedOption } from '../../../common/document/particleSettings';
import { groupedBy } from '../../../common/lists/groupedBy';
import { calculationGroups } from './calculationGroups';
import { caseDigest } from './caseDigest';
import { type Digest, digestOf, digestText, joinedDigest, sumOf } from './digests';
import { canonicalOrder, compared } from './equalNetworks';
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
  members: Member[];
  links: GroupLink[];
  /** Where the contents alone give the networks an order. */
  placed?: Placed;
}

interface Member {
  network: Network;
  digest: Digest;
}

interface GroupLink {
  source: string;
  target: string;
  /** What the link passes, and how. */
  passed: string;
}

interface Placed {
  /** In an order that rests on their content, so that ids do not count. */
  members: Member[];
  /** Links between its own networks. */
  inner: Digest;
  /** Links from networks of other groups. */
  outer: { link: Digest; source: string }[];
  /** By place, the first place of a network that nothing tells apart from this one. */
  kinds?: number[];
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
    const members = networkIds.map((id): Member => {
      const network = networks.get(id)!;
      return { network, digest: networkDigest(model, network, engines.get(id)!) };
    });
    if (members.length > 1) members.sort((a, b) => compared(a.digest, b.digest));
    const into = links.map((link): GroupLink => {
      const { sourceNetwork: source, targetNetwork: target } = link;
      return { source, target, passed: passedText(model, link, networks) };
    });
    const isClear = members.every(({ digest }, i) => !i || compared(members[i - 1].digest, digest));
    return { members, links: into, ...(isClear && { placed: placedGroup(members, into) }) };
  });
  const digest = joinedDigest(
    ...groups.map(({ members, links, placed = placedGroup(members, links) }) =>
      joinedDigest(
        placed.inner,
        ...members.map((each) => joinedDigest(digestOf(each.network.id), each.digest)),
        ...placed.outer.map(({ link, source }) => joinedDigest(link, digestOf(source))),
      ),
    ),
  );
  const { particle } = model.settings ?? {};
  const { seed = USUAL_SEED } = particleSeedOption(particle);
  return { digest, groups, sampling: ` ${particleCountOf(particle)} ${seed}`, known: new WeakMap() };
}

function placedGroup(members: Member[], links: readonly GroupLink[]): Placed {
  const placeOf = new Map(members.map(({ network }, place) => [network.id, place]));
  const inner: Digest[] = [];
  const outer: Placed['outer'] = [];
  for (const { source, target, passed } of links) {
    const from = placeOf.get(source);
    const link = digestOf(`["${from ?? ''} ${placeOf.get(target)}",${passed}]`);
    if (from === undefined) outer.push({ link, source });
    else inner.push(link);
  }
  return { members, inner: sumOf(inner), outer };
}

function basesOf({ groups, sampling }: Frame, each: Case): Bases {
  const first = digestsIn(groups, each);
  const counts = new Map<string, number>();
  for (const digest of first.values()) counts.set(String(digest), (counts.get(String(digest)) ?? 0) + 1);
  // To read one of two equal networks twice is not to read both.
  const isRepeated = (id: string) => counts.get(String(first.get(id)))! > 1;
  const isShared = groups.some(({ links }) => links.some(({ source }) => isRepeated(source)));
  const found = isShared ? digestsIn(groups, each, sharingIn(groups, first, isRepeated)) : first;
  const bases: Record<string, string> = Object.create(null);
  for (const [id, digest] of found) bases[id] = FORM + digestText(digest) + sampling;
  return bases;
}

/** By network. `sharing` adds to a group what its contents alone don't tell. */
function digestsIn(
  groups: readonly Group[],
  each: Case,
  sharing?: ReadonlyMap<Group, Digest>,
): Map<string, Digest> {
  const found = new Map<string, Digest>();
  for (const group of groups) {
    const { members, inner, outer, kinds } = group.placed ?? placedAlike(group, each, found);
    const shared = sharing?.get(group);
    const digest = joinedDigest(
      inner,
      ...members.map((own) => joinedDigest(own.digest, caseDigest(each, own.network))),
      sumOf(outer.map(({ link, source }) => joinedDigest(link, found.get(source)!))),
      ...(shared ? [shared] : []),
    );
    members.forEach(({ network: { id } }, place) => {
      const kind = kinds?.[place] ?? place;
      found.set(id, kind ? joinedDigest(digest, [kind, 0]) : digest);
    });
  }
  return found;
}

/** Equal networks are told apart by what the case sets on them and what they are linked with. */
function placedAlike({ members, links }: Group, each: Case, found: ReadonlyMap<string, Digest>): Placed {
  const placeOf = new Map(members.map(({ network }, place) => [network.id, place]));
  const contents = members.map(({ network, digest }) => {
    const read = links.filter(({ source, target }) => target === network.id && !placeOf.has(source));
    const outside = read.map(({ source, passed }) => joinedDigest(digestOf(passed), found.get(source)!));
    return joinedDigest(digest, caseDigest(each, network), sumOf(outside));
  });
  const between = links.flatMap(({ source, target, passed }) => {
    const from = placeOf.get(source);
    return from === undefined ? [] : { source: from, target: placeOf.get(target)!, digest: digestOf(passed) };
  });
  const { order, kinds } = canonicalOrder(contents, between);
  const texts = order.map((at) => String(kinds[at]));
  const ordered = order.map((at) => members[at]);
  return { ...placedGroup(ordered, links), kinds: texts.map((text) => texts.indexOf(text)) };
}

/**
 * How a group reads networks of equal contents, where it reads several of them: two values of one network belong
 * together, and those of two don't.
 */
function sharingIn(
  groups: readonly Group[],
  digests: ReadonlyMap<string, Digest>,
  isRepeated: (id: string) => boolean,
): Map<Group, Digest> {
  const sharing = new Map<Group, Digest>();
  /** By network: the repeated ones that it hangs on. */
  const reached = new Map<string, ReadonlySet<string>>();
  for (const group of groups) {
    const own = new Set(group.members.map(({ network }) => network.id));
    const ways = new Map<string, Digest[]>();
    for (const { source, target, passed } of group.links) {
      if (own.has(source)) continue;
      const way = joinedDigest(digestOf(passed), digests.get(source)!, digests.get(target)!);
      for (const id of [...(reached.get(source) ?? []), ...(isRepeated(source) ? [source] : [])])
        ways.set(id, [...(ways.get(id) ?? []), way]);
    }
    const all = new Set(ways.keys());
    for (const id of own) reached.set(id, all);
    const equals = groupedBy([...ways], ([id]) => String(digests.get(id)));
    const several = [...equals.values()].filter((alike) => alike.length > 1).flat();
    if (several.length)
      sharing.set(group, sumOf(several.map(([id, links]) => joinedDigest(digests.get(id)!, sumOf(links)))));
  }
  return sharing;
}

function passedText(model: Model, link: NetworkLink, networks: ReadonlyMap<string, Network>): string {
  const { sourceNode, targetNode, type = 'Marginals', step, percentile, passState } = link;
  const passed =
    type === 'State'
      ? passState
      : type === 'LowerPercentile'
        ? (percentile ?? 25)
        : type === 'UpperPercentile' && (percentile ?? 75);
  const names = isValueLink(link) ? namesReadOf(model, link, networks) : [];
  return JSON.stringify([sourceNode, targetNode, type, step, passed, names]).slice(1, -1);
}

/** The names by which the target's expressions read the value; it takes the place of the table when there are none. */
function namesReadOf(model: Model, link: NetworkLink, networks: ReadonlyMap<string, Network>): string[] {
  const target = networks.get(link.targetNetwork)!.nodes.find(({ id }) => id === link.targetNode);
  const read = target?.configuration.table?.expressions?.join(' ').match(DYNAMIC_NAME_PATTERN);
  return read ? dynamicLinkNames(model, link).filter((name) => read.includes(name)) : [];
}
