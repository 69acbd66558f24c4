import type { ReactNode, RefCallback } from 'react';
import type { ElicitationSession } from './useElicitationSession';

export interface QuestionPageProps {
  session: ElicitationSession;
  /** The node's table is the one written from these answers. */
  written: boolean;
  canWrite: boolean;
  /** Makes the fit the node's table. */
  onWrite(): void;
  /** Shows answers beside the baseline's. */
  compare: boolean;
  /** The key of a question that something beside this page asks for. */
  wanted: string | undefined;
  onWantedShown(): void;
  /** A review begins or ends; it has a button of its own that writes the table. */
  onReview(isOpen: boolean): void;
}

/** What both reviews get from the question page. */
export interface ReviewProps extends QuestionPageProps {
  status: ReactNode;
  /** Where the keyboard begins. */
  start: RefCallback<HTMLElement>;
  onBack(): void;
  onQuestion(key: string): void;
  onColumn(column: number): void;
}
