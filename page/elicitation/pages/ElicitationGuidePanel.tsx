/*
 * Draws the guide that opens beside the questions: sections about the method, worded for this
 * node, then a rule and the text for the facilitator. Both texts are built anew from the network,
 * node and record at each drawing, so they follow changes to the document. The panel has no state
 * of its own; whoever shows it also takes it away, through onClose.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeParents } from '../../../common/document/parentCombinations';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { MarkdownView } from '../../kit/text/MarkdownView';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import type { ElicitationQuestion } from '../record/questionCases';
import { requiredAnswers } from '../record/questionCounts';
import { facilitatorGuideMarkdown } from './facilitatorGuide';
import { guideTexts } from './guideTexts';

const useStyles = makeStyles({
  panel: {
    padding: '10px 16px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground2)',
  },
  text: { maxWidth: '760px' },
  head: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: '8px' },
  title: { margin: 0, fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  sectionTitle: { margin: '10px 0 4px', fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  separator: { border: 'none', borderTop: '1px solid var(--colorNeutralStroke2)', margin: '16px 0 10px' },
});

interface ElicitationGuidePanelProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  kind: ElicitationKind;
  /**
   * The questions the session asks; they go to guideTexts as they are.
   */
  plan: ElicitationQuestion[];
  onClose(): void;
}

/** The method in plain words, and how to run the session. */
export function ElicitationGuidePanel({
  network,
  node,
  record,
  kind,
  plan,
  onClose,
}: ElicitationGuidePanelProps) {
  const styles = useStyles();
  // The texts get the names of the parents, not their nodes, and the number of columns as
  // requiredAnswers has it for this record. Each section is drawn with its title as the React key,
  // so two sections must not share a title.
  const sections = guideTexts({
    name: node.name,
    parents: nodeParents(network, node).map(({ name }) => name),
    kind,
    questions: plan,
    columns: requiredAnswers(network, node, record).columns,
  });
  return (
    <section aria-label="What does this mean?" className={styles.panel}>
      <div className={styles.head}>
        <h2 className={styles.title}>What does this mean?</h2>
        <Button size="small" onClick={onClose}>
          Close the guide
        </Button>
      </div>
      <div className={styles.text}>
        {sections.map(({ title, text }) => (
          <GuideSection key={title} title={title}>
            <MarkdownView variant="note" text={text} />
          </GuideSection>
        ))}
        <hr className={styles.separator} />
        <MarkdownView variant="note" text={facilitatorGuideMarkdown(network, node, record)} />
      </div>
    </section>
  );
}

/**
 * Wraps one part of the guide under its own heading, a level below the panel's title. The style
 * hook runs inside the markup, which is fine as long as it is reached at every drawing: it must
 * not be put behind a condition.
 */
function GuideSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3 className={useStyles().sectionTitle}>{title}</h3>
      {children}
    </section>
  );
}
