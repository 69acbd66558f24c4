/*
 * Shows a button that opens a popover with a searchable list of mathematical functions, grouped by
 * category. The outer component owns whether the popover is open, and the inner list owns the
 * search text. A click on a row passes the function up through pick, which closes the popover and
 * then hands the function to the caller.
 */
import {
  Input,
  Popover,
  PopoverSurface,
  PopoverTrigger,
  useArrowNavigationGroup,
} from '@fluentui/react-components';
import { MathFormulaRegular, SearchRegular } from '@fluentui/react-icons';
import { Fragment, useState } from 'react';
import { MATH_CATEGORY_ORDER, type MathFunction } from '../../../common/functions/mathFunctions';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { searchMathFunctions } from '../functions/functionSearch';
import { FunctionListHeading, FunctionListRow } from './FunctionListRow';
import { useFunctionListStyles } from './useFunctionListStyles';

interface InsertFunctionMenuProps {
  onPick(row: MathFunction): void;
  /**
   * Leaves only the icon on the button; the name is then left undefined as well, and the tip still
   * says what the button does.
   */
  iconOnly?: boolean;
}

/** Offers the mathematical functions of the catalogue. */
export function InsertFunctionMenu({ onPick, iconOnly = false }: InsertFunctionMenuProps) {
  const styles = useFunctionListStyles();
  // The popover is controlled, so its own requests to open or close have to be written back
  // through onOpenChange.
  const [open, setOpen] = useState(false);
  // A click on a row is not a dismissal that the popover would notice, so it is closed here
  // explicitly.
  const pick = (row: MathFunction) => {
    setOpen(false);
    onPick(row);
  };
  return (
    <Popover
      open={open}
      onOpenChange={(_, data) => setOpen(data.open)}
      positioning="below-start"
      surfaceMotion={fadeMotion}
    >
      <PopoverTrigger disableButtonEnhancement>
        <IconButton
          icon={<MathFormulaRegular />}
          tip="Insert function"
          name={iconOnly ? undefined : 'Insert function'}
        >
          {iconOnly ? undefined : 'Function'}
        </IconButton>
      </PopoverTrigger>
      <PopoverSurface className={styles.surface} style={{ width: 340 }} aria-label="Insert function">
        <FunctionList onPick={pick} />
      </PopoverSurface>
    </Popover>
  );
}

/** Made anew with each opening, so that the search begins empty. */
function FunctionList({ onPick }: Pick<InsertFunctionMenuProps, 'onPick'>) {
  const styles = useFunctionListStyles();
  const arrows = useArrowNavigationGroup({ axis: 'vertical' });
  const [query, setQuery] = useState('');
  // Computed again on each render from the query, so there is no separate result state to keep in
  // step.
  const found = searchMathFunctions(query);
  return (
    <>
      <Input
        size="small"
        className={styles.search}
        contentBefore={<SearchRegular />}
        placeholder="Search functions…"
        aria-label="Search functions"
        value={query}
        onChange={(_, data) => setQuery(data.value)}
      />
      <div className={styles.list} style={{ maxHeight: 320 }} {...arrows}>
        {MATH_CATEGORY_ORDER.map((category) => {
          // Filtering keeps the order of the search result within a category, while the categories
          // keep their fixed order. A function shows up only if its category is in
          // MATH_CATEGORY_ORDER.
          const rows = found.filter((row) => row.category === category);
          // Without this, a search would leave the headings of categories that have no match.
          if (!rows.length) return null;
          return (
            <Fragment key={category}>
              <FunctionListHeading>
                {category === 'Trigonometry' ? 'Trigonometry · radians' : category}
              </FunctionListHeading>
              {rows.map((row) => (
                <FunctionListRow
                  key={row.sig}
                  text={row.sig}
                  help={row.summary}
                  onClick={() => onPick(row)}
                />
              ))}
            </Fragment>
          );
        })}
        {!found.length && <div className={styles.nothing}>No matching functions.</div>}
      </div>
    </>
  );
}
