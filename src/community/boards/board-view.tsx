/** Draws a board into the elements that the page has for it, and follows it from then on. */
import { type ComponentChild, render } from 'preact';
import { Segmented, useObservable } from '../../ui';
import { commentsChanged } from '../records/comments';
import type { Board } from './board';
import { GalleryCard, PostCard } from './cards';
import type { Compose } from './compose';
import { ComposeFields } from './compose-view';
import { isImported } from './lounge';
import { matchRegionFilter, REGIONS } from './post';

/**
 * The value of commentsChanged is not used; observing it only makes the list draw again when
 * comments change. `query` is a plain prop, so a redraw caused by the state keeps the old search
 * text.
 */
function List({ board, query }: { board: Board; query: string }) {
  const { isFeed, ...filter } = useObservable(board.state);
  useObservable(commentsChanged);
  const posts = board.found(query, isImported);
  const isGallery = board.kind.source === 'gallery';
  if (!posts.length) {
    const [before, button, after] = board.kind.texts.empty(filter);
    return (
      <p class="empty-state">
        <span>
          {before}
          <b>{button}</b>
          {after}
        </span>
      </p>
    );
  }
  if (!isGallery) return posts.map((post) => <PostCard key={post.postId} board={board} post={post} />);
  return (
    <div class={isFeed ? 'dph-gallery-feed' : 'dph-gallery-grid'}>
      {posts.map((post) => (
        <GalleryCard key={post.postId} board={board} post={post} isFeed={isFeed} />
      ))}
    </div>
  );
}

function Categories({ board }: { board: Board }) {
  const { category } = useObservable(board.state);
  const { categories, source } = board.kind;
  // The values share one field of the state with the board's own category keys, so a new key must
  // not repeat one of the extra values.
  const options = [
    { value: 'all', label: '전체' },
    ...Object.entries(categories).map(([value, { label }]) => ({ value, label })),
    ...(source === 'lounge'
      ? [
          { value: 'has_photo', label: '📷 사진' },
          { value: 'imported', label: '⚡ 내 단가 사전' },
        ]
      : []),
    { value: 'my_private', label: '🔒 나만보기' },
  ];
  const choose = (chosen: string) => board.state.patch({ category: chosen });
  return <Segmented variant="chips" value={category} onChange={choose} options={options} />;
}

/** The jobs board tells how many posts each region has. */
function Regions({ board }: { board: Board }) {
  const { region } = useObservable(board.state);
  // Counts over all of the board's posts and not the found ones, so neither the chosen category
  // nor the search text changes the numbers.
  const countIn = (place: string) =>
    board.posts().filter((post) => matchRegionFilter(post.region, post.subRegion, place)).length;
  const options = ['all', ...REGIONS].map((value) => {
    const name = value === 'all' ? '전체' : value;
    const count = board.kind.source === 'jobs' ? countIn(value) : 0;
    // A count of zero leaves the bare name, which is also how the other boards get labels without
    // numbers.
    return { value, label: count ? `${name} (${count})` : name };
  });
  const choose = (chosen: string) => board.state.patch({ region: chosen });
  return <Segmented variant="chips" value={region} onChange={choose} options={options} />;
}

/**
 * A board without an id for a part, or a page without the element, simply skips that part.
 * Rendering into the same element again updates what Preact drew there before, so repeated calls
 * are fine.
 */
function drawInto(id: string | undefined, content: () => ComponentChild): void {
  const place = id && document.getElementById(id);
  if (place) render(content(), place);
}

export function drawBoard(board: Board): void {
  const { places } = board.kind;
  // Read before the drawing, which must not change anything.
  board.posts();
  // The search field is read once per call, so new search text reaches the list only when
  // drawBoard runs again. A missing field counts as an empty search.
  drawInto(places.list, () => {
    const search = document.getElementById(places.search) as HTMLInputElement | null;
    return <List board={board} query={search?.value ?? ''} />;
  });
  drawInto(places.categories, () => <Categories board={board} />);
  drawInto(places.regions, () => <Regions board={board} />);
}

export const drawCompose = (compose: Compose) =>
  drawInto(compose.board.kind.places.form, () => <ComposeFields compose={compose} />);
