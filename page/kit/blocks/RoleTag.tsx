/*
 * Draws a role's text as a small coloured tag, which is a button where a click handler is given
 * and a plain span otherwise. Both get the same class string and the same tooltip.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { AppTooltip } from '../controls/Tooltips';

const useStyles = makeStyles({
  tag: {
    flexShrink: 0,
    padding: '0 4px',
    border: 'none',
    borderRadius: '3px',
    fontFamily: 'inherit',
    fontSize: '9.5px',
    lineHeight: '14px',
    fontWeight: 700,
    letterSpacing: '0.02em',
    whiteSpace: 'nowrap',
    color: 'var(--colorBrandForeground1)',
    background: 'var(--colorBrandBackground2)',
  },
  inbound: { color: 'var(--zmInText)', background: 'var(--zmInTint)' },
  button: {
    cursor: 'pointer',
    ':hover': { textDecoration: 'underline' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

interface RoleTagProps {
  /** "in" marks what comes from another network. */
  role: string;
  /**
   * Its presence alone decides the element, so passing an empty function would still make a button
   * that takes the focus.
   */
  onClick?(): void;
  title?: string;
}

export function RoleTag({ role, onClick, title }: RoleTagProps) {
  const styles = useStyles();
  // The later class wins where two set the same property, so the inbound colours must follow the
  // tag's own. Only exactly "in" gets them.
  const className = mergeClasses(styles.tag, role === 'in' && styles.inbound, onClick && styles.button);
  return (
    <AppTooltip content={title} relationship="description">
      {onClick ? (
        <button
          type="button"
          data-pictured=""
          className={`nodrag ${className}`}
          onClick={(event) => {
            // The card around it would select its own node, where the user no longer is.
            event.stopPropagation();
            onClick();
          }}
        >
          {role}
        </button>
      ) : (
        <span className={className}>{role}</span>
      )}
    </AppTooltip>
  );
}
