import { makeStyles } from '@fluentui/react-components';
import { type ReactNode, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { isCategoricalType } from '../../../common/document/nodeTypeClasses';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { isMultinomialLogit } from '../../model/tables/choiceModels';
import { hasManualTable } from '../../model/tables/tableStash';
import { idsForNames } from '../../rules/expressions/expressionChecks';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { MultinomialLogitForm } from '../expressionForms/MultinomialLogitForm';
import type { FunctionPickerEntry } from '../functions/pickerEntries';
import { ExpressionEditorHeader } from './ExpressionEditorHeader';
import { useCalculatesByDd } from './ExpressionInput';
import {
  type ExpressionMode,
  expressionPlace,
  pickedExpression,
  presentCall,
  startingExpression,
  startingKey,
} from './expressionEditorRules';
import { checkContext } from './expressionLint';
import { GuidedExpressionView } from './GuidedExpressionView';
import { PlaceFunctionPicker } from './PlaceFunctionPicker';
import { RawExpressionView } from './RawExpressionView';
import { StateExpressionView } from './StateExpressionView';
import { useStartingExpression } from './useStartingExpression';

const useStyles = makeStyles({
  editor: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    minWidth: 0,
    fontSize: '12px',
    lineHeight: '16px',
  },
});

interface ExpressionTableEditorProps {
  node: Node;
  /** May be empty. */
  value: string;
  /** Called with every new expression. */
  onChange(expression: string): void;
  /** The parents that have one expression for each of their states. */
  excludeParentIds?: readonly string[];
  /** The table's other expressions: a parent that they read counts as used. */
  contextExprs?: readonly string[];
  /** Shown at the right end of the header. */
  headerExtras?: ReactNode;
  /** Says what the expression fills. */
  showSemantics?: boolean;
  /** When given, the owner holds the mode and shows its own choice. */
  mode?: ExpressionMode;
  /** The expression is one of a partitioned table. */
  partitioned?: boolean;
  /** The expression is for the first step of a dynamic node. */
  firstStep?: boolean;
  /** Tells apart the expressions of one table, each of which is filled once when it is found empty. */
  position?: number;
  /** What the third mode shows; without it there are two. */
  elicit?: ReactNode;
  openOnElicit?: boolean;
}

/** Edits one expression of a node: guided by a form, as a text, or from what an expert says. */
export function ExpressionTableEditor(props: ExpressionTableEditorProps) {
  const meta = useFunctionsMeta();
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  if (!meta) return <MutedText>Loading functions…</MutedText>;
  if (!network) return null;
  return <LoadedEditor key={`${network.id} ${props.node.id}`} {...props} meta={meta} network={network} />;
}

interface LoadedEditorProps extends ExpressionTableEditorProps {
  meta: FunctionsMeta;
  network: Network;
}

function LoadedEditor({
  meta,
  network,
  node,
  value,
  onChange: store,
  excludeParentIds = [],
  contextExprs = [],
  headerExtras,
  showSemantics = true,
  mode: ownersMode,
  partitioned = false,
  firstStep = false,
  position = 0,
  elicit,
  openOnElicit = false,
}: LoadedEditorProps) {
  const styles = useStyles();
  const place = expressionPlace(meta, network, node, excludeParentIds, partitioned, firstStep);
  const { offered } = place;
  const dd = useCalculatesByDd();
  const onChange = (expression: string) => store(idsForNames(expression, checkContext(place.scope, dd)));
  const isCategorical = isCategoricalType(node);
  const { key } = presentCall(place, value) ?? {};
  const isShowable = !value.trim() || (!!key && offered.includes(key));
  const firstKey = startingKey(place);

  const [ownMode, setOwnMode] = useState<ExpressionMode>(() => {
    if (openOnElicit && elicit) return 'elicit';
    return isShowable ? 'guided' : 'raw';
  });
  const chosen = ownersMode ?? ownMode;
  const mode = chosen === 'elicit' && !elicit ? 'guided' : chosen;

  // A table that the user had in parts or as another type leaves its place open: a law in it would count as known.
  const { expressions = [], formerTypes, partitionStash } = node.configuration.table ?? {};
  const isKeptOpen = hasManualTable(node) || !!formerTypes || !!partitionStash;
  // Nor does one get a law that nobody chose where a part or the first step is missing: Problems asks for it.
  const isMissing = firstStep || expressions.some((text) => text?.trim());
  const startsEmpty = mode === 'guided' && !value.trim() && !isKeptOpen && !isMissing;
  useStartingExpression(
    [network.id, node.id, node.configuration.type, firstStep, partitioned, position].join(' '),
    startsEmpty ? startingExpression(place) : undefined,
    onChange,
  );

  const view = { place, network, value, onChange, contextExprs, firstStep };
  const pick = (entry: FunctionPickerEntry) => {
    const picked = pickedExpression(place, entry, value);
    if (picked !== undefined) onChange(picked);
    // The guided view has no fields for it.
    if (entry.whole) setOwnMode('raw');
  };
  const picker = (shown: string) => <PlaceFunctionPicker place={place} value={shown} onPick={pick} />;
  const content = () => {
    if (mode === 'elicit') return elicit;
    if (isCategorical) return <StateExpressionView {...view} mode={mode} />;
    if (mode === 'raw') return <RawExpressionView {...view} />;
    if (node.configuration.type === 'Ranked' && isMultinomialLogit(value))
      return (
        <>
          {offered.length > 1 && picker(key ?? 'MultinomialLogit')}
          <MultinomialLogitForm {...{ node, value, onChange, excludeParentIds }} />
        </>
      );
    if (!firstKey) return <MutedText>No expression functions available for this node type.</MutedText>;
    if (!isShowable)
      return (
        <>
          <div>
            This expression can't be shown in the guided view — edit it in Raw, or pick a distribution to
            replace it:
          </div>
          {picker(firstKey)}
        </>
      );
    return (
      <GuidedExpressionView
        {...view}
        functionKey={value.trim() ? key! : firstKey}
        partitioned={partitioned}
        position={position}
        onPick={pick}
      />
    );
  };
  return (
    <div className={styles.editor}>
      {(!ownersMode || headerExtras || showSemantics) && (
        <ExpressionEditorHeader
          place={place}
          value={value}
          onChange={onChange}
          mode={mode}
          onModeChange={ownersMode ? undefined : setOwnMode}
          canElicit={!!elicit}
          extras={headerExtras}
          showSemantics={showSemantics}
        />
      )}
      {content()}
    </div>
  );
}
