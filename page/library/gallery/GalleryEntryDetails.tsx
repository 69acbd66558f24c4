import { Button, makeStyles } from '@fluentui/react-components';
import { Fragment } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { GalleryPreview } from './GalleryPreview';
import { galleryNote } from './galleryNotes';
import { type KindFollowUps, kindFollowUps } from './networkKindSearch';
import type { NetworkKindEntry } from './networkKinds';

const useStyles = makeStyles({
  pane: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'flex-start',
    gap: '10px',
    maxHeight: '460px',
    paddingLeft: '16px',
    borderLeft: '1px solid var(--colorNeutralStroke2)',
    overflow: 'auto',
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
  const parts = [
    ['Use it when', note?.when],
    ['What you get', note?.gives],
    ['Used for', uses],
  ].filter(([, text]) => text);
  return (
    <div className={styles.pane} aria-live="polite">
      <div className={styles.title}>
        <span className={styles.label}>{label}</span>
        {textbook && <span className={styles.muted}>{textbook}</span>}
      </div>
      <div>{description}</div>
      <GalleryPreview entry={entry} />
      {parts.map(([heading, text]) => (
        <div key={heading}>
          <div className={styles.heading}>{heading}</div>
          {text}
        </div>
      ))}
      <GalleryFollowUps entry={entry} />
      <Button appearance="primary" onClick={onCreate}>
        Create
      </Button>
    </div>
  );
}

const FOLLOW_UPS: { id: keyof KindFollowUps; label: string; tip: string }[] = [
  {
    id: 'hypothesis',
    label: 'hypothesis tests',
    tip: 'Once calculated, ask what it learned: which group is larger, above or below a value, classical tests.',
  },
  {
    id: 'comparison',
    label: 'model comparison',
    tip: 'Compare it with other poolings or distributions on the same data, and see which the data favour.',
  },
  {
    id: 'dataFit',
    label: 'data and fit plots',
    tip: 'See the data and whether the calculated network could have produced them: Q-Q plots, a posterior predictive check, values that stand out.',
  },
];

/** What can be asked of the entry's network once it is calculated. */
export function GalleryFollowUps({ entry }: { entry: NetworkKindEntry }) {
  const styles = useStyles();
  const follows = kindFollowUps(entry);
  const shown = FOLLOW_UPS.filter(({ id }) => follows[id]);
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
