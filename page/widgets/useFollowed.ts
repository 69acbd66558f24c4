import { useEffect, useState } from 'react';
import type { Model } from '../../common/document/documentTypes';
import { useModelStore } from '../model/store/modelStore';

/** How networks, nodes and cases are called now that a page chose under their ids of before. */
export interface Renames {
  networkId(id: string): string;
  /** `network`: the id of before. */
  nodeId(network: string, id: string): string;
  caseId(id: string): string;
}

interface Held<Choices> {
  /** In which their ids stand. */
  model: Model;
  choices: Choices;
}

/** What pages had chosen for their analyses when they were left; with a new result an analysis is another object. */
const left = new WeakMap<object, Map<string, unknown>>();

/**
 * Choices of a page that are not stored yet. They follow renames, also when these are undone. With a place they are there
 * again when the page is.
 */
export function useFollowed<Choices>(
  start: () => Choices,
  follow: (choices: Choices, renames: Renames) => Choices,
  { of, as }: { of?: object; as?: string } = {},
): [Choices, (choices: Choices) => void] {
  const model = useModelStore((state) => state.model);
  const [held, hold] = useState<Held<Choices>>(() => {
    const before = (of && as && left.get(of)?.get(as)) as Held<Choices> | undefined;
    const isKept = before && !isAnyGone(before.model, model, (renames) => follow(before.choices, renames));
    return isKept ? before : { model, choices: start() };
  });
  useEffect(() => {
    if (of && as) left.set(of, new Map(left.get(of)).set(as, held));
  }, [of, as, held]);
  let { choices } = held;
  if (held.model !== model) {
    const renames = renamesBetween(held.model, model);
    if (renames) choices = follow(choices, renames);
    hold({ model, choices });
  }
  return [choices, (changed) => hold({ model, choices: changed })];
}

/** Nothing when all ids are as they were. */
export function renamesBetween(before: Model, now: Model): Renames | undefined {
  if (before.networks === now.networks && before.dataSets === now.dataSets) return undefined;
  const cases = renamed(before.dataSets, now.dataSets);
  const networks = renamed(before.networks, now.networks);
  const nodes = new Map(
    before.networks.flatMap(({ id, nodes: had }, i) => {
      const other = now.networks.find((each) => each.id === id) ?? (networks && now.networks[i]);
      const change = other && other.nodes !== had && renamed(had, other.nodes);
      return change ? [[id, change] as const] : [];
    }),
  );
  if (!cases && !networks && !nodes.size) return undefined;
  const idIn = (id: string, change: Renamed | undefined) => (change?.from === id ? change.to : id);
  return {
    networkId: (id) => idIn(id, networks),
    nodeId: (network, id) => idIn(id, nodes.get(network)),
    caseId: (id) => idIn(id, cases),
  };
}

/**
 * Whether a case is gone that the choices name, or any network: another one may have nodes of the same ids.
 * `follow` asks for each id that is chosen.
 */
export function isAnyGone(before: Model, now: Model, follow: (renames: Renames) => unknown): boolean {
  const gone = (had: readonly Entry[], has: readonly Entry[]) =>
    renamed(had, has) ? [] : had.filter(({ id }) => !has.some((each) => each.id === id));
  if (gone(before.networks, now.networks).length) return true;
  const cases = gone(before.dataSets, now.dataSets);
  let isNamed = false;
  const caseId = (id: string) => {
    isNamed ||= cases.some((each) => each.id === id);
    return id;
  };
  follow({ networkId: (id) => id, nodeId: (_, id) => id, caseId });
  return isNamed;
}

interface Renamed {
  from: string;
  to: string;
}

/** A case, a network or a node. */
interface Entry {
  id: string;
  uid?: string;
  name?: string;
  configuration?: object;
  nodes?: object;
}

/** What stays when the id of an entry changes. */
const LASTING = ['uid', 'name', 'configuration', 'nodes'] as const;

/** One entry has another id in its old place, and all others are the same. What was added after it was deleted is another. */
function renamed(before: readonly Entry[], now: readonly Entry[]): Renamed | undefined {
  if (before.length !== now.length) return undefined;
  const changed = [...before.keys()].filter((i) => before[i].id !== now[i].id);
  if (changed.length !== 1) return undefined;
  const [from, to] = [before[changed[0]], now[changed[0]]];
  const isSame = LASTING.some((member) => from[member] !== undefined && from[member] === to[member]);
  return isSame ? { from: from.id, to: to.id } : undefined;
}
