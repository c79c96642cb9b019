/*
 * Draws the side column of the 'command' studio layout: money totals, suppliers, menu buttons and
 * overdue work. It adds up nothing itself: the numbers come from the snapshot behind shownFigures,
 * read directly or through countOf, fullAmount and countText, and useFigures redraws the column
 * when that snapshot changes. Tile and MenuLink lead to menu screens, while an overdue event opens
 * its dialog once mayLeaveForm has agreed.
 */
import { mayLeaveForm, openEventModal } from '../calendar/event-modal/open';
import { state } from '../core/state';
import { formatKRWShort } from '../core/values/money';
import { Label } from '../shell/label';
import { currentTheme } from '../shell/look/themes';
import { Icon } from '../ui';
import { countOf, countText, fullAmount, MenuLink, Tile } from './parts';
import { shownFigures, useFigures } from './shown-figures';

/**
 * Each name picks a tally of the figures, each "to" a menu key. A tone colours the amount only
 * while the count isn't 0; revenue has no tone, so the row is tested for one before it is read.
 */
const FUNDS = [
  { label: '이번달 총 매출액', name: 'revenue', unit: '건', to: 'settlement' },
  { label: '미수금 (수금 대기)', name: 'receivables', unit: '건', to: 'settlement', tone: 'tone-danger' },
  { label: '매입처 외상 (미지급)', name: 'payables', unit: '장', to: 'purchase', tone: 'tone-warn' },
  { label: '지로 · 공과금 · 세금 (미납)', name: 'unpaidBills', unit: '건', to: 'giro', tone: 'tone-warn' },
] as const;

const WIDE_BUTTONS = {
  ocr: '📸 거래명세표 사진 찍어 등록',
  mesuro: '📐 현장사진 사이즈 실측기',
  photo_report: '🖼️ 시공 사진대지 3초 보고서',
};

const SHORTCUTS = {
  calendar: '🗓️ 달력홈',
  quote: '🧾 견적·명세서',
  clients: '🏢 거래처이력',
  designer_hub: '🌐 디자인소스',
  agenda: '📋 일정목록',
  settings: '⚙️ 환경설정',
};

/**
 * The keys of labels are menu keys, drawn in the order they are written. MenuLink gives null for a
 * key that isn't on the menu, so such a button disappears, whereas a Tile would stay as a plain
 * div.
 */
const buttons = (labels: Record<string, string>) =>
  Object.entries(labels).map(([key, label]) => (
    <MenuLink key={key} to={key} class="btn">
      <Label text={label} />
    </MenuLink>
  ));

export function CommandColumn() {
  // Stands before the early return because hooks must run on every render, also under another
  // theme.
  useFigures();
  if (currentTheme().studio !== 'command') return null;
  // Until the first figures are computed, month falls back on the zero-based calendar month plus
  // one (0 gives 1), and suppliers and overdue stay undefined. The lists below tell that from an
  // empty array, so the hints that there are none wait for real figures.
  const { month = state.currentMonth + 1, suppliers, overdue } = shownFigures() ?? {};
  return (
    <aside id="studio-command-col">
      <section>
        <header>
          <h2>
            <Icon emoji="💰" /> 실시간 자금 · 정산 현황
          </h2>
          <span>{month}월</span>
        </header>
        {FUNDS.map((row) => (
          <Tile key={row.name} to={row.to} class="fund-row">
            <span>{row.label}</span>
            <strong class={'tone' in row && countOf(row.name) ? row.tone : undefined}>
              {fullAmount(row.name)}
            </strong>
            <small>{countText(row.name, (count) => count + row.unit)}</small>
          </Tile>
        ))}
      </section>
      <section>
        <header>
          <h2>
            <Icon emoji="📦" /> 주요 매입거래처 원장
          </h2>
          <MenuLink to="purchase" class="widget-link">
            전체보기 ↗
          </MenuLink>
        </header>
        {suppliers?.map(([name, unpaid]) => (
          <Tile
            key={name}
            to="purchase"
            party={name}
            class="list-row"
            title={`클릭하여 [${name}] 거래명세표 원장 열기`}
          >
            <span class="truncate">
              <Icon emoji="🏢" /> {name}
            </span>
            <small class={unpaid > 0 ? 'tone-warn' : undefined}>
              {unpaid > 0 ? `미지급 ${formatKRWShort(unpaid)}` : '정산완료 ✓'}
            </small>
          </Tile>
        ))}
        {suppliers?.length === 0 && <p class="hint">등록된 매입거래처가 없습니다.</p>}
      </section>
      <section>{buttons(WIDE_BUTTONS)}</section>
      <section class="shortcuts">
        <header>
          <h2>
            <Icon emoji="⚡" /> 핵심 업무 바로가기
          </h2>
        </header>
        {buttons(SHORTCUTS)}
      </section>
      <section>
        <header>
          <h2>
            <Icon emoji="⚠️" /> 미완료 이월 일정
          </h2>
          <span>{overdue?.length ?? 0}건</span>
        </header>
        {overdue?.map(({ id, title }) => (
          <button
            key={id}
            class="list-row"
            title="클릭하여 미완료 일정 열기"
            onClick={async () => (await mayLeaveForm()) && openEventModal(id)}
          >
            <span class="truncate">{title || '일정'}</span>
            <small class="tone-primary">확인 ↗</small>
          </button>
        ))}
        {overdue?.length === 0 && (
          <p class="hint">
            <Icon emoji="✅" /> 미완료 이월 일정이 없습니다.
          </p>
        )}
      </section>
    </aside>
  );
}
