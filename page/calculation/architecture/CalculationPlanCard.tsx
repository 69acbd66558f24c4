/*
 * Draws the card that tells how the networks of the current model are calculated together.
 * CalculationPlanCard reads the model, the default engine and the active case from the store and
 * derives one architecture object from them. Its sentences go to PlanMeaning and its plan to
 * PlanLists, and the copy button turns the same object into Markdown, so screen and clipboard
 * agree. PlanLists shows combined blocks apart from the remaining links and puts both through
 * PlanList, which folds long lists. What is open is local state here; the model itself is only
 * read.
 */
import { Link, makeStyles } from '@fluentui/react-components';
import { CopyRegular } from '@fluentui/react-icons';
import { type ReactNode, useMemo, useState } from 'react';
import type { CrossNetworkPlan } from '../../../common/document/crossNetworkPlan';
import { FoldedPart } from '../../kit/blocks/FoldedPart';
import { IconButton } from '../../kit/controls/IconButton';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { LINK_MECHANISM_LABELS } from '../../rules/links/linkMechanism';
import { linkTypeLabel } from '../../rules/links/linkWords';
import { calcArchitectureMarkdown } from './architectureTexts';
import { calcArchitecture } from './calcArchitecture';
import { LINK_HANDLING_LABELS } from './linkKindTexts';

/** Longer lists open on demand. */
const PLAN_LIST_LIMIT = 8;
/**
 * Pixels. An opened list scrolls inside this height, so that a model with hundreds of links does
 * not stretch the card.
 */
const PLAN_LIST_MAX_HEIGHT = 240;

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '6px', fontSize: '12px', lineHeight: '17px' },
  head: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', minHeight: '24px' },
  title: { fontWeight: 600 },
  muted: { color: 'var(--colorNeutralForeground3)' },
  meaning: { display: 'flex', flexDirection: 'column', gap: '6px' },
  ownPart: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    paddingTop: '6px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
  },
  scroll: { maxHeight: `${PLAN_LIST_MAX_HEIGHT}px`, overflowY: 'auto' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px', padding: '1px 0' },
  chip: {
    padding: '0 5px',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground4)',
    fontSize: '11px',
    lineHeight: '16px',
  },
});

/** How the model's networks are calculated together; nothing for a model without links between them. */
export function CalculationPlanCard() {
  // All hooks stand above the early return for a model without links. React needs the same hooks
  // in the same order on each render, and the first link can be added while this component is
  // mounted.
  const styles = useStyles();
  // Each value has its own selector, so a change elsewhere in the store does not draw the card
  // again.
  const model = useModelStore((state) => state.model);
  const byDefault = useModelStore((state) => state.particle);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  // The case is looked up inside the memo, so the id is enough as a dependency. The model is
  // compared by reference: the plan is worked out again when the store holds a new model object.
  const architecture = useMemo(
    () => calcArchitecture(model, byDefault, caseById(model, activeCaseId)),
    [model, byDefault, activeCaseId],
  );
  // Covers both a missing list and an empty one. Links whose networks are gone still count here;
  // they lead to the muted line at the end of the card.
  if (!model.links?.length) return null;
  // This `particle` is not the store's default: it is also true when the default is dynamic
  // discretisation but some networks are combined on particles.
  const { particle, plan, mode, sentences } = architecture;
  // The groups also hold the networks calculated alone, with `joined` false, so they are left out
  // here.
  const blocks = plan.groups.filter(({ joined }) => joined);
  // Browsers offer no `navigator.clipboard` outside a secure context. The result is then undefined
  // instead of a promise, which is why the click handler chains its catch with `?.`.
  const copy = () => navigator.clipboard?.writeText(calcArchitectureMarkdown(architecture, model.id));
  return (
    <section className={styles.card} aria-label="Calculation plan">
      <div className={styles.head}>
        <span className={styles.title}>Calculation plan</span>
        {sentences.length > 0 && (
          <IconButton
            name="Copy as Markdown"
            tip="Copy the calculation plan as Markdown"
            icon={<CopyRegular />}
            onClick={() => copy()?.catch((error) => console.warn('[copy] the clipboard refused', error))}
          />
        )}
      </div>
      <span>{particle ? LINK_HANDLING_LABELS[mode] : DD_MODE_LINE}</span>
      <PlanMeaning sentences={sentences} />
      {blocks.length || plan.passes.length ? (
        <PlanLists plan={plan} />
      ) : (
        <span className={styles.muted}>
          Every cross-network link points at a network that no longer exists — see Problems.
        </span>
      )}
    </section>
  );
}

/**
 * Stands in for the mode's label when nothing runs on particles. Being a constant below the
 * component is no problem, as it is read on render, after the module has loaded.
 */
const DD_MODE_LINE =
  'Dynamic discretisation: nothing combined. Each network is calculated on its own and each link passes the source’s marginal or a statistic, with no shared draw.';

/**
 * Puts the general explanation, which is the same for any model, before the sentences on this one.
 * Without sentences the part "This model" is left out together with its border.
 */
function PlanMeaning({ sentences }: { sentences: readonly string[] }) {
  const styles = useStyles();
  return (
    <FoldedPart title="What this means">
      <div className={styles.meaning}>
        {MEANINGS}
        <span className={styles.muted}>
          The tool reports the mechanism; what a common source or a series represents, and which mechanism is
          right for it, is the modeller's judgement.
        </span>
        {sentences.length > 0 && (
          <div className={styles.ownPart}>
            <b>This model</b>
            {sentences.map((sentence) => (
              <span key={sentence}>{sentence}</span>
            ))}
          </div>
        )}
      </div>
    </FoldedPart>
  );
}

/**
 * Built once when the module loads, so it can hold neither model data nor the classes of
 * `useStyles`, which need a render. As the element stays the same object, React can skip it when
 * the card is drawn again.
 */
const MEANINGS = (
  <>
    <span>
      <b>Combined</b> link: the two networks become one calculation, one particle population spanning both.
      Every correlation between them is carried and an observation in either reaches the other. Networks
      connected by Combined links form a <b>combined block</b>.
    </span>
    <span>
      <b>One-way</b> link: the source is calculated first and passed forward; nothing flows back. Under{' '}
      <b>TRAVEX</b> its particles are passed, so networks fed from one source stay correlated with each other
      through the shared particle index, provided they ran at the same count. Under dynamic discretisation the
      marginal is passed and that correlation is lost.
    </span>
    <span>
      <b>Statistic</b> link: one number (a mean, a median, a percentile, a state probability) enters the
      target as a constant. No distribution and no correlation cross it.
    </span>
    <span>
      <b>Common source</b>: a network feeding several others (its consumers). Fed One-way, its consumers are
      correlated with each other through it; fed a Statistic, they are not. <b>Networks in series</b>: a
      quantity passed network to network through the same node, for example year to year; Combined or One-way
      links carry the whole distribution forward, a Statistic restarts each stage from a single value.
    </span>
  </>
);

/**
 * Sums the plan up in one line and lists its two halves below. It is drawn only when there is at
 * least one block or one pass.
 */
function PlanLists({ plan: { groups, passes } }: { plan: CrossNetworkPlan }) {
  const styles = useStyles();
  const networks = useModelStore((state) => state.model.networks);
  // An empty name falls back to the id too, hence `||` and not `??`. The same goes for a network
  // that is not in the model.
  const nameOf = (id: string) => networks.find((network) => network.id === id)?.name || id;
  const blocks = groups.filter(({ joined }) => joined);
  // One-way passes share a single word whatever their link type is; the others go by the type they
  // pass, such as Mean. The summary, the chips and the list all use this word, so their groups
  // agree.
  const wordOf = ({ link, oneWay }: CrossNetworkPlan['passes'][number]) =>
    oneWay ? LINK_MECHANISM_LABELS.feed : linkTypeLabel(link);
  // Counts the passes per word, in the order in which the words first occur.
  const words = new Map<string, number>();
  for (const pass of passes) words.set(wordOf(pass), (words.get(wordOf(pass)) ?? 0) + 1);
  // Largest count first. The sort is stable, so words with equal counts stay in the order of the
  // plan.
  const counts = [...words].sort(([, a], [, b]) => b - a);
  const passText = `${passes.length} cross-network ${passes.length === 1 ? 'pass' : 'passes'}`;
  // The kinds are named only when there are two or more, since a single one would repeat the
  // total. Three one-way passes and one Mean give "4 cross-network passes" and then, in brackets,
  // the 3 before the 1.
  const kinds = counts.length > 1 ? ` (${counts.map(([word, count]) => `${count} ${word}`).join(', ')})` : '';
  // Empty without blocks, so the line then starts with the passes. One block and two passes of one
  // kind read "1 join · 2 cross-network passes".
  const joinText = blocks.length ? `${blocks.length} ${blocks.length === 1 ? 'join' : 'joins'} · ` : '';
  return (
    <>
      <span className={styles.muted}>{`${joinText}${passText}${kinds}`}</span>
      {blocks.length > 0 && (
        <>
          <b>{`Combined blocks (${blocks.length})`}</b>
          <PlanList showAll={`Show all ${blocks.length} join groups…`}>
            {blocks.map(({ networkIds, networkNames, nodeCount }) => (
              <div key={networkIds[0]} className={styles.line}>
                {networkNames.map((name, i) => (
                  <span key={networkIds[i]} className={styles.line}>
                    {i > 0 && '+'}
                    <span className={styles.chip}>{name}</span>
                  </span>
                ))}
                <span className={styles.muted}>{`· ${nodeCount} nodes, one calculation`}</span>
              </div>
            ))}
          </PlanList>
        </>
      )}
      {passes.length > 0 && (
        <>
          <b>{`One-way and statistic links (${passes.length})`}</b>
          <div className={styles.line}>
            {counts.map(([word, count]) => (
              <span key={word} className={styles.chip}>{`${word} · ${count}`}</span>
            ))}
          </div>
          <PlanList showAll={`Show all ${passes.length} links…`}>
            {passes.map((pass, i) => (
              <div key={i}>
                {`${nameOf(pass.link.sourceNetwork)} → ${nameOf(pass.link.targetNetwork)} · ${wordOf(pass)}${pass.oneWay ? ', no back-flow' : ''}`}
              </div>
            ))}
          </PlanList>
        </>
      )}
    </>
  );
}

/**
 * Needs its children as one array, because it reads their `length`; each entry counts as one row.
 */
function PlanList({ showAll, children }: { showAll: string; children: ReactNode[] }) {
  const styles = useStyles();
  // Kept as long as the list is mounted, so an opened list stays open when the model changes under
  // it.
  const [open, setOpen] = useState(false);
  // Eight rows are shown plainly, without a link. From the ninth on the list starts closed, and
  // its rows are not put in the page until it is opened.
  if (children.length <= PLAN_LIST_LIMIT) return <div>{children}</div>;
  return (
    <>
      {open && <div className={styles.scroll}>{children}</div>}
      <Link as="button" style={{ alignSelf: 'flex-start', fontSize: 12 }} onClick={() => setOpen(!open)}>
        {open ? 'Collapse' : showAll}
      </Link>
    </>
  );
}
