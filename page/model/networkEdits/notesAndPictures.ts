/*
 * Edits what accompanies the nodes: notes, pictures, structures, annotations and the settings for
 * checking entries. Most actions describe their change as a function from the old network or model
 * to the new one and pass it to editNetwork, editNetworks or editModel. These run the change on
 * the current state and store the outcome unless it is the same object as before. So the helpers
 * must return what they were given when there is nothing to change. The store's update function
 * depends on the kind of edit: text being written, an ordinary change or derived values.
 */
import type { Annotation, EntryValidation, Model, Network } from '../../../common/document/documentTypes';
import { withNetwork } from '../document/modelLookUps';
import type { StoreTools } from '../store/storeActions';
import { nextNonce } from '../store/storeRecords';
import { withMembers } from './editedNodes';

/**
 * What hangs on a network or on the model beside its nodes; no result depends on it. Texts are stored with every
 * letter, also while a calculation runs.
 */
export interface NoteActions {
  setNetworkNotes(networkId: string, text: string): void;
  /** A blank text removes it. */
  setModelAbout(text: string): void;
  putModelImage(imageId: string, image: string): void;
  putModelStructures(structures: Record<string, unknown>): void;
  setEntryValidationEnabled(networkId: string, enabled: boolean): void;
  setEntryValidationEnabledAll(enabled: boolean): void;
  /** The case that entries are checked against; without a network in every one. */
  setEntryReferenceCase(caseId?: string | null, networkId?: string | null): void;
  clearEntryBounds(networkId: string): void;
  /** The networks with bounds that were derived for them; false when the change was refused. */
  putDerivedBounds(networks: Network[]): boolean;
  addAnnotation(networkId: string, note: Annotation): void;
  updateAnnotation(networkId: string, noteId: string, changes: Partial<Annotation>): void;
  deleteAnnotation(networkId: string, noteId: string): void;
  /** On the model map, as the next two. */
  addModelAnnotation(note: Annotation): void;
  updateModelAnnotation(noteId: string, changes: Partial<Annotation>): void;
  deleteModelAnnotation(noteId: string): void;
}

export function noteActions({ get, guardedUpdate, textUpdate, generatedUpdate }: StoreTools): NoteActions {
  /** With a key it is a text that is being written. */
  function editModel(change: (model: Model) => Model, textKey?: string) {
    // The change runs on the model as it is at the time of the call. An unchanged object ends the
    // action without an update.
    const { model } = get();
    const changed = change(model);
    if (changed === model) return;
    if (textKey) textUpdate(textKey, { model: changed });
    else guardedUpdate({ model: changed });
  }
  const editNetwork = (networkId: string, change: (network: Network) => Network, textKey?: string) =>
    editModel((model) => withNetwork(model, networkId, change), textKey);
  // Each step works on the model that the one before it returned, so the changes to all networks
  // are stored in a single update.
  const editNetworks = (change: (network: Network) => Network) =>
    editModel((model) => model.networks.reduce((changed, { id }) => withNetwork(changed, id, change), model));

  // Changes of just the text count as writing, under a key made from the note's id. With a
  // position beside it, the joined keys read "text,position" and it is an ordinary change.
  const updateAnnotation: NoteActions['updateAnnotation'] = (networkId, noteId, changes) =>
    editNetwork(
      networkId,
      (network) => withNote(network, noteId, (note) => ({ ...note, ...changes })),
      textKeyOf(noteId, changes),
    );
  const updateModelAnnotation: NoteActions['updateModelAnnotation'] = (noteId, changes) =>
    editModel(
      (model) => withNote(model, noteId, (note) => ({ ...note, ...changes })),
      textKeyOf(noteId, changes),
    );

  return {
    setNetworkNotes(networkId, description) {
      // A missing description equals an empty text, so opening and leaving an empty field stores
      // nothing.
      editNetwork(
        networkId,
        (network) => ((network.description ?? '') === description ? network : { ...network, description }),
        `notes of ${networkId}`,
      );
    },
    setModelAbout(text) {
      // Spaces alone count as blank, but a text with letters is stored with its outer spaces.
      const about = text.trim() ? text : undefined;
      editModel((model) => (model.about === about ? model : withMembers(model, { about })), 'about');
    },
    putModelImage(imageId, image) {
      // A picture with the same id is replaced, so a new one needs an id from nextImageId.
      editModel((model) => ({ ...model, images: { ...model.images, [imageId]: image } }));
    },
    putModelStructures(structures) {
      // Merged by key: structures given here replace those of the same key, and the others stay.
      editModel((model) => ({ ...model, structures: { ...model.structures, ...structures } }));
    },
    setEntryValidationEnabled(networkId, enabled) {
      editNetwork(networkId, (network) => withEntryChecks(network, { enabled }));
    },
    setEntryValidationEnabledAll(enabled) {
      editNetworks((network) => withEntryChecks(network, { enabled }));
    },
    setEntryReferenceCase(caseId, networkId) {
      // Null and undefined both take the reference case away.
      const change = (network: Network) => withEntryChecks(network, { referenceCase: caseId ?? undefined });
      if (networkId) editNetwork(networkId, change);
      else editNetworks(change);
    },
    clearEntryBounds(networkId) {
      // Removes the bounds on the nodes together with the record of how they were derived. Other
      // settings, such as whether checking is enabled, stay.
      editNetwork(networkId, (network) => {
        const none = { calibratedAt: undefined, basis: undefined, signature: undefined };
        // Taking the bounds off builds new node objects even where there were none. This check
        // keeps the old network then, so that clearing twice is no second change.
        const bounded = network.nodes.some(({ entryBounds }) => entryBounds);
        const nodes = network.nodes.map(({ entryBounds, ...node }) => node);
        const cleared = bounded ? { ...network, nodes } : network;
        return network.entryValidation ? withEntryChecks(cleared, none) : cleared;
      });
    },
    // The list takes the place of the model's whole list of networks, so the caller must pass
    // those without new bounds too.
    putDerivedBounds: (networks) => generatedUpdate({ model: { ...get().model, networks } }),
    // The note and the request to focus it go in one update, which is why this does not use
    // editNetwork. If no network was changed, no focus is asked for either.
    addAnnotation(networkId, note) {
      const { model, focusRequest } = get();
      const changed = withNetwork(model, networkId, (network) => withNewNote(network, note));
      const nonce = nextNonce(focusRequest);
      if (changed !== model) guardedUpdate({ model: changed, focusRequest: { id: note.id, nonce } });
    },
    updateAnnotation,
    deleteAnnotation(networkId, noteId) {
      editNetwork(networkId, (network) => withoutNote(network, noteId));
    },
    // On the map the focus has a request of its own, apart from the one for nodes and notes inside
    // a network.
    addModelAnnotation(note) {
      const { model, focusNetworkRequest } = get();
      const nonce = nextNonce(focusNetworkRequest);
      guardedUpdate({ model: withNewNote(model, note), focusNetworkRequest: { id: note.id, nonce } });
    },
    updateModelAnnotation,
    deleteModelAnnotation(noteId) {
      editModel((model) => withoutNote(model, noteId));
    },
  };
}

/** Moving a note or colouring it is no writing. */
const textKeyOf = (noteId: string, changes: Partial<Annotation>) =>
  Object.keys(changes).join() === 'text' ? `text of ${noteId}` : undefined;

/** "img-<n>", not yet among the model's pictures. */
export function nextImageId({ images = {} }: Pick<Model, 'images'>): string {
  // Starts one above the number of pictures and goes up past ids in use: with img-1 and img-3 it
  // tries img-3 and answers img-4.
  let n = Object.keys(images).length + 1;
  while (Object.hasOwn(images, `img-${n}`)) n++;
  return `img-${n}`;
}

/**
 * The model and a network both fit this type, so the same three helpers serve the map and the
 * networks.
 */
type WithNotes = { annotations?: Annotation[] };

function withNewNote<T extends WithNotes>(owner: T, note: Annotation): T {
  return { ...owner, annotations: [...(owner.annotations ?? []), note] };
}

function withNote<T extends WithNotes>(
  owner: T,
  noteId: string,
  change: (note: Annotation) => Annotation,
): T {
  // An unknown id returns the owner itself, which the callers take as no change.
  if (!owner.annotations?.some(({ id }) => id === noteId)) return owner;
  return {
    ...owner,
    annotations: owner.annotations.map((note) => (note.id === noteId ? change(note) : note)),
  };
}

function withoutNote<T extends WithNotes>(owner: T, noteId: string): T {
  // Equal lengths mean that nothing was removed, which also covers an owner without any notes.
  // Removing the last note leaves an empty list.
  const annotations = owner.annotations?.filter(({ id }) => id !== noteId);
  return annotations?.length === owner.annotations?.length ? owner : { ...owner, annotations };
}

/**
 * Just the keys in the changes are compared, and a missing setting equals undefined. Enabling
 * checks that are already enabled thus returns the same network, while a new reference case is
 * merged with the other settings.
 */
function withEntryChecks(network: Network, changes: Partial<EntryValidation>): Network {
  const { entryValidation = {} } = network;
  const isSame = (Object.keys(changes) as (keyof EntryValidation)[]).every(
    (key) => changes[key] === entryValidation[key],
  );
  return isSame ? network : { ...network, entryValidation: withMembers(entryValidation, changes) };
}
