import { makeStyles, Spinner } from '@fluentui/react-components';

const useStyles = makeStyles({ line: { display: 'flex', alignItems: 'center', gap: '8px' } });

/** What is being done, in a notice or a dialog. */
export function BusyLine({ text }: { text: string }) {
  return (
    <span className={useStyles().line}>
      <Spinner size="extra-tiny" aria-hidden /> {text}
    </span>
  );
}
