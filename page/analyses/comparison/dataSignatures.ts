import { useEffect, useMemo, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { comparableNetworks } from '../../engine/constructs/comparableNetworks';
import { requestConstructDescription } from '../../learning/results/constructAnswers';
import { dbnStepPlan } from '../../model/dynamic/stepPlan';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** Network id → a text that is the same for networks on the same data; null where that can't be told. */
export type DataSignatures = ReadonlyMap<string, string | null>;

/** The signatures of these networks. */
export async function dataSignatures(model: Model, networkIds: readonly string[]): Promise<DataSignatures> {
  const signatures = new Map<string, string | null>();
  for (const id of networkIds) signatures.set(id, (await dataSignature(model, id)) ?? null);
  return signatures;
}

async function dataSignature(model: Model, networkId: string): Promise<string | undefined> {
  const construct = constructOfNetwork(model, networkId);
  if (!construct) return observedText(stepObservations(model, networkId));
  // A dynamic network over the same values can be weighed against a series.
  if (construct.kind === 'timeSeries') return observedText(seriesObservations(construct.spec.series ?? []));
  return (await requestConstructDescription(construct))?.answer?.dataSignature;
}

type Observed = (number | string | null)[][];

function stepObservations(model: Model, networkId: string): Observed {
  const { step } = dbnStepPlan(model, networkId, undefined, 'preview');
  const inputs = new Set(step?.nodes.filter(({ role }) => role === 'input').map(({ id }) => id));
  const { columns = [], rows = [] } = step?.table ?? {};
  return columns.flatMap((id, i) => (inputs.has(id) ? [] : [rows.map((row) => row[i] ?? null)]));
}

function seriesObservations(series: readonly { y?: unknown }[]): Observed {
  const rows = series.map(({ y }) => [y].flat() as Observed[number]);
  const width = Math.max(0, ...rows.map(({ length }) => length));
  return Array.from({ length: width }, (_, i) => rows.map((row) => row[i] ?? null));
}

/** The columns in any order. */
function observedText(columns: Observed): string | undefined {
  const texts = columns
    .filter((values) => values.some((value) => value !== null))
    .map((values) => JSON.stringify(values));
  return texts.length ? texts.sort().join() : undefined;
}

/** A short text that stands for a long one, as results keep it of the data behind them. */
export function fnv1aHex(text: string): string {
  let hash = 2166136261;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  return (hash >>> 0).toString(16).padStart(8, '0');
}

/** Those of all networks that can be compared; empty until they are known. */
export function useDataSignatures(model: Model): DataSignatures {
  const [signatures, setSignatures] = useState<DataSignatures>(new Map());
  const { constructs, networks, dataTables } = model;
  const ids = useMemo(
    () => comparableNetworks({ ...model, constructs, networks }).map(({ id }) => id),
    [model, constructs, networks],
  );
  const key = ids.join('\0');
  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing else of the model tells of data
  useEffect(() => {
    let isShown = true;
    void dataSignatures(model, ids).then((found) => isShown && setSignatures(found));
    return () => {
      isShown = false;
    };
  }, [key, constructs, dataTables]);
  return signatures;
}
