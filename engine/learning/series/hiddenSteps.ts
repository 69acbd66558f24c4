/*
 * Writes series models as parts of a step that repeats from row to row: static parts for what is
 * learned, dynamic ones for what moves, and formulas that reach back with Previous. The builders
 * mostly start from the learned parts of a model and add hidden states and the observed series;
 * tracking goes through state space matrices instead. A dynamic part that looks back carries a
 * `first` law where the first row needs one of its own. Ids in the formulas must match those of
 * the parts, as text is all that ties them together.
 */
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { stateSpaceMatricesText } from '../../../common/learning/matricesText';
import { deviationOf, meanOf } from '../../numeric/moments';
import { movingAverages } from './autoregression';
import { commonTrend, timeVaryingRegression, tracking } from './linearModels';
import { drivers, factorNodes, matricesStep } from './matricesStep';
import { seriesData } from './seriesData';
import { placed, short } from './seriesModel';
import { aroundAverage, learnedParts, measured, type StepPart } from './trendStep';
import { vectorAutoregressive } from './vectorSeries';

/** Something that moves, its noise growing with the time between the rows. */
export function trackingStep(spec: SeriesSpec): StepPart[] {
  // The linear form is built with parameters of 1 because just its size and its start are read,
  // and the formulas below name the real parameters.
  const model = tracking(spec, seriesData(spec));
  const { mean, variance, size } = model.linear!(Float64Array.of(1, 1));
  // Three states mean that acceleration is followed too; two stop at speed.
  const second = size === 3;
  const power = (text: string) => `sa^2 * ${text}`;
  // The matrices of noise that enters the highest derivative and is integrated over the gap dt. At
  // dt = 2 acceleration moves the position by dt^2 / 2 = 2 times itself, and in the model with two
  // states doubling the gap makes the position noise eight times as large, by dt^3. Q is filled in
  // on and below its diagonal.
  const matrices = stateSpaceMatricesText({
    T: second
      ? [
          ['1', 'dt', 'dt^2 / 2'],
          ['0', '1', 'dt'],
          ['0', '0', '1'],
        ]
      : [
          ['1', 'dt'],
          ['0', '1'],
        ],
    Q: second
      ? [
          [power('dt^5 / 20'), '0', '0'],
          [power('dt^4 / 8'), power('dt^3 / 3'), '0'],
          [power('dt^3 / 6'), power('dt^2 / 2'), power('dt')],
        ]
      : [
          [power('dt^3 / 3'), '0'],
          [power('dt^2 / 2'), power('dt')],
        ],
    Z: [['1', '0', '0'].slice(0, size)],
    H: [['sv^2']],
    a0: Array.from(mean, (value, i) => `${placed(value, Math.sqrt(variance[i]))}`),
    P0: Array.from(variance, (value, i) =>
      Array.from(variance, (_, j) => (i === j ? `${short(value)}` : '0')),
    ),
  });
  const names = ['Position', 'Speed', 'Acceleration'];
  // The matrices know the parameters just by id, so their names and laws are brought back from the
  // model.
  const laws = new Map(model.parameters.map((parameter) => [parameter.id, parameter]));
  return matricesStep({ ...spec, matrices }).map((part) => {
    const known = part.role === 'static' ? laws.get(part.id) : undefined;
    // States are numbered from 1, so s1 is the position. Other ids don't match, leave `state`
    // undefined and keep the part as it is.
    const [, state] = /^s(\d)$/.exec(part.id) ?? [];
    if (known) return { ...part, name: known.name, expression: known.law };
    return state ? { ...part, name: names[Number(state) - 1] } : part;
  });
}

/** A level and effects of regressors, each of which wanders. */
export function driftingStep(spec: SeriesSpec): StepPart[] {
  const { data, learned, inputs, idOf } = learnedParts(spec, timeVaryingRegression, false);
  // Ones again stand in for the parameters, one for each input and two more, as just the start of
  // the states is wanted.
  const { mean, variance } = timeVaryingRegression(spec, data).linear!(
    new Float64Array(inputs.length + 2).fill(1),
  );
  const ids = data.covariateIds.map((id) => `b_${id}`);
  // A random walk whose first value has the model's starting law. Place 0 is the level and k + 1
  // the effect of regressor k, in `mean` and `variance` as in the sb_ ids.
  const wandering = (id: string, name: string, k: number): StepPart => ({
    id,
    name,
    role: 'dynamic',
    expression: `Normal(Previous(${id}), ${idOf(`sb_${k}`)}^2)`,
    first: `Normal(${placed(mean[k], Math.sqrt(variance[k]))}, ${short(variance[k])})`,
  });
  // Inputs and covariate ids are paired by index, so both have to keep the same order.
  const signal = [
    'level',
    ...inputs.map((input, k) => `${ids[k]} * ${aroundAverage(input.id, data, k)}`),
  ].join(' + ');
  return [
    ...learned,
    wandering('level', 'Level', 0),
    ...data.covariates.map((name, k) => wandering(ids[k], `Effect of ${name}`, k + 1)),
    measured(spec, `Normal(${signal}, ${idOf('sv')}^2)`),
  ];
}

/** Surprises of which a part stays, around a mean; the series itself or its differences. */
export function averagingStep(spec: SeriesSpec): StepPart[] {
  const { data, learned, inputs, idOf } = learnedParts(spec, movingAverages);
  // What is sought are partial shares, which any series can have; those that the series is known by follow from them.
  const partial = ({ id, name }: StepPart) => ({
    id: `partial_${id}`,
    name: `Partial ${name[0].toLowerCase()}${name.slice(1).replace(/ \(.*/, '')}`,
  });
  // Matches ids such as phi1 or theta2, with a single digit and nothing after it.
  const isShare = ({ id }: StepPart, word = '(?:phi|theta)') => new RegExp(`^${word}\\d$`).test(id);
  // The learned part is renamed to its partial id, and the usual id goes to a formula made from
  // the partial shares, so later formulas can go on using phi1.
  const shares = (word: string, sign: string) => {
    const own = learned.filter((part) => isShare(part, word));
    // Partial shares between -1 and 1 give a stationary series. For the moving average the sign is
    // turned, because its shares enter with a plus and the same bound then makes it invertible.
    return fromPartial(own.map((part) => partial(part).id)).map(
      (text, k): StepPart => ({ ...own[k], expression: `Arithmetic(${sign}(${text}))` }),
    );
  };
  const [phi, theta] = [shares('phi', ''), shares('theta', '-')];
  // Gives " + phi1 * Previous(distance) + phi2 * Previous(distance, 2)"; without shares the text
  // is empty.
  const past = (parts: StepPart[], id: string) =>
    parts.map((part, k) => ` + ${part.id} * Previous(${id}${k ? `, ${k + 1}` : ''})`).join('');
  const mean = learned.some(({ id }) => id === 'mu') ? 'mu' : '0';
  // An arima model is differenced once or twice, also when `d` is missing or 0; other models are
  // not differenced.
  const times = spec.model === 'arima' ? Math.max(1, Math.min(2, Math.round(spec.d ?? 0))) : 0;
  // What was there before the differences were taken, and what regressors add to these.
  const before = ['', 'Previous(y) + ', '2 * Previous(y) - Previous(y, 2) + '][times];
  // Regressors are differenced as often as the series, so their coefficients still speak of the
  // original values.
  const differenced = (id: string) =>
    [id, `(${id} - Previous(${id}))`, `(${id} - 2 * Previous(${id}) + Previous(${id}, 2))`][times];
  const effects = inputs.map(({ id }, k) => {
    const change = times ? differenced(id) : aroundAverage(id, data, k);
    return ` + ${idOf(`b_${data.covariateIds[k]}`)} * ${change}`;
  });
  // With differences the first row has no earlier value to build on, so it starts from the mean
  // and spread of the data.
  const usual = `Normal(${placed(data.mean, data.deviation)}, ${short(data.deviation ** 2)})`;
  // Without differences `times` is 0, and spreading 0 adds no `first` to the observed part. The
  // distance starts with the spread of what it describes: the differences if they are taken, the
  // values otherwise.
  return [
    ...learned.map((part) => (isShare(part) ? { ...part, ...partial(part) } : part)),
    ...phi,
    ...theta,
    { id: 'surprise', name: 'Surprise', role: 'dynamic', expression: `Normal(0, ${idOf('sigma')}^2)` },
    {
      id: 'distance',
      name: 'Distance from the mean',
      role: 'dynamic',
      expression: `Arithmetic(surprise${past(phi, 'distance')}${past(theta, 'surprise')})`,
      first: `Normal(0, ${short((times ? data.unevenness : data.deviation) ** 2)})`,
    },
    {
      ...measured(spec, `Arithmetic(${before}${mean} + distance${effects.join('')})`),
      ...(times && { first: usual }),
    },
  ];
}

/** Shares of the values before from partial ones, as formulas. */
function fromPartial(partial: string[]): string[] {
  let found: string[] = [];
  // The Durbin-Levinson recursion: a new partial share corrects the earlier ones by their mirror
  // image and is then added itself. From 0.5 and 0.4 come 0.5 - 0.4 * 0.5 = 0.3 and 0.4. The old
  // list must stay whole while it is mapped, as it is read from both ends.
  for (const each of partial)
    found = [...found.map((text, k) => `(${text} - ${each} * ${found[found.length - 1 - k]})`), each];
  return found;
}

/** Several series that share what wanders. */
export function sharedTrendStep(spec: SeriesSpec): StepPart[] {
  const { data, learned, idOf } = learnedParts(spec, commonTrend);
  const { ids } = data;
  // At least one trend, and fewer than there are series once there are two or more.
  const trends = Math.max(1, Math.min(data.names.length - 1, Math.round(spec.trends ?? 1)));
  // A lone trend has no number in its ids, so it is `trend` and `sw`, not `trend_1` and `sw_1`.
  const numbered = (text: string, k: number) => (trends > 1 ? `${text}_${k + 1}` : text);
  // The trends start at exactly 0 because each series has a constant of its own; a free start
  // could be traded against those constants.
  const wandering = Array.from(
    { length: trends },
    (_, k): StepPart => ({
      id: numbered('trend', k),
      name: trends > 1 ? `Common trend ${k + 1}` : 'Common trend',
      role: 'dynamic',
      expression: `Normal(Previous(${numbered('trend', k)}), ${idOf(numbered('sw', k))}^2)`,
      first: 'Arithmetic(0)',
    }),
  );
  const series = data.names.map((name, i): StepPart => {
    // Series k takes trend k with a share of 1, and series before it don't see that trend. With
    // two trends the first series has trend_1 alone, the second a share of trend_1 plus trend_2,
    // the third a share of both. This keeps the trends from being mixed or rescaled without
    // changing the fit.
    const shares = wandering.flatMap(({ id }, k) =>
      i < k ? [] : [i === k ? id : `${idOf(numbered(`l_${ids[i]}`, k))} * ${id}`],
    );
    return {
      id: `y${i + 1}`,
      name,
      role: 'dynamic',
      expression: `Normal(${[idOf(`c_${ids[i]}`), ...shares].join(' + ')}, ${idOf(`sv_${ids[i]}`)}^2)`,
      // The observed rows hold all series in one `y`, from which this part takes its own place.
      column: ({ y }) => (y as (number | null)[] | undefined)?.[i],
    };
  });
  return [...learned, ...wandering, ...series];
}

/** Several series, each following from the last values of all, with surprises that go together. */
export function vectorStep(spec: SeriesSpec): StepPart[] {
  const { data, learned, idOf } = learnedParts(spec, vectorAutoregressive);
  const { ids, names, values } = data;
  // One to three rows back, one if nothing is given.
  const order = Math.max(1, Math.min(3, Math.round(spec.order ?? 1)));
  const covariance = ids.map((a, i) =>
    ids.map((b, j) => {
      // A pair has one correlation, named with the earlier series first, so both halves of the
      // matrix use the same id.
      const [first, second] = i < j ? [a, b] : [b, a];
      const [own, other] = [idOf(`sd_${a}`), idOf(`sd_${b}`)];
      return i === j ? `${own}^2` : `${idOf(`cor_${first}_${second}`)} * ${own} * ${other}`;
    }),
  );
  // The covariance is split into factors, so surprises that go together can be written as sums
  // over shared drivers `w`.
  const noise = factorNodes(covariance, 'noise', 'Noise factor');
  const usual = values.map((column) => {
    const known = column.filter((value) => !Number.isNaN(value));
    // A series that never changes has deviation 0, which would leave its laws without width, so 1
    // is used.
    const deviation = deviationOf(known) || 1;
    return { mean: placed(meanOf(known), deviation), deviation };
  });
  // Listed by lag and then by series; `lag` counts from 0 while the ids count from 1.
  const shares = ids.map((id) =>
    Array.from({ length: order }, (_, lag) =>
      ids.map((other, j) => ({ id: idOf(`a_${id}_${other}_${lag + 1}`), lag, j })),
    ).flat(),
  );
  // Whatever the shares are, the series keep around their means.
  const constants = new Map(
    ids.map((id, i) => {
      // The constant is centred where the means reproduce themselves. With means 10 and 4 and
      // shares 0.5 and 0.25 that is 10 - 5 - 1 = 4, and 4 + 5 + 1 is 10 again. The factor 25
      // allows five deviations of the series around it.
      const rest = shares[i].map((share) => ` - ${share.id} * (${usual[share.j].mean})`).join('');
      return [idOf(`c_${id}`), `Normal(${usual[i].mean}${rest}, ${short(25 * usual[i].deviation ** 2)})`];
    }),
  );
  const series = ids.map((id, i): StepPart => {
    const past = shares[i].map(
      (share) => `${share.id} * Previous(y${share.j + 1}${share.lag ? `, ${share.lag + 1}` : ''})`,
    );
    // The surprise is already in the drivers, so the value is a plain sum. The first row has no
    // past and takes the usual mean and spread instead.
    return {
      id: `y${i + 1}`,
      name: names[i],
      role: 'dynamic',
      expression: `Arithmetic(${[idOf(`c_${id}`), ...past, ...noise.row(i, 'w').filter(Boolean)].join(' + ')})`,
      first: `Normal(${usual[i].mean}, ${short(usual[i].deviation ** 2)})`,
      column: ({ y }) => (y as (number | null)[] | undefined)?.[i],
    };
  });
  // Just the constants get the new law; the other learned parts keep theirs.
  const known = learned.map((part) => ({ ...part, expression: constants.get(part.id) ?? part.expression }));
  return [...known, ...noise.nodes, ...drivers('w', 'Driver', [noise]), ...series];
}
