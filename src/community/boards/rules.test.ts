/*
 * Checks the boards' rules by calling their functions directly, without a screen or the cloud. The
 * cases cover how posts are matched to regions, merged and shaped from raw items, then what the
 * forms accept and how covers escape their text. The form check runs once for every entry of
 * `KINDS`, so a new board is tested as soon as it is added there.
 */
import { expect, test } from 'vitest';
import { KINDS } from './kinds';
import { type CommunityPost, matchRegionFilter, mergePosts, postOf } from './post';
import { makeGalleryShowcaseSvg } from './showcase';

// The first row matches through its sub-region, although its region is another one.
test.each<[string, string, string, boolean]>([
  ['서울', '수원 영통', '경기남부', true],
  ['경기남부', '부천', '인천', true],
  ['전국', '', '재택/전국', true],
  ['전국', '', '서울', false],
  ['부산/울산/경남', '', 'constructor', false],
])('a post of %s (%s) stands under %s: %s', (region, subRegion, selected, isShown) => {
  expect(matchRegionFilter(region, subRegion, selected)).toBe(isShown);
});

/**
 * `more` is spread last and so can override any default.
 */
const post = (postId: string, createdAt: string, more: Partial<CommunityPost> = {}): CommunityPost => ({
  postId,
  createdAt,
  category: 'subcontract',
  title: postId,
  nickname: '',
  region: '',
  images: [],
  likes: 1,
  ...more,
});

test('the private copy of a post counts, and the built-in posts stand last', () => {
  // 'both' is in the vault and the cache, and the vault's copy wins. 'newer' is cached and also
  // built in, so its date is that of the cache, not 2099.
  const list = mergePosts(
    [post('both', '2026-01-02')],
    [
      post('both', '2026-01-02'),
      post('newer', '2026-01-03'),
      post('gone', '2026-01-04', { isDeleted: true }),
    ],
    [post('seed', '2099-01-01'), post('newer', '2099-01-01')],
  );
  // The seed stands last in spite of its later date. Its visibility is undefined because
  // `mergePosts` sets none for built-in posts.
  expect(list.map(({ postId, visibility }) => [postId, visibility])).toEqual([
    ['newer', 'public'],
    ['both', 'private'],
    ['seed', undefined],
  ]);
});

test("a stranger's post has the shape that the boards expect", () => {
  const { categories, otherCategory } = KINDS.gallery;
  // Each field is wrong in its own way: an object as title, an inherited name as category, and one
  // usable picture among four entries.
  const item = {
    postId: 'p1',
    rowUuid: 'p1',
    title: { a: 1 },
    category: 'toString',
    images: ['javascript:alert(1)', 'https://a.example/1.webp', 'data:text/html,x', null],
    likes: -4,
    unitPrice: 'x',
    body: 5,
  };
  expect(postOf(item as never, categories, otherCategory)).toMatchObject({
    title: '',
    category: 'sign_work',
    images: ['https://a.example/1.webp'],
    likes: 0,
    unitPrice: 0,
  });
});

test.each(Object.values(KINDS))('the $source form says what is missing', ({ form, otherCategory }) => {
  const empty = {
    category: otherCategory,
    region: '',
    subRegion: '',
    nickname: '',
    title: '',
    spec: '',
    price: '',
    contact: '',
    url: '',
    text: '',
    visibility: 'public' as const,
    images: [],
  };
  // With everything empty, the message has to name the title.
  expect(form.check(empty)).toContain('제목');
  // A title alone still brings a complaint; `undefined` in the next case means that nothing is
  // missing.
  expect(form.check({ ...empty, title: '채널 납품' })).toBeTruthy();
  expect(form.check({ ...empty, title: '채널 납품', text: '3일 안에', price: '25만원' })).toBeUndefined();
});

test('what is asked for is read as money where it is an amount', () => {
  // '25만원' is 25 × 10,000 = 250,000. The typed words stay in the spec, after the sub-region.
  const priceOf = (price: string) => KINDS.trade.form.post({ subRegion: '수원', price } as never);
  expect(priceOf('25만원')).toMatchObject({ unitPrice: 250_000, spec: '수원 · 25만원' });
  expect(priceOf('건별 협의')).toMatchObject({ unitPrice: 0 });
});

test('a cover with an ampersand in its text is a picture all the same', () => {
  // Commas within the drawing are percent-encoded, so the only one left is the one that ends the
  // header, and the second part is the whole drawing.
  const svg = decodeURIComponent(
    makeGalleryShowcaseSvg('#000', '#111', 'A & B', '<달빛>', '', '#fff').split(',')[1]!,
  );
  expect(svg).toContain('A &amp; B');
  expect(svg).toContain('&lt;달빛&gt;');
});
