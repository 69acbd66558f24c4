/*
 * Lays out a fit report as a column of sections, from the plots through the numeric checks to
 * single values and closing notes. What appears depends on which parts the report holds and on the
 * kind of network: a set of counts gets a sentence in place of the quantile plot, and no far tail
 * table.
 */
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import { ClassMembershipSection } from './ClassMembershipSection';
import { DependenceSection } from './DependenceSection';
import { FarTailSection, type ValueOwner } from './FarTailSection';
import { CalibrationSection, QuantileSection, SurvivalSection } from './FitChartSections';
import { PredictiveCheckSection } from './PredictiveCheckSection';

interface FitCheckSectionsProps {
  fit: FitCheckReport;
  of: ValueOwner;
  /** Begins the names of saved pictures. */
  fileBase: string;
  /** Weighs the network against one with the regressor; absent where that can't be done. */
  onCompareWith?(regressor: string): void;
}

/** All that tells whether a network could have made its data. */
export function FitCheckSections({ fit, of, fileBase, onCompareWith }: FitCheckSectionsProps) {
  // `checks` and `notes` are used without a guard, so the report must bring at least empty lists
  // for them. The other parts may be missing, and an empty list of classes, groups or regressors
  // hides its section just as a missing one does.
  const { calibration, survival, checks, dependence, values, membership, notes } = fit;
  const isCounts = of === 'counts';
  return (
    <>
      {isCounts && (
        <div>
          With one set of counts, the check can only ask whether each category’s count is plausible under the
          fitted shares - the discrepancy below.
        </div>
      )}
      {!isCounts && <QuantileSection fit={fit} isDynamic={of === 'dynamic'} fileBase={fileBase} />}
      {!!calibration?.classes.length && <CalibrationSection fit={fit} fileBase={fileBase} />}
      {!!survival?.groups.length && (
        <SurvivalSection groups={survival.groups} replicates={fit.replicates} fileBase={fileBase} />
      )}
      {checks.length > 0 && <PredictiveCheckSection checks={checks} isDynamic={of === 'dynamic'} />}
      {!!dependence?.length && <DependenceSection rows={dependence} onCompareWith={onCompareWith} />}
      {values && !isCounts && <FarTailSection fit={fit} values={values} of={of} />}
      {membership && <ClassMembershipSection membership={membership} values={values} />}
      {notes.map((note) => (
        <div key={note}>{note}</div>
      ))}
    </>
  );
}
