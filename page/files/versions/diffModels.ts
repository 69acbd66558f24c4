/*
 * Compares two models area by area and records the differences as sentences in three lists.
 * diffModels creates the lists and passes them to one function per area, which push into them in
 * place, so the order of the calls is also the order of the lines within a list. Networks, nodes,
 * links, notes, cases and groups are paired by id through matched; the pairs, except those of
 * links, are then compared by content. Settings are compared key by key instead.
 */
import type {
  Annotation,
  Case,
  Model,
  ModelSettings,
  Network,
  Node,
  Observation,
} from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { meaningfulName } from '../../model/document/placeholderNames';
import { withoutDerivedCases, withoutGeneratedNetworks } from '../../model/networks/ownedNetworks';
import { withoutResults } from '../../model/storage/recoverySnapshots';

type DiffKind = 'network' | 'node' | 'link' | 'annotation' | 'case' | 'evidence' | 'settings' | 'group';

interface DiffEntry {
  kind: DiffKind;
  /** One sentence for the user. */
  text: string;
}

/** What changed from an older to a newer model, in networks, nodes, cases, notes, settings and groups. */
export interface ModelDiff {
  added: DiffEntry[];
  removed: DiffEntry[];
  changed: DiffEntry[];
  /** Nothing of that changed. */
  empty: boolean;
  /** Nor anything else but results. */
  identical: boolean;
}

/**
 * The part of the result that is filled step by step; the two flags can be told only once all
 * areas are done.
 */
type Lists = Pick<ModelDiff, 'added' | 'removed' | 'changed'>;

/**
 * The order of the arguments gives the direction: what only the newer model has counts as added,
 * what only the older one has as removed.
 */
export function diffModels(older: Model, newer: Model): ModelDiff {
  const diff: Lists = { added: [], removed: [], changed: [] };
  // What an analysis made for itself is a result.
  const [before, now] = [older, newer].map((model) => withoutDerivedCases(withoutGeneratedNetworks(model)));
  diffNetworks(diff, before, now);
  diffCases(diff, before, now);
  diffSettings(diff, older.settings, newer.settings);
  diffNotes(diff, older, newer, 'on the model diagram');
  diffGroups(diff, before, now);
  const empty = !diff.added.length && !diff.removed.length && !diff.changed.length;
  // The flag identical looks at the whole models without their results, not at the lists. A
  // difference in something that no area covers therefore gives empty true and identical false.
  return { ...diff, empty, identical: empty && !differs(withoutResults(older), withoutResults(newer)) };
}

function diffNetworks(diff: Lists, older: Model, newer: Model) {
  const { added, removed, both } = matched(older.networks, newer.networks);
  const titled = ({ id, name }: Network) => ({ kind: 'network' as const, text: `Network ${name} (${id})` });
  diff.added.push(...added.map(titled));
  diff.removed.push(...removed.map(titled));
  // Networks found on one side only are told in a single line; their nodes, links and notes are
  // not listed. Only pairs are looked into.
  for (const [before, now] of both) {
    const { id, name } = now;
    const change = (text: string) => diff.changed.push({ kind: 'network', text });
    // The id stays in the sentence, since the name has just changed and may not be unique.
    if (before.name !== name) change(`Renamed network “${before.name}” → “${name}” (${id})`);
    if (noteOf(before) !== noteOf(now)) change(`Notes of network “${name}” changed (${id})`);
    diffNodes(diff, before, now);
    diffLinks(diff, before, now);
    diffNotes(diff, before, now, `on network “${name}”`);
  }
}

/**
 * Sentences end with the newer name of the network, so a node changed in a network renamed from
 * “Weather” to “Sky” is told as “in Sky”.
 */
function diffNodes(diff: Lists, older: Network, newer: Network) {
  const { added, removed, both } = matched(older.nodes, newer.nodes);
  const entry = (text: string) => ({ kind: 'node' as const, text: `${text} in ${newer.name}` });
  const titled = ({ id, name }: Node) => entry(`Node ${name} (${id})`);
  diff.added.push(...added.map(titled));
  diff.removed.push(...removed.map(titled));
  for (const [before, now] of both) {
    const named = `${now.name} (${now.id})`;
    const { configuration: was } = before;
    const { configuration: is } = now;
    // One node can give several lines, one for each aspect that differs. An aspect without a
    // change leaves false here.
    const changes = [
      before.name !== now.name && `Renamed “${before.name}” → “${now.name}” (${now.id})`,
      was.type !== is.type && `Type of ${named}: ${was.type} → ${is.type}`,
      differs(was.states, is.states) && `States of ${named} changed`,
      differs(was.table, is.table) && `Probability table of ${named} changed`,
      noteOf(before) !== noteOf(now) && `Notes of ${named} changed`,
    ];
    // Drops the false values, since an empty array adds nothing in flatMap, and wraps the
    // remaining sentences.
    diff.changed.push(...changes.flatMap((text) => (text ? entry(text) : [])));
  }
}

/**
 * A link is identified by its two ends alone. One turned from rain→wet to wet→rain is therefore
 * one removed and one added link, and there is no such thing as a changed link.
 */
function diffLinks(diff: Lists, older: Network, newer: Network) {
  const linksOf = ({ links }: Network) =>
    links.map(({ parent, child }) => ({ id: `${parent}→${child}`, parent, child }));
  const { added, removed } = matched(linksOf(older), linksOf(newer));
  const titled = ({ id }: { id: string }) => ({
    kind: 'link' as const,
    text: `Link ${id} in ${newer.name}`,
  });
  diff.added.push(...added.map(titled));
  diff.removed.push(...removed.map(titled));
}

/**
 * Models and networks both fit this shape, so diffNotes serves the diagram of the model as well as
 * each network.
 */
type WithNotes = { annotations?: Annotation[] };

function diffNotes(diff: Lists, older: WithNotes, newer: WithNotes, place: string) {
  const { added, removed, both } = matched(older.annotations, newer.annotations);
  const entry = (text: string) => ({ kind: 'annotation' as const, text: `${text} ${place}` });
  diff.added.push(...added.map((note) => entry(`${noteKind(note)} added`)));
  diff.removed.push(...removed.map((note) => entry(`${noteKind(note)} removed`)));
  for (const [before, now] of both) {
    // The negations compare only whether there is an image. Going from an image to none is a
    // replacement; two different images fall to the next branch, and text is compared only if the
    // images are equal. Each pair thus gives one line at most.
    if (!before.image !== !now.image) diff.changed.push(entry('Annotation replaced'));
    else if (before.image !== now.image) diff.changed.push(entry('Image changed'));
    else if (ownText(before) !== ownText(now)) diff.changed.push(entry('Note text edited'));
  }
}

/**
 * An image takes precedence: a note with both an image and a link counts as “Image”.
 */
function noteKind({ image, linkedNodeId, linkedNetworkId }: Annotation) {
  if (image) return 'Image';
  return linkedNodeId || linkedNetworkId ? 'Linked note' : 'Note';
}

/**
 * Gives the text of plain notes only. Images and linked notes yield an empty text, so a different
 * text between two linked notes is not reported.
 */
const ownText = (note: Annotation) => (noteKind(note) === 'Note' ? (note.text ?? '') : '');

function diffCases(diff: Lists, older: Model, newer: Model) {
  const { added, removed, both } = matched(older.dataSets, newer.dataSets);
  const titled = ({ id }: Case) => ({ kind: 'case' as const, text: `Case “${id}”` });
  diff.added.push(...added.map(titled));
  diff.removed.push(...removed.map(titled));
  // Holds the older side of the cases that exist in both models, for lookup by id.
  const before = new Map(both.map(([each]) => [each.id, each]));
  // What is observed in a network that came or went is told with it: a learned one brings all rows of its data.
  const networks = new Set(matched(older.networks, newer.networks).both.map(([{ id }]) => id));
  // Observations that name no network are always compared.
  const inBoth = ({ network }: Observation) => !network || networks.has(network);
  for (const now of newer.dataSets) {
    // Undefined for a case that is new. Its count is then 0, and the case is told once as added,
    // without a second line on its evidence.
    const was = before.get(now.id)?.observations.filter(inBoth);
    const count = was ? observationChanges(was, now.observations.filter(inBoth)) : 0;
    if (count)
      diff.changed.push({
        kind: 'evidence',
        text: `${counted(count, 'observation change')} in case “${now.id}”`,
      });
  }
}

/**
 * Counts places, not entries. A finding that came, went or got other entries counts one each: rain
 * from Yes to No and wet without its finding make 2.
 */
function observationChanges(older: Observation[], newer: Observation[]): number {
  const [before, now] = [entriesByPlace(older), entriesByPlace(newer)];
  // The union of both sides is needed, as a place missing on one side yields undefined there and
  // so differs from any text.
  const places = new Set([...before.keys(), ...now.keys()]);
  return [...places].filter((place) => before.get(place) !== now.get(place)).length;
}

function entriesByPlace(observations: Observation[]) {
  // Network, node and constant name together make the key. If several observations share it, the
  // last one stands for the place. The member list passed to stringify fixes the order of members
  // at every depth and leaves out those it does not name.
  return new Map(
    observations.map(({ network = '', node, constantName = '', entries }) => [
      `${network}|${node}|${constantName}`,
      JSON.stringify(entries, ENTRY_MEMBERS),
    ]),
  );
}

/** Typed and imported findings hold them in different orders. */
const ENTRY_MEMBERS = ['value', 'weight', 'censoring', 'min', 'max'];

/**
 * A setting without a label here is shown under its own key, as “particle” is.
 */
const SETTING_LABELS: Record<string, string> = {
  iterations: 'Max iterations',
  convergence: 'Simulation convergence',
  tolerance: 'Evidence tolerance',
  sampleSizeRanked: 'Ranked sample size',
  splitMetric: 'Split metric',
  simulationLogging: 'Simulation logging',
  parameterLearningLogging: 'Parameter-learning logging',
  notes: 'Notes',
};

function diffSettings(diff: Lists, older: ModelSettings = {}, newer: ModelSettings = {}) {
  // Spreading both sides gives every key once, those of the older settings first.
  for (const key of Object.keys({ ...older, ...newer }) as (keyof ModelSettings)[]) {
    const [before, now] = [older[key], newer[key]];
    // A setting that goes from undefined to an empty text differs as a value but says nothing to
    // the user, so it is passed over.
    if (!differs(before, now) || (isBlank(before) && isBlank(now))) continue;
    const setting = `Setting “${SETTING_LABELS[key] ?? key}”`;
    const [from, to] = [before, now].map((value) => settingText(key, value));
    // Blank on the older side means added, blank on the newer side removed. Tolerance going from 1
    // to undefined is “cleared”, while iterations from 50 to 100 is “changed”.
    const list = isBlank(before) ? 'added' : isBlank(now) ? 'removed' : 'changed';
    // The values are left out where settingText gives none: two objects for “particle” result in
    // “changed” without from and to.
    const text = {
      added: to ? `${setting} set to ${to}` : `${setting} added`,
      removed: `${setting} cleared`,
      changed: from && to ? `${setting}: ${from} → ${to}` : `${setting} changed`,
    }[list];
    diff[list].push({ kind: 'settings', text });
  }
}

/**
 * Zero and false are real values and not blank, so a setting switched to false is told as “off”.
 */
const isBlank = (value: unknown) => value === undefined || value === null || value === '';

/** Empty for what is too long to be told in a line. */
function settingText(key: string, value: unknown) {
  if (key === 'notes' || isBlank(value) || typeof value === 'object') return '';
  if (typeof value === 'boolean') return value ? 'on' : 'off';
  return String(value);
}

function diffGroups(diff: Lists, older: Model, newer: Model) {
  const { added, removed, both } = matched(older.groups, newer.groups);
  const entry = (text: string) => ({ kind: 'group' as const, text });
  diff.added.push(...added.map(({ label }) => entry(`Group “${label}”`)));
  diff.removed.push(...removed.map(({ label }) => entry(`Group “${label}”`)));
  for (const [before, now] of both) {
    if (before.label !== now.label)
      diff.changed.push(entry(`Group renamed “${before.label}” → “${now.label}”`));
    // Sorted so that the order of members does not count, and copied first because sort works in
    // place and would reorder the model's own array.
    if (differs([...before.members].sort(), [...now.members].sort()))
      diff.changed.push(entry(`Group “${now.label}” membership changed`));
  }
}

/** Additions in the order of the newer list, all else in that of the older one. */
function matched<Part extends { id: string }>(older: Part[] = [], newer: Part[] = []) {
  const before = new Set(older.map(({ id }) => id));
  // Gives the newer part for an id directly, without searching the list for every older part. With
  // a repeated id the last one stays.
  const now = new Map(newer.map((part) => [part.id, part]));
  return {
    added: newer.filter(({ id }) => !before.has(id)),
    removed: older.filter(({ id }) => !now.has(id)),
    both: older.flatMap((part): [Part, Part][] => {
      const same = now.get(part.id);
      return same ? [[part, same]] : [];
    }),
  };
}

/**
 * Description and name go through meaningfulName together, and a change counts only if its result
 * differs.
 */
const noteOf = ({ description, name }: { description?: string; name: string }) =>
  meaningfulName(description, name);

/**
 * Compares by JSON text: members that are undefined count as absent, while members in another
 * order count as a difference.
 */
const differs = (before: unknown, now: unknown) => JSON.stringify(before) !== JSON.stringify(now);
