import { useCallback } from 'react';
import { ink } from '../../kit/charts/displayColours';
import { useModelStore } from '../../model/store/modelStore';

/** Turns a data colour into the one that is drawn in the present theme. */
export function useInk(): (color: string) => string {
  const theme = useModelStore((state) => state.theme);
  return useCallback((color: string) => ink(color, theme), [theme]);
}
