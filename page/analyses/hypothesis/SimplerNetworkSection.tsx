/*
 * Renders one section that either states the Bayes factor of the network against a simpler one, or
 * gives the reason why there is none and may offer to make the comparison. `factor` decides nearly
 * all of it: `question` picks the title and the note, `available` picks the sentence or the
 * reason, and `compareWith` decides whether the button appears. The component keeps no state and
 * calculates nothing itself; a click is passed on through `onCompare`.
 */
import { Button } from '@fluentui/react-components';
import type { StructureFactor } from '../../../common/routes/hypothesisRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { describeStructureBayesFactor } from './bayesFactorTexts';

interface SimplerNetworkSectionProps {
  factor: StructureFactor;
  /**
   * Disables the button but leaves it focusable, so its tooltip can still be reached from the
   * keyboard.
   */
  busy: boolean;
  /** Makes the network with one value for all groups, and compares the two. */
  onCompare(): void;
}

/** The network weighed against a simpler one. */
export function SimplerNetworkSection({ factor, busy, onCompare }: SimplerNetworkSectionProps) {
  // Without a factor, `why` takes the place of the note, and when `compareWith` is missing too the
  // section has no body below it.
  const { available, compareWith, why } = factor;
  const { title, note } = wordsOf(factor);
  return (
    <AnalysisSection title={title} note={available ? note : why}>
      {available ? (
        <b style={{ fontSize: 13, lineHeight: '20px' }}>{describeStructureBayesFactor(factor)}.</b>
      ) : (
        compareWith && (
          <AppTooltip
            content="Make the pooled network (one value for every group) from the same data and compare it with this one (Bayes factor) in Model comparison. Nothing is calculated until you say."
            relationship="description"
          >
            <Button
              size="small"
              style={{ alignSelf: 'flex-start' }}
              disabledFocusable={busy}
              onClick={onCompare}
            >
              Compare with one value for every group
            </Button>
          </AppTooltip>
        )
      )}
    </AnalysisSection>
  );
}

/**
 * A question other than 'related' or 'shares' gets the wording for groups, the same default as in
 * `describeStructureBayesFactor`.
 */
function wordsOf({ question, against, prior }: StructureFactor): { title: string; note: string } {
  if (question === 'related')
    return {
      title: 'Are the variables related at all?',
      note: 'The variables correlated (the network) against independent (no correlation at all) - the Bayes factor, exact from the rows with the network’s Normal–Inverse-Wishart prior. Above 1 favours correlation, below 1 independence. The Bayesian counterpart of Bartlett’s test of sphericity.',
    };
  const shares = question === 'shares';
  const statement = shares
    ? `Free shares (the network’s Dirichlet) against ${against}`
    : 'Each group its own value against one value for every group';
  // If `against` were 'equal shares', the note would end with 'Above 1 favours free shares, below
  // 1 the equal shares' and name the goodness-of-fit test.
  const [above, below, test] = shares
    ? ['free shares', `the ${against}`, 'goodness-of-fit']
    : ['groups differing', 'one value for all', 'overall'];
  return {
    title: shares ? `The shares against ${against}` : 'Do the groups differ at all?',
    note: `${statement} - the Bayes factor, exact from the counts with the network’s prior (${prior}). Above 1 favours ${above}, below 1 ${below}. The Bayesian counterpart of the classical ${test} test.`,
  };
}
