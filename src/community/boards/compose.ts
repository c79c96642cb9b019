/** Writing a post: the form's draft, its pictures, the clipboard, and where the post goes. */

import { writeLocal } from '../../core/device/local-storage';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { parseKoreanMoneyValue } from '../../korean/money/money';
import { createDraft, singleFlight } from '../../ui';
import { getOrCreateDeviceId } from '../records/author';
import { saySharing } from '../records/messages';
import {
  compressDataUrlOrBlobForCommunity,
  extractClipboardImagesAndText,
  uploadCommunityImageToCloud,
} from '../records/pictures';
import { savedNickname } from '../records/stores';
import type { Board } from './board';
import type { ComposeForm } from './kinds';
import type { CommunityPost } from './post';

export type Compose = ReturnType<typeof createCompose>;

/**
 * The class on the element is the one record of whether the form is open; no variable mirrors it.
 */
const isHidden = (box: HTMLElement) => box.classList.contains('hidden');

/**
 * Builds the writing side of one board. Pictures and pasted text flow into the draft; submit trims
 * a copy of it, lets the kind check it, and then either keeps the post on the device or uploads
 * its pictures and publishes it.
 */
export function createCompose(board: Board) {
  const { kind } = board;
  const { form, texts } = kind;
  const draft = createDraft<ComposeForm>({
    category: kind.otherCategory,
    region: form.region.value,
    subRegion: '',
    nickname: savedNickname(form.remembers.nickname),
    title: '',
    spec: '',
    price: '',
    contact: '',
    url: '',
    text: '',
    visibility: 'public',
    images: [],
  });
  // Looked up anew on each call and null on a page without the form, so callers must allow for
  // that.
  const box = () => document.getElementById(kind.places.form);
  // The second entry does nothing when first called but return the step that closes the form.
  holds([draft.keep, () => () => void toggle(false)]);

  /** True when the page has the form. */
  function toggle(show?: boolean): boolean {
    const element = box();
    if (!element) return false;
    // Without an argument the form flips: hidden becomes shown, shown becomes hidden.
    const isShown = typeof show === 'boolean' ? show : isHidden(element);
    // Must be worked out before the class changes below. It is true only on the way from hidden to
    // shown, so a toggle(true) from takeFiles or paste on an open form leaves the chosen region,
    // category and focus alone.
    const opens = isShown && isHidden(element);
    element.classList.toggle('hidden', !isShown);
    if (!opens) return true;
    // Whoever looks at one region or category writes for it.
    const { category, region } = board.state.get();
    // "all" is a filter and no place to write for, and a board without a region bar has no region
    // to take over.
    if (kind.places.regions && region !== 'all') draft.set({ region });
    // Filters such as "all" or "my_private" are no keys of the categories, so they leave the
    // draft's category as it is.
    if (Object.hasOwn(kind.categories, category)) draft.set({ category });
    requestAnimationFrame(() => document.getElementById(`${form.prefix}-title`)?.focus());
    return true;
  }

  /** Takes as many as there is room for, and gives their number. */
  async function append(pictures: readonly (string | Blob)[]): Promise<number> {
    if (!pictures.length) return 0;
    // With 3 pictures in a lounge draft that may hold 4, room is 1, and of three new ones the
    // first is taken.
    const room = form.mostImages - draft.get().images.length;
    if (room <= 0 && texts.tooManyImages) showToast(texts.tooManyImages, 'warn');
    // A negative end would make slice count from the back and let pictures through, hence the
    // floor of 0.
    const taken = pictures.slice(0, Math.max(0, room));
    // One after the other, so the pictures land in the order given.
    for (const picture of taken) {
      const image = await compressDataUrlOrBlobForCommunity(picture);
      // The draft is read again after the wait, since pictures may have been added or removed
      // meanwhile; the slice holds the limit even when two calls overlap.
      if (image) draft.set({ images: [...draft.get().images, image].slice(0, form.mostImages) });
    }
    return taken.length;
  }

  async function takeFiles(files: Iterable<File>): Promise<void> {
    // Drops can bring files of other kinds. If no picture is left, the form isn't even opened.
    const pictures = [...files].filter(({ type }) => type.startsWith('image/'));
    if (!pictures.length) return;
    toggle(true);
    const count = await append(pictures);
    if (count) showToast(texts.imagesAdded(count), 'success');
  }

  function takeText(text: string): void {
    const { text: present, url } = draft.get();
    // Only a text that is one web address without spaces goes to the site field, and only if the
    // board shows that field and it is still empty. Anything else joins the body below what is
    // already there.
    if (form.labels.url && !url && /^https?:\/\/\S+$/i.test(text)) {
      draft.set({ url: text });
      showToast('🔗 클립보드 인터넷 주소(URL)를 참고 사이트 칸에 붙여넣었습니다!', 'success');
      return;
    }
    draft.set({ text: present ? `${present}\n${text}` : text });
    showToast(texts.textPasted, 'success');
  }

  async function paste(): Promise<void> {
    toggle(true);
    const { images, text } = await extractClipboardImagesAndText();
    // Pictures win: text copied along with them is ignored.
    if (images.length) {
      const count = await append(images);
      // Nothing was taken, so neither the category changes nor is a success told.
      if (!count) return;
      // Read after append. The category tested next exists in the lounge alone, where a new form
      // starts with it.
      const { category, price } = draft.get();
      // A screenshot without a price is a tip.
      if (category === 'price_material' && !parseKoreanMoneyValue(price))
        draft.set({ category: 'field_tip' });
      showToast(texts.imagesPasted(count), 'success');
    } else if (text) takeText(text);
    else showToast(texts.nothingToPaste, 'warn');
  }

  // Works on a copy, so the fields on screen keep their spaces while the check sees a field of
  // mere blanks as empty.
  function written(): ComposeForm {
    const given = draft.get();
    const trimmed = Object.entries(given).map(([key, value]) => [
      key,
      typeof value === 'string' ? value.trim() : value,
    ]);
    return Object.fromEntries(trimmed);
  }

  /** The gallery's private side is a scrapbook, which has no author and no place. */
  const isScrap = ({ visibility }: ComposeForm) => kind.source === 'gallery' && visibility === 'private';

  function newPost(given: ComposeForm, images: string[]): CommunityPost {
    // One id serves as both row and post id. The board's own fields are spread in last and would
    // win over a common one of the same name.
    const id = uuid();
    return {
      rowUuid: id,
      postId: id,
      category: given.category,
      title: given.title,
      region: given.region || (isScrap(given) ? '' : form.region.value),
      nickname: given.nickname || form.nobody[given.visibility],
      images,
      visibility: given.visibility,
      authorDeviceId: getOrCreateDeviceId(),
      likes: 1,
      createdAt: now(),
      isSeed: false,
      ...form.post(given),
    };
  }

  // Takes the finished post rather than the form, so a field left empty is remembered with the
  // fallback that newPost put in.
  function remember({ nickname, region }: CommunityPost): void {
    writeLocal(form.remembers.nickname, nickname);
    if (form.remembers.region) writeLocal(form.remembers.region, region);
  }

  /** Uploads the pictures and shares the post; undefined when the device refuses it. */
  async function share(post: CommunityPost): Promise<CommunityPost | undefined> {
    const images: string[] = [];
    for (const image of post.images) {
      // Pictures go up in turn, which keeps the cover first. One that yields no stored address is
      // left out, and the post goes on without it.
      const stored = await uploadCommunityImageToCloud(image, kind.source);
      if (stored) images.push(stored);
    }
    const shared = { ...post, images };
    const isShared = await board.publish(shared);
    // Only undefined means not stored. A false from board.publish still counts as success here and
    // merely changes what saySharing tells.
    if (isShared === undefined) return undefined;
    saySharing(isShared, post.title, texts.savedPublic(post));
    return shared;
  }

  async function publish(given: ComposeForm): Promise<boolean> {
    const post = newPost(given, [...given.images]);
    remember(post);
    return (await share(post)) !== undefined;
  }

  // The private way uploads nothing: the pictures stay in the post as the draft held them. A
  // refusal returns before anything is remembered or redrawn.
  function keep(given: ComposeForm): boolean {
    const post = newPost(given, [...given.images]);
    if (!board.keepPrivate(post)) return false;
    if (!isScrap(given)) remember(post);
    board.rebuild();
    showToast(texts.savedPrivate(post.title), 'success');
    return true;
  }

  // Publishing waits for uploads, and newPost draws a fresh id each time, so two overlapping runs
  // would store one draft as two posts.
  const submit = singleFlight(async (): Promise<void> => {
    const given = written();
    const problem = form.check(given);
    if (problem) return showToast(problem, 'warn');
    const isStored = given.visibility === 'private' ? keep(given) : await publish(given);
    // What couldn't be stored stays in the form.
    if (!isStored) return;
    // Category, region, detailed region, nickname and visibility stay, ready for the next post.
    draft.set({ title: '', spec: '', price: '', contact: '', url: '', text: '', images: [] });
    toggle(false);
  });

  return {
    board,
    draft,
    toggle,
    takeFiles,
    paste,
    submit,
    share,
    hasBox: () => box() !== null,
    // Goes by position and sets a new array; the draft's images are readonly and are replaced, not
    // changed in place.
    removeImage: (index: number) => draft.set({ images: draft.get().images.filter((_, i) => i !== index) }),
    clearImages: () => draft.set({ images: [] }),
    /** Makes a picture the first, which is the cover. */
    promoteImage(index: number) {
      const { images } = draft.get();
      // The first picture and an index outside the list both end in undefined and change nothing.
      // Otherwise [a, b, c] with index 2 becomes [c, a, b].
      const image = index > 0 ? images[index] : undefined;
      if (!image) return;
      draft.set({ images: [image, ...images.filter((_, i) => i !== index)] });
      showToast('⭐ 선택한 사진을 갤러리 대표 썸네일로 변경했습니다!');
    },
  };
}
