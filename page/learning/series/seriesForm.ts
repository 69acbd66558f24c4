import type { SeriesSpec } from '../../../common/document/learningTypes';
import { inputsOfMatrices } from '../../../common/learning/matricesText';
import { wavesOfSeason } from '../../../common/learning/seriesKinds';
import {
  seriesKindEntry,
  type TestValidation,
  type TimeSeriesKind,
} from '../../../common/learning/timeSeriesCatalogue';
import type { TypedFuture } from '../../engine/constructs/typedFuture';
import { seriesCovariatesOf } from '../../model/dataTables/dataRoles';
import type { NameNow } from '../../model/dataTables/renamedColumns';
import type { DataSetChoice } from '../data/ColumnRolesTable';

/** How a test did where the truth was known, as typed. */
export type TestTexts = Record<keyof TestValidation, string>;

/** What the user has chosen. The columns' parts are absent until then: `seriesColumns` says what holds. */
export interface SeriesForm extends SeriesNumbers, SeriesFlags {
  kind: TimeSeriesKind;
  /** null: none. */
  time?: string | null;
  value?: string;
  trials?: string | null;
  /** Where several series are learned together. */
  series?: readonly string[];
  covariates?: readonly string[];
  /** Steps with a node of their own, as typed. */
  forecastNodes: string;
  changeIn: NonNullable<SeriesSpec['changeIn']>;
  emission: 'normal' | 'poisson';
  orderBy: 'level' | 'spread';
  /** null: the test makes no mistakes. Absent: the example's own, while its data are shown. */
  test?: TestTexts | null;
  matrices: string;
  /** The laws that the user chose, by their place in the spec. */
  priors: Record<string, string>;
  typedFuture?: TypedFuture;
  /** Until the user sets the season, its length follows from the dates. */
  isSeasonSet?: boolean;
}

export interface SeriesNumbers {
  horizon: number;
  order: number;
  p: number;
  d: number;
  q: number;
  period: number;
  harmonics: number;
  changes: number;
  trends: number;
  states: number;
}

export interface SeriesFlags {
  mean: boolean;
  trend: boolean;
  damped: boolean;
  log: boolean;
  sharedSpread: boolean;
}

export function newSeriesForm(preset: string | undefined): SeriesForm {
  const entry = seriesKindEntry(preset) ?? seriesKindEntry('localLevel')!;
  const { value: kind, exampleSpec = {} } = entry;
  return {
    kind,
    horizon: kind === 'seasonal' ? 12 : 5,
    forecastNodes: '',
    ...{ order: 1, p: kind === 'arma' ? 1 : 0, d: 1, q: 1, mean: kind !== 'arima' },
    ...{ period: 12, harmonics: 0, trend: true, damped: false },
    ...{ changes: 1, changeIn: 'level', trends: 1 },
    ...{ states: exampleSpec.states ?? 2, emission: exampleSpec.emission ?? 'normal' },
    ...{ sharedSpread: false, orderBy: 'level', log: false },
    matrices: exampleSpec.matrices ?? '',
    priors: {},
  };
}

/** The form without what was chosen for the columns of data that are gone. */
export function withoutSeriesColumns(form: SeriesForm): SeriesForm {
  const { time: _time, value: _value, trials: _trials, series: _series, covariates: _names, ...rest } = form;
  return { ...rest, isSeasonSet: false };
}

/** The form after columns of its data were called otherwise. */
export function withRenamedSeries(form: SeriesForm, nameNow: NameNow): SeriesForm {
  const { time, value, trials, series, covariates } = form;
  return {
    ...form,
    ...{ time: time && nameNow(time), value: value && nameNow(value), trials: trials && nameNow(trials) },
    ...{ series: series?.map(nameNow), covariates: covariates?.map(nameNow) },
  };
}

/** The form with a season of so many steps, as the dates have it. */
export function withSeason(form: SeriesForm, length: number | undefined): SeriesForm {
  if (form.isSeasonSet || !length) return form;
  return { ...form, period: length, harmonics: wavesOfSeason(length) };
}

/** The form as it made a stored series from the data that it reads now. */
export function storedSeriesForm(spec: Partial<SeriesSpec>, { map }: DataSetChoice): SeriesForm {
  const start = newSeriesForm(spec.model);
  const { test } = spec;
  const numbers: (keyof SeriesNumbers)[] = [
    ...(['horizon', 'order', 'p', 'd', 'q', 'period', 'changes', 'trends', 'states'] as const),
  ];
  const flags: (keyof SeriesFlags)[] = ['mean', 'trend'];
  const kept = Object.fromEntries([...numbers, ...flags].map((key) => [key, spec[key] ?? start[key]]));
  const priors = Object.entries(spec).filter(
    (entry): entry is [string, string] => entry[0].endsWith('Prior') && typeof entry[1] === 'string',
  );
  return {
    ...start,
    ...kept,
    time: map.time ?? null,
    value: map.y,
    trials: spec.series?.some(({ n }) => n !== undefined) ? (map.n ?? null) : null,
    series: spec.variables?.map((name, k) => map[`y:${k}`] ?? name),
    covariates: seriesCovariatesOf(spec).map((name, k) => map[`x:${k}`] ?? name),
    forecastNodes: spec.forecastNodes?.join(', ') ?? '',
    harmonics: spec.harmonics ?? 0,
    changeIn: spec.changeIn ?? 'level',
    emission: spec.emission ?? 'normal',
    orderBy: spec.orderBy ?? 'level',
    damped: !!spec.damped,
    log: !!spec.log,
    sharedSpread: !!spec.sharedSpread,
    test: test ? testTexts(test) : null,
    matrices: inputsOfMatrices(spec.matrices ?? '').matrices,
    priors: Object.fromEntries(priors),
    isSeasonSet: true,
  };
}

export function testTexts(test: TestValidation): TestTexts {
  const { detected, infectedTested, cleared, uninfectedTested } = test;
  return {
    detected: String(detected),
    infectedTested: String(infectedTested),
    cleared: String(cleared),
    uninfectedTested: String(uninfectedTested),
  };
}
