import { ReactFlowProvider } from '@xyflow/react';
import type { CSSProperties } from 'react';
import { ModelMapEditor } from './ModelMapEditor';

const FILLING: CSSProperties = { position: 'relative', height: '100%' };

/** All networks of the model, and how they are linked. */
export function ModelMap() {
  return (
    <ReactFlowProvider>
      <div style={FILLING}>
        <ModelMapEditor />
      </div>
    </ReactFlowProvider>
  );
}
