import type { DataTable } from '../../../common/document/documentTypes';
import type {
  ConstructDataBinding,
  LearningConstruct,
  SeriesSpec,
} from '../../../common/document/learningTypes';
import { injectDataTable } from '../../model/dataTables/constructTables';

/** Regressors of a series' forecast that were set on the network; they hold while the data say there what they said. */
export interface TypedFuture {
  covariates: readonly string[];
  /** What the data said, and what the network says. */
  before: number[][];
  values: number[][];
  /** Expressions by node. */
  texts: NonNullable<SeriesSpec['futureInputs']>;
}

/** `spec`: as the network stands; `table`: the data that it was built from. */
export function typedFutureOf(
  construct: LearningConstruct,
  spec: SeriesSpec,
  table: DataTable,
  { map = {}, rows }: Pick<ConstructDataBinding, 'map' | 'rows'>,
): TypedFuture | undefined {
  const { covariates, future: values = [], futureInputs: texts = {} } = spec;
  if (construct.kind !== 'timeSeries' || !covariates?.length) return undefined;
  const read = injectDataTable(construct, spec, table, map, rows) as SeriesSpec;
  return { covariates, before: read.future ?? [], values, texts };
}

export function withTypedFuture(spec: SeriesSpec, typed: TypedFuture | undefined): SeriesSpec {
  const { covariates = [], future = [] } = spec;
  if (!typed || String(covariates) !== String(typed.covariates)) return spec;
  const isKept = (step: number) => String(future[step]) === String(typed.before[step]);
  const texts = Object.entries(typed.texts).filter(([node]) => isKept(Number(/\d+$/.exec(node)?.[0]) - 1));
  const { futureInputs: _before, ...read } = spec;
  return {
    ...read,
    future: future.map((values, step) => (isKept(step) ? (typed.values[step] ?? values) : values)),
    ...(texts.length && { futureInputs: Object.fromEntries(texts) }),
  };
}
