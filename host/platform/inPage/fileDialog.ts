/*
 * Shows an in-page dialog that settles with the path of a file, a save name or a folder, or with
 * null. `goTo` fetches a folder's listing from the host, `draw` rebuilds the rows from it, and
 * `select` marks a row and fills the name field. Double clicks, Enter and the confirm button can
 * lead to `choosePath`, which has the host look the text up and then enters a folder, complains or
 * closes. Errors go to the note line and leave the dialog open. A smaller dialog on the same layer
 * asks for a new folder's name.
 */
import type { FileQuestion, FolderEntry, FolderListing, FoundPath } from '../dialogTypes';
import { fitsFilter, forFilter, withExtension } from '../fileNames';
import type { HostChannels } from '../index';
import { icon } from './dialogIcons';
import { type DialogLayer, element } from './dialogLayer';
import { showMessage } from './messageBox';

/**
 * Rows that PageUp and PageDown move, whatever the height of the list.
 */
const PAGE_STEP = 10;
/** Letters typed within this time look for one name. */
const TYPING_TIME = 800;
/**
 * For a folder that has entries of which none may be shown; `draw` has another text for a folder
 * without entries.
 */
const NO_ENTRY = {
  open: 'No file of this kind lies here.',
  save: 'No file of this kind lies here.',
  folder: 'No folder lies here.',
};

/** Lets the user choose a file to open, a name to save under, or a folder. Answers its path, or null. */
export function askForPath(
  layer: DialogLayer,
  question: FileQuestion,
  invoke: HostChannels['invoke'],
): Promise<string | null> {
  return layer.show<string | null>((close) => {
    const { kind, filters, places } = question;
    // The folder on show, and the base against which `find` resolves typed text.
    let listing = question.start;
    // Undefined when the question brings no filters; `draw` then lets every file through.
    let filter = filters[0];
    let rows: { entry: FolderEntry; row: HTMLElement }[] = [];
    // An index into `rows`, not into `listing.entries`, which also holds the entries filtered out;
    // -1 when no row is chosen.
    let chosen = -1;
    let typed = { text: '', at: 0 };

    const trail = element('nav', { className: 'trail', aria: { label: 'Folder' } });
    const list = element('div', {
      className: 'list',
      role: 'listbox',
      tabIndex: 0,
      aria: { label: 'Files' },
    });
    const note = element('p', { className: 'note', role: 'alert' });
    const name = element('input', {
      type: 'text',
      value: question.name,
      spellcheck: false,
      oninput: clearNote,
    });
    // The options keep the order of `filters`, so `selectedIndex` can index that array.
    const filterChoice = element(
      'select',
      { onchange: changeFilter, aria: { label: 'Kind of file' } },
      ...filters.map((each) => element('option', {}, filterText(each))),
    );
    const placeButtons = places.map((place) =>
      element('button', { type: 'button', onclick: () => goTo(place.path) }, icon(place.icon), place.name),
    );
    const confirmButton = element(
      'button',
      { type: 'button', className: 'primary', onclick: () => confirm() },
      question.buttonLabel,
    );

    // Must follow the elements above, since it fills the list and the trail and marks the place
    // buttons.
    draw();
    return {
      label: question.title,
      className: 'files',
      focus: kind === 'save' ? name : list,
      selected: stemLength(name.value),
      cancelled: null,
      onKey,
      children: [
        element('h2', {}, question.title),
        element(
          'div',
          { className: 'bar' },
          element(
            'button',
            {
              type: 'button',
              className: 'plain',
              title: 'Alt+Up',
              onclick: goUp,
              aria: { label: 'Folder above' },
            },
            icon('up'),
          ),
          trail,
          kind === 'open'
            ? undefined
            : element(
                'button',
                { type: 'button', className: 'plain', onclick: makeFolder },
                icon('newFolder'),
                'New folder',
              ),
        ),
        element(
          'div',
          { className: 'middle' },
          element('nav', { className: 'places', aria: { label: 'Places' } }, ...placeButtons),
          list,
        ),
        element(
          'div',
          { className: 'fields' },
          element('label', {}, kind === 'folder' ? 'Folder' : 'File name', name),
          filters.length > 0 ? filterChoice : undefined,
        ),
        element(
          'div',
          { className: 'buttons' },
          note,
          element('button', { type: 'button', onclick: () => close(null) }, 'Cancel'),
          confirmButton,
        ),
      ],
    };

    function draw(choose?: string) {
      // Folders pass in every kind of dialog, or the user could not walk down to a file.
      const shown = listing.entries.filter(
        (entry) => entry.folder || (kind !== 'folder' && (!filter || fitsFilter(entry.name, filter))),
      );
      rows = shown.map((entry, position) => ({
        entry,
        row: element(
          'div',
          {
            id: `row-${position}`,
            role: 'option',
            className: entry.folder ? 'folder' : '',
            title: entry.name,
            onclick: () => select(position),
            // Without `last`, so a double click enters a folder even when a folder is what is
            // asked for.
            ondblclick: () => choosePath(entry.name),
          },
          icon(entry.folder ? 'folder' : 'file'),
          element('span', { className: 'name' }, entry.name),
          element('span', {}, dateText(entry.modified)),
          element('span', { className: 'size' }, entry.folder ? '' : sizeText(entry.size)),
        ),
      }));
      // The old index would point into rows that no longer exist.
      chosen = -1;
      list.replaceChildren(
        ...(rows.length > 0
          ? rows.map(({ row }) => row)
          : [
              element(
                'p',
                { className: 'empty' },
                listing.entries.length > 0 ? NO_ENTRY[kind] : 'This folder is empty.',
              ),
            ]),
      );
      // Row ids are positions, so the old id could now name a different entry.
      list.removeAttribute('aria-activedescendant');
      list.scrollTop = 0;
      trail.replaceChildren(
        ...listing.trail.flatMap((folder, position) => [
          ...(position > 0 ? [icon('chevron')] : []),
          element('button', { type: 'button', onclick: () => goToAbove(folder.path) }, folder.name),
        ]),
      );
      // Shows the deepest folder when the trail is wider than its space.
      trail.scrollLeft = trail.scrollWidth;
      for (const [position, button] of placeButtons.entries()) {
        button.classList.toggle('here', places[position]!.path === listing.path);
      }
      // Finds nothing when `choose` is absent or its entry is filtered out; then no row is chosen.
      const found = rows.findIndex(({ entry }) => entry.name === choose);
      if (found >= 0) select(found);
    }

    function select(position: number) {
      // Callers may pass positions out of range: with 5 rows, 12 becomes 4 and -2 becomes 0. With
      // no rows it gives 0, where nothing lies, and the next check returns.
      const at = Math.max(0, Math.min(rows.length - 1, position));
      const next = rows[at];
      if (!next) return;
      rows[chosen]?.row.removeAttribute('aria-selected');
      chosen = at;
      next.row.setAttribute('aria-selected', 'true');
      list.setAttribute('aria-activedescendant', next.row.id);
      next.row.scrollIntoView({ block: 'nearest' });
      // `confirm` reads the field before the chosen row, so a file name left there would win over
      // a folder chosen later; an open dialog therefore empties it. A save dialog keeps the name
      // typed.
      if (!next.entry.folder || kind === 'folder') name.value = next.entry.name;
      else if (kind === 'open') name.value = '';
      clearNote();
    }

    async function goTo(path: string, choose?: string) {
      try {
        // Assigned only once the host has answered: after a failure the old folder, its rows and
        // the name stay as they were.
        listing = await invoke<FolderListing>('platform:listFolder', path);
      } catch (error) {
        return tell(error);
      }
      // A name from the folder just left would be looked up in the new one. When saving, the name
      // goes along from folder to folder.
      if (kind !== 'save') name.value = '';
      clearNote();
      draw(choose);
    }

    /** The button pressed is drawn anew, so the list takes the focus. */
    async function goToAbove(path: string) {
      await goTo(path);
      list.focus();
    }

    /** Leaves the folder it came from chosen. */
    async function goUp() {
      // The trail ends with the folder on show, so the one above is last but one. At the top there
      // is none, and nothing happens.
      const above = listing.trail.at(-2);
      if (above) await goTo(above.path, listing.trail.at(-1)!.name);
    }

    // Typed text comes first, then the chosen row. With neither, a folder dialog answers the
    // folder on show, and the others ask for a name by focusing the field.
    function confirm() {
      const text = name.value.trim();
      if (text) return choosePath(text, true);
      if (chosen >= 0) return choosePath(rows[chosen]!.entry.name, true);
      if (kind === 'folder') return close(listing.path);
      name.focus();
    }

    /** Follows a name or path: into a folder, or to the answer. `last`: a folder may be the answer. */
    async function choosePath(text: string, last = false) {
      try {
        let found = await find(text);
        if (found.kind === 'folder')
          return last && kind === 'folder' ? close(found.path) : await goTo(found.path);
        if (kind === 'save') {
          // The first lookup only ruled out a folder under the text as typed. The name to be
          // written may differ by its extension, so it is looked up again before deciding whether
          // a file would be replaced.
          found = await find(withExtension(text, filter));
          if (found.kind === 'folder') throw new Error(`"${nameOf(found.path)}" is a folder.`);
          // If the user declines to replace, nothing closes and the name can be changed.
          if (found.kind === 'missing' || (await mayReplace(found.path))) close(found.path);
        } else if (found.kind === 'missing') {
          throw new Error(`There is no ${kind === 'folder' ? 'folder' : 'file'} "${text}" here.`);
        } else if (kind === 'folder') {
          throw new Error(`"${text}" is a file. Choose a folder.`);
        } else {
          close(found.path);
        }
      } catch (error) {
        // A folder that cannot be listed does not arrive here, since `goTo` reports that itself.
        tell(error);
        name.select();
      }
    }

    function find(text: string) {
      return invoke<FoundPath>('platform:findPath', { folder: listing.path, text });
    }

    async function mayReplace(path: string) {
      const message = `"${nameOf(path)}" exists already. Replacing it loses what it holds now.`;
      const texts = { type: 'warning', title: 'Replace this file?', message } as const;
      // Cancel is the default as well as the answer to Escape, so replacing takes a deliberate
      // press of button 1.
      const choice = { buttons: ['Cancel', 'Replace'], defaultButton: 0, cancelButton: 0 };
      return (await showMessage(layer, { ...texts, ...choice }, 1)) === 1;
    }

    async function makeFolder() {
      const made = await askFolderName(layer, (text) =>
        invoke<string>('platform:makeFolder', { folder: listing.path, name: text }),
      );
      if (!made) return list.focus();
      const text = name.value;
      // Enters the new folder. In a folder dialog the field is then empty and no row is chosen, so
      // confirming answers this folder.
      await goTo(made);
      if (kind === 'save') name.value = text;
      (kind === 'save' ? name : list).focus();
    }

    function changeFilter() {
      // Taken before the change, because `forFilter` needs both the old and the new filter. One
      // exists here, as the choice is only shown when there are filters.
      const old = filter!;
      filter = filters[filterChoice.selectedIndex];
      if (kind === 'save') name.value = forFilter(name.value, old, filter!);
      // Works on the listing at hand without asking the host; the chosen row is given up.
      draw();
    }

    function onKey(event: KeyboardEvent) {
      // Tested first, so that it works from any focus and the list does not take it for a plain
      // ArrowUp.
      if (event.altKey && event.key === 'ArrowUp') {
        event.preventDefault();
        goUp();
      } else if (name.matches(':focus')) {
        // An Enter that ends an input method's composition belongs to the text and must not
        // confirm.
        if (event.key === 'Enter' && !event.isComposing) confirm();
        if (event.key === 'ArrowDown' && rows.length > 0) {
          event.preventDefault();
          list.focus();
          // Keeps the row already chosen, or starts at the first when `chosen` is -1.
          select(Math.max(0, chosen));
        }
      } else if (list.matches(':focus')) {
        onListKey(event);
      }
    }

    function onListKey(event: KeyboardEvent) {
      // Targets may lie outside the list, as `select` clamps them: from row 3 of 8, PageDown gives
      // 13 and lands on 7.
      const steps: Record<string, number> = {
        ArrowDown: chosen + 1,
        ArrowUp: chosen - 1,
        PageDown: chosen + PAGE_STEP,
        PageUp: chosen - PAGE_STEP,
        Home: 0,
        End: rows.length - 1,
      };
      const step = steps[event.key];
      // Compared with undefined because Home's target is 0.
      if (step !== undefined) {
        event.preventDefault();
        select(step);
      } else if (event.key === 'Enter') {
        // Enters a chosen folder, as a double click does; the confirm button is what answers it.
        if (chosen >= 0) choosePath(rows[chosen]!.entry.name);
        else confirm();
      } else if (event.key === 'Backspace') {
        goUp();
      } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey) {
        // `findTyped` may move the focus to the name field, where the browser would then insert
        // the letter a second time.
        event.preventDefault();
        findTyped(event.key);
      }
    }

    /** Chooses the entry that begins as typed; a path, or what fits no entry, goes on in the name's field. */
    function findTyped(letter: string) {
      const now = performance.now();
      // Each letter restarts the time: "r" and 500 ms later "e" look for "re", but after 900 ms
      // "e" starts afresh.
      typed = { text: (now - typed.at < TYPING_TIME ? typed.text : '') + letter, at: now };
      const start = typed.text.toLowerCase();
      const found = rows.findIndex(({ entry }) => entry.name.toLowerCase().startsWith(start));
      if (found >= 0) return select(found);
      name.value = typed.text;
      name.focus();
      // Puts the caret at the end, so that the letters that follow, now typed into the field
      // itself, are appended.
      name.setSelectionRange(name.value.length, name.value.length);
    }

    function tell(error: unknown) {
      note.textContent = (error as Error).message;
    }

    function clearNote() {
      note.textContent = '';
    }
  });
}

/** Asks until the folder could be made; answers its path, or null. */
function askFolderName(layer: DialogLayer, make: (name: string) => Promise<string>) {
  return layer.show<string | null>((close) => {
    const note = element('p', { className: 'note', role: 'alert' });
    const name = element('input', { type: 'text', value: 'New folder', spellcheck: false });
    // Closes with the new path only on success; a refusal is shown and the name selected for
    // another try.
    const confirm = () =>
      make(name.value.trim()).then(close, (error: Error) => {
        note.textContent = error.message;
        name.select();
      });
    return {
      label: 'New folder',
      className: 'message',
      focus: name,
      selected: name.value.length,
      cancelled: null,
      // Only in the field: on a focused button Enter already presses that button, and Cancel must
      // not create a folder.
      onKey: (event) => void (event.key === 'Enter' && name.matches(':focus') && confirm()),
      children: [
        element('h2', {}, 'New folder'),
        element('div', { className: 'fields' }, element('label', {}, 'Name', name)),
        note,
        element(
          'div',
          { className: 'buttons' },
          element('button', { type: 'button', onclick: () => close(null) }, 'Cancel'),
          element('button', { type: 'button', className: 'primary', onclick: confirm }, 'Create'),
        ),
      ],
    };
  });
}

/**
 * "Text" with txt and md reads "Text (.txt, .md)"; more than three extensions, or "*", leave the
 * name alone.
 */
const filterText = ({ name, extensions }: { name: string; extensions: string[] }) =>
  extensions.length > 3 || extensions.includes('*')
    ? name
    : `${name} (${extensions.map((each) => `.${each}`).join(', ')})`;

/** What a new name replaces: all but the extension. */
const stemLength = (name: string) => (name.includes('.') ? name.lastIndexOf('.') : name.length);

/**
 * Splits at both separators, so paths of Windows and of other systems both work.
 */
const nameOf = (path: string) => path.split(/[\\/]/).at(-1)!;

const dateFormat = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });
/**
 * A time of 0 or less counts as unknown and shows nothing.
 */
const dateText = (time: number) => (time > 0 ? dateFormat.format(time) : '');

function sizeText(bytes: number) {
  const units = ['bytes', 'KB', 'MB', 'GB', 'TB'];
  // Each unit is 2^10 of the one before: 1536 has a log2 of about 10.6, so step 1 and "1.5 KB".
  // Small sizes skip the logarithm, which is -Infinity for 0, and anything larger stays in TB.
  const step = bytes < 1024 ? 0 : Math.min(4, Math.floor(Math.log2(bytes) / 10));
  const size = bytes / 1024 ** step;
  return `${size.toFixed(step > 0 && size < 10 ? 1 : 0)} ${units[step]}`;
}
