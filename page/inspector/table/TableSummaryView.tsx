/*
 * Renders a node's table for reading only, choosing the view by what the calculation uses. The
 * checks run from the special to the general: Boolean function, partitioned expressions,
 * simulation or plain expression, and last the grid of numbers. Their order matters, because a
 * table can meet more than one of them. Each view sits under a muted heading that says what kind
 * of table it is, and large content is limited by a growing list or a width limit.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { parentCombinations, partitionableParents } from '../../../common/document/parentCombinations';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { counted } from '../../../common/text/countTexts';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { GrowingList } from '../../kit/controls/GrowingList';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { tableMatchesElicitation } from '../../model/elicitation/elicitedTableMark';
import { classifyTableForm } from '../../model/tables/tableForm';
import { tableHeaders } from '../../model/tables/tableShapes';
import { TABLE_VIEW_MAX_COLUMNS } from '../../tables/tableVocabularies';
import { ExpressionText } from '../../widgets/ExpressionText';
import { booleanFunctionSummary } from './nodeDefinition';

const useStyles = makeStyles({
  view: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  code: { fontFamily: 'var(--fontFamilyMonospace)', overflowWrap: 'anywhere', userSelect: 'text' },
  indented: { paddingLeft: '12px' },
});

/**
 * `as const` keeps 'center' a literal type; as a plain string it would not fit the `style`
 * property.
 */
const STATE_HEAD = { textAlign: 'center', color: 'var(--colorBrandForeground1)' } as const;

interface TableViewProps {
  node: Node;
  network: Network;
}

/** A node's table, to read: as what it was written, where it still is that. */
export function TableSummaryView({ node, network }: TableViewProps) {
  const styles = useStyles();
  const { table } = node.configuration;
  if (!table) return <MutedText>No table defined (default prior).</MutedText>;
  const simulated = isSimulationNode(node);
  // Blank texts are dropped for the plain list only. The partitioned view gets the full list,
  // because there the position of a text says which combination it belongs to.
  const expressions = (table.expressions ?? []).filter((text) => text.trim());
  // The engine calculates by the type, so a form that is only shown says nothing here.
  const { storedForm, liveBooleanStash } = classifyTableForm(network, node);
  // Has to come before the check for type 'Expression', since a Boolean function is saved as an
  // expression and would otherwise appear as a bare formula. Both the stored form and a live stash
  // are needed.
  if (!simulated && storedForm === 'boolean' && liveBooleanStash)
    return (
      <Headed heading="Boolean function">
        <div className={styles.code}>{booleanFunctionSummary(node, network)}</div>
      </Headed>
    );
  // Comes before the simulation check, so a partitioned simulation node shows all its partitions,
  // with the simulation named in the heading.
  if (table.type === 'Partitioned')
    return (
      <PartitionListView
        node={node}
        network={network}
        expressions={table.expressions ?? []}
        simulated={simulated}
      />
    );
  if (simulated || table.type === 'Expression')
    return (
      <Headed heading={simulated ? 'Simulation expression' : 'Expression'}>
        {expressions.map((text, i) => (
          <div key={i} className={styles.code}>
            <ExpressionText expr={text} round />
          </div>
        ))}
        {!expressions.length && <div>No expression stored.</div>}
      </Headed>
    );
  // Reached by tables that are neither simulated nor of the two expression types. Asymmetric rules
  // end here too, shown by the grid they generate.
  return (
    <Headed heading={gridHeading(node, storedForm === 'asymmetric')}>
      <TableGridView node={node} network={network} />
    </Headed>
  );
}

function gridHeading(node: Node, asymmetric: boolean) {
  const { table = {} } = node.configuration;
  // Both are asked for: the stored form alone does not prove that the rules are there to be
  // counted.
  if (asymmetric && table.asymmetric) {
    const { fragments, rules } = table.asymmetric;
    return `Asymmetric rules · ${counted(fragments.length, 'fragment')}, ${counted(rules.length, 'rule')} — the table they generate:`;
  }
  // Called elicited only while the table still matches its elicitation; a grid that no longer does
  // falls through to 'Manual table'.
  if (table.probabilities?.length && tableMatchesElicitation(node))
    return `Elicited table · from ${counted(table.elicitation?.answers.length ?? 0, 'answer')}`;
  return 'Manual table';
}

function Headed({ heading, children }: { heading: ReactNode; children: ReactNode }) {
  return (
    <div className={useStyles().view}>
      <MutedText>{heading}</MutedText>
      {children}
    </div>
  );
}

interface PartitionListViewProps extends TableViewProps {
  /**
   * Blank ones included, so that index i here meets combination i.
   */
  expressions: string[];
  simulated?: boolean;
}

/** The expressions of a partitioned table, each under its parents' states. */
function PartitionListView({ node, network, expressions, simulated }: PartitionListViewProps) {
  const styles = useStyles();
  const candidates = partitionableParents(network, node);
  // Follows the order of the stored ids, which the combinations depend on. An id with no matching
  // candidate is skipped, as `flatMap` drops the empty list.
  const parents = (node.configuration.table?.partitions ?? []).flatMap(
    (id) => candidates.find((parent) => parent.id === id) ?? [],
  );
  // Paired with the expressions by index alone. Given 4 combinations and 5 expressions, the fifth
  // is listed as "Combination 5 (not in the partition list)", and a closing line gives both
  // counts. With no combinations at all, that closing line is left out.
  const combinations = parentCombinations(parents);
  return (
    <Headed
      heading={
        <>
          Partitioned on <b>{parents.map(({ id, name }) => name || id).join(', ')}</b>
          {simulated && ' · simulation'}
        </>
      }
    >
      <GrowingList
        count={expressions.length}
        item={(i) => (
          <div>
            {combinations[i] ? (
              <AppTooltip content={combinations[i].label} relationship="description">
                <span>{combinations[i].cells.map(({ state }) => state).join(', ')}</span>
              </AppTooltip>
            ) : (
              <MutedText>Combination {i + 1} (not in the partition list)</MutedText>
            )}
            <div className={mergeClasses(styles.code, styles.indented)}>
              {expressions[i].trim() ? (
                <ExpressionText expr={expressions[i]} round />
              ) : (
                <MutedText>—</MutedText>
              )}
            </div>
          </div>
        )}
      />
      {combinations.length > 0 && combinations.length !== expressions.length && (
        <div>
          {counted(expressions.length, 'expression')} for {counted(combinations.length, 'combination')} — this
          table is inconsistent.
        </div>
      )}
    </Headed>
  );
}

/** A table of numbers, where it is narrow enough to be read. */
function TableGridView({ node, network }: TableViewProps) {
  const table = useTableStyles();
  // The row headers are the node's states, and `columns` is the full number of parent-state
  // combinations.
  const { columnHeaders, rowHeaders, rows, columns } = tableHeaders(network, node);
  if (!rows.length) return <div>No probabilities stored.</div>;
  // Checked before any cell is built, so a very wide table costs one line of text instead of a
  // huge number of elements.
  if (columns > TABLE_VIEW_MAX_COLUMNS)
    return (
      <div>
        {rowHeaders.length} states × {columns.toLocaleString('en-US')} parent-state combinations — too wide to
        show here.
      </div>
    );
  // The first header row is skipped. In each other row the first cell names the parent, and the
  // rest are its states, stretched by `colSpan` over the columns they cover. A cell missing from
  // the stored rows is shown as 0.
  return (
    <div className={table.frame} style={{ width: 'fit-content' }}>
      <table className={table.table}>
        <thead>
          {columnHeaders.slice(1).map(([parent, ...states], i) => (
            <tr key={i}>
              <th scope="row">{parent.label}</th>
              {states.map(({ label, colSpan }, j) => (
                <th key={j} colSpan={colSpan} style={STATE_HEAD}>
                  {label}
                </th>
              ))}
            </tr>
          ))}
        </thead>
        <tbody>
          {rowHeaders.map((label, row) => (
            <tr key={row}>
              <th scope="row">{label}</th>
              {Array.from({ length: columns }, (_, column) => (
                <td key={column} align="right">
                  {formatSignificant(rows[row]?.[column] ?? 0, 3)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
