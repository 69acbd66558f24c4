/*
 * Shows a picture of a library entry once its URL has been fetched, and a grey box of the same
 * height before that or after a failure, so the layout does not jump. A picture that gets a URL
 * but fails to load also goes back to the box.
 */
import { makeStyles } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import { libraryImageUrl } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';

const useStyles = makeStyles({
  picture: { display: 'block', width: '100%', borderRadius: '4px' },
  missing: { background: 'var(--colorNeutralBackground4)' },
});

interface LibraryPictureProps {
  entry: LibraryIndexEntry;
  file: string;
  height: number;
  fit: 'cover' | 'contain';
}

/** A picture of an item; a grey box until it is there. */
export function LibraryPicture({ entry, file, height, fit }: LibraryPictureProps) {
  const styles = useStyles();
  const [source, setSource] = useState<string | null>(null);
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup clears it, so a late answer for an earlier
    // file cannot replace the picture of the present one.
    let isShown = true;
    libraryImageUrl(entry, file).then(
      (url) => isShown && setSource(url),
      () => isShown && setSource(null),
    );
    return () => {
      isShown = false;
    };
  }, [entry, file]);
  if (!source) return <span className={`${styles.picture} ${styles.missing}`} style={{ height }} />;
  return (
    <img
      src={source}
      alt=""
      className={styles.picture}
      style={{ height, objectFit: fit }}
      onError={() => setSource(null)}
    />
  );
}
