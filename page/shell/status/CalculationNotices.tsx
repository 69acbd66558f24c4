import { useEffect } from 'react';
import { watchCalculations } from './calcNotices';
import { watchEngineStatus } from './engineNotices';

/** Tells of the engine and of calculations while the workbench stands. Draws nothing. */
export function CalculationNotices() {
  useEffect(watchEngineStatus, []);
  useEffect(watchCalculations, []);
  return null;
}
