/*
 * Draws a text note or a picture and lets the user edit, recolour, resize or delete it. Text is
 * shown as rendered markdown until a double-click, or the opening of a new note, swaps in an
 * editor; leaving that editor ends the writing. A note may stand for the description of a node or
 * network, and then reading and saving both go to that description. Changes pass to the model
 * store, where the note's scope decides between the model map and one network. Width during a drag
 * and the editing state stay local until they are finished.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ColorRegular, DeleteRegular, LinkRegular } from '@fluentui/react-icons';
import { useReactFlow } from '@xyflow/react';
import {
  type CSSProperties,
  memo,
  type PointerEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useRef,
  useState,
} from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { isEnteredAgain } from '../../kit/controls/leaveField';
import { MarkdownView } from '../../kit/text/MarkdownView';
import { networkById } from '../../model/document/modelLookUps';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { MarkdownToolbar } from '../../widgets/notes/MarkdownToolbar';
import { applyTextEdit, insertBlockAtCursor, markdownShortcutKey } from '../../widgets/notes/markdownEditing';
import { noteOpened, opensForWriting } from '../../widgets/notes/noteToWrite';
import { pictureDropHandlers } from '../../widgets/notes/pictureDrop';
import { useWrittenText } from '../../widgets/notes/useWrittenText';
import { NOTE_WIDTH } from '../layout/boxPlacement';
import type { NoteData } from '../network/useCanvasProjection';
import { normaliseNoteMarkdown, splitNoteTitle } from './noteMarkdown';

/** The colours of a title bar, in the order in which the button goes through them. */
const NOTE_COLORS = ['#fde68a', '#fca5a5', '#a7f3d0', '#bfdbfe', '#ddd6fe', '#fed7aa'];

/**
 * The usual width holds until one is stored; the least is where a drag stops narrowing the note.
 */
const TEXT_WIDTH = { usual: NOTE_WIDTH.text, least: 120 };
const PICTURE_WIDTH = { usual: NOTE_WIDTH.picture, least: 48 };

const useStyles = makeStyles({
  note: { position: 'relative', boxSizing: 'border-box', textAlign: 'left' },
  text: {
    minHeight: '56px',
    borderRadius: '8px',
    border: '1px solid var(--colorNeutralStroke1)',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    boxShadow: 'var(--shadow4)',
  },
  selected: { border: '1px solid var(--colorBrandStroke1)', boxShadow: '0 0 0 2px var(--zmRing)' },
  bar: {
    display: 'flex',
    alignItems: 'center',
    gap: '5px',
    padding: '4px 8px',
    borderRadius: '7px 7px 0 0',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontSize: '12.5px',
    lineHeight: '17px',
    fontWeight: 600,
  },
  capitals: { fontSize: '11.5px', letterSpacing: '0.05em' },
  cut: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  body: {
    padding: '6px 10px 8px',
    // A formula may be wider than its note, and must not cover the cards beside it.
    overflowX: 'auto',
    overflowY: 'hidden',
    fontSize: '12px',
    lineHeight: '17px',
  },
  placeholder: { color: 'var(--colorNeutralForeground3)', fontStyle: 'italic' },
  field: {
    display: 'block',
    boxSizing: 'border-box',
    width: '100%',
    minHeight: '40px',
    padding: '4px 6px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    resize: 'none',
    fieldSizing: 'content',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '11.5px',
    lineHeight: '16px',
    background: 'var(--colorNeutralBackground1)',
    color: 'inherit',
    outline: 'none',
  },
  preview: { marginTop: '6px', paddingTop: '4px', borderTop: '1px dashed var(--colorNeutralStroke1)' },
  previewHead: {
    fontSize: '10px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    color: 'var(--colorNeutralForeground3)',
  },
  tools: {
    position: 'absolute',
    right: 0,
    bottom: '100%',
    display: 'flex',
    padding: '1px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
  },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  grip: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    width: '14px',
    height: '14px',
    cursor: 'ew-resize',
    background:
      'linear-gradient(135deg, transparent 50%, var(--colorNeutralStrokeAccessible) 50% 60%, transparent 60% 75%, var(--colorNeutralStrokeAccessible) 75% 85%, transparent 85%)',
  },
  picture: {
    display: 'block',
    width: '100%',
    borderRadius: '6px',
    pointerEvents: 'none',
    boxShadow: 'var(--shadow4)',
    outline: '1px solid var(--colorNeutralStroke2)',
  },
  pictureSelected: { outline: '1px solid var(--colorBrandStroke1)', boxShadow: '0 0 0 3px var(--zmRing)' },
});

/** In characters. */
const MOST_SHOWN = 20_000;

/**
 * Keeps an event from the canvas and still lets the browser do its normal work with it.
 */
const stop = (event: SyntheticEvent) => event.stopPropagation();

interface StickyNoteProps {
  id: string;
  data: NoteData;
  selected?: boolean;
}

/** A note or a picture that lies on the canvas or the model map. */
export const StickyNote = memo(
  function StickyNote({ data, selected = false }: StickyNoteProps) {
    // The comparison at the end of memo looks only at data and selected, so an annotation has to
    // reach this note in a new data object; one changed in place would not show. Changes of the
    // usage mode still come through the subscription below.
    const styles = useStyles();
    const { annotation } = data;
    const editable = useModelStore((state) => state.usageMode === 'build');
    const [hovered, setHovered] = useState(false);
    const { image } = annotation;
    const { width, grip } = useResize(data);
    // Made anew at each render, so the buttons act on the scope and id of the current data.
    const change = noteActions(data);
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the canvas makes the note a control
      <div
        className={mergeClasses(styles.note, !image && styles.text, !image && selected && styles.selected)}
        data-emphasised={selected || undefined}
        style={{ width }}
        onMouseEnter={() => setHovered(true)}
        onMouseLeave={() => setHovered(false)}
      >
        {image ? (
          <img
            alt=""
            src={image}
            draggable={false}
            className={mergeClasses(styles.picture, selected && styles.pictureSelected)}
          />
        ) : (
          <NoteText data={data} editable={editable} />
        )}
        {editable && hovered && (
          <div className={mergeClasses('nodrag nopan', styles.tools)}>
            {!image && (
              <IconButton
                tip="Change the title bar colour"
                icon={<ColorRegular />}
                onClick={() => change.update({ color: nextNoteColor(annotation.color) })}
              />
            )}
            <IconButton
              tip={image ? 'Delete image' : 'Delete note'}
              className={styles.danger}
              icon={<DeleteRegular />}
              onClick={change.remove}
            />
          </div>
        )}
        {editable && (hovered || selected) && (
          <span
            title="Drag to resize"
            role="img"
            aria-label={image ? 'Resize image' : 'Resize note'}
            className={mergeClasses('nodrag nopan', styles.grip)}
            {...grip}
          />
        )}
      </div>
    );
  },
  (before, now) => before.data === now.data && before.selected === now.selected,
);

/** No colour, then each in turn, then none again. */
function nextNoteColor(color: string | undefined): string | undefined {
  // '#fca5a5' is at index 1, so index 2 follows, '#a7f3d0'. The last colour, at index 5, leads to
  // index 6, which is undefined: no colour. A colour outside the list gives -1 + 1 = 0, and the
  // fallback to the length turns that into no colour too, instead of the first one.
  return color ? NOTE_COLORS[NOTE_COLORS.indexOf(color) + 1 || NOTE_COLORS.length] : NOTE_COLORS[0];
}

/**
 * The scope chooses the store methods: a note on the map is found by its id alone, one in a
 * network needs the network's id as well.
 */
function noteActions({ annotation: { id }, scope, networkId = '' }: NoteData) {
  const store = useModelStore.getState();
  const isOnMap = scope === 'model';
  return {
    update(changes: Partial<NoteData['annotation']>) {
      // Checked before the store is touched, so a refused change leaves the note as it was. The
      // same holds for removing.
      if (refusedWhileCalculating()) return;
      if (isOnMap) store.updateModelAnnotation(id, changes);
      else store.updateAnnotation(networkId, id, changes);
    },
    remove() {
      if (refusedWhileCalculating()) return;
      if (isOnMap) store.deleteModelAnnotation(id);
      else store.deleteAnnotation(networkId, id);
    },
  };
}

/** The note follows the pointer; its width is stored when the pointer lets go. */
function useResize(data: NoteData) {
  const flow = useReactFlow();
  const { width: stored, image } = data.annotation;
  const { usual, least } = image ? PICTURE_WIDTH : TEXT_WIDTH;
  // Null while nothing is dragged. It holds the pointer's position and the width at the press,
  // which stay fixed, and the width reached so far.
  const [drag, setDrag] = useState<{ from: number; start: number; width: number } | null>(null);
  // A running drag goes before the stored width, and that before the usual one, so the note
  // follows the pointer without a write to the model at every move.
  const width = drag?.width ?? stored ?? usual;
  const grip = {
    onPointerDown(event: PointerEvent) {
      // Otherwise the canvas would take the press as well and could move or select the note.
      event.stopPropagation();
      // Captures the pointer, so moves and the release still reach the small grip after the
      // pointer has left it.
      event.currentTarget.setPointerCapture(event.pointerId);
      setDrag({ from: event.clientX, start: width, width });
    },
    onPointerMove(event: PointerEvent) {
      // Moves also arrive when the pointer merely passes over the grip.
      if (!drag) return;
      // The pointer moves in screen pixels, but the width is in canvas units. At a zoom of 0.5, a
      // travel of 30 pixels widens the note by 60. A zoom of 0 counts as 1 to avoid dividing by
      // it.
      const travel = (event.clientX - drag.from) / (flow.getZoom() || 1);
      // Reckoned from the start of the drag and not from the last move, so rounding does not add
      // up. A text note that starts at 200 and travels -100 would be 100 wide and is held at 120.
      setDrag({ ...drag, width: Math.max(least, Math.round(drag.start + travel)) });
    },
    onPointerUp() {
      // A press without a change of width stores nothing. If the change is refused, ending the
      // drag below brings the stored width back.
      if (drag && drag.width !== drag.start) noteActions(data).update({ width: drag.width });
      setDrag(null);
    },
  };
  return { width, grip };
}

function NoteText({ data, editable }: { data: NoteData; editable: boolean }) {
  const styles = useStyles();
  const { annotation, linkedName, linkedText } = data;
  const images = useModelStore((state) => state.model.images);
  const isLinked = !!(annotation.linkedNodeId || annotation.linkedNetworkId);
  // A link counts here only while linkedName is known. Without it the note shows its own text, and
  // saveNoteText and storedNoteText make the same choice.
  const text = (linkedName === undefined ? annotation.text : linkedText) ?? '';
  const modelId = useModelStore((state) => state.model.id ?? '');
  /** The model whose note is written: another one may have a note of the same id. */
  const [writtenIn, setWrittenIn] = useState<string>();
  // Comparing ids ends the editing by itself when another model is loaded, with no reset needed.
  const editing = writtenIn === modelId;
  const frame = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a note is new only once
  useEffect(() => {
    // Runs once after mounting; a note that is not to be written at once skips the waiting below.
    if (!opensForWriting(annotation.id)) return;
    // The canvas shows a card only when it knows its size, and what is hidden cannot take the keyboard. One that turns
    // out to lie out of view goes, and comes again when the view has followed.
    const openOnceShown = () => {
      // The frame is empty once the note has been unmounted, and this ends the chain of animation
      // frames.
      if (!frame.current) return;
      if (!frame.current.checkVisibility({ visibilityProperty: true }))
        return void requestAnimationFrame(openOnceShown);
      // Called only when the note is visible. If the card goes away first, the wait ends without
      // this call, and the next mount asks opensForWriting again.
      noteOpened();
      setWrittenIn(modelId);
    };
    requestAnimationFrame(openOnceShown);
  }, []);
  // Cut first and tidied afterwards, so a very long text costs no more than its shown beginning.
  const markdown = normaliseNoteMarkdown(beginningOf(text));
  // A linked note has the name of its target in the bar, so a heading in the text stays in the
  // body. An ordinary note may give its title to the bar.
  const { title, body } = isLinked ? { title: undefined, body: markdown } : splitNoteTitle(markdown);
  const words = isLinked ? (linkedName ?? annotation.linkedNodeId ?? '') : (title ?? 'Note');
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a double-click edits, as the placeholder says
    <div
      ref={frame}
      onDoubleClick={(event) => {
        // When the note cannot be edited, or is being edited already, the double-click passes on
        // untouched and the browser can still select a word.
        if (!editable || editing) return;
        event.stopPropagation();
        setWrittenIn(modelId);
      }}
    >
      <NoteBar color={annotation.color} capitals={!/\p{Ll}/u.test(words)}>
        {isLinked && <LinkRegular />}
        <span className={styles.cut}>{words}</span>
      </NoteBar>
      <div className={styles.body}>
        {editing ? (
          <NoteEditor
            data={data}
            shown={text}
            name={isLinked ? 'Linked note' : 'Note'}
            images={images}
            onEnd={() => setWrittenIn(undefined)}
          />
        ) : body.trim() ? (
          <MarkdownView variant="note" text={body} images={images} />
        ) : (
          <span className={styles.placeholder} data-for-screen="">
            {editable ? 'Double-click to edit' : isLinked ? '(no note)' : '(empty)'}
          </span>
        )}
      </div>
    </div>
  );
}

/** A document pasted into a note would take the canvas seconds to draw. Who edits the note has all of it. */
function beginningOf(text: string) {
  if (text.length <= MOST_SHOWN) return text;
  // Looks backwards from character 20,000 for a line break, so that no line of markdown is cut in
  // half. With the last break at 19,950 the text ends there; with none, or only one at the very
  // start, it is cut at 20,000.
  const lineEnd = text.lastIndexOf('\n', MOST_SHOWN);
  return `${text.slice(0, lineEnd > 0 ? lineEnd : MOST_SHOWN)}\n\n…`;
}

/**
 * Without a colour the inline style is left out, and the theme's brand colours from the class
 * apply.
 */
function NoteBar({ color, capitals, children }: { color?: string; capitals: boolean; children: ReactNode }) {
  const styles = useStyles();
  // Coloured bars are the same in both themes.
  const style: CSSProperties | undefined = color ? { background: color, color: '#1f2937' } : undefined;
  return (
    <div className={mergeClasses(styles.bar, capitals && styles.capitals)} style={style}>
      {children}
    </div>
  );
}

/** A note that shows the notes of a node or network writes them there, as long as that is in the model. */
function saveNoteText({ annotation, linkedName, scope, networkId = '' }: NoteData, text: string) {
  const { id, linkedNetworkId, linkedNodeId = '' } = annotation;
  const store = useModelStore.getState();
  // The order counts: a linked network goes first, then a linked node, then the note's own text. A
  // note whose linkedName is unknown falls to the last two branches and keeps what is written as
  // its own.
  if (linkedName !== undefined && linkedNetworkId) store.setNetworkNotes(linkedNetworkId, text);
  else if (linkedName !== undefined) store.setNodeNotes(networkId, linkedNodeId, text);
  else if (scope === 'model') store.updateModelAnnotation(id, { text });
  else store.updateAnnotation(networkId, id, { text });
}

/** The same text as the model has it now. */
function storedNoteText({ model }: Pick<StoreState, 'model'>, data: NoteData): string {
  // Has to follow the same choice as saveNoteText. If the two differed, the editor would take its
  // stored text from one place and write to another.
  const { id, linkedNetworkId, linkedNodeId = '' } = data.annotation;
  // For a link to a network this is the linked one; otherwise it is the network in which the note
  // lies, where a linked node is looked up too.
  const network = networkById(model, linkedNetworkId ?? data.networkId);
  if (data.linkedName !== undefined)
    return (linkedNetworkId ? network : nodeOf(network, linkedNodeId))?.description ?? '';
  // A network that is not found gives an empty record, so the search below ends in an empty text
  // and not in an error.
  const { annotations } = data.scope === 'model' ? model : (network ?? {});
  return annotations?.find((note) => note.id === id)?.text ?? '';
}

interface NoteEditorProps {
  data: NoteData;
  /**
   * The text the note displayed when not being edited, in full and not cut as for the view.
   */
  shown: string;
  name: string;
  images?: Record<string, string>;
  onEnd(): void;
}

function NoteEditor({ data, shown, name, images, onEnd }: NoteEditorProps) {
  const styles = useStyles();
  const area = useRef<HTMLTextAreaElement>(null);
  // The stored text is subscribed to, so a change made elsewhere in the model reaches the editor
  // while it is open. Saving uses the data of the current render and therefore its current link
  // and scope.
  const { text, setText, end } = useWrittenText({
    owner: data.annotation.id,
    stored: useModelStore((state) => storedNoteText(state, data)),
    shown,
    save: (written) => saveNoteText(data, written),
  });
  // Runs once, after the field is in place; running it at each change would throw the cursor to
  // the end while the user writes in the middle.
  useEffect(() => {
    // The user goes on writing where the text ends.
    const { value = '' } = area.current ?? {};
    area.current?.setSelectionRange(value.length, value.length);
  }, []);
  /** A picture takes a while, and the note may no longer be edited by then. */
  const textNow = () => storedNoteText(useModelStore.getState(), data);
  // The written text is finished first, because onEnd makes the note take this editor away.
  const leave = () => {
    end();
    onEnd();
  };
  // Plain keys stay in the editor, while those with Ctrl or Meta pass on to the commands. Escape
  // does not end the writing directly: it moves the focus to the surrounding canvas node, which
  // lies outside this element, and the blur that follows calls leave.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it notices that its controls are left
    <div
      className="nodrag nopan nowheel"
      onBlur={({ currentTarget, relatedTarget }) => {
        // Going from the text to a toolbar button keeps the focus inside and does not end the
        // writing. When the focus goes to nothing, relatedTarget is null, contains gives false,
        // and that counts as leaving.
        if (!isEnteredAgain() && !currentTarget.contains(relatedTarget)) leave();
      }}
      onKeyDown={(event) => {
        // Commands act here too.
        if (!event.ctrlKey && !event.metaKey) stop(event);
        // The keys go on to the note, which is still selected; the text is left with that.
        if (event.key === 'Escape')
          event.currentTarget.closest<HTMLElement>('.react-flow__node')?.focus({ preventScroll: true });
      }}
    >
      <MarkdownToolbar
        area={area}
        text={text}
        setText={setText}
        onPicture={(reference, position) =>
          applyTextEdit(area.current, setText, insertBlockAtCursor(textNow(), position, reference))
        }
      />
      <textarea
        ref={area}
        // biome-ignore lint/a11y/noAutofocus: the user asked to write
        autoFocus
        spellCheck
        aria-label={name}
        className={styles.field}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => markdownShortcutKey(event, text, setText)}
        {...pictureDropHandlers(textNow, setText)}
      />
      {text.trim() && (
        <div className={styles.preview}>
          <div className={styles.previewHead}>PREVIEW</div>
          <MarkdownView variant="note" text={normaliseNoteMarkdown(text)} images={images} />
        </div>
      )}
    </div>
  );
}
