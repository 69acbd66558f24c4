/*
 * Collects the title, texts, pictures and model of an item in My Library and hands them to
 * saveMyLibraryItem. The text fields show starting values, taken once from a known item or the
 * open model, with a draft of what was typed laid over them. Pictures and the model choice are
 * held in component state, so unlike the draft they go when the dialog is unmounted. The save
 * buttons share one function, whose target decides between changing an item and making a new one;
 * the draft is dropped after a successful save or on Cancel.
 */
import {
  Button,
  Checkbox,
  Field,
  Input,
  makeStyles,
  Radio,
  RadioGroup,
  Textarea,
} from '@fluentui/react-components';
import { DismissRegular, ImageAddRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { IconButton } from '../../kit/controls/IconButton';
import { parseModelText } from '../../model/document/readModelText';
import { serializeModel } from '../../model/document/writeModelText';
import { pickTextFile } from '../../model/files/pickTextFile';
import { withoutGeneratedNetworks } from '../../model/networks/ownedNetworks';
import { LIBRARY_ITEM } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { markdownShortcutKey } from '../../widgets/notes/markdownEditing';
import { pickPictureFile, referencedImages } from '../../widgets/notes/modelPictures';
import { modelTitle } from '../../widgets/notes/modelTitle';
import { type ModelDiagram, modelDiagram, referencedStructures } from '../../widgets/notes/structurePictures';
import { useDraft } from '../../widgets/useDraft';
import { LibraryPicture } from './LibraryPicture';
import { itemFacetValues, libraryImageUrl } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';
import { saveMyLibraryItem } from './saveMyLibraryItem';

const useStyles = makeStyles({
  content: { paddingRight: '4px' },
  pair: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: '12px' },
  pictures: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  tile: { position: 'relative', width: '96px', height: '72px' },
  added: { display: 'block', width: '100%', height: '100%', borderRadius: '4px', objectFit: 'cover' },
  remove: {
    position: 'absolute',
    top: '2px',
    right: '2px',
    '& button': { background: 'var(--colorNeutralBackground1)' },
  },
  file: { alignSelf: 'flex-start' },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

interface UserItemDialogProps {
  /** The item to edit. */
  item?: LibraryIndexEntry;
  /** The item that the open model came from. */
  origin?: LibraryIndexEntry | null;
  /** Opened to keep the open model. */
  fromOpenModel?: boolean;
  /** With the folder and the title of the saved item; without them when nothing was saved. */
  onClose(slug?: string, title?: string): void;
}

/**
 * The text stays unparsed until saving, so a file that cannot be parsed is reported then, inside
 * the dialog.
 */
interface ModelFile {
  name: string;
  text: string;
}

/** Adds an item to My Library, or changes one. */
export function UserItemDialog({ item, origin, fromOpenModel = false, onClose }: UserItemDialogProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const fileName = useModelStore((state) => state.fileName);
  // The item that fills the fields and pictures: the edited one first, else the one the open model
  // came from. With neither, the dialog starts from the open model and blank fields.
  const known = item ?? origin ?? undefined;
  // A model without any node counts as no model: it cannot be chosen as the source, and the file
  // choice is preset instead.
  const hasNodes = model.networks.some(({ nodes }) => nodes.length > 0);

  // Worked out once, on the first render, so that a later change of the open model does not alter
  // the form while somebody types. The description is the story of an edited item; in the other
  // cases it is the text of the open model, even when the title and the summary come from origin.
  const [start] = useState(() => ({
    title: known?.title ?? proposedTitle(model, fileName, fromOpenModel),
    summary: known?.summary ?? '',
    description: (item ? item.storyText : model.about) ?? '',
    domain: known ? itemFacetValues(known, 'domain').join(', ') : '',
    tags: known?.tags?.join(', ') ?? '',
  }));
  // A press beside the dialog closes it: what was typed is there again when it is opened the next time.
  const [typed, setTyped] = useDraft<Partial<typeof start>>({
    field: `${LIBRARY_ITEM} ${item?.path ?? (fromOpenModel ? 'of this model' : 'new')}`,
  });
  // The draft holds just the fields that were changed: a start of title "A" and summary "B" with a
  // typed title "C" shows "C" and "B". An emptied field is kept as an empty text and so still wins
  // over the start.
  const { title, summary, description, domain, tags } = { ...start, ...typed };
  // Makes the change handler of one field. It writes the whole draft again, because setting only
  // the one field would lose what was typed in the others.
  const type = (field: keyof typeof start) => (text: string) => setTyped({ ...typed, [field]: text });
  const [replaces, setReplaces] = useState(false);
  const [source, setSource] = useState<'current' | 'file'>(hasNodes ? 'current' : 'file');
  const [file, setFile] = useState<ModelFile | null>(null);
  // New pictures are held as image sources and removed ones as names of stored files, because
  // saving treats them differently. A new picture is taken out by its position, so when the same
  // one was added twice only one of them goes.
  const [addImages, setAddImages] = useState<string[]>([]);
  const [removeImages, setRemoveImages] = useState<string[]>([]);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');

  // A new item cannot do without a model; an edited one needs it only when its model is to be
  // replaced.
  const needsModel = !item || replaces;
  // The chosen source must really offer a model: the open one with at least one node, or a file
  // that has been picked.
  const hasModel = !needsModel || (source === 'current' ? hasNodes : !!file);
  // A title of blanks is no title. Being busy also disables the buttons, so a second press cannot
  // save the item twice.
  const disabled = !title.trim() || busy || !hasModel;
  // Removing a stored picture only hides it here: of a.png and b.png with a.png removed, b.png is
  // left. Nothing is passed on for deletion until the item is saved.
  const kept = (known?.images ?? []).filter((name) => !removeImages.includes(name));

  // The target is the item to overwrite; without one a new item is made, even when origin is
  // known, as "Save as new" does.
  const save = async (target?: LibraryIndexEntry) => {
    setBusy(true);
    setFailure('');
    try {
      // True when the item that the open model came from is updated. The test for a target is
      // needed because for a new item without an origin both sides are undefined and would count
      // as equal.
      const updates = !!target && target === origin;
      const content = modelContent(
        needsModel || updates,
        updates || source === 'current' ? null : file,
        target,
      );
      // A new item gets copies of the pictures that the dialog shows.
      const copies = known && !target ? await Promise.all(kept.map((name) => copyOf(known, name))) : [];
      // A null path stands for a new item, which has no stored pictures to remove, so the removals
      // are passed on only with a target. Copies come before added pictures, which keeps the order
      // shown in the dialog. The story images and structures must follow the spread of the
      // content, because they replace its full sets with those that the description refers to.
      const slug = await saveMyLibraryItem(
        target?.path ?? null,
        {
          ...{ title, summary, description },
          addImages: [...copies, ...addImages],
          removeImages: target ? removeImages : [],
          tags: listed(tags),
          domain: listed(domain),
          ...content,
          storyImages: referencedImages(description, content.storyImages),
          structures: referencedStructures(description, content.structures),
        },
        target,
      );
      // Reached only when saving worked; after a failure the draft stays, and the dialog remains
      // open with the message.
      setTyped(undefined);
      onClose(slug, title.trim());
    } catch (error) {
      setFailure((error as Error).message);
    } finally {
      // Runs after success and failure alike, so the buttons can be used again for another try.
      setBusy(false);
    }
  };
  const saveButton = (label: string, target?: LibraryIndexEntry) => (
    <Button appearance="primary" disabled={disabled} onClick={() => save(target)}>
      {busy ? 'Saving…' : label}
    </Button>
  );
  return (
    <ModalFrame
      title={item ? `Edit “${item.title}”` : fromOpenModel ? 'Save to My Library' : 'Add to My Library'}
      width={640}
      contentClass={styles.content}
      onClose={() => onClose()}
      actions={
        <>
          <Button
            onClick={() => {
              // Cancel throws the typed text away, whereas closing through the frame keeps it for
              // the next time.
              setTyped(undefined);
              onClose();
            }}
          >
            Cancel
          </Button>
          {origin && (
            <Button disabled={disabled} onClick={() => save()}>
              Save as new
            </Button>
          )}
          {origin ? saveButton('Update in My Library', origin) : saveButton(item ? 'Save' : 'Add', item)}
        </>
      }
    >
      <TextField label="Title" required value={title} onChange={type('title')} />
      <TextField
        label="Summary"
        hint="One or two sentences for the card."
        value={summary}
        onChange={type('summary')}
      />
      <Field
        label="Description"
        hint="Shown on the item’s page. Markdown: ## headings, - lists, **bold**, | tables |."
      >
        <Textarea
          rows={7}
          resize="vertical"
          value={description}
          onChange={(_, { value }) => type('description')(value)}
          onKeyDown={(event) => markdownShortcutKey(event, description, type('description'))}
        />
      </Field>
      <div className={styles.pair}>
        <TextField
          label="Domain"
          hint="Comma-separated, e.g. finance, reliability."
          value={domain}
          onChange={type('domain')}
        />
        <TextField
          label="Tags"
          hint="Comma-separated words to search by."
          value={tags}
          onChange={type('tags')}
        />
      </div>
      {item && (
        <Checkbox
          label="Replace the item’s model"
          checked={replaces}
          onChange={(_, { checked }) => setReplaces(checked === true)}
        />
      )}
      {needsModel && <ModelSource {...{ source, setSource, file, setFile, fileName }} isEmpty={!hasNodes} />}
      <Field
        label="Images"
        hint="The first image is the card’s picture; without one the card shows the model."
      >
        <div className={styles.pictures}>
          {known &&
            kept.map((name) => (
              <PictureTile key={name} onRemove={() => setRemoveImages([...removeImages, name])}>
                <LibraryPicture entry={known} file={name} height={72} fit="cover" />
              </PictureTile>
            ))}
          {addImages.map((picture, i) => (
            <PictureTile key={i} onRemove={() => setAddImages(addImages.filter((_, at) => at !== i))}>
              <img src={picture} alt="" className={styles.added} />
            </PictureTile>
          ))}
          <Button
            size="small"
            icon={<ImageAddRegular />}
            onClick={async () => {
              // The picker may stay open for a while, so the list is extended from its state at
              // that later moment; using the list of this render could drop a picture added or
              // bring back one removed meanwhile. Picking nothing leaves the list alone.
              const picked = await pickPictureFile();
              if (picked) setAddImages((before) => [...before, picked.src]);
            }}
          >
            Add image
          </Button>
        </div>
      </Field>
      {failure && (
        <div role="alert" className={styles.error}>
          {failure}
        </div>
      )}
    </ModalFrame>
  );
}

/**
 * For the open model the title comes from its text and file name. Otherwise it is the file name
 * without a known ending, in upper or lower case: "pump.CMPX" gives "pump" and "pump.txt" stays
 * whole. Without a file name it is empty, and the user has to type one before saving.
 */
function proposedTitle(model: Model, fileName: string | null, fromOpenModel: boolean): string {
  if (fromOpenModel) return modelTitle(model.about ?? '', fileName);
  return fileName?.replace(/\.(cmpx|json|ast|cmp)$/i, '') ?? '';
}

/** A picture that can't be read is left out. */
const copyOf = (item: LibraryIndexEntry, picture: string) => libraryImageUrl(item, picture).catch(() => '');

/**
 * Blanks around the words and empty parts are dropped, so "finance, , reliability," gives finance
 * and reliability. Words typed twice stay twice.
 */
const listed = (text: string) =>
  text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

/**
 * A missing model text and diagram mean that the item's model is not being replaced.
 */
interface ItemModel {
  modelText?: string;
  diagram?: ModelDiagram;
  /** What the description may show. */
  storyImages?: Record<string, string>;
  structures?: Record<string, ModelDiagram>;
}

/** What is saved of the chosen model: a file's, else the open one. Without a new model the item's own stays. */
function modelContent(isNew: boolean, file: ModelFile | null, item?: LibraryIndexEntry): ItemModel {
  // The item's own images and structures are still handed back, because an edited description may
  // refer to them though the model stays.
  if (!isNew) return { storyImages: item?.storyImages, structures: item?.structures };
  // The open model is built from the store at the moment of saving, not taken from what the dialog
  // last rendered.
  const model = file ? parseModelText(file.text) : useModelStore.getState().buildSaveModel();
  // A file's text is kept exactly as it was read, while the open model has to be written out
  // first. Generated networks are taken out for the diagram alone.
  return {
    modelText: file?.text ?? serializeModel(model),
    diagram: modelDiagram(withoutGeneratedNetworks(model)),
    storyImages: model.images,
    structures: model.structures as ItemModel['structures'],
  };
}

interface TextFieldProps {
  label: string;
  hint?: string;
  required?: boolean;
  value: string;
  onChange(value: string): void;
}

/**
 * Passes on the bare text instead of the event, so that the handlers made by type() fit here
 * directly.
 */
function TextField({ label, hint, required, value, onChange }: TextFieldProps) {
  return (
    <Field label={label} hint={hint} required={required}>
      <Input size="small" value={value} onChange={(_, data) => onChange(data.value)} />
    </Field>
  );
}

interface ModelSourceProps {
  source: 'current' | 'file';
  setSource(source: 'current' | 'file'): void;
  file: ModelFile | null;
  setFile(file: ModelFile): void;
  fileName: string | null;
  /** The open model has no node. */
  isEmpty: boolean;
}

function ModelSource({ source, setSource, file, setFile, fileName, isEmpty }: ModelSourceProps) {
  const styles = useStyles();
  // An empty model is marked as such even when it has a file name; a model without a file name
  // gets no addition.
  const openModel = isEmpty ? ' (empty)' : fileName ? ` (${fileName})` : '';
  const choose = async () => {
    const chosen = await pickTextFile('.cmpx,.json');
    // Closing the picker without a file keeps the one chosen before.
    if (chosen) setFile(chosen);
  };
  return (
    <>
      <Field label="Model">
        <RadioGroup value={source} onChange={(_, { value }) => setSource(value as 'current' | 'file')}>
          <Radio value="current" label={`The model open now${openModel}`} disabled={isEmpty} />
          <Radio value="file" label={file ? `A file: ${file.name}` : 'A model file'} />
        </RadioGroup>
      </Field>
      {source === 'file' && (
        <Button size="small" className={styles.file} onClick={choose}>
          Choose a model file
        </Button>
      )}
    </>
  );
}

/**
 * The button lies over the corner of the picture, which works because the tile is the positioned
 * box around both. What removing means is left to the caller: stored pictures are marked by name,
 * new ones leave their list.
 */
function PictureTile({ onRemove, children }: { onRemove(): void; children: ReactNode }) {
  const styles = useStyles();
  return (
    <div className={styles.tile}>
      {children}
      <span className={styles.remove}>
        <IconButton icon={<DismissRegular />} tip="Remove this image" onClick={onRemove} />
      </span>
    </div>
  );
}
