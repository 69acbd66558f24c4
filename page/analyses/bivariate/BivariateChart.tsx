/*
 * Picks the plot by the kind of the report, which also narrows the report to the type that plot
 * takes. The colour reaches the scatter and the box plot, the trend switch just the scatter; the
 * heat map and the contours take neither.
 */
import type { BivariateReport } from '../../../common/routes/pairReportTypes';
import { MutedText } from '../../kit/text/MutedText';
import { BIVARIATE_ACCENT } from '../../widgets/charts/chartColors';
import { BivariateBoxPlot } from './BivariateBoxPlot';
import { BivariateContours } from './BivariateContours';
import { BivariateJointHeatMap } from './BivariateJointHeatMap';
import { BivariateScatter } from './BivariateScatter';

interface BivariateChartProps {
  report: BivariateReport;
  /** Draws the trend line of a scatter, with its coefficients. */
  showRegression?: boolean;
  color?: string;
}

/** Two nodes in the form that their types allow. */
export function BivariateChart({
  report,
  showRegression = true,
  color = BIVARIATE_ACCENT,
}: BivariateChartProps) {
  switch (report.kind) {
    case 'scatter':
      return <BivariateScatter {...{ report, showRegression, color }} />;
    case 'box':
      return <BivariateBoxPlot report={report} color={color} />;
    case 'heatmap':
      return <BivariateJointHeatMap report={report} />;
    case 'contour':
      return <BivariateContours report={report} />;
    // An offer holds no picture yet, so its message stands in place of one, with a general text
    // when that is empty.
    case 'offer':
      return <MutedText>{report.message || 'No exact joint for this pair.'}</MutedText>;
    default:
      return <MutedText>No bivariate data to show.</MutedText>;
  }
}
