import { AddCircleRegular, CircleHintRegular } from '@fluentui/react-icons';

/** The ribbon and the canvas add nodes by the same pictures. */
export const AddNodeIcon = AddCircleRegular;
export const AddSimulationNodeIcon = CircleHintRegular;
