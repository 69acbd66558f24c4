import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  link: {
    color: 'var(--colorBrandForegroundLink)',
    textDecoration: 'underline',
    overflowWrap: 'anywhere',
    cursor: 'pointer',
    borderRadius: '2px',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

export function isHttpUrl(text: string): boolean {
  return /^https?:\/\//i.test(text);
}

/** Opens an address in the system's browser: a link never takes the page away. */
export function openLinkOutside(url: string): void {
  if (window.desktop?.openExternal) window.desktop.openExternal(url);
  else window.open(url, '_blank', 'noopener,noreferrer');
}

export function ExternalLink({ href, children }: { href: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <a
      href={href}
      // A card on a canvas is not dragged by its links.
      className={`nodrag ${styles.link}`}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        openLinkOutside(href);
      }}
    >
      {children}
    </a>
  );
}
