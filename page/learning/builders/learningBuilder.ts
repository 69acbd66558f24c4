import type { ReactNode } from 'react';
import type { LearningKind } from '../../../common/document/learningTypes';

/** What the dialog gives a kind that has a form of its own. The form shows itself in a `LearningWindow`. */
export interface LearningBuilderProps {
  kind: LearningKind;
  /** The construct that is edited; null for a new network. */
  editId: string | null;
  /** What the gallery was asked for, such as "poisson" of the regressions. */
  preset?: string;
  /** Stands first in the form's head. */
  typeChoice?: ReactNode;
  onClose(): void;
}
