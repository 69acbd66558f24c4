/*
 * Tells the reader why an input node shows no table, and what it takes its value from instead. Two
 * look-ups with the same four arguments feed it: one gives the words for the banner, the other the
 * definition in the source network. Either may come back empty, and the notice then falls back to
 * a general text or leaves out the box. Nothing here writes to the model.
 */
import { makeStyles } from '@fluentui/react-components';
import type { Model, Node } from '../../../common/document/documentTypes';
import { Banner } from '../../kit/blocks/Banner';
import { incomingLinkText, receivesText } from '../../rules/links/linkWords';
import { ExpressionText } from '../../widgets/ExpressionText';
import { inputNodeSource, sourceDefinitionLines } from './inputNodeSource';

const useStyles = makeStyles({
  notice: { display: 'flex', flexDirection: 'column', gap: '8px' },
  source: {
    padding: '6px 8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontFamily: 'var(--fontFamilyMonospace)',
    lineHeight: '18px',
    overflowWrap: 'anywhere',
    userSelect: 'text',
  },
  words: { fontFamily: 'var(--fontFamilyBase)' },
  line: { whiteSpace: 'pre-wrap' },
});

interface InputNodeNoticeProps {
  model: Model;
  particle: boolean;
  /**
   * The network that `node` belongs to; the look-ups find the node by this and its id together, so
   * the two must match.
   */
  networkId: string;
  node: Node;
}

/** Stands for the table of a node that takes its value from another network. */
export function InputNodeNotice({ model, particle, networkId, node }: InputNodeNoticeProps) {
  const styles = useStyles();
  // Empty when no link supplies the node. The banner then says that the node's own expression and
  // table act as a fallback, instead of saying that they are not used.
  const supply = incomingLinkText(model, particle, networkId, node.id);
  // Without a source the whole box below is left out. With one, it shows the relation first, then
  // a line for each part of the definition, and names a further network only where `definedBy` is
  // set.
  const source = inputNodeSource(model, particle, networkId, node.id);
  return (
    <div className={styles.notice}>
      <Banner intent="info">
        <b>Input node — its own table is hidden.</b>{' '}
        {supply
          ? `This node ${receivesText(supply)}, so its own expression and probability table are not used.`
          : 'This node is flagged as an input, so it takes its value from a linked network; its own expression and ' +
            'probability table act only as a fallback until a link supplies it.'}{' '}
        They’re kept as they are and reappear if you make this a normal (non-input) node again.
      </Banner>
      {source && (
        <div className={styles.source}>
          <div>
            <b>{node.id}</b> {source.relation} {source.identity}
            <span className={styles.words}> in {source.sourceNetworkName}</span>
          </div>
          {sourceDefinitionLines(source).map((line, i) => (
            <div key={i} className={styles.line}>
              <ExpressionText expr={line} round />
            </div>
          ))}
          {source.definedBy && (
            <div className={styles.words}>(defined in {source.definedBy.networkName})</div>
          )}
        </div>
      )}
    </div>
  );
}
