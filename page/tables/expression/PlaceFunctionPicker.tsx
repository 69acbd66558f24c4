/*
 * Fits the general function picker to one place in a table: the place decides which functions are
 * offered, and each law gets a small example curve. Curves are computed on demand and shared by
 * all pickers through a map in this module. The store's list of new nodes decides whether the
 * picker opens by itself.
 */
import type { ComponentProps } from 'react';
import { DISTRIBUTIONS } from '../../../common/laws/distributions';
import { type LawCurveSeries, lawCurve } from '../../../common/laws/lawCurve';
import { useModelStore } from '../../model/store/modelStore';
import { FunctionPicker } from '../picker/FunctionPicker';
import type { ExpressionPlace } from './expressionEditorRules';

type FunctionPickerProps = ComponentProps<typeof FunctionPicker>;

interface PlaceFunctionPickerProps
  extends Pick<FunctionPickerProps, 'value' | 'label' | 'activeRecipeName' | 'onPick'> {
  place: ExpressionPlace;
  /** Opens by itself for a new node whose function nobody has chosen yet. */
  opensForNew?: boolean;
}

/** The function picker with what may stand at this place. */
export function PlaceFunctionPicker({
  place: { node, offered, catalogue },
  opensForNew = false,
  ...picker
}: PlaceFunctionPickerProps) {
  // Opening by itself marks the node as chosen, whether or not a function is then picked.
  const isNew = useModelStore((state) => state.pristineExprNodeIds.includes(node.id));
  const markChosen = useModelStore((state) => state.markExprNodeChosen);
  return (
    <div>
      <FunctionPicker
        {...picker}
        allowed={offered}
        functions={catalogue}
        pointsFor={(key) => exampleCurve(catalogue[key]?.token ?? key)}
        autoOpen={opensForNew && isNew}
        onAutoOpened={() => markChosen(node.id)}
      />
    </div>
  );
}

/**
 * Can be kept without ever being cleared, as a curve depends only on the token and that law's
 * defaults.
 */
const curves = new Map<string, LawCurveSeries | null>();

function exampleCurve(token: string): LawCurveSeries | null {
  // Must come before the defaults are read, since functions that are not laws have none.
  if (!Object.hasOwn(DISTRIBUTIONS, token)) return null;
  // `has` is asked because null is a valid entry, which `get` alone would not tell from a missing
  // one.
  if (!curves.has(token)) curves.set(token, lawCurve(token, DISTRIBUTIONS[token].defaults));
  return curves.get(token)!;
}
