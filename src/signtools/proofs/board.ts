/** The proof board: its drafts, and how their card is to look. It lives as long as the page; nothing is stored. */
import { followRenames } from '../../books/party/rename';
import { firmName, getQuoteSupplierConfig } from '../../books/profile';
import { command } from '../../core/command';
import { encodeAhead } from '../../core/device/stored-pictures';
import { watchDesk } from '../../core/user/desk';
import { hasFinancePermission } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { createDraft } from '../../ui/forms/draft';
import { newCanvas, type Picture } from '../drawing/canvas';
import { cardFontsLoaded } from '../drawing/fonts';
import { cardPicture, readCardPicture } from '../drawing/pictures';
import { drawProofCard } from './card';
import { isFilledBy } from './dimensions';
import { DEFAULT_OPTIONS, type ProofCard, type ProofDraftItem, type ProofFit } from './sheet';
import { DPS_LAYOUTS, LEGACY_DPS_THEME_MAP, type ProofLayoutId, themeOf } from './themes';

export const PROOF_MODAL = 'design-proof-studio-modal';

export const FIRST_STAGE = '1차 시안 제안';

export const dpsState = createDraft({
  themeId: 'royal_navy',
  layoutId: 'hero_single' as ProofLayoutId,
  linkedEventId: '',
  items: [] as ProofDraftItem[],
  fit: 'contain_mat' as ProofFit,
  stage: FIRST_STAGE,
  client: '',
  date: '',
  title: '',
  notice: '',
  showsDimensions: true,
  showsSpecs: true,
  showsConfirmation: true,
  showsPrices: false,
});
followRenames(dpsState, 'client', 'title');
export type ProofBoard = ReturnType<typeof dpsState.get>;

/**
 * Old theme ids are translated to current ones. An id the map doesn't know is stored unchanged and
 * is resolved by themeOf when the card is drawn.
 */
export const selectDpsTheme = command('selectDpsTheme', (id: string) =>
  dpsState.set({ themeId: LEGACY_DPS_THEME_MAP.get(id) ?? id }),
);

export const selectDpsLayout = command('selectDpsLayout', (id: string): void => {
  // An id that isn't among the layouts is ignored and leaves the board as it was.
  const layout = DPS_LAYOUTS.find((each) => each.id === id);
  if (layout) dpsState.set({ layoutId: layout.id });
});

// --- Drafts ---

export type DraftFields = Partial<Pick<ProofDraftItem, 'label' | 'spec' | 'material' | 'qty' | 'price'>>;
type NewDraft = DraftFields & Pick<ProofDraftItem, 'isAnnotated'>;

const THUMBNAIL = { width: 128, height: 108 };

function thumbnailOf(picture: Picture): string {
  // Fits the picture into 128 × 108 and never enlarges it. One of 1280 × 540 gets a scale of 0.1
  // and becomes 128 × 54. The floor of 1 px below keeps a very long, thin picture from getting a
  // canvas without a height or width.
  const scale = Math.min(1, THUMBNAIL.width / picture.width, THUMBNAIL.height / picture.height);
  const { canvas, context } = newCanvas({
    width: Math.max(1, Math.round(picture.width * scale)),
    height: Math.max(1, Math.round(picture.height * scale)),
  });
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/png');
}

const defaultLabel = (position: number) => DEFAULT_OPTIONS[position] ?? `시안 #${position + 1}`;

function newDraft(imgObj: Picture, position: number, fields: NewDraft): ProofDraftItem {
  // Starts on the full picture as soon as the draft is made; the draft's own dataUrl is merely the
  // small thumbnail.
  encodeAhead(imgObj);
  // Label and quantity use ||, so an empty text gets the default too. Spec, material and price use
  // ??, so an empty text stays empty.
  return {
    id: `dps_${Date.now()}_${Math.random().toString(36).slice(2, 6)}`,
    label: fields.label || defaultLabel(position),
    spec: fields.spec ?? '',
    material: fields.material ?? '',
    qty: fields.qty || '1식',
    price: fields.price ?? '',
    isAnnotated: fields.isAnnotated,
    dataUrl: thumbnailOf(imgObj),
    imgObj,
  };
}

/** The layout that shows this many drafts, unless the user has chosen one for any number. */
function layoutFor(count: number, layoutId: ProofLayoutId): ProofLayoutId {
  // The single and the paired layout count as automatic and follow the number of drafts: one gives
  // hero_single, two ab_compare, three multi_grid. Once at multi_grid the board stays there,
  // because that value is returned unchanged.
  if (layoutId !== 'hero_single' && layoutId !== 'ab_compare') return layoutId;
  if (count === 1) return 'hero_single';
  return count === 2 ? 'ab_compare' : 'multi_grid';
}

/** False when the picture can't be read. */
export async function appendDpsDraftItem(source: string | Blob, fields: NewDraft = {}): Promise<boolean> {
  // Must be taken before the await, so that a change of desk while the picture is being read can
  // be noticed.
  const isSameDesk = watchDesk();
  const picture = await readCardPicture(source);
  if (!picture) return false;
  // The draft is dropped, yet the answer is true, because false is kept for pictures that couldn't
  // be read.
  if (!isSameDesk()) return true;
  // Read after the await. Taken earlier, the list could be out of date, and drafts added in the
  // meantime would be lost.
  const { items, layoutId } = dpsState.get();
  dpsState.set({
    items: [...items, newDraft(picture, items.length, fields)],
    layoutId: layoutFor(items.length + 1, layoutId),
  });
  return true;
}

/** The new drafts take the place of the old ones when they are there, and not before. Returns how many came. */
export async function replaceDrafts(
  drafts: readonly (DraftFields & { source: string; isSitePhoto?: boolean })[],
  isWanted = () => true,
): Promise<number> {
  const pictures = await Promise.all(drafts.map(({ source }) => readCardPicture(source)));
  // Pairs pictures and fields by position before leaving out unreadable ones, so a gap doesn't
  // shift the fields onto the wrong picture. Labels are then numbered by the drafts that remain.
  const read = drafts.flatMap((fields, i) => (pictures[i] ? [{ fields, picture: pictures[i] }] : []));
  // Returns before the board is touched, so the old drafts stay when nothing could be read or the
  // result is no longer wanted.
  if (!read.length || !isWanted()) return 0;
  const items = read.map(({ fields, picture }, position) => {
    // A site photo counts as annotated unless the picture is filled by its spec. Such a draft gets
    // no dimension lines on the card.
    const isAnnotated = fields.isSitePhoto && !isFilledBy(picture, fields.spec ?? '');
    return newDraft(picture, position, { ...fields, isAnnotated });
  });
  // The origin 'loaded' keeps these drafts out of ownDrafts, which counts items of origin 'user'
  // alone.
  dpsState.set({ items, layoutId: layoutFor(read.length, dpsState.get().layoutId) }, 'loaded');
  return read.length;
}

/** How many drafts the user has added or described. */
export const ownDrafts = () => (dpsState.originOf('items') === 'user' ? dpsState.get().items.length : 0);

export const updateDpsItemField = command(
  'updateDpsItemField',
  (index: number, field: keyof DraftFields, text: string): void => {
    const { items } = dpsState.get();
    const item = items[index];
    // Makes a new array and a new item instead of changing the old ones. The check on `item` is
    // needed, because `with` throws for a position outside the list.
    if (item) dpsState.set({ items: items.with(index, { ...item, [field]: text }) });
  },
);

export const moveDpsItem = command('moveDpsItem', (index: number, direction: -1 | 1): void => {
  const { items } = dpsState.get();
  // At either end the neighbour is undefined and nothing moves. Otherwise the two change places:
  // [A, B, C] with index 0 and direction 1 becomes [B, A, C].
  const [item, neighbour] = [items[index], items[index + direction]];
  if (item && neighbour) dpsState.set({ items: items.with(index, neighbour).with(index + direction, item) });
});

/**
 * The layout isn't adapted here, unlike when drafts are added.
 */
export const removeDpsItem = command('removeDpsItem', (index: number) =>
  dpsState.set({ items: dpsState.get().items.filter((_, at) => at !== index) }),
);
export const clearAllDpsItems = command('clearAllDpsItems', () => dpsState.set({ items: [] }));

// --- The card ---

function cardOf(board: ProofBoard, logo: Picture | undefined): ProofCard {
  const { telFax } = getQuoteSupplierConfig();
  // The board is spread first so that the values below replace its own. The default texts reach
  // the card alone; the board keeps its blank fields. Prices need both the board's setting and the
  // user's finance right, which is checked anew for each drawing.
  return {
    ...board,
    theme: themeOf(board.themeId),
    layout: board.layoutId,
    client: board.client.trim() || '귀사 (발주처)',
    date: board.date || today(),
    title: board.title.trim() || '간판 · 사인물 디자인 시안 제안서',
    notice: board.notice.trim(),
    showsPrices: board.showsPrices && hasFinancePermission(),
    firm: firmName(),
    phone: telFax.trim(),
    logo,
  };
}

/** Draws nothing when it is no longer wanted by the time that logo and fonts are there. */
export async function renderDesignProofPreview(
  canvas: HTMLCanvasElement,
  board: ProofBoard,
  isWanted = () => true,
): Promise<void> {
  // The serif face is loaded just for themes that use it. A canvas doesn't redraw itself when a
  // font arrives late, so the fonts must be there before drawing.
  const fonts = themeOf(board.themeId).isSerif
    ? (['sans', 'mono', 'serif'] as const)
    : (['sans', 'mono'] as const);
  const [logo] = await Promise.all([
    cardPicture(getQuoteSupplierConfig().logoDataUrl),
    cardFontsLoaded(...fonts),
  ]);
  // Asked after the wait, so a slow, outdated call doesn't paint over a newer preview on the same
  // canvas.
  if (isWanted()) drawProofCard(canvas, cardOf(board, logo));
}
