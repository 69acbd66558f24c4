/*
 * Builds the store actions that record what is known in a case. An action reads the current state,
 * settles which case, network and node are meant, derives a new model without changing the old
 * one, and passes it to the store's update together with a reason for the modification log.
 * Findings, constants and do() settings are lists on the case, matched by node, network and
 * constant name. A change replaces the matching record by taking it out and appending the new one.
 */
import type {
  Case,
  Intervention,
  Model,
  Network,
  Observation,
  ObservationEntry,
} from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isSummaryNode } from '../../../common/document/nodePredicates';
import { groupedBy } from '../../../common/lists/groupedBy';
import { findFindingEntry } from '../cases/observationIndex';
import { caseById, networkById, withNetwork } from '../document/modelLookUps';
import type { Change } from '../store/modificationLog';
import type { StoreTools } from '../store/storeActions';
import { nodeOf, nodeTitle } from './editedNodes';

/** One edit of several; only "set-evidence" has entries, and only "set-const" a value. */
export interface ObservationEdit {
  dataSetId: string;
  networkId: string;
  nodeId: string;
  op: 'set-evidence' | 'clear-evidence' | 'set-const' | 'clear-const';
  entries?: ObservationEntry[];
  /**
   * Also narrows what a clearing edit removes: with a name, that constant's value; without one,
   * the node's own finding.
   */
  constantName?: string;
  value?: string | number;
}

/**
 * What is known in a case, and its do() settings. All but `setNetworkCausal` also work while a calculation
 * runs. Without a case id they concern the active case; without a network id the active network when it has
 * the node, else the first that has it. Inputs and nodes that only sum up others take no findings.
 */
export interface FindingActions {
  /**
   * Also ends a do() setting of the node, which the soft and censored findings leave in place.
   */
  setObservation(nodeId: string, value: string | number, caseId?: string, networkId?: string): void;
  /** The value lies in a range. */
  setObservationCensored(
    nodeId: string,
    range: { min?: number; max?: number },
    caseId?: string,
    networkId?: string,
  ): void;
  /** A weight for each state, by position; none above 0 clears the finding. */
  setSoftObservation(nodeId: string, weights: number[], caseId?: string, networkId?: string): void;
  clearObservation(nodeId: string, caseId?: string, networkId?: string): void;
  /**
   * All in one step; findings of unknown cases are skipped.
   */
  clearObservations(findings: { dataSetId: string; network?: string; node: string }[]): void;
  setConstantObservation(
    nodeId: string,
    constantName: string,
    value: string | number,
    caseId?: string,
    networkId?: string,
  ): void;
  clearConstantObservation(nodeId: string, constantName: string, caseId?: string, networkId?: string): void;
  /**
   * Replaces the node's finding; without a state or a value nothing happens.
   */
  setIntervention(
    nodeId: string,
    setting: Pick<Intervention, 'state' | 'value'>,
    caseId?: string,
    networkId?: string,
  ): void;
  clearIntervention(nodeId: string, caseId?: string, networkId?: string): void;
  /** Edits of several cases as one step. */
  applyObservationEdits(edits: ObservationEdit[]): void;
  /**
   * Null when nothing is found. Without a network id it asks for the active network and does not
   * look for another one that has the node.
   */
  observationFor(nodeId: string, caseId?: string, networkId?: string): Observation | null;
  /** An ordinary network has neither unmeasured common causes nor do() settings. */
  setNetworkCausal(networkId: string, causal: boolean): void;
}

/** A node of a network, in one case. */
interface Place {
  caseId: string;
  networkId: string;
  nodeId: string;
}

export function findingActions({ get, guardedUpdate, findingsUpdate }: StoreTools): FindingActions {
  // A network id that is given is taken as it is; only a missing one starts the search by node.
  // Whether the node exists is left to the callers to check.
  function placeOf(nodeId: string, caseId?: string, networkId?: string): Place {
    const { model, activeNetworkId, activeCaseId } = get();
    return {
      nodeId,
      caseId: caseId ?? activeCaseId,
      networkId: networkId ?? networkOfNode(model, activeNetworkId, nodeId),
    };
  }
  /** The change gives the case's new lists. */
  function edit(place: Place, text: (node: string) => string, change: (each: Case) => Partial<Case>) {
    const { model } = get();
    // For an unknown case nothing is written and nothing logged.
    if (!caseById(model, place.caseId)) return;
    findingsUpdate({ model: withCase(model, place.caseId, change), why: [reasonFor(model, place, text)] });
  }
  // Replaces the node's finding in one go. Empty entries only remove the old one, which is how a
  // soft observation without weights clears. Constants of the node stay, because no constant name
  // is passed on to the removal.
  function setFinding(
    place: Place,
    entries: ObservationEntry[],
    text: (node: string) => string,
    endsIntervention = false,
  ) {
    const { networkId: network, nodeId: node } = place;
    // Refused without a message, before the model or the log is touched.
    if (!takesFindings(networkById(get().model, network), node)) return;
    edit(place, text, (each) => ({
      observations: [
        ...withoutFindings(each.observations, place),
        ...(entries.length ? [{ network, node, entries }] : []),
      ],
      ...(endsIntervention && withoutInterventions(each, place)),
    }));
  }

  return {
    setObservation(nodeId, value, caseId, networkId) {
      setFinding(
        placeOf(nodeId, caseId, networkId),
        [{ value, weight: 1 }],
        (node) => `Observed: ${node} = ${value}`,
        true,
      );
    },
    setObservationCensored(nodeId, { min, max }, caseId, networkId) {
      // An open bound is left out rather than stored as undefined. The tests are against
      // undefined, so a bound of 0 counts: a minimum of 0 alone is stored as such and logged as
      // "≥0".
      const censoring = { ...(min !== undefined && { min }), ...(max !== undefined && { max }) };
      const range = min === undefined ? `≤${max}` : max === undefined ? `≥${min}` : `${min}..${max}`;
      setFinding(
        placeOf(nodeId, caseId, networkId),
        [{ value: '', weight: 1, censoring }],
        (node) => `Censored observation: ${node} ${range}`,
      );
    },
    // The network is settled here already, since the states that the weights refer to must come
    // from the network the finding is written to.
    setSoftObservation(nodeId, weights, caseId, networkId = get().activeNetworkId) {
      const node = nodeOf(networkById(get().model, networkId), nodeId);
      // For the states No and Yes, the weights 0 and 0.4 leave the single entry Yes with 0.4.
      // Missing weights count as 0, and surplus ones are ignored.
      const entries = (node?.configuration.states ?? [])
        .map((value, i) => ({ value, weight: weights[i] ?? 0 }))
        .filter(({ weight }) => weight > 0);
      const what = entries.length ? 'Soft observation set' : 'Observation cleared';
      setFinding(placeOf(nodeId, caseId, networkId), entries, (name) => `${what}: ${name}`);
    },
    // Does not ask whether the node takes findings, so one that is still recorded on an input can
    // be removed too.
    clearObservation(nodeId, caseId, networkId) {
      const place = placeOf(nodeId, caseId, networkId);
      edit(place, clearedText, ({ observations }) => ({
        observations: withoutFindings(observations, place),
      }));
    },
    clearObservations(findings) {
      const { model } = get();
      const places = findings
        .filter(({ dataSetId }) => caseById(model, dataSetId))
        .map(({ dataSetId, network, node }) => placeOf(node, dataSetId, network));
      if (!places.length) return;
      // Each removal works on the outcome of the one before; starting from the stored model each
      // time would keep only the last removal.
      const cleared = places.reduce(
        (changed, place) =>
          withCase(changed, place.caseId, ({ observations }) => ({
            observations: withoutFindings(observations, place),
          })),
        model,
      );
      findingsUpdate({
        model: cleared,
        why: places.map((place) => reasonFor(cleared, place, clearedText)),
      });
    },
    setConstantObservation(nodeId, constantName, value, caseId, networkId) {
      const place = placeOf(nodeId, caseId, networkId);
      // The constant must be among the variables of the node in that very network.
      if (!hasConstant(networkById(get().model, place.networkId), nodeId, constantName)) return;
      // The constant name sets this record apart from the node's own finding, so both can stand in
      // the list side by side.
      const set = { network: place.networkId, node: nodeId, constantName, entries: [{ value, weight: 1 }] };
      edit(
        place,
        (name) => `Constant set: ${name}.${constantName} = ${value}`,
        ({ observations }) => ({
          observations: [...withoutFindings(observations, place, constantName), set],
        }),
      );
    },
    clearConstantObservation(nodeId, constantName, caseId, networkId) {
      const place = placeOf(nodeId, caseId, networkId);
      edit(
        place,
        (name) => `Constant cleared: ${name}.${constantName}`,
        ({ observations }) => ({ observations: withoutFindings(observations, place, constantName) }),
      );
    },
    setIntervention(nodeId, { state, value }, caseId, networkId) {
      const place = placeOf(nodeId, caseId, networkId);
      // A value of 0 or an empty state is a setting; only when both are undefined is there nothing
      // to set.
      if (!nodeOf(networkById(get().model, place.networkId), nodeId) || (state ?? value) === undefined)
        return;
      const set: Intervention = {
        network: place.networkId,
        node: nodeId,
        ...(state !== undefined && { state }),
        ...(value !== undefined && { value }),
      };
      // A node has either a finding or a do() setting, so the finding goes in the same step. Its
      // constants stay.
      edit(
        place,
        (name) => `Intervention (do): ${name} = ${state ?? value}`,
        (each) => ({
          observations: withoutFindings(each.observations, place),
          interventions: [...(withoutInterventions(each, place).interventions ?? []), set],
        }),
      );
    },
    clearIntervention(nodeId, caseId, networkId) {
      const place = placeOf(nodeId, caseId, networkId);
      const each = caseById(get().model, place.caseId);
      // Without this check, clearing where nothing is set would still hand an update and a log
      // entry to the store.
      if (!each?.interventions?.some((intervention) => isAt(intervention, place))) return;
      edit(
        place,
        (name) => `Intervention cleared: ${name}`,
        (shown) => withoutInterventions(shown, place),
      );
    },
    applyObservationEdits(edits) {
      const { model } = get();
      const caseIds = new Set(model.dataSets.map(({ id }) => id));
      // Edits that do not apply drop out one by one; the others are still carried out.
      const applied = edits.filter(
        (each) => caseIds.has(each.dataSetId) && isAllowed(networkById(model, each.networkId), each),
      );
      if (!applied.length) return;
      const byCase = groupedBy(applied, ({ dataSetId }) => dataSetId);
      const dataSets = model.dataSets.map((each) => {
        const own = byCase.get(each.id);
        return own ? { ...each, ...withEdits(each, own) } : each;
      });
      // One log entry for each network, however many of its nodes were edited.
      const named = new Set(applied.map(({ networkId }) => networkId));
      findingsUpdate({
        model: { ...model, dataSets },
        why: [...named].map((id) => [id, 'Data pasted']),
      });
    },
    observationFor(nodeId, caseId = get().activeCaseId, networkId = get().activeNetworkId) {
      return findFindingEntry(caseById(get().model, caseId)?.observations, networkId, nodeId) ?? null;
    },
    setNetworkCausal(networkId, causal) {
      const { model } = get();
      // What it may become depends on its links.
      if (isDynamicNetwork(networkById(model, networkId))) {
        // A dynamic network is handed on to the action for network kinds; with `causal` false
        // nothing is changed here.
        if (causal) get().setNetworkKind(networkId, 'causal');
        return;
      }
      const changed = causal
        ? withNetwork(model, networkId, (network) =>
            network.kind === 'causal' ? network : { ...network, kind: 'causal' },
          )
        : withoutCauses(model, networkId);
      // A network that is already in the wanted state comes back as the same object. The
      // comparison is meant to keep such calls from becoming a step.
      if (changed !== model) guardedUpdate({ model: changed });
    },
  };
}

/** The active network when it has the node, else the first that has it. */
function networkOfNode(model: Model, activeNetworkId: string, nodeId: string): string {
  const holds = (network?: Network) => !!nodeOf(network, nodeId);
  if (holds(networkById(model, activeNetworkId))) return activeNetworkId;
  // When no network has the node, the active id is returned all the same, so callers still have to
  // look the node up.
  return model.networks.find(holds)?.id ?? activeNetworkId;
}

function takesFindings(network: Network | undefined, nodeId: string) {
  const node = nodeOf(network, nodeId);
  // A node that was found proves that the network is there, hence the assertion.
  return !!node && !node.configuration.input && !isSummaryNode(network!, node);
}

function hasConstant(network: Network | undefined, nodeId: string, constantName = '') {
  return !!nodeOf(network, nodeId)?.configuration.variables?.some(({ name }) => name === constantName);
}

/** Several edits are refused what a single one is. */
function isAllowed(network: Network | undefined, { op, nodeId, constantName }: ObservationEdit) {
  if (op === 'set-evidence') return takesFindings(network, nodeId);
  // Both clearing operations pass without a look at the network, so leftovers of a removed node
  // can still be cleared.
  return op !== 'set-const' || hasConstant(network, nodeId, constantName);
}

function clearedText(node: string) {
  return `Observation cleared: ${node}`;
}

/**
 * Pairs the network whose log gets the entry with its text, in which the node appears by name or,
 * without one, by id.
 */
function reasonFor(model: Model, { networkId, nodeId }: Place, text: (node: string) => string): Change {
  return [networkId, text(nodeTitle(networkById(model, networkId), nodeId))];
}

/** A record without a network, from an older file, holds in every network that has the node. */
function isAt({ network, node }: { network?: string; node: string }, { networkId, nodeId }: Place) {
  return node === nodeId && (!network || network === networkId);
}

/** Without the node's finding or, when a constant is named, without that constant's value. */
function withoutFindings(observations: Observation[], place: Place, constantName?: string) {
  // An empty constant name is treated like a missing one. With no name asked for, a record of the
  // constant "p" stays and the node's own finding goes; with "p" asked for, it is the other way
  // round.
  return observations.filter(
    (each) => !isAt(each, place) || (each.constantName || undefined) !== constantName,
  );
}

/**
 * A case without the list gets no empty one, so spreading the outcome adds no new member.
 */
function withoutInterventions({ interventions }: Case, place: Place): Pick<Case, 'interventions'> {
  return interventions ? { interventions: interventions.filter((each) => !isAt(each, place)) } : {};
}

/**
 * Other cases keep their identity; the named one is a shallow copy in which the members given by
 * the change replace the old ones.
 */
function withCase(model: Model, caseId: string, change: (each: Case) => Partial<Case>): Model {
  const dataSets = model.dataSets.map((each) => (each.id === caseId ? { ...each, ...change(each) } : each));
  return { ...model, dataSets };
}

/**
 * The case after its edits: what they name goes, and what they set comes at the end, in their order. Of several edits
 * of one place, as a file with a case in two lines gives them, the last holds.
 */
function withEdits({ observations, interventions }: Case, all: ObservationEdit[]): Partial<Case> {
  // The separator keeps joined parts apart: node "ab" with constant "c" and node "a" with constant
  // "bc" would otherwise share a key.
  const key = (node: string, constantName = '') => `${node}\0${constantName}`;
  // A map keeps the position of the first entry for a key but the value of the last. Rain set to
  // "No" and then to "Yes" thus yields one edit, "Yes", in the place of the first.
  const places = new Map(
    all.map((edit) => [`${edit.networkId}\0${key(edit.nodeId, edit.constantName)}`, edit]),
  );
  const edits = [...places.values()];
  // Grouped without the network on purpose: an old record may name none, and must then be found by
  // an edit of any network. The network is compared afterwards.
  const named = groupedBy(edits, ({ nodeId, constantName }) => key(nodeId, constantName));
  // Only a finding that is set ends a do() setting; clearing one or touching a constant does not.
  const observed = groupedBy(
    edits.filter(({ op }) => op === 'set-evidence'),
    ({ nodeId }) => nodeId,
  );
  const concerned = (network: string | undefined, by: ObservationEdit[] = []) =>
    by.some(({ networkId }) => !network || network === networkId);
  // Clearing edits contribute nothing here; they act only through the filter below.
  const set = edits.flatMap(({ op, networkId: network, nodeId: node, ...edit }): Observation[] => {
    if (op === 'set-evidence') return [{ network, node, entries: edit.entries ?? [] }];
    if (op !== 'set-const') return [];
    const { constantName, value = '' } = edit;
    return [{ network, node, constantName, entries: [{ value, weight: 1 }] }];
  });
  return {
    observations: [
      ...observations.filter(
        (each) => !concerned(each.network, named.get(key(each.node, each.constantName))),
      ),
      ...set,
    ],
    ...(interventions && {
      interventions: interventions.filter(({ network, node }) => !concerned(network, observed.get(node))),
    }),
  };
}

/** The network as an ordinary one, and the cases without its do() settings. */
export function withoutCauses(model: Model, networkId: string): Model {
  // Taking the two members out of the rest removes the keys themselves. A network with neither is
  // returned as it is, so that the caller can tell that nothing changed.
  const ordinary = withNetwork(model, networkId, (network) => {
    const { kind, confounders, ...rest } = network;
    return kind || confounders ? rest : network;
  });
  const concerns = ({ network }: Intervention) => !network || network === networkId;
  // Starts from the changed networks and copies only cases that have a setting to lose. Settings
  // without a network id go too, since they also hold in this network.
  return model.dataSets.reduce(
    (changed, each) =>
      each.interventions?.some(concerns)
        ? withCase(changed, each.id, ({ interventions = [] }) => ({
            interventions: interventions.filter((other) => !concerns(other)),
          }))
        : changed,
    ordinary,
  );
}
