/*
 * Edits a probability law that is kept as text, such as "Gamma(2, 1.5)". The text is the only
 * lasting state: it is read into a family and parameters for display, and a change is turned back
 * into text and handed to onChange. Until the function list has loaded, or if it offers no family,
 * a plain text field takes the place of the dropdown. What is being typed into a parameter is held
 * locally until it can stand as an argument.
 */
import { Button, Dropdown, Input, makeStyles, Option } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronUpRegular } from '@fluentui/react-icons';
import { useId, useMemo, useState } from 'react';
import { isOneArgument } from '../../../common/expressions/expressionCall';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { continuousLawTokens } from '../../kit/text/lawText';
import { MathText } from '../../kit/text/MathText';
import { WarningText } from '../../kit/text/MutedText';
import { functionHelp } from '../functions/functionHelp';
import {
  drawnLawOf,
  type EditedLaw,
  engineFunction,
  lawText,
  reachesBelowZero,
  readLaw,
  withFamily,
} from './editedLaw';
import { LawShapePreview } from './LawShapePreview';

const useStyles = makeStyles({
  editor: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '4px', minWidth: 0 },
  label: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground2)' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: '6px' },
  family: { minWidth: '130px' },
  column: { display: 'flex', flexDirection: 'column' },
  caption: {
    minHeight: '14px',
    paddingBottom: '2px',
    fontSize: '10px',
    lineHeight: '14px',
    whiteSpace: 'nowrap',
    color: 'var(--colorNeutralForeground3)',
  },
  number: { minWidth: '74px', maxWidth: '180px' },
  text: { width: '200px', fontFamily: 'var(--fontFamilyMonospace)' },
  warning: { fontSize: '12px', lineHeight: '16px' },
  toggle: { marginLeft: '-8px' },
  shape: { width: '260px', maxWidth: '100%' },
});

/** The value of the entry that stands for no law. */
const BLANK = '';

interface LawEditorProps {
  label: string;
  /** The law's text, as "Gamma(2, 1.5)". */
  value: string;
  /**
   * Gets the whole law as text. From the plain text field it is called with each keystroke, so the
   * text may be unfinished.
   */
  onChange(text: string): void;
  /** Absent while it loads. */
  meta?: FunctionsMeta | null;
  /** The quantity cannot be negative. */
  positive?: boolean;
  /** Offers no law at all under this name. */
  blankLabel?: string;
}

/** One probability law: its family and its parameters. */
export function LawEditor({ label, value, onChange, meta, positive = false, blankLabel }: LawEditorProps) {
  const styles = useStyles();
  const id = useId();
  // The list depends on positive as well as on the functions. It is empty while meta is absent,
  // which leads to the plain text field below.
  const offered = useMemo(() => (meta ? continuousLawTokens(meta, positive) : []), [meta, positive]);
  return (
    <div className={styles.editor}>
      <label htmlFor={id} className={styles.label}>
        {label}
      </label>
      {meta && offered.length ? (
        <LawFields {...{ id, value, onChange, meta, positive, blankLabel, offered }} />
      ) : (
        <div className={styles.column}>
          <span className={styles.caption} />
          <Input
            id={id}
            size="small"
            className={styles.text}
            value={value}
            onChange={(_, data) => onChange(data.value)}
          />
        </div>
      )}
    </div>
  );
}

/**
 * Unlike in LawEditorProps, meta is required here: LawEditor renders these fields only once the
 * functions are there and at least one family is offered.
 */
interface LawFieldsProps extends Pick<LawEditorProps, 'value' | 'onChange' | 'positive' | 'blankLabel'> {
  id: string;
  meta: FunctionsMeta;
  offered: readonly string[];
}

/**
 * Shows the dropdown, the parameters of an offered family, a warning for a quantity that can't be
 * negative, and a preview on demand.
 */
function LawFields({ id, value, onChange, meta, positive, blankLabel, offered }: LawFieldsProps) {
  const styles = useStyles();
  const [expanded, setExpanded] = useState(false);
  const isEmpty = !value.trim();
  // An empty value counts as a choice of its own only where the caller named it with blankLabel.
  const isBlank = isEmpty && blankLabel !== undefined;
  // Three cases: with an empty value and no blankLabel, the first offered family is shown with the
  // parameters that withFamily gives it; otherwise the text is read, and may yield no law. The law
  // shown for an empty value isn't reported by itself; onChange is called once the user chooses or
  // types something.
  const law = isEmpty && !isBlank ? withFamily(undefined, offered[0], meta) : readLaw(value, meta);
  // Another text stays as it is until a family is chosen.
  const isOffered = !!law && offered.includes(law.token);
  // Decides whether the shape button appears at all. The preview is mounted only while expanded,
  // so no curve is requested for a closed one.
  const drawn = drawnLawOf(law);
  return (
    <>
      <div className={styles.row}>
        <Dropdown
          id={id}
          size="small"
          className={styles.family}
          value={isBlank ? blankLabel : isOffered ? law.token : value}
          selectedOptions={isBlank ? [BLANK] : isOffered ? [law.token] : []}
          onOptionSelect={(_, { optionValue: token }) =>
            onChange(token ? lawText(withFamily(law, token, meta)) : '')
          }
        >
          {blankLabel !== undefined && <Option value={BLANK}>{blankLabel}</Option>}
          {offered.map((token) => (
            <Option key={token} value={token}>
              {token}
            </Option>
          ))}
        </Dropdown>
        {isOffered && (
          <ParameterFields
            key={law.token}
            law={law}
            names={engineFunction(meta, law.token)!.parameters}
            onChange={(params) => onChange(lawText({ ...law, params }))}
          />
        )}
      </div>
      {positive && reachesBelowZero(law) && (
        <div className={styles.warning}>
          <WarningText>
            This prior allows values below 0; a spread cannot be negative. Set its lower bound to 0 or choose
            another family.
          </WarningText>
        </div>
      )}
      {drawn && (
        <Button
          size="small"
          appearance="subtle"
          className={styles.toggle}
          aria-expanded={expanded}
          icon={expanded ? <ChevronUpRegular /> : <ChevronDownRegular />}
          onClick={() => setExpanded(!expanded)}
        >
          {expanded ? 'Hide shape' : 'Show shape'}
        </Button>
      )}
      {drawn && expanded && (
        <div className={styles.shape}>
          <LawShapePreview law={drawn} />
        </div>
      )}
    </>
  );
}

/**
 * The names and law.params go together by position, so params needs a text for each name.
 */
interface ParameterFieldsProps {
  law: EditedLaw;
  names: readonly string[];
  onChange(params: string[]): void;
}

/**
 * One labelled input for each parameter. The caller sets the family as the key, so choosing
 * another family mounts new fields and drops half-typed text that belonged to the old one.
 */
function ParameterFields({ law: { token, params }, names, onChange }: ParameterFieldsProps) {
  const styles = useStyles();
  const id = useId();
  /** As typed, since an empty field or half an expression is not yet a parameter. */
  const [typed, setTyped] = useState<{ at: number; text: string }>();
  // The help is found by position too, and a parameter without help just gets a plain caption.
  return names.map((name, at) => {
    const help = functionHelp(token).parameters?.[at];
    // The field being typed in shows the raw text; the others show the law's own parameters.
    const text = typed?.at === at ? typed.text : params[at];
    return (
      <span key={name} className={styles.column}>
        <AppTooltip content={help && <MathText text={help} />} relationship="description">
          <label
            htmlFor={`${id}${at}`}
            className={styles.caption}
            style={help ? { cursor: 'help' } : undefined}
          >
            {name}
          </label>
        </AppTooltip>
        <Input
          id={`${id}${at}`}
          size="small"
          inputMode="decimal"
          className={styles.number}
          // A variance may have nine digits.
          style={{ width: `calc(${text.length}ch + 20px)` }}
          aria-invalid={!isOneArgument(text)}
          value={text}
          onChange={(_, { value }) => {
            // The raw text is kept before it is checked, so that the field follows the keyboard
            // even when the law doesn't change.
            setTyped({ at, text: value });
            // Text that isn't one argument stays in the field, marked as invalid, while the law
            // keeps its last accepted parameter; on blur the field shows that one again. An
            // accepted text that is blank is stored as 0. The array is copied by with, so the law
            // passed in isn't altered.
            if (isOneArgument(value)) onChange(params.with(at, value.trim() || '0'));
          }}
          onBlur={() => setTyped(undefined)}
        />
      </span>
    );
  });
}
