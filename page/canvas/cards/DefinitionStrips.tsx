/*
 * Writes the small text at the foot of a node's card: its definition, the source of an input, or
 * the forecast step it stands for. The three exported strips put their words into the same
 * `Strip`, which cuts what does not fit by line clamping. For definitions, `ShortDefinition`
 * chooses the wording by kind and shortens long tables before the clamp applies.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { Fragment, type ReactNode } from 'react';
import { choiceModelSummary } from '../../calculation/results/choiceModelSummary';
import type { InputNodeSource } from '../../inspector/table/inputNodeSource';
import type { NodeDefinitionSummary } from '../../inspector/table/nodeDefinition';
import { expressionSymbol } from '../../rules/expressions/expressionSymbol';
import { ExpressionText } from '../../widgets/ExpressionText';
import { asymmetricWords, type ForecastSource, probabilityOf } from './definitionWords';

const useStyles = makeStyles({
  strip: {
    marginTop: '5px',
    paddingTop: '4px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '10px',
    lineHeight: '13px',
    maxHeight: '30px',
    overflow: 'hidden',
    display: '-webkit-box',
    WebkitLineClamp: '2',
    WebkitBoxOrient: 'vertical',
    overflowWrap: 'anywhere',
    color: 'var(--colorNeutralForeground2)',
  },
  oneLine: { WebkitLineClamp: '1' },
  note: { fontStyle: 'italic' },
});

/**
 * `oneLine` comes last in the merge, so its clamp of one line replaces that of two.
 */
function Strip({ children, oneLine }: { children: ReactNode; oneLine?: boolean }) {
  const styles = useStyles();
  return <div className={mergeClasses(styles.strip, oneLine && styles.oneLine)}>{children}</div>;
}

interface ExpressionStripProps {
  def: NodeDefinitionSummary;
  name: string;
  nodeId: string;
}

/** A node's definition in two lines at the foot of its card. */
export function ExpressionStrip({ def, name, nodeId }: ExpressionStripProps) {
  // Returns before `Strip` is drawn; otherwise the card would show the dividing line with nothing
  // under it.
  if (def.kind === 'empty') return null;
  return (
    <Strip>
      <ShortDefinition def={def} name={name} nodeId={nodeId} />
    </Strip>
  );
}

/**
 * Further cells of a partitioned definition are only counted, in "+n more".
 */
const CELLS_SHOWN = 2;

function ShortDefinition({ def, name, nodeId }: ExpressionStripProps) {
  const styles = useStyles();
  switch (def.kind) {
    case 'expression': {
      // Only a definition of a single line is tried as a choice model. Without a summary the
      // expression itself is shown.
      const choice = def.lines.length === 1 && choiceModelSummary(def.lines[0], def.states);
      if (choice)
        return (
          <>
            <b>{nodeId}</b> = {choice.summary}
          </>
        );
      // The symbol is taken from the first line and stands for all the lines joined after it.
      return (
        <>
          <b>{nodeId}</b> {expressionSymbol(def.lines[0])} <Joined texts={def.lines} />
        </>
      );
    }
    case 'partitioned': {
      // `def.more` counts cells that the summary already left out. With 5 cells and `more` at 3,
      // two are shown and the text says "+6 more". With a single cell the difference is -1, and
      // `Math.max` keeps it from lowering the count.
      const more = def.more + Math.max(0, def.cells.length - CELLS_SHOWN);
      return (
        <>
          {def.on.length > 0 && <span className={styles.note}>on {def.on.join(', ')}: </span>}
          {def.cells.slice(0, CELLS_SHOWN).map(({ combo, expr }, i) => (
            <Fragment key={i}>
              {i > 0 && ' · '}
              {combo}→<ExpressionText expr={expr} round />
            </Fragment>
          ))}
          {more > 0 && ` +${more} more`}
        </>
      );
    }
    case 'boolean':
      return `= ${def.text}`;
    case 'asymmetric':
      return <span className={styles.note}>Asymmetric · {asymmetricWords(def)}</span>;
    // Both manual kinds name the parents as conditions; the default below gives the name alone.
    case 'manual-grid':
    case 'manual-summary':
      return probabilityOf(name, def.parentNames);
    default:
      return probabilityOf(name);
  }
}

/**
 * The texts may repeat, so their position serves as the key.
 */
function Joined({ texts }: { texts: string[] }) {
  return texts.map((text, i) => (
    <Fragment key={i}>
      {i > 0 && ' · '}
      <ExpressionText expr={text} round />
    </Fragment>
  ));
}

/** Where an input node's value comes from. */
export function InputStrip({ source, nodeId }: { source: InputNodeSource; nodeId: string }) {
  // Only a one-way link is pointed out; any other kind goes unmentioned.
  const { relation, identity, sourceNetworkName, linkKind } = source;
  return (
    <Strip>
      <b>{nodeId}</b> {relation} {identity} · {sourceNetworkName}
      {linkKind === 'One-way' && ' (one-way)'}
    </Strip>
  );
}

/**
 * Held to one line, unlike the other strips.
 */
export function ForecastStrip({ source, nodeId }: { source: ForecastSource; nodeId: string }) {
  return (
    <Strip oneLine>
      <b>{nodeId}</b> = {source.of} at forecast step {source.step}
    </Strip>
  );
}
