/*
 * Draws the modal in which one post is read, with its pictures, extra facts and comments. The open
 * post is known only by its board and id, and it is looked up again on each draw, so a like or a
 * removal shows without reopening. Clicks go to functions of the detail module or the board; these
 * change observed state, and that change draws the view anew. Nothing is kept here, so the order
 * of subscribing first and reading afterwards is what keeps the parts current.
 */
import { fmtDt } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import {
  Button,
  copyWithFeedback,
  EmptyState,
  Icon,
  Modal,
  ModalContent,
  Section,
  SmallButton,
  Spacer,
  TextArea,
  TextInput,
  Toolbar,
  useObservable,
} from '../../ui';
import { isOwn } from '../records/author';
import { commentsChanged, commentsOn } from '../records/comments';
import { openDesignerSiteExternal } from '../sites/sites';
import { removePost } from './actions';
import { getPelmoLikedSet, likesOf } from './board';
import { boards } from './boards';
import { CategoryPill } from './cards';
import {
  comment,
  copyPhoto,
  DETAIL_MODAL,
  deleteComment,
  detail,
  detailText,
  enlargePhoto,
  getActiveDetailPostObj,
  savePhoto,
  selectPhoto,
  shownPhoto,
  stepPhoto,
  submitComment,
} from './detail';
import type { Source } from './kinds';
import { sendToQuoteStudio } from './lounge';
import { type CommunityPost, contentOf, isMine } from './post';

/**
 * Subscribes to nothing itself. It is drawn again because Detail observes the open post and its
 * photo number, so it has to stay somewhere below Detail.
 */
function Photos() {
  const shown = shownPhoto();
  if (!shown) return null;
  const { post, index, source } = shown;
  // With a single picture the arrows are left out, as there is nowhere to step. A post without
  // pictures doesn't get this far, because shownPhoto gives undefined for it.
  const { length } = post.images;
  return (
    <section id="dph-detail-photo-section">
      <div class="dph-detail-photo">
        {length > 1 && (
          <Button id="dph-detail-prev-btn" icon="‹" title="이전 사진" onClick={() => stepPhoto(-1)} />
        )}
        <button title="크게 보기" onClick={enlargePhoto}>
          <img id="dph-detail-main-img" src={source} alt={post.title} />
        </button>
        {length > 1 && (
          <Button id="dph-detail-next-btn" icon="›" title="다음 사진" onClick={() => stepPhoto(1)} />
        )}
      </div>
      <Toolbar>
        <div id="dph-detail-thumbs">
          {post.images.map((image, i) => (
            <button key={image} aria-current={i === index} onClick={() => selectPhoto(i)}>
              <img src={image} alt={`썸네일 ${i + 1}`} />
            </button>
          ))}
          <span>
            {index + 1} / {length}장
          </span>
        </div>
        <Spacer />
        <SmallButton onClick={copyPhoto}>📋 사진 복사</SmallButton>
        <SmallButton onClick={savePhoto}>💾 사진 저장</SmallButton>
      </Toolbar>
    </section>
  );
}

/**
 * The bar of facts beside the text. It vanishes as a whole when there is neither a spec, a price
 * nor a site to show.
 */
function Extras({ post, source }: { post: CommunityPost; source: Source }) {
  const { spec, unitPrice, url, title } = post;
  // A missing or zero price counts as none, and the gallery shows no price even if a post carries
  // one. This flag is also what justifies the `unitPrice!` below, since the compiler can't follow
  // the test through Boolean.
  const isPriced = Boolean(unitPrice) && source !== 'gallery';
  if (!spec && !isPriced && !url) return null;
  return (
    <Toolbar id="dph-detail-extra-bar">
      {spec && (
        <span>
          <Icon emoji="🔧" /> 규격/스펙: {spec}
        </span>
      )}
      {isPriced && (
        <b>
          <Icon emoji="💰" /> 공유 단가: {formatWon(unitPrice!)} (VAT별도)
        </b>
      )}
      <Spacer />
      {url && (
        <SmallButton onClick={() => openDesignerSiteExternal(url, title)}>🌐 참고 사이트 열기 ↗</SmallButton>
      )}
      {isPriced && <SmallButton onClick={() => sendToQuoteStudio(post)}>🧾 견적서에 바로 추가</SmallButton>}
    </Toolbar>
  );
}

function Comments({ postId }: { postId: string }) {
  // Both observed values are ignored; the calls are here for the redraw. This one keeps the two
  // inputs in step with the draft, for example when submitComment empties the text.
  useObservable(comment);
  // commentsOn is a plain read, so without this subscription a comment that arrives by sync or is
  // deleted would not change the list or its count.
  useObservable(commentsChanged);
  const list = commentsOn(postId);
  return (
    <Section
      title={
        <>
          💬 댓글 <span id="dph-detail-comment-cnt">{list.length}</span>
        </>
      }
    >
      {list.length ? (
        <ul id="dph-detail-comments-list">
          {list.map((each) => (
            <li key={each.commentId}>
              <header>
                <b>
                  <Icon emoji="👤" /> {each.nickname}
                </b>
                <span>{fmtDt(each.createdAt).slice(5)}</span>
                {isOwn(each) && (
                  <SmallButton
                    variant="ghost"
                    title="내 댓글 삭제"
                    onClick={() => deleteComment(each.commentId)}
                  >
                    ✕
                  </SmallButton>
                )}
              </header>
              <p>{each.content}</p>
            </li>
          ))}
        </ul>
      ) : (
        <EmptyState id="dph-detail-comments-list">
          아직 등록된 댓글이 없습니다. 첫 응원이나 질문 댓글을 남겨보세요!
        </EmptyState>
      )}
      <div class="dph-comment-form">
        <TextInput id="dph-comment-nick" {...comment.bind('nickname')} placeholder="별칭" aria-label="별칭" />
        <TextArea
          id="dph-comment-input"
          rows={2}
          {...comment.bind('content')}
          placeholder="댓글을 입력하세요"
          aria-label="댓글"
        />
        <Button variant="primary" onClick={submitComment}>
          등록
        </Button>
      </div>
    </Section>
  );
}

/**
 * Lines without a value are falsy and drop out before joining, so a post with only a title and a
 * price gives two lines. The body brings its own line break and thus stands apart by an empty
 * line.
 */
const textToCopy = (post: CommunityPost) =>
  [
    `📌 ${post.title}`,
    post.spec && `• 스펙/규격: ${post.spec}`,
    post.unitPrice && `• 공유 단가: ${formatWon(post.unitPrice)}`,
    post.url && `• 링크: ${post.url}`,
    contentOf(post) && `\n${contentOf(post)}`,
  ]
    .filter(Boolean)
    .join('\n');

export async function copyText(): Promise<void> {
  // Looked up at the click rather than handed in from the draw, so what is copied is the board's
  // present text, and a post that is gone copies nothing.
  const post = getActiveDetailPostObj();
  if (!post) return;
  await copyWithFeedback(textToCopy(post), { toast: '📋 게시글 본문 내용이 클립보드에 복사되었습니다!' });
}

/**
 * One open post. The hook has to run before the early return below, because hooks need the same
 * order on each draw.
 */
function Post({ source }: { source: Source }) {
  const board = boards[source];
  // Observed for the redraw alone; likes and removals change the board, not the `detail` value
  // that the parent watches.
  useObservable(board.state);
  const post = getActiveDetailPostObj();
  // The post can go while its modal is open, by the delete button below for one. The modal then
  // stays and says so.
  if (!post) return <ModalContent title="게시글">작성자가 내린 글입니다.</ModalContent>;
  // Read once per draw and used for both the button's pressed look and its number, so the two
  // can't disagree.
  const liked = getPelmoLikedSet();
  const like = source === 'gallery' ? '❤️ 멋져요 공감' : '👍 도움돼요 추천';
  return (
    <ModalContent
      title={<span id="dph-detail-title">{post.title}</span>}
      subtitle={
        <>
          <span id="dph-detail-cat-badge">
            <CategoryPill board={board} post={post} />
          </span>{' '}
          <span id="dph-detail-meta">
            <Icon emoji="👤" /> {post.nickname || '펠모 회원'}
            {post.region && ` · 📍 ${post.region}`} · 🕒 {fmtDt(post.createdAt)}
          </span>
        </>
      }
    >
      <Photos />
      <Extras post={post} source={source} />
      <p id="dph-detail-content">{detailText(post) || '(작성된 본문 설명이 없습니다.)'}</p>
      <Toolbar id="dph-detail-action-row">
        {board.kind.hasLikes && (
          <Button active={liked.has(post.postId)} onClick={() => board.like(post.postId)}>
            {like} {likesOf(post, liked)}
          </Button>
        )}
        <Button onClick={copyText}>📋 글 복사</Button>
        <Spacer />
        {isMine(post) && (
          <Button variant="danger" onClick={() => removePost(board, post.postId)}>
            🗑️ 내 게시글 삭제
          </Button>
        )}
      </Toolbar>
      <Comments postId={post.postId} />
    </ModalContent>
  );
}

/**
 * Kept apart from Post so that Post has a definite source: it picks its board by it and subscribes
 * at once, which would fail while nothing is open.
 */
function Detail() {
  const open = useObservable(detail);
  return open ? <Post source={open.source} /> : null;
}

/**
 * The id is the one openDetail passes to showModal; both take it from the same constant, and a
 * different id here would leave the modal closed.
 */
export const PostDetailModal = () => (
  <Modal id={DETAIL_MODAL} size="lg" class="dph-detail">
    <Detail />
  </Modal>
);
