/** A post of the members' boards, and the rules by which posts are listed. */
import { isWebAddress } from '../../core/device/images';
import { wholeWon } from '../../core/values/money';
import { isOwn } from '../records/author';
import type { CommunityRecord } from '../records/cloud';
import { textOf } from '../records/stores';

export interface CommunityPost extends CommunityRecord {
  postId: string;
  category: string;
  title: string;
  nickname: string;
  region: string;
  images: string[];
  likes: number;
  createdAt: string;
  subRegion?: string;
  spec?: string;
  unitPrice?: number;
  /** Price or pay as it was typed. */
  priceText?: string;
  payText?: string;
  contact?: string;
  url?: string;
  /** The gallery calls its text `body`. */
  memo?: string;
  body?: string;
}

interface Category {
  label: string;
  color: string;
}
export type Categories = Readonly<Record<string, Category>>;

/**
 * 'data:text/html,x' and a 'javascript:' address are dropped, as is anything that isn't a string.
 */
const isPicture = (source: unknown): source is string =>
  typeof source === 'string' && (isWebAddress(source) || /^data:image\//i.test(source));

/** A post as it comes from a stranger. */
export function postOf(
  item: CommunityRecord & Record<string, unknown>,
  categories: Categories,
  other: string,
) {
  const category = textOf(item['category']);
  // Built field by field, so whatever else a stranger's item carries doesn't get into the post.
  // `Object.hasOwn` keeps a category such as 'toString' from matching an inherited name. Likes of
  // -4 become 0, and 3.7 becomes 3.
  const post: CommunityPost = {
    rowUuid: item.rowUuid,
    postId: item.postId!,
    category: Object.hasOwn(categories, category) ? category : other,
    title: textOf(item['title']),
    nickname: textOf(item.nickname),
    region: textOf(item['region']),
    images: Array.isArray(item['images']) ? item['images'].filter(isPicture) : [],
    likes: Math.max(0, Math.trunc(Number(item['likes']) || 0)),
    createdAt: textOf(item.createdAt),
    authorDeviceId: textOf(item.authorDeviceId),
    unitPrice: Math.max(0, wholeWon(item['unitPrice'])),
    visibility: 'public',
  };
  // An empty text leaves its key out altogether, so readers need only test whether the field is
  // there.
  for (const key of [
    'subRegion',
    'spec',
    'priceText',
    'payText',
    'contact',
    'url',
    'memo',
    'body',
  ] as const) {
    const text = textOf(item[key]);
    if (text) post[key] = text;
  }
  return post;
}

export const contentOf = ({ body, memo }: CommunityPost) => body || memo || '';
export const isPrivate = ({ visibility }: CommunityPost) => visibility === 'private';
/**
 * A private post counts as the member's own without a look at the device id: `mergePosts` marks
 * only the vault's posts as private.
 */
export const isMine = (post: CommunityPost) => isPrivate(post) || isOwn(post);

/** Private posts, then public ones, then the built-in ones: the first with an id counts. Members' newest first. */
export function mergePosts(
  vault: readonly CommunityPost[],
  cached: readonly CommunityPost[],
  seeds: readonly CommunityPost[],
): CommunityPost[] {
  // Nothing replaces an entry once it is set, so the order of the three loops below decides which
  // copy wins.
  const posts = new Map<string, CommunityPost>();
  const add = (post: CommunityPost, own: Partial<CommunityPost>) => {
    // A deleted post is skipped without taking its id, so a copy in a later list can still get in.
    if (post?.postId && !post.isDeleted && !posts.has(post.postId))
      posts.set(post.postId, { ...post, ...own });
  };
  for (const post of vault) add(post, { visibility: 'private', isSeed: false });
  for (const post of cached) add(post, { visibility: 'public', isSeed: false });
  for (const post of seeds) add(post, { isSeed: true });
  // `isSeed` counts as 0 or 1 and so comes before any date. Dates are compared as text, which
  // follows time only while they share one format, as ISO strings do.
  return [...posts.values()].sort(
    (a, b) => Number(a.isSeed) - Number(b.isSeed) || (a.createdAt < b.createdAt ? 1 : -1),
  );
}

/**
 * The words by which a place is recognised under each region. A word may stand under two: 부천 is
 * found under both 경기남부 and 인천.
 */
const PLACES: Readonly<Record<string, string>> = {
  서울: '서울 강남 마포 영등포 성수 송파 강서 은평 노원',
  경기북부: '경기북부 일산 고양 파주 의정부 남양주 구리 양주 포천',
  경기남부: '경기남부 수원 성남 분당 화성 동탄 용인 안산 안양 평택 시흥 부천 광명 하남',
  인천: '인천 부천',
  강원: '강원 춘천 원주 강릉 속초 홍천',
  '대전/충청': '대전 세종 충북 충남 충청 천안 청주',
  '대구/경북': '대구 경북 구미 포항 경산',
  '부산/울산/경남': '부산 울산 경남 창원 김해 양산 진주',
  '광주/전라': '광주 전북 전남 전라 전주 여수 순천',
  제주: '제주 서귀포',
  '재택/전국': '재택 전국 비대면',
};
/**
 * The keys are both the regions on offer and the values that `matchRegionFilter` expects.
 */
export const REGIONS = Object.keys(PLACES);

export function matchRegionFilter(region = '', subRegion = '', selected = 'all'): boolean {
  if (!selected || selected === 'all' || region.trim() === selected) return true;
  const place = `${region.trim()} ${subRegion.trim()}`;
  // One word found anywhere in the region or sub-region is enough. The own-key test comes first
  // because an inherited name such as 'constructor' would give a function, which has no `split`.
  return Object.hasOwn(PLACES, selected) && PLACES[selected]!.split(' ').some((name) => place.includes(name));
}
