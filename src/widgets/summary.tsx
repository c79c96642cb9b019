/*
 * Draws the firm's key figures as clickable tiles in two forms: a bar of four cards with full
 * amounts, and a briefing card with three shortened ones. Both call useFigures as they render and
 * then read amounts, counts and the month through imported helpers, so neither adds up a total
 * itself. The theme's studio value decides what shows: 'sidebar' gets the bar, 'minimal' gets
 * both, and any other value gets neither.
 */
import { state } from '../core/state';
import { currentTheme } from '../shell/look/themes';
import { Icon, quietEmoji } from '../ui';
import { countOf, countText, fullAmount, MenuLink, shortAmount, Tile } from './parts';
import { shownFigures, useFigures } from './shown-figures';

/**
 * The month of the figures wins. The `+ 1` belongs to the fallback alone, because
 * state.currentMonth counts from zero: 2 there gives 3 for March.
 */
const monthNumber = () => shownFigures()?.month ?? state.currentMonth + 1;

export function KpiBar() {
  // Stands ahead of the early return because a hook has to run on every render, even while the bar
  // is hidden.
  useFigures();
  const { studio } = currentTheme();
  if (studio !== 'sidebar' && studio !== 'minimal') return null;
  const figures = shownFigures();
  // Without figures the first value is a no-break space, so its line is not empty, and the share
  // done reads 0%.
  const cards = [
    {
      to: 'route',
      label: (
        <>
          {quietEmoji('📅 ')}
          <span class="kpi-period">오늘의 현장 / </span>일정
        </>
      ),
      value: figures ? `${figures.todayCount}건 진행중` : '\u00a0',
      badge: '🚗 동선보기',
      title: '클릭하여 오늘의 현장 방문 동선 보기',
    },
    {
      to: 'settlement',
      label: (
        <>
          {quietEmoji('📈 ')}
          <span class="kpi-period">{monthNumber()}월 누적 </span>매출액
        </>
      ),
      value: fullAmount('revenue'),
      badge: `완료 ${figures?.donePercent ?? 0}%`,
      title: '클릭하여 월별 매출 및 정산 원장 열기',
    },
    {
      to: 'settlement',
      label: (
        <>
          {quietEmoji('⚠️ 받을 돈')}
          <span class="kpi-detail"> (미수금 잔액)</span>
        </>
      ),
      value: fullAmount('receivables'),
      badge: countText('receivables', (count) => `${count}건 미수`),
      title: '클릭하여 미수금(받을 돈) 내역 확인',
      tone: countOf('receivables') > 0 ? 'tone-danger' : undefined,
    },
    {
      to: 'purchase',
      label: (
        <>
          {quietEmoji('📦 줄 돈')}
          <span class="kpi-period"> (매입처 미지급)</span>
        </>
      ),
      value: fullAmount('payables'),
      badge: countText('payables', (count) => `명세표 ${count}장`),
      title: '클릭하여 매입거래처 거래명세표 및 외상(미지급금) 관리 센터 열기',
      tone: countOf('payables') > 0 ? 'tone-warn' : undefined,
    },
  ];
  // The title serves as key because two cards share the target 'settlement'. The length counts
  // commas and 원 too: '10,000,000원' has 11 characters and keeps the normal class, '100,000,000원'
  // has 12 and gets 'long'.
  return (
    <div id="studio-kpi-bar">
      {cards.map(({ to, label, value, badge, title, tone }) => (
        <Tile key={title} to={to} class={value.length > 11 ? 'studio-kpi long' : 'studio-kpi'} title={title}>
          <span>{label}</span>
          <strong class={tone} style={{ '--digits': value.length }}>
            {value}
          </strong>
          <small>{quietEmoji(badge)}</small>
        </Tile>
      ))}
    </div>
  );
}

/**
 * Label, figure name and menu target of each tile; `as const` keeps the names as literal types for
 * shortAmount and MenuLink-style targets.
 */
const BRIEFING = [
  ['이번달 매출', 'revenue', 'settlement'],
  ['미수금(받을돈)', 'receivables', 'settlement'],
  ['외상매입(줄돈)', 'payables', 'purchase'],
] as const;

export function BriefingCard() {
  useFigures();
  if (currentTheme().studio !== 'minimal') return null;
  return (
    <section id="studio-dock-summary">
      <header>
        <h2>
          <Icon emoji="👑" /> {monthNumber()}월 경영 브리핑 요약
        </h2>
        <MenuLink to="purchase" class="widget-link">
          매입원장 ↗
        </MenuLink>
        <MenuLink to="settlement" class="widget-link">
          매출원장 ↗
        </MenuLink>
      </header>
      {BRIEFING.map(([label, name, to]) => (
        <Tile key={name} to={to} class="briefing-figure">
          <span>{quietEmoji(label)}</span>
          <strong>{shortAmount(name)}</strong>
        </Tile>
      ))}
    </section>
  );
}
