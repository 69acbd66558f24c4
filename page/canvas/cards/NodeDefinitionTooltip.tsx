/*
 * Shows how a node gets its distribution, as the content of a tip. NodeDefinitionTooltip draws the
 * title and then picks one of two bodies: inputs describe the link that feeds them, and other
 * nodes go through a switch on the kind of their definition. Small tables are written out in full,
 * while larger ones arrive already summed up, so this code only formats what the summary holds.
 * The width is worked out separately by definitionTipWidth, from the same kinds.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { counted } from '../../../common/text/countTexts';
import { choiceModelSummary } from '../../calculation/results/choiceModelSummary';
import { type InputNodeSource, sourceDefinitionLines } from '../../inspector/table/inputNodeSource';
import type { NodeDefinitionSummary } from '../../inspector/table/nodeDefinition';
import { truncateText } from '../../kit/charts/chartText';
import { expressionSymbol } from '../../rules/expressions/expressionSymbol';
import { ExpressionText } from '../../widgets/ExpressionText';
import { asymmetricWords, probabilityOf } from './definitionWords';

const useStyles = makeStyles({
  box: { fontVariantNumeric: 'tabular-nums', fontSize: '12px', lineHeight: '17px' },
  title: { display: 'flex', alignItems: 'baseline', gap: '6px', fontWeight: 700, marginBottom: '2px' },
  id: {
    padding: '0 4px',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground4)',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '10.5px',
    fontWeight: 400,
    lineHeight: '15px',
  },
  heading: {
    marginTop: '4px',
    fontSize: '10px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  mono: { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '11px', overflowWrap: 'anywhere' },
  indented: { paddingLeft: '12px' },
  dim: { color: 'var(--colorNeutralForeground3)' },
  prior: { display: 'flex', justifyContent: 'space-between', gap: '16px' },
  cut: { maxWidth: '120px', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  scroll: { overflowX: 'auto' },
  grid: {
    borderCollapse: 'collapse',
    fontSize: '11px',
    '& th, & td': {
      padding: '1px 6px',
      border: '1px solid var(--colorNeutralStroke2)',
      fontWeight: 400,
      textAlign: 'left',
    },
    '& td': { textAlign: 'right', fontFamily: 'var(--fontFamilyMonospace)' },
  },
});

interface NodeDefinitionTooltipProps {
  def: NodeDefinitionSummary;
  name: string;
  nodeId: string;
  isInput?: boolean;
  /** The node that feeds an input. */
  source?: { nodeName: string; networkName: string };
  /**
   * When present, it replaces the general sentence about the source with the link's relation and
   * the source's own definition.
   */
  inputDef?: InputNodeSource | null;
}

/** How wide the tip of such a definition may become. */
export function definitionTipWidth(def: NodeDefinitionSummary, hasSource: boolean): number {
  // The grid is tested first, so it gets 760 even when a source is given, because its columns need
  // the room. An expression, or any other kind with a source, gets 560, and the rest 300.
  if (def.kind === 'manual-grid') return 760;
  return def.kind === 'expression' || hasSource ? 560 : 300;
}

/** A node's table at a glance. */
export function NodeDefinitionTooltip(props: NodeDefinitionTooltipProps) {
  const { def, name, nodeId, isInput } = props;
  const styles = useStyles();
  // The lines of an expression already start with the node's id, so the title leaves it out there
  // to avoid showing it twice. Inputs keep it in the title whatever their kind.
  const beginsWithId = !isInput && def.kind === 'expression';
  return (
    <div className={styles.box}>
      <div className={styles.title}>
        {name || nodeId}
        {!beginsWithId && <span className={styles.id}>{nodeId}</span>}
      </div>
      {isInput ? <InputDefinition {...props} /> : <Definition {...props} />}
    </div>
  );
}

function Heading({ children }: { children: ReactNode }) {
  return <div className={useStyles().heading}>{children}</div>;
}

/**
 * Works at three levels of detail: the full link and definition with inputDef, just the names with
 * source alone, and a general hint when neither is known.
 */
function InputDefinition({ nodeId, source, inputDef }: NodeDefinitionTooltipProps) {
  const styles = useStyles();
  if (!inputDef)
    return (
      <>
        <Heading>Input node</Heading>
        {source ? (
          <>
            Its distribution is fed in from <b>{source.nodeName}</b> in <b>{source.networkName}</b>, so it has
            no prior of its own.
          </>
        ) : (
          'Its distribution is fed in from the source output it’s linked to, so it has no prior of its own. Use the green “in” badge to jump to the source.'
        )}
      </>
    );
  // May be empty, in which case the second heading is dropped too. That heading names the network
  // in definedBy if there is one, and otherwise the source network.
  const lines = sourceDefinitionLines(inputDef);
  return (
    <>
      <Heading>Input node · {inputDef.linkKind} link</Heading>
      <div className={styles.mono}>
        <b>{nodeId}</b> <span className={styles.dim}>{inputDef.relation}</span> {inputDef.identity} in{' '}
        {inputDef.sourceNetworkName}
      </div>
      {lines.length > 0 && (
        <Heading>
          {inputDef.definedBy
            ? `Defined in ${inputDef.definedBy.networkName}`
            : `In ${inputDef.sourceNetworkName}`}
        </Heading>
      )}
      {lines.map((line, i) => (
        <div key={i} className={styles.mono}>
          <ExpressionText expr={line} round />
        </div>
      ))}
    </>
  );
}

function Definition({ def, name, nodeId }: NodeDefinitionTooltipProps) {
  const styles = useStyles();
  switch (def.kind) {
    case 'expression': {
      // Tried only for a definition of exactly one line. If no summary comes back, the line is
      // written out as it stands below. Within a summary, an entry without an expression shows its
      // note.
      const choice = def.lines.length === 1 && choiceModelSummary(def.lines[0], def.states);
      if (choice)
        return (
          <div className={styles.mono}>
            <b>{nodeId}</b> = {choice.fn}
            {choice.lines.map(({ label, expr, note }) => (
              <div key={label} className={styles.indented}>
                {label}: {expr ? <ExpressionText expr={expr} round /> : note}
              </div>
            ))}
          </div>
        );
      return def.lines.map((line, i) => (
        <div key={i} className={styles.mono}>
          <b>{nodeId}</b> <span className={styles.dim}>{expressionSymbol(line)}</span>{' '}
          <ExpressionText expr={line} round />
        </div>
      ));
    }
    case 'partitioned':
      // The cells may be only a part of the whole; more counts those left out, so 4 gives "+4
      // more…" and 0 gives nothing. A cell without a combination is shown without the arrow.
      return (
        <>
          <Heading>Partitioned{def.on.length > 0 && ` on ${def.on.join(', ')}`}</Heading>
          {def.cells.map(({ combo, expr }, i) => (
            <div key={i} className={styles.mono}>
              {combo && `${combo} → `}
              <ExpressionText expr={expr} round />
            </div>
          ))}
          {def.more > 0 && `+${def.more} more…`}
        </>
      );
    case 'manual-prior':
      // States and probabilities are parallel lists matched by index, so both must keep the same
      // order.
      return (
        <>
          <Heading>Prior{elicitedWords(def)}</Heading>
          {def.states.map((state, i) => (
            <div key={state} className={styles.prior}>
              <span className={styles.cut}>{state}</span>
              <span>{formatSignificant(def.probs[i], 3)}</span>
            </div>
          ))}
        </>
      );
    case 'manual-grid':
      return (
        <>
          <Heading>NPT{elicitedWords(def)}</Heading>
          <DefinitionGrid def={def} />
        </>
      );
    case 'manual-summary':
      // Here states is a number, not a list as in the prior, since the table itself isn't carried
      // along. A definition with 3 states and no parents reads "Prior · 3 states × …".
      return (
        <>
          <Heading>
            {def.elicited ? `Elicited table · ${counted(def.elicited, 'answer')}` : 'Manual table'}
          </Heading>
          {def.parentNames.length ? probabilityOf(shortName(name), def.parentNames) : 'Prior'} · {def.states}{' '}
          states × {counted(def.cols, 'column')}
        </>
      );
    case 'boolean':
      return (
        <>
          <Heading>Boolean function</Heading>
          <div className={styles.mono}>{def.text}</div>
        </>
      );
    case 'asymmetric':
      return (
        <>
          <Heading>Asymmetric rules</Heading>
          {asymmetricWords(def)}
        </>
      );
    default:
      return 'No table defined';
  }
}

/**
 * Both a missing count and a count of 0 give no text, so the heading stays plain for a table
 * without elicited answers.
 */
function elicitedWords({ elicited }: { elicited?: number }) {
  return elicited ? ` · elicited from ${counted(elicited, 'answer')}` : '';
}

/**
 * Shortens only the node's own name; the names of its parents go to probabilityOf as they are.
 */
function shortName(name: string) {
  return truncateText(name, 18);
}

type GridDefinition = Extract<NodeDefinitionSummary, { kind: 'manual-grid' }>;

/**
 * Rebuilds the nested header of a probability table from a flat list of columns. There is one
 * header row per parent, the first parent varying slowest and the last one fastest. The columns
 * must therefore come in that order and number the product of the parents' state counts. Without
 * parents there are no header rows.
 */
function DefinitionGrid({ def: { parents, rowLabels, probs, colLabels } }: { def: GridDefinition }) {
  const styles = useStyles();
  // Each body row is one state of the node. The column labels only count the columns and serve as
  // keys there, so they must be unique. A probability missing from the list is shown as 0.
  return (
    <div className={styles.scroll}>
      <table className={styles.grid}>
        <thead>
          {parents.map(({ name, states }, i) => {
            // Columns covered by one state of this parent: the product of the state counts of the
            // parents after it. With 2, 3 and 2 states the spans are 6, 2 and 1, so the 12 columns
            // give rows of 2, 6 and 12 cells. A parent without states counts as 1, which keeps the
            // span from becoming 0 and being divided by.
            const span = parents
              .slice(i + 1)
              .reduce((product, each) => product * (each.states.length || 1), 1);
            return (
              <tr key={i}>
                <th title={name} className={styles.cut}>
                  {name}
                </th>
                {Array.from({ length: Math.round(colLabels.length / span) }, (_, cell) => {
                  // The states repeat along the row: with 3 states, cell 4 shows the one at index
                  // 1. A parent without states shows "?" in its cells.
                  const state = states[cell % (states.length || 1)] ?? '?';
                  // Reserves 44 pixels for each column covered, so a span of 6 asks for 264 and
                  // the header stays in step with the columns below.
                  return (
                    <th key={cell} colSpan={span} title={state} style={{ minWidth: Math.max(44, 44 * span) }}>
                      {state}
                    </th>
                  );
                })}
              </tr>
            );
          })}
        </thead>
        <tbody>
          {rowLabels.map((label, row) => (
            <tr key={label}>
              <th title={label} className={mergeClasses(styles.cut)}>
                {label}
              </th>
              {colLabels.map((column, i) => (
                <td key={column}>{formatSignificant(probs[row]?.[i] ?? 0, 2)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
