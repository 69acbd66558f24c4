/*
 * Shows a ranked node's stored numbers read-only and, on request, looks for the ranked expression
 * nearest to them. The fit's progress lives in local state, from none through fitting to failed or
 * answered, and the model stays as it is until the user converts. An answer splits further by its
 * status: an untouched uniform table leads to the expression editor, anything else to a card with
 * the result.
 */
import { Button, Spinner } from '@fluentui/react-components';
import { useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { fitElicitationRaw, type RankedFitResult } from '../../elicitation/fit/elicitationClient';
import { ElicitedTableView } from '../../elicitation/table/ElicitedTableView';
import { Banner } from '../../kit/blocks/Banner';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { rankedTableFitRequest } from '../../model/tables/rankedTables';
import { useFormStyles } from '../../tables/forms/useFormStyles';
import { fitErrorPercent } from '../../tables/tableVocabularies';
import { ExpressionText } from '../../widgets/ExpressionText';

interface RankedTableFitProps {
  network: Network;
  node: Node;
  networkId: string;
}

/**
 * 'failed' is for a request that threw. A fit that ran but found no expression is still
 * 'answered', and says so in its result.
 */
type Fit = { state: 'none' | 'fitting' } | { state: 'failed'; message: string } | FitAnswer;
type FitAnswer = { state: 'answered'; result: RankedFitResult };

/** A ranked node's table of typed numbers, which the engine can turn into an expression. */
export function RankedTableFit({ network, node, networkId }: RankedTableFitProps) {
  const styles = useFormStyles();
  const [fit, setFit] = useState<Fit>({ state: 'none' });
  // One row per state and one column per combination of parent states. The first row gives the
  // width, and an empty table counts as 0 × 0.
  const probabilities = node.configuration.table?.probabilities ?? [];
  const columns = probabilities[0]?.length ?? 0;
  const run = async () => {
    // Takes away an earlier failure message and disables the button, so a second fit can't be
    // started from it while one is running.
    setFit({ state: 'fitting' });
    try {
      // Building the request stands inside the `try` as well, so an error there is shown like one
      // from the fit itself. After a failure the button is back for another attempt.
      setFit({ state: 'answered', result: await fitElicitationRaw(rankedTableFitRequest(network, node)) });
    } catch (error) {
      // Anything can be thrown in JavaScript, so a value that is not an Error is turned into text.
      setFit({ state: 'failed', message: error instanceof Error ? error.message : String(error) });
    }
  };
  return (
    <div className={styles.form}>
      <Banner intent="warning">
        <b>A ranked table stored as fixed numbers.</b> A ranked node is defined by its expression — a weighted
        combination of its parents — so this table is read-only. Fitting finds the nearest ranked expression
        for every column and shows how closely it reproduces the table before anything changes.
      </Banner>
      {fit.state !== 'answered' && (
        <div className={styles.line}>
          <Button size="small" appearance="primary" disabled={fit.state === 'fitting'} onClick={run}>
            Fit a ranked expression…
          </Button>
          {fit.state === 'fitting' && <Spinner size="tiny" label="Fitting every column of the table…" />}
        </div>
      )}
      {fit.state === 'failed' && (
        <Banner intent="error">
          <b>Couldn’t fit the table</b> — {fit.message} The node is unchanged.
        </Banner>
      )}
      {fit.state === 'answered' && fit.result.status === 'uniformDefault' && (
        <Banner
          intent="info"
          actions={
            <Button
              size="small"
              appearance="primary"
              onClick={() =>
                useModelStore.getState().setTableMode(node.id, 'expression', undefined, networkId)
              }
            >
              Open the expression
            </Button>
          }
        >
          <b>Nothing to fit.</b> This is the untouched uniform table: no expression was ever applied. Give the
          node its ranked expression.
        </Banner>
      )}
      {fit.state === 'answered' && fit.result.status !== 'uniformDefault' && (
        <FittedExpression
          result={fit.result}
          columns={columns}
          onConvert={(expression) =>
            useModelStore.getState().setNodeExpression(node.id, [expression], networkId)
          }
        />
      )}
      <ElicitedTableView network={network} node={node} probabilities={probabilities} />
      <div className={styles.note}>
        {node.name || node.id}: {probabilities.length} × {columns.toLocaleString('en-US')} cells, stored with
        the model, read-only.
      </div>
    </div>
  );
}

interface FittedExpressionProps {
  /**
   * Only the status 'fitted' brings the convert button; the others that reach this card show their
   * messages.
   */
  result: RankedFitResult;
  /** Of the stored table. */
  columns: number;
  /**
   * Gets a text that is not empty: the button is disabled without an expression, and the `!` at
   * the call relies on that.
   */
  onConvert(expression: string): void;
}

/** What the fit found, until the user keeps the table. */
function FittedExpression({ result, columns, onConvert }: FittedExpressionProps) {
  const styles = useFormStyles();
  // Keeping the table only hides this card and is not written to the model. The fit stays
  // 'answered' meanwhile, so the fit button does not return until the component is mounted anew.
  const [kept, setKept] = useState(false);
  if (kept) return null;
  // The lists may be absent and then count as empty. A single alternative is not listed below, as
  // there would be nothing to compare it with.
  const { status, expression, fitError, alternatives = [], messages = [] } = result;
  return (
    <div className={styles.card} style={{ paddingTop: 8 }}>
      {status === 'fitted' ? (
        <>
          <b>Nearest ranked expression</b>
          {expression && (
            <ExpressionText expr={expression} style={{ fontFamily: 'var(--fontFamilyMonospace)' }} />
          )}
          <div>
            Against the stored table, over all {(fitError?.columns ?? columns).toLocaleString('en-US')}{' '}
            columns: largest cell difference {fitErrorPercent(fitError?.maxCell)}, average divergence{' '}
            {divergenceText(fitError?.meanKL)} per column.
          </div>
          <MutedText>
            Converting keeps this expression with the model, so the table can no longer drift from it; the
            engine computes the node exactly from its parents however many there are; and the weights and
            variance stay editable. The stored table is kept aside.
          </MutedText>
          <div className={styles.line}>
            <Button
              size="small"
              appearance="primary"
              disabled={!expression}
              onClick={() => onConvert(expression!)}
            >
              Convert to this expression
            </Button>
            <Button size="small" onClick={() => setKept(true)}>
              Keep the table, read-only
            </Button>
          </div>
        </>
      ) : (
        <>
          <b>No ranked expression reproduces this table.</b>
          <div>{messages.join(' ')}</div>
          <MutedText>The table stays as it is, read-only.</MutedText>
        </>
      )}
      {alternatives.length > 1 && (
        <MutedText>
          Compared:{' '}
          {alternatives
            .map(
              (each) => `${each.label} (largest cell difference ${fitErrorPercent(each.fitError?.maxCell)})`,
            )
            .join('; ')}
          .
        </MutedText>
      )}
    </div>
  );
}

/** Rounding may leave a little less than nothing. */
function divergenceText(divergence: number | undefined) {
  // A value of -0.00001 would print as "-0.0000"; held at 0 it prints "0.0000". A dash marks a
  // value that was not given.
  return divergence === undefined ? '–' : Math.max(0, divergence).toFixed(4);
}
