/*
 * Replaces node ids by names in the panels, statistics and values of a fit report, and gives each
 * value a group made of its node and time step, all in a copy.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import { networkById } from '../../model/document/modelLookUps';
import { stepLabels } from '../../model/dynamic/dbnResult';

/** The check of a dynamic network, which the engine answers by ids and rows, with names and times. */
export function labelFitChecks(model: Model, networkId: string, fit: FitCheckReport): FitCheckReport {
  const network = networkById(model, networkId);
  if (!network) return fit;
  const nameOf = (id: string) => network.nodes.find((node) => node.id === id)?.name || id;
  const { qq, checks, values } = fit;
  // Rows count from 0, so the highest one plus 1 is the number of step labels needed: rows 0 and 4
  // ask for 5, and no values ask for 0.
  const count = values?.reduce((most, { row }) => Math.max(most, row + 1), 0) ?? 0;
  const steps = stepLabels(model, network, count);
  return {
    ...fit,
    ...(qq && { qq: { ...qq, panels: qq.panels.map((each) => ({ ...each, label: nameOf(each.label) })) } }),
    checks: checks.map((check) => ({
      ...check,
      statistic: check.statistic.replace(/(?<= of )\S+$/, nameOf),
    })),
    ...(values && {
      values: values.map((each) => ({ ...each, group: `${nameOf(each.node)} · ${steps[each.row]}` })),
    }),
  };
}
