/*
 * Draws the details pane beside the gallery's list: the entry's texts and picture above, what can
 * follow and the Create button below. It keeps no state; everything is derived from the entry it
 * is given, and creating is left to the caller through `onCreate`. Parts that the entry has
 * nothing for are left out together with their headings.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { Fragment } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { hasAnalysisPage } from '../../model/views/analysisOpeners';
import { galleryNote } from './galleryNotes';
import { type KindFollowUps, kindFollowUps } from './networkKindSearch';
import type { NetworkKindEntry } from './networkKinds';
import { previewOf } from './previews/galleryPreviews';
import { PreviewFigure } from './previews/PreviewFigure';

/**
 * `minHeight: 0` on the pane and its texts lets them shrink below their content, without which the
 * texts would push the button out instead of scrolling. In `foot`, the first child moves to the
 * left only if another follows, so a lone button stays on the right.
 */
const useStyles = makeStyles({
  pane: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    minHeight: 0,
    paddingLeft: '16px',
    borderLeft: '1px solid var(--colorNeutralStroke2)',
  },
  /** What doesn't fit scrolls; the button stays in view. */
  texts: {
    display: 'flex',
    flex: 1,
    flexDirection: 'column',
    gap: '10px',
    minHeight: 0,
    paddingRight: '4px',
    overflow: 'auto',
  },
  parts: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(180px, 1fr))',
    gap: '10px 24px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  foot: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: '16px',
    fontSize: '12px',
    lineHeight: '16px',
    '& > :first-child:not(:last-child)': { marginRight: 'auto' },
  },
  title: { display: 'flex', flexWrap: 'wrap', alignItems: 'baseline', columnGap: '8px' },
  label: { fontSize: '18px', lineHeight: '24px', fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  muted: { color: 'var(--colorNeutralForeground3)' },
  heading: { fontSize: '12px', lineHeight: '16px', fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  followUp: { textDecoration: 'underline dotted', textUnderlineOffset: '3px' },
});

interface GalleryEntryDetailsProps {
  entry: NetworkKindEntry;
  onCreate(): void;
}

/** What the highlighted entry is for. */
export function GalleryEntryDetails({ entry, onCreate }: GalleryEntryDetailsProps) {
  const styles = useStyles();
  const { label, textbook, description, uses } = entry;
  const note = galleryNote(entry);
  // A kind may have no note, and then only its uses can remain. The headings also serve as React
  // keys, so they must differ.
  const parts = [
    ['Use it when', note?.when],
    ['What you get', note?.gives],
    ['Used for', uses],
  ].filter(([, text]) => text);
  const preview = previewOf(entry);
  return (
    <div className={styles.pane}>
      <div className={styles.texts} aria-live="polite">
        <div className={styles.title}>
          <span className={styles.label}>{label}</span>
          {textbook && <span className={styles.muted}>{textbook}</span>}
        </div>
        <div>{description}</div>
        {preview && <PreviewFigure preview={preview} />}
        <div className={styles.parts}>
          {parts.map(([heading, text]) => (
            <div key={heading}>
              <div className={styles.heading}>{heading}</div>
              {text}
            </div>
          ))}
        </div>
      </div>
      <div className={styles.foot}>
        <GalleryFollowUps entry={entry} />
        <Button appearance="primary" onClick={onCreate}>
          Create
        </Button>
      </div>
    </div>
  );
}

/**
 * `id` picks the flag in the result of kindFollowUps, while `kind` is what hasAnalysisPage is
 * asked about. The two can differ, as with `comparison` and `modelComparison`.
 */
interface FollowUp {
  id: keyof KindFollowUps;
  /** The kind of analysis. */
  kind: string;
  /**
   * Stands in the middle of a sentence after “Then:”, hence the small first letter.
   */
  label: string;
  tip: string;
}

/**
 * The order here is the order in which they are shown.
 */
const FOLLOW_UPS: FollowUp[] = [
  {
    id: 'hypothesis',
    kind: 'hypothesis',
    label: 'hypothesis tests',
    tip: 'Once calculated, ask what it learned: which group is larger, above or below a value, classical tests.',
  },
  {
    id: 'comparison',
    kind: 'modelComparison',
    label: 'model comparison',
    tip: 'Compare it with other poolings or distributions on the same data, and see which the data favour.',
  },
  {
    id: 'dataFit',
    kind: 'dataFit',
    label: 'data and fit plots',
    tip: 'See the data and whether the calculated network could have produced them: Q-Q plots, a posterior predictive check, values that stand out.',
  },
];

/** What can be asked of the entry's network once it is calculated. */
function GalleryFollowUps({ entry }: { entry: NetworkKindEntry }) {
  const styles = useStyles();
  const follows = kindFollowUps(entry);
  // Both are needed: the entry must allow the follow-up, and there must be a page for that kind of
  // analysis. With the first and last left, the line reads “Then: hypothesis tests, data and fit
  // plots”.
  const shown = FOLLOW_UPS.filter(({ id, kind }) => follows[id] && hasAnalysisPage(kind));
  // Null rather than an empty element, because the foot's style would otherwise treat it as a
  // first child beside the button.
  if (!shown.length) return null;
  return (
    <div className={styles.muted}>
      Then:{' '}
      {shown.map(({ id, label, tip }, i) => (
        <Fragment key={id}>
          {i > 0 && ', '}
          <AppTooltip content={tip} relationship="description">
            <span className={styles.followUp}>{label}</span>
          </AppTooltip>
        </Fragment>
      ))}
    </div>
  );
}
