/*
 * Turns the learned parameters of a run into a table with a copy button. COLUMNS drives the
 * headers, the cells, the number formats and the copied text, so a figure is added or reordered in
 * one place. The parameters arrive keyed by node id and become a list of rows, which the screen
 * and the clipboard then read separately. The screen shows figures in a format shared per column,
 * the error of the mean and a short prior; the copy holds the bare figures and the formula of a
 * derived parameter.
 */
import { mergeClasses } from '@fluentui/react-components';
import { Fragment } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import type { DbnParameter, DbnResult } from '../../../common/document/resultTypes';
import {
  figureDisplayedError,
  formatProbabilityAsPercent,
  withErrorSuffix,
} from '../../engine/figures/figureTexts';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { tsvCell } from '../../kit/text/clipboardText';
import { isFiniteNumber, numberOrBlank } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { expressionNumberFormat } from '../../rules/expressions/numberDisplay';
import { expressionFigureText } from '../charts/seriesCharts';

/**
 * Array position matters, because formats is matched to these entries by index. The title 'Mean'
 * is also compared in the markup, where it adds the untitled error column beside the figure, so
 * renaming it here alone would drop that column. A parameter without bands reads as undefined in
 * both percent columns.
 */
const COLUMNS: [title: string, read: (parameter: DbnParameter) => number | undefined][] = [
  ['Mean', ({ mean }) => mean],
  ['SD', ({ sd }) => sd],
  ['5%', ({ bands }) => bands?.[0]],
  ['95%', ({ bands }) => bands?.[4]],
];

interface LearnedParametersTableProps {
  network: Network;
  /**
   * NonNullable leaves the check for a result without parameters to the caller.
   */
  parameters: NonNullable<DbnResult['parameters']>;
}

/** The nodes that are fixed for the run, and what the time table taught of them. */
export function LearnedParametersTable({ network, parameters }: LearnedParametersTableProps) {
  const tables = useTableStyles();
  const display = useModelStore((state) => state.accuracyDisplay);
  // The id stands in for the name when the node is no longer in the network, and also when its
  // name is empty, since || passes over an empty string.
  const rows = Object.entries(parameters).map(([id, parameter]) => ({
    id,
    name: network.nodes.find((node) => node.id === id)?.name || id,
    parameter,
  }));
  // Figures below one another are written alike.
  const formats = COLUMNS.map(([, read]) =>
    expressionNumberFormat(rows.map(({ parameter }) => read(parameter)).filter(isFiniteNumber)),
  );
  // The error goes through the accuracy setting of the model store, so changing that setting
  // redraws the error cells.
  const meanError = ({ exact, particleSamplingError }: DbnParameter) =>
    figureDisplayedError({ exact, error: particleSamplingError }, display);
  // Handed to the button as a function, so the text is built when it is called. Each line has six
  // cells: name, four figures, prior. The error column of the screen is left out, and tsvCell is
  // applied to every cell before the tabs are put in.
  const copied = () =>
    [
      ['Parameter', ...COLUMNS.map(([title]) => title), 'Prior'],
      ...rows.map(({ name, parameter }) => [
        name,
        ...COLUMNS.map(([, read]) => numberOrBlank(read(parameter))),
        copiedPrior(parameter),
      ]),
    ]
      .map((cells) => cells.map(tsvCell).join('\t'))
      .join('\n');
  // Without a time table nothing was learned from data, so the heading just says that these values
  // hold for the whole run.
  const heading = network.dbn?.tableId ? 'Learned from the time table' : 'The same in the whole run';
  return (
    <section aria-label={heading}>
      <div style={{ display: 'flex', alignItems: 'center', gap: 6, fontWeight: 600 }}>
        {heading}
        <CopyTsvButton tsv={copied} what="the learned parameters" />
      </div>
      <div className={tables.frame} style={{ width: 'fit-content' }}>
        <table ref={alignFigures} className={mergeClasses(tables.table, tables.hover)}>
          <thead>
            <tr>
              <th>Parameter</th>
              {COLUMNS.map(([title]) => (
                <Fragment key={title}>
                  <th align="right">{title}</th>
                  {title === 'Mean' && <th />}
                </Fragment>
              ))}
              <th>Prior</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ id, name, parameter }) => (
              <tr key={id}>
                <td>{name}</td>
                {COLUMNS.map(([title, read], i) => (
                  <Fragment key={title}>
                    <td align="right">{expressionFigureText(read(parameter), formats[i])}</td>
                    {title === 'Mean' && (
                      <td style={{ paddingLeft: 0 }}>
                        {withErrorSuffix('', meanError(parameter), (error) =>
                          expressionFigureText(error, formats[i]),
                        )}
                      </td>
                    )}
                  </Fragment>
                ))}
                <td>
                  <MutedText>{priorText(parameter)}</MutedText>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </section>
  );
}

/** Some parameters are a formula of others, which need not have a value everywhere. */
function priorText({ derived, definedShare, prior }: DbnParameter) {
  // A prior that is not a string gives an empty cell.
  if (!derived) return typeof prior === 'string' ? prior : '';
  // The limit agrees with the one decimal printed below: a share of 0.9994 reads as 99.9%, while
  // 0.9996 would round to 100.0% and make the remark contradict itself, so it gets none.
  const isPart = isFiniteNumber(definedShare) && definedShare < 0.9995;
  const part = isPart
    ? ` (defined in ${(100 * definedShare).toFixed(1)}% of the posterior; shown over that part)`
    : '';
  return `Derived from the learned parameters${part}`;
}

/**
 * Unlike priorText, this writes out the formula itself, and it gives the share whenever that is a
 * finite number, even when it is 1.
 */
function copiedPrior({ derived, definedShare, prior }: DbnParameter) {
  if (!derived) return typeof prior === 'string' ? prior : '';
  const share = isFiniteNumber(definedShare)
    ? ` (defined in ${formatProbabilityAsPercent(definedShare)})`
    : '';
  return `derived: ${derived}${share}`;
}
