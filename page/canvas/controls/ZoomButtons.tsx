import { ZoomFitRegular, ZoomInRegular, ZoomOutRegular } from '@fluentui/react-icons';
import { type FitViewOptions, useReactFlow } from '@xyflow/react';
import type { ReactElement } from 'react';
import { IconButton } from '../../kit/controls/IconButton';

interface CanvasControlButtonProps {
  tip: string;
  icon: ReactElement;
  onClick(): void;
}

/** A button of the control bar at the foot of a canvas. */
export function CanvasControlButton({ tip, icon, onClick }: CanvasControlButtonProps) {
  return <IconButton tip={tip} icon={icon} onClick={onClick} />;
}

const QUICK = { duration: 200 };

/** What the fit depends on may change until the button is pressed. */
export function ZoomButtons({ fitOptions }: { fitOptions(): FitViewOptions }) {
  const flow = useReactFlow();
  return (
    <>
      <CanvasControlButton tip="Zoom in" icon={<ZoomInRegular />} onClick={() => flow.zoomIn(QUICK)} />
      <CanvasControlButton tip="Zoom out" icon={<ZoomOutRegular />} onClick={() => flow.zoomOut(QUICK)} />
      <CanvasControlButton
        tip="Fit the whole diagram in view"
        icon={<ZoomFitRegular />}
        onClick={() => flow.fitView({ ...fitOptions(), ...QUICK })}
      />
    </>
  );
}
