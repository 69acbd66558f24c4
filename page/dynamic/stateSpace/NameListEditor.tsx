/*
 * Shows a labelled row of small text fields and keeps no text itself: each edit passes up a new
 * array with that one place replaced, leaving the list it was given unchanged.
 */
import { Input } from '@fluentui/react-components';

interface NameListEditorProps {
  label: string;
  names: string[];
  onChange(names: string[]): void;
}

/** A field for each name, side by side. */
export function NameListEditor({ label, names, onChange }: NameListEditorProps) {
  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 6 }}>
      <span style={{ width: 56, fontSize: 12 }}>{label}</span>
      {names.map((name, i) => (
        <Input
          key={i}
          size="small"
          style={{ width: 140, minWidth: 0 }}
          aria-label={`${label} ${i + 1}`}
          value={name}
          onChange={(_, { value }) => onChange(names.with(i, value))}
        />
      ))}
    </div>
  );
}
