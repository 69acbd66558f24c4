/*
 * Lays out the facilitator's view: a list of sections beside folding panels for the set-up, the
 * questions, drawing, the fit and the record. The session supplies the data, and the panels write
 * back through its commit and draft; only which panels are open is kept here. The verdicts are
 * worked out once for each render and feed the counts in the list and in the headings. A jump,
 * from the list or from a finding, opens its panel first and scrolls afterwards.
 */
import { makeStyles } from '@fluentui/react-components';
import { useId, useState } from 'react';
import { counted } from '../../../common/text/countTexts';
import { expertOf } from '../../model/elicitation/elicitationPlan';
import { AnswerGrid } from '../answers/AnswerGrid';
import { isContinuousFactor } from '../charts/answersAcrossFactor';
import { DrawAcrossFactor } from '../charts/DrawAcrossFactor';
import { answerVerdicts, isNumericKind } from '../fit/answerVerdicts';
import { FIT_STATUS_TEXTS } from '../fit/partitionedFit';
import { isRootDiscrete } from '../record/answeredColumns';
import { ElicitationSetupPanel } from '../setup/ElicitationSetupPanel';
import { FitFindings } from './FitFindings';
import { ABOVE_THE_SECTIONS, FoldingSection, SectionNav, type SectionNavItem } from './FoldingSection';
import { RecordSection } from './RecordSection';
import type { ElicitationSession } from './useElicitationSession';

const useStyles = makeStyles({
  columns: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: '16px' },
  nav: {
    flex: '1 1 180px',
    maxWidth: '260px',
    minWidth: 0,
    [ABOVE_THE_SECTIONS]: { flexBasis: '100%', maxWidth: 'none' },
  },
  sections: { flex: '100 1 480px', minWidth: 0, display: 'flex', flexDirection: 'column', gap: '10px' },
});

/**
 * The names key the open state and end the element ids, so the list, the panels and the jumps all
 * have to use the same ones.
 */
type SectionName = 'setup' | 'questions' | 'fit' | 'draw' | 'record';

/** Every detail of the set-up, the answers and the fit, for who runs the session. */
export function FacilitatorSections({ session }: { session: ElicitationSession }) {
  const { network, node, kind, record, plan, fitting, selected, select, commit, draft } = session;
  const { fit, next } = fitting;
  const styles = useStyles();
  // Goes into the anchors with the node's id, so that two of these views in one document don't
  // share element ids.
  const page = useId();
  const expert = expertOf(network, node);
  // Worked out on mount only. The set-up starts open when the node has no stored answers, whether
  // the list is empty or missing, and the first answer given later doesn't fold it.
  const [open, setOpen] = useState<Record<SectionName, boolean>>(() => ({
    setup: !node.configuration.table?.elicitation?.answers.length,
    questions: true,
    fit: true,
    draw: true,
    record: false,
  }));
  const verdicts = answerVerdicts(record, kind, plan, fit);
  const answered = verdicts.filter(({ answer }) => answer).length;
  // One flag decides both the list entry and the panel, so the list can't lead to a drawing panel
  // that isn't there.
  const isDrawable = (kind === 'binary' || isNumericKind(kind)) && record.parents.some(isContinuousFactor);

  const anchor = (name: SectionName) => `${page}${node.id}-${name}`;
  // Opens a closed section and leaves an open one open, unlike the toggle below.
  const jump = (name: SectionName) => {
    setOpen({ ...open, [name]: true });
    // The section has its height only once it is drawn.
    setTimeout(() =>
      document.getElementById(anchor(name))?.scrollIntoView({ behavior: 'smooth', block: 'start' }),
    );
  };
  const section = (name: SectionName) => ({
    anchor: anchor(name),
    open: open[name],
    onToggle: () => setOpen({ ...open, [name]: !open[name] }),
  });
  const factors = record.parents.length;
  // The verdict is compared as a plain string, so renaming one in answerVerdicts would give a
  // count of 0 here without a type error.
  const count = (verdict: string) => verdicts.filter((each) => each.verdict === verdict).length;
  const [notHeld, adjusted] = [count('not held'), count('adjusted')];
  // The first case that applies wins: with 2 not held and 3 adjusted, the list says "2 not held"
  // and leaves the others out. A node whose one answer is the whole table gets no words, since
  // there is no fit to wait for.
  const fitMeta = () => {
    if (isRootDiscrete(network, node)) return undefined;
    if (!fit || !answered) return 'waiting';
    if (notHeld) return `${notHeld} not held`;
    return adjusted ? `${adjusted} adjusted` : 'all held';
  };
  // The expert named in the record's provenance comes before the one looked up for the node. Only
  // answers that are not held raise the alert; adjusted ones don't.
  const items: SectionNavItem<SectionName>[] = [
    { name: 'setup', title: 'Set-up', meta: counted(factors, 'factor') },
    { name: 'questions', title: 'Questions', meta: `${answered} of ${plan.length}` },
    { name: 'fit', title: 'Fit', meta: fitMeta(), alert: notHeld > 0 },
    ...(isDrawable ? [{ name: 'draw' as const, title: 'Draw' }] : []),
    { name: 'record', title: 'Record', meta: record.provenance?.expert ?? expert },
  ];
  return (
    <div className={styles.columns}>
      <div className={styles.nav}>
        <SectionNav items={items} onJump={jump} />
      </div>
      <div className={styles.sections}>
        <FoldingSection {...section('setup')} title="Set-up">
          <ElicitationSetupPanel {...{ network, node, record, kind }} onCommit={commit} />
        </FoldingSection>
        <FoldingSection
          {...section('questions')}
          title="Questions"
          extra={`${answered} of ${plan.length} answered`}
        >
          <AnswerGrid
            {...{ network, node, record, kind, plan, fit, next, selected }}
            onSelect={select}
            onCommit={commit}
          />
        </FoldingSection>
        {isDrawable && (
          <FoldingSection {...section('draw')} title="Draw across a continuous factor">
            <DrawAcrossFactor
              network={network}
              node={node}
              record={record}
              kind={kind}
              fit={fit}
              drawParent={session.drawFactor}
              context={session.drawContext}
              onDrawParent={session.setDrawFactor}
              onContext={session.setDrawContext}
              onDraft={draft}
              onCommit={commit}
            />
          </FoldingSection>
        )}
        <FoldingSection
          {...section('fit')}
          title="What the fit says"
          extra={fit && FIT_STATUS_TEXTS[fit.status]}
        >
          <FitFindings
            session={session}
            onQuestion={(key) => {
              // Selecting alone would leave a folded question section folded, so the jump follows
              // to open it and bring it into view.
              select(key);
              jump('questions');
            }}
          />
        </FoldingSection>
        <FoldingSection {...section('record')} title="Record">
          <RecordSection record={record} expert={expert} onCommit={commit} />
        </FoldingSection>
      </div>
    </div>
  );
}
