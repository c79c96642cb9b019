/** Which modals are open and in what order. The one shown or raised last lies in front. */
import { command } from '../../core/command';
import { emitter } from '../../core/emitter';
import { observable } from '../../core/observable';

export const VIEWER_ID = 'inapp-a4-viewer-modal';

const BASE_LEVEL = 9600;
const VIEWER_LEVEL = 99990;
/** Below the floating panels, the dialogs and the toasts. */
const HIGHEST_LEVEL = 99993;

/** The ids of the open modals, from back to front. */
export const openModals = observable<readonly string[]>([]);
export const modalClosed = emitter<string>();
/** The router is about to open the modal of this id. */
export const modalOpening = emitter<string>();

export const isModalOpen = (id: string) => openModals.get().includes(id);

/** When the first half of a double click has opened or closed a modal, the second would hit something else. */
function swallowRepeatedClick() {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const swallow = (event: MouseEvent) => {
    // A first click begins a new gesture. Not `mousedown`: a drag handle suppresses that event.
    if (event.detail < 2) return listening.abort();
    event.preventDefault();
    event.stopPropagation();
  };
  window.addEventListener('click', swallow, options);
  window.addEventListener('dblclick', swallow, options);
}

/** Levels follow from the order, so they never grow with the time that the page has been open. */
function setOrder(ids: readonly string[]) {
  let level = BASE_LEVEL;
  for (const id of ids) {
    level = id === VIEWER_ID ? VIEWER_LEVEL : Math.min(level + 2, HIGHEST_LEVEL);
    document.getElementById(id)?.style.setProperty('z-index', String(level), 'important');
  }
  if (ids.length !== openModals.get().length) swallowRepeatedClick();
  if (ids.length) document.body.dataset['modalOpen'] = ids.join(' ');
  else delete document.body.dataset['modalOpen'];
  openModals.set(ids);
}

const without = (id: string) => openModals.get().filter((each) => each !== id);

export const bringModalToFront = command('bringModalToFront', (modal: string | Element | null) => {
  const id = typeof modal === 'string' ? modal : modal?.id;
  if (id && isModalOpen(id)) setOrder([...without(id), id]);
});

let classObserver: MutationObserver | undefined;

/** The class `hidden` is the public sign of a closed modal, so whoever toggles it opens or closes it. */
export function observeBackdrop(backdrop: HTMLElement) {
  classObserver ??= new MutationObserver(followClassChanges);
  classObserver.observe(backdrop, { attributeFilter: ['class'] });
}

function followClassChanges(records: MutationRecord[]) {
  for (const backdrop of new Set(records.map(({ target }) => target as HTMLElement))) {
    if (backdrop.classList.contains('hidden')) closeModal(backdrop.id);
    else showModal(backdrop.id);
  }
}

function setHidden(element: HTMLElement, isHidden: boolean) {
  const foreignChanges = classObserver?.takeRecords().filter(({ target }) => target !== element) ?? [];
  element.classList.toggle('hidden', isHidden);
  classObserver?.takeRecords();
  followClassChanges(foreignChanges);
}

/** Shows a modal in front of the others, without going through its opener. */
export function showModal(id: string) {
  const element = document.getElementById(id);
  if (!element) return;
  setHidden(element, false);
  if (element.classList.contains('modal-backdrop')) setOrder([...without(id), id]);
}

export const closeModal = command('closeModal', (id: string) => {
  const element = document.getElementById(id);
  if (element) setHidden(element, true);
  if (!isModalOpen(id)) return;
  setOrder(without(id));
  modalClosed.emit(id);
});

const openers = new Map<string, () => unknown>();

/** From now on `openModal(id)` calls this opener, which checks rights, prepares and calls `showModal`. */
export const routeModal = (id: string, opener: () => unknown) => void openers.set(id, opener);

/** Opens a modal by its id: through its opener if it has a route, else by showing it. */
command('openModal', (id: string): unknown => {
  if (!id) return undefined;
  modalOpening.emit(id);
  const opener = openers.get(id);
  return opener ? opener() : showModal(id);
});
