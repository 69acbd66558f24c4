import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { safeIdentifiers } from '../../../common/document/identifiers';
import type {
  ConstructDataBinding,
  LearningConstruct,
  LearningSpec,
  SeriesSpec,
} from '../../../common/document/learningTypes';
import { withLabelIds } from '../../../common/learning/labelIds';
import { injectDataTable } from '../../model/dataTables/constructTables';

/** Regressors of a series' forecast that were set on the network; they hold while the data say there what they said. */
export interface TypedFuture {
  /** What the data said. */
  before: LearningSpec;
  /** What the network says. */
  now: LearningSpec;
}

/** What a `spec` says of the rows of a series and of its steps ahead. */
type Steps = Pick<
  LearningSpec,
  'series' | 'times' | 'future' | 'futureInputs' | 'covariates' | 'model' | 'labelIds'
>;

/** `spec`: as the network stands; `table`: the data that it was built from. */
export function typedFutureOf(
  construct: LearningConstruct,
  spec: LearningSpec,
  table: DataTable,
  { map = {}, rows }: Pick<ConstructDataBinding, 'map' | 'rows'>,
): TypedFuture | undefined {
  if (construct.kind !== 'timeSeries' || !spec.covariates?.length) return undefined;
  return { before: injectDataTable(construct, spec, table, map, rows), now: spec };
}

export function withTypedFuture(spec: SeriesSpec, typed: TypedFuture | undefined): SeriesSpec {
  if (!typed || String(spec.covariates) !== String(typed.now.covariates)) return spec;
  const [said, says] = [regressorsByTime(typed.before, spec), regressorsByTime(spec)];
  const isKept = (time: string, regressor: number) =>
    said.get(time)?.[regressor] === says.get(time)?.[regressor];
  return withSteps({ ...spec, futureInputs: undefined }, typed.now, isKept);
}

/**
 * What changed data say, for the new case that stands on the network now. `spec` is what the network was built from, and
 * `now` the same with what was typed there since.
 */
export function withCaseTypedSince(
  next: LearningSpec,
  { kind, spec: built }: LearningConstruct,
  now: LearningSpec,
): LearningSpec {
  if (now === built || (now.predict && JSON.stringify(now.predict) === JSON.stringify(next.predict)))
    return next;
  // Its choices may have other names in the changed data.
  if (now.predict) return withLabelIds(kind, { ...next, predict: now.predict }, built);
  const times = timesOf(now);
  const saidAt = (spec: Steps, time: string, regressor: number) => {
    const step = times.indexOf(time) - (now.series?.length ?? 0);
    return textAt(spec, step, regressor) ?? spec.future?.[step]?.[regressor];
  };
  return withSteps(
    next,
    now,
    (time, regressor) => saidAt(built, time, regressor) !== saidAt(now, time, regressor),
  );
}

/** The `spec` with some regressors ahead from another one. Each belongs to its time, however far ahead that is now. */
function withSteps<Spec extends Steps>(
  spec: Spec,
  other: Steps,
  isTaken: (time: string, regressor: number) => boolean,
): Spec {
  const theirs = timesOf(other, spec).slice(other.series?.length);
  const own = timesOf(spec).slice(spec.series?.length);
  const texts: Record<string, string> = {};
  const future = spec.future?.map((values, step) =>
    values.map((value, regressor) => {
      const place = isTaken(own[step], regressor) ? theirs.indexOf(own[step]) : -1;
      const text = place < 0 ? textAt(spec, step, regressor) : textAt(other, place, regressor);
      if (text !== undefined) texts[futureNode(spec, step, regressor)] = text;
      return other.future?.[place]?.[regressor] ?? value;
    }),
  );
  const { futureInputs: _, ...rest } = spec;
  return { ...(rest as Spec), future, ...(Object.keys(texts).length && { futureInputs: texts }) };
}

function regressorsByTime(spec: Steps, as?: Steps): Map<string, readonly number[] | undefined> {
  const { series = [], future = [] } = spec;
  const rows = [...series.map(({ x }) => x), ...future];
  return new Map(timesOf(spec, as).map((time, i) => [time, rows[i]]));
}

/**
 * When each row and forecast step is: as its label says, else counted from the first row. `as`: counted alike, which needs
 * the same first row, be it corrected.
 */
function timesOf(spec: Steps, as: Steps = spec): string[] {
  const { series = [], future = [], times = [] } = spec;
  const isNamed = times.length > 0 && new Set(times).size === times.length;
  const isOther = !isNamed && !beginAlike(series, as.series);
  return Array.from({ length: series.length + future.length }, (_, i) =>
    isOther ? '' : isNamed ? times[i] : `${i + 1}`,
  );
}

/** Whether the first rows are the same one: with other numbers in it, all that both have after it are equal. */
function beginAlike(a: SeriesSpec['series'], b: SeriesSpec['series'] = []): boolean {
  const isSame = (i: number) => JSON.stringify(a[i]) === JSON.stringify(b[i]);
  if (isSame(0)) return true;
  const length = Math.min(a.length, b.length);
  for (let i = 1; i < length; i++) if (!isSame(i)) return false;
  return length > 1;
}

/** The expression in place of a number, which is known by its node. */
function textAt(spec: Steps, step: number, regressor: number): string | undefined {
  const text = entryOf(spec.futureInputs, futureNode(spec, step, regressor));
  return typeof text === 'string' ? text : undefined;
}

function futureNode(spec: Steps, step: number, regressor: number): string {
  return `${futureStems(spec)[regressor]}_at_${step + 1}`;
}

/** What stands for each regressor in the ids of the forecast's inputs. */
export function futureStems({ model, covariates = [], labelIds }: Steps): string[] {
  const isAutoregression = String(model).toLowerCase() === 'ar';
  return isAutoregression
    ? safeIdentifiers(covariates, labelIds?.covariate)
    : covariates.map((_, k) => `x${k + 1}`);
}
