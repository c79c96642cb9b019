/** What differs between the four members' boards. Everything else is one board (board.ts). */
import type { StoredKey } from '../../core/device/stored';
import { parseKoreanMoneyValue } from '../../korean/money/money';
import type { TargetType } from '../records/cloud';
import { MOST_KEPT } from '../records/stores';
import { webAddress } from '../sites/site';
import type { Categories, CommunityPost } from './post';
import {
  JOBS_SEED_POSTS,
  PELMO_CURATED_BENCHMARK_POSTS,
  PELMO_GALLERY_SEED_POSTS,
  TRADE_SEED_POSTS,
} from './seeds';

/**
 * These names are the keys of both KINDS and the boards. They also go with each uploaded picture
 * and into the submit button's id.
 */
export type Source = 'lounge' | 'gallery' | 'trade' | 'jobs';

/**
 * One shape for all boards. Fields that a board doesn't show keep their starting value, and the
 * price stays as typed until the kind's `post` turns it into what the board stores.
 */
export interface ComposeForm {
  category: string;
  region: string;
  subRegion: string;
  nickname: string;
  title: string;
  spec: string;
  price: string;
  contact: string;
  url: string;
  text: string;
  visibility: 'public' | 'private';
  images: readonly string[];
}

/**
 * The fields whose label a board may leave out. Category isn't among them, because the view gives
 * it a fixed label.
 */
type TextField = 'region' | 'subRegion' | 'nickname' | 'title' | 'spec' | 'price' | 'contact' | 'url';

/**
 * All that a board needs to be different, as data plus a few functions. On submit, `check` runs
 * first and `post` only after it found no problem; both get trimmed values and so can test for
 * empty text directly.
 */
export interface BoardKind {
  source: Source;
  type: TargetType;
  /** Both for every workspace of the device. */
  cache: StoredKey;
  /**
   * Cache and vault are storage names: under a changed name, posts stored earlier on a device
   * would no longer be found.
   */
  vault: StoredKey;
  /** Posts of the cache. */
  kept: number;
  /**
   * The keys are the category values of drafts and posts. Opening the form compares the current
   * filter with them, so a filter that isn't a key here is not taken over.
   */
  categories: Categories;
  /** For a post of an unknown category, and the form's first choice. */
  otherCategory: string;
  seeds: readonly CommunityPost[];
  /** The elements that the board is drawn into, as far as the page has them. */
  places: { list: string; search: string; categories: string; regions?: string; form: string };
  /**
   * Left out, the detail view draws no like button.
   */
  hasLikes?: boolean;
  /** What the search looks through. */
  searched: readonly (keyof CommunityPost)[];
  /** A nationwide post stands under every region. */
  showsNationwide?: boolean;
  form: {
    /** Element ids begin with this. */
    prefix: string;
    /**
     * Needed only where the id's ending differs from the field's name in lower case: the jobs
     * board maps price to "pay", which makes "dph-jobs-pay".
     */
    ids: Partial<Record<keyof ComposeForm, string>>;
    /**
     * Also the list of what is shown: a field without a label isn't drawn. The url label further
     * decides whether a pasted address may go to its own field. Two exceptions: region is drawn in
     * any case, and `text` has to be given, since the view relies on it.
     */
    labels: Partial<Record<TextField | 'text', string>>;
    /** A region is one of a list, or typed. */
    region: { value: string; isChosen?: boolean };
    /**
     * At 0 the form has neither picture buttons nor a preview nor a drop area, and append finds no
     * room.
     */
    mostImages: number;
    submit: string;
    /** Names a private and a public author who leaves the field empty. */
    nobody: Record<'private' | 'public', string>;
    /** Where name and region of the last public post are remembered. */
    remembers: { nickname: StoredKey; region?: StoredKey };
    /** Why the form can't be sent. */
    check(form: ComposeForm): string | undefined;
    /** The fields that only this board's posts have. */
    post(form: ComposeForm): Partial<CommunityPost>;
  };
  /**
   * What the shared code says to the user in this board's words. The functions get the values that
   * belong in the sentence.
   */
  texts: {
    /** Told when nothing is found; the middle part names a button. */
    empty(filter: { category: string; region: string }): [before: string, button: string, after: string];
    refreshed(count: number): string;
    refreshedHere: string;
    savedPrivate(title: string): string;
    savedPublic(post: CommunityPost): string;
    /** On the button that makes an own post private, where a board has one. */
    hide?: string;
    madePrivate?: string;
    madePublic?: string;
    deleted: string;
    liked?: string;
    imagesAdded(count: number): string;
    imagesPasted(count: number): string;
    /**
     * Without it, pictures beyond the limit are left out with no message.
     */
    tooManyImages?: string;
    textPasted: string;
    nothingToPaste: string;
  };
}

/**
 * The beginning "price_" carries meaning: isPriceType below goes by it, so a new price category
 * needs it to get the price rule.
 */
const LOUNGE_TYPE_META: Categories = {
  price_material: { label: '💰 자재·LED·SMPS 단가', color: '#6ee7b7' },
  price_outsource: { label: '🏗️ 채널·스카이·외주 단가', color: '#fde047' },
  good_site: { label: '🔗 추천 사이트·폰트', color: '#f0abfc' },
  field_tip: { label: '💡 시공·인허가 꿀팁', color: '#7dd3fc' },
};
/**
 * True for "price_outsource", false for "good_site". In the lounge it decides whether a public
 * post needs a price and whether the price field is dimmed.
 */
export const isPriceType = (category: string) => category.startsWith('price_');

const GALLERY_CAT_META: Categories = {
  sign_work: { label: '🪧 시공 포트폴리오', color: '#fbcfe8' },
  design_mockup: { label: '🎨 시안·목업·폰트', color: '#ddd6fe' },
  night_led: { label: '💡 야간조명·채널', color: '#fde047' },
  field_equip: { label: '🛠️ 현장·제작·장비', color: '#7dd3fc' },
  free_story: { label: '💬 자유글·질문', color: '#6ee7b7' },
};
/**
 * The trade board's starting category has to be one of these keys, as the form offers exactly
 * these as choices.
 */
const TRADE_CAT_META: Categories = {
  subcontract: { label: '🤝 시공하청·대리시공·외주', color: '#7dd3fc' },
  equipment: { label: '🚛 지역별 스카이·크레인·장비', color: '#fde047' },
  used_market: { label: '🔧 중고장비·남는자재 장터', color: '#6ee7b7' },
  urgent_sos: { label: '⚡ 긴급자재·당일출력 SOS', color: '#fda4af' },
  bid_design: { label: '📋 입찰·시안·인허가 협업', color: '#e9d5ff' },
};
const JOBS_CAT_META: Categories = {
  hire_field: { label: '📢 [구인] 시공·제작·용접', color: '#fde047' },
  hire_design: { label: '🎨 [구인] 디자이너·출력', color: '#f5d0fe' },
  daily_crew: { label: '⚡ [일당/급구] 일당기사·보조', color: '#fda4af' },
  seek_field: { label: '🙋 [구직] 시공·제작 경력자', color: '#7dd3fc' },
  seek_design: { label: '💻 [구직/재택] 디자이너·시안', color: '#6ee7b7' },
};

/**
 * Drops empty parts so that no separator dangles: "강남" and "35만원" give "강남 · 35만원", an empty first
 * part gives just "35만원", and two empty ones give an empty text.
 */
const joined = (...texts: string[]) => texts.filter(Boolean).join(' · ');
/**
 * Shared by trade and jobs, where private and public authors without a name are called the same.
 */
const MEMBER = { private: '펠모 회원', public: '펠모 회원' };

/**
 * The board for prices, sites and tips. It alone has a site field, so a pasted address lands in a
 * field of its own only here, and it alone asks for a price.
 */
const lounge: BoardKind = {
  source: 'lounge',
  type: 'pelmo_lounge',
  cache: 'zodaz_pelmo_lounge_cache_v1',
  vault: 'tekvo_pelmo_lounge_priv_v1',
  kept: 120,
  categories: LOUNGE_TYPE_META,
  otherCategory: 'price_material',
  seeds: PELMO_CURATED_BENCHMARK_POSTS,
  places: {
    list: 'dph-lounge-list',
    search: 'dph-lounge-search',
    categories: 'dph-lounge-filter-bar',
    form: 'dph-lounge-compose-box',
  },
  hasLikes: true,
  searched: ['title', 'spec', 'region', 'nickname', 'memo', 'unitPrice'],
  form: {
    prefix: 'dph-lounge',
    ids: { category: 'type', text: 'memo' },
    labels: {
      title: '제목 *',
      spec: '규격 / 단위',
      price: '참고 단가',
      region: '지역',
      nickname: '별칭',
      url: '참고 사이트',
      text: '내용',
    },
    region: { value: '전국' },
    mostImages: 4,
    submit: '🚀 등록하기',
    nobody: { private: '익명 펠모', public: '익명 펠모' },
    remembers: { nickname: 'tekvo_lounge_nickname', region: 'tekvo_lounge_region' },
    // The title is tested first, so only one problem is told at a time. A price is demanded when
    // three things meet: public, a price category and no picture. A public "price_material" post
    // without price or picture is stopped; with one picture, or made private, it passes.
    check({ title, category, visibility, price, images }) {
      if (!title) return '📌 품목명, 사이트명 또는 게시글 제목을 입력해 주세요!';
      const needsPrice = visibility === 'public' && isPriceType(category) && !images.length;
      return needsPrice && !parseKoreanMoneyValue(price)
        ? '💰 공개 단가 공유 시 참고 단가를 입력하거나 스크린샷을 첨부해 주세요!'
        : undefined;
    },
    // The price is stored as a number only, not as typed. The text goes to `memo`, the field that
    // this board's search names.
    post: ({ spec, price, url, text }) => ({
      spec,
      unitPrice: parseKoreanMoneyValue(price),
      url: webAddress(url),
      memo: text,
    }),
  },
  texts: {
    // "my_private" is a filter, not one of the categories, and gets its own hint, since an empty
    // private list calls for a different first step than a search without hits.
    empty: ({ category }) =>
      category === 'my_private'
        ? [
            '🔒 저장된 비공개 단가·메모가 없습니다. 글쓰기에서 ',
            '[🔒 비공개(나만보기)]',
            '를 선택해 우리 회사 전용 단가·메모를 기록해 보세요!',
          ]
        : [
            '🔍 조건에 맞는 공유 게시글이 없습니다. 우측 상단 ',
            '[✍️ 단가·꿀정보 글쓰기]',
            ' 또는 [📋 캡처 바로공유]로 첫 정보를 남겨보세요!',
          ],
    refreshed: (count) => `☁️ 공유게시판 최신 정보(${count}건)를 동기화했습니다!`,
    refreshedHere: '📋 로컬 공유 캐시 및 기준 단가 목록을 표시했습니다.',
    savedPrivate: (title) => `🔒 [${title}] 항목이 나만 보는 비공개 보관함에 저장되었습니다!`,
    savedPublic: ({ title }) => `🌐 [${title}] 게시글이 전체 공개 공유게시판에 등록되었습니다!`,
    hide: '🔒 비공개 전환',
    madePrivate: '🔒 이 글을 [나만보기 비공개]로 전환했습니다.',
    madePublic: '🌐 이 글을 [전체공개 공유글]로 전환했습니다!',
    deleted: '🗑️ 내가 올린 공유 게시글이 삭제되었습니다.',
    liked: '👍 유용한 정보로 추천했습니다!',
    imagesAdded: (count) => `🖼️ 스크린샷·사진 ${count}장이 공유 글쓰기에 첨부되었습니다!`,
    imagesPasted: (count) =>
      `📋 클립보드 캡처 이미지 ${count}장이 바로 첨부되었습니다! 제목과 내용을 적어 등록해 주세요.`,
    tooManyImages: '⚠️ 공유게시판에는 한 글당 최대 4장까지 이미지를 첨부할 수 있습니다.',
    textPasted: '📋 클립보드 텍스트를 본문 설명 칸에 붙여넣었습니다!',
    nothingToPaste:
      '📋 클립보드에 복사된 캡처 이미지나 텍스트가 없습니다. (Win+Shift+S로 캡처 후 다시 눌러보세요!)',
  },
};

/**
 * Pictures come first here: up to six, the first being the cover. Its private posts are scraps:
 * one without a region keeps it empty instead of getting the default, and their name and region
 * aren't remembered for the next post.
 */
const gallery: BoardKind = {
  source: 'gallery',
  type: 'pelmo_gallery',
  cache: 'zodaz_pelmo_gallery_cache_v1',
  vault: 'tekvo_pelmo_gallery_priv_v1',
  kept: 120,
  categories: GALLERY_CAT_META,
  otherCategory: 'sign_work',
  seeds: PELMO_GALLERY_SEED_POSTS,
  places: {
    list: 'dph-gallery-container',
    search: 'dph-gallery-search',
    categories: 'dph-gallery-filter-bar',
    form: 'dph-gallery-compose-box',
  },
  hasLikes: true,
  searched: ['title', 'spec', 'body', 'region', 'nickname'],
  form: {
    prefix: 'dph-gal',
    ids: { category: 'cat', text: 'body' },
    labels: {
      title: '제목 *',
      spec: '시공·자재 스펙',
      region: '지역',
      nickname: '별칭',
      text: '내용',
    },
    region: { value: '전국' },
    mostImages: 6,
    submit: '🚀 갤러리 등록하기',
    nobody: { private: '내 스크랩', public: '펠모 회원' },
    remembers: { nickname: 'zodaz_lounge_nickname', region: 'zodaz_lounge_region' },
    // Both visibilities follow one rule, a title plus either text or a picture; only the wording
    // differs.
    check({ title, text, images, visibility }) {
      const isPrivate = visibility === 'private';
      if (!title) return isPrivate ? '📌 제목을 입력해 주세요!' : '📌 갤러리 게시글 제목을 입력해 주세요!';
      if (text || images.length) return undefined;
      return isPrivate
        ? '📸 사진이나 메모를 입력해 주세요!'
        : '📸 사진을 첨부하거나 본문 글 내용을 작성해 주세요!';
    },
    // The text goes to `body` here, not `memo` as on the other boards. The search list above names
    // `body` to match, so the two have to change together.
    post: ({ spec, text }) => ({ spec, body: text }),
  },
  texts: {
    empty: () => [
      '📸 조건에 맞는 갤러리 게시글이 없습니다. 우측 상단 ',
      '[📸 사진·글 올리기]',
      '로 멋진 시공 사진이나 자유글을 올려보세요!',
    ],
    refreshed: (count) => `☁️ 간판 갤러리 최신 게시글(${count}건)을 동기화했습니다!`,
    refreshedHere: '📸 로컬 갤러리 캐시 목록을 표시했습니다.',
    savedPrivate: (title) => `🔒 [${title}] 레퍼런스가 나만 보는 비공개 갤러리 스크랩북에 저장되었습니다!`,
    savedPublic: ({ title }) => `📸 [${title}] 게시글이 간판 갤러리 게시판에 멋지게 등록되었습니다!`,
    deleted: '🗑️ 내가 올린 갤러리 게시글이 삭제되었습니다.',
    liked: '❤️ 멋진 갤러리 게시글에 공감했습니다!',
    imagesAdded: (count) => `📸 사진 ${count}장이 갤러리 글쓰기에 첨부되었습니다!`,
    imagesPasted: (count) => `📸 클립보드 이미지 ${count}장이 갤러리 글쓰기에 첨부되었습니다!`,
    tooManyImages: '⚠️ 갤러리 게시글 한 건당 최대 6장까지 사진을 올릴 수 있습니다.',
    textPasted: '📋 클립보드 텍스트를 갤러리 본문에 붙여넣었습니다!',
    nothingToPaste:
      '📋 클립보드에 복사된 사진이나 캡처 이미지가 없습니다. (Win+Shift+S 캡처 후 다시 눌러보세요!)',
  },
};

/**
 * A board with a region bar: opening the form takes over the region being looked at. With no site
 * field, a pasted address goes into the text.
 */
const trade: BoardKind = {
  source: 'trade',
  type: 'pelmo_trade',
  cache: 'tekvo_pelmo_trade_pub_v1',
  vault: 'tekvo_pelmo_trade_priv_v1',
  kept: MOST_KEPT,
  categories: TRADE_CAT_META,
  otherCategory: 'subcontract',
  seeds: TRADE_SEED_POSTS,
  places: {
    list: 'dph-trade-list',
    search: 'dph-trade-search',
    categories: 'dph-trade-cat-bar',
    regions: 'dph-trade-region-bar',
    form: 'dph-trade-compose-box',
  },
  searched: ['title', 'region', 'subRegion', 'priceText', 'contact', 'nickname', 'memo'],
  showsNationwide: true,
  form: {
    prefix: 'dph-trade',
    ids: { category: 'cat', subRegion: 'subregion', text: 'memo' },
    labels: {
      title: '제목 *',
      subRegion: '상세 지역',
      price: '단가 / 조건',
      contact: '연락처',
      nickname: '별칭',
      text: '상세 조건',
    },
    region: { value: '전국', isChosen: true },
    mostImages: 4,
    submit: '🚀 게시글 등록하기',
    nobody: MEMBER,
    remembers: { nickname: 'tekvo_lounge_nickname' },
    // A picture can stand in for the description, but not for the title.
    check({ title, text, images }) {
      if (!title) return '📌 게시글 제목(장비명/하청내용/매물명)을 입력해 주세요!';
      return text || images.length ? undefined : '💬 상세 조건이나 설명을 입력해 주세요!';
    },
    // The price is kept twice: as typed in `priceText`, which the detail view puts before the
    // body, and as a number in `unitPrice`, which drives the price line and the button to the
    // quote. `spec` sums up place and price, as in "강남 · 35만원".
    post: ({ subRegion, price, contact, text }) => ({
      subRegion,
      spec: joined(subRegion, price),
      priceText: price,
      unitPrice: parseKoreanMoneyValue(price),
      contact,
      memo: text,
    }),
  },
  texts: {
    empty: () => [
      '🔍 해당 조건의 게시글이 없습니다. 우측 상단 ',
      '[✍️ 하청·장비·장터 글쓰기]',
      '로 첫 글을 등록해 보세요!',
    ],
    refreshed: (count) => `☁️ 하청·지역장비·장터 최신 글(${count}건) 동기화 완료!`,
    refreshedHere: '📋 하청·지역장비·장터 목록을 새로고침했습니다.',
    savedPrivate: (title) => `🔒 [${title}] 항목이 내 비공개 외주·장비 수첩에 안전하게 저장되었습니다!`,
    savedPublic: ({ title }) => `🌐 [${title}] 게시글이 전체 공유 게시판에 등록되었습니다!`,
    hide: '🔒 비공개(나만보기) 전환',
    madePrivate: '🔒 이 글을 [나만보기 비공개 수첩]으로 전환했습니다.',
    madePublic: '🌐 이 글을 [전체공개 공유글]로 전환했습니다!',
    deleted: '🗑️ 게시글이 삭제되었습니다.',
    imagesAdded: (count) => `📷 사진 ${count}장이 첨부되었습니다!`,
    imagesPasted: (count) => `📷 캡처 이미지 ${count}장이 첨부되었습니다!`,
    textPasted: '📋 클립보드 텍스트를 상세 조건란에 붙여넣었습니다!',
    nothingToPaste: '클립보드에 복사된 이미지가 없습니다.',
  },
};

/**
 * The board without pictures. Its form starts with 서울 rather than the whole country; the view puts
 * that value first in the list of regions and removes its double.
 */
const jobs: BoardKind = {
  source: 'jobs',
  type: 'pelmo_jobs',
  cache: 'tekvo_pelmo_jobs_pub_v1',
  vault: 'tekvo_pelmo_jobs_priv_v1',
  kept: MOST_KEPT,
  categories: JOBS_CAT_META,
  otherCategory: 'hire_field',
  seeds: JOBS_SEED_POSTS,
  places: {
    list: 'dph-jobs-list',
    search: 'dph-jobs-search',
    categories: 'dph-jobs-cat-bar',
    regions: 'dph-jobs-region-bar',
    form: 'dph-jobs-compose-box',
  },
  searched: ['title', 'region', 'subRegion', 'payText', 'contact', 'nickname', 'memo'],
  form: {
    prefix: 'dph-jobs',
    ids: { category: 'cat', subRegion: 'subregion', price: 'pay', text: 'memo' },
    labels: {
      title: '제목 *',
      subRegion: '상세 지역',
      price: '급여 / 일당',
      contact: '담당 연락처',
      nickname: '별칭',
      text: '근무조건 / 경력 *',
    },
    region: { value: '서울', isChosen: true },
    mostImages: 0,
    submit: '🚀 구인·구직 등록하기',
    nobody: MEMBER,
    remembers: { nickname: 'tekvo_lounge_nickname' },
    // Title and text are both required; with no pictures on this board, nothing can replace the
    // text.
    check({ title, text }) {
      if (!title) return '📌 구인·구직 제목을 입력해 주세요!';
      return text ? undefined : '💬 상세 근무조건 또는 보유 경력을 입력해 주세요!';
    },
    // The summary falls back to the region when no detailed place is given: 서울 with "일당 20만원"
    // gives "서울 · 일당 20만원". The pay stays text and no `unitPrice` is set, so posts written here
    // show no price line and no button to the quote.
    post: ({ region, subRegion, price, contact, text }) => ({
      subRegion,
      spec: joined(subRegion || region, price),
      payText: price,
      contact,
      memo: text,
    }),
  },
  texts: {
    // Names the region if one is chosen: 부산 gives "[부산] 지역", while "all" gives the general
    // wording.
    empty: ({ region }) => [
      `👷 현재 ${region === 'all' ? '선택한 조건' : `[${region}] 지역`}에 등록된 구인·구직 글이 없습니다. 우측 상단 `,
      '[👷 구인·구직·일당 등록하기]',
      ' 버튼으로 첫 공고를 올려보세요!',
    ],
    refreshed: (count) => `☁️ 지역별 구인·구직 최신 공고(${count}건) 동기화 완료!`,
    refreshedHere: '👷 구인·구직 목록을 새로고침했습니다.',
    savedPrivate: (title) => `🔒 [${title}] 인력 정보가 내 비공개 인력수첩에 저장되었습니다!`,
    // Names the region instead of the title, which is why this function gets the whole post.
    savedPublic: ({ region }) => `👷 [${region}] 구인·구직 게시판에 등록되었습니다!`,
    hide: '🔒 비공개 수첩 전환',
    madePrivate: '🔒 이 글을 [내 비공개 인력수첩]으로 전환했습니다.',
    madePublic: '🌐 이 글을 [전체공개 구인·구직]으로 전환했습니다!',
    deleted: '🗑️ 구인·구직 글이 삭제되었습니다.',
    // Not reached on this board: with a limit of 0, append returns 0, and both callers tell a
    // success only for a count above that.
    imagesAdded: () => '',
    imagesPasted: () => '',
    textPasted: '',
    nothingToPaste: '',
  },
};

/**
 * `satisfies` makes the compiler demand a kind for each Source and reject a key that isn't one,
 * while the object keeps its exact keys for lookups.
 */
export const KINDS = { lounge, gallery, trade, jobs } satisfies Record<Source, BoardKind>;
