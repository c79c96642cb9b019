/*
 * Draws the board of bookmarked sites as a modal, with a search, a category bar, a form for new
 * sites and a grid of cards. What is shown comes from two observables: board holds the filter, the
 * shared sites and the deleted ones, and siteDraft holds what is typed into the form. The grid
 * merges the firm's own, the shared and the curated sites, filters them and draws a card for each.
 * Nothing is kept in the components themselves: apart from the search text, which is patched into
 * board here, clicks go to functions of the sites module, and the observables bring the result
 * back.
 */
import { openQuoteStatementManagerModal } from '../../quotes/studio/open';
import {
  Badge,
  Button,
  Card,
  closeModal,
  cx,
  EmptyState,
  Field,
  FormGrid,
  focusOnce,
  Hint,
  Icon,
  Modal,
  ModalContent,
  quietEmoji,
  Segmented,
  Select,
  SmallButton,
  Spacer,
  TextInput,
  Toolbar,
  useObservable,
} from '../../ui';
import { isOwn } from '../records/author';
import { categoryOf, DESIGNER_CURATED_SITES, DESIGNER_SITE_CAT_LABELS } from './curated';
import { type DesignerSite, domainOf, filterSites, LONGEST, mergeSites } from './site';
import {
  board,
  deleteCloudOrCustomDesignerSite,
  getCustomDesignerSites,
  getFavDesignerSitesSet,
  HUB_MODAL,
  isSiteBegun,
  openDesignerSiteExternal,
  refreshSharedDesignerSitesFromCloud,
  restoreDeletedSite,
  saveCustomDesignerSite,
  setDesignerSiteCategory,
  siteDraft,
  toggleAddCustomDesignerSiteForm,
  toggleCustomSiteVisibility,
  toggleDesignerSiteFav,
} from './sites';

const CATEGORIES = Object.entries(DESIGNER_SITE_CAT_LABELS).map(([value, { label }]) => ({ value, label }));
/**
 * The values all, shared_public, my_private and fav are special cases in filterSites; any other
 * value is compared with the cat of a site. A new filter that isn't a category therefore needs its
 * own case there. Only the label is shortened, never the value.
 */
const FILTERS = [
  { value: 'all', label: '전체' },
  // The filter bar has less room than a card.
  ...CATEGORIES.map(({ value, label }) => ({ value, label: label.replace('·배색', '') })),
  { value: 'shared_public', label: '🌐 회원 공유소스' },
  { value: 'my_private', label: '🔒 내 비공개' },
  { value: 'fav', label: '⭐ 즐겨찾기' },
];
/**
 * The keys are what the draft stores as its visibility, so they can't be renamed here alone.
 */
const VISIBILITIES = { public: '🌐 전체공개 (모두와 사이트 공유)', private: '🔒 비공개 (나만 쓰는 북마크)' };

/**
 * The private mark is tested first and wins over the shared one. A shared site shows its nickname
 * or, without one, a general word; a curated site shows its own badge or the default.
 */
const badgeOf = ({ isCustom, isSharedPublic, nickname, badge }: DesignerSite) => {
  if (isCustom) return '🔒 나만보기';
  return isSharedPublic ? `🌐 ${nickname || '회원공유'}` : badge || '실무추천';
};

/**
 * The buttons for visibility and deletion appear for entries of the private list and for shared
 * sites that isOwn recognises. Other cards show a plain hint to open them in the same place.
 */
function SiteCard({ site, isFavourite }: { site: DesignerSite; isFavourite: boolean }) {
  const { id, name, url, desc, isCustom, isSharedPublic } = site;
  const { label, color } = categoryOf(site.cat);
  // Clicks on the star and the small buttons bubble up to the article as well. Those buttons hand
  // their event on, because nothing in this component stops it from opening the site.
  const open = () => openDesignerSiteExternal(url, name);
  return (
    // The whole card takes the mouse. The name is its button for the keyboard, and its clicks arrive here too.
    <article
      class={cx('dph-site-card', isCustom && 'private', isSharedPublic && 'shared')}
      data-site={id}
      onClick={open}
    >
      <header>
        <i class="dot" style={{ background: color }} />
        <span class="truncate">{quietEmoji(label)}</span>
        <Badge tone={isCustom ? 'warn' : isSharedPublic && 'success'} class="truncate">
          {badgeOf(site)}
        </Badge>
        <button
          class="dph-site-star"
          title="즐겨찾기 고정"
          aria-pressed={isFavourite}
          onClick={(event) => toggleDesignerSiteFav(id, event)}
        >
          {isFavourite ? '★' : '☆'}
        </button>
      </header>
      <button class="dph-site-title">{name}</button>
      <p class="dph-site-desc">{desc}</p>
      <footer>
        <span class="truncate">
          <Icon emoji="🔗" /> {domainOf(url)}
        </span>
        {isCustom || isOwn(site) ? (
          <>
            <SmallButton title="공개/비공개 전환" onClick={(event) => toggleCustomSiteVisibility(id, event)}>
              {isCustom ? '🌐공개전환' : '🔒비공개'}
            </SmallButton>
            <SmallButton
              variant="ghost"
              title="삭제"
              onClick={(event) => deleteCloudOrCustomDesignerSite(id, event)}
            >
              ✕
            </SmallButton>
          </>
        ) : (
          <span class="dph-open">열기 ↗</span>
        )}
      </footer>
    </article>
  );
}

function Grid() {
  const { category, query, shared } = useObservable(board);
  // Favourites and own sites are read anew at each render, and the grid doesn't subscribe to them
  // here. A change to them shows once something, such as a change of board, renders the grid
  // again.
  const favourites = getFavDesignerSitesSet();
  // Merging comes before filtering. A curated site whose address a member has shared stays hidden
  // under every filter, not just where both would show.
  const all = mergeSites({ own: getCustomDesignerSites(), shared, curated: DESIGNER_CURATED_SITES });
  const sites = filterSites(all, { category, query, favourites });
  // The empty state carries the same id as the grid, so a selector finds one or the other.
  if (!sites.length) {
    return (
      <EmptyState id="dph-sites-grid">
        🔍 조건에 맞는 사이트가 없습니다. 우측 상단 <b>[➕ 디자인소스·사이트 등록]</b>으로 추가해 보세요!
      </EmptyState>
    );
  }
  return (
    <div id="dph-sites-grid">
      {sites.map((site) => (
        <SiteCard key={site.id} site={site} isFavourite={favourites.has(site.id)} />
      ))}
    </div>
  );
}

/**
 * The wrapper drops whatever the Enter and click handlers pass, so saving starts without arguments
 * from either.
 */
const save = () => saveCustomDesignerSite();

/**
 * The length limits are those by which sharedSiteOf cuts a member's site. A text that fits the
 * form thus isn't shortened when others read it.
 */
const AddSite = () => (
  <Card
    id="dph-add-site-box"
    title="➕ 디자인소스 · 실무 사이트 등록 (공개 공유 / 나만보기 선택)"
    actions={
      <SmallButton variant="ghost" onClick={() => toggleAddCustomDesignerSiteForm()}>
        닫기 ✕
      </SmallButton>
    }
  >
    <Segmented id="dph-site-vis" {...siteDraft.bind('visibility')} options={VISIBILITIES} />
    <FormGrid>
      <Field id="dph-new-site-name" label="🏷️ 사이트·소스 이름 *">
        <TextInput
          {...siteDraft.bind('name')}
          inputRef={focusOnce}
          placeholder="예: 산돌구름 무료폰트 / 미리캔버스"
          maxLength={LONGEST.name}
          onEnter={save}
        />
      </Field>
      <Field id="dph-new-site-url" label="🌐 인터넷 주소(URL) *">
        <TextInput
          {...siteDraft.bind('url')}
          type="url"
          maxLength={LONGEST.url}
          placeholder="https://..."
          onEnter={save}
        />
      </Field>
      <Field id="dph-new-site-cat" label="📂 분류">
        <Select {...siteDraft.bind('cat')} options={CATEGORIES} />
      </Field>
      <Field id="dph-new-site-nick" label="👤 추천인 별칭">
        <TextInput
          {...siteDraft.bind('nickname')}
          maxLength={LONGEST.nickname}
          placeholder="예: 서울 김실장"
          onEnter={save}
        />
      </Field>
      <Field id="dph-new-site-desc" label="📝 용도 / 한줄 설명" span="full">
        <TextInput
          {...siteDraft.bind('desc')}
          maxLength={LONGEST.desc}
          placeholder="예: 상업용 무료 고딕·붓글씨 폰트 모음"
          onEnter={save}
        />
      </Field>
    </FormGrid>
    <Toolbar>
      <Hint>💡 [🌐 전체공개] 또는 [🔒 나만보기]로 언제든 편하게 북마크를 저장하세요.</Hint>
      <Spacer />
      <Button variant="primary" onClick={save}>
        💾 사이트 등록하기
      </Button>
    </Toolbar>
  </Card>
);

/**
 * The hub closes first, so the studio doesn't open on top of it.
 */
function openQuotes() {
  closeModal(HUB_MODAL);
  return openQuoteStatementManagerModal();
}

function Hub() {
  // The number of shared sites in the subtitle is taken before merging, so it can exceed the
  // shared cards: two members' entries with one address count as 2 but give one card.
  const { category, query, isFormOpen, shared, deleted } = useObservable(board);
  // Only the subscription matters here, not the value. AddSite reads the draft through bind and
  // has no subscription of its own, so its fields follow the typing because the hub renders again.
  useObservable(siteDraft);
  // The last deletion is offered first. After deleting A and then B the button names B, and A once
  // B has left the list. With an empty list this is undefined and the button disappears.
  const lastDeleted = deleted.at(-1)?.site;
  return (
    <ModalContent
      title="🎨 디자인소스 · 필수사이트 북마크"
      subtitle={
        <span id="dph-sync-status-badge">
          <Icon emoji="🎨" /> 필수 사이트 {DESIGNER_CURATED_SITES.length}선 + 🌐회원공유 {shared.length}개 +
          🔒내 북마크
        </span>
      }
      actions={<Button onClick={openQuotes}>🧾 견적·명세서 스튜디오</Button>}
      footer={
        <>
          <Hint>
            🌐 전체공개 사이트는 모든 회원에게, 🔒 비공개 사이트는 우리 회사의 이 기기에서만 보입니다.
          </Hint>
          <Spacer />
          <Button onClick={() => closeModal(HUB_MODAL)}>닫기</Button>
        </>
      }
    >
      <Toolbar>
        <TextInput
          id="dph-site-search"
          type="search"
          value={query}
          onChange={(text) => board.patch({ query: text })}
          placeholder="🔍 사이트명·폰트·PNG·일러스트 검색..."
          aria-label="사이트 검색"
        />
        <Spacer />
        <Button onClick={() => refreshSharedDesignerSitesFromCloud(true)}>🔄 공유사이트 새로고침</Button>
        <Button
          variant={isFormOpen ? 'default' : 'primary'}
          active={isFormOpen}
          onClick={() => toggleAddCustomDesignerSiteForm()}
        >
          ➕ 디자인소스·사이트 등록
        </Button>
      </Toolbar>
      {isFormOpen && <AddSite />}
      <Segmented
        id="dph-site-cat-bar"
        variant="chips"
        value={category}
        onChange={setDesignerSiteCategory}
        options={FILTERS}
      />
      {lastDeleted && (
        <Toolbar>
          <SmallButton onClick={restoreDeletedSite}>↩️ [{lastDeleted.name}] 삭제 되돌리기</SmallButton>
        </Toolbar>
      )}
      <Grid />
    </ModalContent>
  );
}

/**
 * This is a function, so the draft is looked at when the modal is about to close. A form that has
 * been begun keeps it from closing unasked.
 */
export const HubModal = () => (
  <Modal id={HUB_MODAL} size="xl" class="dph-hub" closesUnasked={() => !isSiteBegun()}>
    <Hub />
  </Modal>
);
