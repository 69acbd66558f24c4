/*
 * Wraps Fluent's message bar in a compact layout for messages within a page, with the text on the
 * left and optional actions on the right. The caller supplies both and picks the intent, which
 * sets the look.
 */
import { MessageBar, MessageBarBody, type MessageBarIntent, makeStyles } from '@fluentui/react-components';
import { ErrorCircleFilled } from '@fluentui/react-icons';
import type { CSSProperties, ReactNode } from 'react';

/**
 * Two rules reach parts inside the message bar by Fluent's own class names and stop working if
 * those names change. The text asks for 320px, so in a narrow banner the actions wrap below it.
 */
const useStyles = makeStyles({
  bar: {
    alignItems: 'center',
    minHeight: '30px',
    padding: '0 0 0 10px',
    borderRadius: '4px',
    '& .fui-MessageBar__icon': { fontSize: '16px' },
    '& .fui-MessageBar__bottomReflowSpacer': { display: 'none' },
  },
  body: {
    fontSize: '12px',
    lineHeight: '16px',
    paddingTop: '6px',
    paddingBottom: '6px',
    paddingRight: '10px',
  },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', columnGap: '16px', rowGap: '6px' },
  text: { flex: '1 1 320px', minWidth: 0, overflowWrap: 'anywhere' },
  actions: { display: 'flex', flexWrap: 'wrap', gap: '6px', marginLeft: 'auto' },
});

interface BannerProps {
  /**
   * Only an error gets an icon chosen here; for the others Fluent picks the one that fits the
   * intent.
   */
  intent: MessageBarIntent;
  actions?: ReactNode;
  children: ReactNode;
  /**
   * Set inline on the bar, so it wins over the class styles.
   */
  style?: CSSProperties;
}

/** A message that stands in a page: one bold sentence, then what to do. */
export function Banner({ intent, actions, children, style }: BannerProps) {
  const styles = useStyles();
  return (
    <MessageBar
      intent={intent}
      layout="multiline"
      icon={intent === 'error' ? <ErrorCircleFilled /> : undefined}
      className={styles.bar}
      style={style}
    >
      <MessageBarBody className={styles.body}>
        <div className={styles.row}>
          <div data-banner-text="" className={styles.text}>
            {children}
          </div>
          {actions && (
            <div data-banner-actions="" className={styles.actions}>
              {actions}
            </div>
          )}
        </div>
      </MessageBarBody>
    </MessageBar>
  );
}
