/** The decoded pictures of the cards. */
import { showToast } from '../../core/toast';
import { drawScaled } from '../../core/values/compress';
import type { Picture } from './canvas';

/** As wide as the widest card: drawing a phone's photo in full with every keystroke would take too long. */
const LARGEST_SIDE = 1600;

/** Nothing when it can't be read. */
export const readCardPicture = (source: string | Blob): Promise<Picture | undefined> =>
  drawScaled(source, { maxDim: LARGEST_SIDE }).catch(() => undefined);

const known = new Map<string, Promise<Picture | undefined>>();

/** The same picture for the same source, until `forgetCardPictures`. A failure is tried again the next time. */
export function cardPicture(source: string): Promise<Picture | undefined> {
  if (!source) return Promise.resolve(undefined);
  let picture = known.get(source);
  if (!picture) {
    picture = readCardPicture(source).then((read) => {
      if (!read) known.delete(source);
      return read;
    });
    known.set(source, picture);
  }
  return picture;
}

/** They take some megabytes each. */
export const forgetCardPictures = () => known.clear();

export function warnOfMissing(names: readonly string[]): void {
  if (names.length)
    showToast(`사진을 불러오지 못했습니다: ${names.join(', ')}. 인터넷 연결을 확인해 주세요.`, 'warn');
}
