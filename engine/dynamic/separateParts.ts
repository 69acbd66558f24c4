import type { CalculationMode } from '../../common/document/documentTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import type { StepClass } from './classify';
import { givenInputs } from './inputErrors';
import { withKnownWrittenOut } from './knownNodes';
import { type StepRoute, stepRoute } from './stepRoute';

/** A step as one, or in parts that have nothing to do with one another, each by its own route. */
interface StepRoutes extends Pick<StepRoute, 'model' | 'kind'> {
  parts: StepRoute[];
}

export function stepRoutes(plan: DbnStepPlan, mode?: CalculationMode): StepRoutes {
  const routes = routesOf(plan, mode);
  return { ...routes, kind: givenInputs(routes.kind, plan) };
}

function routesOf(plan: DbnStepPlan, mode?: CalculationMode): StepRoutes {
  const whole = stepRoute(plan, mode);
  const { model, kind } = whole;
  if (mode === 'sampled' || (kind.class !== 'E' && !whole.core)) return { model, kind, parts: [whole] };
  const parts = plansOfParts(whole).map((part) => stepRoute(part, mode));
  const isBetter = parts.length > 1 && parts.some((part) => part.kind.class !== 'E');
  return isBetter ? { model, kind: kindOf(parts), parts } : { model, kind, parts: [whole] };
}

/** The plan's nodes by what ties them together: reading one another, or the same of what is learned for the whole run. */
function plansOfParts({ model, parameters }: StepRoute): DbnStepPlan[] {
  const { plan, slices, changing } = model;
  // Draws that come with the points belong to all.
  if (plan.nodes.some(({ perStepLink, fromPrior }) => perStepLink && fromPrior)) return [];
  const tied = new Map<string, string>();
  const root = (id: string): string => {
    const next = tied.get(id) ?? id;
    return next === id ? id : root(next);
  };
  const tie = (a: string, b: string) => tied.set(root(a), root(b));
  slices.forEach(({ variables, changing: own, earlier, given }, slice) => {
    const places = new Map([...own, ...earlier].map(({ variable, node }) => [variable.index, node]));
    const known = new Set(given.map(({ variable }) => variable.index));
    const nameOf = (index: number) => {
      const place = places.get(index);
      if (place !== undefined) return changing[place].id;
      const { id } = variables[index].node;
      return plan.nodes.some((node) => node.id === id) ? id : `${slice} ${id}`;
    };
    for (const { index, parents } of variables)
      for (const parent of parents)
        if (!known.has(parent) && !parameters.known.has(variables[parent].node.id))
          tie(nameOf(index), nameOf(parent));
  });
  // Draws of another network come together.
  const drawn = plan.particlePrior?.names ?? [];
  for (const id of drawn) tie(id, drawn[0]);

  const roots = [...new Set(changing.map(({ id }) => root(id)))];
  if (roots.length < 2) return [];
  const apart = new Set(changing.map(({ id }) => id));
  for (const { node } of parameters.uncertain) apart.add(node.id);
  // As the slices have them: a number that others read may have gone into another part.
  const nodes = withKnownWrittenOut(plan);
  return roots.map((own, place) => ({
    ...plan,
    forecastNodes: undefined,
    nodes: nodes.filter(({ id }) => {
      if (!apart.has(id)) return true;
      // What nobody reads is told with the first part.
      return root(id) === own || (!place && !roots.includes(root(id)));
    }),
  }));
}

/** What is told of the whole: the least exact part decides, and linear ones give the route its name. */
function kindOf(parts: StepRoute[]): StepClass {
  const exactness = ({ kind }: StepRoute) => (kind.reason ? 0 : kind.exactGiven ? 1 : 2);
  const isLinear = ({ kind }: StepRoute) => Number(kind.class.startsWith('A'));
  const [{ kind }] = parts
    .filter((part) => part.kind.class !== 'E')
    .sort((a, b) => exactness(a) - exactness(b) || isLinear(b) - isLinear(a));
  const all = (member: 'sampled' | 'exactGiven') => parts.flatMap((part) => part.kind[member] ?? []);
  const [sampled, exactGiven] = [all('sampled'), all('exactGiven')];
  // Under its name no law counts as normal.
  const isMixed = parts.some((part) => part.kind.route === 'kalman mixture');
  return {
    ...kind,
    ...(isMixed && { route: 'kalman mixture' }),
    method: [...new Set(parts.map((part) => part.kind.method))].join('. Apart from that: '),
    reason: parts.find((part) => part.kind.reason)?.kind.reason,
    ...(sampled.length && { sampled }),
    ...(exactGiven.length && { exactGiven }),
  };
}
