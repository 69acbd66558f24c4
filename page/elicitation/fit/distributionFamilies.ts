import { useEffect, useState } from 'react';
import type { ElicitationModel, ElicitationRecord } from '../../../common/document/tableTypes';
import type {
  ElicitationFamily,
  ElicitationFit,
  FamilyQuestion,
} from '../../../common/routes/elicitationRouteTypes';
import { askRoute } from '../../engine/routes/routeClient';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';

/** The laws that a numeric node can be fitted to. */
export const FAMILY_LABELS: Readonly<Record<string, string>> = {
  Normal: 'Normal',
  LogNormal: 'Lognormal',
  Gamma: 'Gamma',
  Beta: 'Beta',
  Poisson: 'Poisson',
  NegativeBinomial: 'Negative binomial',
  Binomial: 'Binomial',
  TNormal: 'Truncated normal',
  BetaPert: 'PERT',
  Triangle: 'Triangle',
  Uniform: 'Uniform',
  Weibull: 'Weibull',
  Exponential: 'Exponential',
  Pareto: 'Pareto',
  GeneralisedPareto: 'Generalised Pareto',
  LogUniform: 'Log-uniform',
  Logistic: 'Logistic',
  ExtremeValue: 'Gumbel',
  Laplace: 'Laplace',
  GEV: 'GEV',
  Cauchy: 'Cauchy',
  Geometric: 'Geometric',
};

/** The kinds of families that serve a node. */
const CHILD_KIND_FAMILY_KINDS: Partial<Record<ElicitationKind, readonly string[]>> = {
  continuous: ['continuous', 'positive', 'bounded'],
  integer: ['integer', 'trials'],
};

export function familiesForChildKind(
  kind: ElicitationKind | undefined,
  families: ElicitationFamily[] = [],
): ElicitationFamily[] {
  const served = (kind && CHILD_KIND_FAMILY_KINDS[kind]) ?? [];
  return families.filter(({ childKinds }) => childKinds.some((each) => served.includes(each)));
}

const EXTRA_QUESTIONS: FamilyQuestion['key'][] = ['lower', 'upper', 'n', 'nParent', 'threshold'];

/** The record with another family; of the extra answers only those stay that it asks for too. */
export function withFamily(
  record: ElicitationRecord,
  family: string,
  families: ElicitationFamily[] = [],
): ElicitationRecord {
  const asked = families.find((each) => each.family === family)?.extraQuestions ?? [];
  const model: ElicitationModel = { ...record.model, family };
  for (const key of EXTRA_QUESTIONS) if (!asked.some((question) => question.key === key)) delete model[key];
  return { ...record, model };
}

/** The families that the fit says its engine serves, else the list that the engine gives. */
export function useFamiliesOf(
  fit: Pick<ElicitationFit, 'families'> | undefined,
): ElicitationFamily[] | undefined {
  const fetched = useElicitationFamilies();
  return fit?.families?.length ? fit.families : fetched;
}

/** Nothing until the list arrives. */
export function useElicitationFamilies(): ElicitationFamily[] | undefined {
  const [families, setFamilies] = useState<ElicitationFamily[]>();
  useEffect(() => {
    let left = false;
    fetchElicitationFamilies().then((fetched) => !left && setFamilies(fetched));
    return () => {
      left = true;
    };
  }, []);
  return families;
}

let request: Promise<ElicitationFamily[] | undefined> | undefined;

/** Asked once; after a failure, which gives nothing, the next call asks again. */
export function fetchElicitationFamilies(): Promise<ElicitationFamily[] | undefined> {
  if (request) return request;
  const asked = askFamilies().then((families) => {
    if (!families && request === asked) request = undefined;
    return families;
  });
  request = asked;
  return asked;
}

async function askFamilies() {
  const reply = await askRoute('elicitation/families', {}).catch(() => undefined);
  const { status, families } = (reply?.ok && reply.answer) || {};
  return status === 'success' && Array.isArray(families) ? families : undefined;
}
