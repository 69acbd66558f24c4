/*
 * Catches what is thrown while the children render and draws an alert in their place, with the
 * message, the stack and two ways out. The error in the state decides between the two: React sets
 * it through getDerivedStateFromError, and Dismiss clears it. Without a label the alert also takes
 * over answering the window's close button.
 */
import { Button } from '@fluentui/react-components';
import { Component, type CSSProperties, type ErrorInfo, type ReactNode } from 'react';
import { unsavedWorkKept } from '../../files/autosave/autosave';
import { useCloseUnasked } from '../../files/closeGuard';

const panel: CSSProperties = {
  boxSizing: 'border-box',
  height: '100%',
  padding: 16,
  overflow: 'auto',
  background: 'var(--colorStatusDangerBackground1)',
  color: 'var(--colorNeutralForeground1)',
  fontSize: 13,
  lineHeight: '18px',
};
const trace: CSSProperties = {
  margin: '8px 0 12px',
  whiteSpace: 'pre-wrap',
  fontFamily: 'var(--fontFamilyMonospace)',
  fontSize: 11,
  lineHeight: '15px',
  color: 'var(--colorNeutralForeground3)',
};

interface SectionErrorBoundaryProps {
  /** The pane's name. */
  label?: string;
  children: ReactNode;
}

/** Keeps a view that fails to draw from taking the rest of the page with it. */
export class SectionErrorBoundary extends Component<SectionErrorBoundaryProps, { error: Error | null }> {
  override state = { error: null as Error | null };

  static getDerivedStateFromError(error: unknown) {
    // Anything can be thrown in JavaScript, even null. Wrapped, it becomes an Error with the text
    // “null”, so the check in render still sees a failure and finds a message to show.
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    console.error(`[ui] render error${this.place}`, error, componentStack);
  }

  get place() {
    return this.props.label ? ` in ${this.props.label}` : '';
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    // Dismiss draws the same children again, so an error whose cause remains brings the alert
    // straight back. Reload waits until unsavedWorkKept has resolved.
    return (
      <div role="alert" style={panel}>
        {!this.props.label && <WindowCloser />}
        <strong>Something went wrong{this.place}</strong>
        <div>{error.message}</div>
        <pre style={trace}>{error.stack}</pre>
        <div style={{ display: 'flex', gap: 8 }}>
          <Button size="small" onClick={() => this.setState({ error: null })}>
            Dismiss
          </Button>
          <Button size="small" onClick={() => unsavedWorkKept().then(() => window.location.reload())}>
            Reload
          </Button>
        </div>
      </div>
    );
  }
}

/** Without the workbench nobody else answers the window's close button. */
function WindowCloser() {
  // A class component can't call hooks, so this one exists to run the hook while the alert is
  // mounted.
  useCloseUnasked();
  return null;
}
