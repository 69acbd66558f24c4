/*
 * Draws the guided form's picture of a law. The call's arguments and its truncation window are
 * turned into plain numbers first; if that succeeds, the law's shape is drawn, with bars where the
 * node has fixed state edges. If it fails, a muted text gives the reason instead. Nothing is kept
 * between renders, so the picture follows the call as it is edited.
 */
import type { Node } from '../../../common/document/documentTypes';
import { DISTRIBUTIONS } from '../../../common/laws/distributions';
import { lawBinMasses } from '../../../common/laws/lawBins';
import { MutedText } from '../../kit/text/MutedText';
import { functionHelp } from '../functions/functionHelp';
import { LawShapePreview } from '../laws/LawShapePreview';
import { fixedStateEdges } from './expressionEditorRules';
import { type GuidedCall, numbersOf } from './guidedCall';

interface GuidedPreviewProps {
  node: Node;
  call: GuidedCall;
  firstStep: boolean;
}

/** The shape of a law, with what falls into the node's states; or why there is none to see. */
export function GuidedPreview({ node, call: { token, args, window }, firstStep }: GuidedPreviewProps) {
  // Undefined in two cases: there is no window, or its bounds are not all numbers. The next check
  // tells them apart.
  const truncation = window && (numbersOf(window) as [number, number] | undefined);
  // Without its bounds a law that is cut off would be another one.
  const isDrawn = Object.hasOwn(DISTRIBUTIONS, token) && (!window || !!truncation);
  // Undefined `params` is the single sign for "no preview": an unknown law, bounds without numbers
  // and arguments without numbers all end there.
  const params = isDrawn ? numbersOf(args) : undefined;
  const bins = shownBins(node, token, params, truncation);
  if (!params)
    return (
      <MutedText>
        {functionHelp(token).nodeArguments
          ? "No preview: this builds its distribution from another node's, so the shape is only known once the model is calculated."
          : 'Preview needs numeric parameters (a parameter here references parents or an expression).'}
      </MutedText>
    );
  return (
    <>
      {firstStep && (
        <div>{node.name} at the first step, before any data: its starting distribution (prior).</div>
      )}
      <LawShapePreview
        law={{ law: { family: token, params, ...(truncation && { truncation }) } }}
        bins={bins}
      />
      {bins && (
        <MutedText>
          Bars: probability per fixed bin (the generated table column). Curve: the underlying distribution.
        </MutedText>
      )}
    </>
  );
}

function shownBins(node: Node, token: string, params?: number[], truncation?: [number, number]) {
  const edges = fixedStateEdges(node);
  // A bin needs two edges, so fewer give null, and both the bars and their legend are left out.
  return params && edges.length > 1 ? lawBinMasses(token, params, edges, truncation) : null;
}
