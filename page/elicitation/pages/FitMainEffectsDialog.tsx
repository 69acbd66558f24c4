/*
 * Reads a node's existing table as a baseline plus separate effects, shows how much of the table
 * that leaves out, and on request writes the result to the node. The outer component only decides
 * whether the dialog is there; the inner one starts the reading when it mounts and keeps its one
 * result. Nothing is written before the primary button is pressed.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { defaultElicitation } from '../../model/elicitation/elicitationRecord';
import { useModelStore } from '../../model/store/modelStore';
import { ExpressionText } from '../../widgets/ExpressionText';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { type MainEffects, readMainEffects, writeMainEffects } from '../fit/mainEffects';
import { caseDescription, formatThreeSignificant } from '../record/answerTexts';
import { FittedTerms } from './FittedTerms';

const useStyles = makeStyles({
  expression: { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '12px', lineHeight: '18px' },
  faint: { color: 'var(--colorNeutralForeground3)' },
});

interface FitMainEffectsDialogProps {
  node: Node;
  open: boolean;
  onClose(): void;
}

/** Reads a node's table as main effects, and can make them its table. */
export function FitMainEffectsDialog({ node, open, onClose }: FitMainEffectsDialogProps) {
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // Mounting on open gives each opening a fresh reading, and the node's id as key does the same if
  // the node changes meanwhile. Nothing is drawn when the network isn't found.
  return open && network && <OpenDialog key={node.id} network={network} node={node} onClose={onClose} />;
}

/**
 * Carries a fit or an error, not both. While the whole reading is still undefined, the spinner
 * shows.
 */
interface Reading {
  fit?: MainEffects;
  error?: string;
}

function OpenDialog({ network, node, onClose }: { network: Network; node: Node; onClose(): void }) {
  const styles = useStyles();
  const [reading, setReading] = useState<Reading>();
  // The table is read once: the dialog lies over everything that could change it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    // Set by the clean-up, so that a result which arrives after the dialog has gone is dropped.
    let closed = false;
    const finish = (result: Reading) => !closed && setReading(result);
    // getState takes the model as it is at this moment without subscribing to it, so a later
    // change doesn't start a second reading.
    readMainEffects(useModelStore.getState().model, network, node).then(
      (fit) => finish({ fit }),
      ({ message }: Error) => finish({ error: message }),
    );
    return () => {
      closed = true;
    };
  }, []);
  const { fit, error } = reading ?? {};
  return (
    <ModalFrame
      title={`Fit main effects — ${node.name}`}
      width={640}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button
            appearance="primary"
            disabled={!fit?.expression}
            onClick={() => {
              // The non-null assertion rests on the disabled test above: without an expression the
              // button can't be pressed, and an expression implies a fit. Writing comes before
              // closing.
              writeMainEffects(network, node, fit!);
              onClose();
            }}
          >
            Use as the table
          </Button>
        </>
      }
    >
      <MutedText>
        The table as a baseline plus one effect for each parent state, on the log-odds scale: one expression
        instead of a cell per combination.
      </MutedText>
      {!reading && <Spinner size="tiny" label="Fitting…" />}
      {error && <WarningText>{error}</WarningText>}
      {fit && (
        <>
          <LeftOut network={network} node={node} residual={fit.residual} />
          <FittedTerms network={network} node={node} fit={fit} />
          {fit.messages.map((message) => (
            <MutedText key={message}>{message}</MutedText>
          ))}
          {fit.expression && <ExpressionText className={styles.expression} expr={fit.expression} round />}
          <span className={styles.faint}>
            Using it writes the expression and keeps cells of the fitted table as elicitation answers, so it
            can be refined by question and answer. The current table stays restorable from its tab.
          </span>
        </>
      )}
    </ModalFrame>
  );
}

/** From here on a table counts as more than its main effects. */
const ADDITIVE = 0.005;
/**
 * A change no larger than this counts as arithmetic noise, and the text then says just that no
 * cell moves.
 */
const ROUNDING = 1e-9;

/** How much of the table the main effects leave out. */
function LeftOut({
  network,
  node,
  residual,
}: {
  network: Network;
  node: Node;
  residual: MainEffects['residual'] | undefined;
}) {
  if (!residual) return null;
  // max is a change in probability, shown in points: 0.0123 becomes 1.23 percentage points.
  const { max, maxConfig } = residual;
  const size = `${formatThreeSignificant(max * 100)} percentage points`;
  // The test is strict: 0.003 still counts as additive and gets its size named, while 0.005 itself
  // already brings the warning.
  if (max < ADDITIVE)
    return <span>The table is additive: no cell moves{max > ROUNDING && ` by more than ${size}`}.</span>;
  // Made only to put the case into words; it isn't stored.
  const record = defaultElicitation(network, node);
  return (
    <WarningText>
      The table is not fully additive: the largest change to a cell is {size}
      {maxConfig && ` (${caseDescription(network, record, maxConfig)})`}. Writing it this way drops that
      interaction.
    </WarningText>
  );
}
