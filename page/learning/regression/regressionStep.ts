import type { DataTable } from '../../../common/document/documentTypes';
import type { RegressionColumns } from './regressionColumns';
import type { RegressionForm } from './regressionForm';

/** What every step of the form shows and changes. */
export interface RegressionStepProps {
  form: RegressionForm;
  /** What follows from the form and the data. */
  columns: RegressionColumns;
  /** The rows to learn from. */
  table: DataTable;
  /** The network exists already. */
  editing: boolean;
  change(change: Partial<RegressionForm> | ((form: RegressionForm) => RegressionForm)): void;
}
