import { Menu, MenuItem, MenuList, MenuPopover, MenuTrigger, makeStyles } from '@fluentui/react-components';
import { ArrowDownloadRegular } from '@fluentui/react-icons';
import { type ReactNode, type RefObject, useRef } from 'react';
import { IconButton } from '../controls/IconButton';
import { chartFileBase, exportChart, type PictureFormat } from './chartExport';

const useStyles = makeStyles({
  frame: { display: 'flex', flexDirection: 'column', gap: '4px', minWidth: 0 },
  // What stands before them may open over several lines.
  tools: { display: 'flex', alignItems: 'flex-start', gap: '12px' },
  before: { flex: 1, minWidth: 0 },
  buttons: { display: 'flex', alignItems: 'center', gap: '6px' },
});

interface ChartImageMenuProps {
  /** Names the file. */
  baseName: string;
  children: ReactNode;
  maxWidth?: number;
  /** Further controls before the menu. */
  actions?: ReactNode;
  /** At the other end of their line. */
  before?: ReactNode;
}

/** A chart with the menu that saves it as a picture. */
export function ChartImageMenu({ baseName, children, maxWidth, actions, before }: ChartImageMenuProps) {
  const styles = useStyles();
  const chart = useRef<HTMLDivElement>(null);
  return (
    <div className={styles.frame} style={{ maxWidth }}>
      <div className={styles.tools}>
        <div className={styles.before}>{before}</div>
        <div className={styles.buttons}>
          {actions}
          <DownloadImage baseName={baseName} chart={chart} />
        </div>
      </div>
      <div ref={chart}>{children}</div>
    </div>
  );
}

interface DownloadImageProps {
  /** Names the file. */
  baseName: string;
  /** Around the chart. */
  chart: RefObject<HTMLElement | null>;
}

/** The menu by itself, for a chart whose controls stand elsewhere. */
export function DownloadImage({ baseName, chart }: DownloadImageProps) {
  const save = (format: PictureFormat) => {
    const svg = chart.current?.querySelector('svg');
    if (svg)
      exportChart(svg, chartFileBase(baseName), format).catch((error) =>
        console.warn('[chart] the picture was not saved', error),
      );
  };
  return (
    <Menu positioning="below-end">
      <MenuTrigger disableButtonEnhancement>
        <IconButton tip="Download image" icon={<ArrowDownloadRegular />} />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem onClick={() => save('svg')}>SVG (vector)</MenuItem>
          <MenuItem onClick={() => save('png')}>PNG (image)</MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
