/*
 * Renders a finished diff as titled lists, added before removed before changed, and leaves out a
 * list without entries. It compares nothing itself: the flags empty and identical choose the one
 * sentence that stands in for the lists when there is nothing to tell.
 */
import { makeStyles } from '@fluentui/react-components';
import { MutedText } from '../../kit/text/MutedText';
import type { ModelDiff } from './diffModels';

/**
 * Names and ids can be long words without a space; overflowWrap lets them break inside the list
 * instead of running out of it.
 */
const useStyles = makeStyles({
  view: { display: 'flex', flexDirection: 'column', gap: '6px', fontSize: '12px', lineHeight: '16px' },
  title: { fontWeight: 600 },
  list: { margin: '2px 0 0', paddingLeft: '18px', listStyle: 'disc', overflowWrap: 'anywhere' },
});

/**
 * The const assertion keeps the list names literal, so diff[list] below is checked as a member of
 * ModelDiff.
 */
const SECTIONS = [
  { list: 'added', title: 'Added', color: 'var(--colorStatusSuccessForeground1)' },
  { list: 'removed', title: 'Removed', color: 'var(--colorStatusDangerForeground1)' },
  { list: 'changed', title: 'Changed', color: 'var(--colorBrandForeground1)' },
] as const;

/** What changed since a version, as lists of sentences. */
export function ModelDiffView({ diff }: { diff: ModelDiff }) {
  const styles = useStyles();
  return (
    <div className={styles.view}>
      <MutedText>Changes from this version → current model:</MutedText>
      {diff.empty &&
        (diff.identical ? 'Identical — no differences.' : 'No differences in networks, nodes and cases.')}
      {SECTIONS.map(
        ({ list, title, color }) =>
          diff[list].length > 0 && (
            <section key={list}>
              <span className={styles.title} style={{ color }}>
                {title} ({diff[list].length})
              </span>
              <ul className={styles.list}>
                {diff[list].map(({ text }, i) => (
                  <li key={i}>{text}</li>
                ))}
              </ul>
            </section>
          ),
      )}
    </div>
  );
}
