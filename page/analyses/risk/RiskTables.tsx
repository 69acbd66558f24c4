/*
 * Draws the figures of the risk view as tables: one case with errors beside its figures, or all
 * cases in one table with the figures alone. Both tables take their columns, nodes and `figuresOf`
 * from useRiskView, so they belong inside the provider that RiskResults sets up, and both turn a
 * figure into text through levelFigureText. A case's figures and the view's nodes are matched by
 * riskNodeKey.
 */
import { makeStyles } from '@fluentui/react-components';
import { Fragment } from 'react';
import { engineTitle } from '../../../common/document/engineChoice';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import { CaseSwatch, ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import type { LevelFigure } from './levelFigures';
import { nodeColorIn, type RiskNode, riskNodeKey } from './riskNodes';
import type { RiskCaseResult } from './riskReport';
import { formatRiskError, formatRiskFigure, plainNumberText } from './riskTexts';
import { FIGURE_NAMES, shownColumns, useRiskView } from './riskView';

const useStyles = makeStyles({
  head: { display: 'flex', alignItems: 'center', gap: '6px', fontWeight: 600 },
  // A long name takes two lines.
  name: { display: 'inline-flex', alignItems: 'center', gap: '6px', padding: '4px 0' },
  // A cell of its own, so that figures with and without an error stand in one line.
  error: { whiteSpace: 'nowrap', fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
});

/**
 * A case without a noted engine gets the title of 'tpx'.
 */
export function RiskCaseHead({ of: { caseId, engine } }: { of: RiskCaseResult }) {
  return (
    <span className={useStyles().head}>
      <CaseSwatch caseId={caseId} />
      {caseId}
      <MutedText>· {engineTitle(engine ?? 'tpx')}</MutedText>
    </span>
  );
}

/** The node's name, with its colour where that tells nodes apart. */
export function RiskNodeName({ node, color, exact }: { node: RiskNode; color?: string; exact?: boolean }) {
  // The ▲ of an exact node is explained by the caption in RiskResults, so the sign has to be the
  // same in both places.
  return (
    <TipOnDemand content={<MultilineText text={node.tip} />}>
      <span className={useStyles().name}>
        {color && <ColorSwatch color={color} />}
        <span>
          {node.name}
          {node.networkName && <MutedText> · {node.networkName}</MutedText>}
          {exact && <span style={{ color: 'var(--colorPaletteGreenForeground1)' }}> ▲</span>}
        </span>
      </span>
    </TipOnDemand>
  );
}

/** The figures of one case. */
export function RiskCaseTable({ of }: { of: RiskCaseResult }) {
  const styles = useTableStyles();
  const { nodes, colors, shown, figuresOf } = useRiskView();
  // Each of these columns takes two cells, the figure and its error, which is why the head adds an
  // empty `th` and FigureCells returns two `td`. With VaR and CVaR shown, a row has 2 + 2 × 2 = 6
  // cells.
  const columns = shownColumns(shown);
  return (
    <div>
      <RiskCaseHead of={of} />
      <div className={styles.frame} style={{ marginTop: 6, width: 'fit-content' }}>
        <table ref={alignFigures} className={styles.table}>
          <thead>
            <tr>
              <th>Node</th>
              <th align="right">Mean</th>
              {columns.map((column) => (
                <Fragment key={column}>
                  <th align="right">{FIGURE_NAMES[column]}</th>
                  <th />
                </Fragment>
              ))}
            </tr>
          </thead>
          <tbody>
            {of.nodes.map((figures) => {
              // RiskResults builds this map from the same cases that it shows, so the node is
              // expected to be there; a miss would fail at `node.key` below.
              const node = nodes.get(riskNodeKey(figures))!;
              const atLevel = figuresOf(figures, of);
              return (
                <tr key={node.key}>
                  <td>
                    <RiskNodeName
                      node={node}
                      color={nodeColorIn(colors, node, of.caseId)}
                      exact={figures.exact}
                    />
                  </td>
                  <TipOnDemand content={plainNumberText(figures.mean)}>
                    <td align="right">{formatRiskFigure(figures.mean)}</td>
                  </TipOnDemand>
                  {columns.map((column) => (
                    <FigureCells key={column} figure={atLevel[column]} />
                  ))}
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
    </div>
  );
}

function FigureCells({ figure }: { figure: LevelFigure }) {
  const styles = useStyles();
  const { value, error, failure } = figure;
  // The tip holds the value and, if there is one, its error. The test is for undefined, so an
  // error of 0 is still printed. A failure takes the place of the numbers, and with no text at all
  // the tip stays away.
  const full = plainNumberText(value) + (error === undefined ? '' : ` ± ${plainNumberText(error)}`);
  return (
    <>
      <TipOnDemand content={failure ?? full} when={() => !!(failure ?? full)}>
        <td align="right">{levelFigureText(figure)}</td>
      </TipOnDemand>
      <td className={styles.error} style={{ paddingLeft: 0 }}>
        {error !== undefined && `± ${formatRiskError(error, value)}`}
      </td>
    </>
  );
}

/**
 * A pending figure shows … even if it has a value. After that a given text wins over the number,
 * which is formatted only without one.
 */
function levelFigureText({ value, text, pending }: LevelFigure) {
  return pending ? '…' : (text ?? formatRiskFigure(value));
}

/** The figures of all cases side by side. */
export function RiskCompareTable() {
  const styles = useTableStyles();
  const { cases, nodes, shown, figuresOf } = useRiskView();
  // A case's head spans as many columns as there are figures: two cases with VaR and CVaR give
  // four figure columns. A row covers all cases, so it uses the node's own colour and not one
  // looked up per case as in RiskCaseTable.
  const columns = shownColumns(shown);
  return (
    <div className={styles.frame} style={{ width: 'fit-content' }}>
      <table ref={alignFigures} className={styles.table}>
        <thead>
          <tr>
            <th rowSpan={2}>Node</th>
            {cases.map(({ caseId }) => (
              <th key={caseId} colSpan={columns.length}>
                <CaseSwatch caseId={caseId} /> {caseId}
              </th>
            ))}
          </tr>
          <tr>
            {cases.flatMap(({ caseId }) =>
              columns.map((column) => (
                <th key={`${caseId} ${column}`} align="right">
                  {FIGURE_NAMES[column]}
                </th>
              )),
            )}
          </tr>
        </thead>
        <tbody>
          {[...nodes.values()].map((node) => (
            <tr key={node.key}>
              <td>
                <RiskNodeName node={node} color={node.color} />
              </td>
              {cases.flatMap((each) => {
                // The rows come from the view's nodes, so a case may lack this one. It then still
                // returns a dash for each column, as a shorter row would shift the next case's
                // figures under the wrong head.
                const own = each.nodes.find((figures) => riskNodeKey(figures) === node.key);
                const atLevel = own && figuresOf(own, each);
                return columns.map((column) => (
                  <td key={`${each.caseId} ${column}`} align="right">
                    {atLevel ? levelFigureText(atLevel[column]) : '—'}
                  </td>
                ));
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
