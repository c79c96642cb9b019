/*
 * Offers a list of priced things while the user types, and adds the picked one to the bill. The
 * keyboard focus stays in the field throughout; the marked candidate is only an index, which the
 * field announces through `aria-activedescendant`. Hits are searched anew on each draw while the
 * list is open. Arrow keys move the mark, and both Enter and a click end in `pick`, which empties
 * the field for the next item.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { cx } from '../../ui/classes';
import { isComposing } from '../../ui/forms/keys';
import { usePressOutside } from '../../ui/revision';
import { fmt, won } from '../model/numbers';
import { type CatalogHit, searchCatalog } from '../model/search';
import { Input } from './fields';
import { addItem, itemFrom, studio } from './studio';

/**
 * Passed to `searchCatalog` as its limit, so the arrow keys go round within these hits at most.
 */
const MOST_HITS = 28;
const NOTHING_FOUND =
  '검색 결과가 없습니다. [🌐 조달청 실시간 API] 탭에서 최신 조달청 단가를 조회하거나 [+ 빈 품목 직접추가]를 이용하세요.';

/**
 * A unit cost is linked by `refUcId`, a material by `refMatId`. A hit from any other source gets
 * no link, since its id names nothing in the master DB.
 */
function linkOf({ source, id }: CatalogHit) {
  if (source === '일위대가') return { refUcId: id };
  return source === '단가대비표' ? { refMatId: id } : {};
}

interface CandidateProps {
  id: string;
  hit: CatalogHit;
  isActive: boolean;
  onPick: (hit: CatalogHit) => void;
}

/**
 * Kept out of the tab order, because it is reached with the arrow keys from the field. Its id must
 * come from `idOf`, or the field would announce an element that doesn't exist.
 */
const Candidate = ({ id, hit, isActive, onPick }: CandidateProps) => (
  <button
    role="option"
    id={id}
    tabIndex={-1}
    class={cx('nb-candidate', isActive && 'active')}
    aria-selected={isActive}
    // The search field keeps the focus for the next item.
    onMouseDown={(event) => event.preventDefault()}
    onClick={() => onPick(hit)}
  >
    <span class="nb-badge" style={{ '--badge': hit.badgeColor }}>
      {hit.source}
    </span>
    <span class="nb-candidate-name">
      <b>{hit.name}</b>
      <small>
        {hit.spec} ({hit.unit})
      </small>
    </span>
    <small class="nb-num">
      재 {fmt(hit.matUnit)} · 노 {fmt(hit.labUnit)} · 경 {fmt(hit.expUnit)}
    </small>
    <b class="nb-num">{won(hit.totalUnit)}</b>
  </button>
);

/** The field that fills the bill: everything that has a price, by its first letters or consonants. */
export function QuickSearch() {
  const area = useRef<HTMLDivElement>(null);
  const [query, setQuery] = useState('');
  const [isOpen, setOpen] = useState(false);
  // Undefined until an arrow key chooses; `active` then falls back to the first hit for a typed
  // query, or to -1 for an empty one.
  const [marked, mark] = useState<number>();
  const { masterDb, ppsCachedItems } = studio;

  usePressOutside(
    (pressed) => area.current?.contains(pressed),
    () => setOpen(false),
    isOpen,
  );

  // Forgets the mark as well, so a list opened again doesn't start at an old position.
  function close() {
    setOpen(false);
    mark(undefined);
  }

  function pick(hit: CatalogHit) {
    setQuery('');
    close();
    addItem(
      itemFrom(hit, linkOf(hit)),
      (section) => `✅ [${hit.name}] 품목이 [${section}]에 추가되었습니다!`,
    );
  }

  // A closed list costs no search, and having no hits it also leaves Enter without anything to
  // pick.
  const hits = isOpen ? searchCatalog(query, masterDb, ppsCachedItems, MOST_HITS) : [];
  // What was searched for is meant by Enter alone; a list that only opened isn't.
  const active = marked ?? (query.trim() ? 0 : -1);
  const idOf = (index: number) => `nb-candidate-${index}`;
  // Brings the marked candidate into view once it is in the page. For -1 there is no such element,
  // and nothing scrolls.
  useLayoutEffect(() => {
    document.getElementById(idOf(active))?.scrollIntoView({ block: 'nearest' });
  }, [active]);

  // Runs in the capture phase, before the key handler of `Input` itself. Enter ignores repeats, so
  // holding the key down adds one item, not several.
  function navigate(event: KeyboardEvent) {
    // While a syllable is being composed, Enter and the arrows belong to the input method and must
    // not pick or move.
    if (isComposing(event)) return;
    const { key } = event;
    // Only an open list uses up Escape; with the list closed, the key keeps its usual effect.
    if (key === 'Escape' && isOpen) {
      event.preventDefault();
      close();
    } else if (key === 'ArrowDown' || key === 'ArrowUp') {
      event.preventDefault();
      // The first arrow key only opens the list; the mark moves from the second one on.
      if (!isOpen) return setOpen(true);
      // Wraps at both ends. With 5 hits, down from 4 gives 5 % 5 = 0, and up from 0 gives -1 + 5 =
      // 4. With nothing marked (-1), down leads to 0 and up to 4.
      const next = key === 'ArrowDown' ? active + 1 : Math.max(active, 0) - 1 + hits.length;
      // Without hits the remainder by 0 would be NaN, so the mark is left alone.
      if (hits.length) mark(next % hits.length);
    } else if (key === 'Enter' && !event.repeat && hits[active]) pick(hits[active]);
  }

  return (
    <div class="nb-search" ref={area}>
      <Input
        live
        id="nb-quick-search"
        type="search"
        label="품목 검색"
        placeholder={`⚡ 첫 글자나 초성만 입력하세요! (예: 석고 / ㅅㄱ / 자작 / ㅈㅈ / 도배 / 철거 / DW) — 일위대가 ${masterDb.unitCosts.length}건 + 단가대비표 ${masterDb.materials.length}건 실시간 검색`}
        value={query}
        onChange={(text) => {
          setQuery(text);
          setOpen(true);
          // The same index would mean another hit in the new list, so the mark returns to its
          // default.
          mark(undefined);
        }}
        onFocus={() => setOpen(true)}
        onKeyDownCapture={navigate}
        role="combobox"
        aria-expanded={isOpen}
        aria-controls={isOpen ? 'nb-candidates' : undefined}
        aria-activedescendant={hits[active] && idOf(active)}
      />
      {isOpen && (
        <div class="nb-candidates" id="nb-candidates" role="listbox" aria-label="품목 검색 결과">
          {hits.map((hit, index) => (
            <Candidate key={index} id={idOf(index)} hit={hit} isActive={index === active} onPick={pick} />
          ))}
          {hits.length === 0 && <p class="nb-empty">{NOTHING_FOUND}</p>}
        </div>
      )}
    </div>
  );
}
