/*
 * Turns a fitted series into nodes of a network that carry its forecasts, with the estimates
 * written into the formulas as fixed numbers. One entry point picks a writer by what the estimate
 * offers and by the model. The writers go forward in time, and what the network returns for a node
 * is put into the formulas of later ones, so a node has to be written before those that lean on
 * it. Steps count from 1 after the last row of the data, while the arrays behind them count from
 * 0.
 */
import type { SeriesSpec } from '../../../common/document/learningTypes';
import type { NetworkWriter } from '../networkWriter';
import { chainedMean, digits, normalChain } from '../normalChain';
import type { SeriesData } from './seriesData';
import type { SeriesEstimate } from './seriesEstimate';
import type { SeriesModel } from './seriesModel';

/**
 * What a writer gets. The model, data and estimate must belong together, since fields such as
 * `own` and `course` are asserted to be there and not checked.
 */
interface Fitted {
  spec: SeriesSpec;
  data: SeriesData;
  model: SeriesModel;
  found: SeriesEstimate;
  /** Steps that get a node, ascending. */
  steps: number[];
  network: NetworkWriter;
}

const PREDICTION = { role: 'prediction' };
const TRANSFORM = { role: 'transform' };

/** The node of a forecast. */
export function forecastText({ valueName }: SeriesSpec, { names, ids }: SeriesData, step: number, k: number) {
  // A single series leaves its id out, giving forecast_3, while several need it to keep the nodes
  // of one step apart, as in forecast_a_3.
  const several = names.length > 1;
  return {
    id: several ? `forecast_${ids[k]}_${step}` : `forecast_${step}`,
    name: `${several ? names[k] : valueName || 'Value'} ${step === 1 ? 'in a step' : `in ${step} steps`}`,
  };
}

/** The forecasts of a series as ordinary nodes, its parameters fixed at their estimates. */
export function writeForecasts(fitted: Fitted): void {
  // The joint normal law is tried before the model is looked at, so it wins wherever the estimate
  // has `later`. The last branch takes whatever model is left.
  const { spec, found } = fitted;
  if (found.later) writeNormalForecasts(fitted, found.later, found.together);
  else if (spec.model === 'garch') writeVolatility(fitted);
  else if (spec.model === 'changeRate') writeCounts(fitted);
  else if (spec.model === 'hiddenMarkov' || spec.model === 'regimeSwitching') writeRegimes(fitted);
  else writeWandering(fitted);
}

/** Together they have the joint normal law of the forecasts, on a log scale where the series has one. */
function writeNormalForecasts(
  { spec, data, steps, network }: Fitted,
  later: NonNullable<SeriesEstimate['later']>,
  together: SeriesEstimate['together'],
) {
  // Ordered by step and then by series, so what comes earlier in time stands earlier in the chain.
  const places = steps.flatMap((step) => data.names.map((_, k) => ({ step, k })));
  const covariance = Float64Array.from({ length: places.length ** 2 }, (_, at) => {
    // The flat index splits into row and column: with 4 places, 6 is row 1, column 2.
    const [a, b] = [places[Math.floor(at / places.length)], places[at % places.length]];
    // `together` is asked with the earlier step first, whichever side of the diagonal this is.
    if (together) return a.step <= b.step ? together(a, b) : together(b, a);
    // Without joint covariances the places are independent. Comparing the objects themselves finds
    // the diagonal, as both come from `places`.
    return a === b ? later[a.k].variance[a.step - 1] : 0;
  });
  const means = places.map(({ step, k }) => later[k].mean[step - 1]);
  // The nodes written so far, less their means. A link finds here just those before it, because
  // its own text is added after its node.
  const centred: string[] = [];
  normalChain(means, covariance).forEach((link, i) => {
    const { step, k } = places[i];
    const mean = chainedMean(link, centred);
    // LogNormal takes a standard deviation where Normal takes a variance, hence the root in one
    // and not in the other.
    const law = spec.log
      ? `LogNormal(${mean}, ${digits(Math.sqrt(link.variance))})`
      : `Normal(${mean}, ${digits(link.variance)})`;
    const text = forecastText(spec, data, step, k);
    const node = network.numeric({ ...text, id: network.id(text.id) }, law, PREDICTION);
    // On a log scale the chain holds for the logarithms, so the node goes in as its ln. A mean of
    // -1.5 would read "- -1.5" and becomes "+ 1.5".
    centred.push(`${spec.log ? `ln(${node})` : node} - ${digits(link.mean)}`.replace('- -', '+ '));
  });
}

/**
 * Looks an estimate up by id and gives undefined where the model has no such parameter, which
 * callers use to fall back or to tell models apart.
 */
function estimateIn({ parameters }: SeriesEstimate) {
  return (id: string) => parameters.find((parameter) => parameter.id === id)?.estimate;
}

/** Each variance follows from the last surprise, so every step up to the last one has its nodes. */
function writeVolatility(fitted: Fitted) {
  const { spec, data, model, found, steps, network } = fitted;
  // The order of the parameters in `own` matters here, as they are taken by place and not by id.
  const [mu, omega, alpha, beta] = found.own!;
  // The course ends with the variance of the first step ahead, already settled by the data, so
  // step 1 gets a plain number and no variance node.
  const [next] = model.course!(found.own!).end!.mean;
  const later = laterEffects(fitted);
  let variance = digits(next);
  let before = '';
  // Runs through the steps in between as well. `steps` is ascending, so its last one is the
  // furthest, and an empty list writes nothing.
  for (let step = 1; step <= steps[steps.length - 1]; step++) {
    // From step 2 on: omega, plus alpha times the squared distance of the previous value from its
    // own mean, plus beta times the previous variance. `variance` is still the old one while the
    // formula is built.
    if (before)
      variance = network.numeric(
        { id: network.id(`variance_${step}`), name: `Variance in ${step} steps` },
        `Arithmetic(${digits(omega)} + ${digits(alpha)} * (${before} - ${digits(mu + later(step - 1))})^2 + ${digits(beta)} * ${variance})`,
        TRANSFORM,
      );
    const text = forecastText(spec, data, step, 0);
    // Steps that were not asked for are needed by the next variance, but don't count as
    // predictions.
    const role = steps.includes(step) ? PREDICTION : TRANSFORM;
    before = network.numeric(
      { ...text, id: network.id(text.id) },
      `Normal(${digits(mu + later(step))}, ${variance})`,
      role,
    );
  }
}

/** What the regressors add so many steps after the data. */
function laterEffects({ data, model, found }: Fitted) {
  // The effects run on past the rows of the data, so cutting those off leaves step 1 at index 0. A
  // model without effects adds 0.
  const later = model.effects?.(found.own!).subarray(data.values[0].length);
  return (step: number) => later?.[step - 1] ?? 0;
}

/** What lies behind the values goes on from step to step. */
function writeWandering(fitted: Fitted) {
  const { spec, data, model, found, steps, network } = fitted;
  const added = laterEffects(fitted);
  const { end } = model.course!(found.own!);
  const own = estimateIn(found);
  // The deviation of one step of the hidden state goes by either id, depending on the model.
  const step = own('sw') ?? own('sigma')!;
  // With mean 0 and share 1 the state is a random walk; just stochastic volatility is drawn back
  // to a mean.
  const [mu, phi] = spec.model === 'stochasticVolatility' ? [own('mu')!, own('phi')!] : [0, 1];
  const later = data.trials[data.trials.length - 1];
  const name =
    spec.model === 'counts' ? 'Log rate' : spec.model === 'proportions' ? 'Log odds' : 'Log variance';
  // The last exposure or number tested is carried forward as an input node, which the laws below
  // refer to by name. Stochastic volatility has none.
  const size =
    spec.model === 'stochasticVolatility'
      ? ''
      : network.numeric(
          spec.model === 'counts'
            ? { id: network.id('exposure'), name: 'Exposure' }
            : { id: network.id('trials'), name: 'Number tested' },
          `Arithmetic(${digits(later)})`,
          { role: 'input' },
        );
  // The state at the end of the data is itself uncertain, and all later states inherit that
  // through this node.
  let state = network.numeric(
    { id: network.id('now'), name: `${name} now` },
    `Normal(${digits(end!.mean[0])}, ${digits(end!.variance[0])})`,
    TRANSFORM,
  );
  let from = 0;
  for (const to of steps) {
    // Steps between two wanted ones get no node; the state jumps over them. Steps 1, 3 and 10 make
    // jumps of 1, 2 and 7.
    const kept = phi ** (to - from);
    // The noise of a jump sums phi^2 to the powers 0 up to its length less one. For phi 0.5 and a
    // jump of 2 that is 0.9375 / 0.75 = 1.25, or 1 + 0.25. At phi 1 the quotient would be 0 / 0,
    // so the length itself is used.
    const spread = phi === 1 ? to - from : (1 - kept ** 2) / (1 - phi ** 2);
    const mean = phi === 1 ? state : `${digits(mu)} + ${digits(kept)} * (${state} - ${digits(mu)})`;
    state = network.numeric(
      { id: network.id(`state_${to}`), name: `${name} ${to === 1 ? 'in a step' : `in ${to} steps`}` },
      `Normal(${mean.replace('- -', '+ ')}, ${digits(Math.max(1e-12, spread * step ** 2))})`,
      TRANSFORM,
    );
    from = to;
    const text = forecastText(spec, data, to, 0);
    const named = { ...text, id: network.id(text.id) };
    // Regressors shift what is seen at this step and stay out of the state, or they would be
    // carried on into later steps.
    const effect = added(to);
    const place = effect ? `${state} + ${digits(effect)}`.replace('+ -', '- ') : state;
    if (spec.model === 'stochasticVolatility')
      network.numeric(named, `Normal(${digits(data.mean + effect)}, exp(${state}))`, PREDICTION);
    else if (spec.model === 'counts')
      network.numeric(named, `Poisson(${size} * exp(${place}))`, PREDICTION, 'IntegerInterval');
    else {
      // A test that errs turns a share p into 1 - specificity + (sensitivity + specificity - 1) *
      // p. With 0.9 and 0.95 that is 0.05 + 0.85 * p, from 0.05 at p = 0 to 0.9 at p = 1. Where
      // neither is given, both are 1 and the share stands alone.
      const [found1, cleared] = [own('sensitivity') ?? 1, own('specificity') ?? 1];
      const share = `expit(${place})`;
      const chance =
        found1 === 1 && cleared === 1
          ? share
          : `${digits(1 - cleared)} + ${digits(found1 + cleared - 1)} * ${share}`;
      network.numeric(named, `Binomial(${size}, ${chance})`, PREDICTION, 'IntegerInterval');
    }
  }
}

/** The rate of the last stretch goes on. */
function writeCounts({ spec, data, model, found, steps, network }: Fitted) {
  const rates = found.parameters.filter(({ id }) => id.startsWith('rate_'));
  const own = estimateIn(found);
  // The estimates are put in the order of the model's parameters, which is how `effects` reads
  // them.
  const added = model.effects!(Float64Array.from(model.parameters, ({ id }) => own(id)!));
  const exposure = network.numeric(
    { id: network.id('exposure'), name: 'Exposure' },
    `Arithmetic(${digits(data.trials[data.trials.length - 1])})`,
    { role: 'input' },
  );
  for (const step of steps) {
    const text = forecastText(spec, data, step, 0);
    // The last rate is the one that holds after the final change. The effects cover the data
    // first, so step 1 stands right after its last row.
    const rate = rates[rates.length - 1].estimate * Math.exp(added[data.values[0].length + step - 1]);
    const law = `Poisson(${digits(rate)} * ${exposure})`;
    network.numeric({ ...text, id: network.id(text.id) }, law, PREDICTION, 'IntegerInterval');
  }
}

/** The regime goes on by its chances to stay, and each has a law of its own. */
function writeRegimes({ spec, data, model, found, steps, network }: Fitted) {
  const own = estimateIn(found);
  const { regimes = [] } = model.course!(found.own!);
  const labels = regimes.map((_, k) => `Regime ${k + 1}`);
  const last = data.values[0].length - 1;
  // A rate for the first regime marks a model of counts; otherwise the regimes have levels and
  // deviations.
  const isCount = own('rate_1') !== undefined;
  // A regime's own parameter comes first, then one shared by all regimes.
  const figure = (name: string, k: number) => own(`${name}_${k + 1}`) ?? own(name)!;
  const phi = own('phi');
  const value = data.values[0][last];
  let before = '';
  let regime = network.labelled(
    { id: network.id('regime_now'), name: 'Regime now' },
    labels,
    regimes.map(({ chances }) => chances[last]),
    TRANSFORM,
  );
  for (let step = 1; step <= steps[steps.length - 1]; step++) {
    // Rows are the regime before, columns the one after. What is not spent on staying is split
    // evenly: with 3 regimes and a stay of 0.8, the other two get 0.1 each.
    const next = network.transition(
      { id: network.id(`regime_${step}`), name: `Regime ${step === 1 ? 'in a step' : `in ${step} steps`}` },
      labels,
      regime,
      labels.map((_, from) =>
        labels.map((__, to) => {
          const stay = figure('stay', from);
          return from === to ? stay : (1 - stay) / (labels.length - 1);
        }),
      ),
      TRANSFORM,
    );
    const text = forecastText(spec, data, step, 0);
    const named = { ...text, id: network.id(text.id) };
    const role = steps.includes(step) ? PREDICTION : TRANSFORM;
    if (isCount) {
      const laws = labels.map((_, k) => `Poisson(${digits(figure('rate', k))})`);
      network.partitioned(named, [next], laws, role, 'IntegerInterval');
    } else {
      // The value before is the previous forecast node, or the last value of the data at step 1.
      // If that one is missing, step 1 is the level of its regime alone, and leaning starts at
      // step 2.
      const past = before || (Number.isNaN(value) ? '' : digits(value));
      // What is left of the last distance from its regime's level stays in part.
      const leans = phi !== undefined && past !== '';
      // The distance left over is measured from the level of the regime before, so the law needs
      // both regimes when it leans.
      const lawOf = (to: number, from?: number) => {
        const rest =
          from === undefined ? '' : ` + ${digits(phi!)} * (${past} - ${digits(figure('mu', from))})`;
        const mean = `${digits(figure('mu', to))}${rest}`.replaceAll('- -', '+ ').replaceAll('+ -', '- ');
        return `Normal(${mean}, ${digits(figure('sigma', to) ** 2)})`;
      };
      // The laws are listed with the regime before in the outer loop and the new one in the inner
      // loop, matching the order of the two parents.
      before = leans
        ? network.partitioned(
            named,
            [regime, next],
            labels.flatMap((_, from) => labels.map((__, to) => lawOf(to, from))),
            role,
          )
        : network.partitioned(
            named,
            [next],
            labels.map((_, to) => lawOf(to)),
            role,
          );
    }
    // Moved on last, since the leaning law above still needs the regime before.
    regime = next;
  }
}
