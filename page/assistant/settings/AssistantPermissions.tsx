/*
 * Shows one row for each class of permission, with a choice between allowing and asking first. The
 * choices are read once on mounting into a map; after that each pick is written to the permission
 * store and to the map, which redraws the row.
 */
import { Dropdown, Field, makeStyles, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { PermissionClass } from '../../model/views/assistantPanelStore';
import {
  PERMISSION_CLASSES,
  type PermissionChoice,
  permissionFor,
  setPermission,
} from '../turn/toolPermissions';

const useStyles = makeStyles({
  grid: {
    display: 'grid',
    gridTemplateColumns: '1fr auto',
    alignItems: 'center',
    gap: '10px 16px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  label: { fontWeight: 600 },
  description: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  choice: { width: '112px', minWidth: 0 },
});

const CLASSES = Object.keys(PERMISSION_CLASSES) as PermissionClass[];

/** What the assistant may do without asking. */
export function AssistantPermissions() {
  const styles = useStyles();
  // A copy for display: a permission changed elsewhere while this is mounted does not show here.
  const [choices, setChoices] = useState(() => new Map(CLASSES.map((cls) => [cls, permissionFor(cls)])));
  return (
    <Field label="What it may do without asking">
      {() => (
        <div className={styles.grid}>
          {CLASSES.map((cls) => (
            <PermissionClassRow
              key={cls}
              cls={cls}
              choice={choices.get(cls)!}
              onChoose={(choice) => {
                // Both steps are needed: the first makes the choice count, the second makes it
                // visible. The map is copied because React compares state by identity and would
                // ignore an edit of the same map.
                setPermission(cls, choice);
                setChoices(new Map(choices).set(cls, choice));
              }}
            />
          ))}
        </div>
      )}
    </Field>
  );
}

/**
 * The keys double as option values in the dropdown, which is why the picked value can be cast back
 * to PermissionChoice. The Record type demands a text for each choice.
 */
const CHOICES: Record<PermissionChoice, string> = { allow: 'Allowed', ask: 'Ask first' };

interface PermissionClassRowProps {
  cls: PermissionClass;
  choice: PermissionChoice;
  onChoose(choice: PermissionChoice): void;
}

/**
 * Returns two cells without a wrapper, so they fall straight into the two columns of the parent's
 * grid. A class with `alwaysAsks` gets a fixed text in place of the dropdown, whatever choice is
 * stored for it.
 */
function PermissionClassRow({ cls, choice, onChoose }: PermissionClassRowProps) {
  const styles = useStyles();
  const { label, description, alwaysAsks } = PERMISSION_CLASSES[cls];
  return (
    <>
      <div>
        <div className={styles.label}>{label}</div>
        <div className={styles.description}>{description}</div>
      </div>
      {alwaysAsks ? (
        <span>Asks every time</span>
      ) : (
        <Dropdown
          size="small"
          aria-label={label}
          className={styles.choice}
          value={CHOICES[choice]}
          selectedOptions={[choice]}
          onOptionSelect={(_, { optionValue }) => onChoose(optionValue as PermissionChoice)}
        >
          {Object.entries(CHOICES).map(([value, text]) => (
            <Option key={value} value={value}>
              {text}
            </Option>
          ))}
        </Dropdown>
      )}
    </>
  );
}
