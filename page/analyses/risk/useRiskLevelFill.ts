/*
 * Fills the gaps that a stored risk result has at the chosen level, for nodes with an exact law.
 * The hook picks the nodes to ask about, sends one engine request per node in parallel, and
 * returns a lookup from node object to its fill. Answers are kept together with the very list they
 * were asked for, so a change of cases or level makes them void at once.
 */
import { useEffect, useMemo, useState } from 'react';
import type { RiskNodeFigures } from '../../../common/routes/riskReportTypes';
import { evaluateLaw } from '../../engine/routes/evaluateRoute';
import { exactLawOf, riskValueAt } from './riskLevels';
import type { RiskCaseResult } from './riskReport';

/** Figures at a level that the stored result lacks. */
export interface LevelFill {
  pending?: boolean;
  var?: number | null;
  /** A text when the engine can't give it as a number: "infinite". */
  cvar?: number | string | null;
  error?: string;
}

type Fills = ReadonlyMap<RiskNodeFigures, LevelFill>;

/** Asks the engine for the figures of exact laws at a level that it was not asked for before. */
export function useRiskLevelFill(
  cases: readonly RiskCaseResult[],
  level: number,
): (node: RiskNodeFigures) => LevelFill | undefined {
  // `cases` must keep its identity between renders: a new array makes a new list, and the effect
  // asks the engine again.
  const wanted = useMemo(() => nodesToFill(cases, level), [cases, level]);
  const [answered, setAnswered] = useState<{ wanted: RiskNodeFigures[]; fills: Fills }>();
  useEffect(() => {
    if (!wanted.length) return;
    // An answer that arrives after the level or the cases changed, or after unmounting, is
    // dropped.
    let isSuperseded = false;
    void Promise.all(wanted.map(async (node) => [node, await fillOf(node, level)] as const)).then(
      (fills) => !isSuperseded && setAnswered({ wanted, fills: new Map(fills) }),
    );
    return () => {
      isSuperseded = true;
    };
  }, [wanted, level]);
  // Compared by identity, so figures of the previous level are not shown while the new ones are on
  // their way.
  const fills = answered?.wanted === wanted ? answered.fills : undefined;
  // Until the answers are in, a wanted node reads as pending; a node that lacks nothing gets
  // undefined throughout.
  return (node) => (fills ? fills.get(node) : wanted.includes(node) ? { pending: true } : undefined);
}

/**
 * A stored text or null counts as lacking too, so such a node is asked again.
 */
const lacksCvar = ({ cvar }: RiskNodeFigures, level: number) => typeof cvar?.[String(level)] !== 'number';

/**
 * Cases read from their own distributions ("dd") are left out, as are nodes without an exact law.
 */
function nodesToFill(cases: readonly RiskCaseResult[], level: number) {
  return cases
    .filter(({ engine }) => engine !== 'dd')
    .flatMap(({ nodes }) => nodes)
    .filter((node) => exactLawOf(node) && (riskValueAt(node, level) === undefined || lacksCvar(node, level)));
}

/**
 * Asks only for what is lacking, and never rejects: a failure becomes the `error` of this node, so
 * one bad law does not cost the others their answers in `Promise.all`.
 */
async function fillOf(node: RiskNodeFigures, level: number): Promise<LevelFill> {
  try {
    const { quantiles, tailMeans } = await evaluateLaw(
      { summaryStatistics: { exactForm: exactLawOf(node) } },
      {
        ...(riskValueAt(node, level) === undefined && { quantiles: [level] }),
        ...(lacksCvar(node, level) && { tailMeans: [level] }),
      },
    );
    const value = quantiles?.[0]?.value;
    // `var` becomes null when it is missing or infinite, while a text in `cvar` such as "infinite"
    // is passed on.
    return { var: Number.isFinite(value) ? value : null, cvar: tailMeans?.[0]?.value ?? null };
  } catch (error) {
    return { error: (error as Error).message };
  }
}
