/*
 * Draws a community post as a card: one form for the lounge, trade and jobs boards, another for
 * the gallery, both put together from the same small parts. The cards keep no state of their own.
 * At each drawing they take the post from their props and look up likes and comment counts. Clicks
 * go out to the board, the detail view or the lounge's actions, and a change becomes visible when
 * the board rebuilds its list and the cards are drawn again.
 */
import { fmtDt } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { copyImageDataToClipboard } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';
import { Badge, cx, Icon, SmallButton, Spacer, Toolbar } from '../../ui';
import { getPostCommentCount } from '../records/comments';
import { openDesignerSiteExternal } from '../sites/sites';
import { copyContact, removePost } from './actions';
import { type Board, getPelmoLikedSet, likesOf } from './board';
import { openDetail } from './detail';
import type { Source } from './kinds';
import { bookmark, copySummary, isImported, sendToQuoteStudio, togglePrice } from './lounge';
import { type CommunityPost, contentOf, isMine, isPrivate } from './post';

/**
 * The board travels with its post because the parts need both its `kind`, for labels and
 * categories, and its methods, for the clicks.
 */
interface CardProps {
  board: Board;
  post: CommunityPost;
}

/**
 * Ten characters are the length of a date such as 2026-01-01.
 */
const dayOf = ({ createdAt }: CommunityPost) => fmtDt(createdAt).slice(0, 10);
/**
 * Returns the click handler instead of opening at once. It hands over the board's source and the
 * post's id, not the post itself.
 */
const opener =
  ({ board, post }: CardProps) =>
  () =>
    openDetail(board.kind.source, post.postId);

export function CategoryPill({ board, post }: CardProps) {
  const { categories, otherCategory } = board.kind;
  // A category that the board doesn't know is shown as its `otherCategory`. That key must exist in
  // `categories`, or taking the label apart would throw.
  const { label, color } = categories[post.category] ?? categories[otherCategory]!;
  return (
    <span class="dph-category">
      <i class="dot" style={{ background: color }} />
      {label}
    </span>
  );
}

const Title = (props: CardProps) => (
  <button class="dph-post-title" onClick={opener(props)}>
    {props.post.title}
  </button>
);

/**
 * The lightbox gets the whole list with the index of the clicked picture, so it opens at that one.
 * Copying takes the single image.
 */
const Photos = ({ post }: CardProps) => (
  <div class="dph-post-img-strip">
    {post.images.map((image, i) => (
      <figure key={image}>
        <button
          title="클릭하면 원본 크기로 크게 확대됩니다"
          onClick={() => openImageLightbox(post.images, post.title || '첨부 사진', i)}
        >
          <img src={image} alt="" loading="lazy" />
        </button>
        <SmallButton
          title="이 이미지를 클립보드에 복사 (포토샵·카톡 Ctrl+V)"
          onClick={(event) => copyImageDataToClipboard(image, event)}
        >
          📋 복사
        </SmallButton>
      </figure>
    ))}
  </div>
);

function OwnButtons({ board, post }: CardProps) {
  // Hiding the buttons is only for show; the board checks ownership again before it changes a
  // post's visibility or removes it. A board without a `hide` text offers no visibility switch,
  // only deletion.
  if (!isMine(post)) return null;
  return (
    <>
      {board.kind.texts.hide && (
        <SmallButton onClick={() => board.toggleVisibility(post.postId)}>
          {isPrivate(post) ? '🌐 전체공개로 전환' : board.kind.texts.hide}
        </SmallButton>
      )}
      <SmallButton variant="ghost" onClick={() => removePost(board, post.postId)}>
        🗑️ 삭제
      </SmallButton>
    </>
  );
}

const LikeButton = ({ board, post, label }: CardProps & { label: string }) => {
  // The same set decides both the button's look and its number, so the two agree. A built-in post
  // with 3 likes reads 4 once this member likes it.
  const liked = getPelmoLikedSet();
  return (
    <SmallButton active={liked.has(post.postId)} onClick={() => board.like(post.postId)}>
      {label} {likesOf(post, liked)}
    </SmallButton>
  );
};

/**
 * The site buttons need a `url` and the price buttons a `unitPrice`. A price of 0 counts as none
 * and gives null, since a bare 0 would be printed on the card.
 */
function LoungeButtons(props: CardProps) {
  const { post } = props;
  return (
    <>
      <SmallButton
        title="이 게시글의 품목·단가·본문 내용을 텍스트로 복사합니다"
        onClick={() => copySummary(post)}
      >
        📋 글복사
      </SmallButton>
      {post.url && (
        <>
          <SmallButton onClick={() => openDesignerSiteExternal(post.url!, post.title)}>
            🌐 사이트 열기 ↗
          </SmallButton>
          <SmallButton onClick={() => bookmark(post)}>⭐ 내 모음에 담기</SmallButton>
        </>
      )}
      {post.unitPrice ? (
        <>
          <SmallButton
            active={isImported(post)}
            onClick={() => {
              // This changes the member's price list, not the post, so the board wouldn't notice
              // by itself. The rebuild after it sets a new list of posts, and the label can
              // follow.
              togglePrice(post);
              props.board.rebuild();
            }}
          >
            {isImported(post) ? '✅ 내 단가 사전에 있음' : '⚡ 내 단가 사전에 담기'}
          </SmallButton>
          <SmallButton onClick={() => sendToQuoteStudio(post)}>🧾 견적서에 바로 추가</SmallButton>
        </>
      ) : null}
    </>
  );
}

function commentLabel({ board, post }: CardProps): string {
  // A count of 0 gives way to a word that invites a comment: a trade post with 3 comments reads
  // "댓글 3", one with none "댓글 문의".
  const count = getPostCommentCount(post.postId);
  if (board.kind.source === 'jobs') return `💬 댓글·지원문의 ${count || '쓰기'}`;
  return `💬 댓글 ${count || (board.kind.source === 'trade' ? '문의' : '쓰기')} · 상세보기`;
}

/**
 * The order matters: private comes first on any board, and only then do public jobs posts get an
 * empty label, for which PostCard leaves the badge out.
 */
const visibilityOf = (post: CommunityPost, source: Source) => {
  if (isPrivate(post)) return source === 'jobs' ? '🔒 내 인력수첩' : '🔒 나만보기(비공개)';
  if (source === 'jobs') return '';
  return post.isSeed && source === 'lounge' ? '📌 추천기준' : '🌐 전체공개';
};

/** A post of the lounge, the trade board or the jobs board. */
export function PostCard(props: CardProps) {
  const { board, post } = props;
  const { source } = board.kind;
  const isLounge = source === 'lounge';
  // Empty parts are dropped before joining, so a post with only a region shows no dangling dot,
  // and one with neither gives an empty text and no place at all.
  const place = [post.region, post.subRegion].filter(Boolean).join(' · ');
  // The lounge formats a number, the others show the text as written, with `priceText` before
  // `payText`. The result may be 0, empty or undefined, which is why the heading tests it with
  // Boolean before drawing it.
  const price = isLounge
    ? post.unitPrice && formatWon(post.unitPrice)
    : (post.priceText || post.payText) && `💰 ${post.priceText || post.payText}`;
  const visibility = visibilityOf(post, source);
  const contactLabel = source === 'jobs' ? '담당 연락처' : '연락처';
  return (
    <article class={cx('dph-lounge-card', isPrivate(post) && 'private')}>
      <header>
        <CategoryPill {...props} />
        {place && (
          <span>
            <Icon emoji={source === 'jobs' ? '🗺️' : '📍'} /> {place}
          </span>
        )}
        {visibility && <Badge tone={isPrivate(post) && 'warn'}>{visibility}</Badge>}
        <Spacer />
        <span>
          <Icon emoji={source === 'jobs' ? '🏢' : '👤'} /> {post.nickname} · {dayOf(post)}
        </span>
      </header>
      <div class="dph-post-head">
        <Title {...props} />
        {Boolean(price) && <strong>{price}</strong>}
      </div>
      {isLounge && post.spec && (
        <p class="hint">
          <Icon emoji="📐" /> {post.spec}
        </p>
      )}
      {contentOf(post) && <p class="dph-post-text">{contentOf(post)}</p>}
      {post.images.length > 0 && <Photos {...props} />}
      <Toolbar>
        {board.kind.hasLikes && <LikeButton {...props} label="👍 도움돼요" />}
        <SmallButton onClick={opener(props)}>{commentLabel(props)}</SmallButton>
        {post.contact && (
          <SmallButton onClick={() => copyContact(post.contact!, contactLabel)}>
            📞 {post.contact} (복사)
          </SmallButton>
        )}
        {isLounge && <LoungeButtons {...props} />}
        <Spacer />
        <OwnButtons {...props} />
      </Toolbar>
    </article>
  );
}

/** A post of the gallery: its cover in the grid, all its pictures in the feed. */
export function GalleryCard(props: CardProps & { isFeed: boolean }) {
  // The grid shows a cover and marks the text as short; the feed leaves the cover out and shows
  // the full strip instead, so the first picture doesn't appear twice. Unlike PostCard, this card
  // has its like button without asking `hasLikes`.
  const { post, isFeed } = props;
  // Undefined for a post without pictures; the title then fills the cover's place and the copy
  // button is left out.
  const [cover] = post.images;
  return (
    <article class={cx('dph-gallery-card', isPrivate(post) && 'private')}>
      {!isFeed && (
        <div class="dph-gallery-cover">
          <button onClick={opener(props)}>
            {cover ? <img src={cover} alt={post.title} loading="lazy" /> : <strong>{post.title}</strong>}
          </button>
          {post.images.length > 1 && <Badge>📷 +{post.images.length}장</Badge>}
          {cover && (
            <SmallButton
              title="대표 사진을 클립보드에 즉시 복사 (Ctrl+V용)"
              onClick={(event) => copyImageDataToClipboard(cover, event)}
            >
              📋 사진복사
            </SmallButton>
          )}
        </div>
      )}
      <header>
        <CategoryPill {...props} />
        <Spacer />
        <span>
          <Icon emoji="👤" /> {post.nickname} {post.region && `(${post.region})`} · {dayOf(post)}
        </span>
      </header>
      <Title {...props} />
      {post.spec && (
        <p class="hint truncate">
          <Icon emoji="🔧" /> 시공/자재 스펙: {post.spec}
        </p>
      )}
      {contentOf(post) && <p class={cx('dph-post-text', !isFeed && 'short')}>{contentOf(post)}</p>}
      {isFeed && post.images.length > 0 && <Photos {...props} />}
      <Toolbar>
        <LikeButton {...props} label="❤️ 멋져요" />
        <SmallButton onClick={opener(props)}>{commentLabel(props)}</SmallButton>
        <Spacer />
        <OwnButtons {...props} />
      </Toolbar>
    </article>
  );
}
