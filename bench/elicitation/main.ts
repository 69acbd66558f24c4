/*
 * How far the tables made from simulated experts' answers are from what the experts know.
 *   node bench/run.mjs bench/elicitation/main.ts [experts of each kind] [seed]
 */
import { fitAnswers, tableCases } from '../../engine/elicitation/fit';
import { nextQuestion } from '../../engine/elicitation/nextQuestion';
import { type Expert, KINDS } from './experts';

const [experts = '300', seed = '1'] = process.argv.slice(2);

const rows = KINDS.map(({ truth, where, expert }, kind) => {
  const count = { far: 0, farAsked: 0, asked: 0, checked: 0, notHeld: 0 };
  const distance = { all: 0, asked: 0 };
  for (let i = 0; i < Number(experts); i++) {
    // Seed, kind and expert take separate digits: seed 1, kind 2, expert 5 gives 1020005. Up to
    // 10000 experts of a kind, no two share a number.
    const found = judged(expert(Number(seed) * 1e6 + kind * 1e4 + i));
    for (const key of ['far', 'farAsked', 'asked', 'checked', 'notHeld'] as const)
      count[key] += Number(found[key]);
    distance.all += found.distance;
    distance.asked += found.distanceAsked;
  }
  // Without a second argument this is a share of the experts. The share of failed checks has only
  // the checked tables below it, which may be none, and then shows 0 %.
  const percent = (part: number, of = Number(experts)) => `${of ? Math.round((100 * part) / of) : 0} %`;
  return {
    truth,
    where,
    'a case far off': percent(count.far),
    'with the question': percent(count.farAsked),
    asked: percent(count.asked),
    'mean distance': (distance.all / Number(experts)).toFixed(1),
    'with it': (distance.asked / Number(experts)).toFixed(1),
    'check not held': percent(count.notHeld, count.checked),
  };
});
console.table(rows);

/** The table after the planned questions, and after the one that decides how the factors go together. */
function judged({ child, factors, say, off }: Expert) {
  const cases = tableCases(factors);
  const moved = (config: (typeof cases)[number]) => factors.filter(({ id }) => config[id] === 'True').length;
  // The planned questions are the usual case and those with a single factor moved: 5 of 16 cases
  // with four yes/no factors.
  const planned = cases.filter((config) => moved(config) < 2);
  // A table that is large beside its questions gets a check.
  const hasCheck = planned.length * 3 <= cases.length;
  if (hasCheck) planned.push(cases.at(-1)!);
  // Say is called once for each question and the answer kept, since a second call would draw new
  // noise.
  const answers = planned.map((config, i) => ({ id: `a${i}`, config, ...say(config) }));
  const request = { child, parents: factors, answers, model: {}, predictAt: cases };
  // Fits the answers and measures the table in all its cases, also those never asked about.
  const distancesOf = (asked: typeof request) => {
    const fit = fitAnswers(asked);
    return { fit, distances: fit.predictions!.map(({ config, fitted }) => off(config, fitted)) };
  };
  const { fit, distances } = distancesOf(request);
  const next = nextQuestion(request);
  const more = next && { id: 'next', config: next.config, ...say(next.config) };
  // Where no further question is proposed, the distances stay as they were, so such experts count
  // the same in both columns.
  const after = more ? distancesOf({ ...request, answers: [...answers, more] }).distances : distances;
  const mean = (values: number[]) => values.reduce((a, b) => a + b, 0) / values.length;
  // Far off means more than 20 in at least one case: 20 percentage points, or for a number more
  // than a factor of 2.
  return {
    far: distances.some((distance) => distance > 20),
    farAsked: after.some((distance) => distance > 20),
    asked: !!next,
    distance: mean(distances),
    distanceAsked: mean(after),
    checked: hasCheck,
    notHeld: hasCheck && fit.answers.some(({ outside }) => outside),
  };
}
