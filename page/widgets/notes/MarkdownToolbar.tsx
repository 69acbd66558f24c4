/*
 * Renders a row of formatting buttons for a text area whose content the parent holds. A click
 * reads the current selection from the area, hands it with the whole text to an edit function, and
 * passes the result on through `applyTextEdit`. Pictures take another way: only a reference and a
 * position go to `onPicture`, and the parent does the inserting. Pressing the mouse on the bar has
 * its default prevented, since otherwise the area would lose focus before the click reads its
 * selection.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import {
  FlowchartRegular,
  ImageAddRegular,
  LinkRegular,
  TextBoldRegular,
  TextBulletListRegular,
  TextItalicRegular,
  TextNumberListLtrRegular,
  WeatherSnowflakeRegular,
} from '@fluentui/react-icons';
import type { ReactElement, RefObject, SyntheticEvent } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import {
  applyTextEdit,
  MARKED_EDITS,
  type TextEdit,
  textSelection,
  toggleLinePrefix,
} from './markdownEditing';
import { IMAGE_CAP_WORDS, imageMarkdown, storeChosenPicture } from './modelPictures';
import { freezeStructures, structureMarkdown } from './structurePictures';

const useStyles = makeStyles({
  bar: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '2px' },
  letter: { fontSize: '13px', lineHeight: '16px', fontWeight: 600 },
  wide: { minWidth: 0, fontWeight: 400 },
});

/**
 * Takes the whole text and the selection's offsets, and gives back the whole new text with the
 * selection to set afterwards.
 */
type Edit = (text: string, start: number, end: number) => TextEdit;

/**
 * The tip also serves as the React key, so no two entries may share one.
 */
const EDITS: { tip: string; icon: ReactElement; edit: Edit }[] = [
  { tip: 'Bold (Ctrl+B)', icon: <TextBoldRegular />, edit: MARKED_EDITS.b },
  { tip: 'Italic (Ctrl+I)', icon: <TextItalicRegular />, edit: MARKED_EDITS.i },
  {
    tip: 'Bullets',
    icon: <TextBulletListRegular />,
    // `range` is the text, the start and the end, so the kind of prefix comes fourth.
    edit: (...range) => toggleLinePrefix(...range, 'bullet'),
  },
  {
    tip: 'Numbered list',
    icon: <TextNumberListLtrRegular />,
    edit: (...range) => toggleLinePrefix(...range, 'numbered'),
  },
  { tip: 'Link (Ctrl+K)', icon: <LinkRegular />, edit: MARKED_EDITS.k },
];

interface MarkdownToolbarProps {
  /**
   * May hold null before the area is mounted; `area.current` is therefore read at the moment of a
   * click and not while rendering.
   */
  area: RefObject<HTMLTextAreaElement | null>;
  text: string;
  setText(text: string): void;
  /** Takes the reference to a picture and the place in the text where it was asked for. */
  onPicture(reference: string, position: number): void;
  /** Offers pictures of the model's structure too. */
  structures?: boolean;
}

/**
 * Keeps pointer presses and double clicks on the bar from reaching handlers of the elements around
 * it, such as a canvas that would start a drag.
 */
const stop = (event: SyntheticEvent) => event.stopPropagation();

/** Writes Markdown into a text area, which keeps the focus. */
export function MarkdownToolbar({
  area,
  text,
  setText,
  onPicture,
  structures = false,
}: MarkdownToolbarProps) {
  const styles = useStyles();
  // Works on the `text` of the latest render, so the parent must pass back what `setText` received
  // before the next edit; otherwise that edit would start from old text.
  const apply = (edit: Edit) =>
    applyTextEdit(area.current, setText, edit(text, ...textSelection(area.current, text)));
  // Where a stretch is selected, this is its start.
  const caret = () => textSelection(area.current, text)[0];
  const insertPicture = async () => {
    // Taken before the wait, because choosing a file can take long and the selection may be
    // elsewhere by then.
    const position = caret();
    const id = await storeChosenPicture();
    // Without an id no picture was stored, and the text stays as it is.
    if (id) onPicture(imageMarkdown(id), position);
  };
  // Swaps the text for the one `freezeStructures` returns and puts the structures it hands over
  // into the model. Both come from the same call, so they have to be applied together.
  const freeze = () => {
    const { model, putModelStructures } = useModelStore.getState();
    const frozen = freezeStructures(text, model);
    // The order matters: with nothing to add it ends before asking whether a calculation stands in
    // the way. A refusal leaves both model and text untouched.
    if (!Object.keys(frozen.add).length || refusedWhileCalculating()) return;
    // The structures go into the model first, so the new text does not refer to something that is
    // not there yet.
    putModelStructures(frozen.add);
    // The text argument is ignored because `frozen.text` was already made from the same text. The
    // selection keeps its offsets.
    apply((_, start, end) => ({ text: frozen.text, start, end }));
  };
  return (
    // The canvas behind it must not be dragged from here.
    <div
      role="toolbar"
      aria-label="Formatting"
      className={`${styles.bar} nodrag nopan`}
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={stop}
      onDoubleClick={stop}
    >
      <IconButton
        tip="Heading"
        icon={<span className={styles.letter}>H</span>}
        onClick={() => apply((...range) => toggleLinePrefix(...range, 'heading'))}
      />
      {EDITS.map(({ tip, icon, edit }) => (
        <IconButton key={tip} tip={tip} icon={icon} onClick={() => apply(edit)} />
      ))}
      <AppTooltip
        content={`Insert picture: from a file (or paste or drop one into the text). ${IMAGE_CAP_WORDS}`}
        relationship="description"
      >
        <Button
          size="small"
          appearance="subtle"
          className={structures ? styles.wide : undefined}
          aria-label="Insert picture"
          icon={<ImageAddRegular />}
          onClick={insertPicture}
        >
          {structures && 'Insert picture'}
        </Button>
      </AppTooltip>
      {structures && (
        <>
          <AppTooltip
            content="Insert model structure: the network overview, drawn from the model as it is now and kept up to date"
            relationship="description"
          >
            <Button
              size="small"
              appearance="subtle"
              className={styles.wide}
              icon={<FlowchartRegular />}
              onClick={() => onPicture(structureMarkdown(), caret())}
            >
              Insert model structure
            </Button>
          </AppTooltip>
          <IconButton
            tip="Freeze the model structure: keep it as it is now, so later changes to the model do not change it"
            name="Freeze the model structure"
            icon={<WeatherSnowflakeRegular />}
            onClick={freeze}
          />
        </>
      )}
    </div>
  );
}
