/*
 * Lets the user pick the link style, which is read from and written to the model store, so the
 * component takes no props.
 */
import { CanvasMenu, ChoiceItem } from '../../kit/controls/CanvasMenu';
import { useModelStore } from '../../model/store/modelStore';
import { EDGE_STYLES, edgeStyleIcon } from './edgeStyles';

/** How links are drawn, on the canvas and on the model map alike. */
export function EdgeStyleMenu() {
  // Subscribes to the style, so the button's icon and the chosen item follow a change made
  // elsewhere.
  const style = useModelStore((state) => state.edgeStyle);
  const Icon = edgeStyleIcon(style);
  return (
    <CanvasMenu name="Edge style" tip="Edge style — straight, orthogonal or organic" icon={<Icon />}>
      {EDGE_STYLES.map(({ value, label }) => (
        <ChoiceItem
          key={value}
          chosen={value === style}
          onClick={() => useModelStore.getState().setEdgeStyle(value)}
        >
          {label}
        </ChoiceItem>
      ))}
    </CanvasMenu>
  );
}
