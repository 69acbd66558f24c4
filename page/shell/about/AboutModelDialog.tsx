/*
 * Covers the window with the model's description, to be read by anyone and edited in build mode.
 * Whether it is open and whether it is being edited are kept in the about store, while the text
 * itself belongs to the model. In editing, the written text goes through useWrittenText into the
 * model, and the page beside the editor draws what the model holds. Escape, the header buttons and
 * the page's own offer to write all work by changing those store flags.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { ArrowLeftRegular, DismissRegular, EditRegular } from '@fluentui/react-icons';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { useTitlebarInsets } from '../../kit/blocks/titlebarInsets';
import { useFocusInside } from '../../kit/blocks/useFocusInside';
import { useFocusKept } from '../../kit/blocks/useFocusReturn';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { useAboutModel } from '../../model/views/aboutModelStore';
import { MarkdownToolbar } from '../../widgets/notes/MarkdownToolbar';
import { applyTextEdit, insertBlockAtCursor, markdownShortcutKey } from '../../widgets/notes/markdownEditing';
import { pictureDropHandlers } from '../../widgets/notes/pictureDrop';
import { useWrittenText } from '../../widgets/notes/useWrittenText';
import { ModelOverviewPage } from './ModelOverviewPage';

/**
 * The minHeight of 0 lets the reading area, the columns and the text field become smaller than
 * their content. They then scroll inside the page, and the header stays in view.
 */
const useStyles = makeStyles({
  page: {
    position: 'fixed',
    inset: 0,
    // Above the floating windows, below questions and menus.
    zIndex: 1400,
    display: 'flex',
    flexDirection: 'column',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontSize: '13px',
    lineHeight: '18px',
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    minHeight: '44px',
    boxSizing: 'border-box',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  title: { flex: 1, fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  read: { flex: 1, minHeight: 0, padding: '24px', overflow: 'auto' },
  columns: { display: 'grid', flex: 1, gridTemplateColumns: '1fr 1fr', minHeight: 0 },
  editor: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    minWidth: 0,
    padding: '12px 16px',
    borderRight: '1px solid var(--colorNeutralStroke2)',
  },
  field: {
    flex: 1,
    minHeight: 0,
    boxSizing: 'border-box',
    padding: '10px 12px',
    resize: 'none',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'inherit',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '12px',
    lineHeight: '18px',
    ':focus-visible': { outline: '2px solid var(--colorBrandStroke1)', outlineOffset: '-1px' },
  },
  hint: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

/** "About this model" over the whole window, where its description is read and written. */
export function AboutModelDialog() {
  // The page is mounted only while open, so its focus handling and key listener start and end with
  // it and do not run behind the workbench.
  const isOpen = useAboutModel((state) => state.open);
  return isOpen && <OpenAboutModel />;
}

function OpenAboutModel() {
  const styles = useStyles();
  // The insets are added to the header's own 12 pixels: a right inset of 100 gives a padding of
  // 112, which keeps the buttons clear of that strip.
  const { left, right } = useTitlebarInsets();
  const model = useModelStore((state) => state.model);
  const fileName = useModelStore((state) => state.fileName);
  const builds = useModelStore((state) => isBuildMode(state.usageMode));
  // The stored flag counts only in build mode. Leaving that mode shows the reading view without
  // clearing the flag, so coming back to it while the flag is still set shows the editor again.
  const editing = useAboutModel((state) => state.editing) && builds;
  // Actions are taken from the store once per drawing without subscribing, as only the values read
  // above need to cause a new drawing.
  const { closeAbout, setEditing } = useAboutModel.getState();
  const { about: text = '' } = model;
  const done = () => setEditing(false);
  const page = useRef<HTMLElement>(null);
  const back = useRef<HTMLButtonElement>(null);
  useFocusInside(back);
  useFocusKept(page);
  // Escape goes back one step at a time: the first press ends editing, the next closes the page.
  // The back and close buttons leave at once from either state.
  useEscape(editing ? done : closeAbout);
  // Done and Edit exclude each other, and outside build mode neither is shown. The offer to write
  // is passed on only in the reading view, since beside the editor it would lead nowhere new.
  return (
    <section ref={page} role="dialog" aria-modal="true" aria-label="About this model" className={styles.page}>
      <div className={styles.head} style={{ paddingLeft: 12 + left, paddingRight: 12 + right }}>
        <AppTooltip content="Back to the model (Esc)" relationship="description">
          <Button ref={back} appearance="subtle" icon={<ArrowLeftRegular />} onClick={closeAbout}>
            Back to the model
          </Button>
        </AppTooltip>
        <span className={styles.title}>About this model</span>
        {editing && (
          <AppTooltip
            content="Finish editing: the description is saved with the model"
            relationship="description"
          >
            <Button appearance="primary" onClick={done}>
              Done
            </Button>
          </AppTooltip>
        )}
        {builds && !editing && (
          <AppTooltip
            content="Edit the description (Markdown), with the page beside it"
            relationship="description"
          >
            <Button icon={<EditRegular />} onClick={() => setEditing(true)}>
              Edit
            </Button>
          </AppTooltip>
        )}
        <AppTooltip content="Close (Esc)" relationship="description">
          <Button appearance="subtle" aria-label="Close" icon={<DismissRegular />} onClick={closeAbout} />
        </AppTooltip>
      </div>
      {editing ? (
        <div className={styles.columns}>
          <DescriptionEditor />
          <div className={styles.read}>
            <ModelOverviewPage text={text} fileName={fileName} model={model} />
          </div>
        </div>
      ) : (
        <div className={styles.read}>
          <ModelOverviewPage
            text={text}
            fileName={fileName}
            model={model}
            onWrite={builds ? () => setEditing(true) : undefined}
          />
        </div>
      )}
    </section>
  );
}

/** A picture is ready only after a while; the text may have changed by then. */
const textNow = () => useModelStore.getState().model.about ?? '';

function DescriptionEditor() {
  const styles = useStyles();
  // The hook stands between the field and the model: it is given the stored description and the
  // action that saves it, and hands back the text to show. The field calls end when it loses the
  // focus, so keep onBlur wired when changing the field.
  const { text, setText, end } = useWrittenText({
    owner: 'about',
    stored: useModelStore(({ model }) => model.about ?? ''),
    save: useModelStore.getState().setModelAbout,
  });
  // Shared by the toolbar, the picture insertion and the first focus, all of which need the real
  // text field and not just its value.
  const area = useRef<HTMLTextAreaElement>(null);
  // After the page has taken the focus, which it gives back in the end.
  useEffect(() => area.current?.focus(), []);
  // Toolbar and shortcut keys act at once and so may use the text of this drawing. Pictures arrive
  // later, which is why their handlers are given textNow and read the model when they insert.
  return (
    <div className={styles.editor}>
      <MarkdownToolbar
        structures
        area={area}
        text={text}
        setText={setText}
        onPicture={(reference, position) =>
          applyTextEdit(area.current, setText, insertBlockAtCursor(textNow(), position, reference))
        }
      />
      <textarea
        ref={area}
        spellCheck
        aria-label="Description"
        className={styles.field}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onBlur={end}
        onKeyDown={(event) => markdownShortcutKey(event, text, setText)}
        {...pictureDropHandlers(textNow, setText)}
      />
      <div className={styles.hint}>
        Markdown: # title, ## heading, - bullet, 1. numbered, **bold**, *italic*, [text](https://...) for a
        link, | a | b | for a table. A picture is ![caption](image:...). The toolbar writes these for you.
      </div>
    </div>
  );
}

/**
 * Without a dependency list the listener is replaced after each drawing, so it calls the latest
 * leave: done while editing, closeAbout otherwise. With an empty list it would keep the first one
 * for good.
 */
function useEscape(leave: () => void) {
  // With the drawing itself: a key right after a change must not find the text from before it.
  useLayoutEffect(() => {
    // The dialog is looked up when the key is pressed, not when the page is drawn, because a
    // question can open without this component drawing again.
    const onKeyDown = (event: KeyboardEvent) => {
      // A question above it takes the key first.
      if (event.key === 'Escape' && !useModelStore.getState().appDialog) leave();
    };
    // Listening on the window catches Escape wherever the focus is, unless a handler further in
    // stops the event. The cleanup needs this same function, or old listeners would pile up with
    // every drawing.
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  });
}
