/** The list of saved quotes. */

import { useMemo } from 'preact/hooks';
import { userChanged } from '../../core/app-events';
import { command } from '../../core/command';
import type { CalendarEvent } from '../../core/types';
import { holds } from '../../core/user/desk';
import { formatDateYMD } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import {
  ActionMenu,
  Badge,
  Card,
  type Column,
  DataTable,
  EmptyState,
  Hint,
  observable,
  pageValues,
  Segmented,
  SmallButton,
  Spacer,
  TextInput,
  type Tone,
  Toolbar,
  toneClass,
  useEmitter,
  useObservable,
  useRows,
} from '../../ui';
import { studioDraft } from '../studio/draft';
import { findLiveEvent } from '../studio/form-of';
import {
  cycleVaultQuoteStage,
  deleteVaultQuote,
  loadSavedQuoteFromVault,
  printSavedVaultQuote,
  promoteVaultQuoteToCalendar,
  restorePreviousVaultVersion,
} from './commands';
import { matchesSearch, NO_CLIENT, QUOTE_STAGES, savedQuotes, vaultDataOf } from './saved-quote';

export const VAULT_PANEL = 'qsm-saved-vault-panel';
export const VAULT_SEARCH = 'qsm-vault-search';

/**
 * Lives outside the component, so the chosen tab and the search words outlast an unmount of the
 * panel.
 */
const vaultView = observable({ stage: 'all', query: '' });
holds([vaultView.keep]);
pageValues(vaultView, { qsmVaultActiveStage: 'stage' });

/**
 * A missing or empty stage clears the filter. The value 'all' belongs to this panel and is no
 * entry of QUOTE_STAGES.
 */
const setQsmVaultStageFilter = command('setQsmVaultStageFilter', (stage?: string): void =>
  vaultView.patch({ stage: stage || 'all' }),
);

/**
 * 상담중 has no entry and so gets the muted tone, as does a stored stage that isn't listed here.
 */
const STAGE_TONES: Record<string, Tone> = { 견적발송: 'info', 계약확정: 'success', 보류: 'warn' };

/**
 * Shows the stage that vaultDataOf derives, so a billed job turns the chip to 계약확정 even while the
 * stored stage is still an open one.
 */
function StageChip({ quote }: { quote: CalendarEvent }) {
  const { quoteStage } = vaultDataOf(quote);
  return (
    <SmallButton
      class={`status-chip ${toneClass(STAGE_TONES[quoteStage] ?? 'muted')}`}
      title="클릭하여 상태 변경 (상담중 → 견적발송 → 계약확정 → 보류)"
      onClick={() => cycleVaultQuoteStage(quote.id)}
    >
      {quoteStage}
    </SmallButton>
  );
}

function Summary({ quote }: { quote: CalendarEvent }) {
  const { quoteNo, version, linkedEventId, supplyAmount, totalAmount, items } = vaultDataOf(quote);
  const client = quote.client_name || NO_CLIENT;
  const title = quote.title.trim();
  // A quote without a day of its own shows the day of its last change, or a dash if it has
  // neither.
  const date = quote.start_date || (quote.updated_at ? formatDateYMD(quote.updated_at) : '-');
  // The empty array makes flatMap drop a row without a name, so that no blank stands between the
  // commas.
  const names = items.slice(0, 2).flatMap(({ name }) => name || []);
  // Counts rows, not names: five named rows give two names and 외 3건, while 철거, a nameless row and
  // 도배 give 철거 외 1건.
  const preview = names.join(', ') + (items.length > 2 ? ` 외 ${items.length - 2}건` : '');
  const facts = [
    client,
    `v${version}`,
    date,
    `공급가 ${formatWon(supplyAmount)}`,
    `합계 ${formatWon(totalAmount)}`,
  ];
  // The title appears only where it adds something: not if it is empty, equals the client or is
  // the client's name with 견적서. The badge looks up the job itself, since a stored id may outlive
  // it.
  return (
    <>
      <b>{`${quoteNo || `QT-${quote.start_date?.slice(0, 4) || 2026}-0001`} · ${client}`}</b>
      {title && title !== client && title !== `${client} 견적서` && ` [${title}]`}{' '}
      {findLiveEvent(linkedEventId) && <Badge tone="success">📅달력연동됨</Badge>}
      <small>{facts.join(' · ') + (preview && ` · [${preview}]`)}</small>
    </>
  );
}

function Actions({ quote }: { quote: CalendarEvent }) {
  const { id } = quote;
  // The number of the version before this one. At v1 it is 0, which hides the button; at v3 the
  // button offers v2.
  const earlier = vaultDataOf(quote).version - 1;
  return (
    <>
      {earlier > 0 && (
        <SmallButton
          variant="ghost"
          title={`직전 버전(v${earlier}) 금액·품목으로 되돌려 불러오기`}
          onClick={() => restorePreviousVaultVersion(id)}
        >
          {`이전 v${earlier}`}
        </SmallButton>
      )}
      <SmallButton onClick={() => loadSavedQuoteFromVault(id)}>불러오기</SmallButton>
      <SmallButton title="이 견적서 즉시 A4 인쇄 / PDF 저장" onClick={() => printSavedVaultQuote(id)}>
        인쇄
      </SmallButton>
      <SmallButton
        title="계약 확정된 견적을 달력 일정 및 매출·미수금 장부로 즉시 등록"
        onClick={() => promoteVaultQuoteToCalendar(id)}
      >
        달력반영
      </SmallButton>
      <ActionMenu
        size="sm"
        items={[
          {
            label: '💬 카톡PDF',
            title: '이 견적서를 카카오톡 PDF로 바로 공유',
            // The same command as the 인쇄 button; the third argument picks another output.
            onClick: () => printSavedVaultQuote(id, 'quote', 'kakao_pdf'),
          },
          {
            label: '🖼️ 이미지',
            title: '이 견적서를 고화질 이미지로 복사 (카톡 Ctrl+V)',
            onClick: () => printSavedVaultQuote(id, 'quote', 'image'),
          },
          { label: '삭제', danger: true, onClick: () => deleteVaultQuote(id) },
        ]}
      />
    </>
  );
}

/**
 * Built once outside the component, so the table gets the same array at each render. The cells
 * receive the bare event and read its quote data through vaultDataOf.
 */
const COLUMNS: Column<CalendarEvent>[] = [
  { header: '상태', width: 90, card: 'plain', cell: (quote) => <StageChip quote={quote} /> },
  { header: '견적', wrap: true, card: 'title', cell: (quote) => <Summary quote={quote} /> },
  {
    header: '합계',
    width: 116,
    align: 'right',
    card: 'amount',
    cell: (quote) => <b>{formatWon(vaultDataOf(quote).totalAmount)}</b>,
  },
  { header: '', width: 296, align: 'right', card: 'actions', cell: (quote) => <Actions quote={quote} /> },
];

const JobsQuoteHint = () => (
  <>
    달력에만 저장한 견적은 그 일정에 들어 있어 인쇄해도 보관함에 쌓이지 않습니다. 따로 남기려면{' '}
    <b>[📥 견적 보관함 별도저장]</b>을 눌러 주세요.
  </>
);

/**
 * For a user who has no quote to see at all. A filter that finds nothing gets its own text in
 * VaultPanel.
 */
const NothingSaved = () => (
  <EmptyState>
    📂 아직 보관함에 저장된 견적서가 없습니다. 위에서 견적 품목 작성 후 <b>[📥 견적 보관함 저장]</b> 또는{' '}
    <b>[📄 A4 견적서 인쇄/PDF]</b>를 누르면 버전별(v1·v2...)로 자동 보관됩니다! <JobsQuoteHint />
  </EmptyState>
);

export function VaultPanel() {
  // Rows and user both decide what savedQuotes returns, as it leaves out quotes that this user may
  // not view. Without the two subscriptions a change of either would not by itself redraw the
  // list.
  useRows('cal_events');
  useEmitter(userChanged);
  const { stage, query } = useObservable(vaultView);
  // Takes just the id from the draft, to mark the row that is open in the studio.
  const loadedId = useObservable(studioDraft, (form) => form.vaultId);
  const all = savedQuotes();
  // Both conditions must hold: tab 보류 with the query 도배 keeps quotes on hold that match the word,
  // while 전체 with an empty query keeps all. The memo spares the filtering only as long as
  // savedQuotes hands back the same array.
  const rows = useMemo(
    () =>
      all.filter(
        (quote) =>
          (stage === 'all' || vaultDataOf(quote).quoteStage === stage) &&
          (!query || matchesSearch(quote, query)),
      ),
    [all, stage, query],
  );
  // The number in the title counts all quotes the user may see, not the filtered rows. It also
  // picks the empty text: with 12 quotes and no match the table speaks of the filter, with no
  // quotes it tells how to save one.
  return (
    <Card
      id={VAULT_PANEL}
      title={
        <>
          📂 저장된 견적 (<span id="qsm-vault-count">{all.length}</span>)
        </>
      }
    >
      <Toolbar>
        <Segmented
          id="qsm-vault-stage-tabs"
          value={stage}
          options={[{ value: 'all', label: '전체' }, ...QUOTE_STAGES]}
          onChange={setQsmVaultStageFilter}
        />
        <Spacer />
        <TextInput
          id={VAULT_SEARCH}
          type="search"
          placeholder="상호·견적번호·프로젝트·품목 검색..."
          value={query}
          onChange={(query) => vaultView.patch({ query })}
        />
      </Toolbar>
      <DataTable
        id="qsm-vault-list"
        rows={rows}
        columns={COLUMNS}
        maxHeight={360}
        activeKey={loadedId}
        scrollKey={stage + query}
        rowAttributes={() => ({ title: '클릭하여 상단 스튜디오로 불러와 재편집·출력하기' })}
        onRowClick={({ id }) => loadSavedQuoteFromVault(id)}
        empty={all.length ? '🔍 선택한 상태/검색어에 해당하는 저장된 견적이 없습니다.' : <NothingSaved />}
      />
      {all.length > 0 && (
        <Hint>
          💡 견적서 인쇄 또는 <b>[📥 견적 보관함 저장]</b> 시 버전별(<code>v1</code>, <code>v2</code>...)로
          자동 보관되며 언제든 불러와 재발행할 수 있습니다. <JobsQuoteHint />
        </Hint>
      )}
    </Card>
  );
}
