/** What stands on a proof card, and where. All measures are pixels of the finished picture. */
import { clamp } from '../../core/values/numbers';
import { aspectOf, type Box, type Picture } from '../drawing/canvas';
import type { ProofLayoutId, ProofTheme } from './themes';

/**
 * The texts stay as they were typed, and empty ones get their substitute just when the table is
 * drawn. The proportions of imgObj decide how much height the draft receives.
 */
export interface ProofDraftItem {
  id: string;
  label: string;
  /** The size, as typed. */
  spec: string;
  material: string;
  qty: string;
  price: string;
  /** A photo that shows more than the sign, whose size isn't that of the whole picture. */
  isAnnotated?: boolean;
  /** A small copy, for lists. */
  dataUrl: string;
  imgObj: Picture;
}

export type ProofFit = 'contain_mat' | 'contain_white' | 'contain_dark' | 'cover';

export interface ProofCard {
  theme: ProofTheme;
  layout: ProofLayoutId;
  fit: ProofFit;
  stage: string;
  client: string;
  date: string;
  title: string;
  notice: string;
  showsDimensions: boolean;
  showsSpecs: boolean;
  showsConfirmation: boolean;
  showsPrices: boolean;
  firm: string;
  phone: string;
  logo?: Picture;
  items: readonly ProofDraftItem[];
}

/**
 * Empty, unreadable and negative prices all count as 0, which the table takes as "no price".
 * Digits must come without commas: "1850000" gives 1850000, "1,850,000" gives 0.
 */
export const priceOf = ({ price }: ProofDraftItem) => Math.max(0, Number(price) || 0);

/** A안, 2안, OPTION B */
const ALTERNATIVE =
  /(?<![\p{L}\d])(?:(?:[A-Z]|\d)\s?안(?!\p{L})|(?:OPTION|옵션|시안)\s?[A-Z\d](?![\p{L}\d]))/iu;

/** What the first two drafts are called until somebody names them. */
export const DEFAULT_OPTIONS = ['OPTION A (A안)', 'OPTION B (B안)'];

/** The customer takes one of them, so their sum is nobody's price. Default names alone don't say so. */
export function hasAlternatives({ layout, items }: Pick<ProofCard, 'layout' | 'items'>): boolean {
  if (layout === 'ab_compare') return true;
  // exec stops at the first match, so "OPTION A (A안)" counts once, as OPTION A. Labels that name
  // no option drop out.
  const found = items.map(({ label }) => ALTERNATIVE.exec(label)).filter((match) => match !== null);
  const options = new Set(found.map(([option]) => option.toUpperCase()));
  // Two different options are needed, and at least one label that somebody wrote: "A안 전면간판" with
  // "A안 돌출간판" names one option, so these are parts of one order and their sum is shown.
  return options.size > 1 && found.some(({ input }) => !DEFAULT_OPTIONS.includes(input));
}

export interface ProofCardSlot extends Box {
  /** The height of the part with the picture. */
  imgH: number;
  item: ProofDraftItem;
  idx: number;
  roleTag: string;
}

/**
 * Themes with a frame or margins of their own, by theme id; the rest use PLAIN. The header is
 * equally high on both widths.
 */
const FRAMED: Record<
  string,
  { inset: number; padX: number; header: number; phoneInset: number; phonePadX: number }
> = {
  editorial_serif: { inset: 44, padX: 86, header: 215, phoneInset: 34, phonePadX: 66 },
  arch_blueprint: { inset: 18, padX: 46, header: 148, phoneInset: 18, phonePadX: 48 },
  sage_stone: { inset: 0, padX: 64, header: 216, phoneInset: 0, phonePadX: 48 },
};
const PLAIN = { inset: 0, padX: 64, header: 192, phoneInset: 0, phonePadX: 48 };

/**
 * Placing, tables and the total size all take their measures from here, so that they agree. A
 * plain theme gives 1600 - 2 × 64 = 1472 of inner width, and 1080 - 2 × 48 = 984 in the phone
 * layout.
 */
export function geometryOf({ theme, layout }: Pick<ProofCard, 'theme' | 'layout'>) {
  const isPhone = layout === 'kakao_mobile';
  const own = FRAMED[theme.id] ?? PLAIN;
  const width = isPhone ? 1080 : 1600;
  const padX = isPhone ? own.phonePadX : own.padX;
  return {
    isPhone,
    width,
    padX,
    innerW: width - 2 * padX,
    inset: isPhone ? own.phoneInset : own.inset,
    headerH: own.header,
  };
}
export type Geometry = ReturnType<typeof geometryOf>;

/** One wide card with its specification beside it. */
export const isSwissSplit = ({ theme, layout, items }: ProofCard) =>
  theme.id === 'swiss_minimal' && layout === 'hero_single' && items.length > 0;

/** Table and approval in one frame, as on a construction drawing. */
export const hasBlueprintFooter = ({ theme, layout, items, showsSpecs, showsConfirmation }: ProofCard) =>
  theme.id === 'arch_blueprint' &&
  layout !== 'kakao_mobile' &&
  (showsSpecs || showsConfirmation) &&
  items.length > 0;

const isPortrait = ({ imgObj }: ProofDraftItem) => aspectOf(imgObj) < 0.85;

interface Placed {
  slots: ProofCardSlot[];
  /** What the drafts take under the header. */
  height: number;
}

/**
 * Slots are placed from the top of the whole picture, while the height counts from under the
 * header. The order of the cases matters: the Swiss card is also a hero_single, and would be
 * stacked if that were asked first.
 */
export function placeDrafts(card: ProofCard): Placed {
  const { theme, layout, items } = card;
  const { padX, innerW, headerH, isPhone } = geometryOf(card);
  const [first] = items;
  const caption = theme.id === 'arch_blueprint' ? 150 : 100;
  // The box is the picture with its caption below, so imgH is smaller than h by at least the
  // caption.
  const slot = (idx: number, box: Omit<Box, 'h'>, imgH: number, more = 0, roleTag = ''): ProofCardSlot => ({
    ...box,
    h: imgH + caption + more,
    imgH,
    item: items[idx]!,
    idx,
    roleTag,
  });
  if (!first) return { slots: [], height: 430 };
  if (isSwissSplit(card)) {
    const imgH = isPortrait(first) ? 640 : 540;
    const box = { x: padX, y: headerH + 8, w: innerW, h: imgH + 46 };
    return { slots: [{ ...box, imgH, item: first, idx: 0, roleTag: '' }], height: box.h + 24 };
  }

  function stacked(
    count: number,
    imageHeight: (item: ProofDraftItem) => number,
    tags: string[] = [],
  ): Placed {
    // Each draft moves y on by its height and a gap of 26, and the closing 8 shortens the last gap
    // to 18. Two drafts of 590 run from 192 to 1424, a height of 1224.
    let y = headerH;
    const slots = items.slice(0, count).map((item, idx) => {
      const placed = slot(idx, { x: padX, y, w: innerW }, Math.round(imageHeight(item)), 0, tags[idx]);
      y += placed.h + 26;
      return placed;
    });
    return { slots, height: y - headerH - 8 };
  }

  if (
    isPhone ||
    layout === 'banner_stack' ||
    layout === 'hero_single' ||
    (layout === 'mockup_elevation' && items.length <= 2)
  ) {
    // The limits keep extreme pictures from getting a strip or a tower. In hero_single a draft of
    // 1200 × 420 gets 1472 / 2.86, about 515; a square one counts as 1.05 and is then cut to 620.
    const [widest, tallest] = layout === 'banner_stack' ? [5.2, 1.8] : [3.2, 1.05];
    const placed = stacked(
      layout === 'hero_single' ? 1 : items.length,
      (item) =>
        isPortrait(item)
          ? isPhone
            ? 700
            : 650
          : clamp(innerW / clamp(aspectOf(item.imgObj), tallest, widest), 290, isPhone ? 680 : 620),
      layout === 'mockup_elevation'
        ? ['VIEW 01 · 현장 시공 시뮬레이션 (Mockup)', 'VIEW 02 · 정면 제작 도면 및 상세규격 (Artwork)']
        : [],
    );
    return { ...placed, height: Math.max(320, placed.height) };
  }

  if (layout === 'ab_compare') {
    // Drafts after the second get no slot here, though the table still lists them.
    const pair = items.slice(0, 2);
    const tags = ['OPTION A', 'OPTION B'];
    if (pair.length < 2 || pair.some(({ imgObj }) => aspectOf(imgObj) > 2.35)) {
      return stacked(
        2,
        (item) => (isPortrait(item) ? 580 : clamp(innerW / clamp(aspectOf(item.imgObj), 1.5, 4.5), 270, 490)),
        tags,
      );
    }
    const w = Math.floor((innerW - 28) / 2);
    // One portrait raises both pictures to 560, so that the captions stay level; slots[0] can then
    // speak for the pair's height.
    const imgH = pair.some(isPortrait) ? 560 : 480;
    const slots = pair.map((_, idx) =>
      slot(idx, { x: padX + idx * (w + 28), y: headerH, w }, imgH, 2, tags[idx]),
    );
    return { slots, height: slots[0]!.h + 18 };
  }

  // Two columns with 26 between them: (1472 - 26) / 2 = 723. One height for all pictures keeps the
  // rows even, and a single portrait raises every row.
  const w = Math.floor((innerW - 26) / 2);
  const imgH = items.some(isPortrait) ? 490 : 380;
  const rowHeight = imgH + caption + 26;
  const slots = items.map((_, idx) => {
    // The last index is even just when the number of drafts is odd: with three it is 2, which
    // starts a row and takes the full width.
    const isAlone = idx === items.length - 1 && idx % 2 === 0;
    const box = {
      x: padX + (idx % 2) * (w + 26),
      y: headerH + (idx >> 1) * rowHeight,
      w: isAlone ? innerW : w,
    };
    return slot(idx, box, imgH, 0, `0${idx + 1}`);
  });
  return { slots, height: Math.ceil(items.length / 2) * rowHeight - 8 };
}

/** The parts under the drafts; 0 for one that isn't there. */
export function sectionHeights(card: ProofCard) {
  const { theme, items, showsSpecs, showsPrices, showsConfirmation } = card;
  const isBlueprint = hasBlueprintFooter(card);
  // The head takes 56 and each draft 48, the ROW of the drawn table; these must change together.
  // Three drafts with prices need 56 + 144 + 48 = 248, where the last 48 are for the sum, also
  // when none is written.
  const rows = showsSpecs && items.length ? 56 + 48 * items.length + (showsPrices ? 48 : 0) : 0;
  const ownBox = theme.id === 'swiss_minimal' ? 126 : 164;
  // In the blueprint frame the approval stands beside the table, so it takes no height of its own,
  // but needs at least 210 for its checklist and signing box.
  return {
    table: isBlueprint ? Math.max(210, rows) : rows,
    confirmation: showsConfirmation && !isBlueprint ? ownBox : 0,
    footer: theme.id === 'editorial_serif' ? 92 : 70,
  };
}

export function sizeOfProof(card: ProofCard) {
  const { width, headerH } = geometryOf(card);
  const { table, confirmation, footer } = sectionHeights(card);
  // A gap belongs to its section: where the height is 0, the gap goes too.
  const sections = (table && table + 24) + (confirmation && confirmation + 22);
  return { width, height: headerH + placeDrafts(card).height + sections + footer };
}
