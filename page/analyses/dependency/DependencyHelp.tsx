/*
 * Renders the help text under the dependency matrix, which explains the three measures, the kinds
 * of node they are defined for and why some cells are grey.
 */
import type { DependencyCoefficient } from '../../widgets/charts/chartNumbers';
import { HelpText } from '../blocks/HelpText';

/** What the measures are, and which pairs have them. */
export function DependencyHelp({ coefficient }: { coefficient: DependencyCoefficient }) {
  // The sentence on colour is added for mutual information alone. Its string starts with a space
  // because JSX drops the line break and indentation before it, and the two sentences would
  // otherwise run together.
  return (
    <HelpText>
      Each cell is the pairwise dependency between two nodes, read from the TRAVEX calculation: an exact pair
      from its joint, any other from the joint particles of that calculation, with no re-calculation.{' '}
      <b>Pearson</b> (linear) and <b>Spearman</b> (monotone) association lie in [−1, 1] and need ordered
      values, so they are defined only for continuous or ranked nodes. <b>Mutual information</b>, in bits, is
      defined for any pair of types and shown as a symmetric normalised value in [0, 1], with the raw bits on
      hover. For a continuous × discrete pair it is the bin-free k-nearest-neighbour estimator (Ross 2014),
      more accurate than binning, which falls back to a histogram only when there are too few points. Nodes of
      networks that nothing connects are independent. Cells across a separate particle population (a
      forward-pass boundary) have no joint particles and are greyed out.
      {coefficient === 'mi' && ' Colour runs pale→deep with the normalised MI.'}
    </HelpText>
  );
}
